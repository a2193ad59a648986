import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerSource } from '../../records/documents';
import { displayDateToDb } from '../../rules/dates';
import { decodePurchaseAllocations, encodePurchaseAllocations, type PurchaseAllocation } from '../notes';
import { deleteRecord } from './deletions';
import { reverseMoneyLegs } from './moneyBook';
import { insertRow } from './rowStatements';

/** Amounts this close count as equal when payments are spread over purchases. */
export const ALLOCATION_TOLERANCE = 0.0001;

/** Stores a payment that the shop received. */
export const buildPaymentInsert = (draft: LedgerDraft, createdBy: number): SqlStatement[] => [
  depositInsert(draft, 0, null, createdBy),
];

/**
 * Stores a payment to a supplier and spreads it over the supplier's unpaid purchases, oldest first. `givenBack` names
 * the shares that an edited payment returns in the same write.
 */
export async function buildPurchasePaymentInsert(
  exec: ErpExecutor,
  draft: LedgerDraft,
  createdBy: number,
  givenBack: readonly PurchaseAllocation[] = [],
): Promise<SqlStatement[]> {
  const shares: PurchaseAllocation[] = [];
  let left = draft.total;
  for (const { id, due } of await unpaidPurchases(exec, draft.partyId || 0, givenBack)) {
    if (left <= ALLOCATION_TOLERANCE) break;
    const share = Math.min(left, due);
    shares.push({ id, amt: share });
    left -= share;
  }
  return [
    ...shares.map(({ id, amt }) => raisePaid(id, amt)),
    depositInsert(draft, 1, encodePurchaseAllocations(shares), createdBy),
  ];
}

/** Removes a payment in or out, with its money entry, and gives back what it had set against purchases. */
export async function buildPaymentDelete(
  exec: ErpExecutor,
  { pk }: LedgerSource,
  createdBy: number,
): Promise<SqlStatement[]> {
  return [
    ...(await reverseMoneyLegs(exec, 'deposits', [pk])),
    ...(await allocationsOfPayment(exec, pk)).map(({ id, amt }) => raisePaid(id, -amt)),
    ...(await deleteRecord(exec, 'deposit', pk, createdBy)),
  ];
}

export async function allocationsOfPayment(exec: ErpExecutor, depositId: number): Promise<PurchaseAllocation[]> {
  const [deposit] = await exec.query<Pick<Row<'deposits'>, 'note'>>('SELECT note FROM deposits WHERE id = ?', [
    depositId,
  ]);
  return decodePurchaseAllocations(deposit?.note);
}

const depositInsert = (draft: LedgerDraft, type: 0 | 1, note: string | null, createdBy: number): SqlStatement =>
  insertRow('deposits', {
    date: displayDateToDb(draft.date),
    company_id: draft.partyId || 0,
    amount: draft.total,
    paid_by: draft.paymentMethod,
    note,
    created_by: createdBy,
    updated_by: createdBy,
    type,
  });

async function unpaidPurchases(
  exec: ErpExecutor,
  supplierId: number,
  givenBack: readonly PurchaseAllocation[],
): Promise<{ id: number; due: number }[]> {
  if (supplierId === 0) return [];
  const purchases = await exec.query<Pick<Row<'purchases'>, 'id' | 'grand_total' | 'paid'>>(
    'SELECT id, grand_total, paid FROM purchases WHERE supplier_id = ? ORDER BY date, id',
    [supplierId],
  );
  const returned = (id: number) => givenBack.reduce((sum, share) => (share.id === id ? sum + share.amt : sum), 0);
  return purchases
    .map(({ id, grand_total, paid }) => ({ id, due: grand_total - Math.max(0, paid - returned(id)) }))
    .filter(({ due }) => due > ALLOCATION_TOLERANCE);
}

/** Adds to what is paid of a purchase, or takes from it. A purchase that is gone is passed over. */
function raisePaid(purchaseId: number, amount: number): SqlStatement {
  return {
    sql: `UPDATE purchases SET paid = max(0, paid + ?), sync = 0, payment_status = CASE
        WHEN paid + ? <= ${ALLOCATION_TOLERANCE} THEN 'due'
        WHEN paid + ? >= grand_total - ${ALLOCATION_TOLERANCE} THEN 'paid'
        ELSE 'pending' END WHERE id = ?`,
    params: [amount, amount, amount, purchaseId],
  };
}
