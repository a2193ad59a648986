import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDocKey, LedgerDraft, LedgerSource } from '../../records/documents';
import type { StoredPaymentMethod } from '../../records/money';
import { num, str } from '../../records/values';
import { openBalance } from '../../rules/balances';
import { isPayment } from '../../rules/documentKinds';
import { goesThroughBank, isByCheque } from '../../rules/paymentMethods';
import { IS_CHEQUE } from '../codes';
import { accountPaidBy, legsOf, moneyLegStatements, reverseMoneyLegs, type MoneyAccount } from './moneyBook';

/** The payment made with a document: how much, how, and through which account if any. */
export interface Settlement {
  paid: number;
  method: StoredPaymentMethod;
  account: MoneyAccount | null;
  /** The cheque that an edited document was paid with already. */
  cheque?: StoredCheque;
}

/** What an edit keeps of a cheque: its number and status, and the note of the entry that its money came in with. */
interface StoredCheque extends Pick<Row<'payments'>, 'cheque_no' | 'note' | 'last_updated'> {
  entryNotes: string | null;
}

export const settlementOf = (draft: LedgerDraft): Settlement => ({
  paid: isPayment(draft.docKey) ? draft.total : Math.max(0, draft.total - openBalance(draft.balance ?? 0, 0)),
  method: draft.paymentMethod,
  account: accountPaidBy(draft.paymentMethod, draft.bankAccountId),
});

/**
 * Whether a payment is stored with the document. An unpaid document for which a bank account was chosen gets a payment
 * of 0, as only the money entry of a payment can name that account.
 */
export const needsPaymentRow = ({ paid, method, account }: Settlement): boolean =>
  paid > 0 || (goesThroughBank(method) && account !== null);

/**
 * The payment made with an edited document. A cheque of the same amount stays the one that it was: if it has cleared, its
 * money stays in the account that it went to. One of another amount is a new cheque.
 */
export async function withStoredCheque(
  exec: ErpExecutor,
  settlement: Settlement,
  edited: PaidDocument,
): Promise<Settlement> {
  if (!isByCheque(settlement.method)) return settlement;
  const [stored] = await exec.query<Omit<StoredCheque, 'entryNotes'> & { id: number }>(
    `SELECT id, cheque_no, note, last_updated FROM payments
      WHERE ${PAID_DOCUMENT[edited.table]} = ? AND +${IS_CHEQUE} AND abs(amount - ?) < 0.005 ORDER BY id LIMIT 1`,
    [edited.pk, settlement.paid],
  );
  if (!stored) return settlement;
  const { id, ...cheque } = stored;
  const [entry] = await legsOf(exec, 'payments', [id]);
  return { ...settlement, account: entry?.a_id ?? null, cheque: { ...cheque, entryNotes: entry?.notes ?? null } };
}

/** The columns of a payment's row that differ from one way to pay to the next. */
export const paymentColumns = ({ paid, method, cheque }: Settlement) => ({
  paid_by: method,
  amount: paid,
  cheque_no: cheque?.cheque_no,
  note: cheque?.note,
  last_updated: cheque?.last_updated,
});

/** 1 where a document brings money in, -1 where it takes money out. Any other kind moves none. */
const MONEY_LEG_SIGN: Partial<Record<string, 1 | -1>> = {
  'sale-invoices': 1,
  'payment-in': 1,
  'purchase-return': 1,
  'purchase-bills': -1,
  'payment-out': -1,
  'sale-return': -1,
} satisfies Record<LedgerDocKey, 1 | -1>;

/** The money entry of a document whose payment the same write has just stored, or of the payment with this id. */
export function buildDocumentMoneyLeg(
  { docKey, type, ref }: LedgerDraft,
  settlement: Settlement,
  createdBy: number,
  paymentId?: number,
): SqlStatement[] {
  const { paid, account, cheque } = settlement;
  const sign = MONEY_LEG_SIGN[docKey];
  if (!sign || account === null || !needsPaymentRow(settlement)) return [];
  const notes = cheque?.entryNotes ?? { t: type, r: ref };
  const entry = { account, signedPrice: sign * paid, notes, createdBy };
  return moneyLegStatements(isPayment(docKey) ? 'deposits' : 'payments', entry, paymentId);
}

/** A document that payments are made with. */
type PaidDocument = LedgerSource & { table: 'sales' | 'purchases' };

const PAID_DOCUMENT = { sales: 'sale_id', purchases: 'purchase_id' } as const;

/** Takes back the payments made with a document, with their money entries and those of cleared cheques. */
export async function removePayments(exec: ErpExecutor, document: PaidDocument): Promise<SqlStatement[]> {
  const ids = (await paymentsOf(exec, document)).map((payment) => payment.id);
  return [
    ...(await reverseMoneyLegs(exec, 'payments', ids)),
    { sql: `DELETE FROM payments WHERE ${PAID_DOCUMENT[document.table]} = ?`, params: [document.pk] },
  ];
}

export type StoredPayment = Pick<Row<'payments'>, 'id' | 'paid_by' | 'amount'>;

/** The payments made with a document, oldest first. */
export async function paymentsOf(exec: ErpExecutor, { table, pk }: PaidDocument): Promise<StoredPayment[]> {
  const payments = await exec.query<StoredPayment>(
    `SELECT id, paid_by, amount FROM payments WHERE ${PAID_DOCUMENT[table]} = ? ORDER BY id`,
    [pk],
  );
  // Some old amounts are stored as text, such as "1,000".
  return payments.map((payment) => ({ ...payment, amount: num(str(payment.amount).replaceAll(',', '')) }));
}
