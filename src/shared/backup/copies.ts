import type { ErpExecutor } from '../db/executor';

/** What is lost with this computer, where that is more than a day's work. */
export interface MissingCopy {
  /** Until when a copy elsewhere has the books. Null when there is none. */
  since: string | null;
  /** How to get one, in sentences. */
  way: string;
}

const DAY_MS = 24 * 60 * 60 * 1000;

/** Whether to tell that no other copy has what came after `since`, so that nobody loses more than a day's work. */
export async function isMoreThanADay(since: string | null, exec: ErpExecutor, now: number): Promise<boolean> {
  const from = since === null ? await beginningOf(exec) : Date.parse(since);
  return now - from > DAY_MS;
}

/** When the first records of the books were made, or changed for the last time. */
async function beginningOf(exec: ErpExecutor): Promise<number> {
  const [first] = await exec.query<{ version: number | null }>(
    'SELECT min(version) AS version FROM (SELECT version FROM records WHERE version > 0 LIMIT 1000)',
  );
  return first?.version ? first.version / 1000 : Infinity;
}
