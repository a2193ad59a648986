import type { BankAccountRow, FiscalYearClose } from '#shared/records/money';
import { balanceOrNothing } from '#shared/rules/balances';
import { parseDmy } from '#shared/rules/dates';
import { BANK_ACCOUNTS, FISCAL_YEAR_CLOSE, bankNet, cashNet } from './mirror';

/** The latest closed financial year. */
export const getFiscalYearClose = (): FiscalYearClose | null => FISCAL_YEAR_CLOSE.current;

/** Whether a day (DD/MM/YYYY) is in a closed financial year, so that nothing of it can be entered or changed. */
export const isClosedDay = (date: string): boolean => {
  const closedThrough = getFiscalYearClose()?.periodEnd;
  return !!closedThrough && parseDmy(date) <= parseDmy(closedThrough);
};

/** The sum of a bank account's entries. */
export const bankTxnsNet = (accountId: number): number => balanceOrNothing(bankNet(accountId).sum.value);

export const getTotalBankBalance = (): number => BANK_ACCOUNTS.reduce((sum, account) => sum + account.balance, 0);

/** The sum of the cash entries. */
export const getCashInHand = (): number => balanceOrNothing(cashNet().sum.value);

/** The account of a shop that has only one. Nobody has to choose it. */
export const onlyBankAccount = (): BankAccountRow | undefined =>
  BANK_ACCOUNTS.length === 1 ? BANK_ACCOUNTS[0] : undefined;
