import { comparable } from '#basics/comparable';
import {
  ADJUSTMENTS,
  ITEMS,
  formatNum,
  getItemById,
  getUnitShort,
  itemFinder,
  listedName,
  priceRs,
  type ItemFigures,
} from '#data/books';
import { LARGEST_NUMBER, priceOfOne, roundToPaisas, toNumber, tooLarge, withoutDust } from '#shared/rules/amounts';
import { shownStock } from '#shared/rules/stock';
import { figureProblem } from '#shared/rules/typedFigures';

/** An item as the grid edits it: its figures are texts, as they are typed. */
export interface BulkRow {
  id: number;
  name: string;
  isService: boolean;
  salePrice: string;
  purchasePrice: string;
  /** Empty for a service. */
  stock: string;
  /** What the stock counts. */
  unit: string;
  /** The figures that aren't stored yet. */
  unsaved?: readonly BulkField[];
}

export type BulkField = 'salePrice' | 'purchasePrice' | 'stock';

export const buildRows = (): readonly BulkRow[] =>
  ITEMS.map((item) => ({
    id: item.id,
    name: listedName(item),
    isService: item.kind === 'service',
    salePrice: String(item.salePrice),
    purchasePrice: String(item.purchasePrice),
    stock: String(item.stock ?? ''),
    unit: getUnitShort(item.unitId),
  }));

/** What the box of a figure shows. A stored one may have more decimals than anybody would type. */
export function textIn(row: BulkRow, field: BulkField): string {
  const text = row[field];
  if (text === '' || row.unsaved?.includes(field)) return text;
  return String(field === 'stock' ? shownStock(Number(text)) : priceOfOne(Number(text)));
}

/** What was typed over a figure, when, and what stood there before. */
interface TypedFigure {
  text: string;
  at: number;
  was: string;
  /** Of a stock, its last correction before that. */
  corrected?: number;
}
type BulkEdit = Partial<Record<BulkField, TypedFigure>>;

/** Bills and sales correct nothing. */
const lastCorrection = (id: number): number | undefined => ADJUSTMENTS.find(({ itemId }) => itemId === id)?.id;

/** A count holds for the moment in which it is typed, also the second time. What is sold from then on goes off it. */
const stockNow = (id: number) => ({ was: String(getItemById(id)?.stock ?? ''), corrected: lastCorrection(id) });

/** By the id of the item. */
export type BulkEdits = ReadonlyMap<number, BulkEdit>;

export const NO_EDITS: BulkEdits = new Map();

/** Adds texts that were typed into one column. `shown` are the rows as they stood. */
export function withTyped(
  edits: BulkEdits,
  shown: readonly BulkRow[],
  field: BulkField,
  textFor: (row: BulkRow) => string,
): BulkEdits {
  const next = new Map(edits);
  for (const row of shown) {
    const edit = edits.get(row.id);
    const before = field === 'stock' ? stockNow(row.id) : { was: edit?.[field]?.was ?? row[field] };
    next.set(row.id, { ...edit, [field]: { text: textFor(row), at: Date.now(), ...before } });
  }
  return next;
}

/** The items as they are now, with what was typed over them. */
export const editedRows = (rows: readonly BulkRow[], edits: BulkEdits): readonly BulkRow[] =>
  rows.map((row) => {
    const edit = edits.get(row.id);
    if (!edit) return row;
    const typed = Object.fromEntries(Object.entries(edit).map(([field, { text }]) => [field, text]));
    return { ...row, ...typed, unsaved: FIELDS.filter((field) => edit[field] && edit[field].text !== row[field]) };
  });

export function findRows(rows: readonly BulkRow[], search: string): readonly BulkRow[] {
  const isFound = itemFinder(search);
  return search.trim() ? rows.filter(({ name }) => isFound(comparable(name))) : rows;
}

/**
 * The sale price after a change by some percent, and never below 0. It is a whole number of rupees, unless that would be
 * off by a percent or more: a tablet for 40 paisas keeps its paisas. A box without a number in it, such as one with a lone
 * point, stays as it is.
 */
export function adjustedPrice(salePrice: string, percent: number): string {
  const changed = Math.max(0, withoutDust(Number(salePrice) * (1 + percent / 100)));
  if (salePrice === '' || !Number.isFinite(changed)) return salePrice;
  const whole = Math.round(changed);
  return String(Math.abs(whole - changed) < changed / 100 ? whole : roundToPaisas(changed));
}

