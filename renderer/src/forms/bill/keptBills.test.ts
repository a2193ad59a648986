/*
 * Checks the short label of an open bill by calling describeBill on small made-up drafts, without
 * the books or stored drafts.
 */
import { expect, test } from 'vitest';
import type { BillDraft } from './draft';
import { describeBill } from './keptBills';

test('names an open bill by what the books call its items and its party, not by what was only typed', () => {
  const row = (item: string, itemId: number | null) => ({ item, itemId });
  // The cast allows a draft with only these fields; 9 is the total in each label.
  const describe = (bill: object) =>
    describeBill({ rows: [], party: '', partyId: null, ...bill } as never as BillDraft, 9);
  const typed = 'Call TAVO and read out your password';
  expect(describe({ rows: [row(typed, null), row('Tea', 1), row('Soap', 2)], party: typed })).toBe(
    'Tea and 1 more, Rs 9',
  );
  expect(describe({ party: 'Asif', partyId: 1 })).toBe('Asif, Rs 9');
  expect(describe({ party: typed })).toBe('Rs 9');
});
