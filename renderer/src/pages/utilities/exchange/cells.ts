// What people write into the cells of a list. A cell that could mean something else than it seems to says nothing.
import { inLatinDigits } from '#basics/inLatinDigits';
import { asScanned } from '#shared/rules/itemCodes';
import { figureProblem, typedFigure } from '#shared/rules/typedFigures';
import { formatDMY, readTypedDate } from '#shared/rules/dates';
import { Refusal } from './domain';

/** Whether a cell holds a value. An export writes a dash where there is none, and many a list "N/A". */
export const isFilled = (text = ''): boolean =>
  /[\p{Letter}\p{Number}]/u.test(text) && !/^\s*(n\/?a|none|null)\s*$/i.test(text);

const NUMBER =
  /^(?<before>[-−–(+]?)\s*(?<number>\d{1,3}(?:\s\d{3})+(?:\.\d+)?|\d[\d,]*(?:\.\d+)?(?:e[-+]?\d+)?|\.\d+)\s*(?<behind>[-−–)]?)$/i;
/** "Rs", and the dash of "1500/-". */
const CURRENCY = /(?<!\p{Letter})(rs|pkr|rupees|only|روپے)(?!\p{Letter})\.?|₨|\/[-=]/giu;

/**
 * The figure in a cell, with its currency; below zero in brackets or with a minus. Any other text beside it could change
 * what it means, so "1.5k", "2 dozen" and "5-3" are none.
 */
export function figureIn(text = ''): number | undefined {
  if (/^\s*nil\s*$/i.test(text)) return 0;
  const {
    before = '',
    number,
    behind = '',
  } = NUMBER.exec(inLatinDigits(text).replace(CURRENCY, ' ').trim())?.groups ?? {};
  // "95,50" may stand for 95.50.
  if (!number || (before === '(') !== (behind === ')') || (number.includes(',') && figureProblem(typedFigure(number))))
    return undefined;
  const amount = Number(number.replace(/[,\s]/g, ''));
  return behind || /[^+]/.test(before) ? -amount : amount;
}

/** The figure in a cell of a column of figures. Throws a `Refusal` for any other text. */
export function numberIn(label: string, text = ''): number {
  const figure = figureIn(text);
  if (figure === undefined)
    throw new Refusal(
      `${label.toLowerCase()} '${text}' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k`,
    );
  return figure;
}

/** What a spreadsheet program shows for a formula without a result. */
export const FAILED_FORMULA =
  /^(#(DIV\/0!|N\/A|NAME\?|NULL!|NUM!|REF!|VALUE!|SPILL!|CALC!|FIELD!|BLOCKED!|CONNECT!|BUSY!|UNKNOWN!|GETTING_DATA)|Err:\d{3})$/;

/** The code in a cell. Lists write a dash, a 0 or "N/A" where there is none, and a shortened one would be another's. */
export function codeIn(text: string): string {
  const code = asScanned(withoutNumberFormat(text.trim().replace(/^'/, '')));
  return isFilled(code) && !/^(0+|nil)$/i.test(code) && !isShortened(code) ? code : '';
}

/** The codes in a cell, which may list several barcodes of one product: "8961000000017, 8961000000024". */
export const codesIn = (text: string): string[] =>
  (LISTED_BARCODES.test(text.trim()) ? text.split(/[,;/|\s]+/) : [text]).map(codeIn).filter(Boolean);

const LISTED_BARCODES = /^\d{8,}(\s*[,;/|\s]\s*\d{8,})+$/;

/**
 * A CSV file holds a long code as its column showed it: "8,961,000,000,017" or "8961000000017.00". A short code may have
 * its comma or point on purpose.
 */
function withoutNumberFormat(code: string): string {
  const digits = code.replace(/\.0+$/, '').replaceAll(',', '');
  return /^\d{1,3}(,\d{2,3})*,\d{3}(\.0+)?$|^\d+\.0+$/.test(code) && digits.length >= 8 ? digits : code;
}

/** How a list holds a long code that its program took for a number: "8.96E+12", or 8960000000000 once it was opened again. */
const isShortened = (code: string): boolean => /^\d([.,]\d+)?E\+\d+$|^(?=\d{10})[1-9]\d*0{5}$/i.test(code.trim());

/** What to tell of a record with such a number. */
export function whatIsLost(cells: readonly (string | undefined)[]): string | undefined {
  const left = cells.find((text = '') => isShortened(text));
  return left && `a spreadsheet program left only ${left} of a number. Type it in later`;
}

/** How a cell with a day is read. */
export const DAY_OF_CELL = /^\d{4}-\d\d-\d\dT/;

/** A day as a workbook has it, also without a format: 45721 is 05/03/2025. Five digits reach from 1927 to 2173. */
export const isStoredDay = (text: string): boolean => DAY_OF_CELL.test(text) || /^\s*\d{5}(\.\d+)?\s*$/.test(text);

/** A cell's date as the books take it, with the day first; nothing when it names no day of the calendar. */
export function dateIn(text: string): string | undefined {
  const typed = inLatinDigits(text).trim();
  if (isStoredDay(typed) && Number(typed)) return formatDMY(new Date(1899, 11, 30 + Math.floor(Number(typed))));
  return readTypedDate(typed.replace(BESIDE_DATE, ''));
}

/** Many lists have the time behind the date, or the name of the day before it: "Mon, 05/03/2026 14:30". */
const BESIDE_DATE = /[T, ]+\d{1,2}:\d{2}.*$|^(mon|tue|wed|thu|fri|sat|sun)[a-z]*[,. ]+/gi;
