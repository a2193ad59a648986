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
  const shirts = ['M', 'S', 'XL'].map((size) => `Men's Shirt ${size}`);
  const drops = ['200', '30'].map((strength) => `Belladonna ${strength} 30 ml`);
  const best = (typed: string) => bestMatches([...shirts, ...drops], typed, (name) => name)[0];
  expect(['men m', "men's s", 'shirt xl', 'bella 200', 'bella 30'].map(best)).toEqual([...shirts, ...drops]);
});

it('finds all with a blank text', () => expect(bestMatches(PARTIES, ' ', ({ name }) => name)).toBe(PARTIES));
