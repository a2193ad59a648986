/** Cleans the text of a number box: only the digits and the first point stay. No amount has a sign. */
export function sanitizePositiveNumberInput(text: string): string {
  const [whole = '', ...decimals] = text.replace(/[^\d.]/g, '').split('.');
  return decimals.length > 0 ? `${whole}.${decimals.join('')}` : whole;
}

/** Cleans the text of a percent box in the same way. More than 100 becomes 100. */
export function sanitizePercentInput(text: string): string {
  const number = sanitizePositiveNumberInput(text);
  return Number(number) > 100 ? '100' : number;
}

/** The decimal number that a text begins with; `NaN` without one. */
export const leadingNumber = (text: string): number => Number(/^\s*([+-]?(\d+\.?\d*|\.\d+))/.exec(text)?.[1]);
