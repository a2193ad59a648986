/*
 * Runs the deletion feed against a test shop and checks both what disappears and what must stay
 * untouched. A typical case writes a record, gives it a cloud id with `sent`, feeds entries of
 * type and id, then compares books, logs or rows. Cases with `pull` also cover how deletions and
 * pulled lists affect each other, where the order of the two matters.
 */
import { expect, it } from 'vitest';
import { DELETED_TAVO_TYPE as DELETED } from '../../erp/write/deletions';
import { BANK, BOX, RENT, SOAP, TEA, draftOf } from '../../erp/write/testShop';
import type { ErpWriteOp } from '../../erp/writeOp';
import type { LedgerDocKey } from '../../records/documents';
import { CLOUD, at, cloudSoap, openPullingShop } from './testPull';

/**
 * Paying by bank makes the account balance part of what has to be restored.
 */
const BY_BANK = { paymentMethod: 'bank', bankAccountId: BANK } as const;
/**
 * The quantity is in boxes, so taking it back must respect the unit of the line as well as the
 * number 3.
 */
const boxes = (docKey: LedgerDocKey): ErpWriteOp => ({
  kind: 'postLedgerTxn',
  draft: draftOf(docKey, { ...BY_BANK, items: [{ itemId: SOAP, qty: 3, unitId: BOX, price: 1 }] }),
});

// A sale and its return share one table and one deletion type, so the direction to undo has to
// come from the stored row.
it.each([
  { what: 'sale', op: boxes('sale-invoices'), table: 'sales', type: DELETED.sale },
  { what: 'sale return', op: boxes('sale-return'), table: 'sales', type: DELETED.sale },
  { what: 'bill', op: boxes('purchase-bills'), table: 'purchases', type: DELETED.purchase },
  {
    what: 'payment',
    op: { kind: 'postLedgerTxn', draft: draftOf('payment-in', BY_BANK) },
    table: 'deposits',
    type: DELETED.deposit,
  },
  {
    what: 'expense',
    op: { kind: 'createExpense', form: { categoryId: RENT, date: '10/03/2025', total: 50, ...BY_BANK } },
    table: 'expenses',
    type: DELETED.expense,
  },
  {
    what: 'bank entry',
    op: { kind: 'postBankTxn', accountId: BANK, amount: 70, direction: 'out', ref: '' },
    table: 'bank_go',
    type: DELETED.moneyTxn,
  },
] as const)('takes back a $what with all that it moved, once, and reports nothing', async ({ op, table, type }) => {
  const shop = openPullingShop();
  // A first purchase price stays with its item.
  shop.db.exec('UPDATE products SET cost = 7');
  // Taken before the write, so the later comparison asks for stock, balances and records to be
  // exactly as they were.
  const before = await shop.books();
  await shop.write(op);
  // The feed looks records up by cloud id, so without this the entry for 77 would match nothing.
  shop.sent(table, 77);
  // Read after the write, which may itself touch the accounts, so that only the feed's own effect
  // is compared.
  const edits = shop.rows('SELECT updated_at FROM accounts');
  // The same entry comes twice. The second finds no row with cloud id 77 any more, so the count is
  // 1.
  expect(await shop.feed([type, 77], [type, 77])).toBe(1);
  expect(await shop.books()).toEqual(before);
  // An empty `deleted_tavo` shows that the deletion isn't sent back to the cloud as this till's
  // own.
  expect([shop.rows('SELECT * FROM deleted_tavo'), shop.rows('SELECT updated_at FROM accounts')]).toEqual([[], edits]);
  expect(shop.requests).toEqual(['/api/sync/deleted-tavo?system_id=till%201']);
});

it('pulls the totals again, which may have counted the deletion already', async () => {
  const shop = openPullingShop();
  await shop.post(draftOf('sale-invoices'));
  shop.sent('sales', 77);
  const soap = cloudSoap({ warehouse_stock: [{ quantity: 100 }] });
  // A query with `since` gets nothing, so the second pull can correct the stock only if the feed
  // has cleared the cursor.
  shop.answers['/api/products'] = (query) => ({ products: query.has('since') ? [] : [soap] });
  await shop.pull();
  // What this gives back comes on top of a 100 that already allowed for the deletion; the next
  // pull sets it right.
  await shop.feed([DELETED.sale, 77]);
  await shop.pull();
  expect(shop.stock(SOAP)).toBe(100);
});

