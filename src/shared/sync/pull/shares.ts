// The shares of a payment to a supplier: how much of it pays which bill. They are stored in the payment's note.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { decodePurchaseAllocations, encodePurchaseAllocations } from '../../erp/notes';
import { num } from '../../records/values';
import { SHARED_IN_BILL } from '../books/figures';
import { cloudId, localIdOf } from '../ids';
import type { CloudRow, Values } from './cloudRows';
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

// The cloud only knows what was paid of a bill when it was sent. So the shares are added here.

export async function sharesIn(exec: ErpExecutor, purchaseId: number): Promise<number> {
  const [bill] = await exec.query<{ shares: number }>(
    `SELECT ${SHARED_IN_BILL} AS shares FROM purchases WHERE id = ?`,
    [purchaseId],
  );
  return num(bill?.shares);
}

/** Updates what is paid of the bills that a payment's note names, or named before a change. */
export const reckonPaid = (...notes: unknown[]): SqlStatement[] =>
  notes.flatMap(decodePurchaseAllocations).map(({ id }) => ({
    sql: `UPDATE purchases SET paid = ${SHARED_IN_BILL} + (SELECT total(amount) FROM payments WHERE purchase_id = purchases.id)
      WHERE id = ?`,
    params: [id],
  }));
