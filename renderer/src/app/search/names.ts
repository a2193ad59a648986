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
  /** Each stored name once, and for each record which of them it has. */
  partyNames: readonly string[];
  partyNamePlaces: Uint16Array;
  itemIds: Uint32Array;
}

export function namingsOf(records: readonly Naming[]): Namings {
  const partyIds = new Uint32Array(records.length);
  const itemIds = new Uint32Array(records.length);
  const partyNamePlaces = new Uint16Array(records.length);
  const names = new Map<string, number>();
  records.forEach(({ partyId, partyName = '', itemId }, place) => {
    if (!names.has(partyName)) names.set(partyName, names.size);
    partyIds[place] = partyId;
    itemIds[place] = itemId ?? 0;
    partyNamePlaces[place] = names.get(partyName) ?? 0;
  });
  return { partyIds, itemIds, partyNames: [...names.keys()], partyNamePlaces };
}

/** How well the names of each record answer a query. */
export type NameScores = (namings: Namings) => Int8Array;

const NAMELESS = -1;

/** Judges each party and item once, however many records name it. */
export function nameScoresFor(query: string): NameScores {
  let judged: { parties: Int8Array; items: Int8Array } | undefined;

  return ({ partyIds, itemIds, partyNames, partyNamePlaces }) => {
    const { parties, items } = (judged ??= { parties: scoresById(query, PARTIES), items: scoresById(query, ITEMS) });
    const stored = new Int8Array(partyNames.length).fill(NAMELESS);
    const scores = new Int8Array(partyIds.length);
    for (let place = 0; place < scores.length; place++) {
      let party = parties[partyIds[place] ?? 0] ?? NAMELESS;
      if (party === NAMELESS) {
        const name = partyNamePlaces[place] ?? 0;
        if (stored[name] === NAMELESS) stored[name] = matchScore(query, partyNames[name] ?? '');
        party = stored[name] ?? 0;
      }
      scores[place] = Math.max(party, items[itemIds[place] ?? 0] ?? 0);
    }
    return scores;
  };
}

function scoresById(query: string, oldestFirst: readonly { id: number; name: string }[]): Int8Array {
  const scores = new Int8Array((oldestFirst.at(-1)?.id ?? 0) + 1).fill(NAMELESS);
  for (const { id, name } of oldestFirst) if (name) scores[id] = matchScore(query, name);
  return scores;
}
