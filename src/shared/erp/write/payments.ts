import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerSource } from '../../records/documents';
import { displayDateToDb } from '../../rules/dates';
import { DOCUMENT_GONE } from '../checks/namedRows';
import { SHARES, encodeChequeStatus, encodePurchaseAllocations, type PurchaseAllocation } from '../notes';
import { readStored } from '../read/storedDocument';
import { deleteRecord } from './deletions';
import { paymentsOfEdited } from './editedPayments';
import { moneyLegStatements, reverseMoneyLegs } from './moneyBook';
import { insertRow, updateRow } from './rowStatements';
import { newPaymentNumber } from './series';
import { entriesOf, paymentsOfNew, type Payment } from './settlement';

/** Amounts this close count as equal when payments are spread over purchases. */
export const ALLOCATION_TOLERANCE = 0.0001;

interface PaymentFrom {
  edited?: LedgerSource;
  /** The lasting name of the cheque that it was made with. */
  cheque?: string | null;
}

/** Stores a payment with its money entry. An edited one stays in its row, as its number is on vouchers. */
export async function buildPayment(
  exec: ErpExecutor,
  draft: LedgerDraft,
  createdBy: number,
  { edited, cheque = null }: PaymentFrom = {},
): Promise<SqlStatement[]> {
  const book = (payments: readonly Payment[], pk?: number): SqlStatement[] =>
    payments
      .flatMap(({ entries }) => entries)
      .flatMap((entry) => moneyLegStatements('deposits', { ...entry, createdBy }, pk));
  if (!edited) {
    const { statements, values } = await spread(exec, draft);
    const payment = insertRow('deposits', {
      ...values,
      v_no: newPaymentNumber(),
      made_from: cheque,
      created_by: createdBy,
      updated_by: createdBy,
    });
    return [
      ...statements,
      payment,
      ...(cheque ? nameForAll(`${cheque}/payment`) : []),
      ...book(paymentsOfNew(draft).payments),
    ];
  }
  const { pk, said } = edited;
  const { posted: stored } = await readStored(exec, edited);
  if (!stored || (said !== undefined && said !== stored.__src.said)) throw new Error(DOCUMENT_GONE);
  const entries = await entriesOf(exec, 'deposits', pk);
  const { payments } = paymentsOfEdited(draft, stored, [
    { method: stored.paymentMethod, amount: stored.total, entries },
  ]);
  const givenBack = await allocationsOfPayment(exec, pk);
  const { statements, values } = await spread(exec, draft, givenBack);
  return [
    ...(await takeBackPayment(exec, pk)),
    ...statements,
    updateRow('deposits', pk, {
      ...values,
      updated_by: createdBy,
      updated_at: new Date().toISOString(),
      only_shares_moved: 0,
    }),
    ...(stored.total === draft.total && stored.partyId === values.company_id ? [] : [correctCheque(pk, values)]),
    ...book(payments, pk),
  ];
}

/** The cheque that a payment was made with. */
const ITS_CHEQUE = '(SELECT key FROM deposits JOIN records ON uid = made_from WHERE deposits.id = ?)';

/** A payment's cheque is over the same amount and with the same party, also once those are corrected. */
const correctCheque = (
  pk: number,
  { amount, company_id }: Pick<Row<'deposits'>, 'amount' | 'company_id'>,
): SqlStatement => ({
  sql: `UPDATE payments SET amount = ?, customer_id = iif(type = 'out', NULL, ?), supplier_id = iif(type = 'out', ?, NULL),
      last_updated = ? WHERE id = ${ITS_CHEQUE}`,
  params: [amount, company_id, company_id, new Date().toISOString(), pk],
});

