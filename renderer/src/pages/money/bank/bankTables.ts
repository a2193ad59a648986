/*
 * Describes how bank accounts and their entries are listed, and lays out one account's statement
 * for printing. The printed statement looks up its entries by the account's id, so an account
 * without any prints just its opening balance and its total.
 */
import { BANK_TXNS, removeMoneyTxnAction, todayStr, type BankAccountRow, type BankTxnRow } from '#data/books';
import { moneyColumn, textColumn } from '#forms/lists/columns';
import type { GenericDoc } from '#services/printing';
import { moneyDelta } from '#shared/rules/balances';
import { accountStatement, accountTable, goesOut } from '../common/columns';

/**
 * accountTable makes the search text from the name alone, so the account number is shown but not
 * searched.
 */
export const BANK_ACCOUNT_TABLE = accountTable<BankAccountRow>([
  textColumn('name', 'Account Name', 200, ({ name }) => name),
  textColumn('accountNo', 'Account No', 160, ({ accountNo }) => accountNo),
  moneyColumn('opening', 'Opening Balance', 140, ({ opening }) => opening),
  moneyColumn('balance', 'Current Balance', 140, ({ balance }) => balance),
]);

export const BANK_STATEMENT = accountStatement<BankTxnRow>(goesOut, removeMoneyTxnAction);

/** The opening balance and every entry, which add up to the balance. */
export const printedBankStatement = ({ id, name, accountNo, opening, balance }: BankAccountRow): GenericDoc => ({
  docLabel: 'Bank Statement',
  party: name,
  number: accountNo,
  date: todayStr(),
  entries: [
    { name: 'Opening Balance', amount: opening },
    ...(BANK_TXNS[id] ?? [])
      .toReversed()
      .map((entry) => ({ date: entry.date, name: entry.type, amount: moneyDelta(entry) })),
  ],
  total: balance,
});
