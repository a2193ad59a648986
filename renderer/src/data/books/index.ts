// The shop's data, as screens use it. Screens read the mirror, and change it only through the write actions.
export {
  ADJUSTMENTS,
  BANK_ACCOUNTS,
  BANK_TXNS,
  CASH_TXNS,
  CHEQUES,
  EXPENSE_CATEGORIES,
  EXPENSE_TXNS,
  FISCAL_YEAR_CLOSE,
  ITEMS,
  ITEM_BRANDS,
  ITEM_CATEGORIES,
  LOAN_ACCOUNTS,
  LOAN_TXNS,
  NON_LEDGER_DOCS,
  PARTIES,
  SAMPLE_TXNS,
  UNITS,
  UNIT_CONVERSIONS,
  applyChanges,
  applyHydration,
  getBankAccountById,
  getBrandById,
  getCategoryById,
  getChequeById,
  getItemById,
  getPartyById,
  getTxnBySource,
  getTxnsByRef,
  getUnitById,
  normLower,
  reconcileAll,
  txnsByKind,
} from './mirror';
export {
  accountBeside,
  currentBalanceOf,
  currentOpenOf,
  ensurePartyLedger,
  findLastTillSale,
  findStoredSale,
  hasPartyLedger,
  type AccountBeside,
  type OwedDoc,
} from './excerpts';
export { prepareWithHistory, isHistoryLoaded, useHistory } from './history';
export {
  ensureHistory,
  ensureHydrated,
  isHydrated,
  runWrite,
  showOtherBooks,
  isDraftStored,
  tellOfInterruptedWrites,
  tellWhetherStored,
  useErpReady,
  write,
} from './store';
export { useFromBooks, type Followed } from './useFromBooks';
export { bump, subscribe, versionOf } from './versions';
export { setWriter } from './erpRepository';
export * from './actions';
export * from './parties';
export * from './items';
export { listedNameOf, lookUpGoneItems, nameOfItem } from './goneItems';
export * from './prices';
export * from './documents';
export * from './documentLists';
export * from './documentRecords';
export * from './days';
export * from './profit';
export * from './justStored';
export * from './accounts';
export * from './money';

export { formatNum } from '#shared/rules/amounts';
export { loanBalanceDelta, partyLedgerDelta } from '#shared/rules/balances';
export { parseDmy, todayStr } from '#shared/rules/dates';
export { nextRef } from '#shared/rules/numbering';
export { NON_LEDGER_DOC_KEYS } from '#shared/records/documents';
export type * from '#shared/records/documents';
export type * from '#shared/records/items';
export type * from '#shared/records/money';
export type * from '#shared/records/parties';
