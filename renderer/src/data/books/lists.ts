import { firstIndex } from '#shared/erp/books';
import type { ListDelta } from '#shared/erp/delta';
import type { ErpDomain } from '#shared/erp/snapshot';
import { mergeInPlace, newestFirst, oldestFirst, replaceInPlace, type ListChange, type Stored } from './inPlace';
import { noteChanged } from './versions';

/** An id as records hold it: 0 or nothing when they name no other record. */
export type Id = number | null | undefined;

/** A list of the mirror, with ways to find rows that cost the same at any length. */
export interface MirrorList<Row> {
  rows: Row[];
  byId(id: Id): Row | undefined;
  replace(next: readonly Row[] | undefined): void;
  merge(change: ListDelta<Row> | undefined): ListChange<Row>;
  /**
   * Makes a way to find rows by one or more keys of each. It answers them by ascending id, in a list to be read at
   * once, not kept.
   */
  findBy<Key>(keysOf: (row: Row) => readonly Key[]): (key: Key) => readonly Row[];
  /** Brings what `findBy` made up to date after a merge that the list did not do itself. */
  noteChange(change: ListChange<Row>): void;
}

export function mirrorList<Row extends Stored>(
  domain: ErpDomain,
  order: 'oldest first' | 'newest first' = 'oldest first',
): MirrorList<Row> {
  const rows: Row[] = [];
  const indexes: Index<Row>[] = [];
  const [rankOf, sign] = order === 'oldest first' ? [oldestFirst, 1] : [newestFirst, -1];
  // Each row at the place of its id. Ids count up from 1, and a place is found in the same time at any size; a map
  // slows down.
  let slots: (Row | undefined)[] | undefined;
  const noteChange = (change: ListChange<Row>): void => {
    if (change.gone.length + change.added.length === 0) return;
    noteChanged(domain);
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
      return id ? slots[id] : undefined;
    },
    replace(next) {
      if (!next) return;
      replaceInPlace(rows, next);
      noteChanged(domain);
      slots = undefined;
      for (const index of indexes) index.forget();
    },
    merge({ put = [], gone = [] } = {}) {
      const change = mergeInPlace(
        rows,
        put,
        gone.map((id) => id * sign),
        rankOf,
      );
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
  const place = last && last.id > row.id ? firstIndex(group, ({ id }) => id > row.id) : group.length;
  if (group[place - 1] !== row) group.splice(place, 0, row);
}
