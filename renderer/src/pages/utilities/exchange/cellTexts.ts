import { formatNum, formatRs } from '#data/books';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { formatDMY, readTypedDate } from '#shared/rules/dates';
import type { ImportColumn, RowValues } from './domain';

/** The number that a cell begins with, with or without its currency: "Rs 1,200", "-Rs 50", "PKR 80", "12 kg", "Nil". */
export const numberIn = (text: string, fallback = 0): number =>
  num(
    inLatinDigits(text)
      .replace(/^\s*(nil|zero)\.?\s*$/i, '0')
      .replace(/[,٬\s]/g, '')
      .replace('٫', '.')
      .replace(/^([+-]?)(Rs|PKR|₨)\.?/i, '$1'),
    fallback,
  );

/** A figure as a cell says it, with the unit that it is for or counted in, where the cell names one. */
export interface UnitFigure {
  amount: string;
  unit: string;
}

const CURRENCY = String.raw`(?:(?:rs|pkr|rupees|only|روپے)(?!\p{Letter})\.?|₨)`;
/** "Rs 1,200", "-50", "12.5", "1 200", "1.5e-7". */
const NUMBER = String.raw`(?:${CURRENCY}?\s*[-+−]?|[-+−]\s*${CURRENCY})\s*(?:\d{1,3}(?:\s\d{3})+|\d[\d,٬]*)?(?:[.٫]\d*)?(?:e[-+]?\d+)?`;
/** "Rs 660/Box", "10 Box (12 Pcs)", "1,440/- per Ctn". */
const WITH_UNIT = new RegExp(
  String.raw`^(?<amount>${NUMBER}(?:\s*\/[-=])?(?:\s*${CURRENCY})?)\s*(?:\/|per\s)?\s*(?<unit>\p{Letter}[^\d()]*(?:\(.*\))?)?$`,
  'iu',
);

/** The only figure of a cell; nothing for "5-3", "1/2" and "2 ctn 3 pcs", which nobody but the shop can work out. */
export function unitFigureIn(text: string): UnitFigure | undefined {
  const typed = text.trim();
  if (!/\p{Number}/u.test(typed)) return { amount: typed, unit: '' };
  const { amount, unit = '' } = WITH_UNIT.exec(inLatinDigits(typed))?.groups ?? {};
  return amount === undefined ? undefined : { amount: amount.trim(), unit: unit.trim() };
}

export const notClear = (name: string, text: string): string =>
  `${name} '${text.trim()}' is not clear. Write it as one number in one unit, such as 120 or 10 Box`;

/** Urdu and Arabic digits, such as those of "۴۵۰". Their codes end in the digit's own value. */
const inLatinDigits = (text: string): string => text.replace(/[۰-۹٠-٩]/g, (digit) => String(digit.charCodeAt(0) & 0xf));

/** Whether a cell holds a value. An export writes a dash where there is none, and many a list "N/A". */
export const isFilled = (text: string): boolean =>
  /[\p{Letter}\p{Number}]/u.test(text) && !/^\s*(n\/?a|none|null)\s*$/i.test(text);

/** "Rs 1,200", "(1,500)", "12 kg", "1500/-". */
const FIGURE =
  /^[^\p{Letter}\p{Number}]*((rs|pkr)[\s.(-]*)?\p{Number}[\p{Number}\s.,٬٫]*(\p{Letter}+\.?|\/?[-=])?\)?$/iu;

/** Whether a cell is a number with at most a word behind it, or a sum of such. A date or an address is none. */
export const isFigure = (text: string): boolean => text.split(' + ').every((part) => FIGURE.test(part.trim()));

