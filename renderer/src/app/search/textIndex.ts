import { comparable } from '#basics/comparable';
import { wordsFinder } from '#basics/textSearch';

const BETWEEN = '\0';
const SCORES = { same: 100, begins: 70, contains: 45, hasWords: 41 };

/** Searches many texts at once. They are joined into one string, which is far faster to search than each by itself. */
export function createTextIndex(texts: readonly string[]) {
  const all = comparable(`${BETWEEN}${texts.join(BETWEEN)}${BETWEEN}`);
  // Where each text ends in the joined string. A text can get longer in lower case, so the ends are read from the
  // result.
  const ends = new Uint32Array(texts.length);
  let shortest = Infinity;
  for (let start = 1, place = 0; place < texts.length; place++) {
    const end = all.indexOf(BETWEEN, start);
    ends[place] = end;
    shortest = Math.min(shortest, end - start);
    start = end + 1;
  }

  const eachWith = (part: string, visit: (place: number, at: number) => void): void => {
    let place = 0;
    for (let at = all.indexOf(part); at > 0; at = all.indexOf(part, ends[place])) {
      while ((ends[place] ?? Infinity) < at) place++;
      visit(place, at);
    }
  };

  return {
    /**
     * Reports each text that contains the query, in order, with its score, and then those that have its words in another
     * order or with others between. The query is `comparable`. Texts that score less than `least` may be left out.
     */
    find(query: string, report: (place: number, score: number) => void, least = 0): void {
      if (least > (query.length < shortest ? SCORES.begins : SCORES.same)) return;
      eachWith(query, (place, at) =>
        report(place, scoreOf(all[at - 1] === BETWEEN, at + query.length === ends[place])),
      );
      const words = query.split(' ');
      // Numbers of documents are single words, and there may be a million of them.
      if (words.length === 1 || least > SCORES.hasWords || !all.includes(' ')) return;
      const hasWords = wordsFinder(query);
      const rarest = words.reduce((one, other) => (other.length > one.length ? other : one));
      eachWith(rarest, (place) => {
        if (hasWords(all.slice((ends[place - 1] ?? 0) + 1, ends[place]))) report(place, SCORES.hasWords);
      });
    },
  };
}

/** Scores names for a query: as `matchScore` does, or less when a name only has all of its words. */
export function nameScorer(query: string): (name: string) => number {
  const hasWords = wordsFinder(query);
  return (name) => matchScore(query, name) || (hasWords(comparable(name)) ? SCORES.hasWords : 0);
}

/**
 * How well a text matches a query: highest when they are the same, less when it begins with the query, still less when
 * it contains it, else 0. The query is trimmed and `comparable`.
 */
export function matchScore(query: string, text: string): number {
  const lower = comparable(text);
  const at = lower.indexOf(query);
  return at < 0 ? 0 : scoreOf(at === 0, lower.length === query.length);
}

function scoreOf(atStart: boolean, toEnd: boolean): number {
  if (!atStart) return SCORES.contains;
  return toEnd ? SCORES.same : SCORES.begins;
}
