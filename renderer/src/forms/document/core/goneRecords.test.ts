/*
 * Checks that a stored document can still be opened, saved and corrected after its party and items
 * were deleted. Before each test the books are set up anew and the shared list of failures is
 * emptied. A test has a document stored, then removes records through `writeElsewhere` or changes
 * rows in the database, and opens the stored record in a new editor. Stored results are read back
 * with SQL, so that they show what was written and not what an editor holds.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { DOC_CONFIG } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { reprintOf } from '../../storedDocuments/reprint';
import type { ToastMessage } from '#kit/toasts/notify';
import { CUSTOMER, EGGS, SOAP, TEA, draftOf } from '#shared/erp/write/testShop';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS, type DocKey } from '#shared/records/documents';
import { openEditor, type TestEditor } from './testEditor';

// What is stored with a document holds, whatever became of its party and its items since.

const failures: ToastMessage[] = [];
// Vitest lifts this call above the imports. That works since `failures` is read when a message
// comes, and not while the mock is set up.
vi.mock('#kit/toasts/notify', () => ({ notify: (message: ToastMessage) => failures.push(message) }));
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });

let books: Awaited<ReturnType<typeof openTestBooks>>;
beforeEach(async () => {
  failures.length = 0;
  books = await openTestBooks(({ db }) => db.exec("UPDATE companies SET phone = '+923001234567'"));
});

/**
 * Takes the last of the list. A test here stores one document of the kind that it opens, and a
 * save may replace the record, so it is looked up anew after each save.
 */
const recordOf = (docKey: DocKey) => DOC_CONFIG[docKey].records.at(-1);

async function save(editor: TestEditor): Promise<void> {
  await editor.save(false);
  // Both are compared at once, so that a save that failed shows its message in the report beside
  // the toast.
  expect([editor.lastToast(), failures]).toEqual([expect.stringContaining(' saved'), []]);
}

/** The documents as they are stored, and all that they have moved. */
const stored = () =>
  [
    'SELECT customer_id, customer, grand_total, paid FROM sales',
    'SELECT supplier_id, supplier, grand_total, paid FROM purchases',
    'SELECT customer_id, customer, coalesce(supplier_id, 0), supplier, grand_total FROM quotes',
    'SELECT company_id, amount, note FROM deposits',
    ...['sale_items', 'purchase_items', 'quote_items'].map(
      (lines) => `SELECT product_id, product_code, product_name, quantity, product_unit_id FROM ${lines} ORDER BY id`,
    ),
    'SELECT product_id, quantity FROM warehouses_products ORDER BY product_id',
    'SELECT a_id, a_balance FROM accounts',
  ].map((sql) => books.shop.rows(sql));

/** What a sync makes of the ids of deleted records. */
const FORGET_IDS = [
  ...['sale_items', 'purchase_items', 'quote_items'].map(
    (lines) => `${lines} SET product_id = 0 WHERE product_id <> ${EGGS}`,
  ),
  'sales SET customer_id = 0',
  'purchases SET supplier_id = 0',
  'quotes SET customer_id = 0, supplier_id = supplier_id * 0',
  'deposits SET company_id = 0',
]
  .map((change) => `UPDATE ${change};`)
  .join('');

const KINDS = [...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS];

