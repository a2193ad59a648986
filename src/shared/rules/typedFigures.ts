/** A figure whose commas stand between thousands, or between lakhs and crores: 1,250 or 1,00,000. */
const GROUPED = /^(-?[1-9]\d*(,\d{2,3})*,\d{3})(\.\d*)?$/;

/**
 * The text of a box for figures, of which only digits, points and commas are taken. Commas between thousands don't
 * matter; any other stays, as it may stand for a point or be a slip of the finger, and `figureProblem` refuses it.
 */
export function typedFigure(text: string, isSigned = false): string {
  const sign = isSigned && text.trimStart().startsWith('-') ? '-' : '';
  const [whole = '', ...decimals] = text.replace(/[^\d.,]/g, '').split('.');
  const figure = sign + (decimals.length > 0 ? `${whole}.${decimals.join('')}` : whole);
  return GROUPED.test(figure) ? figure.replaceAll(',', '') : figure;
}

/** The figure that a box holds; null for an empty one, or one that holds no figure. */
export function numberIn(text: string): number | null {
  const number = text.trim() ? Number(text) : NaN;
  return Number.isFinite(number) ? number : null;
}

/** Why what stands in a box can't be taken for a figure, if it can't. */
export const figureProblem = (text: string): string | undefined =>
  text.includes(',') ? `"${text}" can mean two figures. Write a point before decimals, as in 12.5.` : undefined;

/** Why it can't be taken for a discount. */
export const discountProblem = (text: string): string | undefined =>
  figureProblem(text) ?? (Number(text) > 100 ? 'A discount is in percent, so it is at most 100.' : undefined);
