// Many a list of parties has its balances in two columns, Debit and Credit, or names their side only in the heading:
// "Balance (Cr)".
import { isFilled, numberIn } from './cellTexts';
import type { FileTable } from './domain';
import { UNCLEAR_ALONE, areSides, sideInHeading, type Side } from './sides';

/** With any other word, a heading means something else, as "Credit Limit" does. */
const OF_BALANCE = /^(opening|closing|current|balance|bal|amount|amt|total|net|rs|pkr)$/;

/** A heading that speaks of a balance, or of the day that it is from. */
const OF_DAY = /\b(opening|closing|bal|balance(?! type)|baqaya)\b|بیلنس|بقایا/i;
const MOVEMENT = /^(debit|credit|dr|cr|بنام|جمع)$/i;

interface SidedColumn {
  header: string;
  /** The words for the side, as in the heading. */
  words: string;
  side: Side;
  /** Of which day the balance is: "Opening", "Closing" or nothing. */
  day: string;
}

/** The table with the side beside each balance whose heading names one, and with two columns for both sides as one. */
export function withSides(file: FileTable): FileTable {
  const { headers, rows } = withWholeHeadings(file);
  const balances = headers.filter((header) => OF_DAY.test(header));
  // Beside a balance, "Debit" and "Credit" are what was bought and paid meanwhile.
  const isMovement = ({ header, words }: SidedColumn): boolean =>
    MOVEMENT.test(words) && balances.length > 0 && !balances.includes(header);
  const sided = headers.flatMap((header) => sidedColumn(header) ?? []).filter((column) => !isMovement(column));
  let table: FileTable = { headers, rows };
  for (const column of sided) {
    const ofDay = sided.filter(({ day }) => day === column.day);
    const debit = ofDay.find(({ side }) => side === 'Dr');
    const credit = ofDay.find(({ side }) => side === 'Cr');
    if (!debit || !credit || ofDay.length > 2) table = withSide(table, column);
    else if (column === debit) table = joined(table, debit, credit);
  }
  return table;
}

/**
 * "Closing Balance (Debit)" and "Closing Balance (Credit)" for a heading over two columns, which have their sides in the
 * line below. Accounting programs write their lists so.
 */
function withWholeHeadings(file: FileTable): FileTable {
  const [below = {}, ...rows] = file.rows;
  const sides = file.headers.map((header) => String(below[header] ?? '').trim());
  const named = sides.filter(Boolean);
  if (named.length < 2 || !areSides(named)) return file;
  let above = '';
  const headers = file.headers.map((header, place) => {
    if (!WITHOUT_HEADING.test(header)) above = header;
    return sides[place] ? `${above} (${sides[place]})` : header;
  });
  const rowOf = (row: FileTable['rows'][number]) =>
    Object.fromEntries(headers.map((header, place) => [header, row[file.headers[place] ?? ''] ?? null]));
  return { headers, rows: rows.map(rowOf) };
}

/** A column without a heading is named by its letter when a file is read. */
const WITHOUT_HEADING = /^Column [A-Z]+$/;

function sidedColumn(header: string): SidedColumn | undefined {
  const named = sideInHeading(header);
  if (!named) return undefined;
  const others = header.replace(named.words, ' ').match(/\p{Letter}+/gu) ?? [];
  if (!others.every((one) => OF_BALANCE.test(one.toLowerCase()))) return undefined;
  return { header, ...named, day: others.find((one) => /^(opening|closing)$/i.test(one)) ?? '' };
}

function withSide({ headers, rows }: FileTable, { header, words, side }: SidedColumn): FileTable {
  const beside = UNCLEAR_ALONE.test(words) ? words : side;
  return { headers, rows: rows.map((row) => ({ ...row, [header]: sidedCell(row[header], beside) })) };
}

function joined({ headers, rows }: FileTable, debit: SidedColumn, credit: SidedColumn): FileTable {
  const name = `${debit.day} Balance (${debit.words} / ${credit.words})`.trim();
  const cellOf = (row: FileTable['rows'][number]): string => {
    const cells = [debit, credit].map(({ header, side }) => sidedCell(row[header], side)).filter(isFilled);
    const balances = cells.filter((cell) => numberIn(cell, NaN) !== 0);
    // A party with both is refused later, as the two may be what was bought and paid.
    return balances.length > 0 ? balances.join(' + ') : (cells[0] ?? '');
  };
  return {
    headers: headers.flatMap((header) => (header === debit.header ? [name] : header === credit.header ? [] : [header])),
    rows: rows.map((row) => ({ ...row, [name]: cellOf(row) })),
  };
}

/** "2500 Cr" for 2500. A cell with words of its own keeps them. */
function sidedCell(cell: unknown, side: string): string {
  const text = String(cell ?? '').trim();
  return /\p{Number}/u.test(text) && !/[dc]r\b/i.test(text) ? `${text} ${side}` : text;
}
