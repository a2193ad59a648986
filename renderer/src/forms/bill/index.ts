// What the checkout and the editor of documents share while a bill is entered. Each keeps a record of its own and hands
// its rows to these.
export { baseQtyOf, baseUnitsInOne, type EntryRow } from '#shared/rules/billRows';
export {
  balanceOf,
  billFigures,
  rateOf,
  type Bill,
  type BillFigures,
  type BillRules,
  type RowFigures,
} from '#shared/rules/bill';
export { BOX_UNIT_ID, getItemUnits, isCountedInBoxes, type ItemUnitOption } from './itemUnits';
export { defaultBatchFor, defaultExpFor, defaultMfgFor, hasSerials } from './itemLabels';
export { detectPriceChanges, priceQuestionTexts, type PriceChange, type PriceQuestionTexts } from './priceChanges';
export { findExactItemMatch, findExactPartyMatch, isBoxScan, isItemCode, matchedItems } from './lookups';