/** What a spreadsheet program shows for a formula without a result. */
const FAILED_FORMULA =
  /^(#(DIV\/0!|N\/A|NAME\?|NULL!|NUM!|REF!|VALUE!|SPILL!|CALC!|FIELD!|BLOCKED!|CONNECT!|BUSY!|UNKNOWN!|GETTING_DATA)|Err:\d{3})$/;

/** The code in a cell. Lists write a dash, a 0 or "N/A" where there is none. */
export function codeIn(text: string): string {
  const code = withoutNumberFormat(text.trim());
  return isFilled(code) && !/^(0+|nil)$/i.test(code) ? code : '';
}

/** The codes in a cell, which may list several barcodes of one product: "8961000000017, 8961000000024". */
export const codesIn = (text: string): string[] =>
  (LISTED_BARCODES.test(text.trim()) ? text.split(/[,;/|\s]+/) : [text]).map(codeIn).filter(Boolean);

const LISTED_BARCODES = /^\d{8,14}(\s*[,;/|\s]\s*\d{8,14})+$/;

/**
 * A CSV file holds a long code as its column showed it: "8,961,000,000,017" or "8961000000017.00". A short code may have
 * its comma or point on purpose.
 */
export function withoutNumberFormat(code: string): string {
  const digits = code.replace(/\.0+$/, '').replaceAll(',', '');
  return /^\d{1,3}(,\d{2,3})*,\d{3}(\.0+)?$|^\d+\.0+$/.test(code) && digits.length >= 8 ? digits : code;
}

const setOf = (words: string): ReadonlySet<string> => new Set(words.split(' '));
const TOTAL = setOf('total totals subtotal کل ٹوٹل میزان مجموعہ');
const OF_TOTAL = setOf(
  'grand g sub net qty quantity stock items products pcs rs pkr amount value cost sale sales purchase purchases balance ' +
    'receivable payable گرینڈ تعداد مقدار رقم روپے قیمت',
);

/**
 * Whether a row sums up the ones above it, as the last line of many lists does: "Grand Total Rs." But "Total Shampoo" is
 * a product.
 */
export function isTotalLine(name: string): boolean {
  const words = name.toLowerCase().match(/[\p{Letter}\p{Mark}\p{Number}]+/gu) ?? [];
  return words.some((word) => TOTAL.has(word)) && words.every((word) => TOTAL.has(word) || OF_TOTAL.has(word));
}

export const TOTAL_LINE = 'it is a total of other rows';

/** Why a row can't be imported that has a failed formula in a column that feeds a field; nothing when it has none. */
export function whyNoValue(values: RowValues, columns: readonly ImportColumn[]): string | undefined {
  const failed = columns.find(({ key }) => FAILED_FORMULA.test(values[key]?.trim() ?? ''));
  return (
    failed &&
    `the formula for ${failed.label} failed with ${values[failed.key]?.trim()}. Mend it in the file, then import this row again`
  );
}

/** How a CSV file holds a long code that its program took for a number: "8.96E+12". */
const SHORTENED = /^\d([.,]\d+)?E\+\d+$/i;

/** Why a row with these codes or phone numbers can't be imported; nothing when they are whole. */
export function whyShortened(codes: readonly string[]): string | undefined {
  const shortened = codes.find((code) => SHORTENED.test(code.trim()));
  return (
    shortened &&
    `the spreadsheet program shortened a number to ${shortened}. Format its column as text, type the number again, and save the file anew`
  );
}

/** Why a row can't be imported that has words or several numbers where one belongs; nothing when it can. */
export function whyNoNumber(values: RowValues, columns: readonly ImportColumn[]): string | undefined {
  for (const { key, label, figure } of columns) {
    const text = values[key] ?? '';
    if (!figure || !isFilled(text)) continue;
    const read = unitFigureIn(text);
    if (!read) return notClear(label.toLowerCase(), text);
    // Read as 0, the words of one wrongly chosen column would overwrite every price or all stock.
    if (Number.isNaN(numberIn(read.amount, NaN))) return `${label.toLowerCase()} '${text.trim()}' is not a number`;
  }
  return undefined;
}

/** A price or balance from a row, for `size` of what the stored one is for. An empty cell leaves the stored one. */
export const moneyIn = (text: string, stored: number | undefined, size = 1): number =>
  figureIn(text, stored, (figure) => formatRs(figure * size), 1 / size);

/** A count from a row, in units that hold `size` of the stored ones. An empty cell leaves the stored one. */
export const countIn = (text: string, stored: number | undefined, size = 1): number =>
  figureIn(text, stored, (figure) => formatNum(figure / size), size);

/** An export holds rounded figures. If a cell still shows the stored figure rounded, the stored one is kept exactly. */
function figureIn(text: string, stored: number | undefined, shown: (figure: number) => string, factor: number): number {
  const isUnchanged = !isFilled(text) || (stored !== undefined && text.trim() === shown(stored));
  if (isUnchanged) return stored ?? 0;
  const figure = numberIn(text);
  return factor === 1 ? figure : withoutDust(figure * factor);
}

/** Workbooks store a day as a number: 45721 is 05/03/2025. Five digits reach from 1927 to 2173. */
export const isDayNumber = (text: string): boolean => /^\s*\d{5}(\.\d+)?\s*$/.test(text);

/** A cell's date as the books take it; nothing when it names no day of the calendar. */
export function dateIn(text: string): string | undefined {
  const typed = text.trim();
  if (isDayNumber(typed)) return formatDMY(new Date(1899, 11, 30 + Math.floor(Number(typed))));
  return readTypedDate(typed.replace(TIME_OF_DAY, ''));
}

/** Many lists of sales have it behind the date: "05/03/2026 14:30". */
const TIME_OF_DAY = /[T, ]+\d{1,2}:\d{2}.*$/;
