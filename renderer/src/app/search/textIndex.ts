/** Searches many texts at once. They are joined into one string, which is far faster to search than each by itself. */
interface TextIndex {
  /**
   * Reports each text that contains the query, in order, with its score. The query is in lower case. Texts that score
   * less than `least` may be left out.
   */
  find(query: string, report: (place: number, score: number) => void, least?: number): void;
}

const BETWEEN = '\0';
const SCORES = { same: 100, begins: 70, contains: 45 };

export function createTextIndex(texts: readonly string[]): TextIndex {
  const all = `${BETWEEN}${texts.join(BETWEEN)}${BETWEEN}`.toLowerCase();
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

  return {
    find(query, report, least = 0) {
      if (least > (query.length < shortest ? SCORES.begins : SCORES.same)) return;
      let place = 0;
      for (let at = all.indexOf(query); at > 0; at = all.indexOf(query, ends[place])) {
        while ((ends[place] ?? Infinity) < at) place++;
        report(place, scoreOf(all[at - 1] === BETWEEN, at + query.length === ends[place]));
      }
    },
  };
}

/**
 * How well a text matches a query: highest when they are the same, less when it begins with the query, still less when
 * it contains it, else 0. The query is trimmed and in lower case.
 */
export function matchScore(query: string, text: string): number {
  const lower = text.toLowerCase();
  const at = lower.indexOf(query);
  return at < 0 ? 0 : scoreOf(at === 0, lower.length === query.length);
}

function scoreOf(atStart: boolean, toEnd: boolean): number {
  if (!atStart) return SCORES.contains;
  return toEnd ? SCORES.same : SCORES.begins;
}
