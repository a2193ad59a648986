/**
 * Puts a column's units beneath each other in every language, as figures are read from left to right in all of them. It
 * is for an element's own `style`, because what `makeStyles` makes is mirrored.
 */
export const FIGURE_COLUMN = { textAlign: 'right' } as const;

/** The figure that takes the most room: a digit is about as wide as two of the signs between digits. */
export const widestFigure = (figures: readonly string[]): string =>
  figures.reduce((widest, figure) => (signsIn(figure) > signsIn(widest) ? figure : widest), '');

const signsIn = (figure: string): number => figure.length + figure.replace(/\D/g, '').length;

/** The props of a box whose amount follows a sign, as "Rs 120" does in every language. */
export const afterSign = (sign: string | undefined) =>
  sign ? { contentBefore: sign, root: { dir: 'ltr' } as const } : {};
