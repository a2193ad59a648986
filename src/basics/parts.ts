/** Those with one key together, in the order given. */
export function groupBy<One, Key>(all: readonly One[], keyOf: (one: One, place: number) => Key): Map<Key, One[]> {
  const groups = new Map<Key, One[]>();
  all.forEach((one, place) => {
    const key = keyOf(one, place);
    const group = groups.get(key);
    if (group) group.push(one);
    else groups.set(key, [one]);
  });
  return groups;
}

/**
 * `size` must be above 0, or `start` never moves on. The last chunk holds what is left: five
 * entries by two give 2, 2 and 1.
 */
export function* chunksOf<One>(all: readonly One[], size: number): Generator<One[]> {
  for (let start = 0; start < all.length; start += size) yield all.slice(start, start + size);
}
