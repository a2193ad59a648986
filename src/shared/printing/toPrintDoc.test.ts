/*
 * Checks how a bill just saved and a stored document each turn into what is printed. The bill
 * cases lay a few changes over one base bill and go through `txnToDoc`, while the stored ones go
 * straight to `genericDocToDoc`. Matching is partial, so fields that a case doesn't name go
 * unchecked.
 */
import { expect, it } from 'vitest';
import {
  copyLabelFor,
  genericDocToDoc,
  txnToDoc,
  type GenericDoc,
  type GenericDocItem,
  type TxnDocInput,
  type TxnRow,
} from './toPrintDoc';

/**
 * Months count from 0, so this is 4 July, and the expected 04/07/2026 has the day first.
 */
const NOW = new Date(2026, 6, 4, 9, 5);
const tea: TxnRow = { item: 'Tea', qty: '12 boxes', unit: '', price: '50' };
const bill = (changes: Partial<TxnDocInput>) =>
  txnToDoc(
    {
      docLabel: 'Sale Invoice',
      number: '',
      party: '',
      rows: [{ ...tea, item: '' }, tea],
      discountPct: '5',
      taxRate: 17,
      received: '600',
      grandTotal: 1000,
      ...changes,
    },
    NOW,
  );

it('prints a saved bill with what it lacks filled in', () => {
  const doc = bill({});
  expect(doc).toMatchObject({
    title: 'Sale Invoice',
    invNo: '—',
    partyName: 'Walk-in Customer',
    date: '04/07/2026',
    receivedRatio: 0.6,
    total: 1000,
  });
  expect(doc.time).toMatch(/^0?9:05/);
  // Arrays must match in length, so this also shows that the row without a name is dropped. Tea
  // has no percentages of its own and takes the bill's 5 and 17.
  expect(doc.items).toMatchObject([{ name: 'Tea', qty: 12, unit: 'Pcs', price: 50, discP: 5, taxP: 17 }]);
});

it('prints the date that a bill was saved under', () => {
  expect(bill({ date: '01/02/2026' })).toMatchObject({ date: '01/02/2026', time: '' });
});

it.each<[string, Partial<TxnDocInput>, object]>([
  ['nothing charged', { grandTotal: 0 }, { receivedRatio: 0 }],
  ['nothing received', { received: '' }, { receivedRatio: 0 }],
  [
    "a row's own percentages, also 0",
    { rows: [{ ...tea, discP: 0, taxP: 0 }] },
    { items: [expect.objectContaining({ discP: 0, taxP: 0 })] },
  ],
])('knows %s', (_what, changes, expected) => {
  expect(bill(changes)).toMatchObject(expected);
});

// Without a price, the amount is shared out: 50 / 2 = 25. A quantity of 0 can't divide, so the
// amount itself becomes the price.
it.each<[GenericDocItem, { price: number; mrp?: number }]>([
  [{ name: 'Tea', qty: 2, amount: 50 }, { price: 25 }],
  [
    { name: 'Tea', qty: 2, amount: 50, price: 30, mrp: 35 },
    { price: 30, mrp: 35 },
  ],
  [{ name: 'Tea', qty: 0, amount: 50 }, { price: 50 }],
])('prices a listed line %o', (line, expected) => {
  expect(genericDocToDoc({ items: [line] }).items).toMatchObject([{ unit: '', ...expected }]);
});

// The ratio comes from what is unpaid: (1000 - 400) / 1000 = 0.6.
it.each<[string, GenericDoc, object]>([
  [
    'a paid sale',
    { date: '01/02/2025', total: 731, balance: 0 },
    { total: 731, receivedRatio: 1, date: '01/02/2025', time: '' },
  ],
  ['one that is partly paid', { total: 1000, balance: 400 }, { total: 1000, receivedRatio: 0.6 }],
  ['one that nobody paid', { total: 1000, balance: 1000 }, { receivedRatio: 0 }],
  ['nothing at all', {}, { items: [], invNo: '—', date: '04/07/2026' }],
])('prints %s again as it is stored', (_what, doc, expected) => {
  expect(genericDocToDoc(doc, NOW)).toMatchObject(expected);
});

// A single copy needs no label. Indexes from 2 on, such as 7 of 9, share the last one.
it('labels the copies of a document', () => {
  expect(
    [
      [0, 1],
      [0, 2],
      [1, 2],
      [2, 3],
      [7, 9],
    ].map(([index = 0, total = 0]) => copyLabelFor(index, total)),
  ).toEqual([...[undefined, 'Original for Recipient', 'Duplicate for Transporter', 'Office Copy', 'Office Copy']]);
});
