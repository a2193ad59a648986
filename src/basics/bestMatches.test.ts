/*
 * Tries the search on small lists and compares the order of what it finds, not only the selection.
 * One table covers kinds of match and keyboards, the other sizes and numbers that are easily
 * confused.
 */
import { expect, it } from 'vitest';
import { bestMatches } from './bestMatches';

const PARTIES = [
  { name: 'Abid', phone: '0300 555' },
  { name: 'Salim', phone: '' },
  { name: 'Kamal Ali', phone: '' },
  { name: 'Ali Raza', phone: '' },
  { name: 'Shop 555', phone: '' },
  { name: 'Salima Ali', phone: '' },
  { name: 'ALI', phone: '' },
  { name: 'چاۓ علی', phone: '' },
];

// For "ali", the whole name comes first, then the name that starts with it, then those that have
// it as a word, and last "Salim", which only contains it. "Kamal Ali" precedes "Salima Ali"
// because the word stands one place sooner.
it.each([
  ['ali', ['ALI', 'Ali Raza', 'Kamal Ali', 'Salima Ali', 'Salim']],
  [' Ali r', ['Ali Raza']],
  ['ali k', ['Kamal Ali']],
  ['555', ['Shop 555', 'Abid']],
  ['علی', ['چاۓ علی']],
  // An Arabic keyboard has another ye.
  ['علي', ['چاۓ علی']],
  ['tariq', []],
])('finds with "%s" what matches and nothing else, the best first', (typed, names) =>
  expect(
    bestMatches(
      PARTIES,
      typed,
      ({ name }) => name,
      ({ phone }) => phone,
    ).map(({ name }) => name),
  ).toEqual(names),
);

it('finds the size that was typed before those in which its letter only begins a word', () => {
  const best: Record<string, string> = {
    'men m': "Men's Shirt M",
    "men's s": "Men's Shirt S",
    'shirt xl': "Men's Shirt XL",
    'men white m': "Men's White Shirt M",
    'men white s': "Men's White Long Shirt S",
    'bella 200': 'Belladonna 200 30 ml',
    'bella 30': 'Belladonna 30 30 ml',
    'milk 1.5': 'Milk 1.5L',
    'milk 1': 'Milk 1L',
    lays: "Lay's Masala",
    'linen m mid': 'Linen Shirt M Midnight Blue',
    'linen s mus': 'Linen Shirt (S) Mustard',
  };
  // All names share one list, so each typed text must also beat the names meant for the others.
  const names = ['Displays', 'Linen Shirt (L) Mustard', 'Linen Shirt XS Midnight Blue', ...Object.values(best)];
  for (const [typed, name] of Object.entries(best)) expect(bestMatches(names, typed, (one) => one)[0]).toBe(name);
});

it('finds all with a blank text', () => expect(bestMatches(PARTIES, ' ', ({ name }) => name)).toBe(PARTIES));
