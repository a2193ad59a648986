// How lists say who owes a balance: in a column beside it, or in the heading above it.

/** A debit is what the party owes the shop, and a credit what the shop owes the party. */
export type Side = 'Dr' | 'Cr';

const WORDS: Readonly<Record<Side, string>> = {
  Dr: "dr|debit|receivables?|to receive|you(?:['’]| wi)ll get|بنام",
  Cr: "cr|credit|payables?|to pay|you(?:['’]| wi)ll give|جمع",
};

/**
 * As a heading or in a column, only beside the other side are these clear: many a shop calls "credit" what its customers
 * owe, and "to pay" what they have to.
 */
export const UNCLEAR_ALONE = /debit|credit|to receive|to pay|بنام|جمع/i;

const CELLS = sidesBy((words, letter) => new RegExp(`^\\s*(?:${words}|${letter})\\.?\\s*$`, 'iu'));
const HEADINGS = sidesBy((words) => new RegExp(`(?<!\\p{Letter})(?:${words})(?!\\p{Letter})`, 'giu'));

/** The side that a cell names, and nothing else: "Cr", "DR.", "Payable", "D". */
export const sideIn = (text: string): Side | undefined => CELLS.find(({ pattern }) => pattern.test(text))?.side;

/** Whether a cell says who owes a balance, whatever its column is called. A "C" may as well be a customer. */
export const isSide = (text: string): boolean => /\p{Letter}{2}/u.test(text) && sideIn(text) !== undefined;

/** Whether a column with such cells is one of sides. With "Credit" in all of them, it says how the customers pay. */
export const areSides = (cells: readonly string[]): boolean =>
  cells.every(isSide) && (new Set(cells.map(sideIn)).size > 1 || !cells.some((cell) => UNCLEAR_ALONE.test(cell)));

/** The side that a heading names, with its words there: "You'll Get". Nothing when it names both, as "Dr/Cr" does. */
export function sideInHeading(heading: string): { side: Side; words: string } | undefined {
  const [found, second] = HEADINGS.flatMap(({ side, pattern }) =>
    (heading.match(pattern) ?? []).map((words) => ({ side, words })),
  );
  return second ? undefined : found;
}

function sidesBy(patternOf: (words: string, letter: string) => RegExp): { side: Side; pattern: RegExp }[] {
  return [
    { side: 'Dr', pattern: patternOf(WORDS.Dr, 'd') },
    { side: 'Cr', pattern: patternOf(WORDS.Cr, 'c') },
  ];
}
