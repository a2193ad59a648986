// A document is also found by the names of its party and its item. These can change while the document stays the same,
// so the index holds their ids, and each search looks up the current names.
import { ITEMS, PARTIES } from '#data/books';
import { nameScorer } from './textIndex';

/** The party and the item of a record. */
export interface Naming {
  partyId: number;
  /** The name as stored with the record, for a party that was deleted or never had a record. */
  partyName?: string;
  itemId?: number | null;
}

/** The same for many records, one array for each field: quicker to read than the records themselves. */
export interface Namings {
  partyIds: Uint32Array;
  partyNames: Uint32Array;
  itemIds: Uint32Array;
}

/** Numbers every party name that is stored with some record. There are about as many as parties. */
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

/** Reports each record whose party or item has a name that matches the query with at least the score `least`. */
export type NameFinder = (namings: Namings, least: number, report: (place: number, score: number) => void) => void;

const NAMELESS = -1;

/**
 * Scores each name once, however many records have it. It knows the names in all `Namings` that were made before it.
 */
export function nameFinderFor(query: string): NameFinder {
  const nameScore = nameScorer(query);
  let best = 0;
  const scoreOf = (name: string): number => {
    const score = nameScore(name);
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
