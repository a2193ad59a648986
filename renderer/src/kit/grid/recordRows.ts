import { comparable } from '#basics/comparable';
import { finderFor } from '#basics/textSearch';
import {
  orderingOf,
  type GridColumn,
  type GridRow,
  type GridSort,
  type Ordering,
  type RowId,
  type RowList,
  type RowMenuItem,
  type Windowed,
} from './gridModel';
import { lazyOrder, spreadOver, type LazyOrder } from './lazyOrder';

/** A column that also knows how to read itself from a record. */
export interface ListColumn<T> extends GridColumn {
  value: (record: T) => string | number | null | undefined;
  /** The value that it sorts by, where it isn't the shown one: the number behind a formatted amount. */
  sortBy?: (record: T) => string | number | null | undefined;
  color?: (record: T) => string | undefined;
  /** What is wrong with the record, if anything: a sign before the value has it as its tip. */
  warning?: (record: T) => string | undefined;
  bold?: boolean | ((record: T) => boolean);
}

/** All that a list page says about its rows. */
export interface ListTable<T> {
  columns: readonly ListColumn<T>[];
  /** The record's lasting id, never its position, because ticks have to stay with their records after a write. */
  id: (record: T) => RowId;
  /** The text that a search looks into, whatever the case of its letters. Without one, a search hides nothing. */
  searchText?: (record: T) => string;
  /** Makes what tells whether a search finds that text. Without one, a search finds what was typed, and its words. */
  finder?: typeof finderFor;
  menu?: (record: T) => RowMenuItem[];
  strike?: (record: T) => boolean;
  opacity?: (record: T) => number;
}

/** The rows that a list shows now. Each is made when it is first read. */
export interface ListRows<T> extends RowList {
  /** Every record, whatever the search. The same array until one of them changes, so totals can be kept by it. */
  readonly records: readonly T[];
  /** Every row, in order: the `RowSource` for printing, export and charts. */
  readonly all: () => readonly GridRow[];
  recordOf(id: RowId): T | undefined;
  /** The listed records as something else, such as the items of a `MasterListPane`. Only those in view are made. */
  shownAs<Item>(make: (record: T) => Item): Windowed<Item>;
}

/** Records as they were at one moment, with what has been worked out about them so far. */
export interface Listing<T> {
  /** The listing of the records as they are now: this one, when nothing changed. A changed record is a new object. */
  following(records: readonly T[]): Listing<T>;
  rows(search: string, sort: GridSort | undefined): ListRows<T>;
  /** Makes the search texts of a few more records, and answers whether any are left. */
  prepareSearch(): boolean;
}

interface Entry<T> {
  record: T;
  /** Its index in the latest listing. */
  place: number;
  text: string | undefined;
  row: GridRow | undefined;
}

/** The entries in one order. */
type Order<T> = Pick<LazyOrder<Entry<T>>, 'length' | 'at' | 'all'>;

/** The orders of the listing before, by the name of their sort, and the entries that are new since. */
interface Inherited<T> {
  orders: ReadonlyMap<string, LazyOrder<Entry<T>>>;
  added: readonly Entry<T>[];
}

/** How many rows are measured to find the widths of the columns. */
const WIDTH_SAMPLE = 60;
const TEXTS_AT_A_TIME = 4000;

/** A listing of no records yet. */
export const emptyListing = <T>(table: ListTable<T>): Listing<T> =>
  listingOf(table, [], [], { orders: new Map(), added: [] });

