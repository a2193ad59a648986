/*
 * Rows are stored straight into the tables, without the app's writes, and the books are then read
 * whole through `hydrateAll`. So these tests fix how stored values turn into ledger entries and
 * other documents: order, numbering, defaults, and how much counts as paid. Each test opens its
 * own rows and names just the columns that matter to it.
 */
import { expect, it } from 'vitest';
import { openTestRows } from './testRows';
import { hydrateAll } from './testSnapshot';

it('lists sales, purchases and payments, each oldest first, and numbers them by place', async () => {
  const { db, exec, store } = openTestRows();
  store('deposits', { id: 7 });
  store('purchases', { id: 2 });
  // Key 9 is stored before 4 to show that the order comes from the keys. The two proformas differ
  // in case, and both must stay out of the ledger.
  store(
    'sales',
    { id: 9 },
    { id: 4 },
    { id: 5, sale_status: 'performa_invoice' },
    { id: 6, sale_status: 'Performa_Invoice' },
  );
  const places = async () => (await hydrateAll(exec)).ledger.map((txn) => [txn.id, txn.__src.table, txn.__src.pk]);
  expect(await places()).toEqual([
    [1, 'sales', 4],
    [2, 'sales', 9],
    [3, 'purchases', 2],
    [4, 'deposits', 7],
  ]);
  // A ledger id is a place and not a key: without sale 4, sale 9 moves from place 2 to 1 and all
  // later entries move up too.
  db.exec('DELETE FROM sales WHERE id = 4');
  expect(await places()).toEqual([
    [1, 'sales', 9],
    [2, 'purchases', 2],
    [3, 'deposits', 7],
  ]);
  // Unlike the ledger, this list has the newest first.
  expect((await hydrateAll(exec)).nonLedgerDocs.proforma.map((doc) => doc.id)).toEqual([6, 5]);
});

it('reads a sale with its lines as they were entered', async () => {
  const { exec, store } = openTestRows();
  // Half an hour before midnight UTC must still read as 7 March. Local time would make it 8 March
  // in any zone east of UTC by that half hour or more.
  store('sales', {
    id: 3,
    date: '2024-03-07T23:30:00.000Z',
    reference_no: 'INV-3',
    customer_id: 5,
    customer: 'Asif',
    note: 'by hand',
    total: 100,
    total_discount: 10,
    total_tax: 17,
    order_tax_id: '17',
    grand_total: 107,
    paid: 100,
    sale_status: 'completed',
    paymentmethod: 'cash',
  });
  // The first line lacks a unit and a unit price, so it reads as unit 0 at the net price of 30. In
  // the second line a tax of 0 is a real value and must not vanish like an empty one.
  store(
    'sale_items',
    {
      sale_id: 3,
      product_id: 8,
      quantity: 2,
      product_unit_id: null,
      unit_price: null,
      net_unit_price: 30,
      batch_no: '',
      serial_no: null,
      discount_percentage: null,
    },
    {
      sale_id: 3,
      product_id: 9,
      quantity: 1,
      product_unit_id: 4,
      unit_price: 40,
      batch_no: 'B1',
      serial_no: 'S1',
      expiry_date: '2025-01-01',
      mfg_date: '2023-01-01',
      tax_rate_id: 6,
      tax: '0',
      item_tax: 0,
      discount_percentage: 5,
      item_discount: 2,
    },
  );
  expect((await hydrateAll(exec)).ledger).toEqual([
    {
      id: 1,
      docKey: 'sale-invoices',
      type: 'Sale Invoice',
      ref: 'INV-3',
      date: '07/03/2024',
      partyId: 5,
      partyName: 'Asif',
      itemId: 8,
      items: [
        { itemId: 8, qty: 2, unitId: 0, price: 30 },
        {
          itemId: 9,
          qty: 1,
          unitId: 4,
          price: 40,
          batchNo: 'B1',
          serialNo: 'S1',
          expDate: '2025-01-01',
          mfgDate: '2023-01-01',
          taxId: '6',
          taxRate: 0,
          taxAmt: 0,
          discountPct: 5,
          discountAmt: 2,
        },
      ],
      total: 107,
      subtotal: 100,
      discount: 10,
      tax: 17,
      taxRate: 17,
      note: 'by hand',
      paid: 100,
      paymentMethod: 'cash',
      taxAuthorityStatus: 'not_applicable',
      taxAuthorityInvoiceNo: null,
      taxAuthorityError: null,
      __src: { table: 'sales', pk: 3 },
    },
  ]);
});

