import type { ErpExecutor } from '../../db/executor';
import {
  NON_LEDGER_DOC_KEYS,
  type LedgerLine,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '../../records/documents';
import { groupByFk, num, str, word } from '../../records/values';
import { openBalance } from '../../rules/balances';
import { dbDateToDisplay } from '../../rules/dates';
import { DOC_KINDS } from '../../rules/documentKinds';
import { DEPOSIT_LEG_TYPE, MONEY_LEG_TYPE, PURCHASE_STATUS, SALE_STATUS } from '../codes';
import type { UnnumberedTxn } from '../delta';
import { decodePurchaseAllocations } from '../notes';
import { columnsOf, rowsFor, type BookTable, type Keys, type Stored } from './columns';

/** What else belongs to a stored document when it is read. */
interface Settled {
  /** The account that a document's money went to or came from. */
  bank_account_id: number | null;
}
interface Refundable {
  /** Money that was paid with the document, by whatever means but credit. */
  settled: number | null;
}

const PROFORMA = `coalesce(sales.sale_status, '') = '${SALE_STATUS.proforma}' COLLATE NOCASE`;

/**
 * The account of the oldest money leg of a sale's payments. Legs of loans have the same type; their notes carry the
 * loan kind.
 */
const SALE_ACCOUNT = `(SELECT leg.a_id FROM payments JOIN bank_go AS leg ON leg.item_id = payments.id AND leg.type = ${MONEY_LEG_TYPE}
  WHERE payments.sale_id = sales.id AND instr(coalesce(leg.notes, ''), '"k":') = 0 ORDER BY leg.id LIMIT 1) AS bank_account_id`;
const DEPOSIT_ACCOUNT = `(SELECT leg.a_id FROM bank_go AS leg WHERE leg.item_id = deposits.id AND leg.type = ${DEPOSIT_LEG_TYPE} LIMIT 1) AS bank_account_id`;
const moneyPaidBack = (table: 'sales' | 'purchases', status: string, key: string) =>
  `CASE WHEN lower(${table}.${status}) = 'returned' THEN
    (SELECT sum(amount) FROM payments WHERE payments.${key} = ${table}.id AND payments.paid_by <> 'credit') END AS settled`;

/** Sale invoices and sale returns, oldest first. */
export async function readSales(exec: ErpExecutor, keys?: Keys): Promise<UnnumberedTxn[]> {
  const sales = await rowsFor<Stored<'sales'> & Settled & Refundable>(exec, keys, {
    select: `${columnsOf('sales')}, ${SALE_ACCOUNT}, ${moneyPaidBack('sales', 'sale_status', 'sale_id')} FROM sales`,
    key: 'sales.id',
    where: `NOT ${PROFORMA}`,
    order: 'ORDER BY sales.id',
  });
  if (sales.length === 0) return [];
  const lines = await linesOf<Stored<'sale_items'>>(exec, 'sale_items', 'sale_id', keys);
  return sales.map((sale) => mapSaleToTxn(sale, lines.get(sale.id)));
}

/** Purchase bills and purchase returns, oldest first. */
export async function readPurchases(exec: ErpExecutor, keys?: Keys): Promise<UnnumberedTxn[]> {
  const purchases = await rowsFor<Stored<'purchases'> & Refundable>(exec, keys, {
    select: `${columnsOf('purchases')}, ${moneyPaidBack('purchases', 'status', 'purchase_id')} FROM purchases`,
    key: 'purchases.id',
    order: 'ORDER BY purchases.id',
  });
  if (purchases.length === 0) return [];
  const lines = await linesOf<Stored<'purchase_items'>>(exec, 'purchase_items', 'purchase_id', keys);
  const allocated = await allocatedTo(exec, purchases);
  return purchases.map((purchase) => mapPurchaseToTxn(purchase, lines.get(purchase.id), allocated.get(purchase.id)));
}

/** Payments in and out, oldest first. */
export async function readPayments(exec: ErpExecutor, keys?: Keys): Promise<UnnumberedTxn[]> {
  const payments = await rowsFor<Stored<'deposits'> & Settled>(exec, keys, {
    select: `${columnsOf('deposits')}, ${DEPOSIT_ACCOUNT} FROM deposits`,
    key: 'deposits.id',
    order: 'ORDER BY deposits.id',
  });
  return payments.map(mapPaymentToTxn);
}

/** Proforma invoices, newest first. */
export async function readProformas(exec: ErpExecutor, keys?: Keys): Promise<NonLedgerDocRow[]> {
  const proformas = await rowsFor<Stored<'sales'>>(exec, keys, {
    select: `${columnsOf('sales')} FROM sales`,
    key: 'sales.id',
    where: PROFORMA,
    order: 'ORDER BY sales.id DESC',
  });
  if (proformas.length === 0) return [];
  const ids = proformas.map((proforma) => proforma.id);
  const lines = await linesOf<Stored<'sale_items'>>(exec, 'sale_items', 'sale_id', ids);
  return proformas.map((proforma) => mapPerformaSaleToRecord(proforma, lines.get(proforma.id)));
}

/**
 * Estimates, sale orders, delivery challans and purchase orders, newest first. What is marked as another kind is left
 * out.
 */
export async function readQuotes(exec: ErpExecutor, keys?: Keys): Promise<NonLedgerDocRow[]> {
  const quotes = await rowsFor<Stored<'quotes'>>(exec, keys, {
    select: `${columnsOf('quotes')} FROM quotes`,
    key: 'quotes.id',
    order: 'ORDER BY quotes.id DESC',
  });
  if (quotes.length === 0) return [];
  const lines = await linesOf<Stored<'quote_items'>>(exec, 'quote_items', 'quote_id', keys);
  return quotes.map((quote) => mapQuoteToRecord(quote, lines.get(quote.id))).filter((row) => row !== null);
}

/** The lines of documents, by document, in the order in which they were entered. */
async function linesOf<Line extends object>(
  exec: ErpExecutor,
  table: BookTable,
  document: keyof Line & string,
  keys?: Keys,
): Promise<Map<number, Line[]>> {
  return groupByFk(
    await rowsFor<Line>(exec, keys, {
      select: `${columnsOf(table)} FROM ${table}`,
      key: document,
      order: 'ORDER BY id',
    }),
    document,
  );
}

/** How much of the payments to its supplier went to each purchase. */
async function allocatedTo(exec: ErpExecutor, purchases: readonly Stored<'purchases'>[]): Promise<Map<number, number>> {
  const supplierOf = new Map(purchases.map((purchase) => [purchase.id, purchase.supplier_id]));
  const payments = await rowsFor<{ company_id: number; note: string }>(exec, [...new Set(supplierOf.values())], {
    select: 'company_id, note FROM deposits',
    key: 'company_id',
    where: 'type = 1 AND note IS NOT NULL',
  });
  const allocated = new Map<number, number>();
  for (const { company_id, note } of payments) {
    for (const { id, amt } of decodePurchaseAllocations(note)) {
      if (supplierOf.get(id) === company_id) allocated.set(id, (allocated.get(id) ?? 0) + amt);
    }
  }
  return allocated;
}

/** Of a sale that is no proforma; those are read by themselves. */
export const deriveSaleDocKey = (sale: Pick<Stored<'sales'>, 'sale_status'>): 'sale-invoices' | 'sale-return' =>
  str(sale.sale_status).toLowerCase() === SALE_STATUS.return ? 'sale-return' : 'sale-invoices';

export const derivePurchaseDocKey = (
  purchase: Pick<Stored<'purchases'>, 'status'>,
): 'purchase-bills' | 'purchase-return' =>
  str(purchase.status).toLowerCase() === PURCHASE_STATUS.return ? 'purchase-return' : 'purchase-bills';

/**
 * The kind that a quote's staff note is marked with, an estimate when it has no mark, or null for a kind not kept
 * there.
 */
export function deriveNonLedgerDocKey(quote: Pick<Stored<'quotes'>, 'staff_note'>): NonLedgerDocKey | null {
  const mark = /type:([a-z-]+)/.exec(str(quote.staff_note))?.[1] ?? 'estimate';
  return QUOTE_BACKED_DOC_KEYS.find((key) => key === mark) ?? null;
}

/** Proformas are kept with the sales. */
const QUOTE_BACKED_DOC_KEYS = NON_LEDGER_DOC_KEYS.filter((key) => key !== 'proforma');

// The amounts are written out for each kind of document: spreading a shared part into thousands of them slows the first
// load.

function mapSaleToTxn(sale: Stored<'sales'> & Settled & Refundable, lines: Stored<'sale_items'>[] = []): UnnumberedTxn {
  const docKey = deriveSaleDocKey(sale);
  const total = num(sale.grand_total);
  const txn: UnnumberedTxn = {
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: str(sale.reference_no),
    date: dbDateToDisplay(sale.date),
    partyId: num(sale.customer_id),
    partyName: str(sale.customer),
    itemId: firstItem(lines),
    items: lines.map(mapSaleItemLine),
    total,
    subtotal: num(sale.total, total),
    discount: num(sale.total_discount),
    tax: num(sale.total_tax),
    taxRate: num(sale.order_tax_id),
    note: str(sale.note),
    balance: docKey === 'sale-return' ? 0 : openBalance(total, num(sale.paid)),
    paymentMethod: word(sale.paymentmethod, 'credit'),
    taxAuthorityStatus: word(sale.tax_authority_status, 'not_applicable'),
    taxAuthorityInvoiceNo: sale.tax_authority_invoice_no,
    taxAuthorityError: sale.tax_authority_error,
    __src: { table: 'sales', pk: sale.id },
  };
  if (sale.bank_account_id !== null) txn.bankAccountId = sale.bank_account_id;
  if (sale.settled) txn.refunded = sale.settled;
  return txn;
}

function mapPurchaseToTxn(
  purchase: Stored<'purchases'> & Refundable,
  lines: Stored<'purchase_items'>[] = [],
  allocated = 0,
): UnnumberedTxn {
  const docKey = derivePurchaseDocKey(purchase);
  const total = num(purchase.grand_total);
  const txn: UnnumberedTxn = {
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: str(purchase.reference_no),
    date: dbDateToDisplay(purchase.date),
    partyId: num(purchase.supplier_id),
    partyName: str(purchase.supplier),
    itemId: firstItem(lines),
    items: lines.map(mapPurchaseItemLine),
    total,
    subtotal: num(purchase.total, total),
    discount: num(purchase.total_discount),
    tax: num(purchase.total_tax),
    taxRate: num(purchase.order_tax_id),
    note: str(purchase.note),
    balance: docKey === 'purchase-return' ? 0 : openBalance(total, num(purchase.paid)),
    paymentMethod: 'credit',
    __src: { table: 'purchases', pk: purchase.id, allocated },
  };
  if (allocated > 0) txn.allocated = allocated;
  if (purchase.settled) txn.refunded = purchase.settled;
  return txn;
}

function mapPaymentToTxn(payment: Stored<'deposits'> & Settled): UnnumberedTxn {
  const docKey = num(payment.type) === 1 ? 'payment-out' : 'payment-in';
  const txn: UnnumberedTxn = {
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: `DEP-${payment.id}`,
    date: dbDateToDisplay(payment.date),
    partyId: num(payment.company_id),
    itemId: null,
    items: [],
    total: num(payment.amount),
    balance: 0,
    paymentMethod: word(payment.paid_by, 'cash'),
    __src: { table: 'deposits', pk: payment.id },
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
    items: lines.map(mapSaleItemLine),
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
  const total = num(quote.grand_total);
  const status = str(quote.status);
  return {
    id: quote.id,
    docKey,
    date: dbDateToDisplay(quote.date),
    ref: str(quote.reference_no),
    partyId: num(fromSupplier ? quote.supplier_id : quote.customer_id),
    partyName: str(fromSupplier ? quote.supplier : quote.customer),
    itemId: firstItem(lines),
    items: lines.map(mapQuoteItemLine),
    total,
    subtotal: num(quote.total, total),
    discount: num(quote.total_discount),
    tax: num(quote.total_tax),
    taxRate: num(quote.order_tax_id),
    note: str(quote.note),
    ...(status && { status }),
    __src: { table: 'quotes', pk: quote.id },
  };
}

const firstItem = (lines: { product_id: number }[]): number | null => (lines[0] ? num(lines[0].product_id) : null);

function mapSaleItemLine(line: Stored<'sale_items'>): LedgerLine {
  const mapped = mapQuoteItemLine(line);
  if (line.batch_no) mapped.batchNo = str(line.batch_no);
  if (line.serial_no) mapped.serialNo = str(line.serial_no);
  if (line.expiry_date) mapped.expDate = str(line.expiry_date);
  if (line.mfg_date) mapped.mfgDate = str(line.mfg_date);
  if (line.tax_rate_id) mapped.taxId = str(line.tax_rate_id);
  if (str(line.tax) !== '') mapped.taxRate = num(line.tax);
  if (line.item_tax !== null) mapped.taxAmt = num(line.item_tax);
  if (line.discount_percentage !== null) mapped.discountPct = num(line.discount_percentage);
  if (line.item_discount !== null) mapped.discountAmt = num(line.item_discount);
  return mapped;
}

const mapQuoteItemLine = (line: Omit<Stored<'quote_items'>, 'quote_id'>): LedgerLine => ({
  itemId: num(line.product_id),
  qty: num(line.quantity),
  unitId: num(line.product_unit_id),
  price: num(line.unit_price ?? line.net_unit_price),
});

const mapPurchaseItemLine = (line: Stored<'purchase_items'>): LedgerLine => ({
  itemId: num(line.product_id),
  qty: num(line.quantity),
  unitId: num(line.product_unit_id),
  price: num(line.unit_cost ?? line.net_unit_cost),
});