/** Gives the new payment a name that another till gives it, too. So it stands once, also if it is stored a second time. */
function nameForAll(name: string): SqlStatement[] {
  const own = "record_table = 'deposits' AND key = (SELECT max(id) FROM deposits)";
  return [
    {
      sql: `INSERT INTO records (uid, record_table, version) SELECT ?, record_table, version FROM records WHERE ${own}
        ON CONFLICT (uid) DO UPDATE SET gone = 0, version = max(version + 1, excluded.version)`,
      params: [name],
    },
    { sql: `DELETE FROM records WHERE ${own}` },
    { sql: 'UPDATE records SET key = (SELECT max(id) FROM deposits) WHERE uid = ?', params: [name] },
  ];
}

/** The columns of a payment. One to a supplier is spread over unpaid purchases, oldest first, `givenBack` included. */
async function spread(exec: ErpExecutor, draft: LedgerDraft, givenBack: readonly PurchaseAllocation[] = []) {
  const values = {
    date: displayDateToDb(draft.date),
    company_id: draft.partyId || 0,
    amount: draft.total,
    paid_by: draft.paymentMethod,
  };
  if (draft.docKey !== 'payment-out') return { statements: [], values: { ...values, type: 0 } };
  const shares: PurchaseAllocation[] = [];
  let left = draft.total;
  for (const { id, due } of await unpaidPurchases(exec, draft.partyId || 0, givenBack)) {
    if (left <= ALLOCATION_TOLERANCE) break;
    const share = Math.min(left, due);
    shares.push({ id, amt: share });
    left -= share;
  }
  return {
    statements: shares.map(({ id, amt }) => raisePaid(id, amt)),
    values: { ...values, type: 1, note: encodePurchaseAllocations(shares) },
  };
}

/** Removes a payment with its money entry and its shares in purchases. Its cheque is open again. */
export async function buildPaymentDelete(
  exec: ErpExecutor,
  { pk }: LedgerSource,
  createdBy: number,
): Promise<SqlStatement[]> {
  return [
    ...(await takeBackPayment(exec, pk)),
    {
      sql: `UPDATE payments SET note = ?, last_updated = ?
        WHERE id = ${ITS_CHEQUE} AND NOT EXISTS (SELECT 1 FROM deposits AS other JOIN deposits USING (made_from)
          WHERE deposits.id = ? AND other.id <> deposits.id)`,
      params: [encodeChequeStatus('open'), new Date().toISOString(), pk, pk],
    },
    ...(await deleteRecord(exec, 'deposit', pk, createdBy)),
  ];
}

/** Takes back what a payment moved: its money entry, and what it had set against purchases. */
const takeBackPayment = async (exec: ErpExecutor, pk: number): Promise<SqlStatement[]> => [
  ...(await reverseMoneyLegs(exec, 'deposits', [pk])),
  ...(await allocationsOfPayment(exec, pk)).map(({ id, amt }) => raisePaid(id, -amt)),
];

/** A purchase that another till has moved to another supplier since isn't paid by it any more. */
const allocationsOfPayment = (exec: ErpExecutor, depositId: number): Promise<PurchaseAllocation[]> =>
  exec.query<PurchaseAllocation>(
    `SELECT purchases.id, share.value ->> 'amt' AS amt FROM deposits CROSS JOIN ${SHARES}
      CROSS JOIN purchases ON purchases.id = share.value ->> 'id' AND supplier_id = company_id WHERE deposits.id = ?`,
    [depositId],
  );

async function unpaidPurchases(
  exec: ErpExecutor,
  supplierId: number,
  givenBack: readonly PurchaseAllocation[],
): Promise<{ id: number; due: number }[]> {
  // The purchases of a supplier who is gone name none. Only those that an edited payment was for are known to be theirs.
  const purchases = await exec.query<Pick<Row<'purchases'>, 'id' | 'grand_total' | 'paid'>>(
    `SELECT id, grand_total, paid FROM purchases
      WHERE supplier_id = ? ${supplierId === 0 ? 'AND id IN (SELECT value FROM json_each(?))' : ''} ORDER BY date, id`,
    [supplierId, ...(supplierId === 0 ? [JSON.stringify(givenBack.map(({ id }) => id))] : [])],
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