// A sale may show more paid than its total, 250 on 100. Status is matched in any case. A blank
// payment method means credit on a sale, but a missing one means cash on a deposit.
it.each([
  ['sales', { grand_total: 100, paid: 250 }, { docKey: 'sale-invoices', paid: 250 }],
  ['sales', { grand_total: 0.3, paid: 0.1 + 0.2 - 1e-12 }, { docKey: 'sale-invoices' }],
  [
    'sales',
    { grand_total: 100, paid: 0, sale_status: 'Returned' },
    { docKey: 'sale-return', type: 'Sale Return', paid: 0 },
  ],
  [
    'sales',
    { customer_id: 0, customer: '', paymentmethod: '' },
    { partyId: 0, partyName: '', itemId: null, paymentMethod: 'credit' },
  ],
  [
    'purchases',
    { grand_total: 100, paid: 40, supplier_id: 3 },
    { docKey: 'purchase-bills', partyId: 3, paid: 40, paymentMethod: 'credit' },
  ],
  ['purchases', { grand_total: 100, status: 'RETURNED' }, { docKey: 'purchase-return', paid: 0 }],
  [
    'deposits',
    { id: 12, type: 1, paid_by: 'cheque', amount: 5 },
    { docKey: 'payment-out', ref: 'DEP-12', total: 5, paid: 5, paymentMethod: 'cheque' },
  ],
  ['deposits', { type: 2, paid_by: null }, { docKey: 'payment-in', type: 'Payment In', paymentMethod: 'cash' }],
] as const)('reads %s %o', async (table, row, expected) => {
  const { exec, store } = openTestRows();
  store(table, row);
  // Only the named members are compared, but the array must have exactly one entry.
  expect((await hydrateAll(exec)).ledger).toMatchObject([expected]);
});

it('names the latest account that the money of a document went to, and no account of a loan', async () => {
  const { exec, store } = openTestRows();
  store('sales', { id: 1 }, { id: 2 });
  store('payments', { id: 10, sale_id: 1 }, { id: 11, sale_id: 1 }, { id: 12, sale_id: 2 });
  store('deposits', { id: 12 }, { id: 13 });
  // Sale 1 has payments 10 and 11, and the later entry gives account 6. Id 12 is both a payment
  // and a deposit, so the entry's type has to decide: type 3 gives deposit 12 account 8, while
  // sale 2 gets none because no type 1 entry names its payment.
  store(
    'bank_go',
    { type: 1, item_id: 10, a_id: 90, notes: '{"t":"Loan","k":"payment"}' },
    { type: 1, item_id: 10, a_id: 5, notes: '{"t":"Sale Invoice"}' },
    { type: 1, item_id: 11, a_id: 6, notes: null },
    { type: 2, item_id: 12, a_id: 7 },
    { type: 3, item_id: 12, a_id: 8 },
  );
  expect((await hydrateAll(exec)).ledger.map((txn) => txn.bankAccountId)).toEqual([6, undefined, 8, undefined]);
});

