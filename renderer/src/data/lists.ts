/** What a list lost and gained when it was filled anew. A changed row is a new object, so its old one is gone. */
export interface ListChange<Row> {
  gone: readonly Row[];
  added: readonly Row[];
}

const UNCHANGED: ListChange<never> = { gone: [], added: [] };

/** Fills a list with other rows. The list stays the same object for everyone who holds it. No rows given, no change. */
export function replaceInPlace<Row>(target: Row[], rows: readonly Row[] | undefined): ListChange<Row> {
  if (!rows) return UNCHANGED;
  const change = changeBetween(target, rows);
  if (change !== UNCHANGED) {
    target.length = rows.length;
    for (let place = 0; place < rows.length; place++) target[place] = rows[place] as Row;
  }
  return change;
}

/** Fills a map with other entries, as `replaceInPlace` does a list. */
export function replaceKeyedInPlace<Value>(target: Record<PropertyKey, Value>, next: Readonly<Record<PropertyKey, Value>> | undefined): void {
  if (!next) return;
  for (const key of Object.keys(target)) if (!(key in next)) delete target[key];
  Object.assign(target, next);
}

/** A list of the mirror, with ways to find rows that cost the same at any length. */
export interface MirrorList<Row> {
  rows: Row[];
  replace(next: readonly Row[] | undefined): ListChange<Row>;
  /** Makes a way to find rows by one or more keys of each. It answers them by ascending id, in a list to be read at once, not kept. */
  findBy<Key>(keysOf: (row: Row) => readonly Key[]): (key: Key) => readonly Row[];
}

export function mirrorList<Row extends { id: number }>(): MirrorList<Row> {
  const rows: Row[] = [];
  const indexes: { update(change: ListChange<Row>): void }[] = [];
  return {
    rows,
    replace(next) {
      const change = replaceInPlace(rows, next);
      for (const index of indexes) index.update(change);
      return change;
    },
    findBy(keysOf) {
      const index = createIndex(rows, keysOf);
      indexes.push(index);
      return index.find;
    },
  };
}

/** Above this many changed rows an index is cheaper made anew, when it is next asked. */
const MANY = 200;

function createIndex<Row extends { id: number }, Key>(rows: readonly Row[], keysOf: (row: Row) => readonly Key[]) {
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
  };
}

/** Puts a row in its place, once, however many of its keys are the same. */
function insertById<Row extends { id: number }>(group: Row[], row: Row): void {
  let place = group.length;
  if ((group[place - 1]?.id ?? 0) > row.id) {
    let low = 0;
    while (low < place) {
      const middle = (low + place) >> 1;
      if ((group[middle]?.id ?? 0) > row.id) place = middle;
      else low = middle + 1;
    }
  }
  if (group[place - 1] !== row) group.splice(place, 0, row);
}

/** How far to look for where two lists go on alike. */
const REACH = 32;

/** Compares two lists by the identity of their rows. A row that moved may count as gone and added. */
function changeBetween<Row>(was: readonly Row[], now: readonly Row[]): ListChange<Row> {
  const gone: Row[] = [];
  const added: Row[] = [];
  let old = 0;
  let next = 0;
  while (old < was.length || next < now.length) {
    if (old < was.length && was[old] === now[next]) {
      old++;
      next++;
      continue;
    }
    let [goes, comes] = [REACH, REACH];
    for (let step = 1; step <= REACH; step++) {
      if (was[old + step] === now[next]) [goes, comes] = [step, 0];
      else if (was[old] === now[next + step]) [goes, comes] = [0, step];
      else if (was[old + step] === now[next + step]) [goes, comes] = [step, step];
      else continue;
      break;
    }
    for (const end = Math.min(old + goes, was.length); old < end; old++) gone.push(was[old] as Row);
    for (const end = Math.min(next + comes, now.length); next < end; next++) added.push(now[next] as Row);
  }
  return gone.length + added.length === 0 ? UNCHANGED : { gone, added };
}
