import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LoanKind } from '../../records/money';
import { loanBalanceDelta } from '../../rules/balances';
import { displayDateToDb } from '../../rules/dates';
import { A_TYPE_LOAN, LOAN_ENTRY_TYPE } from '../codes';
import { encodeMoneyNotes } from '../notes';
import type { ErpWriteOp } from '../writeOp';
import { dayOfEntry, todayIso } from './closedYear';
import { DELETED_TAVO_TYPE, buildDeletedTavoRecord } from './deletions';
import type { SomeWrites } from './handler';
import { ACCT_TOUCH, accountPaidBy, legsOf, moneyLegStatements, removeEntries, type MoneyAccount } from './moneyBook';
import { LAST_ROW_ID, insertRow } from './rowStatements';

/** Writes of loans that the shop took. The balance of a loan account is what the shop still owes. */
export const loanWrites = {
  createLoanAccount(op, { createdBy, assertOpen }) {
    assertOpen(dayOf(op));
    return buildCreateLoanAccount(op, createdBy);
  },

  postLoanTxn(op, { createdBy, assertOpen }) {
    const { loanKind, settlementMethod, settlementAccountId } = op;
    assertOpen(dayOf(op));
    // Interest and charges are owed, not received.
    const account = loanKind === 'charge' ? null : accountPaidBy(settlementMethod, settlementAccountId);
    return buildPostLoanTxn(op, account, createdBy);
  },

  async removeLoanTxn({ id }, { exec, createdBy, assertOpen }) {
    const [entry] = await exec.query<Pick<Row<'bank_go'>, 'a_id' | 'timestamp'>>(
      'SELECT a_id, timestamp FROM bank_go WHERE id = ?',
      [id],
    );
    if (!entry) return [];
    assertOpen(dayOfEntry(entry));
    return buildRemoveLoanTxn(exec, id, entry.a_id, createdBy);
  },
} satisfies SomeWrites;

const dayOf = ({ date }: { date?: string }): string => displayDateToDb(date) || todayIso();

/** Opens a loan account, with the amount received as its first entry. */
function buildCreateLoanAccount(
  { name, amount, ref, date }: ErpWriteOp<'createLoanAccount'>,
  createdBy: number,
): SqlStatement[] {
  const account = { a_title: name, a_type: A_TYPE_LOAN };
  if (amount <= 0) return [insertRow('accounts', { ...account, a_balance: 0 })];
  return [
    insertRow('accounts', { ...account, a_balance: amount, updated_at: new Date().toISOString() }),
    insertRow('bank_go', {
      a_id: LAST_ROW_ID,
      price: amount,
      timestamp: entryTime(date),
      notes: encodeMoneyNotes({ t: 'Loan Received', r: ref, k: 'disbursement' }),
      type: LOAN_ENTRY_TYPE,
      created_by: createdBy,
    }),
  ];
}

const CHARGES = ['Interest', 'Processing Fee', 'Penalty'];

/** As the loan and the cash book call an entry. None passes for a payment of a customer. */
function nameOf(kind: LoanKind, charge: string | undefined): string {
  if (kind === 'charge') return CHARGES.find((one) => one === charge) ?? 'Interest';
  return kind === 'payment' ? 'Payment' : 'Loan Received';
}

/** Books an entry of a loan, and the money that it brought into the given account or took out of it. */
function buildPostLoanTxn(
  { loanId, loanKind, txnType, amount, ref, date }: ErpWriteOp<'postLoanTxn'>,
  account: MoneyAccount | null,
  createdBy: number,
): SqlStatement[] {
  const notes = { t: nameOf(loanKind, txnType), r: ref, k: loanKind };
  const signedPrice = loanBalanceDelta({ kind: loanKind, amount });
  return [
    insertRow('bank_go', {
      a_id: loanId,
      price: amount,
      timestamp: entryTime(date),
      notes: encodeMoneyNotes(notes),
      type: LOAN_ENTRY_TYPE,
      created_by: createdBy,
    }),
    reckonBalance(loanId),
    ...(account ? moneyLegStatements('bank_go', { account, signedPrice, notes, createdBy }) : []),
  ];
}

/** Removes an entry of a loan with the money that it moved. */
async function buildRemoveLoanTxn(
  exec: ErpExecutor,
  id: number,
  loanId: number | null,
  createdBy: number,
): Promise<SqlStatement[]> {
  const legs = await legsOf(exec, 'bank_go', [id]);
  const deletions = await Promise.all(
    [id, ...legs.map((leg) => leg.id)].map((deleted) =>
      buildDeletedTavoRecord(exec, DELETED_TAVO_TYPE.loanTxn, deleted, createdBy),
    ),
  );
  return [
    { sql: 'DELETE FROM bank_go WHERE id = ?', params: [id] },
    reckonBalance(loanId),
    ...removeEntries(legs),
    ...deletions,
  ];
}

const entryTime = (date: string | undefined): string => displayDateToDb(date) || new Date().toISOString();

/** Stores what is owed by all entries of a loan. Moving the balance wouldn't do, as overpaying leaves it at zero. */
export const reckonBalance = (loanId: number | null, touch = ACCT_TOUCH): SqlStatement => ({
  sql: `UPDATE accounts SET a_balance = owed${touch} FROM (
      SELECT max(0, total(CASE WHEN NOT json_valid(notes) THEN price WHEN json_extract(notes, '$.k') = 'payment' THEN -price ELSE price END)) AS owed
      FROM bank_go WHERE a_id = ?) WHERE a_id = ? AND a_balance IS NOT owed`,
  params: [loanId, loanId],
});