it('tells what was paid with a bill, whatever payments covered since, and what was paid back on returns', async () => {
  const { exec, store } = openTestRows();
  // Of the 650 paid on bill 1, later payments brought 400 + 200, which leaves the 50 paid with the
  // bill itself.
  store(
    'purchases',
    { id: 1, supplier_id: 5, grand_total: 700, paid: 650 },
    { id: 2, status: 'returned' },
    { id: 3, status: 'returned' },
  );
  store('sales', { id: 1, sale_status: 'returned' }, { id: 2, sale_status: 'completed' });
  const payment = { type: 1, company_id: 5 };
  store(
    'deposits',
    { ...payment, note: '{"alloc":[{"id":1,"amt":400},{"id":77,"amt":1}]}' },
    { ...payment, note: '{"alloc":[{"id":1,"amt":200}]}' },
    { ...payment, note: 'thanks' },
  );
  // On returns the money comes from these rows: 30 by bank and 70 by cheque count, while the 30 on
  // credit never changed hands. Sale 2 is no return, so its row of 70 leaves `paid` at 0.
  store(
    'payments',
    { purchase_id: 1, paid_by: 'cash', amount: 50 },
    { purchase_id: 2, paid_by: 'bank', amount: 30 },
    { purchase_id: 3, paid_by: 'credit', amount: 30 },
    { sale_id: 1, paid_by: 'cheque', amount: 70 },
    { sale_id: 2, paid_by: 'cash', amount: 70 },
  );
  const told = (await hydrateAll(exec)).ledger.map(({ __src, paid }) => [__src.table, __src.pk, paid]);
  // The three deposits come last in the ledger and are cut off here.
  expect(told.slice(0, 5)).toEqual([
    ['sales', 1, 70],
    ['sales', 2, 0],
    ['purchases', 1, 50],
    ['purchases', 2, 30],
    ['purchases', 3, 0],
  ]);
});

it('sets payments against a bill only as far as it has room, when two tills have paid it', async () => {
  const { exec, store } = openTestRows();
  // Two payments of 600 and 100 in cash make 1300 on a bill of 1000. What was paid with the bill
  // must still come out as 100.
  store('purchases', { id: 1, supplier_id: 5, grand_total: 1000, paid: 1300 });
  store('payments', { purchase_id: 1, paid_by: 'cash', amount: 100 });
  const payment = { type: 1, company_id: 5, amount: 600, note: '{"alloc":[{"id":1,"amt":600}]}' };
  store('deposits', payment, payment);
  expect((await hydrateAll(exec)).ledger[0]).toMatchObject({ paid: 100 });
});

it('files quotes under the kind in their staff note, newest first', async () => {
  const { exec, store } = openTestRows();
  const parties = { customer_id: 1, customer: 'Asif', supplier_id: 2, supplier: 'Bilal' };
  // A quote without a staff note counts as an estimate, and the kind is found even amid other
  // text. Quotes 4 and 5 must show up nowhere.
  store(
    'quotes',
    { id: 1, staff_note: null, ...parties, status: '' },
    { id: 2, staff_note: 'type:estimate', ...parties, status: 'Open' },
    { id: 3, staff_note: 'x type:purchase-order;', ...parties },
    { id: 4, staff_note: 'type:proforma' },
    { id: 5, staff_note: 'type:unheard-of' },
  );
  store('quote_items', { quote_id: 3, product_id: 8, quantity: 2, product_unit_id: 4, unit_price: 5 });
  // This proforma has the same id as quote 3, and `__src` tells which table it is from. Its
  // balance is 100 - 30 = 70.
  store('sales', { id: 3, sale_status: 'performa_invoice', grand_total: 100, paid: 30, paymentmethod: 'cash' });
  const { nonLedgerDocs: docs } = await hydrateAll(exec);
  expect(docs.estimate).toMatchObject([{ id: 2, partyName: 'Asif', status: 'Open' }, { id: 1 }]);
  // An empty status is left out altogether, not passed on as an empty text.
  expect(docs.estimate[1]).not.toHaveProperty('status');
  expect(docs['purchase-order']).toMatchObject([
    { partyId: 2, partyName: 'Bilal', itemId: 8, items: [{ itemId: 8, qty: 2, unitId: 4, price: 5 }] },
  ]);
  expect(docs.proforma).toMatchObject([
    { id: 3, balance: 70, paymentMethod: 'cash', __src: { table: 'sales', pk: 3 } },
  ]);
  // Kinds without documents still have their empty list.
  expect([docs['sale-order'], docs['delivery-challan']]).toEqual([[], []]);
});
