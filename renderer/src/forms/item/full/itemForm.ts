import { ITEM_CATEGORIES, UNITS, formatNum, getUnitById, getUnitShort, priceRs, takenCode } from '#data/books';
import type { ItemSettings } from '#data/settings/itemSettings';
import { changesOf } from '#shared/records/changes';
import type { CustomItemFields, ItemChanges, ItemInput, ItemRow } from '#shared/records/items';
import { priceOfOne, roundToCents, toNumber } from '#shared/rules/amounts';
import { discountOnMrp, priceFromMrp } from '#shared/rules/prices';
import { shownStock } from '#shared/rules/stock';
import { numberIn } from '#shared/rules/typedFigures';
import { packOfItem } from '#shared/rules/packs';
import { isOvertaken, overtaken } from '../../overtaken';
import { defaultUnit, newItemCode } from '../parts/newItem';
import { bomLinesOf, bomRowFromLine, type BomFormRow } from './bom';
import { codesIn, codesText } from './codeList';
import { batchesOf, numbered, type StockRow } from './stockRows';

/** The boxes of the form. Numbers are held as typed, and read when the item is saved. */
const BLANK_TEXTS = {
  name: '',
  itemCode: '',
  barcode: '',
  additionalBarcodes: '',
  boxBarcode: '',
  barcodeSymbology: 'code128',
  pctCode: '',
  modelNumber: '',
  size: '',
  description: '',
  conversionRate: '',
  packQty: '',
  salePrice: '',
  purchasePrice: '',
  mrp: '',
  mrpDiscPercent: '',
  wholesalePrice: '',
  minWholesaleQty: '',
  stock: '',
  expiryDate: '',
  mfgDate: '',
};

export type TextField = keyof typeof BLANK_TEXTS;

/** The item form's working record. It holds all that an item has, also what the settings hide. */
export interface ItemFormState extends Record<TextField, string> {
  /** The item as it was when the form opened, with what the user was told of since then; absent for a new one. */
  opened?: ItemRow;
  /** When somebody typed the stock. */
  countedAt?: number;
  kind: ItemRow['kind'];
  categoryId: number | null;
  brandId: number | null;
  unitId: number | null;
  secondaryUnitId: number | null;
  image: ItemRow['image'];
  custom: Partial<CustomItemFields>;
  batches: StockRow[];
  serials: StockRow[];
  bom: BomFormRow[];
}

export const formForNewItem = (kind: ItemRow['kind'], barcode = '', name = ''): ItemFormState => ({
  ...BLANK_TEXTS,
  name,
  kind,
  barcode,
  itemCode: newItemCode(),
  categoryId: ITEM_CATEGORIES[0]?.id ?? null,
  brandId: null,
  unitId: kind === 'product' ? (defaultUnit(UNITS)?.id ?? null) : null,
  secondaryUnitId: null,
  image: null,
  custom: {},
  batches: [],
  serials: [],
  bom: [],
});

const textOf = (value: number | string | null): string => String(value ?? '');

const batchRowsOf = ({ batches }: ItemRow): StockRow[] =>
  batches.map(({ id, batchNo, qty }) => ({ id, number: batchNo, qty: textOf(qty) }));

export const formOfItem = (item: ItemRow): ItemFormState => ({
  ...item,
  opened: item,
  additionalBarcodes: codesText(item.altBarcodes),
  barcodeSymbology: item.barcodeSymbology || BLANK_TEXTS.barcodeSymbology,
  conversionRate: textOf(item.conversionRate),
  packQty: textOf(item.packQty ?? (item.boxBarcode ? (packOfItem(item)?.size ?? null) : null)),
  salePrice: textOf(priceOfOne(item.salePrice)),
  purchasePrice: textOf(priceOfOne(item.purchasePrice)),
  mrp: textOf(item.mrp),
  mrpDiscPercent: textOf(mrpDiscountOf(item)),
  wholesalePrice: textOf(item.wholesalePrice),
  minWholesaleQty: textOf(item.minWholesaleQty),
  stock: textOf(item.stock && shownStock(item.stock)),
  expiryDate: textOf(item.expiryDate),
  mfgDate: textOf(item.mfgDate),
  batches: batchRowsOf(item),
  serials: item.serials.map(({ serialNo }) => ({ number: serialNo, qty: '' })),
  bom: item.bom.map(bomRowFromLine),
});

