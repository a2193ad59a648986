/*
 * Builds the statements that delete a stored document. A payment goes to buildPaymentDelete; for
 * other documents stock moves are undone first, then the lines, the payments and the record itself
 * are removed.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerSource } from '../../records/documents';
import { deleteRecord } from './deletions';
import { buildPaymentDelete } from './payments';
import { removePayments } from './settlement';
import { undoStockMoves } from './stock';

/**
 * The text in lines stops in the middle of a condition, which the deletion completes with "= ?"
 * and the id.
 */
const STORED_AS = {
  sales: { record: 'sale', lines: 'sale_items WHERE sale_id' },
  purchases: { record: 'purchase', lines: 'purchase_items WHERE purchase_id' },
  quotes: { record: 'quote', lines: 'quote_items WHERE quote_id' },
} as const;

/** Removes a stored document with everything that it moved. Payments to the supplier keep their note of a purchase. */
export async function buildDocumentDelete(
  exec: ErpExecutor,
  source: LedgerSource,
  createdBy: number,
): Promise<SqlStatement[]> {
  const { table, pk } = source;
  if (table === 'deposits') return buildPaymentDelete(exec, source, createdBy);
  const { record, lines } = STORED_AS[table];
  // Quotes have neither stock moves nor payments to take back.
  const moving = table === 'quotes' ? undefined : { table, pk };
  return [
    ...(moving ? await undoStockMoves(exec, moving) : []),
    { sql: `DELETE FROM ${lines} = ?`, params: [pk] },
    ...(moving ? await removePayments(exec, moving) : []),
    ...(await deleteRecord(exec, record, pk, createdBy)),
  ];
}
