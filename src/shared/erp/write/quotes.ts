/*
 * Builds the statements that store estimates, orders and challans in the quotes table, with their
 * lines in quote_items. A new one is inserted and its lines find its id by reference number; an
 * edited one keeps its row, and its lines are deleted and inserted again. Both ways share header
 * and linesOf. The statements are returned, not run, so an edit can still compare the stored lines
 * with the draft.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerLine, LedgerSource, NonLedgerDraft } from '../../records/documents';
import { displayDateToDb } from '../../rules/dates';
import { DOC_KINDS } from '../../rules/documentKinds';
import { DOCUMENT_GONE } from '../checks/namedRows';
import { DEFAULT_BILLER_ID, DEFAULT_WAREHOUSE_ID } from '../codes';
import { readStored } from '../read/storedDocument';
import { columnsOfLines, documentAmounts, originOf } from './documentRows';
import { Computed, insertRow, updateRow } from './rowStatements';
import { baseQtysOf } from './stock';

/** Stores an estimate, sale order, delivery challan or purchase order. */
export async function buildQuoteInsert(
  exec: ErpExecutor,
  draft: NonLedgerDraft,
  partyName: string,
  converts?: LedgerSource,
): Promise<SqlStatement[]> {
  const quote = {
    ...header(draft, partyName),
    status: 'Open',
    made_from: await originOf(exec, { converts }),
    biller_id: DEFAULT_BILLER_ID,
    biller: '',
    warehouse_id: DEFAULT_WAREHOUSE_ID,
  };
  const baseQtys = await baseQtysOf(exec, draft.items);
  // The lines look this up when they are inserted, which is why the quote's own insert comes first
  // in the list.
  const quoteId = new Computed('SELECT id FROM quotes WHERE reference_no = ?', [draft.ref]);
  return [insertRow('quotes', quote), ...(await linesOf(exec, draft, quoteId, baseQtys))];
}

/** Stores an edited one in its own row, with its id and sync mark. The newer time of change tells sync of the edit. */
export async function buildQuoteUpdate(
  exec: ErpExecutor,
  edited: LedgerSource,
  draft: NonLedgerDraft,
  partyName: string,
): Promise<SqlStatement[]> {
  const { pk, said } = edited;
  const { offered } = await readStored(exec, edited);
  // A caller that passes said goes on only if the stored document still says the same. One that is
  // gone has nothing to match and is refused too.
  if (said !== undefined && said !== offered?.__src.said) throw new Error(DOCUMENT_GONE);
  const baseQtys = await baseQtysOf(exec, draft.items, edited);
  const stored = await exec.query<QuotedLine>(
    `SELECT product_id AS itemId, quantity AS qty, product_unit_id AS unitId, unit_price AS price, base_quantity AS baseQty
      FROM quote_items WHERE quote_id = ? ORDER BY id`,
    [pk],
  );
  // The mark lines_edited is set when the lines differ, say a quantity of 2 that is now 3, and
  // isn't touched when just the date or party changes.
  return [
    updateRow('quotes', pk, {
      ...header(draft, partyName),
      updated_at: new Date().toISOString(),
      ...(asText(stored, baseQtys) !== asText(draft.items, baseQtys) && { lines_edited: 1 }),
    }),
    { sql: 'DELETE FROM quote_items WHERE quote_id = ?', params: [pk] },
    ...(await linesOf(exec, draft, pk, baseQtys, edited)),
  ];
}

/**
 * Drafted lines bring no base quantity, so asText takes it from baseQtys for them. Stored ones
 * come in order of id, so different lines that swap places count as an edit.
 */
type QuotedLine = Pick<LedgerLine, 'itemId' | 'qty' | 'unitId' | 'price'> & { baseQty?: number | null };

/** Lines of earlier versions and of other services don't say their quantity in base units, which is then no edit. */
const asText = (items: readonly QuotedLine[], baseQtys: readonly number[]): string =>
  JSON.stringify(
    items.map(({ itemId, qty, unitId, price, baseQty }, i) => [
      itemId,
      qty,
      unitId || null,
      price,
      baseQty ?? baseQtys[i],
    ]),
  );

/** The columns that say whose estimate, order or challan it is. */
export const quotedTo = (isSale: boolean, partyId: number | null, partyName: string) =>
  isSale
    ? { customer_id: partyId || 0, customer: partyName, supplier_id: null, supplier: null }
    : { customer_id: 0, customer: '', supplier_id: partyId || 0, supplier: partyName };

/**
 * What buildQuoteInsert adds to these columns, such as status and made_from, stays as stored on an
 * edit.
 */
function header(draft: NonLedgerDraft, partyName: string) {
  return {
    date: displayDateToDb(draft.date),
    reference_no: draft.ref,
    ...quotedTo(DOC_KINDS[draft.docKey].isSale, draft.partyId, partyName),
    staff_note: `type:${draft.docKey}`,
    ...documentAmounts(draft),
  };
}

async function linesOf(
  exec: ErpExecutor,
  { items }: NonLedgerDraft,
  quoteId: number | Computed,
  baseQtys: readonly number[],
  edited?: LedgerSource,
): Promise<SqlStatement[]> {
  const columns = await columnsOfLines(exec, items, baseQtys, edited);
  return items.map((line, i) =>
    insertRow('quote_items', {
      quote_id: quoteId,
      ...columns[i],
      net_unit_price: line.price,
      unit_price: line.price,
    }),
  );
}
