import { firstIndex } from '#basics/firstIndex';
import type { GroupsDelta, ListDelta } from '#shared/erp/delta';
import type { BusinessData, ErpDomain } from '#shared/erp/snapshot';
import { mergeInPlace, newestFirst, oldestFirst, replaceInPlace, type ListChange, type Stored } from './inPlace';
import { noteChanged } from './versions';

/** An id as records hold it: 0 or nothing when they name no other record. */
export type Id = number | null | undefined;

/** An index or a sum that is kept beside a list, so that nobody has to walk the list. */
export interface Follower<Row> {
  add(row: Row): void;
  remove(row: Row): void;
}

/** A row of a domain that is one list, or a list for each key. */
type RowOf<D extends ErpDomain> = BusinessData[D] extends (infer Row extends Stored)[]
  ? Row
  : BusinessData[D] extends Record<infer _Key extends string | number, (infer Row extends Stored)[]>
    ? Row
    : never;

/** A list of the mirror, with ways to find rows that cost the same at any length. */
export interface MirrorList<Row> {
  rows: Row[];
  byId(id: Id): Row | undefined;
  replace(next: readonly Row[] | undefined): void;
  merge(change: ListDelta<Row> | undefined): ListChange<Row>;
  /** Makes a way to find rows by keys. It answers them by ascending id, in a list to be read at once, not kept. */
  findBy<Key>(keysOf: (row: Row) => readonly Key[]): (key: Key) => readonly Row[];
  /** Makes a way to get a follower. It is given all rows when it is first asked for, and after that only the changes. */
  follow<Kept extends Follower<Row>>(create: () => Kept): () => Kept;
  /** Brings the followers up to date after a merge that the list did not do itself. */
  noteChange(change: ListChange<Row>): void;
}

/** After a change of more rows than this, it is quicker to make a follower anew when it is next asked for. */
const MANY = 200;

export function mirrorList<D extends ErpDomain>(
  domain: D,
  order: 'oldest first' | 'newest first' = 'oldest first',
): MirrorList<RowOf<D>> {
  type Row = RowOf<D>;
  const rows: Row[] = [];
  const [rankOf, sign] = order === 'oldest first' ? [oldestFirst, 1] : [newestFirst, -1];
  const followers: { kept?: Follower<Row> }[] = [];

  const follow = <Kept extends Follower<Row>>(create: () => Kept): (() => Kept) => {
    const follower: { kept?: Kept } = {};
    followers.push(follower);
    return () => {
      if (follower.kept) return follower.kept;
      const kept = create();
      for (const row of rows) kept.add(row);
      return (follower.kept = kept);
    };
  };
  const forget = (): void => {
    for (const follower of followers) follower.kept = undefined;
  };
  const noteChange = ({ gone, added }: ListChange<Row>): void => {
    if (gone.length + added.length === 0) return;
    noteChanged(domain);
    if (gone.length + added.length > MANY) forget();
    for (const { kept } of followers) {
      for (const row of gone) kept?.remove(row);
      for (const row of added) kept?.add(row);
    }
  };
  const slots = follow(slotsById<Row>);

  return {
    rows,
    byId: (id) => (id ? slots().rows[id] : undefined),
    replace(next) {
      if (!next) return;
      replaceInPlace(rows, next);
      noteChanged(domain);
      forget();
    },
    merge({ put = [], gone = [] } = {}) {
      const goneRanks = gone.map((id) => id * sign);
      const change = mergeInPlace(rows, put, goneRanks, rankOf);
      noteChange(change);
      return change;
    },
    findBy(keysOf) {
      const index = follow(() => indexBy(keysOf));
      return (key) => index().groups.get(key) ?? [];
    },
    follow,
    noteChange,
  };
}

/** Lists of the mirror that are kept by the id of an account or a category, each newest first. */
interface MirrorGroups<Row> {
  rows: Record<number, Row[]>;
  replace(next: Readonly<Record<number, readonly Row[]>> | undefined): void;
  merge(changes: GroupsDelta<number, Row> | undefined): void;
  /** As for one list. A group that isn't there has a follower without rows. */
  follow<Kept extends Follower<Row>>(create: () => Kept): (group: number) => Kept;
}

export function mirrorGroups<D extends ErpDomain>(domain: D): MirrorGroups<RowOf<D>> {
  type Row = RowOf<D>;
  const rows: Record<number, Row[]> = {};
  const lists = new Map<number, MirrorList<Row>>();

  const listOf = (group: number): MirrorList<Row> => {
    const known = lists.get(group);
    if (known) return known;
    const list = mirrorList(domain, 'newest first');
    lists.set(group, list);
    rows[group] = list.rows;
    noteChanged(domain);
    return list;
  };
  const drop = (group: number): void => {
    if (lists.delete(group)) noteChanged(domain);
    delete rows[group];
  };

  return {
    rows,
    replace(next) {
      if (!next) return;
      noteChanged(domain);
      for (const group of lists.keys()) drop(group);
      for (const [group, entries] of Object.entries(next)) listOf(Number(group)).replace(entries);
    },
    merge(changes = {}) {
      for (const [group, change] of Object.entries(changes)) {
        if (change) listOf(Number(group)).merge(change);
        else drop(Number(group));
      }
    },
    follow<Kept extends Follower<Row>>(create: () => Kept) {
      const followers = new WeakMap<MirrorList<Row>, () => Kept>();
      return (group: number) => {
        const list = lists.get(group);
        if (!list) return create();
        const follower = followers.get(list) ?? list.follow(create);
        followers.set(list, follower);
        return follower();
      };
    },
  };
}

/** Each row at the place of its id. Ids count up from 1, and a map slows down as it grows. */
function slotsById<Row extends Stored>(): Follower<Row> & { rows: (Row | undefined)[] } {
  const rows: (Row | undefined)[] = [];
  return { rows, add: (row) => void (rows[row.id] = row), remove: ({ id }) => void (rows[id] = undefined) };
}

function indexBy<Row extends Stored, Key>(keysOf: (row: Row) => readonly Key[]) {
  const groups = new Map<Key, Row[]>();
  return {
    groups,
    add(row: Row): void {
      for (const key of keysOf(row)) {
        const group = groups.get(key);
        if (group) insertById(group, row);
        else groups.set(key, [row]);
      }
    },
    remove(row: Row): void {
      for (const key of keysOf(row)) {
        const group = groups.get(key);
        if (group) takeOut(group, row);
        if (group?.length === 0) groups.delete(key);
      }
    },
  };
}

/** Puts a row in its place, once, however many of its keys are the same. */
function insertById<Row extends Stored>(group: Row[], row: Row): void {
  const last = group[group.length - 1];
  if (!last || last.id < row.id) {
    group.push(row);
    return;
  }
  const place = firstIndex(group, ({ id }) => id > row.id);
  if (group[place - 1] !== row) group.splice(place, 0, row);
}

/** Looks from the end, as what changes is mostly new. */
export function takeOut<Row>(group: Row[], row: Row): void {
  const place = group.lastIndexOf(row);
  if (place >= 0) group.splice(place, 1);
}
