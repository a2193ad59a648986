import type { ErpExecutor } from '../../db/executor';
import type { Row } from '../../db/rows';
import { num, str } from '../../records/values';
import { displayDateToDb } from '../../rules/dates';
import { A_TYPE_BANK } from '../codes';
import { dayOfEntry, todayIso } from './closedYear';
import { DELETED_TAVO_TYPE, buildDeletedTavoRecord, deleteRecord } from './deletions';
import type { SomeWrites } from './handler';
import { ACCT_TOUCH, accountPaidBy, moneyEntryStatements, moneyLegStatements, removeEntries } from './moneyBook';
import { buildPaymentDelete } from './payments';
import { insertRow } from './rowStatements';

/** Writes of bank accounts, cash and deposits. Entries made by hand have names that no payment has. */
export const bankAndCashWrites = {
  createBankAccount({ name, accountNo, opening }, { onlyAdds }) {
    const account = { a_title: name, a_account: accountNo, a_balance: opening, a_type: A_TYPE_BANK };
    return [insertRow('accounts', { ...account, only_added: onlyAdds })];
  },

  updateBankAccount({ id, changes: { name, accountNo, opening } }) {
    if (name === undefined && accountNo === undefined && opening === undefined) return [];
    return [
      {
        sql: `UPDATE accounts SET
            a_title = coalesce(?, a_title),
            a_account = coalesce(?, a_account),
            a_balance = coalesce(? + (SELECT total(price) FROM bank_go WHERE a_id = ?), a_balance)${ACCT_TOUCH},
            edited_at = ?,
            only_added = NULL
          WHERE a_id = ?`,
        params: [name, accountNo, opening, id, new Date().toISOString(), id],
      },
    ];
  },

  // Its entries stay, and no page shows them. Another till may have used it, and then it comes back with all of them.
  deleteBankAccount: ({ id }, { exec, createdBy }) => deleteRecord(exec, 'bankAccount', id, createdBy),

  postBankTxn({ accountId, amount, direction, ref }, { createdBy, assertOpen }) {
    assertOpen(todayIso());
    const [signedPrice, t] = direction === 'out' ? [-amount, 'Withdrawal'] : [amount, 'Deposit'];
    return moneyEntryStatements({ account: accountId, signedPrice, notes: { t, r: ref }, createdBy });
  },

  postCashTxn({ amount, direction, desc }, { createdBy, assertOpen }) {
    assertOpen(todayIso());
    const [signedPrice, t] = direction === 'out' ? [-amount, 'Reduce Cash'] : [amount, 'Add Cash'];
    return moneyEntryStatements({ account: 'cash', signedPrice, notes: { t, d: desc }, createdBy });
  },

  async removeMoneyTxn({ id }, { exec, createdBy, assertOpen }) {
    const entries = await entryWithItsOtherSide(exec, id);
    for (const entry of entries) assertOpen(dayOfEntry(entry));
    const deletions = await Promise.all(
      entries.map((entry) => buildDeletedTavoRecord(exec, DELETED_TAVO_TYPE.moneyTxn, entry.id, createdBy)),
    );
    return [...removeEntries(entries), ...deletions];
  },

  async moneyTransfer({ bankAccountId, direction, amount }, { exec, createdBy }) {
    const transferId = await newTransferId(exec);
    const [t, intoCash] = direction === 'bankToCash' ? ['Bank to Cash', amount] : ['Cash to Bank', -amount];
    return [
      ...moneyEntryStatements(
        { account: bankAccountId, signedPrice: -intoCash, notes: { t, r: `TRF-${transferId}` }, createdBy },
        transferId,
      ),
      ...moneyEntryStatements({ account: 'cash', signedPrice: intoCash, notes: { t, d: t }, createdBy }, transferId),
    ];
  },

  createDeposit({ form }, { createdBy, assertOpen }) {
    const date = displayDateToDb(form.date);
    assertOpen(date);
    const signedPrice = form.amount;
    const account = accountPaidBy(form.paymentMethod, form.bankAccountId);
    const notes = { t: 'Deposit', r: str(form.companyId) };
    return [
      insertRow('deposits', {
        date: date || new Date().toISOString(),
        company_id: form.companyId,
        amount: form.amount,
        paid_by: form.paymentMethod,
        cheque_no: form.chequeNo,
        // The last four digits are enough to tell cards apart. The whole number must not lie in the database.
        cc_no: form.ccNo?.slice(-4),
        cc_holder: form.ccHolder,
        cc_month: form.ccMonth,
        cc_year: form.ccYear,
        cc_type: form.ccType,
        note: form.note,
        created_by: createdBy,
        updated_by: createdBy,
        type: form.type ?? PAYMENT_IN,
        salesman_id: form.salesmanId,
        location: form.location,
        warehouse_id: form.warehouseId,
      }),
      ...(signedPrice > 0 && account ? moneyLegStatements('deposits', { account, signedPrice, notes, createdBy }) : []),
    ];
  },

  async deleteDeposit({ id }, { exec, createdBy, assertOpen }) {
    const [deposit] = await exec.query<Pick<Row<'deposits'>, 'date'>>('SELECT date FROM deposits WHERE id = ?', [id]);
    assertOpen(deposit?.date.slice(0, 10));
    return buildPaymentDelete(exec, { table: 'deposits', pk: id }, createdBy);
  },
} satisfies SomeWrites;

/** The time in milliseconds, or the next number when transfers follow one another faster than that. */
async function newTransferId(exec: ErpExecutor): Promise<number> {
  const now = Date.now();
  const [latest] = await exec.query<{ source: number | null }>(
    'SELECT max(source) AS source FROM bank_go WHERE source >= ? AND type IS NULL',
    [now],
  );
  return Math.max(now, num(latest?.source) + 1);
}

/** A money entry, with the other side when it is one of a transfer; none when it is gone. */
async function entryWithItsOtherSide(exec: ErpExecutor, id: number) {
  type Entry = Pick<Row<'bank_go'>, 'id' | 'a_id' | 'price' | 'timestamp' | 'source' | 'type'>;
  const select = 'SELECT id, a_id, price, timestamp, source, type FROM bank_go';
  const [entry] = await exec.query<Entry>(`${select} WHERE id = ?`, [id]);
  if (!entry || entry.source === null || entry.type !== null) return entry ? [entry] : [];
  // Entries from the cloud can have the same source by chance. The other side moves the same amount the other way.
  const [otherSide] = await exec.query<Entry>(
    `${select} WHERE source = ? AND type IS NULL AND price = ? AND a_id <> ? ORDER BY abs(id - ?) LIMIT 1`,
    [entry.source, -num(entry.price), entry.a_id, id],
  );
  return otherSide ? [entry, otherSide].sort((a, b) => a.id - b.id) : [entry];
}

/** `deposits.type` of money that a party paid in. */
const PAYMENT_IN = 0;
