import { words } from '#basics/words';
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerSource } from '../../records/documents';
import type { StoredPaymentMethod } from '../../records/money';
import { num, word } from '../../records/values';
import { MONEY_SIGN, balanceOrNothing, openBalance } from '../../rules/balances';
import { isPayment } from '../../rules/documentKinds';
import { goesThroughBank } from '../../rules/paymentMethods';
import {
  accountPaidBy,
  legsOf,
  moneyLegStatements,
  reverseMoneyLegs,
  type LegOwner,
  type MoneyAccount,
  type MoneyEntry,
} from './moneyBook';
import { insertRow, type RowValues } from './rowStatements';

/** What a document says of its payment: how much, how, and through which account if any. */
export interface Settlement {
  paid: number;
  method: StoredPaymentMethod;
  account: MoneyAccount | null;
}

/** One payment of a document, with the entries that moved its money. */
export interface Payment {
  method: StoredPaymentMethod;
  amount: number;
  entries: PaymentEntry[];
  /** What else is stored with it, such as the number and the status of a cheque. */
  details?: Pick<Row<'payments'>, (typeof DETAILS)[number]>;
}
type PaymentEntry = Omit<MoneyEntry, 'createdBy'>;

/** How a document is paid: how much with the document itself, and the payments that do it. */
export interface PaidWith {
  paid: number;
  payments: readonly Payment[];
}

const DETAILS = words(
  'cheque_no note last_updated transaction_id approval_code cc_no cc_holder cc_month cc_year cc_type',
);

export const settlementOf = (draft: LedgerDraft): Settlement => ({
  paid: isPayment(draft.docKey) ? draft.total : Math.max(0, draft.total - balanceOrNothing(draft.balance ?? 0)),
  method: draft.paymentMethod,
  account: accountPaidBy(draft.paymentMethod, draft.bankAccountId),
});

/**
 * Whether an account gets or gives what a document says is paid, and a party owes or gets the rest. An edit may leave what it finds as
 * it was `before`.
 */
export function isAccountedFor(draft: LedgerDraft, before?: LedgerDraft): boolean {
  const { paid, method, account } = settlementOf(draft);
  const was = before && settlementOf(before);
  const paidInThisWay = was?.method === method && was.account === account ? was.paid : 0;
  const owedByNobody = was && !before.partyId ? openBalance(before.total, was.paid) : 0;
  // Money above the total would be credit that nobody has given.
  if (openBalance(paid, Math.max(draft.total, was?.paid ?? 0)) > 0) return false;
  return (
    (account !== null || openBalance(paid, paidInThisWay) === 0) &&
    (!!draft.partyId || openBalance(draft.total - paid, owedByNobody) === 0)
  );
}

/**
 * The payment that is made when a document is saved, now or at another time. One of 0 keeps the bank account that an unpaid one
 * names.
 */
export function newPayments(
  { docKey, type, ref }: LedgerDraft,
  { paid, method, account }: Settlement,
  timestamp?: MoneyEntry['timestamp'],
): Payment[] {
  if (paid <= 0 && !(goesThroughBank(method) && account !== null)) return [];
  const signedPrice = MONEY_SIGN[docKey] * paid;
  const notes = { t: type, r: ref };
  return [{ method, amount: paid, entries: account === null ? [] : [{ account, signedPrice, notes, timestamp }] }];
}

/** A new document is paid by what it says alone. */
export function paymentsOfNew(draft: LedgerDraft, timestamp?: MoneyEntry['timestamp']): PaidWith {
  const said = settlementOf(draft);
  return { paid: said.paid, payments: newPayments(draft, said, timestamp) };
}

/** Stores payments with their entries. The document's own columns are the same for all of them. */
export const paymentStatements = (
  payments: readonly Payment[],
  createdBy: number,
  ofDocument: RowValues<'payments'>,
): SqlStatement[] =>
  payments.flatMap(({ method, amount, entries, details }) => [
    insertRow('payments', { ...ofDocument, ...details, paid_by: method, amount, created_by: createdBy }),
    ...entries.flatMap((entry) => moneyLegStatements('payments', { ...entry, createdBy })),
  ]);

/** A document that payments are made with. */
export type PaidDocument = LedgerSource & { table: 'sales' | 'purchases' };

const PAID_DOCUMENT = { sales: 'sale_id', purchases: 'purchase_id' } as const;

/** Takes back the payments made with a document, with their money entries and those of cleared cheques. */
export async function removePayments(exec: ErpExecutor, { table, pk }: PaidDocument): Promise<SqlStatement[]> {
  const payments = await exec.query<{ id: number }>(`SELECT id FROM payments WHERE ${PAID_DOCUMENT[table]} = ?`, [pk]);
  const ids = payments.map(({ id }) => id);
  return [
    ...(await reverseMoneyLegs(exec, 'payments', ids)),
    { sql: `DELETE FROM payments WHERE ${PAID_DOCUMENT[table]} = ?`, params: [pk] },
  ];
}

/** The payments made with a document, oldest first. */
export async function paymentsOf(exec: ErpExecutor, { table, pk }: PaidDocument): Promise<Payment[]> {
  type Stored = Pick<Row<'payments'>, 'id' | 'paid_by' | 'amount'> & NonNullable<Payment['details']>;
  const payments = await exec.query<Stored>(
    `SELECT id, paid_by, amount, ${DETAILS.join(', ')} FROM payments WHERE ${PAID_DOCUMENT[table]} = ? ORDER BY id`,
    [pk],
  );
  return Promise.all(
    payments.map(async ({ id, paid_by, amount, ...details }) => ({
      method: word(paid_by, 'cash'),
      amount: num(amount),
      entries: await entriesOf(exec, 'payments', id),
      details,
    })),
  );
}

/** The entries that moved the money of a stored row, as they are booked again. */
export const entriesOf = async (exec: ErpExecutor, owner: LegOwner, id: number): Promise<PaymentEntry[]> =>
  (await legsOf(exec, owner, [id])).flatMap(({ a_id, price, notes, timestamp }) =>
    a_id === null ? [] : { account: a_id, signedPrice: num(price), notes: notes ?? {}, timestamp },
  );
