/*
 * Checks that a stored document prints again with the sums, units, names and payment mode that
 * belong to it. Some cases make a row in memory and give it straight to `reprintOf`; others write
 * to a test shop and read the row back, because what they check depends on saving. Where sums
 * matter, the result also goes through `genericDocToDoc` and `figuresOf`, so that the printed
 * figures are compared and not just the fields.
 */
import { beforeAll, expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testItem, testParty, testTxn } from '#data/books/testRows';
import { hydrateAll } from '#shared/erp/read/testSnapshot';
import { BANK, BOX, SOAP, SUPPLIER, draftOf, openTestShop } from '#shared/erp/write/testShop';
import { figuresOf } from '#shared/printing/figures';
import { genericDocToDoc } from '#shared/printing/toPrintDoc';
import type { LedgerDocKey, LedgerTxnRow } from '#shared/records/documents';
import type { PaymentMethod } from '#shared/records/money';
import { reprintOf } from './reprint';

/**
 * What `fields` leaves out comes from `testTxn`, such as the date 01/01/2024 and the party Asif
 * that are expected below.
 */
const stored = (docKey: LedgerDocKey, fields: Partial<LedgerTxnRow>) => ({ id: 1, ...testTxn(docKey, 1, fields) });

// `reprintOf` looks up parties and items in these shared books, so they must be filled before the
// first case.
beforeAll(() =>
  applyHydration({
    parties: [testParty({ id: 1, name: 'Asif', phone: '+923001234567', gstin: '0123', openingBalance: 70 })],
    units: [
      { id: 1, full: 'Piece', short: 'Pc' },
      { id: 2, full: 'Dozen', short: 'Dz' },
    ],
    items: [testItem({ id: 1, name: 'Soap', unitId: 1 }), testItem({ id: 2, name: 'Tea', unitId: 1 })],
  }),
);

it('prints lines that add up to the stored total, each in its unit', async () => {
  const items = [
    { itemId: 1, qty: 2, unitId: 2, price: 300 },
    { itemId: 1, qty: 4, unitId: 0, price: 100, taxRate: 0 },
  ];
  // The lines cost 600 and 400, so the discount of 100 is 10% of each. The first becomes 540 plus
  // 10% tax, 594; the second has its own rate of 0 and stays at 360. Together they make 954.
  const sale = stored('sale-invoices', { items, discount: 100, taxRate: 10, total: 954, paymentMethod: 'bank' });
  const printed = await reprintOf(sale);
  expect(printed).toMatchObject({ party: 'Asif', date: '01/01/2024', payMode: 'Bank Transfer' });
  expect(printed.items).toMatchObject([
    { name: 'Soap', unit: 'Dz', discP: 10, taxP: 10 },
    { name: 'Soap', unit: 'Pc', discP: 10, taxP: 0 },
  ]);
  expect(figuresOf(genericDocToDoc(printed)).amount).toBe(954);
});

it('prints the tax of a bill that tells no rate, as one from old books', async () => {
  const items = [{ itemId: 1, qty: 3, unitId: 1, price: 33.35 }];
  // 3 × 33.35 is 100.05, less 5 is 95.05. The tax of 16.16 is about 17% of that, and both add up
  // to 111.21.
  const bill = stored('sale-invoices', { items, subtotal: 100.05, discount: 5, tax: 16.16, total: 111.21 });
  const printed = await reprintOf(bill);
  expect(printed.items).toMatchObject([{ taxP: 17 }]);
  expect(figuresOf(genericDocToDoc(printed))).toMatchObject({ discount: 5, tax: 16.16, amount: 111.21 });
});

// The first sale has no `reportedWith` and keeps its number. The second was reported with 500 but
// now totals 1000, so the number is left out.
it('shows the number that the tax authority gave only beside the sums that it was told', async () => {
  const reported = { taxAuthorityStatus: 'synced', taxAuthorityInvoiceNo: 'F-2', total: 1000 } as const;
  const corrected = { ...reported, reportedWith: { total: 500, tax: 0 } };
  expect((await reprintOf(stored('sale-invoices', reported))).taxAuthorityInvoiceNo).toBe('F-2');
  expect((await reprintOf(stored('sale-invoices', corrected))).taxAuthorityInvoiceNo).toBeUndefined();
});

