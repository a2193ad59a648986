/*
 * Checks how `applyDelta` carries one `Books` value to the next when a delta arrives. `first`
 * loads revision 10 from a delta that follows nothing, and the tests then lay smaller deltas over
 * it through `apply`. They compare contents with `toEqual`, and use `toBe` where an untouched row
 * or list has to remain the same object.
 */
import { expect, it } from 'vitest';
import { applyDelta, noBooks, type Books } from './books';
import type { ErpDelta, LedgerTable, UnnumberedTxn } from './delta';

const txn = (table: LedgerTable, pk: number, total = 0): UnnumberedTxn => ({
  docKey: 'sale-invoices',
  type: '',
  ref: '',
  date: '',
  partyId: 0,
  itemId: null,
  items: [],
  total,
  balance: 0,
  paymentMethod: 'cash',
  __src: { table, pk },
});
const brand = (id: number, name = `brand ${id}`) => ({ id, name });
const entry = (id: number) => ({ id, date: '', type: '', ref: '', amount: id, direction: 'in' as const });

function apply(books: Books, delta: Partial<ErpDelta>): Books {
  // The spread comes last, so `first` can replace the default revision and `follows`.
  const next = applyDelta(books, { revision: books.revision + 1, follows: books.revision, changes: {}, ...delta });
  if (!next) throw new Error('a gap');
  return next;
}

const first = () =>
  apply(noBooks(), {
    revision: 10,
    follows: null,
    changes: {
      brands: { put: [brand(2), brand(5), brand(7)] },
      bankTxns: { 1: { put: [entry(8), entry(3)] }, 2: {} },
      ledger: {
        sales: { put: [txn('sales', 4), txn('sales', 9)] },
        purchases: { put: [txn('purchases', 2)] },
        deposits: { put: [txn('deposits', 7)] },
      },
    },
  });
const places = (books: Books) => books.data.ledger.map((row) => [row.id, row.__src.table, row.__src.pk]);

it('puts, replaces and removes rows in the order of their list, and keeps the others', () => {
  const books = first();
  const next = apply(books, {
    changes: {
      brands: { put: [brand(1), brand(5, 'new name'), brand(9)], gone: [2, 44] },
      bankTxns: { 1: { put: [entry(9), entry(5)], gone: [3] }, 2: null, 3: {} },
    },
  });
  expect(next.data.brands).toEqual([brand(1), brand(5, 'new name'), brand(7), brand(9)]);
  expect(next.data.brands[2]).toBe(books.data.brands[2]);
  // Account 1 lists its highest id first, so 9 and 5 go around 8. Null removes account 2, while an
  // empty change gives account 3 an empty list.
  expect(next.data.bankTxns).toEqual({ 1: [entry(9), entry(8), entry(5)], 3: [] });
  expect(next.data.ledger).toBe(books.data.ledger);
  expect(books.data.brands).toEqual([brand(2), brand(5), brand(7)]);
});

it('numbers the ledger by place: sales, purchases, payments', () => {
  const books = first();
  expect(places(books)).toEqual([
    [1, 'sales', 4],
    [2, 'sales', 9],
    [3, 'purchases', 2],
    [4, 'deposits', 7],
  ]);
  const next = apply(books, {
    changes: { ledger: { sales: { put: [txn('sales', 10)], gone: [4] }, purchases: { put: [txn('purchases', 1)] } } },
  });
  expect(places(next)).toEqual([
    [1, 'sales', 9],
    [2, 'sales', 10],
    [3, 'purchases', 1],
    [4, 'purchases', 2],
    [5, 'deposits', 7],
  ]);
  // The payment moves from number 4 to 5 but is still the same object, so the older books now show
  // 5 for it too.
  expect(next.data.ledger[4]).toBe(books.data.ledger[3]);
});

it('skips what it holds already and refuses to skip what it lacks', () => {
  const books = first();
  expect(applyDelta(books, { revision: 10, follows: 9, changes: { brands: { gone: [2] } } })).toBe(books);
  // The books are at 10, so a delta that follows 11 leaves a gap.
  expect(applyDelta(books, { revision: 12, follows: 11, changes: {} })).toBeNull();
  // Following null replaces everything, even with the lower revision 3.
  expect(applyDelta(books, { revision: 3, follows: null, changes: {} })?.data).toEqual(noBooks().data);
});
