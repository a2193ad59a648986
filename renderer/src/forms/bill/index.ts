// The entry of a bill, as the checkout and the editor of documents share it. `createBillStore` holds the bill,
// `billOperations` is what users do to it, and `views` draws it. Each side adds how it works out and saves a bill.
export { balanceOf, rateOf, type BillFigures, type BillRules } from '#shared/rules/bill';
export { SALE_INVOICE, billKindOf, type BillKind } from './billKinds';
export {
  billDateProblem,
  findFaultyLine,
  lacksBankAccount,
  noBankAccount,
  orAddNew,
  strayRowProblem,
  unpaidByNobody,
} from './checks';
export type { LineFault } from './checks';
export type { BillFault } from './faults';
export { BILL_FIELDS, describeBill, takeKeptBill, type KeptBill } from './keptBills';
export { TAX_AS_PAID, bankAccountOf, dateOf, draftNumber, newBill, withPaymentMethod, withReceived } from './draft';
export type { BillDraft } from './draft';
export type { BillState, Lock } from './billState';
export { ENTERING, SAME_PRESS_MS, createBillStore, type EntryServices, type Phase } from './billStore';
export { figuresBy, itemWiseSwitches, srbRateFor, type ItemWise } from './figures';
export { printedOfItem } from './itemLabels';
export { BOX_UNIT_ID, getItemUnits } from './itemUnits';
export { newPricesSince } from './newPrices';
export { billOperations } from './operations';
export { withResolvedParty } from './party';
export { amountsOf, buildItems, ledgerDraftOf, paymentOf } from './posting';
export { changeOf, leftOverOf, movedNow, paidWith, unpaidOf } from './settlement';
export { listenBeforeBill } from './scans';
export { storePrices, type PriceChange } from './priceChanges';
export { isBlank, isBoxRow, listPriceOf, newRow, paysBack, pricedForParty } from './rows';
export type { CartRow, RowTerms } from './rows';
export { findOutOfStockItem, leftInStock, shortageIn } from './stock';
export { isTypedInto } from './typed';
export { receiptToPrint, reportAndPrint, trackNewSale } from './savedBill';
export type { EnteredBill, SavedBill, SavedBillServices } from './savedBill';
