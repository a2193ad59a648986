import { comparable } from '#basics/comparable';
import { subscribe } from '#data/books';
import type { NavIntent } from '#data/navigation/intent';
import { findLabel, type NavKey } from '#data/navigation/nav';
import { createBlocks } from './blocks';
import { namingsOf, type NameFinder, type Naming } from './names';
import { byLabel, type createRanking } from './ranking';
import { createTextIndex } from './textIndex';

/** A search result: how it is shown, and what opens when it is picked. */
export interface SearchHit {
  /** The heading under which it shows. */
  group: string;
  label: string;
  sub?: string;
  navKey: NavKey;
  navLabel: string;
  /** The record that the page should select. */
  intent?: NavIntent;
}

export type Ranking = ReturnType<typeof createRanking<() => SearchHit>>;

/** One kind of record that can be found. All its hits lead to one page. */
interface Source<Row extends object> {
  navKey: NavKey;
  /** What the page is called, if not as in the navigation. */
  navLabel?: string;
  group: string;
  /** Whether its records are part of the history, which loads after the master data. */
  isHistory?: true;
  /** Sorted by ascending key. */
  rows: () => readonly Row[];
  keyOf: (row: Row) => number;
  /** The texts that find a record; the first begins its label. `less` is taken off the score of a match. */
  texts: readonly (readonly [text: (row: Row) => string, less: number])[];
  /** What to look for when this is typed, if its texts are written otherwise. */
  sought?: (query: string) => string;
  /** The party and the item by whose names the record is found too, and what is taken off the score of such a match. */
  names?: readonly [naming: (row: Row) => Naming, less: number];
  label: (row: Row) => string;
  sub: (row: Row) => string;
  /** A balance or total, shown after `sub`. It is right only once the whole history is loaded. */
  figure?: (row: Row) => string;
  intent: (row: Row) => NavIntent;
}

export interface IndexedSource {
  navKey: NavKey;
  isHistory: boolean;
  /** Brings the index up to date and returns a function that searches it. */
  open: () => (query: string, findNames: NameFinder, ranking: Ranking, withHistory: boolean) => void;
}

export function source<Row extends object>(kind: Source<Row>): IndexedSource {
  const { navKey, navLabel = findLabel(navKey), group, rows, keyOf, texts, names, label, sub, figure, intent } = kind;
  const [namingOf, namesLess = 0] = names ?? [];
  const textsOf = texts.map(([text]) => text);
  const textsLess = texts.map(([, less]) => less);
  const hitOf = (row: Row, withHistory: boolean) => () => ({
    group,
    label: label(row),
    sub: figure && withHistory ? `${sub(row)} · ${figure(row)}` : sub(row),
    navKey,
    navLabel,
    intent: intent(row),
  });

  const blockOf = (own: readonly Row[]) => {
    const all: string[] = [];
    let earliest: string | undefined;
    for (const row of own) {
      const label = all.length;
      for (const textOf of textsOf) all.push(textOf(row));
      const start = all[label] ?? '';
      if (earliest === undefined || byLabel(start, earliest) < 0) earliest = start;
    }
    return {
      rows: own,
      texts: createTextIndex(all),
      namings: namingOf && namingsOf(own.map(namingOf)),
      earliest: earliest ?? '',
    };
  };
  const blocksOf = createBlocks(keyOf, blockOf);
  /** The blocks as of the last change of the books. */
  let current: ReturnType<typeof blockOf>[] | undefined;
  subscribe(() => {
    current = undefined;
  });

  return {
    navKey,
    isHistory: kind.isHistory ?? false,
    open() {
      const blocks = (current ??= blocksOf(rows()));
      return (query, findNames, ranking, withHistory) => {
        for (const block of blocks) {
          // A query such as "inv" matches every sale. Without this bound, comparing all their labels would take longer
          // than the rest of the search.
          const needed = ranking.neededFrom(block.earliest);
          const scores = new Map<number, number>();
          const count = (place: number, score: number): void => {
            if (score >= needed && score > (scores.get(place) ?? 0)) scores.set(place, score);
          };
          const countText = (textPlace: number, score: number): void =>
            count(Math.floor(textPlace / texts.length), score - (textsLess[textPlace % texts.length] ?? 0));
          for (const text of new Set([query, comparable(kind.sought?.(query) ?? query)]))
            block.texts.find(text, countText, needed + Math.min(...textsLess));
          if (block.namings)
            findNames(block.namings, needed + namesLess, (place, score) => count(place, score - namesLess));
          for (const [place, score] of scores) {
            const row = block.rows[place];
            if (row) ranking.offer(score, label(row), hitOf(row, withHistory));
          }
        }
      };
    },
  };
}
