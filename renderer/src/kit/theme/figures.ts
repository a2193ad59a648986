/**
 * Puts a column's units beneath each other in every language, as figures are read from left to right in all of them. It
 * is for an element's own `style`, because what `makeStyles` makes is mirrored.
 */
export const FIGURE_COLUMN = { textAlign: 'right' } as const;

/** The props of a box whose amount follows a sign, as "Rs 120" does in every language. */
export const afterSign = (sign: string | undefined) =>
  sign ? { contentBefore: sign, root: { dir: 'ltr' } as const } : {};
