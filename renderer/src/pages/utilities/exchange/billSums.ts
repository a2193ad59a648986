// What a bill comes to. A figure beside its items can mean several things: the reading that adds up counts, and nobody is asked.
import { formatNum } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { figureIn, isFilled } from './cells';
import type { ListRow } from './domain';

/** What a bare figure for a discount or tax can mean. "10%" and "Rs 50" say themselves what they are. */
const MEANINGS = [
  { id: 'rupees', unit: 'Rs' },
  { id: 'percent', unit: '%' },
  { id: 'each', unit: 'each' },
  { id: 'bill', unit: 'Rs', isOfBill: true },
  { id: 'bill percent', unit: '%', isOfBill: true },
];
type Meaning = (typeof MEANINGS)[number];

export const PARTS = ['discount', 'tax'] as const;
type Part = (typeof PARTS)[number];

/** The cell with the meaning of a part, where somebody was asked. */
export const meansKey = (part: Part): string => `${part} means`;

export interface Bill {
  /** What each row costs, before what is off and on the whole bill. */
  costs: readonly number[];
  discount: number;
  tax: number;
  /** What the bill comes to by its items, discount and tax. */
  comesTo: number;
  /** What it comes to as the list has it, if it does. */
  total: number;
  /** `open` where the list has no total, which would tell what its discount and tax are. */
  is: 'right' | 'wrong' | 'open';
  /** Whether each row has the total of the whole bill. */
  isRepeated?: boolean;
}

export const sumOf = (amounts: readonly number[]): number => withoutDust(amounts.reduce((all, one) => all + one, 0));

/** What a column can come to for a bill. A figure that stands in each of its rows may be that of the whole bill. */
export function sumsIn(rows: readonly ListRow[], key: 'total' | 'paid' | 'unpaid') {
  const said = rows.flatMap(({ cells }) => (isFilled(cells[key]) ? [figureIn(cells[key]) ?? NaN] : []));
  const [first = 0] = said;
  const isRepeated = first !== 0 && rows.length > 1 && said.length === rows.length && new Set(said).size === 1;
  return [
    ...(isRepeated ? [{ sum: first, isRepeated, figures: 1 }] : []),
    ...(said.length > 0 ? [{ sum: sumOf(said), isRepeated: false, figures: said.length }] : []),
  ];
}

/** What the items of a bill cost: their price for each, or else the amounts of their rows. */
const costsOf = (rows: readonly ListRow[]): number[] =>
  rows.map(({ cells: { qty, price, total } }) =>
    isFilled(price) ? (figureIn(qty) ?? NaN) * (figureIn(price) ?? NaN) : (figureIn(total) ?? NaN),
  );

export function readBill(rows: readonly ListRow[], isSale = true): Bill {
  const goods = costsOf(rows);
  const readings = meaningsIn(rows, 'discount').flatMap((ofDiscount) => {
    const discounts = amountsOf(rows, 'discount', ofDiscount, goods);
    const left = goods.map((cost, place) => cost - (discounts[place] ?? 0));
    // What is off one item of a purchase says nothing of what the others cost the shop.
    const isOfItems = !isSale && discounts.filter((one) => one > 0).length > 1;
    const [costs, discount] = isOfItems ? [left, 0] : [goods, sumOf(discounts)];
    return meaningsIn(rows, 'tax').map((ofTax) => {
      const tax = sumOf(amountsOf(rows, 'tax', ofTax, left));
      return { costs, discount, tax, comesTo: sumOf([...left, tax]) };
    });
  });
  const [first = { costs: [], discount: 0, tax: 0, comesTo: 0 }] = readings;
  const totals = sumsIn(rows, 'total');
  const offBy = ({ sum, figures }: (typeof totals)[number], amount: number): number => Math.abs(sum - amount) / figures;
  const [best] = readings
    .flatMap((reading) => totals.map((total) => ({ ...reading, ...total, off: offBy(total, reading.comesTo) })))
    .sort((one, other) => one.off - other.off);
  // Many an amount is rounded off to a whole rupee. An export has three decimals, and what is lost by that is no difference.
  if (best && best.off < 1)
    return { ...best, total: formatNum(best.sum) === formatNum(best.comesTo) ? best.comesTo : best.sum, is: 'right' };
  // Amounts from before a discount say nothing of it.
  const isOpen = totals.length === 0 || (first.tax === 0 && totals.some((total) => offBy(total, sumOf(goods)) < 1));
  return isOpen
    ? { ...first, total: first.comesTo, is: 'open' }
    : { ...first, total: totals[0]?.sum ?? 0, is: 'wrong' };
}

/** What a part can mean, as far as that changes what one of these bills comes to. */
export function openMeanings(bills: readonly (readonly ListRow[])[], part: Part): Meaning[] {
  const known = new Set<string>();
  return MEANINGS.filter((meaning) => {
    const sums = bills.map((rows) => sumOf(amountsOf(rows, part, meaning, costsOf(rows))));
    // Nobody takes more off than the goods cost.
    const isNew = !known.has(sums.join()) && bills.every((rows, place) => (sums[place] ?? 0) <= sumOf(costsOf(rows)));
    known.add(sums.join());
    return isNew;
  });
}

function meaningsIn(rows: readonly ListRow[], part: Part): readonly Meaning[] {
  const said = rows[0]?.cells[meansKey(part)];
  const isSaid = rows.some(({ cells }) => isFilled(cells[part]));
  return isSaid ? MEANINGS.filter(({ id }) => !said || id === said) : MEANINGS.slice(0, 1);
}

/** What each row has of a part with this meaning; no number where it can't be read. */
function amountsOf(rows: readonly ListRow[], part: Part, meaning: Meaning, costs: readonly number[]): number[] {
  const texts = rows.map(({ cells: { [part]: text = '' } }) => (isFilled(text) ? text : ''));
  const first = texts.find(Boolean) ?? '';
  const unitOf = (text: string): string => (text.includes('%') ? '%' : /\p{Letter}/u.test(text) ? 'Rs' : meaning.unit);
  const isOfBill = !!meaning.isOfBill && texts.every((text) => !text || text === first);
  return rows.map(({ cells }, place) => {
    // A percentage of the whole bill is one of each row.
    const text = isOfBill ? (place === 0 || unitOf(first) === '%' ? first : '') : texts[place];
    if (!text) return 0;
    const by = { '%': (costs[place] ?? 0) / 100, each: figureIn(cells.qty) ?? NaN }[unitOf(text)] ?? 1;
    return (figureIn(text.replace('%', '')) ?? NaN) * by;
  });
}
