/*
 * Turns a sale, a sale return or a proforma into the list of SQL statements that store it, and
 * runs none of them itself. Everything goes through one builder: it reads what it needs from the
 * database first, then returns the sale's row, its lines, the stock moves and the payments in the
 * order in which they must run. A proforma is first reshaped into a sale draft, and then skips the
 * stock and the entries of money accounts.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerLine, NonLedgerDraft } from '../../records/documents';
import { openBalance } from '../../rules/balances';
import { displayDateToDb } from '../../rules/dates';
import { DEFAULT_BILLER_ID, DEFAULT_WAREHOUSE_ID, SALE_STATUS } from '../codes';
import { noteReplaced } from './deletions';
import { columnsOfLines, documentAmounts, originOf, taxColumns, type MadeFrom } from './documentRows';
import { Computed, insertRow } from './rowStatements';
import { paymentStatements, paymentsOfNew, type PaidWith } from './settlement';
import { baseQtysOf, moveStockOfLines } from './stock';

/** Where a sale stands with the tax authority, and with which sums it was to be reported. */
type TaxAuthorityReport = Pick<
  Row<'sales'>,
  | 'tax_authority_status'
  | 'tax_authority_invoice_no'
  | 'tax_authority_error'
  | 'tax_authority_total'
  | 'tax_authority_tax'
>;

/** The report of a stored sale, by which the authority knows it. An edit keeps it. */
export async function reportOfSale(exec: ErpExecutor, saleId: number): Promise<TaxAuthorityReport | undefined> {
  // A status of NULL fails the `<>` test too, so such a sale has no report, just like one that is
  // 'not_applicable'.
  const [report] = await exec.query<TaxAuthorityReport>(
    `SELECT tax_authority_status, tax_authority_invoice_no, tax_authority_error, tax_authority_total, tax_authority_tax
      FROM sales WHERE id = ? AND tax_authority_status <> 'not_applicable'`,
    [saleId],
  );
  return report;
}

/**
 * `paid` fills the sale's own column and decides its status, while `payments` become rows of their
 * own, so the two have to agree.
 */
interface SaleDetails extends MadeFrom, PaidWith {
  performa?: boolean;
  report?: TaxAuthorityReport;
}

/** Stores a sale, a sale return or, with `performa`, a proforma, which moves no stock. */
export async function buildSaleInsert(
  exec: ErpExecutor,
  draft: LedgerDraft,
  customerName: string,
  createdBy: number,
  { paid, payments, performa = false, report, edited, converts }: SaleDetails,
): Promise<SqlStatement[]> {
  const isReturn = draft.docKey === 'sale-return';
  const postedStatus = isReturn ? SALE_STATUS.return : SALE_STATUS.sale;
  const date = displayDateToDb(draft.date);
  const customerId = draft.partyId || 0;
  // The id doesn't exist until the first statement has run, so each later one looks it up by the
  // reference. The last inserted id wouldn't do, as every line and payment that is inserted
  // changes it.
  const saleId = new Computed('SELECT id FROM sales WHERE reference_no = ?', [draft.ref]);

  // The order of the spreads matters: a `report` that is handed over replaces the pending status
  // and sums set just before it. A sale of 500 with 200 paid is stored as 'due'.
  const sale = insertRow('sales', {
    date,
    reference_no: draft.ref,
    customer_id: customerId,
    customer: customerName,
    phone_no_walk_in: customerId ? null : draft.partyPhone,
    biller_id: DEFAULT_BILLER_ID,
    biller: '',
    warehouse_id: DEFAULT_WAREHOUSE_ID,
    ...documentAmounts(draft),
    paid,
    sale_status: performa ? SALE_STATUS.proforma : postedStatus,
    payment_status: openBalance(draft.total, paid) > 0 ? 'due' : 'paid',
    total_items: draft.items.length,
    pos: 0,
    paymentmethod: draft.paymentMethod,
    ...(draft.taxAuthorityPending && {
      tax_authority_status: 'pending',
      tax_authority_total: draft.total,
      tax_authority_tax: draft.tax ?? 0,
    }),
    ...report,
    made_from: await originOf(exec, { edited, converts }),
    created_by: createdBy,
  });
  // An edit counts by the lines of the document it replaces, and otherwise by those of the one it
  // converts. They are read here, so they must still be stored when this is called.
  const baseQtys = await baseQtysOf(exec, draft.items, edited ?? converts);
  const columns = await columnsOfLines(exec, draft.items, baseQtys, edited);
  // Lines, `columns` and `baseQtys` belong together by index, so none of them may be filtered or
  // sorted alone.
  const lines = draft.items.map((line, i) =>
    insertRow('sale_items', { sale_id: saleId, ...columns[i], ...saleLine(line) }),
  );
  // A sale of 24 base units changes stock by -24, and its return by 24. Skipping this for a
  // proforma also skips the checks for too large a quantity and for items out of stock.
  const stock = performa ? [] : await moveStockOfLines(exec, draft, baseQtys, isReturn ? 1 : -1);
  const ofSale = { date, sale_id: saleId, reference_no: draft.ref, type: 'in', customer_id: customerId };
  return [
    sale,
    ...noteReplaced('sales', edited, saleId),
    ...lines,
    ...stock,
    ...paymentStatements(payments, createdBy, ofSale),
  ];
}

/**
 * With `||`, an empty text or an id of 0 is stored as NULL.
 */
const saleLine = (line: LedgerLine) => ({
  net_unit_price: line.price,
  unit_price: line.price,
  morning: 0,
  evening: 0,
  afternoon: 0,
  batch_no: line.batchNo || null,
  serial_no: line.serialNo || null,
  expiry_date: line.expDate || null,
  mfg_date: line.mfgDate || null,
  tax_rate_id: line.taxId || null,
  ...taxColumns(line),
  discount_percentage: line.discountPct,
  item_discount: line.discountAmt,
});

/** Stores a proforma, which moves neither stock nor money. */
export function buildProformaInsert(
  exec: ErpExecutor,
  draft: NonLedgerDraft,
  customerName: string,
  createdBy: number,
  madeFrom: MadeFrom,
): Promise<SqlStatement[]> {
  const sale = saleOfOffer(draft);
  // A payment keeps its method and amount as a row, but loses its entries below, so no account's
  // money moves.
  const { paid, payments } = paymentsOfNew(sale);
  return buildSaleInsert(exec, sale, customerName, createdBy, {
    paid,
    payments: payments.map((payment) => ({ ...payment, entries: [] })),
    performa: true,
    ...madeFrom,
  });
}

/** The sale that a proforma is stored as, and that other offers become: unpaid and on credit unless it says otherwise. */
export const saleOfOffer = (draft: NonLedgerDraft): LedgerDraft => ({
  ...draft,
  docKey: 'sale-invoices',
  type: 'Proforma Invoice',
  balance: draft.balance ?? draft.total,
  paymentMethod: draft.paymentMethod ?? 'credit',
});