/** A sale of the season lowers the price alone. A new MRP must not end it, so the discount is the one that customers get. */
function mrpDiscountOf({ mrp, mrpDiscPercent, salePrice }: ItemRow): number | null {
  const isOther = mrp && priceFromMrp(mrp, mrpDiscPercent ?? 0) !== roundToCents(salePrice);
  return isOther && salePrice < mrp ? discountOnMrp(mrp, salePrice) : mrpDiscPercent;
}

export const isPriceFromMrp = ({ kind }: ItemFormState, settings: ItemSettings): boolean =>
  kind === 'product' && settings.mrp && settings.mrpCalcSalePrice;

/** A typed MRP or discount, with the sale price that follows from it. Without an MRP the price stays. */
export function mrpChange(form: ItemFormState, field: 'mrp' | 'mrpDiscPercent', text: string): Partial<ItemFormState> {
  const { mrp, mrpDiscPercent }: ItemFormState = { ...form, [field]: text };
  const price = numberIn(mrp);
  return { [field]: text, ...(price !== null && { salePrice: String(priceFromMrp(price, toNumber(mrpDiscPercent))) }) };
}

export interface FormProblem {
  field: TextField | 'unitId';
  message: string;
  /** The field is on the Pricing tab. */
  isPrice?: boolean;
  /** Saving once more confirms what was typed. */
  isDoubt?: boolean;
}

/** All that keeps the form from being saved, in the order in which the user is told. */
export function problemsOf(form: ItemFormState, settings: ItemSettings): FormProblem[] {
  const isProduct = form.kind === 'product';
  const lacksWholesalePrice = numberIn(form.wholesalePrice) === null;
  const lacksMinimum = numberIn(form.minWholesaleQty) === null;
  const taken = isProduct ? takenCode({ ...form, altBarcodes: altBarcodesOf(form) }, form.opened) : undefined;
  const checks: [fails: boolean, FormProblem][] = [
    [!form.name.trim(), { field: 'name', message: 'Please enter an Item Name' }],
    [isProduct && !getUnitById(form.unitId), { field: 'unitId', message: 'Please select a unit' }],
    [isProduct && !form.itemCode.trim(), { field: 'itemCode', message: 'Please enter an Item Code' }],
    [
      (numberIn(form.salePrice) ?? -1) < 0,
      { field: salePriceBoxOf(form, settings), message: 'Please enter a valid Sale Price', isPrice: true },
    ],
    [
      isProduct && toNumber(form.purchasePrice) < 0,
      { field: 'purchasePrice', message: 'Please enter a valid Purchase Price', isPrice: true },
    ],
    [
      isProduct && settings.wholesalePricing && lacksWholesalePrice !== lacksMinimum,
      {
        field: lacksMinimum ? 'minWholesaleQty' : 'wholesalePrice',
        message: 'Please enter both Wholesale Price and Min. Wholesale Qty',
        isPrice: true,
      },
    ],
    [
      asksBoxSize(form) && form.boxBarcode.trim() !== '' && !(toNumber(form.packQty) > 0),
      { field: 'packQty', message: 'How many does one scan count?' },
    ],
    [taken !== undefined, { field: codeFieldWith(form, taken?.code ?? ''), message: taken?.message ?? '' }],
  ];
  return checks.flatMap(([fails, problem]) => (fails ? [problem] : []));
}

