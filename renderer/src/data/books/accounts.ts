import type { BankAccountRow, ChequeRow, FiscalYearClose } from '#shared/records/money';
import { balanceOrNothing } from '#shared/rules/balances';
import type { Id } from './lists';
import { BANK_ACCOUNTS, FISCAL_YEAR_CLOSE, bankAccountById, bankNet, cashNet, chequeById } from './mirror';

export const getBankAccountById = (id: Id): BankAccountRow | undefined => bankAccountById(id);
export const getChequeById = (id: Id): ChequeRow | undefined => chequeById(id);

/** The latest closed financial year. */
export const getFiscalYearClose = (): FiscalYearClose | null => FISCAL_YEAR_CLOSE.current;

/** The sum of a bank account's entries. */
export const bankTxnsNet = (accountId: number): number => balanceOrNothing(bankNet(accountId).sum.value);

export const getTotalBankBalance = (): number => BANK_ACCOUNTS.reduce((sum, account) => sum + account.balance, 0);

/** The sum of the cash entries. */
export const getCashInHand = (): number => balanceOrNothing(cashNet().sum.value);
