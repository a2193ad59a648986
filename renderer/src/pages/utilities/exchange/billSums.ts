// What a bill comes to. A figure beside its items can mean several things: the reading that adds up counts, and nobody is asked.
import { formatNum, formatRs } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { balanceOrNothing } from '#shared/rules/balances';
import { figureIn, isFilled } from './cells';
import { Refusal, type ListRow } from './domain';

const OF_BILL = 'for the whole bill';

/** What a bare figure for a discount or tax can mean. "10%" and "Rs 50" say themselves what they are. */
const MEANINGS = [
  { id: 'rupees', unit: 'Rs', of: 'for its row' },
  { id: 'percent', unit: '%', of: 'for its row' },
  { id: 'each', unit: 'Rs', of: 'for each one' },
  { id: 'bill', unit: 'Rs', of: OF_BILL },
  { id: 'bill percent', unit: '%', of: OF_BILL },
];
type Meaning = (typeof MEANINGS)[number];

export const PARTS = ['discount', 'tax'] as const;
type Part = (typeof PARTS)[number];

/** The cell with the meaning of a part, where somebody was asked. */
export const meansKey = (part: Part): string => `${part} means`;

interface Bill {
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

/** What a bill has amounts for. */
export const AMOUNTS = ['total', ...PARTS, 'paid', 'unpaid'] as const;
type Amount = (typeof AMOUNTS)[number];

/** Whether a row says something of the whole bill: it has no item, and what it says of money is said of its bill. */
export const isOfBill = ({ cells }: ListRow): boolean =>
  !cells.item && !isFilled(cells.price) && (!isFilled(cells.qty) || AMOUNTS.some((key) => isFilled(cells[key])));

export const hasAmounts = (row: ListRow): boolean => isOfBill(row) && AMOUNTS.some((key) => isFilled(row.cells[key]));

/** The rows that say what a bill has of something: those of the whole bill, or else those of its items. */
function rowsWith(rows: readonly ListRow[], key: Amount): readonly ListRow[] {
  const ofBill = rows.filter((row) => isOfBill(row) && isFilled(row.cells[key]));
  return ofBill.length > 0 ? ofBill : rows.filter((row) => !isOfBill(row));
}

/** What a column can come to for a bill. A figure that stands in each of its rows may be that of the whole bill. */
export function sumsIn(bill: readonly ListRow[], key: Amount) {
  const rows = rowsWith(bill, key);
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
  rows.map((row) => {
    const { qty, price, total } = row.cells;
    if (isOfBill(row)) return 0;
    return isFilled(price) ? (figureIn(qty) ?? NaN) * (figureIn(price) ?? NaN) : (figureIn(total) ?? NaN);
  });

export function readBill(rows: readonly ListRow[], isSale = true): Bill {
  const goods = costsOf(rows);
  const [ofDiscount, ofTax] = [partIn(rows, 'discount'), partIn(rows, 'tax')];
  const readings = ofDiscount.meanings.flatMap((meaning) => {
    const discounts = ofDiscount.amounts(meaning, goods);
    const left = goods.map((cost, place) => cost - (discounts[place] ?? 0));
    // What is off one item of a purchase says nothing of what the others cost the shop.
    const isOfItems = !isSale && discounts.filter((one) => one > 0).length > 1;
    const [costs, discount] = isOfItems ? [left, 0] : [goods, sumOf(discounts)];
    const worth = sumOf(left);
    return ofTax.meanings.map((ofOne) => {
      const tax = sumOf(ofTax.amounts(ofOne, left));
      return { costs, discount, tax, comesTo: withoutDust(worth + tax) };
    });
  });
  const [first = { costs: [], discount: 0, tax: 0, comesTo: 0 }] = readings;
  const totals = sumsIn(rows, 'total');
  // Many an amount is rounded off to a whole rupee.
  let least = 1;
  let right: Bill | undefined;
  for (const reading of readings)
    for (const { sum, figures, isRepeated } of totals) {
      const off = Math.abs(sum - reading.comesTo) / figures;
      if (off >= least) continue;
      least = off;
      right = { ...reading, total: sum, is: 'right', isRepeated };
    }
  // An export has three decimals. What is lost by that is no difference.
  if (right) return formatNum(right.total) === formatNum(right.comesTo) ? { ...right, total: right.comesTo } : right;
  const [total] = totals;
  return total ? { ...first, total: total.sum, is: 'wrong' } : { ...first, total: first.comesTo, is: 'open' };
}

/** What a part can mean, as far as that changes what one of these bills comes to. */
export function openMeanings(bills: readonly (readonly ListRow[])[], part: Part): Meaning[] {
  const read = bills.map((rows) => ({ costs: costsOf(rows), ...partIn(rows, part) }));
  const known = new Set<string>();
  return MEANINGS.filter((meaning) => {
    const sums = read.map(({ costs, amounts }) => sumOf(amounts(meaning, costs)));
    // Nobody takes more off than the goods cost.
    const isNew = !known.has(sums.join()) && read.every(({ costs }, place) => (sums[place] ?? 0) <= sumOf(costs));
    known.add(sums.join());
    return isNew;
  });
}

/** What the rows of a bill have of a part, and what that can mean. */
function partIn(rows: readonly ListRow[], part: Part) {
  const own = new Set(rowsWith(rows, part));
  const isWhole = [...own].some(isOfBill);
  const said = rows.map((row) => {
    const { [part]: text = '', qty } = own.has(row) ? row.cells : {};
    const unit = text.includes('%') ? '%' : /\p{Letter}/u.test(text) ? 'Rs' : '';
    const figure = isFilled(text) ? (figureIn(text.replace('%', '')) ?? NaN) : 0;
    return { figure, unit, qty: figure && (figureIn(qty) ?? NaN) };
  });
  const filled = said.filter(({ figure }) => figure !== 0);
  const [first] = filled;
  const isOne = filled.every(({ figure, unit }) => figure === first?.figure && unit === first.unit);
  const chosen = rows[0]?.cells[meansKey(part)];
  const meanings = MEANINGS.filter(({ id, of }) =>
    chosen ? id === chosen : isWhole ? of === OF_BILL : of !== OF_BILL || (isOne && own.size > 1),
  );
  return {
    meanings: first ? meanings : MEANINGS.slice(0, 1),
    /** What each row has of it with one meaning; no number where it can't be read. */
    amounts: ({ id, unit: bare, of }: Meaning, costs: readonly number[]): number[] =>
      said.map((own, place) => {
        const ofBill = of === OF_BILL && isOne ? first : undefined;
        const { figure, unit, qty } = ofBill ?? own;
        const by = unit || bare;
        // A percentage of the whole bill is one of each row.
        if (by === '%') return ((costs[place] ?? 0) * figure) / 100;
        return ofBill && place > 0 ? 0 : id === 'each' && !unit ? figure * qty : figure;
      }),
  };
}

/** Refuses a bill that doesn't add up, and says what doesn't fit. */
export function refuseOdd(rows: readonly ListRow[], { comesTo, total, is }: Bill): void {
  if (Number.isNaN(comesTo)) throw new Refusal('its discount or tax is not a plain number. Write 50, or 10%');
  if (total < 0) throw new Refusal(`total ${formatRs(total)} is below zero`);
  const [amount, another] = sumsIn(rows, 'total');
  if (amount && another && rows.some((row) => !isOfBill(row) && !isFilled(row.cells.price)))
    throw new Refusal(
      `each of its rows has ${formatRs(amount.sum)}, which may be for the whole bill. Write what one of each item costs`,
    );
  if (is !== 'wrong') return;
  const [isMore, goods] = [total > comesTo, sumOf(costsOf(rows))];
  // Either the price has the discount in it already, or the total hasn't.
  if (formatRs(total) === formatRs(goods))
    throw new Refusal(
      `its total is ${formatRs(total)} without its discount and tax. If that was the price, choose no column for these. If not, choose none for the total`,
    );
  const parts = comesTo === goods ? 'its items come' : 'its items, discount and tax come';
  const rest = isMore
    ? 'Write its tax in a column, and what else it has, such as freight, in a row of its own'
    : 'Write what was taken off in a column for the discount';
  throw new Refusal(
    `${parts} to ${formatRs(comesTo)}, and its total is ${formatRs(total)}. ${rest}. If the total has older bills in it, or the price means something else, choose no column for it`,
  );
}

/** What is left to be paid of a bill, if its rows say so. */
export function unpaidIn(rows: readonly ListRow[], { total, isRepeated }: Bill): number | undefined {
  const [paids, dues] = [sumsIn(rows, 'paid'), sumsIn(rows, 'unpaid')];
  const lefts = paids.length > 0 ? paids.map(({ sum }) => total - sum) : dues.map(({ sum }) => sum);
  const [left, another] = lefts.filter(
    (one) =>
      balanceOrNothing(one) >= 0 &&
      balanceOrNothing(total - one) >= 0 &&
      (dues.length === 0 || dues.some(({ sum }) => balanceOrNothing(sum - one) === 0)),
  );
  if (lefts.length > 0 && left === undefined) {
    const [paid, due] = [paids, dues].map(([first]) => first && formatRs(first.sum));
    const said = [paid && `${paid} paid`, due && `${due} unpaid`].filter(Boolean).join(' and ');
    throw new Refusal(
      `of ${formatRs(total)}, it can't have ${said}. Write what was paid of this bill alone. If a column has older bills in it, choose no column for it`,
    );
  }
  // A list that repeats the total of a bill in its rows does so with what was paid.
  if (another !== undefined && !isRepeated)
    throw new Refusal(
      'each of its rows has the same amount paid or unpaid. Write that of the whole bill in its first row alone',
    );
  return left;
}
