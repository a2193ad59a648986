/*
 * Checks the profile's pure helpers and the card's line breaking without a screen or a canvas. The
 * cases cover filling in from the account, merging a change from elsewhere into a draft, and
 * deriving initials, file names and lines from awkward names.
 */
import { describe, expect, it } from 'vitest';
import { wrapLines } from './businessCard';
import { cardFileName, contactOf, draftOf, updateUntouched, initialsOf, type ProfileDraft } from './profile';

const BILLER = { name: ' Corner Shop ', address: 'Lahore', phone: null, email: 'a@shop.pk' };

it("fills what isn't stored from the account", () => {
  expect(contactOf({ companyName: '', companyEmail: 'till@shop.pk' }, BILLER)).toEqual({
    name: 'Corner Shop',
    address: 'Lahore',
    phone: '',
    email: 'till@shop.pk',
  });
  expect(contactOf({ companyName: 'My Business' }, BILLER).name).toBe('My Business');
  expect(contactOf({}, null).name).toBe('My Business');
});

describe('while another window changes every field of the profile', () => {
  const seed = draftOf({}, contactOf({}, BILLER));
  const next: ProfileDraft = {
    ...{ name: 'Other', address: 'Multan', phone: '061', email: 'b@shop.pk', themeColor: '#C0392B' },
    ...{ businessType: 'LLP', businessCategory: 'Retailer', pincode: '54000', booksBeginningDate: '01/07/2026' },
  };

  // Each field is edited alone, once to a text and once to nothing. Clearing a field that was
  // seeded empty, such as the phone, is no edit, so that pair is skipped.
  it.each(Object.keys(next))('only an edited %s stays', (field) => {
    for (const typed of ['Typed', ''])
      if (typed !== seed[field as keyof ProfileDraft])
        expect(updateUntouched({ ...seed, [field]: typed }, seed, next)).toEqual({ ...next, [field]: typed });
  });
});

// Initials take the first two pieces around single spaces, so a double space leaves an empty
// second piece and one letter. Destructuring goes by code point, which keeps the emoji whole.
it.each([
  ['Ali traders and sons', 'AT', 'Ali-traders-and-sons-card.png'],
  ['Ali  Traders', 'A', 'Ali-Traders-card.png'],
  ['', 'MB', 'business-card.png'],
  ['🍵 ../..', '🍵.', '--card.png'],
])('"%s" has the initials %s and the card %s', (name, initials, file) => {
  expect([initialsOf(name), cardFileName(name)]).toEqual([initials, file]);
});

it.each([
  ['', []],
  ['ab\ncd  ef gh ', ['ab cd', 'ef gh']],
  ['toolong a b', ['toolong', 'a b']],
])('wraps %j at five letters as %j', (text, lines) => {
  // Each character counts as one wide. "ab cd" measures exactly 5 and still fits, as only a
  // greater width starts a new line.
  expect(wrapLines({ measureText: ({ length }) => ({ width: length }) }, text, 5)).toEqual(lines);
});
