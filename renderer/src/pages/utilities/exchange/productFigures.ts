// Each figure of a price list is for a unit: the one that its heading or its cell names, else that of the row, else the one
// that the item is counted in.
import { formatNum, formatRs, getUnitShort, type ItemInput, type ItemRow } from '#data/books';
import { roundToCents, withoutDust } from '#shared/rules/amounts';
import { costsWhatIsInIt } from '#shared/rules/packs';
import { isOfSeveral } from '#shared/rules/unitNames';
import { countIn, isFilled, moneyIn, numberIn, unitFigureIn, whyNoNumber, type UnitFigure } from './cellTexts';
import type { ImportColumn, RowValues } from './domain';
import { itemOf } from './productColumns';
import { countedIn, isOneUnit, type CountedIn } from './productUnits';

type FigureKey = 'salePrice' | 'purchasePrice' | 'stock';

export const FIGURES: readonly (ImportColumn & { key: FigureKey })[] = [
  {
    key: 'salePrice',
    label: 'Sale Price',
    figure: 'money',
    alsoCalled: [
      'Sales Price',
      'Selling Price',
      'Sale Rate',
      'Sales Rate',
      'Retail Price',
      'Retail Rate',
      'Retail',
      'Price',
    ],
    shown: (text, row) => shownAsStored('salePrice', text, row),
  },
  {
    key: 'purchasePrice',
    label: 'Purchase Price',
    figure: 'money',
    alsoCalled: [
      'Purchase Rate',
      'Purchase Cost',
      'Buying Price',
      'Cost Price',
      'Cost Rate',
      'Cost',
      'Pur Rate',
      'Pur Price',
    ],
    shown: (text, row) => shownAsStored('purchasePrice', text, row),
  },
  {
    key: 'stock',
    label: 'Stock',
    figure: 'count',
    alsoCalled: ['On Hand'],
    shown: (text, row) => shownAsStored('stock', text, row),
  },
];

interface CountedFigure {
  amount: string;
  per: CountedIn;
}

export interface RowFigures {
  /** What the row itself is for. */
  row: CountedIn;
  figures: Partial<Record<FigureKey, CountedFigure>>;
}

/** The figures of a row, each with its unit, or why one can't be understood for certain. */
export function figuresOf(values: RowValues, item: ItemRow | undefined): RowFigures | { error: string } {
  const error = whyNoNumber(values, FIGURES);
  if (error) return { error };
  const read = FIGURES.flatMap(({ key, label }) => {
    const text = values[key] ?? '';
    const figure = isFilled(text) ? unitFigureIn(text) : undefined;
    return figure ? [{ key, label, ...figure }] : [];
  });
  const unit = isFilled(values.unit ?? '') || item?.unitId ? (values.unit ?? '') : unitNamedBy(read);
  if (unit === undefined) return { error: UNCLEAR_UNIT };
  const row = countedIn(unit, item);
  if ('error' in row) return row;

  const figures: RowFigures['figures'] = {};
  // A product that is new, or gets another base unit, has no boxes yet.
  const known = item?.unitId === row.unitId ? item : undefined;
  for (const { key, label, amount, unit: own } of read) {
    const per = !own || isOneUnit(own, unit) ? row : countedIn(own, known);
    if ('error' in per) return per;
    if (per.unitId !== row.unitId)
      return {
        error: `its ${label.toLowerCase()} is for ${own}, and the product is counted in ${unit}. Write it for ${unit}`,
      };
    figures[key] = { amount, per };
  }
  const forOne = whyPriceOfOne(figures, item);
  return forOne ? { error: forOne } : { row, figures };
}

/** Many a supplier writes the retail price of a piece beside what its whole carton costs. */
function whyPriceOfOne({ salePrice, purchasePrice }: RowFigures['figures'], item: ItemRow | undefined) {
  if (!item || !salePrice || salePrice.per.size <= 1) return undefined;
  const { size } = salePrice.per;
  const price = numberIn(salePrice.amount);
  const cost = purchasePrice ? numberIn(purchasePrice.amount) / purchasePrice.per.size : item.purchasePrice;
  // Sold at a loss, a carton still costs more like a carton than like a piece.
  const isOfOne = price > 0 && price < cost * Math.sqrt(size);
  const unit = getUnitShort(item.unitId);
  return isOfOne
    ? `its sale price is far below what it costs, as if it were for one ${unit}. If it is, write ${formatNum(price)}/${unit}`
    : undefined;
}

