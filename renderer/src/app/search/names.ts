// A document is also found by the names of its party and its item. These change without it, so an index holds the ids,
// and each search judges the names as they are then.
import { ITEMS, PARTIES } from '#data/books';
import { matchScore } from './textIndex';

/** Whom and what a record names. */
export interface Naming {
  partyId: number;
  /** Counts for a party that is gone, or never was one. */
  partyName?: string;
  itemId?: number | null;
}

/** The same for many records, side by side: reading it from each of them takes a large shop several times as long. */
export interface Namings {
  partyIds: Uint32Array;
  partyNames: Uint32Array;
  itemIds: Uint32Array;
}

/** Each party name that was ever met in a record, numbered as they came. There are about as many as parties. */
const storedNames = new Map<string, number>();

export function namingsOf(records: readonly Naming[]): Namings {
  const column = () => new Uint32Array(records.length);
  const namings = { partyIds: column(), partyNames: column(), itemIds: column() };
  records.forEach(({ partyId, partyName = '', itemId }, place) => {
    let name = storedNames.get(partyName);
    if (name === undefined) storedNames.set(partyName, (name = storedNames.size));
    namings.partyIds[place] = partyId;
    namings.partyNames[place] = name;
    namings.itemIds[place] = itemId ?? 0;
  });
  return namings;
}

/** Reports each record whose names answer the query with at least a score. */
export type NameFinder = (namings: Namings, least: number, report: (place: number, score: number) => void) => void;

const NAMELESS = -1;

/** Judges each name once, however many records have it. It serves the namings that were made before it. */
export function nameFinderFor(query: string): NameFinder {
  let best = 0;
  const scoreOf = (name: string): number => {
    const score = matchScore(query, name);
    best = Math.max(best, score);
    return score;
  };
  const byId = (oldestFirst: readonly { id: number; name: string }[]): Int8Array => {
    const scores = new Int8Array((oldestFirst.at(-1)?.id ?? 0) + 1).fill(NAMELESS);
    for (const { id, name } of oldestFirst) if (name) scores[id] = scoreOf(name);
    return scores;
  };
  const parties = byId(PARTIES);
  const items = byId(ITEMS);
  const stored = Int8Array.from(storedNames.keys(), scoreOf);

  return ({ partyIds, partyNames, itemIds }, least, report) => {
    if (best < least) return;
    for (let place = 0; place < partyIds.length; place++) {
      const known = parties[partyIds[place] ?? 0] ?? NAMELESS;
      const party = known === NAMELESS ? (stored[partyNames[place] ?? 0] ?? 0) : known;
      const score = Math.max(party, items[itemIds[place] ?? 0] ?? 0);
      if (score >= least) report(place, score);
    }
  };
}
