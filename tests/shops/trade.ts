import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { LedgerDocKey, LedgerDraft, LedgerLine } from '#shared/records/documents';
import type { PaymentMethod } from '#shared/records/money';
import { formatDMY } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';

export interface ShopSize {
  sales: number;
  items: number;
  parties: number;
  /**
   * Whether the shop has never synced, so that its first start sends all of it. Any other shop has sent its history
   * already.
   */
  neverSynced?: true;
}

/** Shops that differ in nothing but the length of their history. */
export const withSales = (sales: number): ShopSize => ({ sales, items: 2_000, parties: 300 });

/** The code of the item that is called "Item 1", "Item 2" and so on. */
export const barcodeOf = (item: number): string => `80${String(item).padStart(9, '0')}`;

/** A write, and when the shop made it. */
export interface Deed {
  at: Date;
  op: ErpWriteOp;
}

const DAYS = 4 * 365;
const CATEGORIES = 20;
const EXPENSE_CATEGORIES = ['Rent', 'Wages', 'Electricity', 'Transport', 'Tea'];
// The first ids that an empty shop deals. Its migrations have used up some for units and categories.
const PIECE = 17;
const FIRST_CATEGORY = 31;
const BANK = 1;

/**
 * All that a shop has done, in order: it is set up, then trades for four years up to today. Equal sizes give equal
 * shops.
 */
export function* tradeOf(size: ShopSize, today = new Date()): Generator<Deed> {
  const midnight = (day: number) => new Date(today.getFullYear(), today.getMonth(), today.getDate() - DAYS + day);
  for (const op of setUp(size)) yield { at: midnight(0), op };

  const business = businessOf(size);
  for (let sale = 1; sale <= size.sales; sale++) {
    const at = midnight(Math.ceil((sale / size.sales) * DAYS));
    for (const { everySales, write } of business)
      if (sale % everySales === 0) yield { at, op: write(sale / everySales, formatDMY(at)) };
  }
}

function* setUp({ items, parties }: ShopSize): Generator<ErpWriteOp> {
  yield { kind: 'createUnit', full: 'Piece', short: 'Pc' };
  yield { kind: 'createBankAccount', name: 'Habib Bank', accountNo: '0042', opening: 500_000 };
  for (const name of EXPENSE_CATEGORIES) yield { kind: 'createExpenseCategory', name };
  for (let n = 1; n <= CATEGORIES; n++) yield { kind: 'createCategory', name: `Category ${n}` };
  for (let n = 1; n <= items; n++) {
    const prices = { salePrice: priceOf(n), purchasePrice: costOf(n) };
    const place = { unitId: PIECE, categoryId: FIRST_CATEGORY + (n % CATEGORIES) };
    yield { kind: 'createItem', form: { name: `Item ${n}`, itemCode: barcodeOf(n), stock: 1000, ...prices, ...place } };
  }
  for (let n = 1; n <= parties; n++)
    yield { kind: 'createParty', form: { name: `Party ${n}`, phone: `+92300${String(n).padStart(7, '0')}` } };
}

const priceOf = (item: number): number => 20 + ((item * 7919) % 4000) / 2;
const costOf = (item: number): number => Math.round(priceOf(item) * 0.8);

/** One kind of business: how often it comes, and the write for the nth of its kind. */
interface Business {
  everySales: number;
  write(n: number, date: string): ErpWriteOp;
}

function businessOf({ items, parties }: ShopSize): Business[] {
  const random = seededRandom();
  const pick = (count: number) => 1 + Math.floor(random() * count);
  // The first tenth of the parties supply the shop.
  const supplier = () => pick(Math.ceil(parties / 10));
  const line = (itemId: number, qty: number, price: number): LedgerLine => ({ itemId, qty, unitId: PIECE, price });
  const sold = (count: number) =>
    Array.from({ length: count }, () => pick(items)).map((item) => line(item, pick(5), priceOf(item)));
  // Deliveries go round the items and bring what is sold meanwhile, so that no item runs out.
  const delivered = (n: number, count: number, qty: number) =>
    Array.from({ length: count }, (_, i) => 1 + ((n * count + i) % items)).map((item) => line(item, qty, costOf(item)));

  const sale = (n: number, date: string) => {
    const chance = random();
    const method = chance < 0.85 ? 'cash' : chance < 0.95 ? 'bank' : 'credit';
    const partyId = method === 'credit' || random() < 0.1 ? pick(parties) : null;
    return post('sale-invoices', { ref: `INV-${n}`, date, partyId, ...billOf(sold(3), method) });
  };
  const saleReturn = (n: number, date: string) =>
    post('sale-return', { ref: `SR-${n}`, date, partyId: pick(parties), ...billOf(sold(1), 'cash') });
  const purchase = (n: number, date: string) => {
    const bill = billOf(delivered(n, 8, 45), n % 2 ? 'credit' : 'cash');
    return post('purchase-bills', { ref: `PB-${n}`, date, partyId: supplier(), ...bill });
  };
  const purchaseReturn = (n: number, date: string) =>
    post('purchase-return', { ref: `PR-${n}`, date, partyId: supplier(), ...billOf(delivered(n, 2, 5), 'cash') });
  const paymentIn = (n: number, date: string) =>
    post('payment-in', { ref: `PI-${n}`, date, partyId: pick(parties), ...paymentOf(pick(300) * 100, 'cash') });
  const paymentOut = (n: number, date: string) =>
    post('payment-out', { ref: `PO-${n}`, date, partyId: supplier(), ...paymentOf(pick(500) * 1000, 'cash') });
  const expense = (n: number, date: string): ErpWriteOp => ({
    kind: 'createExpense',
    form: { categoryId: pick(EXPENSE_CATEGORIES.length), date, ref: `EXP-${n}`, total: pick(200) * 50 },
  });
  const quotation = (n: number, date: string): ErpWriteOp => ({
    kind: 'postNonLedgerDoc',
    draft: { docKey: 'estimate', ref: `EST-${n}`, date, partyId: pick(parties), ...totalled(sold(4)) },
  });

  return [
    { everySales: 1, write: sale },
    { everySales: 100, write: saleReturn },
    { everySales: 40, write: purchase },
    { everySales: 500, write: purchaseReturn },
    { everySales: 40, write: paymentIn },
    { everySales: 70, write: paymentOut },
    { everySales: 50, write: expense },
    { everySales: 125, write: quotation },
  ];
}

const post = (docKey: LedgerDocKey, fields: Omit<LedgerDraft, 'docKey' | 'type'>): ErpWriteOp => ({
  kind: 'postLedgerTxn',
  draft: { docKey, type: DOC_KINDS[docKey].txnTitle, ...fields },
});

const totalled = (items: LedgerLine[]) => ({
  items,
  total: items.reduce((sum, { qty, price }) => sum + qty * price, 0),
});

function billOf(lines: LedgerLine[], paymentMethod: PaymentMethod) {
  const { items, total } = totalled(lines);
  const balance = paymentMethod === 'credit' ? total : 0;
  return { items, total, balance, paymentMethod, ...(paymentMethod === 'bank' && { bankAccountId: BANK }) };
}

const paymentOf = (total: number, paymentMethod: PaymentMethod) => ({ items: [], total, paymentMethod });

/** Numbers from 0 up to 1 that look random and are the same in every run. */
function seededRandom(): () => number {
  let state = 1;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
