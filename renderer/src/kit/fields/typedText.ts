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

/** "5/3/2024" for a date box: "2024-03-05". Empty for a text of another form. */
export function dmyToIso(text: string): string {
  const [, day, month, year] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(text) ?? [];
  return day && month && year ? `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}` : '';
}

/** The value of a date box as "DD/MM/YYYY". Empty for a text of another form. */
export function isoToDmy(text: string): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ?? [];
  return day && month && year ? `${day}/${month}/${year}` : '';
}
