import type { GroupsDelta, ListDelta } from '../../../src/shared/erp/delta';

/** What a list lost and gained. A changed row comes as a new object, so its old one is gone. */
export interface ListChange<Row> {
  gone: readonly Row[];
  added: readonly Row[];
}

interface Stored {
  id: number;
}

/** What a list is ordered by: the lowest rank stands first. */
type Rank<Row> = (row: Row) => number;
const oldestFirst = ({ id }: Stored): number => id;
const newestFirst = ({ id }: Stored): number => -id;

/** Fills a list with other rows. The list stays the same object for everyone who holds it. No rows given, no change. */
export function replaceInPlace<Row>(target: Row[], rows: readonly Row[] | undefined): void {
  if (!rows) return;
  target.length = 0;
  for (const row of rows) target.push(row);
}

/** Fills a map with other entries, as `replaceInPlace` does a list. */
export function replaceKeyedInPlace<Value>(target: Record<PropertyKey, Value>, next: Readonly<Record<PropertyKey, Value>> | undefined): void {
  if (!next) return;
  for (const key of Object.keys(target)) delete target[key];
  Object.assign(target, next);
}

/** Puts rows into an ordered list and takes others out by their rank. Up to the place `from` nothing has moved. */
export function mergeInPlace<Row>(target: Row[], put: readonly Row[], gone: readonly number[], rankOf: Rank<Row>): ListChange<Row> & { from: number } {
  const left: Row[] = [];
  let from = target.length;
  const placeOf = (rank: number): { place: number; taken: 0 | 1 } => {
    const place = firstPlace(target, (row) => rankOf(row) >= rank);
    const row = target[place];
    from = Math.min(from, place);
    return { place, taken: row !== undefined && rankOf(row) === rank ? 1 : 0 };
  };
  for (const rank of gone) {
    const { place, taken } = placeOf(rank);
    left.push(...target.splice(place, taken));
  }
  for (const row of put) {
    const { place, taken } = placeOf(rankOf(row));
    left.push(...target.splice(place, taken, row));
  }
  return { gone: left, added: put, from };
}

/** Merges changes into lists that are kept by group, newest first, and answers the lists that changed. */
export function mergeGroupsInPlace<Row extends Stored>(target: Record<number, Row[]>, changes: GroupsDelta<number, Row> = {}): Row[][] {
  const changed: Row[][] = [];
  for (const [key, change] of Object.entries(changes)) {
    const group = Number(key);
    if (change) {
      const list = (target[group] ??= []);
      mergeInPlace(list, change.put ?? [], (change.gone ?? []).map((id) => -id), newestFirst);
      changed.push(list);
    } else {
      delete target[group];
    }
  }
  return changed;
}

/** A list of the mirror, with ways to find rows that cost the same at any length. */
export interface MirrorList<Row> {
  rows: Row[];
  byId(id: number): Row | undefined;
  replace(next: readonly Row[] | undefined): void;
  merge(change: ListDelta<Row> | undefined): ListChange<Row>;
  /** Makes a way to find rows by one or more keys of each. It answers them by ascending id, in a list to be read at once, not kept. */
  findBy<Key>(keysOf: (row: Row) => readonly Key[]): (key: Key) => readonly Row[];
  /** Brings what `findBy` made up to date after a merge that the list did not do itself. */
  noteChange(change: ListChange<Row>): void;
}

export function mirrorList<Row extends Stored>(order: 'oldest first' | 'newest first' = 'oldest first'): MirrorList<Row> {
  const rows: Row[] = [];
  const indexes: Index<Row>[] = [];
  const [rankOf, sign] = order === 'oldest first' ? [oldestFirst, 1] : [newestFirst, -1];
  // Each row at the place of its id. Ids count up from 1, and a place is found in the same time at any size; a map slows down.
  let slots: (Row | undefined)[] | undefined;
  const noteChange = (change: ListChange<Row>): void => {
    if (slots) {
      for (const { id } of change.gone) slots[id] = undefined;
      for (const row of change.added) slots[row.id] = row;
    }
    for (const index of indexes) index.update(change);
  };
  return {
    rows,
    byId(id) {
      if (!slots) {
        slots = [];
        for (const row of rows) slots[row.id] = row;
      }
      return slots[id];
    },
    replace(next) {
      if (!next) return;
      replaceInPlace(rows, next);
      slots = undefined;
      for (const index of indexes) index.forget();
    },
    merge({ put = [], gone = [] } = {}) {
      const change = mergeInPlace(rows, put, gone.map((id) => id * sign), rankOf);
      noteChange(change);
      return change;
    },
    findBy(keysOf) {
      const index = createIndex(rows, keysOf);
      indexes.push(index);
      return index.find;
    },
    noteChange,
  };
}

interface Index<Row> {
  update(change: ListChange<Row>): void;
  forget(): void;
}

/** Above this many changed rows an index is cheaper made anew, when it is next asked. */
const MANY = 200;

function createIndex<Row extends Stored, Key>(rows: readonly Row[], keysOf: (row: Row) => readonly Key[]) {
  let groups: Map<Key, Row[]> | undefined;

  const put = (into: Map<Key, Row[]>, row: Row): void => {
    for (const key of keysOf(row)) {
      const group = into.get(key);
      if (group) insertById(group, row);
      else into.set(key, [row]);
    }
  };
  const take = (from: Map<Key, Row[]>, row: Row): void => {
    for (const key of keysOf(row)) {
      const group = from.get(key);
      const place = group?.lastIndexOf(row) ?? -1;
      if (!group || place < 0) continue;
      if (group.length === 1) from.delete(key);
      else group.splice(place, 1);
    }
  };

  return {
    find(key: Key): readonly Row[] {
      if (!groups) {
        groups = new Map();
        for (const row of rows) put(groups, row);
      }
      return groups.get(key) ?? [];
    },
    update({ gone, added }: ListChange<Row>): void {
      if (gone.length + added.length > MANY) groups = undefined;
      if (!groups) return;
      for (const row of gone) take(groups, row);
      for (const row of added) put(groups, row);
    },
    forget(): void {
      groups = undefined;
    },
  };
}

/** Puts a row in its place, once, however many of its keys are the same. */
function insertById<Row extends Stored>(group: Row[], row: Row): void {
  const last = group[group.length - 1];
  const place = last && last.id > row.id ? firstPlace(group, ({ id }) => id > row.id) : group.length;
  if (group[place - 1] !== row) group.splice(place, 0, row);
}

/** Where the rows begin for which `test` holds, in a list where it holds for all rows from some place on. */
function firstPlace<Row>(rows: readonly Row[], test: (row: Row) => boolean): number {
  let low = 0;
  let high = rows.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (test(rows[middle] as Row)) high = middle;
    else low = middle + 1;
  }
  return low;
}