it('prints lines in the unit in which they were sold', async () => {
  // The first line is stored as 24 pieces at 1100 / 12 each but was sold as 2 boxes. A box is thus
  // 12 pieces and prints at 1100 again. The second has no sold unit and stays in pieces.
  const items = [
    { itemId: 2, qty: 24, unitId: 1, price: 1100 / 12, soldQty: 2, soldUnit: 'Box' },
    { itemId: 2, qty: 12, unitId: 1, price: 100 },
  ];
  expect((await reprintOf(stored('sale-invoices', { items, total: 3400 }))).items).toMatchObject([
    { qty: 2, unit: 'Box', price: 1100, amount: 2200 },
    { qty: 12, unit: 'Pc', price: 100, amount: 1200 },
  ]);
});

// A payment without `paid` counts as handed over in full, a purchase return without it as nothing
// paid back.
it.each<[LedgerDocKey, Partial<LedgerTxnRow>, number]>([
  ['payment-in', {}, 500],
  ['sale-invoices', { paid: 400 }, 400],
  ['sale-return', { paid: 200 }, 200],
  ['purchase-return', {}, 0],
])('prints what was paid of 500 in %s', async (docKey, fields, received) => {
  const figures = figuresOf(genericDocToDoc(await reprintOf(stored(docKey, { total: 500, ...fields }))));
  expect(figures).toMatchObject({ subTotal: 500, grandTotal: 500, received });
});

// The method is printed once part of the bill is paid, as with 300 of 500 in cash. With all 500
// open it reads Credit, even for a bank purchase. `reprintOf` only labels the stored method, so
// this case needs the real write and read.
it.each<[PaymentMethod, number, string]>([
  ['bank', 0, 'Bank Transfer'],
  ['cash', 200, 'Cash'],
  ['credit', 500, 'Credit'],
  ['bank', 500, 'Credit'],
])('prints a purchase of 500 by %s with %d open as paid by %s', async (paymentMethod, balance, payMode) => {
  const shop = openTestShop();
  const bill = { docKey: 'purchase-bills', type: 'Purchase Bill', ref: 'BILL-1', date: '01/03/2025' } as const;
  const paid = { total: 500, balance, paymentMethod, bankAccountId: BANK };
  await shop.write({ kind: 'postLedgerTxn', draft: { ...bill, ...paid, partyId: SUPPLIER, items: [] } });
  expect(await Promise.all((await hydrateAll(shop.exec)).ledger.map(reprintOf))).toMatchObject([{ payMode }]);
});

it('prints who the party is, and the note', async () => {
  expect(await reprintOf(stored('sale-invoices', { note: 'By Friday' }))).toMatchObject({
    phone: '+923001234567',
    partyGstin: '0123',
    notes: 'By Friday',
  });
});

it('prints the stored name of a party that is gone', async () => {
  // The books hold no party 9, so the name can only come from the document.
  expect((await reprintOf(stored('sale-invoices', { partyId: 9, partyName: 'Bilal' }))).party).toBe('Bilal');
});

// The MRP is 12 when the document is saved and 15 when it is printed, so the order of the two
// updates matters: 12 proves that the line kept its own.
it.each(['sale-invoices', 'purchase-bills', 'estimate'] as const)('prints the MRP of the day in %s', async (docKey) => {
  const shop = openTestShop();
  shop.db.exec(`UPDATE products SET mrp = 12, product_details = 'Mild' WHERE id = ${SOAP}`);
  const items = [{ itemId: SOAP, qty: 2, unitId: BOX, price: 100 }];
  await (docKey === 'estimate'
    ? shop.write({
        kind: 'postNonLedgerDoc',
        draft: { docKey, ref: 'E-1', date: '01/03/2025', partyId: 0, items, total: 200 },
      })
    : shop.post(draftOf(docKey, { items, total: 200 })));
  shop.db.exec('UPDATE products SET mrp = 15');
  const books = await hydrateAll(shop.exec);
  // The item's description is looked up in the books, so the shop's rows have to be loaded before
  // printing.
  applyHydration(books);
  const [doc] = [...books.ledger, ...books.nonLedgerDocs.estimate];
  // Base units in one box, from a line of 2 boxes. The stored MRP is for one base unit, while the
  // print shows it for the box.
  const size = (doc?.items[0]?.baseQty ?? 0) / 2;
  expect((await reprintOf(doc!)).items).toMatchObject([{ mrp: 12 * size, descr: 'Mild' }]);
});