function listingOf<T>(
  table: ListTable<T>,
  records: readonly T[],
  entries: readonly Entry<T>[],
  inherited: Inherited<T>,
): Listing<T> {
  const { searchText, finder = finderFor } = table;
  const rowOf = (entry: Entry<T>): GridRow => (entry.row ??= formatRow(table, entry.record));
  const textOf = (entry: Entry<T>): string => (entry.text ??= comparable(searchText?.(entry.record) ?? ''));
  const orders = new Map<string, LazyOrder<Entry<T>>>();
  let sample: readonly GridRow[] | undefined;
  let prepared = 0;

  function orderBy(sort: GridSort | undefined): LazyOrder<Entry<T>> | undefined {
    const ordering = sort && orderingOfEntries(table, sort);
    if (!ordering) return undefined;
    const name = `${sort.direction} ${sort.key}`;
    const order =
      orders.get(name) ??
      inherited.orders.get(name)?.changed((entry) => entries[entry.place] === entry, inherited.added) ??
      lazyOrder(entries, ordering);
    orders.set(name, order);
    return order;
  }

  function rows(search: string, sort: GridSort | undefined): ListRows<T> {
    const isSearched = searchText !== undefined && search.trim() !== '';
    const isFound = finder(search);
    const matches = (entry: Entry<T>): boolean => isFound(textOf(entry));
    const found = once(() => (isSearched ? entries.filter(matches) : entries));
    const whole = orderBy(sort);
    const order = (isSearched ? whole?.filter(matches) : whole) ?? asGiven(found());
    const byId = once(() => new Map(found().map(({ record }) => [table.id(record), record])));
    const shownAs = <Item>(make: (entry: Entry<T>) => Item): Windowed<Item> => ({
      length: order.length,
      at(index) {
        const entry = order.at(index);
        return entry && make(entry);
      },
    });
    return {
      ...shownAs(rowOf),
      records,
      search,
      all: once(() => order.all().map(rowOf)),
      ids: once(() => found().map(({ record }) => table.id(record))),
      sample: () => (sample ??= spreadOver(entries, WIDTH_SAMPLE).map(rowOf)),
      isSampled: entries.length > WIDTH_SAMPLE,
      sortedBy: (other) => rows(search, other),
      recordOf: (id) => byId().get(id),
      shownAs: (make) => shownAs(({ record }) => make(record)),
    };
  }

  const listing: Listing<T> = {
    rows,
    following(next) {
      if (areSame(records, next)) return listing;
      const { all, added } = carryOver(entries, next);
      return listingOf(table, next.slice(), all, { orders, added });
    },
    prepareSearch() {
      if (!searchText) return false;
      entries.slice(prepared, (prepared += TEXTS_AT_A_TIME)).forEach(textOf);
      return prepared < entries.length;
    },
  };
  return listing;
}

const entryOf = <T>(record: T, place: number): Entry<T> => ({ record, place, text: undefined, row: undefined });

const asGiven = <T>(entries: readonly Entry<T>[]): Order<T> => ({
  length: entries.length,
  at: (index) => entries[index],
  all: () => entries,
});

function areSame<T>(these: readonly T[], those: readonly T[]): boolean {
  if (these.length !== those.length) return false;
  for (let index = 0; index < these.length; index++) if (these[index] !== those[index]) return false;
  return true;
}

/**
 * Returns an entry for each record. A record whose place from the start or from the end is unchanged keeps its old
 * entry. This misses only the records between two insertions that lie far apart, and needs no map of 50,000 records.
 */
function carryOver<T>(before: readonly Entry<T>[], records: readonly T[]): { all: Entry<T>[]; added: Entry<T>[] } {
  if (before.length === 0) {
    const all = records.map(entryOf);
    return { all, added: all };
  }
  const shift = before.length - records.length;
  const added: Entry<T>[] = [];
  // Old entries keep their order among themselves, on which the sorted ones rely.
  let lowest = 0;
  const all = records.map((record, place) => {
    const index = place < before.length && before[place]?.record === record ? place : place + shift;
    const old = index >= lowest ? before[index] : undefined;
    if (old && old.record === record) {
      lowest = index + 1;
      old.place = place;
      return old;
    }
    const entry = entryOf(record, place);
    added.push(entry);
    return entry;
  });
  return { all, added };
}

function orderingOfEntries<T>({ columns }: ListTable<T>, sort: GridSort): Ordering<Entry<T>> | undefined {
  const column = columns.find(({ key }) => key === sort.key);
  if (!column) return undefined;
  const { sortBy, value } = column;
  return orderingOf(column, sort.direction, ({ record }) => sortBy?.(record) ?? value(record) ?? '');
}

function formatRow<T>({ columns, id, menu, strike, opacity }: ListTable<T>, record: T): GridRow {
  const cells: GridRow['cells'] = {};
  const sortVals: GridRow['sortVals'] = {};
  const colors: GridRow['colors'] = {};
  let warnings: GridRow['warnings'];
  const boldKeys: string[] = [];
  for (const { key, value, sortBy, color, warning, bold } of columns) {
    cells[key] = value(record);
    if (sortBy) sortVals[key] = sortBy(record);
    if (color) colors[key] = color(record);
    const wrong = warning?.(record);
    if (wrong) warnings = { ...warnings, [key]: wrong };
    if (typeof bold === 'function' ? bold(record) : bold) boldKeys.push(key);
  }
  const look = { colors, warnings, boldKeys, strike: strike?.(record), opacity: opacity?.(record) };
  return { id: id(record), cells, sortVals, ...look, menuItems: menu?.(record) };
}

function once<Value>(make: () => Value): () => Value {
  let value: Value | undefined;
  return () => (value ??= make());
}
