import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { StoredPaymentMethod } from '../../records/money';
import { num } from '../../records/values';
import { goesThroughBank, isInCash } from '../../rules/paymentMethods';
import { A_TYPE_CASH, DEPOSIT_LEG_TYPE, EXPENSE_LEG_TYPE, MONEY_LEG_TYPE } from '../codes';
import { encodeMoneyNotes, isLoanLeg, type MoneyNotes } from '../notes';
import { Computed, insertRow, type RowValues } from './rowStatements';

/** Where money moves: a bank account by its id, or cash in hand, whose account opens with the first entry in it. */
export type MoneyAccount = number | 'cash';

/** The account that a payment moves. Credit, cheques and bank payments without an account move none. */
export function accountPaidBy(
  method: StoredPaymentMethod | undefined,
  bankAccountId?: number | null,
): MoneyAccount | null {
  if (isInCash(method)) return 'cash';
  return goesThroughBank(method) ? bankAccountId || null : null;
}

/** One movement of money: above 0 it comes into the account, below 0 it leaves it. */
export interface MoneyEntry {
  account: MoneyAccount;
  signedPrice: number;
  /** Text where the entry replaces another one and keeps its note as it was. */
  notes: MoneyNotes | string;
  createdBy: number;
  /** The time of the entry that it replaces. Without one it is made now. */
  timestamp?: string | null;
}

/** Books an entry that belongs to no other record. The two sides of a transfer have the same `source`. */
export const moneyEntryStatements = (entry: MoneyEntry, source: number | null = null): SqlStatement[] =>
  book(entry, { source }, ACCT_TOUCH);

/** The tables whose rows move money, with the type of their money entries, their legs. `bank_go` stands for loans. */
export const LEG_TYPE = {
  payments: MONEY_LEG_TYPE,
  bank_go: MONEY_LEG_TYPE,
  expenses: EXPENSE_LEG_TYPE,
  deposits: DEPOSIT_LEG_TYPE,
} as const;
export type LegOwner = keyof typeof LEG_TYPE;

/** Books the leg of one row: the given one, or the newest of its table, which the same write has just added. */
export function moneyLegStatements(owner: LegOwner, entry: MoneyEntry, ownerId?: number): SqlStatement[] {
  const newest = new Computed(`SELECT max(id) FROM ${owner}`);
  return book(entry, { type: LEG_TYPE[owner], item_id: ownerId ?? newest }, touchedBy(owner));
}

/** Takes back every leg of the given rows. */
export async function reverseMoneyLegs(
  exec: ErpExecutor,
  owner: LegOwner,
  ownerIds: readonly number[],
): Promise<SqlStatement[]> {
  return removeEntries(await legsOf(exec, owner, ownerIds), touchedBy(owner));
}

type StoredEntry = Pick<Row<'bank_go'>, 'id' | 'a_id' | 'price' | 'notes' | 'timestamp'>;

export async function legsOf(exec: ErpExecutor, owner: LegOwner, ownerIds: readonly number[]): Promise<StoredEntry[]> {
  const legs = await exec.query<StoredEntry>(
    `SELECT id, a_id, price, notes, timestamp FROM bank_go WHERE item_id IN (SELECT value FROM json_each(?)) AND type = ? ORDER BY id`,
    [JSON.stringify(ownerIds), LEG_TYPE[owner]],
  );
  // Payments and loan entries share a type of leg, and can have the same id.
  return LEG_TYPE[owner] === MONEY_LEG_TYPE
    ? legs.filter((leg) => isLoanLeg(leg.notes) === (owner === 'bank_go'))
    : legs;
}

/** Deletes entries and gives their money back to their accounts. */
export function removeEntries(
  entries: readonly Pick<StoredEntry, 'id' | 'a_id' | 'price'>[],
  touch = ACCT_TOUCH,
): SqlStatement[] {
  return entries.flatMap((entry) => [
    moveBalance(entry.a_id, -num(entry.price), touch),
    { sql: 'DELETE FROM bank_go WHERE id = ?', params: [entry.id] },
  ]);
}

/** Marks an account as edited. A payment's or expense's leg doesn't: it moves the balance in the cloud itself. */
export const ACCT_TOUCH = ", updated_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";
const touchedBy = (owner: LegOwner) => (owner === 'bank_go' ? ACCT_TOUCH : '');

function book(
  { account, signedPrice, notes, createdBy, timestamp }: MoneyEntry,
  belonging: RowValues<'bank_go'>,
  touch: string,
): SqlStatement[] {
  const entry = insertRow('bank_go', {
    a_id: account === 'cash' ? CASH_ACCOUNT : account,
    price: signedPrice,
    timestamp: timestamp ?? new Date().toISOString(),
    notes: typeof notes === 'string' ? notes : encodeMoneyNotes(notes),
    created_by: createdBy,
    ...belonging,
  });
  return [...(account === 'cash' ? [ensureCashAccount] : []), entry, moveBalance(account, signedPrice, touch)];
}

const CASH_ACCOUNT = new Computed(`SELECT min(a_id) FROM accounts WHERE a_type = '${A_TYPE_CASH}'`);

const ensureCashAccount: SqlStatement = {
  sql: `INSERT INTO accounts (a_title, a_balance, a_type)
    SELECT 'Cash in Hand', 0, '${A_TYPE_CASH}' WHERE NOT EXISTS (SELECT 1 FROM accounts WHERE a_type = '${A_TYPE_CASH}')`,
};

function moveBalance(account: MoneyAccount | null, amount: number, touch: string): SqlStatement {
  // An update that moves nothing would count as an edit of the account, and could undo one on another till.
  const sql = `UPDATE accounts SET a_balance = a_balance + ?${touch} WHERE ? <> 0 AND a_id = `;
  return account === 'cash'
    ? { sql: `${sql}(${CASH_ACCOUNT.sql})`, params: [amount, amount] }
    : { sql: `${sql}?`, params: [amount, amount, account] };
}