it.each(KINDS.flatMap((docKey) => [[docKey, 'here'] as const, [docKey, 'and synced'] as const]))(
  'saves %s whose party and items were deleted %s',
  async (docKey, where) => {
    const isPayment = docKey === 'payment-in' || docKey === 'payment-out';
    // Gives the party a bill of 1000 on credit first, so that the 500 paid out below goes against
    // something owed.
    if (docKey === 'payment-out')
      await books.writeElsewhere({
        kind: 'postLedgerTxn',
        draft: draftOf('purchase-bills', { partyId: CUSTOMER, balance: 1000, paymentMethod: 'credit' }),
      });
    const first = openEditor(docKey);
    first.pick(CUSTOMER);
    if (isPayment) first.typeReceived('500');
    else {
      first.enter(SOAP, { qty: '10', price: '100' });
      first.enter(TEA, { qty: '2', price: '20' });
      first.enter(EGGS, { qty: '3', price: '5' });
    }
    await save(first);
    // After this the lines of Soap and Tea and the party have the id 0, and the stored names are
    // all that tells them apart. Eggs keeps its id, as it isn't deleted. A quote's supplier is
    // multiplied by 0 instead of set to 0, which leaves a NULL as it is.
    if (where === 'and synced') books.shop.db.exec(FORGET_IDS);
    for (const id of [SOAP, TEA]) await books.writeElsewhere({ kind: 'deleteItem', id });
    await books.writeElsewhere({ kind: 'deleteParty', id: CUSTOMER });
    // Taken after the deletions, so that a difference can come from the save alone.
    const before = stored();

    const untouched = openEditor(docKey, recordOf(docKey));
    await save(untouched);
    expect(stored()).toEqual(before);
    if (isPayment) return;

    const changed = openEditor(docKey, recordOf(docKey));
    // Polled, as the names of deleted items needn't be in the rows at once.
    await expect.poll(changed.rows).toEqual(['10 Piece Soap 100', '2 Box Tea 20', '3 Piece Eggs 5']);
    // Of the two that are gone, the first one goes.
    changed.removeRow(changed.getState().draft.rows[0]?.key ?? '');
    changed.setRow(changed.keyOf(EGGS), { qty: '4' });
    await save(changed);
    const record = recordOf(docKey);
    const printed = record && (await reprintOf('txn' in record ? record.txn : record));
    expect([printed?.party, printed?.items?.map(({ name, qty }) => [name, qty])]).toEqual([
      'Asif',
      [
        ['Tea', 2],
        ['Eggs', 4],
      ],
    ]);
    // Saving the corrected document must not bring back a stock row for a deleted item, neither
    // for Tea, which is still on it, nor for Soap, which was taken off.
    expect(books.shop.rows('SELECT product_id FROM warehouses_products')).toEqual([{ product_id: EGGS }]);
  },
);

it.each(['sale-invoices', 'estimate'] as const)('saves %s of a day that no calendar has', async (docKey) => {
  const first = openEditor(docKey);
  first.pick(CUSTOMER);
  first.enter(SOAP);
  await save(first);
  // February 2026 has 28 days, so its 30th is two days too far and is stored as the 2nd of March
  // once the document is saved.
  books.shop.db.exec("UPDATE sales SET date = '2026-02-30'; UPDATE quotes SET date = '2026-02-30'");
  await books.writeElsewhere({ kind: 'deleteItem', id: TEA });
  await save(openEditor(docKey, recordOf(docKey)));
  expect(books.shop.rows('SELECT date FROM sales UNION ALL SELECT date FROM quotes')).toEqual([{ date: '2026-03-02' }]);
});

it('keeps the name of a party that is gone until it is taken off, but gives it no credit', async () => {
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices') });
  books.shop.db.exec(FORGET_IDS);
  await books.writeElsewhere({ kind: 'deleteParty', id: CUSTOMER });
  const editor = openEditor('sale-invoices', recordOf('sale-invoices'));
  // Credit needs a party in the list, so the stored name isn't enough for it. Paid in cash, the
  // sale may keep that name, but a name typed differently, here "Asi", has to be picked again.
  // Typing "Asif" in full brings back the stored one.
  editor.choosePaymentMethod('credit');
  await editor.save(false);
  expect(editor.fault()).toContain('Pick "Asif" from the party list');
  editor.choosePaymentMethod('cash');
  editor.typeReceived('1000');
  editor.typeParty('Asi');
  await editor.save(false);
  expect(editor.fault()).toContain('Pick "Asi" from the party list');
  editor.typeParty('Asif');
  await save(editor);
  expect(books.shop.rows('SELECT customer FROM sales')).toEqual([{ customer: 'Asif' }]);
  const again = openEditor('sale-invoices', recordOf('sale-invoices'));
  again.typeParty('');
  await save(again);
  expect(books.shop.rows('SELECT customer FROM sales')).toEqual([{ customer: '' }]);
});
