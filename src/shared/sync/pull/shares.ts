// The shares of a payment to a supplier: how much of it pays which bill. They are stored in the payment's note.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { decodePurchaseAllocations, encodePurchaseAllocations } from '../../erp/notes';
import { num } from '../../records/values';
import { localIdOf } from '../ids';
import type { SyncRun } from '../run';
import { hasUnsentWork } from '../unsent';
import { cloudId, type CloudRow, type Values } from './cloudRows';
import type { Intake } from './references';

/** A payment's note with the bills' local keys. A share in a bill that isn't here is left out until it is. */
export async function sharesByLocalKeys(intake: Intake, row: CloudRow): Promise<Values> {
  const pulled = decodePurchaseAllocations(row.note);
  if (pulled.length === 0) return {};
  const shares = [];
  for (const { id, amt } of pulled) {
    const key = await localIdOf(intake.exec, 'purchases', cloudId(id));
    if (key === null) intake.provisional = true;
    else shares.push({ id: key, amt });
  }
  return { note: encodePurchaseAllocations(shares) };
}

// A service without the protocol extensions only knows what was paid of a bill when it was sent. So the shares are
// added here. One with them tells what is paid of a bill, but the pull leaves a bill with unsent work as it is.

const SHARES = `(SELECT total(json_extract(share.value, '$.amt'))
  FROM deposits, json_each(CASE WHEN json_valid(deposits.note) THEN deposits.note END, '$.alloc') AS share
  WHERE deposits.company_id = purchases.supplier_id AND share.type = 'object' AND json_extract(share.value, '$.id') = purchases.id)`;

export async function sharesIn(exec: ErpExecutor, purchaseId: number): Promise<number> {
  const [bill] = await exec.query<{ shares: number }>(`SELECT ${SHARES} AS shares FROM purchases WHERE id = ?`, [
    purchaseId,
  ]);
  return num(bill?.shares);
}

/** Updates what is paid of the bills that a payment's note names, or named before a change. */
export const reckonPaid = (notes: readonly unknown[], only = '1'): SqlStatement[] =>
  notes.flatMap(decodePurchaseAllocations).map(({ id }) => ({
    sql: `UPDATE purchases SET paid = min(grand_total, ${SHARES} + (SELECT total(amount) FROM payments WHERE purchase_id = purchases.id))
      WHERE id = ? AND ${only}`,
    params: [id],
  }));

/** The same after a pull, which has brought what is paid of the other bills. */
export const reckonPaidUnlessTold = ({ knowsExtensions }: SyncRun, ...notes: unknown[]): SqlStatement[] =>
  reckonPaid(notes, knowsExtensions ? hasUnsentWork('purchases') : undefined);

/**
 * Has the bills of a deleted payment pulled again, with all that changed after them. The payment may have been set
 * against them by an edit that never reached the cloud, which then has nothing new to tell of them.
 */
export async function pullBillsAgain(run: SyncRun, exec: ErpExecutor, note: unknown): Promise<void> {
  const cursor = run.getCursor('purchases');
  if (!run.knowsExtensions || !cursor) return;
  const [bills] = await exec.query<{ oldest: string | null }>(
    'SELECT min(updated_at) AS oldest FROM purchases WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(decodePurchaseAllocations(note).map(({ id }) => id))],
  );
  const oldest = bills?.oldest;
  // The list goes on after its cursor, and a stamp without its last digit comes just before the whole one.
  if (oldest && oldest <= cursor) await run.setCursor('purchases', oldest.slice(0, -1));
}
