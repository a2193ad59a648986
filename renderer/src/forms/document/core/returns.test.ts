import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestBooks } from '#data/books/testBooks';
import { resetSettings } from '#data/settings/settingsStore';
import { CUSTOMER, PIECE, SOAP, TEA, draftOf } from '#shared/erp/write/testShop';
import type { LedgerDocKey, LedgerLine } from '#shared/records/documents';
import { BOX_UNIT_ID } from '../../bill/itemUnits';
import { openEditor, type TestEditor } from './testEditor';

vi.mock('#kit/toasts/notify', () => ({ notify() {} }));

let books: Awaited<ReturnType<typeof openTestBooks>>;
let editor: TestEditor | undefined;
beforeEach(async () => {
  await resetSettings().catch(() => undefined);
  books = await openTestBooks(({ db }) =>
    db.exec(`UPDATE products SET price = 100, cost = 80, pack_quantity = 12, pack_sale_price = 1100,
      is_wholesale_enabled = 1, wholesale_price = 90, min_wholesale_qty = 10 WHERE id = ${SOAP}`),
  );
});
afterEach(() => editor?.stop());

const soap = (qty: number, price: number, more: Partial<LedgerLine> = {}): LedgerLine => ({
  itemId: SOAP,
  unitId: PIECE,
  qty,
  price,
  ...more,
});
const BOX_OF_SOAP = soap(12, 1100 / 12, { soldQty: 1, soldUnit: 'Box' });
const TEA_AT_FULL_PRICE = { itemId: TEA, unitId: 0, qty: 1, price: 20, discountPct: 0 };

it.each<[bought: string, docKey: LedgerDocKey, items: LedgerLine[], discount: number, qty: string, row: string]>([
  ['5 less 10 % of the bill', 'sale-invoices', [soap(5, 100)], 50, '1', '1 Piece Soap 90'],
  [
    '5 less 20 % of its own',
    'sale-invoices',
    [TEA_AT_FULL_PRICE, soap(5, 100, { discountPct: 20 })],
    100,
    '1',
    '1 Piece Soap 80',
  ],
  ['12 at the wholesale price', 'sale-invoices', [soap(12, 90)], 0, '1', '1 Piece Soap 90'],
  ['single ones, of which many come back', 'sale-invoices', [soap(20, 95)], 0, '12', '12 Piece Soap 95'],
  ['a box, of which one comes back', 'sale-invoices', [BOX_OF_SOAP], 0, '1', '1 Piece Soap 91.67'],
  ['5 from a supplier, less 10 %', 'purchase-bills', [soap(5, 70)], 35, '1', '1 Piece Soap 63'],
])('gives back what was paid for %s', async (_, docKey, items, discount, qty, row) => {
  const total = items.reduce((sum, line) => sum + line.qty * line.price, 0) - discount;
  const draft = draftOf(docKey, { partyId: CUSTOMER, items, discount, total });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
  editor = openEditor(docKey === 'sale-invoices' ? 'sale-return' : 'purchase-return');
  editor.enter(SOAP, { qty });
  editor.pick(CUSTOMER);
  expect(editor.rows()).toEqual([row]);
});

it('gives back for a whole box what was paid for it', async () => {
  const draft = draftOf('sale-invoices', { items: [BOX_OF_SOAP], discount: 110, total: 990 });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
  editor = openEditor('sale-return');
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  editor.setRowUnit(editor.keyOf(SOAP), { id: BOX_UNIT_ID });
  expect(editor.rows()).toEqual(['1 Box Soap 990']);
});
