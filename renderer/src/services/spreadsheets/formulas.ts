// A spreadsheet program runs a CSV field that looks like a formula, and names in a list are typed by anybody. An
// apostrophe in front makes the field a text.

/** Apostrophes that the text itself begins with count too, or reading would take one of them away. */
const LIKE_FORMULA = /^'*[=@+-]/;
/** "-12.5", "+92 300 1234567", "-Rs 1,200.00", "+5%" */
const FIGURE = /^[+-] ?(Rs\.? ?)?\(?\.?\d[\d ,.()-]*%?$/;

const needsGuard = (text: string): boolean => LIKE_FORMULA.test(text) && !FIGURE.test(text);

/**
 * In many countries a semicolon separates the fields. There a text such as "Tea;=1+1" comes apart, whatever quotes are
 * around it, and so it does at a tab or a new line.
 */
const eachField = (text: string, change: (field: string) => string): string =>
  text
    .split(/([;\t\r\n])/)
    .map(change)
    .join('');

export const guardFormula = (text: string): string =>
  eachField(text, (field) => (needsGuard(field) ? `'${field}` : field));

/** Gives back what `guardFormula` was given. */
export const unguardFormula = (text: string): string =>
  eachField(text, (field) => (field.startsWith("'") && needsGuard(field.slice(1)) ? field.slice(1) : field));
