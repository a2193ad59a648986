/** An amount as it comes out of a record or a text box. */
export type Amount = number | string | null | undefined;

/** The amount as a number; 0 for nothing and for a text that is no number. */
export const toNumber = (amount: Amount): number => Number(amount) || 0;

/** The shop's round-off rule: whole rupees when it is on, with halves going up. */
export const roundOff = (amount: Amount, on: boolean): number =>
  on ? Math.round(toNumber(amount)) + 0 : toNumber(amount);

/** Two decimals, with halves going up. */
export const roundToCents = (amount: number): number => Math.round(withoutDust(amount * 100)) / 100 + 0;

/** What a quantity costs, in paisas. A bill adds up what its lines show. */
export const costOf = (qty: number, price: number): number => roundToCents(qty * price);

/**
 * What each line of a bill costs after its discount: what the lines up to it come to, less those before it. So together they cost
 * what the bill does, to the paisa: on the screen, on paper and when they are given back.
 */
export function costsAfterDiscount(lines: readonly { amount: number; discountPct: number }[]): number[] {
  let amounts = 0;
  let discounts = 0;
  let before = 0;
  return lines.map(({ amount, discountPct }) => {
    amounts += amount;
    discounts += (amount * discountPct) / 100;
    const upToHere = amounts - roundToCents(discounts);
    const cost = roundToCents(upToHere - before);
    before = upToHere;
    return cost;
  });
}

/** A price as it can be charged: in paisas, or with four digits if they would change it by over one per cent. */
export function roundToPaisas(price: number): number {
  const inPaisas = roundToCents(price);
  const change = withoutDust(Math.abs(inPaisas - price) * 100);
  return change <= withoutDust(price) ? inPaisas : Number(price.toPrecision(4));
}

/**
 * The price of one base unit as it is charged and shown. It is stored so that the dozen for which somebody typed 1,150 costs
 * just that: 95.8333333333, which no paper shows. A price of 1.125 was typed for the piece itself.
 */
export function priceOfOne(price: number): number {
  const typed = Number(price.toFixed(4));
  return typed === withoutDust(price) ? typed : roundToPaisas(price);
}

/** The shortest price at which a quantity costs just this much: 1.15625 where 1,000 cost 1,156.25, not 1.16. */
export const priceThatMakes = (cost: number, qty: number): number =>
  shortest(cost / qty, [2, 3, 4, 5, 6], (price) => costOf(withoutDust(qty), price) === cost);

/**
 * The price of a unit that holds `size` base units, of which one costs `ofOne`. Where it is a part of one, all parts
 * together cost that: a gram of cheese at 525 a kilo is 0.525, not 0.53.
 */
export const priceOfUnit = (ofOne: number, size: number): number =>
  size < 1 ? priceThatMakes(inPaisas(ofOne), 1 / size) : roundToPaisas(ofOne * size);

/** A number with as few decimals as do for `fits`, or else with all. */
const shortest = (exact: number, decimals: readonly number[], fits: (shorter: number) => boolean): number =>
  decimals.map((count) => Number(exact.toFixed(count))).find(fits) ?? exact;

/** A price in whole paisas. What costs less than one keeps its decimals. */
const inPaisas = (price: number): number => roundToCents(price) || price;

/** Whether two prices are the same. Older ones were rounded to paisas when they were stored. */
export const isSamePrice = (price: number, other: number): boolean => inPaisas(price) === inPaisas(other);

/** Removes the rounding errors of calculations with fractions: 0.30000000000000004 becomes 0.3. */
export const withoutDust = (amount: number): number => Number(amount.toPrecision(12));

const { format } = new Intl.NumberFormat('en-US', { maximumFractionDigits: 3, signDisplay: 'negative' });

/** A quantity or count as text: 1,234.5. */
export const formatNum = (amount: Amount): string => format(toNumber(amount));

/** The percentage of a stored discount or tax: 7, not 7.0014, where that gives the same paisas. */
export const chargedPercent = (charged: number, amount: number): number =>
  shortest((charged / amount) * 100, [0, 1, 2], (percent) => roundToCents((amount * percent) / 100) === charged);

/** A percentage as it is shown. One that is worked out from a stored amount has many more decimals than were typed. */
export const shownPercent = (percent: number): number => Number(percent.toFixed(4));

/** Money as text: "Rs 1,234.5", with the sign in front of the currency. */
export function rupees(amount: Amount, roundOffOn: boolean): string {
  const rounded = roundOff(amount, roundOffOn);
  return `${rounded < 0 ? '-' : ''}Rs ${formatNum(priceOfOne(Math.abs(rounded)))}`;
}

/** Numbers have about 16 digits. Added to a larger amount, a balance would lose its paisas for good. */
export const LARGEST_NUMBER = 1e12;

export const tooLarge = (name: string): string =>
  `The ${name} is too large. Enter at most ${formatNum(LARGEST_NUMBER)}.`;