/** Says what becomes of a stored stock under another base unit: it and its price keep their numbers, unless the user changes them. */
export function stockInOtherUnit({ unitId, stock, salePrice, opened }: ItemFormState): string | undefined {
  if (!opened?.unitId || !opened.stock || opened.unitId === unitId) return undefined;
  const [before, after] = [opened.unitId, unitId].map(getUnitShort);
  const become = `${formatNum(stock)} ${after} at ${priceRs(salePrice)} each`;
  return `${formatNum(opened.stock)} ${before} in stock become ${become}. Correct the quantity and the price, or save again if they are right`;
}

/** Why the quantity can't be typed, if it can't. */
export function lockOf({ opened, unitId, batches }: ItemFormState, tracksBatches: boolean): string | undefined {
  // In another unit it is another quantity, which only the user knows: kilos become bags, or were bags all along.
  if (opened)
    return opened.unitId === unitId ? 'Locked on an existing item — use Adjust Stock to change it' : undefined;
  return tracksBatches && batches.length > 0 ? 'Auto-calculated from batches — edit via Batch' : undefined;
}

/** The figures of which the user is told when another window has changed them, and how they are written. */
const TOLD_OF = [
  ['mrp', priceRs],
  ['mrpDiscPercent', formatNum],
  ['purchasePrice', priceRs],
  ['salePrice', priceRs],
  ['wholesalePrice', priceRs],
  ['minWholesaleQty', formatNum],
] as const;

/**
 * The figures that another window has changed since the form opened, where the user changed them too. `opened` is what
 * the form goes on from, so that saving once more puts the user's own in their place.
 */
export function overtakenFigures(
  form: ItemFormState,
  now: ItemRow | undefined,
  settings: ItemSettings,
): { problems: FormProblem[]; opened: ItemRow } | undefined {
  const { opened } = form;
  if (!opened || !now) return undefined;
  const edited = itemChangesOf(form, opened, settings);
  // This one is worked out anew, from what both windows changed.
  const followsMrp =
    isPriceFromMrp(form, settings) && now.salePrice === priceFromMrp(now.mrp ?? 0, now.mrpDiscPercent ?? 0);
  const figures = TOLD_OF.filter(
    ([field]) => !(field === 'salePrice' && followsMrp) && isOvertaken(edited[field], opened[field], now[field]),
  );
  if (figures.length === 0) return undefined;
  return {
    problems: figures.map(([field, write]) => {
      const figure = now[field];
      return { field, message: overtaken(figure === null ? '' : write(figure)), isPrice: true, isDoubt: true };
    }),
    opened: { ...opened, ...Object.fromEntries(figures.map(([field]) => [field, now[field]])) },
  };
}

/** Whether no barcode is entered. The box then shows the item's own code, or nothing for a new item. */
export const lacksBarcode = ({ barcode, itemCode }: Pick<ItemFormState, 'barcode' | 'itemCode'>): boolean =>
  ['', itemCode.trim()].includes(barcode.trim());

/**
 * Whether the form offers further codes. An item that has some shows them in any shop, because a wrong one sells it, and
 * keeps the code from the item that it belongs to.
 */
export const offersCodes = (
  field: 'additionalBarcodes' | 'boxBarcode',
  form: ItemFormState,
  isScanningShop: boolean,
): boolean =>
  isScanningShop || form[field] !== '' || (form.opened !== undefined && formOfItem(form.opened)[field] !== '');

/** Whether the form asks how many a box holds. A code may be that of a strip, or of the box with twenty of them. */
export const asksBoxSize = ({ kind, opened, boxBarcode, packQty }: ItemFormState): boolean =>
  kind === 'product' && (!!opened?.packQty || packQty !== '' || boxBarcode.trim() !== '');

const codeFieldWith = (form: ItemFormState, code: string): TextField =>
  (['boxBarcode', 'itemCode', 'barcode'] as const).find((field) => form[field].trim() === code) ?? 'additionalBarcodes';

/** Where a wrong sale price is put right: its own box is locked while it follows the MRP. */
function salePriceBoxOf(form: ItemFormState, settings: ItemSettings): TextField {
  if (!isPriceFromMrp(form, settings)) return 'salePrice';
  return toNumber(form.mrpDiscPercent) > 100 ? 'mrpDiscPercent' : 'mrp';
}