/** A figure that can't be stored, with the reason. */
export interface Fault {
  id: number;
  name: string;
  reason: string;
}

const FIGURES: Record<BulkField, string> = {
  salePrice: 'sale price',
  purchasePrice: 'purchase price',
  stock: 'stock',
};
const FIELDS = Object.keys(FIGURES) as BulkField[];

/** Why a text can't be stored as this figure, if it can't. */
export const reasonAgainst = (field: BulkField, text: string): string | undefined =>
  figureProblem(text, field === 'stock') ??
  (Math.abs(toNumber(text)) > LARGEST_NUMBER ? tooLarge(FIGURES[field]) : undefined);

export const faultsIn = (rows: readonly BulkRow[], edits: BulkEdits): Fault[] =>
  rows
    .filter(({ id }) => edits.has(id))
    .flatMap((row) =>
      FIELDS.flatMap((field) => {
        const reason = reasonAgainst(field, row[field]);
        return reason === undefined ? [] : { id: row.id, name: row.name, reason };
      }),
    );

const PRICES = ['salePrice', 'purchasePrice'] as const;

/**
 * The edits without the figures that somebody else has changed since they were typed over, and a word about each of these.
 * Whoever changed a price may know more than whoever raised all by some percent, and what two people have counted is there
 * only once.
 */
export function withoutOvertaken(
  stored: readonly BulkRow[],
  edits: BulkEdits,
): { left: BulkEdits; overtaken: Fault[] } {
  const left = new Map(edits);
  const overtaken: Fault[] = [];
  for (const row of stored) {
    const edit = { ...edits.get(row.id) };
    for (const field of FIELDS) {
      const typed = edit[field];
      if (!isChange(typed) || !isOvertaken(typed, field, row)) continue;
      delete edit[field];
      const [now, entered] = [toNumber(textIn(row, field)), toNumber(typed.text)];
      if (now === entered) continue;
      const write = field === 'stock' ? formatNum : priceRs;
      const reason = `the ${FIGURES[field]} is ${write(now)} by now, so ${write(entered)} isn't saved`;
      overtaken.push({ id: row.id, name: row.name, reason });
    }
    if (edits.has(row.id)) left.set(row.id, edit);
  }
  return { left, overtaken };
}

const isOvertaken = ({ was, corrected }: TypedFigure, field: BulkField, row: BulkRow): boolean =>
  field === 'stock' ? lastCorrection(row.id) !== corrected : toNumber(was) !== toNumber(row[field]);

/** What the edits change of items that are still there. */
export const changedFigures = (edits: BulkEdits): ItemFigures[] =>
  [...edits].flatMap(([id, edit]) => {
    if (!getItemById(id) || !isUnsaved(edit)) return [];
    const { stock } = edit;
    return {
      id,
      ...pricesIn(edit),
      ...(isChange(stock) && {
        stock: toNumber(stock.text),
        countedAt: stock.at,
      }),
    };
  });

/** The prices that were changed, and what they were typed over. */
function pricesIn(edit: BulkEdit): Pick<ItemFigures, 'salePrice' | 'purchasePrice' | 'was'> {
  const changed = PRICES.filter((field) => isChange(edit[field]));
  const numbers = (part: 'text' | 'was') =>
    Object.fromEntries(changed.map((field) => [field, toNumber(edit[field]?.[part])]));
  return changed.length > 0 ? { ...numbers('text'), was: numbers('was') } : {};
}

/** What is left to save once `saved` is stored: whatever was typed over it since. */
export function typedSince(edits: BulkEdits, saved: BulkEdits): BulkEdits {
  const left = new Map(edits);
  for (const [id, stored] of saved) {
    const later: BulkEdit = {};
    for (const field of FIELDS) {
      const typed = edits.get(id)?.[field];
      if (!typed || typed.text === stored[field]?.text) continue;
      later[field] = { ...typed, was: stored[field]?.text ?? typed.was, corrected: lastCorrection(id) };
    }
    if (Object.keys(later).length > 0) left.set(id, later);
    else left.delete(id);
  }
  return left;
}

export const hasChanges = (edits: BulkEdits): boolean => [...edits.values()].some(isUnsaved);

const isUnsaved = (edit: BulkEdit): boolean => Object.values(edit).some(isChange);
const isChange = (typed?: TypedFigure): typed is TypedFigure => typed !== undefined && typed.text !== typed.was;
