// The rules of a bill while it is entered, at the checkout or in the editor of documents. Each keeps a record of its own and
// hands its rows to these.
export { baseQtyOf, baseUnitsInOne, type EntryRow } from './rows';
export { balanceOf, billFigures, rateOf, type Bill, type BillFigures, type BillRules, type RowFigures } from './figures';
export { BOX_UNIT_ID, getItemUnits, isCountedInBoxes, type ItemUnitOption } from './itemUnits';
export { defaultBatchFor, defaultExpFor, defaultMfgFor, hasSerials } from './itemLabels';
export { detectPriceChanges, priceQuestionTexts, type PriceChange, type PriceQuestionTexts } from './priceChanges';
export { dmyToIso, isoToDmy, leadingNumber, sanitizePercentInput, sanitizePositiveNumberInput } from './typedText';
