import type { Ordering, SortKey } from './gridModel';

/** Something in a list. Of two that compare equal, the one with the lower `place` comes first. */
interface Placed {
  place: number;
}

/** A list that is sorted only as far as it is read: a screenful of 50,000 takes a fifteenth of the comparisons. */
export interface LazyOrder<Item> {
  readonly length: number;
  at(index: number): Item | undefined;
  all(): readonly Item[];
  /** Some of the items, in the same order. Compares nothing. */
  filter(keep: (item: Item) => boolean): LazyOrder<Item>;
  /** The order after a few items went and came. What was sorted stays so. */
  changed(stays: (item: Item) => boolean, added: readonly Item[]): LazyOrder<Item>;
}

/** How many are sorted at the least: some screens of rows, so that a search among them still fills one. */
const FIRST_STEP = 300;
const PIVOT_SAMPLE = 200;

/** Orders `items`, which it never changes. */
export function lazyOrder<Item extends Placed>(items: readonly Item[], ordering: Ordering<Item>): LazyOrder<Item> {
  const { keyOf, compare } = ordering;
  const keyed = (item: Item): Keyed<Item> => ({ item, key: keyOf(item) });
  const isBefore = (item: Item, other: Keyed<Item>): boolean =>
    (compare(keyOf(item), other.key) || item.place - other.item.place) < 0;
  const sort = (some: readonly Item[]): Item[] =>
    some
      .map(keyed)
      .sort((a, b) => compare(a.key, b.key) || a.item.place - b.item.place)
      .map(({ item }) => item);

  /** The lowest items, about `count` of them and at least one, and the others. */
  function split(all: readonly Item[], count: number): [readonly Item[], readonly Item[]] {
    const sample = count * 3 < all.length ? sort(spreadOver(all, PIVOT_SAMPLE)) : [];
    const pivot = sample[Math.ceil((count / all.length) * sample.length)];
    if (!pivot) return [all, []];
    const limit = keyed(pivot);
    const low: Item[] = [];
    const high: Item[] = [];
    for (const item of all) (isBefore(item, limit) ? low : high).push(item);
    return [low, high];
  }

  /** Every item of `sorted` comes before every item of `rest`. */
  function orderOf(sorted: readonly Item[], rest: readonly Item[]): LazyOrder<Item> {
    const sortUpTo = (index: number): readonly Item[] => {
      while (index >= sorted.length && rest.length > 0) {
        const [low, high] = split(rest, Math.max(FIRST_STEP, index * 2));
        sorted = sorted.concat(sort(low));
        rest = high;
      }
      return sorted;
    };
    const length = sorted.length + rest.length;
    return {
      length,
      at: (index) => (index < length ? sortUpTo(index)[index] : undefined),
      all: () => sortUpTo(length),
      filter: (keep) => orderOf(sorted.filter(keep), rest.filter(keep)),
      changed(stays, added) {
        const head = sorted.filter(stays);
        const tail = rest.filter(stays);
        if (added.length > FIRST_STEP) return orderOf([], head.concat(tail, added));
        for (const item of added) {
          const newcomer = keyed(item);
          const index = countWhile(head, (other) => isBefore(other, newcomer));
          if (index < head.length) head.splice(index, 0, item);
          else tail.push(item);
        }
        return orderOf(head, tail);
      },
    };
  }

  return orderOf([], items);
}

interface Keyed<Item> {
  item: Item;
  key: SortKey;
}

/** At most `count` items, at even steps from the first to the last. */
export function spreadOver<Item>(items: readonly Item[], count: number): readonly Item[] {
  if (items.length <= count) return items;
  const step = (items.length - 1) / (count - 1);
  return Array.from({ length: count }, (_, index) => items[Math.round(index * step)]).filter(
    (item) => item !== undefined,
  );
}

/** Binary search for the end of the items at the start for which `holds` is true. */
function countWhile<Item>(items: readonly Item[], holds: (item: Item) => boolean): number {
  let low = 0;
  let high = items.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    const item = items[middle];
    if (item !== undefined && holds(item)) low = middle + 1;
    else high = middle;
  }
  return low;
}
