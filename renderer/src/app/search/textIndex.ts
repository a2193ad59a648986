/** Texts that are searched together. One long string is read from end to end far faster than many short ones. */
interface TextIndex {
  /**
   * Reports each text that answers the query, in order, with its score. The query comes in lower case. Texts that score
   * less than `least` may be left out.
   */
  find(query: string, report: (place: number, score: number) => void, least?: number): void;
}

const BETWEEN = '\0';
const SCORES = { same: 100, begins: 70, contains: 45 };

export function createTextIndex(texts: readonly string[]): TextIndex {
  const all = `${BETWEEN}${texts.join(BETWEEN)}${BETWEEN}`.toLowerCase();
  // Where each text ends. Lower case can be longer, so this is read from the outcome.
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
 * How well a text answers a query: the same, begins with it, contains it, or 0. The query comes trimmed and in lower
 * case.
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
