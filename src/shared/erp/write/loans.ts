/*
 * Builds the SQL statements for loans that the shop took, and returns them as a list whose order
 * matters. An entry is a `bank_go` row on the loan's account, holding a plain amount and notes
 * that tell its kind. Where cash or a bank account is involved, a second row, the leg, books the
 * money there. Later entries and removals count the loan's balance anew from its rows, while the
 * leg's account is moved by a signed amount.
 */
import type { SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LoanKind } from '../../records/money';
import { loanBalanceDelta } from '../../rules/balances';
import { displayDateToDb } from '../../rules/dates';
import { A_TYPE_LOAN, LOAN_ENTRY_TYPE } from '../codes';
import { encodeMoneyNotes, type MoneyNotes } from '../notes';
import type { ErpWriteOp } from '../writeOp';
import { dayOfEntry, todayIso } from './closedYear';
import { DELETED_TAVO_TYPE, buildDeletedTavoRecord } from './deletions';
import type { SomeWrites } from './handler';
import { ACCT_TOUCH, accountPaidBy, legsOf, moneyLegStatements, removeEntries } from './moneyBook';
import { LAST_ROW_ID, insertRow, type Computed } from './rowStatements';

/** Writes of loans that the shop took. The balance of a loan account is what the shop still owes. */
export const loanWrites = {
  createLoanAccount({ name, ...received }, { createdBy, assertOpen }) {
    const { amount } = received;
    assertOpen(todayIso());
    const account = { a_title: name, a_type: A_TYPE_LOAN };
    // A loan without an amount gets an account and no entry. Otherwise the account has to be
    // inserted first, as the entry takes its `a_id` from LAST_ROW_ID. No leg is booked in either
    // case.
    if (amount <= 0) return [insertRow('accounts', { ...account, a_balance: 0 })];
    return [
      insertRow('accounts', { ...account, a_balance: amount, updated_at: new Date().toISOString() }),
      entryOf(LAST_ROW_ID, received, notesOf('disbursement', received), createdBy),
    ];
  },

  postLoanTxn(
    { loanId, loanKind, txnType, settlementMethod, settlementAccountId, ...entry },
    { createdBy, assertOpen },
  ) {
    assertOpen(dayOf(entry));
    // Interest and charges are owed, not received.
    const account = loanKind === 'charge' ? null : accountPaidBy(settlementMethod, settlementAccountId);
    const notes = notesOf(loanKind, entry, txnType);
    // Only the leg is signed. It finds its owner as the highest id in `bank_go`, so the loan's
    // entry must be the newest row there when the leg is booked.
    const signedPrice = loanBalanceDelta({ kind: loanKind, amount: entry.amount });
    return [
      entryOf(loanId, entry, notes, createdBy),
      reckonBalance(loanId),
      ...(account ? moneyLegStatements('bank_go', { account, signedPrice, notes, createdBy }) : []),
    ];
  },

  async removeLoanTxn({ id }, { exec, createdBy, assertOpen }) {
    const [entry] = await exec.query<Pick<Row<'bank_go'>, 'a_id' | 'timestamp'>>(
      'SELECT a_id, timestamp FROM bank_go WHERE id = ?',
      [id],
    );
    if (!entry) return [];
    assertOpen(dayOfEntry(entry));
    // Each leg gets a deletion record of its own, beside that of the entry.
    const legs = await legsOf(exec, 'bank_go', [id]);
    const deletions = await Promise.all(
      [id, ...legs.map((leg) => leg.id)].map((deleted) =>
        buildDeletedTavoRecord(exec, DELETED_TAVO_TYPE.loanTxn, deleted, createdBy),
      ),
    );
    // The entry goes before the count, which would still include it otherwise. With 100 received
    // and 150 paid the balance is 0. Removing the payment counts 100 again, where adding 150 back
    // would give 150.
    return [
      { sql: 'DELETE FROM bank_go WHERE id = ?', params: [id] },
      reckonBalance(entry.a_id),
      ...removeEntries(legs),
      ...deletions,
    ];
  },
} satisfies SomeWrites;

type Entry = Pick<ErpWriteOp<'postLoanTxn'>, 'amount' | 'ref' | 'date'>;

const dayOf = ({ date }: Entry): string => displayDateToDb(date) || todayIso();

/**
 * The match is exact, and a charge by another name is stored as 'Interest'.
 */
const CHARGES = ['Interest', 'Processing Fee', 'Penalty'];

/** As the loan and the cash book call an entry. None passes for a payment of a customer. */
function notesOf(kind: LoanKind, { ref }: Entry, charge?: string): MoneyNotes {
  const names: Record<LoanKind, string> = {
    disbursement: 'Loan Received',
    payment: 'Payment',
    charge: CHARGES.find((one) => one === charge) ?? 'Interest',
  };
  // `reckonBalance` reads `k` to subtract payments: 100 received, 10 interest and 30 paid leave 80
  // owed.
  return { t: names[kind], r: ref, k: kind };
}

const entryOf = (
  a_id: number | Computed,
  { amount, date }: Entry,
  notes: MoneyNotes,
  created_by: number,
): SqlStatement =>
  insertRow('bank_go', {
    a_id,
    price: amount,
    timestamp: displayDateToDb(date) || new Date().toISOString(),
    notes: encodeMoneyNotes(notes),
    type: LOAN_ENTRY_TYPE,
    created_by,
  });

/** Stores what is owed by all entries of a loan. Moving the balance wouldn't do, as overpaying leaves it at zero. */
export const reckonBalance = (loanId: number | null, touch = ACCT_TOUCH): SqlStatement => ({
  sql: `UPDATE accounts SET a_balance = owed${touch} FROM (
      SELECT max(0, total(CASE WHEN NOT json_valid(notes) THEN price WHEN json_extract(notes, '$.k') = 'payment' THEN -price ELSE price END)) AS owed
      FROM bank_go WHERE a_id = ?) WHERE a_id = ? AND a_balance IS NOT owed`,
  params: [loanId, loanId],
});
