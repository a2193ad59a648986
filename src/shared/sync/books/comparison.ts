// The first sync after a backup has taken the place of books that couldn't say what the service has.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { linkedCloudBooks } from '../cloudBooks';
import { num } from '../../records/values';
import { noted } from '../../db/noted';
import { tellGone } from './differences';
import { baseOf } from './merge';
import { MOST_UNASKED, knownAs, rowsIn, type Known, type SharedRecord } from './pack';
import { laterThan, take } from './take';
import { keepTaxReport } from './taxReports';

/** In `app_kv`: the name of the shared books that have to follow these, until all of them have been compared. */
export const COMPARES = 'sync.compares';

/** The key in `app_kv` of the time at which these books went back to a backup. */
export const WENT_BACK = 'sync.wentBack';

/** The user's answer was about the books of that name, and about no others. */
export async function isComparisonDue(exec: ErpExecutor): Promise<boolean> {
  const due = await noted(exec, COMPARES);
  return due !== null && due === (await linkedCloudBooks(exec));
}

/** Stands in for `take` meanwhile: these books hold, and the service hears of what it has otherwise. */
export async function holdAgainst(exec: ErpExecutor, record: SharedRecord): Promise<void> {
  const { uid, table, version, body, came = 0 } = record;
  const [now, wentBack] = [Date.now() * 1000, num(await noted(exec, WENT_BACK))];
  // If the clock was ahead at the restore, nobody knows, and nothing is undone that somebody may have done since.
  const isSince = came > wentBack || wentBack > now;
  const known = await knownAs(exec, uid);
  // Another till has gone back to it, and nobody knows whether these books had heard of that.
  if (body?.restored) return take(exec, record);
  if (isSince) {
    if (known) await exec.writeTx(undoBefore(record, known, wentBack));
    return take(exec, record);
  }
  const isBehind = known?.version && known.version < version;
  const own = isBehind ? laterThan(version) : known?.version || (body ? version + MOST_UNASKED + 1 : version);
  await exec.writeTx([
    ...(table === 'sales' && body && !known ? [tellGone('sales', new Date(wentBack / 1000))] : []),
    ...keepTaxReport(record),
    {
      sql: `INSERT INTO records (uid, record_table, version, gone, told, base, restored) VALUES (?, ?, ?, 1, ?, ?, ?)
        ON CONFLICT (uid) DO UPDATE SET version = max(version, excluded.version), told = excluded.told, base = excluded.base,
          restored = max(restored, excluded.restored)`,
      params: [uid, table, own, version, baseOf(record), isBehind ? own : 0],
    },
  ]);
}

/** What somebody has edited since then began with what the restore has undone. So these books count as an edit of that, too. */
function undoBefore({ uid, body }: SharedRecord, known: Known, wentBack: number): SqlStatement[] {
  const [[began], from] = [rowsIn(body?.began), num(body?.from)];
  if (!began || known.gone || from <= known.version) return [];
  const sql = "UPDATE records SET version = ?, told = ?, base = json_object('told', json(?)) WHERE uid = ?";
  return [{ sql, params: [Math.max(from + 1, wentBack), from, JSON.stringify(began), uid] }];
}
