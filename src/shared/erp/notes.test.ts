/*
 * These tests pin the texts that notes.ts stores beside money entries, supplier payments and
 * cheques. Each kind is written and read back, then fed texts of another form, which must give a
 * plain default instead of an error.
 */
import { expect, it } from 'vitest';
import {
  decodeMoneyNotes,
  decodePurchaseAllocations,
  encodeMoneyNotes,
  encodePurchaseAllocations,
  isLoanLeg,
  parseChequeStatus,
} from './notes';

it('reads money notes in every form that was ever stored', () => {
  const none = { t: '', r: '', d: '', k: '' };
  expect(decodeMoneyNotes(encodeMoneyNotes({ t: 'Sale Invoice', r: 'INV-1' }))).toEqual({
    ...none,
    t: 'Sale Invoice',
    r: 'INV-1',
  });
  // The last three parse as JSON but not to an object, so the whole text becomes the label `t`.
  for (const text of ['by hand', '17', 'null', '"quoted"'])
    expect(decodeMoneyNotes(text)).toEqual({ ...none, t: text });
  for (const empty of ['', null, '[]', '{"t":null}']) expect(decodeMoneyNotes(empty)).toEqual(none);
  expect(isLoanLeg('{"t":"Loan Payment","k":"payment"}')).toBe(true);
  expect(isLoanLeg('{"t":"Cheque Cleared"}')).toBe(false);
});

it('reads back the shares of a supplier payment, and none from any other note', () => {
  const shares = [
    { id: 4, amt: 1000.5 },
    { id: 9, amt: 200 },
  ];
  // The exact text matters, because the SQL in `SHARES` and `purchasesNamedIn` looks for `alloc`
  // and `id` by name.
  expect(encodePurchaseAllocations(shares)).toBe('{"alloc":[{"id":4,"amt":1000.5},{"id":9,"amt":200}]}');
  expect(decodePurchaseAllocations(encodePurchaseAllocations(shares))).toEqual(shares);
  expect(encodePurchaseAllocations([])).toBeNull();
  for (const note of [null, '', 'thanks', '[]', '{"alloc":5}', '7'])
    expect(decodePurchaseAllocations(note)).toEqual([]);
});

// `cleared` is looked for first, so it wins wherever it stands in the note.
it.each([
  ['status:open', 'open'],
  ['status:bounced status:cleared', 'cleared'],
  ['x status:bounced', 'bounced'],
  [null, 'open'],
])('reads the cheque note %j as %s', (note, status) => expect(parseChequeStatus(note)).toBe(status));
