import { BANK_TXNS, removeMoneyTxnAction, todayStr, type BankAccountRow, type BankTxnRow } from '#data/books';
import { DATE_COLUMN, moneyColumn, textColumn } from '#forms/lists/columns';
import { notifyWhenDone, type ListColumn, type ListTable } from '#kit';
import type { GenericDoc } from '#services/printing';
import { moneyDelta } from '#shared/rules/balances';
import { goesOut, signedColumn, type StatementKind } from '../common/columns';

const BANK_ACCOUNT_COLUMNS: ListColumn<BankAccountRow>[] = [
  textColumn('name', 'Account Name', 200, ({ name }) => name),
  textColumn('accountNo', 'Account No', 160, ({ accountNo }) => accountNo),
  moneyColumn('opening', 'Opening Balance', 140, ({ opening }) => opening),
  moneyColumn('balance', 'Current Balance', 140, ({ balance }) => balance),
];

export const BANK_ACCOUNT_TABLE: ListTable<BankAccountRow> = {
  columns: BANK_ACCOUNT_COLUMNS,
  id: ({ id }) => id,
  searchText: ({ name }) => name,
};

const TXN_COLUMNS: ListColumn<BankTxnRow>[] = [
  DATE_COLUMN,
  textColumn('type', 'Type', 150, ({ type }) => type),
  textColumn('ref', 'Ref No', 120, ({ ref }) => ref),
  signedColumn<BankTxnRow>(goesOut),
];

export const BANK_STATEMENT: StatementKind<BankTxnRow> = {
  columns: TXN_COLUMNS,
  secondText: ({ ref }) => ref,
  remove: (id) => notifyWhenDone(removeMoneyTxnAction(id), 'Transaction deleted'),
};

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
