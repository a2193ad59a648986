import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { Computed } from '../../erp/write/rowStatements';
import { num, str, word } from '../../records/values';
import { DOC_KINDS } from '../../rules/documentKinds';
import { isByCheque } from '../../rules/paymentMethods';
import { cloudId } from '../ids';
import { isDeletionWaiting } from '../unsent';
import { rowsOf, valuesOf, type CloudRow, type Values } from './cloudRows';
import { legsOfOwner, upsertPulledBankGoLeg } from './legs';
import { withIds } from './pager';
import type { Intake } from './references';
import { deleteRow, inStep, putRow, storedRows, withoutNulls, type RowKey, type StoredRow } from './rowWriter';

/** A sale or purchase on its way in. */
interface PaidDocument {
  key: RowKey;
  header: Values;
  isReturn: boolean;
  itemsFk: string;
  party: 'customer_id' | 'supplier_id';
}

/** Whether one of a document's payments was deleted here, and that hasn't been sent yet. */
export async function isPaymentDeleted(exec: ErpExecutor, document: CloudRow): Promise<boolean> {
  for (const { id } of withIds(rowsOf(document.payments)))
    if (await isDeletionWaiting(exec, 'payments', id)) return true;
  return false;
}

/** Gives a sale's payments their cloud ids, in the order in which they were sent, also while it is left alone. */
export async function linkPayments(exec: ErpExecutor, sale: number, row: CloudRow): Promise<SqlStatement[]> {
  const own = await storedRows(exec, 'payments', 'sale_id = ?', sale);
  const theirs = withIds(rowsOf(row.payments));
  if (own.length !== theirs.length) return [];
  return theirs.flatMap(({ id }, at) =>
    own[at]?.values.remote_id === null ? putRow('payments', own[at], { remote_id: id }) : [],
  );
}

/** A cheque's number and status, which not every push carries. */
const KEPT = ['note', 'cheque_no'];

const NEWEST_PAYMENT = new Computed('SELECT max(id) FROM payments');

/** Brings a document's payments and their legs in step. Those that are here keep their rows. */
export async function putPayments(intake: Intake, document: PaidDocument, row: CloudRow): Promise<SqlStatement[]> {
  if (!Array.isArray(row.payments)) return [];
  const { key, header, itemsFk, party } = document;
  const left = typeof key === 'number' ? await storedRows(intake.exec, 'payments', `${itemsFk} = ?`, key) : [];
  const statements: SqlStatement[] = [];
  for (const payment of rowsOf(row.payments)) {
    const id = cloudId(payment.id);
    const stored = takeOut(left, id) ?? takeOut(left, null);
    const pulled = withoutNulls(valuesOf('payments', payment), KEPT);
    const values: Values = {
      ...pulled,
      reference_no: str(pulled.reference_no),
      paid_by: str(pulled.paid_by) || 'cash',
      ...(document.isReturn && { amount: Math.abs(num(pulled.amount)) }),
      ...{ sale_id: null, purchase_id: null, customer_id: null, supplier_id: null },
      [party]: header[party] ?? 0,
    };
    const owner = { table: 'payments', key: stored?.key ?? NEWEST_PAYMENT, ...legOf(document, values) } as const;
    statements.push(
      ...putRow('payments', stored, { ...values, ...inStep('payments', stored, values, id), [itemsFk]: key }),
      ...(await upsertPulledBankGoLeg(intake, owner, payment)),
    );
  }
  for (const gone of left) {
    const legs = await legsOfOwner(intake.exec, 'payments', gone.key);
    statements.push(...legs.map((leg) => deleteRow('bank_go', leg.key)), deleteRow('payments', gone.key));
  }
  return statements;
}

/** A payment that was sent inside its sale has no cloud id until it is pulled. */
function takeOut(payments: StoredRow[], remoteId: number | null): StoredRow | undefined {
  const place = payments.findIndex(({ values }) => values.remote_id === remoteId);
  return place < 0 ? undefined : payments.splice(place, 1)[0];
}

const KINDS = {
  customer_id: { usual: ['sale-invoices', 1], returned: ['sale-return', -1] },
  supplier_id: { usual: ['purchase-bills', -1], returned: ['purchase-return', 1] },
} as const;

function legOf({ party, isReturn, header }: PaidDocument, payment: Values) {
  const [docKey, sign] = KINDS[party][isReturn ? 'returned' : 'usual'];
  const t = isByCheque(word(payment.paid_by, 'cash')) ? 'Cheque Cleared' : DOC_KINDS[docKey].txnTitle;
  return { sign, label: { t, r: str(header.reference_no) }, documentNote: header.note };
}
