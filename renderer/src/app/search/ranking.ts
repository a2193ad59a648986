/** In the window's own language, `localeCompare` is several times as fast as a collator. */
export const byLabel = (a: string, b: string): number => a.localeCompare(b);

interface Ranked<Hit> {
  score: number;
  label: string;
  hit: Hit;
}

/** Keeps the best hits of all that are offered, up to `limit`. Hits of the same score are sorted by label. */
export function createRanking<Hit>(limit: number) {
  const best: Ranked<Hit>[] = [];
  const last = (): Ranked<Hit> | undefined => (best.length < limit ? undefined : best.at(-1));
  return {
    best,
    /**
     * The least score with which a hit can still get among the best, if its label doesn't come before `earliest`. Hits
     * below it needn't be offered. It relies on the scores of records being whole numbers.
     */
    neededFrom(earliest: string): number {
      const worst = last();
      if (!worst) return 1;
      return byLabel(earliest, worst.label) < 0 ? worst.score : Math.floor(worst.score) + 1;
    },
    offer(score: number, label: string, hit: Hit): void {
      const comesAfter = (other: Ranked<Hit>): boolean =>
        other.score < score || (other.score === score && byLabel(label, other.label) < 0);
      const worst = last();
      if (worst && !comesAfter(worst)) return;
      const place = best.findIndex(comesAfter);
      best.splice(place < 0 ? best.length : place, 0, { score, label, hit });
      best.length = Math.min(best.length, limit);
    },
  };
}
