import { inLatinDigits } from '#basics/inLatinDigits';

/** A figure whose commas stand between thousands, or between lakhs and crores: 1,250 or 1,00,000. */
const GROUPED = /^(-?[1-9]\d*(,\d{2,3})*,\d{3})(\.\d*)?$/;

/** What may stand after a figure in a box for it: 5% in one for percent, and 3*, as on a calculator, in one for pieces. */
const SIGNS: Partial<Record<string, RegExp>> = { '%': /(?<=\d)\s*%\s*$/, '×': /(?<=\d)\s*[*x×]\s*$/i };

/**
 * What a box for figures keeps of what was typed: all but commas between thousands and the sign of what it counts.
 * `figureProblem` refuses what is no figure, as nobody knows which one was meant.
 */
export function typedFigure(typed: string, sign = ''): string {
  const text = inLatinDigits(typed).replace(SIGNS[sign] ?? '', '');
  return GROUPED.test(text.trim()) ? text.replaceAll(',', '') : text;
}

/** The figure that a box holds; null for an empty one, or one that holds no figure. */
export function numberIn(text: string): number | null {
  const number = text.trim() ? Number(text) : NaN;
  return Number.isFinite(number) ? number : null;
}

const FIGURE = /^(\d+(\.\d*)?|\.\d+)?$/;
const SIGNED_FIGURE = /^-?(\d+(\.\d*)?|\.\d+)?$/;

/** Why what stands in a box can't be taken for a figure, if it can't. */
export function figureProblem(text: string, isSigned = false): string | undefined {
  if ((isSigned ? SIGNED_FIGURE : FIGURE).test(text.trim())) return undefined;
  return text.includes(',')
    ? `"${text}" can mean two figures. Write a point before decimals, as in 12.5.`
    : `"${text}" can't be used here. Write a figure such as 12 or 0.5.`;
}

/** Why it can't be taken for money that changes hands. Only a price may be finer: many pieces make whole paisas again. */
export const moneyProblem = (text: string): string | undefined =>
  figureProblem(text) ??
  (/\.\d\d\d*[1-9]/.test(text)
    ? `"${text}" has parts of a paisa, which nobody can pay. Write two decimals, as in 12.50.`
    : undefined);

/** Why it can't be taken for a discount. */
export const discountProblem = (text: string): string | undefined =>
  figureProblem(text) ?? (Number(text) > 100 ? 'A discount is in percent, so it is at most 100.' : undefined);
