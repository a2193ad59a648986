import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerSource, NonLedgerDraft } from '../../records/documents';
import { COMPLETED, DOC_KINDS } from '../../rules/documentKinds';
import { SALE_STATUS } from '../codes';
import { madeFrom, originOf, partyDisplayName } from './documentRows';
import { quotedTo } from './quotes';
import { updateRow } from './rowStatements';
import { buildSaleDelete } from './sales';

/**
 * Closes the document that a new one is made from, in the same write: an estimate or order is completed, a proforma goes.
 * So two windows can't both convert it.
 */
export async function closeConverted(
  exec: ErpExecutor,
  { table, pk }: LedgerSource,
  made: LedgerDraft | NonLedgerDraft,
  createdBy: number,
): Promise<SqlStatement[]> {
  if (table === 'sales') {
    const [proforma] = await exec.query<Pick<Row<'sales'>, 'sale_status'>>(
      'SELECT sale_status FROM sales WHERE id = ?',
      [pk],
    );
    if (proforma?.sale_status?.toLowerCase() !== SALE_STATUS.proforma) throw new Error(CONVERTED_BEFORE);
    return buildSaleDelete(exec, { table, pk }, createdBy);
  }
  const [quote] = await exec.query<Pick<Row<'quotes'>, 'status'>>('SELECT status FROM quotes WHERE id = ?', [pk]);
  if (!quote || quote.status === COMPLETED) throw new Error(CONVERTED_BEFORE);
  return [
    updateRow('quotes', pk, {
      // A new party may have taken the place of a deleted one.
      ...quotedTo(DOC_KINDS[made.docKey].isSale, made.partyId, await partyDisplayName(exec, made)),
      status: COMPLETED,
      updated_at: new Date().toISOString(),
    }),
  ];
}

/** Opens the estimate or order again that became a document which is deleted, unless another till's is left. */
export async function reopenConverted(exec: ErpExecutor, edited: LedgerSource): Promise<SqlStatement[]> {
  const origin = await originOf(exec, { edited });
  if (!origin || (await madeFrom(exec, origin)).length > 1) return [];
  return [
    {
      sql: `UPDATE quotes SET status = 'Open', updated_at = ? WHERE status = ?
        AND id = (SELECT key FROM records WHERE uid = ? AND record_table = 'quotes')`,
      params: [new Date().toISOString(), COMPLETED, origin],
    },
  ];
}

const CONVERTED_BEFORE =
  'This document has been converted or deleted in the meantime, so nothing was saved. Look at the list again.';
