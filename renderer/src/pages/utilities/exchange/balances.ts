// The balances of a shop's own list of parties. There a debit is what the party owes the shop, and a credit what the shop
// owes the party.
import { isFilled, numberIn } from './cellTexts';
import { UNCLEAR_ALONE, sideIn } from './sides';

/** "Dr" or "Cr" beside a figure. Not the whole words: many a shop calls "credit" what its customers owe. */
const SIDE = /(?<!\p{Letter})([dc]r)(?!\p{Letter})\.?/iu;
/** "Rs", and the dash of "1500/-". */
const CURRENCY = /(?<!\p{Letter})(rs|pkr|rupees|only|روپے)(?!\p{Letter})\.?|₨|\/[-=]/giu;
/** A figure with the minus that some programs write behind it, and with the brackets that stand for one. */
const FIGURE = /^(\()?\s*([-−–]?)\s*\+?\s*(\p{Number}[\p{Number}\s.,٬٫]*)([-−–]?)\s*\)?$/u;

/** What to write instead of an unclear balance. The first that fits counts. */
const WAYS_OUT: readonly (readonly [RegExp, string])[] = [
  [/ \+ /, 'Write only what is still owed, in one of the two columns'],
  [
    UNCLEAR_ALONE,
    'Write Dr for what the party owes the shop, or Cr for what the shop owes the party, here or in the heading',
  ],
  // A plain -1500 would be unclear again below a heading that names a side.
  [/^/, 'Write 1500 Dr if the party owes the shop, and 1500 Cr if the shop owes the party'],
];
const HOW_BESIDE_SIDE = 'Beside a column for Dr and Cr, write the figure alone';
const HOW_SIDED = 'Write Dr there if the party owes the shop, and Cr if the shop owes the party';

/**
 * The balance in a cell as `numberIn` reads it, below zero for what the shop owes: "1500 Cr", "(1,500)" and "-1500" are
 * one balance. Its side may also stand in a column of its own.
 */
export function plainBalance(text: string, sideText = ''): { text: string } | { error: string } {
  if (!isFilled(text))
    // The column for Dr and Cr was chosen wrongly, and holds what would be lost.
    return /\p{Number}/u.test(sideText)
      ? { error: `'${sideText.trim()}' beside an empty balance is neither Dr nor Cr` }
      : { text: '' };
  const shown = `balance '${text.trim()}'`;
  if (!/\p{Number}/u.test(text))
    return Number.isNaN(numberIn(text, NaN)) ? { error: `${shown} is not a number` } : { text };
  const beside = SIDE.exec(text)?.[1];
  const ofColumn = isFilled(sideText) ? sideIn(sideText) : undefined;
  // Who owes nothing is often called "settled" or "clear".
  if (isFilled(sideText) && !ofColumn && /[1-9۱-۹١-٩]/.test(text))
    return { error: `'${sideText.trim()}' beside ${shown} is neither Dr nor Cr. ${HOW_SIDED}` };

  const figure = FIGURE.exec(
    text
      .replace(SIDE, '')
      .replace(/\(\s*\)/, '')
      .replace(CURRENCY, '')
      .trim(),
  );
  const [, bracket, before, amount = '', behind] = figure ?? [];
  const isMinus = !!(bracket || before || behind);
  const sides = new Set([beside && sideIn(beside), ofColumn].filter(Boolean));
  // A credit below zero may be a debit, or a credit that was marked twice.
  if (!figure || sides.size > 1 || (isMinus && sides.size > 0 && numberIn(amount) !== 0))
    return {
      error: ofColumn
        ? `${shown} with '${sideText.trim()}' is not clear. ${HOW_BESIDE_SIDE}`
        : `${shown} is not clear. ${WAYS_OUT.find(([unclear]) => unclear.test(text))?.[1]}`,
    };
  // An export holds rounded figures, which are known by their own text.
  if (sides.size === 0 && !behind && !Number.isNaN(numberIn(text, NaN))) return { text };
  return { text: isMinus || sides.has('Cr') ? `-${amount}` : amount };
}
