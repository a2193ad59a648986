import type { Need } from './needs';

/** Who may also import lists, and so is held to no allowance. */
export const IMPORTS: Need = ['utilities.edit'];

const HOUR_MS = 3_600_000;
/**
 * In letters, two thousand bills. With a script, somebody who may only sell could otherwise enter so much over a weekend that
 * nobody can open the books any more.
 */
const MOST_IN_AN_HOUR = 2_000_000;
/** What somebody may enter at once after a start. One who starts TAVO again and again comes to some thousand bills more. */
const LONGEST_DOCUMENT = 350_000;
/** A new record takes as much room in the books as a small bill, however short it is. */
const SHORTEST_RECORD = 1000;

export const TOO_MUCH = 'Nothing was saved: this is more than anybody enters by hand. Ask the owner to import it.';

/** Counts what people enter who may import nothing. `since` and `now` are in milliseconds, by the same clock. */
export class EnteredByHand {
  private left = LONGEST_DOCUMENT;

  constructor(private since: number) {}

  /** Answers whether so much more may be stored now, and counts it then. */
  allows(length: number, now: number, isNew = true): boolean {
    const most = Math.min(MOST_IN_AN_HOUR, this.left + ((now - this.since) / HOUR_MS) * MOST_IN_AN_HOUR);
    const rest = most - (isNew ? Math.max(length, SHORTEST_RECORD) : length);
    if (rest < 0) return false;
    [this.left, this.since] = [rest, now];
    return true;
  }
}