const UNCLEAR_UNIT =
  'only some of its figures name a unit. Write into the column Unit what the product is counted in, and the figures for that';

/**
 * The unit of a new product that only its figures name. A price without one is for a packet or a kilo then, but whether
 * it is for a whole box nobody can tell.
 */
function unitNamedBy(figures: readonly UnitFigure[]): string | undefined {
  const unit = figures.find((one) => one.unit)?.unit ?? '';
  return !isOfSeveral(unit) || figures.every((one) => one.unit) ? unit : undefined;
}

/** The price and the cost of a single one, each with that of the item's whole box. */
const PRICES = [
  ['salePrice', 'boxPrice'],
  ['purchasePrice', 'packCost'],
] as const;

type PriceField = (typeof PRICES)[number][number];
/** A field of an item that a row's figure is stored in. */
export type FigureField = PriceField | 'stock';

/** What a row says by itself, each figure for the unit that the item's field is for. */
export function fieldsSaidBy({ figures }: RowFigures): Map<FigureField, number> {
  const said = new Map<FigureField, number>();
  for (const [single, pack] of PRICES) {
    const { amount, per } = figures[single] ?? {};
    if (amount === undefined || !per) continue;
    if (per.pack) said.set(pack, numberIn(amount));
    else said.set(single, withoutDust(numberIn(amount) / per.size));
  }
  const { stock } = figures;
  if (stock) said.set('stock', withoutDust(numberIn(stock.amount) * stock.per.size));
  return said;
}

/**
 * The prices that a row gives an item. `saidByOthers` are the fields that other rows give it: they stay as these say, and
 * don't follow from this one.
 */
export function pricesOf(
  { figures }: RowFigures,
  item: ItemRow | undefined,
  saidByOthers: ReadonlySet<string>,
): Pick<ItemInput, PriceField> {
  const prices: Pick<ItemInput, PriceField> = {};
  for (const [single, pack] of PRICES) {
    const { amount, per } = figures[single] ?? {};
    if (amount === undefined || !per) continue;
    if (!item || !per.pack) {
      prices[single] = moneyIn(amount, item?.[single], per.size);
      if (item && saidByOthers.has(pack)) prices[pack] = item[pack];
      continue;
    }
    const price = numberIn(amount);
    const isOfItsOwn =
      saidByOthers.has(single) ||
      (!!item[pack] && !!item[single] && !costsWhatIsInIt(item[pack], item[single], per.size));
    // A box with a discount of its own says nothing about the price of a single piece.
    const ofSingle = isOfItsOwn ? item[single] : roundToCents(price / per.size);
    prices[single] = ofSingle;
    const isOfPieces = item[pack] === null && withoutDust(ofSingle * per.size) === price;
    if (!isOfPieces) prices[pack] = price;
  }
  return prices;
}

/**
 * An edit of an item's prices. One that the list gives for a whole box holds though the item has it already: left out, it
 * would follow the price of a piece.
 */
export function withPricesOfPacks<Changes extends Pick<ItemInput, PriceField>>(
  changes: Changes,
  given: Changes,
): Changes {
  const whole = { ...changes };
  for (const [single, pack] of PRICES)
    if (changes[single] !== undefined && given[pack] !== undefined) whole[pack] = given[pack];
  return whole;
}

/** In the preview, so that a wrong unit is seen before it is stored: "Rs 55 a Pcs" for a carton at Rs 1,320. */
function shownAsStored(key: FigureKey, text: string, row: RowValues): string {
  const item = itemOf(row);
  const read = figuresOf(row, item);
  const figure = 'error' in read ? undefined : read.figures[key];
  if (!item || 'error' in read || !figure || figure.per.size === 1) return text;
  const unit = getUnitShort(item.unitId);
  if (key === 'stock') return `${formatNum(countIn(figure.amount, item.stock ?? undefined, figure.per.size))} ${unit}`;
  const price = pricesOf(read, item, saidByOthers(row))[key];
  // Only the box gets another price.
  if (figure.per.pack && price === item[key]) return `${formatRs(numberIn(figure.amount))} a ${figure.per.pack}`;
  return `${formatRs(price)} a ${unit}`;
}

/** The key under which a row knows what other rows say about its product. */
export const SAID_BY_OTHERS = 'saidByOthers';
export const saidByOthers = (values: RowValues): ReadonlySet<string> => new Set(values[SAID_BY_OTHERS]?.split(' '));
