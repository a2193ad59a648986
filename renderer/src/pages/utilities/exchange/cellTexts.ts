import { formatNum, formatRs } from '#data/books';
import { num } from '#shared/records/values';
import { formatDMY, isRealDate } from '#shared/rules/dates';
import type { ImportColumn, RowValues } from './domain';

/** The number that a cell begins with, with or without its currency: "Rs 1,200", "-Rs 50", "PKR 80", "12 kg". */
export const numberIn = (text: string, fallback = 0): number =>
  num(
    inLatinDigits(text)
      .replace(/[,٬\s]/g, '')
      .replace('٫', '.')
      .replace(/^([+-]?)(Rs|PKR|₨)\.?/i, '$1'),
    fallback,
  );

/** Urdu and Arabic digits, such as those of "۴۵۰". Their codes end in the digit's own value. */
const inLatinDigits = (text: string): string => text.replace(/[۰-۹٠-٩]/g, (digit) => String(digit.charCodeAt(0) & 0xf));

/** Whether a cell holds a value. An export writes a dash where there is none. */
const isFilled = (text: string): boolean => /[\p{Letter}\p{Number}]/u.test(text);

/** What a spreadsheet program shows for a formula without a result. */
const FAILED_FORMULA =
  /^(#(DIV\/0!|N\/A|NAME\?|NULL!|NUM!|REF!|VALUE!|SPILL!|CALC!|FIELD!|BLOCKED!|CONNECT!|BUSY!|UNKNOWN!|GETTING_DATA)|Err:\d{3})$/;

/** The code in a cell. Lists write a dash, a 0 or "N/A" where there is none. */
export function codeIn(text: string): string {
  const code = text.trim();
  return isFilled(code) && !/^(0+|n\/?a|nil|none|null)$/i.test(code) ? code : '';
}

/** Whether a row sums up the ones above it, as the last line of many lists does. */
export const isTotalLine = (name: string): boolean =>
  /^((grand|sub)[ -]?)?totals?:?$|^(کل|ٹوٹل|میزان)$/i.test(name.trim());

export const TOTAL_LINE = 'it is a total of other rows';

/** Why a row can't be imported that has a failed formula in a column that feeds a field; nothing when it has none. */
export function whyNoValue(values: RowValues, columns: readonly ImportColumn[]): string | undefined {
  const failed = columns.find(({ key }) => FAILED_FORMULA.test(values[key]?.trim() ?? ''));
  return (
    failed &&
    `the formula for ${failed.label} failed with ${values[failed.key]?.trim()}. Mend it in the file, then import this row again`
  );
}

/** Why a row can't be imported that has words where a number belongs; nothing when it can. */
export function whyNoNumber(values: RowValues, columns: readonly ImportColumn[]): string | undefined {
  for (const { key, label, isFigure } of columns) {
    const text = values[key] ?? '';
    // Read as 0, the words of one wrongly chosen column would overwrite every price or all stock.
    if (isFigure && isFilled(text) && Number.isNaN(numberIn(text, NaN)))
      return `${label.toLowerCase()} '${text.trim()}' is not a number`;
  }
  return undefined;
}

/** A price or balance from a row. An empty cell leaves the stored one. */
export const moneyIn = (text: string, stored: number | undefined): number => figureIn(text, stored, formatRs);

/** A count from a row. An empty cell leaves the stored one. */
export const countIn = (text: string, stored: number | undefined): number => figureIn(text, stored, formatNum);

/** An export holds rounded figures. If a cell still shows the stored figure rounded, the stored one is kept exactly. */
function figureIn(text: string, stored: number | undefined, shown: (figure: number) => string): number {
  const isUnchanged = !isFilled(text) || (stored !== undefined && text.trim() === shown(stored));
  return isUnchanged ? (stored ?? 0) : numberIn(text);
}

/** Workbooks store a day as a number: 45721 is 05/03/2025. Five digits reach from 1927 to 2173. */
const DAY_NUMBER = /^\d{5}(\.\d+)?$/;

/** A cell's date as the books take it; nothing when it names no day of the calendar. */
export function dateIn(text: string): string | undefined {
  const typed = text.trim();
  if (DAY_NUMBER.test(typed)) return formatDMY(new Date(1899, 11, 30 + Math.floor(Number(typed))));
  return isRealDate(typed) ? typed : undefined;
}
