import { addTo } from '#basics/sum';
import {
  NON_LEDGER_DOC_KEYS,
  type LedgerLine,
  type LedgerTxnRow,
  type MovedLine,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '../../records/documents';
import { groupByFk, num, str, word } from '../../records/values';
import { balanceOrNothing, openBalance } from '../../rules/balances';
import { dbDateToDisplay } from '../../rules/dates';
import { DOC_KINDS, paymentRef } from '../../rules/documentKinds';
import {
  DEPOSIT_LEG_TYPE,
  IS_NOT_ON_CREDIT,
  IS_PROFORMA,
  MONEY_LEG_TYPE,
  NO_PARTY_NAME,
  PURCHASE_STATUS,
  SALE_STATUS,
} from '../codes';
import { decodePurchaseAllocations, purchasesNamedIn } from '../notes';
import { columnsOf, type Stored } from './columns';
import { reading, type MayRead, type Select } from './reading';

interface Settled {
  /** The account that a document's money went to or came from. */
  bank_account_id: number | null;
}
interface Refundable {
  /** Money that was paid with the document, by whatever means but credit. */
  settled: number | null;
}

/** The account that moved the money of some payments. Legs of loans have the same type; their notes carry the loan kind. */
const accountOf = (payments: string) =>
  `(SELECT leg.a_id FROM payments JOIN bank_go AS leg ON leg.item_id = payments.id AND leg.type = ${MONEY_LEG_TYPE}
  WHERE instr(coalesce(leg.notes, ''), '"k":') = 0 AND ${payments} LIMIT 1) AS bank_account_id`;
/** A sale that went to two accounts names the latest. */
const SALE_ACCOUNT = accountOf(
  'payments.sale_id = sales.id ORDER BY payments.paid_by = paymentmethod DESC, leg.id DESC',
);
const DEPOSIT_ACCOUNT = `(SELECT leg.a_id FROM bank_go AS leg WHERE leg.item_id = deposits.id AND leg.type = ${DEPOSIT_LEG_TYPE} LIMIT 1) AS bank_account_id`;
const moneyPaidBack = (table: 'sales' | 'purchases', status: string, key: string) =>
  `CASE WHEN lower(${table}.${status}) = 'returned' THEN
    (SELECT sum(amount) FROM payments WHERE payments.${key} = ${table}.id AND ${IS_NOT_ON_CREDIT}) END AS settled`;

/** What a party owes follows from the sums of its sales. Their notes, and all other sales, go with the lines. */
const SALE_ROWS: Select<Stored<'sales'> & Settled & Refundable> = (among, mayRead) =>
  `SELECT ${columnsOf('sales', mayRead('sale_items') ? undefined : 'note')}, ${SALE_ACCOUNT}, ${moneyPaidBack('sales', 'sale_status', 'sale_id')}
  FROM sales WHERE ${among('sales.id')} AND ${mayRead('sale_items') ? 'TRUE' : `customer_id <> 0 AND NOT ${IS_PROFORMA}`}
  ORDER BY sales.id`;

type StoredPurchase = Stored<'purchases'> & Settled & Refundable & { paid_with_it: number; paid_by: string | null };

/** The same of purchases. How one was paid follows from its latest payment. */
const PURCHASE_ROWS: Select<StoredPurchase> = (among, mayRead) =>
  `SELECT ${columnsOf('purchases', mayRead('purchase_items') ? undefined : 'note')}, ${moneyPaidBack('purchases', 'status', 'purchase_id')},
    (SELECT total(amount) FROM payments WHERE payments.purchase_id = purchases.id) AS paid_with_it,
    latest.paid_by, ${accountOf('payments.id = latest.id')}
  FROM purchases LEFT JOIN payments AS latest ON latest.id =
    (SELECT max(id) FROM payments WHERE payments.purchase_id = purchases.id AND ${IS_NOT_ON_CREDIT} AND amount > 0)
  WHERE ${among('purchases.id')} AND ${mayRead('purchase_items') ? 'TRUE' : 'purchases.supplier_id <> 0'} ORDER BY purchases.id`;

/** The payments to the suppliers of some purchases whose notes may name one of them. */
const SUPPLIER_PAYMENTS: Select<SupplierPayment> = (among) =>
  `SELECT company_id, note FROM deposits
  WHERE type = 1 AND company_id IN (SELECT supplier_id FROM purchases WHERE ${among('purchases.id')})
  AND EXISTS (${purchasesNamedIn('deposits.note')} AND ${among('atom')})`;
type SupplierPayment = Pick<Stored<'deposits'>, 'company_id' | 'note'>;

const PAYMENT_ROWS: Select<Stored<'deposits'> & Settled> = (among) =>
  `SELECT ${columnsOf('deposits')}, ${DEPOSIT_ACCOUNT} FROM deposits WHERE ${among('deposits.id')} ORDER BY deposits.id`;

/** Orders to suppliers lie among the offers to customers. Each goes with the lines of its own side. */
export const openQuotes = (mayRead: MayRead): string => {
  const [bought, sold] = [Number(mayRead('purchase_items')), Number(mayRead('sale_items'))];
  return `iif(instr(coalesce(quotes.staff_note, ''), 'type:purchase-order'), ${bought}, ${sold})`;
};

const QUOTE_ROWS: Select<Stored<'quotes'>> = (among, mayRead) =>
  `SELECT ${columnsOf('quotes')} FROM quotes WHERE ${among('quotes.id')} AND ${openQuotes(mayRead)} ORDER BY quotes.id`;

const QUOTE_LINES: Select<Stored<'quote_items'>> = (among, mayRead) =>
  `SELECT ${columnsOf('quote_items')} FROM quote_items JOIN quotes ON quotes.id = quote_id
  WHERE ${among('quote_id')} AND ${openQuotes(mayRead)} ORDER BY quote_id, quote_items.id`;

/** The lines of documents, those of each in the order in which they were entered. */
const linesIn =
  <Table extends 'sale_items' | 'purchase_items'>(
    table: Table,
    document: keyof Stored<Table> & string,
  ): Select<Stored<Table>> =>
  (among, mayRead) =>
    `SELECT ${columnsOf(table)} FROM ${table} WHERE ${mayRead(table) ? among(document) : 'FALSE'} ORDER BY ${document}, id`;

/** Sale invoices and sale returns, and the proforma invoices that are stored with them. */
export const SALES = reading([SALE_ROWS, linesIn('sale_items', 'sale_id')], (sales, allLines) => {
  const lines = groupByFk(allLines, 'sale_id');
  return {
    sales: sales.filter((sale) => !isProforma(sale)).map((sale) => mapSaleToTxn(sale, lines.get(sale.id))),
    proformas: sales.filter(isProforma).map((sale) => mapPerformaSaleToRecord(sale, lines.get(sale.id))),
  };
});

/** Purchase bills and purchase returns. */
export const PURCHASES = reading(
  [PURCHASE_ROWS, linesIn('purchase_items', 'purchase_id'), SUPPLIER_PAYMENTS],
  (purchases, allLines, payments) => {
    const lines = groupByFk(allLines, 'purchase_id');
    const allocated = allocatedTo(purchases, payments);
    return { purchases: purchases.map((one) => mapPurchaseToTxn(one, lines.get(one.id), allocated.get(one.id))) };
  },
);

/** Payments in and out. */
export const PAYMENTS = reading([PAYMENT_ROWS], (payments) => ({ deposits: payments.map(mapPaymentToTxn) }));

/** Estimates, sale orders, delivery challans and purchase orders. What is marked as another kind is left out. */
export const QUOTES = reading([QUOTE_ROWS, QUOTE_LINES], (quotes, allLines) => {
  const lines = groupByFk(allLines, 'quote_id');
  return { quotes: quotes.flatMap((quote) => mapQuoteToRecord(quote, lines.get(quote.id)) ?? []) };
});

/** How much of the payments to its supplier went to each purchase. */
function allocatedTo(
  purchases: readonly Stored<'purchases'>[],
  payments: readonly SupplierPayment[],
): Map<number, number> {
  const supplierOf = new Map(purchases.map((purchase) => [purchase.id, purchase.supplier_id]));
  const allocated = new Map<number, number>();
  for (const { company_id, note } of payments) {
    for (const { id, amt } of decodePurchaseAllocations(note)) {
      if (supplierOf.get(id) === company_id) addTo(allocated, id, amt);
    }
  }
  return allocated;
}

const isProforma = (sale: Stored<'sales'>): boolean => str(sale.sale_status).toLowerCase() === SALE_STATUS.proforma;

/** Of a sale that is no proforma; those are read by themselves. */
const deriveSaleDocKey = (sale: Pick<Stored<'sales'>, 'sale_status'>): 'sale-invoices' | 'sale-return' =>
  str(sale.sale_status).toLowerCase() === SALE_STATUS.return ? 'sale-return' : 'sale-invoices';

const derivePurchaseDocKey = (purchase: Pick<Stored<'purchases'>, 'status'>): 'purchase-bills' | 'purchase-return' =>
  str(purchase.status).toLowerCase() === PURCHASE_STATUS.return ? 'purchase-return' : 'purchase-bills';

/** The kind that a quote's staff note names, an estimate without a mark, or null for a kind not kept there. */
function deriveNonLedgerDocKey(quote: Pick<Stored<'quotes'>, 'staff_note'>): NonLedgerDocKey | null {
  const mark = /type:([a-z-]+)/.exec(str(quote.staff_note))?.[1] ?? 'estimate';
  return QUOTE_BACKED_DOC_KEYS.find((key) => key === mark) ?? null;
}

/** Proformas are kept with the sales. */
const QUOTE_BACKED_DOC_KEYS = NON_LEDGER_DOC_KEYS.filter((key) => key !== 'proforma');

// The amounts are written out for each kind of document: spreading a shared part into thousands of them slows the first
// load. A ledger document gets its `id` from whoever puts it into a ledger.

function mapSaleToTxn(sale: Stored<'sales'> & Settled & Refundable, lines: Stored<'sale_items'>[] = []): LedgerTxnRow {
  const docKey = deriveSaleDocKey(sale);
  const total = num(sale.grand_total);
  const txn: LedgerTxnRow = {
    id: 0,
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: str(sale.reference_no),
    date: dbDateToDisplay(sale.date),
    partyId: num(sale.customer_id),
    partyName: str(sale.customer),
    itemId: firstItem(lines),
    items: lines.map((line) => withDetails(mapMovedLine(line, line.unit_price ?? line.net_unit_price), line)),
    total,
    subtotal: num(sale.total, total),
    discount: num(sale.total_discount),
    tax: num(sale.total_tax),
    taxRate: num(sale.order_tax_id),
    note: str(sale.note),
    paid: num(docKey === 'sale-return' ? sale.settled : sale.paid),
    paymentMethod: word(sale.paymentmethod, 'credit'),
    taxAuthorityStatus: word(sale.tax_authority_status, 'not_applicable'),
    taxAuthorityInvoiceNo: sale.tax_authority_invoice_no,
    taxAuthorityError: sale.tax_authority_error,
    __src: { table: 'sales', pk: sale.id },
  };
  if (sale.bank_account_id !== null) txn.bankAccountId = sale.bank_account_id;
  if (sale.phone_no_walk_in) txn.partyPhone = sale.phone_no_walk_in;
  const open = openBalance(total, txn.paid);
  if (open && !txn.partyId && docKey === 'sale-invoices') txn.open = open;
  if (sale.tax_authority_total !== null) {
    const reported = { total: sale.tax_authority_total, tax: num(sale.tax_authority_tax) };
    const isSame = (one: number, other: number) => balanceOrNothing(one - other) === 0;
    if (!isSame(reported.total, total) || !isSame(reported.tax, num(sale.total_tax))) txn.reportedWith = reported;
  }
  return txn;
}

function mapPurchaseToTxn(purchase: StoredPurchase, lines: Stored<'purchase_items'>[] = [], shares = 0): LedgerTxnRow {
  const docKey = derivePurchaseDocKey(purchase);
  const total = num(purchase.grand_total);
  // Payments to the supplier are documents of their own. Of a bill that both tills had paid, earlier versions say no more than
  // its total.
  const paidWithIt = Math.max(num(purchase.paid) - shares, Math.min(purchase.paid_with_it, total));
  const paid = docKey === 'purchase-return' ? num(purchase.settled) : paidWithIt;
  const txn: LedgerTxnRow = {
    id: 0,
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: str(purchase.reference_no),
    date: dbDateToDisplay(purchase.date),
    partyId: num(purchase.supplier_id),
    partyName: str(purchase.supplier),
    itemId: firstItem(lines),
    items: lines.map((line) => {
      const mapped = mapMovedLine(line, line.unit_cost ?? line.net_unit_cost);
      if (line.serial_no) mapped.serialNo = str(line.serial_no);
      return docKey === 'purchase-return' ? withTax(mapped, line) : mapped;
    }),
    total,
    subtotal: num(purchase.total, total),
    discount: num(purchase.total_discount),
    tax: num(purchase.total_tax),
    taxRate: num(purchase.order_tax_id),
    note: str(purchase.note),
    paid,
    paymentMethod: word(purchase.paid_by, 'credit'),
    __src: { table: 'purchases', pk: purchase.id },
  };
  if (purchase.bank_account_id !== null) txn.bankAccountId = purchase.bank_account_id;
  const open = openBalance(total, txn.paid);
  if (open && !txn.partyId && docKey === 'purchase-bills') txn.open = open;
  return txn;
}

function mapPaymentToTxn(payment: Stored<'deposits'> & Settled): LedgerTxnRow {
  const docKey = num(payment.type) === 1 ? 'payment-out' : 'payment-in';
  const { amount, company_id, paid_by, bank_account_id } = payment;
  const said = [docKey, dbDateToDisplay(payment.date), company_id, amount, paid_by, bank_account_id].join(' ');
  const txn: LedgerTxnRow = {
    id: 0,
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: str(payment.v_no) || paymentRef(payment.id),
    date: dbDateToDisplay(payment.date),
    partyId: num(payment.company_id),
    itemId: null,
    items: [],
    total: num(payment.amount),
    paid: num(payment.amount),
    paymentMethod: word(payment.paid_by, 'cash'),
    __src: { table: 'deposits', pk: payment.id, said },
  };
  if (payment.bank_account_id !== null) txn.bankAccountId = payment.bank_account_id;
  return txn;
}

function mapPerformaSaleToRecord(sale: Stored<'sales'>, lines: Stored<'sale_items'>[] = []): NonLedgerDocRow {
  const total = num(sale.grand_total);
  return {
    id: sale.id,
    docKey: 'proforma',
    date: dbDateToDisplay(sale.date),
    ref: str(sale.reference_no),
    partyId: num(sale.customer_id),
    partyName: str(sale.customer),
    itemId: firstItem(lines),
    items: lines.map((line) => withDetails(mapOfferedLine(line), line)),
    total,
    subtotal: num(sale.total, total),
    discount: num(sale.total_discount),
    tax: num(sale.total_tax),
    taxRate: num(sale.order_tax_id),
    note: str(sale.note),
    balance: openBalance(total, num(sale.paid)),
    paymentMethod: word(sale.paymentmethod, 'credit'),
    __src: { table: 'sales', pk: sale.id },
  };
}

function mapQuoteToRecord(quote: Stored<'quotes'>, lines: Stored<'quote_items'>[] = []): NonLedgerDocRow | null {
  const docKey = deriveNonLedgerDocKey(quote);
  if (!docKey) return null;
  const fromSupplier = docKey === 'purchase-order';
  const partyName = str(fromSupplier ? quote.supplier : quote.customer);
  const total = num(quote.grand_total);
  const status = str(quote.status);
  const items = lines.map(mapOfferedLine);
  const doc: NonLedgerDocRow = {
    id: quote.id,
    docKey,
    date: dbDateToDisplay(quote.date),
    ref: str(quote.reference_no),
    partyId: num(fromSupplier ? quote.supplier_id : quote.customer_id),
    partyName: partyName === NO_PARTY_NAME ? '' : partyName,
    itemId: firstItem(lines),
    items,
    total,
    subtotal: num(quote.total, total),
    discount: num(quote.total_discount),
    tax: num(quote.total_tax),
    taxRate: num(quote.order_tax_id),
    note: str(quote.note),
    ...(status && { status }),
    __src: { table: 'quotes', pk: quote.id },
  };
  doc.__src.said = whatQuoteSays(doc);
  return doc;
}

/** All that an edit replaces, and whether it was sold meanwhile. */
const whatQuoteSays = ({ date, partyId, items, total, discount, tax, note, status }: NonLedgerDocRow): string =>
  [
    ...[date, partyId, total, discount, tax, status],
    ...items.flatMap(({ itemId, qty, unitId, price, soldUnit }) => [itemId, qty, unitId, price, soldUnit ?? '']),
    note,
  ].join(' ');

const firstItem = (lines: { product_id: number }[]): number | null => (lines[0] ? num(lines[0].product_id) : null);

/** Gives a line its own tax, which those of sales and returns have. */
function withTax<Line extends LedgerLine>(mapped: Line, line: Pick<Stored<'sale_items'>, 'tax' | 'item_tax'>): Line {
  if (str(line.tax) !== '') mapped.taxRate = num(line.tax);
  if (line.item_tax !== null) mapped.taxAmt = num(line.item_tax);
  return mapped;
}

/** Gives a line what only those of sales and proformas have. */
function withDetails<Line extends LedgerLine>(mapped: Line, line: Stored<'sale_items'>): Line {
  if (line.batch_no) mapped.batchNo = str(line.batch_no);
  if (line.serial_no) mapped.serialNo = str(line.serial_no);
  if (line.expiry_date) mapped.expDate = str(line.expiry_date);
  if (line.mfg_date) mapped.mfgDate = str(line.mfg_date);
  if (line.tax_rate_id) mapped.taxId = str(line.tax_rate_id);
  withTax(mapped, line);
  if (line.discount_percentage !== null) mapped.discountPct = num(line.discount_percentage);
  if (line.item_discount !== null) mapped.discountAmt = num(line.item_discount);
  return mapped;
}

const mapOfferedLine = (line: Omit<Stored<'quote_items'>, 'quote_id'>): MovedLine =>
  mapMovedLine(line, line.unit_price ?? line.net_unit_price);

type StoredMove = Pick<
  Stored<'sale_items'>,
  'product_id' | 'quantity' | 'product_unit_id' | 'base_quantity' | 'sold_quantity' | 'sold_unit' | 'mrp'
>;

function mapMovedLine(line: StoredMove, price: number | null): MovedLine {
  const mapped: MovedLine = {
    itemId: num(line.product_id),
    qty: num(line.quantity),
    unitId: num(line.product_unit_id),
    price: num(price),
    baseQty: line.base_quantity ?? undefined,
  };
  if (line.sold_quantity) mapped.soldQty = line.sold_quantity;
  if (line.sold_unit) mapped.soldUnit = line.sold_unit;
  if (line.mrp) mapped.mrp = line.mrp;
  return mapped;
}