it("finds an item by the cloud's id before its own key", async () => {
  const shop = openPullingShop();
  // Soap's cloud id now equals Tea's own key, so one number could mean either item.
  shop.db.exec(`UPDATE products SET sync = 1; UPDATE products SET remote_id = ${TEA} WHERE id = ${SOAP}`);
  const names = async () => (await shop.books()).items.map(({ name }) => name);
  await shop.feed([DELETED.product, TEA], [DELETED.product, SOAP]);
  expect(await names()).toEqual(['Tea', 'Eggs']);
  // No item has this cloud id, so the lookup falls back to the local key and finds Eggs.
  await shop.feed([DELETED.product, TEA + 1]);
  expect(await names()).toEqual(['Tea']);
});

it('takes a deleted brand off its items without making them due', async () => {
  const shop = openPullingShop();
  shop.answers['/api/brands'] = { brands: [{ id: 4, name: 'Lux' }] };
  shop.answers['/api/products'] = { products: [cloudSoap({ brand: 4 })] };
  await shop.pull();
  shop.answers['/api/products'] = { products: [cloudSoap({ brand: null })] };
  await shop.feed([DELETED.brand, 4]);
  await shop.pull();
  // The time is still the cloud's; a change marked as a local edit would have moved it.
  expect(shop.rows('SELECT brand, updated_at FROM products WHERE id = ?', SOAP)).toEqual([
    { brand: null, updated_at: at(1) },
  ]);
});

it('writes nothing for records that are not here, and for kinds that it does not apply', async () => {
  const shop = openPullingShop();
  // Cursors are cleared only where they are set, so one is given here to make that path possible.
  shop.cursors.set('products', at(1));
  // The last entry carries the id of an existing item under an unknown type, so the id alone must
  // not be enough to delete.
  expect(await shop.feed([DELETED.sale, 5], [DELETED.unitConversion, 1], [99, CLOUD.soap])).toBe(0);
  expect([shop.writes.count, shop.failures]).toEqual([0, []]);
});

it('reports an entry that fails, leaves its record whole, and applies the next', async () => {
  const shop = openPullingShop();
  // The trigger aborts in the middle of the removal, so the stock of 100 below shows that its
  // other statements were rolled back too.
  shop.db.exec("CREATE TRIGGER refuse BEFORE DELETE ON products BEGIN SELECT RAISE(ABORT, 'Refused'); END");
  expect(await shop.feed([DELETED.product, CLOUD.soap], [DELETED.party, CLOUD.customer], [DELETED.sale, 5])).toBe(1);
  expect([shop.stock(SOAP), shop.failures]).toEqual([100, ['deleted_tavo 1: Refused']]);
  expect(shop.lines).toEqual([
    'sync: pullAndApplyDeletedTavo received 3 pending deletion(s)',
    'sync: pullAndApplyDeletedTavo row 1 — FAILED Refused',
    `sync: pullAndApplyDeletedTavo row 2 (type=6, del_id=${CLOUD.customer}) — applied`,
    'sync: pullAndApplyDeletedTavo row 3 (type=1, del_id=5) — no local match, skipped',
  ]);
});

it('keeps as new ones what unsent work names', async () => {
  const shop = openPullingShop();
  // Never marked as sent, this sale still needs its customer, item and bank account, but not the
  // supplier.
  await shop.post(draftOf('sale-invoices', BY_BANK));
  const gone: Parameters<typeof shop.feed> = [
    [DELETED.party, CLOUD.customer],
    [DELETED.party, CLOUD.supplier],
    [DELETED.product, CLOUD.soap],
    [DELETED.bankAccount, CLOUD.bank],
  ];
  // Only the supplier goes, hence 1; a record that is kept doesn't count as applied.
  expect(await shop.feed(...gone)).toBe(1);
  // Without a cloud id and with `sync` 0, the customer counts as new and can be sent again ahead
  // of the sale that names him.
  expect(
    shop.rows('SELECT name, remote_id, sync FROM companies WHERE remote_id IS NOT NULL OR sync = 0'),
  ).toContainEqual({
    ...{ name: 'Asif', remote_id: null, sync: 0 },
  });
  const { items, bankAccounts } = await shop.books();
  expect([items[0]?.name, bankAccounts[0]?.name]).toEqual(['Soap', 'Habib']);
});
