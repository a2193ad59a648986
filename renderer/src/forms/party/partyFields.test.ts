/*
 * Tests how the texts of a party's form are checked, turned into what is stored and compared with
 * the stored party. The books hold a single party, which the check for a used e-mail finds; the
 * other stored parties are copies that never enter the books.
 */
import { beforeAll, expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { eachPartyText, type PartyRow } from '#shared/records/parties';
import { faultsOf, partyChangesOf, partyFieldsOf, partyFormOf, type PartyFields } from './partyFields';

const STORED: PartyRow = {
  ...eachPartyText(() => ''),
  id: 1,
  name: 'Shop 24',
  phone: '+923001234567',
  openingBalance: -500.25,
  balance: 0,
  type: 'customer',
  email: 'shop@example.com',
  gstin: '1234567-8',
  address: 'Mall Road, Lahore',
};
/**
 * The phone is in national digits, and the spaces around the name come off in `partyFormOf`.
 */
const TYPED: PartyFields = { ...partyFieldsOf(), name: ' Dar Brothers ', phone: '3001234567' };

beforeAll(() => applyHydration({ parties: [STORED] }));

it.each<[Partial<PartyFields>, object]>([
  [{}, {}],
  [{ phone: '', gstin: ' 1234567-8 ' }, {}],
  [{ name: ' ' }, { name: 'Party name is required' }],
  [{ name: 'Dar & Sons 2', phone: '4235761234' }, {}],
  [{ phone: '30012345678' }, { phone: 'Please enter a valid phone number for the selected country' }],
  [{ email: 'dar@' }, { email: 'Enter a valid email address' }],
  [{ email: ' SHOP@example.com ' }, { email: 'This email is already used by another party' }],
])('checks a new party with %o', (typed, messages) => {
  expect(faultsOf({ ...TYPED, ...typed })).toEqual(messages);
});

it('saves a stored party unchanged', () => {
  const opened = partyFieldsOf(STORED);
  expect(opened).toMatchObject({ openingBalance: '500.25', balanceDirection: 'payable' });
  expect(faultsOf(opened, STORED)).toEqual({});
  // The stored party is the larger object, so it is the one matched. `partyFormOf` gets no stored
  // party here and must rebuild the phone from its digits.
  expect(STORED).toMatchObject(partyFormOf(opened));
});

it.each(['', '0300-1234567', '12345'])('leaves the imported phone "%s" alone until it is edited', (phone) => {
  // Another party has the same e-mail.
  const stored = { ...STORED, id: 2, phone };
  const opened = { ...partyFieldsOf(stored), address: 'Canal Road' };
  expect(faultsOf(opened, stored)).toEqual({});
  expect(partyFormOf(opened, stored)).toMatchObject({ phone, address: 'Canal Road' });
  // The e-mail, though taken, is still untouched and passes; only the edited phone is checked.
  expect(Object.keys(faultsOf({ ...opened, phone: '3' }, stored))).toEqual(['phone']);
});

it.each<[Partial<PartyFields>, object]>([
  [{}, {}],
  [{ address: '' }, { address: '' }],
  [{ balanceDirection: 'receivable' }, { openingBalance: 500.25 }],
  [
    { phone: '3007654321', name: 'Shop ' },
    { phone: '+923007654321', name: 'Shop' },
  ],
])('sends of an edit with %o only what it changes', (typed, changes) => {
  // The leading space is trimmed on both sides of the comparison, so it doesn't count as a change.
  const stored = { ...STORED, email: ' shop@example.com' };
  const form = partyFormOf({ ...partyFieldsOf(stored), ...typed }, stored);
  expect(partyChangesOf(stored, form)).toEqual(changes);
});

// Plain negation would give -0, which the matcher tells from 0.
it('stores an empty opening balance as 0 in either direction', () => {
  expect(partyFormOf({ ...TYPED, balanceDirection: 'payable' })).toMatchObject({
    name: 'Dar Brothers',
    openingBalance: 0,
  });
});