/** The item that the form describes. */
export function itemInputOf(form: ItemFormState): Required<ItemInput> {
  const { kind, categoryId, brandId, unitId, secondaryUnitId, itemCode, barcode, boxBarcode, barcodeSymbology } = form;
  const { pctCode, modelNumber, size, expiryDate, mfgDate, description, image, custom } = form;
  return {
    ...{ kind, categoryId, brandId, unitId, secondaryUnitId, itemCode, barcode, boxBarcode, barcodeSymbology },
    ...{ pctCode, modelNumber, size, expiryDate, mfgDate, description, image, custom },
    name: form.name.trim(),
    saleUnitId: unitId,
    purchaseUnitId: secondaryUnitId ?? unitId,
    conversionRate: numberIn(form.conversionRate) || null,
    salePrice: toNumber(form.salePrice),
    purchasePrice: toNumber(form.purchasePrice),
    mrp: numberIn(form.mrp),
    mrpDiscPercent: numberIn(form.mrpDiscPercent),
    altBarcodes: altBarcodesOf(form),
    batches: batchesOf(form.batches),
    serials: numbered(form.serials).map(({ number }) => ({ serialNo: number.trim() })),
    bom: bomLinesOf(form.bom),
    ...(kind === 'product' ? productValues(form) : SERVICE_VALUES),
  };
}

/** The user's changes since the form opened: what it stores now against what it would store untouched. */
export function itemChangesOf(form: ItemFormState, opened: ItemRow, settings: ItemSettings): ItemChanges {
  const entered = itemInputOf(form);
  const untouched = itemInputOf(formOfItem(opened));
  const changes = changesOf(untouched, entered);
  const { mrp, mrpDiscPercent } = entered;
  const { packQty } = entered;
  const hasOtherUnits = changes.secondaryUnitId !== undefined || changes.conversionRate !== undefined;
  const isNewMrp = changes.mrp !== undefined || changes.mrpDiscPercent !== undefined;
  return {
    ...changes,
    // The user saw what the box holds beside these units.
    ...(hasOtherUnits && packQty && { packQty }),
    ...(changes.custom && { custom: changesOf(opened.custom, changes.custom) }),
    // An MRP that was typed and taken back has left its price. The two are stored together, as the user saw them.
    ...(isPriceFromMrp(form, settings) && changes.salePrice !== undefined && !isNewMrp && { mrp, mrpDiscPercent }),
  };
}

const SERVICE_VALUES = {
  stock: null,
  packQty: null,
  boxPrice: null,
  packCost: null,
  wholesalePrice: null,
  minWholesaleQty: null,
  isWholesaleEnabled: false,
} satisfies Partial<ItemInput>;

function productValues(form: ItemFormState): Pick<ItemRow, keyof typeof SERVICE_VALUES> {
  const wholesalePrice = numberIn(form.wholesalePrice);
  const minimum = numberIn(form.minWholesaleQty);
  return {
    stock: toNumber(form.stock),
    packQty: numberIn(form.packQty) || null,
    // The form doesn't ask for these. One that was typed elsewhere follows the price of the pieces when the item is stored.
    boxPrice: form.opened?.boxPrice ?? null,
    packCost: form.opened?.packCost ?? null,
    wholesalePrice,
    minWholesaleQty: minimum === null ? null : Math.trunc(minimum),
    isWholesaleEnabled: wholesalePrice !== null && minimum !== null,
  };
}

/** Every code that finds the item besides the one it is stored under, once each. */
function altBarcodesOf({ itemCode, barcode, additionalBarcodes }: ItemFormState): string[] {
  const primary = itemCode.trim() || barcode.trim();
  const codes = [barcode.trim(), ...codesIn(additionalBarcodes)];
  return [...new Set(codes)].filter((code) => code && code !== primary);
}
