// A restore puts earlier books in the place of later ones, which are attached as `replaced`. Both know each record by its
// lasting name, so what goes back gets a new version, and the other tills hear of it like of any change.
import { chunksOf } from '#basics/parts';
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import { HEARD, LAST_VERSION } from '../../db/migrations/records';
import { CLOUD_BOOKS_KEY } from '../../erp/write/stock';
import { num } from '../../records/values';
import { haveSameCloudBooks, linkedCloudBooks } from '../cloudBooks';
import { note, noted } from '../../db/noted';
import { COMPARES, WENT_BACK } from './comparison';
import { heardOf, keepCounts } from './counts';
import { tellDifferences } from './differences';
import { MARK, PART_CAME } from './exchange';
import { IN_TURN } from './forms';
import { MOST_UNASKED, pack, type Known } from './pack';
import { keepFormer, laterThan, take } from './take';

/** SQL for whether the backup was made in the replaced books. */
const IS_FROM_HERE =
  "EXISTS (SELECT 1 FROM main.app_kv JOIN replaced.app_kv USING (key, value) WHERE key = 'books.name')";

/** The same, before these had their records named. It has just been brought up to date. */
const IS_FROM_BEFORE = `${IS_FROM_HERE}
  AND (SELECT applied_at FROM main._migrations WHERE name = '0056_records.sqm')
    > (SELECT applied_at FROM replaced._migrations WHERE name = '0056_records.sqm')`;

/** What such a backup hadn't sent yet has got another name than in the replaced books, and counts as edited just now. */
export const RECOGNISE_EARLIER = `
UPDATE main.records SET uid = theirs.uid FROM replaced.records AS theirs
WHERE ${IS_FROM_BEFORE} AND theirs.record_table = records.record_table AND theirs.key = records.key
  AND records.uid NOT IN (SELECT uid FROM replaced.records) AND theirs.uid NOT IN (SELECT uid FROM main.records);
UPDATE main.records SET version = theirs.version - 1 FROM replaced.records AS theirs
WHERE ${IS_FROM_BEFORE} AND theirs.uid = records.uid AND theirs.version < records.version;`;

/**
 * Where only the service can tell. What it knows of a record holds over such a backup, which says nothing of when it was
 * edited. Answers whether the books are such a backup: then they have to hear all of the service once more.
 */
export async function yieldIfEarlier(exec: ErpExecutor): Promise<boolean> {
  if ((await noted(exec, MARK)) !== null || (await linkedCloudBooks(exec)) === null) return false;
  // What it hadn't sent got the time of its update as its version, just now. Of others the service knows the time.
  const sql = `UPDATE main.records SET version = 1 WHERE told = 0 AND version / 1000000 >
    (SELECT unixepoch(applied_at) - 3600 FROM main._migrations WHERE name = '0056_records.sqm')`;
  await exec.writeTx([{ sql }]);
  return true;
}

/** The key in `app_kv` of the latest version in the backup that these books went back to. */
const WENT_BACK_TO = 'sync.wentBackTo';

/** SQL for the versions in which restores of any till have removed records. */
const RESTORES = "SELECT version FROM replaced.records WHERE uid >= 'restore.' AND uid < 'restore/'";

/** SQL for records of the backup that an earlier restore has removed or put back, and nobody has touched since. */
export const UNDONE_BY_RESTORE = `main.records AS own JOIN replaced.records AS theirs USING (uid)
  WHERE (theirs.version = theirs.restored OR theirs.gone AND theirs.version IN (${RESTORES})) AND iif(theirs.gone, NOT own.gone,
    own.version > (SELECT CAST(value AS INTEGER) FROM replaced.app_kv WHERE key = '${WENT_BACK_TO}'))`;

/** What a restore has undone isn't a later change of the shop's. So a backup that still holds it brings it back, whole. */
export const BRING_BACK_UNDONE: SqlStatement = {
  sql: `UPDATE main.records SET version = undone.version + 1, base = NULL
    FROM (SELECT uid, theirs.version FROM ${UNDONE_BY_RESTORE}) AS undone WHERE undone.uid = records.uid`,
};

/** SQL for records of some books that are later there than in the others, or only there. */
export const laterIn = (books: 'main' | 'replaced'): string => {
  const others = books === 'main' ? 'replaced' : 'main';
  return `${books}.records AS later
    WHERE version > coalesce((SELECT version FROM ${others}.records AS known WHERE known.uid = later.uid), 0)`;
};

/** Has all tills follow the restored books, except in what the replaced ones had never heard of. */
export async function goBack(exec: ErpExecutor): Promise<void> {
  const [last] = await exec.query<{ told: number }>('SELECT max(abs(told)) AS told FROM replaced.records');
  const heard = num(last?.told) + MOST_UNASKED;
  const now = laterThan(heard);
  const [latest] = await exec.query<{ version: number }>('SELECT max(version) AS version FROM main.records');
  await exec.writeTx([
    {
      sql: `UPDATE main.records SET version = max(theirs.version + 1, ?) FROM replaced.records AS theirs
        WHERE theirs.uid = records.uid AND theirs.version > records.version`,
      params: [now],
    },
    {
      // Later than all that was heard here. Another till that has gone back since keeps what its own backup holds.
      sql: `INSERT INTO main.records (uid, record_table, version, gone)
        SELECT uid, record_table, iif(gone, version, max(version, ?) + 1), 1 FROM replaced.records
        WHERE version > 0 AND uid NOT IN (SELECT uid FROM main.records)`,
      params: [heard],
    },
    ...TAKE_OVER_TOLD,
    {
      sql: `UPDATE main.records SET restored = records.version FROM replaced.records AS theirs
        WHERE theirs.uid = records.uid AND records.gone AND NOT theirs.gone`,
    },
    note(WENT_BACK_TO, String(num(latest?.version))),
    // By this another till knows what was removed by the restore, and not by somebody.
    markRestore(heard + 1),
    ...noteWentBack(now),
  ]);
}

/** Takes over what the replaced books have in a later version, or alone. */
export async function keepLater(exec: ErpExecutor, replaced: ErpExecutor): Promise<void> {
  // On a new computer, what was sold before the restore had to be entered there, too. It becomes one with what the backup has,
  // as between tills that were used alone.
  if (
    !(await haveSameCloudBooks(exec, replaced)) &&
    !(await isAny(exec, 'main.records JOIN replaced.records USING (uid)'))
  )
    await exec.writeTx([{ sql: 'UPDATE main.records SET told = 0' }]);
  // Later counts there knew of it, also if the backup hadn't sent it yet.
  const isKnownThere = 'version <> told AND (uid, version) IN (SELECT uid, version FROM replaced.records)';
  await exec.writeTx([{ sql: `UPDATE main.records SET told = version WHERE ${isKnownThere}` }]);
  // Where both have edited a record since they had the same, each edit may hold in part.
  const later = await exec.query<Known>(
    `SELECT * FROM ${laterIn('replaced')} OR EXISTS (SELECT 1 FROM main.records AS edited
      WHERE edited.uid = later.uid AND base IS NOT NULL AND edited.version <> abs(edited.told) AND later.version > abs(edited.told)) ORDER BY key`,
  );
  const heard = await heardOf(
    exec,
    later.map(({ uid, record_table, version }) => ({ uid, table: record_table, version, body: null })),
  );
  const AT_ONCE = 500;
  for (const { table, gone } of IN_TURN) {
    const records = later.filter((one) => one.record_table === table && one.gone === gone);
    for (const some of chunksOf(records, AT_ONCE))
      for (const { body, ...record } of await pack(replaced, some)) {
        // Whoever enters an item once more says of its stock what suits the sale. The backup knows it.
        await take(exec, { ...record, body: body && { ...body, counted: 0 } });
        await keepFormer(exec, { ...record, body });
      }
  }
  // What a count in the backup didn't know of is settled with what has come, as in a sync.
  if (heard) await keepCounts(exec, heard);
  await tellDifferences(exec);
  await exec.writeTx(TAKE_OVER_TOLD);
}

/** SQL for edits that only the backup may have, though the replaced books hold later versions of their records. */
export const EDITED_APART = `main.records AS own JOIN replaced.records AS theirs USING (uid)
  WHERE own.version <> abs(own.told) AND own.base IS NOT NULL AND theirs.version > own.version
    AND NOT own.gone AND NOT ${IS_FROM_HERE}`;

/**
 * What the backup hadn't sent yet may have been sent since, unless its till is lost. Then whatever is later was edited in it. If that
 * has something otherwise, the user reads it.
 */
export const DOUBT_EDITED: SqlStatement = {
  sql: `UPDATE main.records SET base = json_set(base, '$.isDoubtful', 1)
    WHERE version <> abs(told) AND gone = 0 AND base IS NOT NULL`,
};

/** Or what the backup had deleted would come back with all that has ever used it, which this till is told anew. */
export const FORGET_DELETED: SqlStatement = {
  sql: 'UPDATE main.records SET base = NULL WHERE version <> abs(told) AND gone = 1',
};

/** Somebody may have changed the backup so that nothing could be told after it. This leaves room for all that is ever entered. */
const LATEST = LAST_VERSION / 2;
export const LEAVE_ROOM: readonly SqlStatement[] = [
  { sql: `UPDATE main.records SET version = ${LATEST} WHERE version > ${LATEST}` },
  { sql: `DELETE FROM main.app_kv WHERE key = '${HEARD}' AND CAST(value AS INTEGER) > ${LATEST}` },
];

/** Whether books have ever been shared with TAVO's own service. */
export const hasHeard = (exec: ErpExecutor): Promise<boolean> =>
  isAny(exec, 'app_kv WHERE key IN (?, ?)', [MARK, COMPARES]);

/** Whether all has come since then that the service had. */
export const hasHeardAll = async (exec: ErpExecutor): Promise<boolean> =>
  (await hasHeard(exec)) && (await noted(exec, PART_CAME)) === null;

const NOTES = `('${MARK}', '${COMPARES}', '${WENT_BACK}', '${WENT_BACK_TO}', '${CLOUD_BOOKS_KEY}')`;

/** The replaced books know best what the service has. */
const TAKE_OVER_TOLD: readonly SqlStatement[] = [
  'UPDATE main.records SET told = -abs(told) WHERE told > 0 AND uid NOT IN (SELECT uid FROM replaced.records)',
  `UPDATE main.records SET (told, base, restored) = (theirs.told, theirs.base, theirs.restored)
    FROM replaced.records AS theirs WHERE theirs.uid = records.uid
      AND (theirs.told, theirs.base, theirs.restored) IS NOT (records.told, records.base, records.restored)`,
  `DELETE FROM main.app_kv WHERE key IN ${NOTES}`,
  `INSERT INTO main.app_kv (key, value) SELECT key, value FROM replaced.app_kv WHERE key IN ${NOTES}`,
].map((sql) => ({ sql }));

/** The same where nobody knows what the service has: the first sync then compares it with the restored books. */
export const goBackLater = (cloudBooks: string): SqlStatement[] => [
  note(MARK, null),
  { sql: 'UPDATE main.records SET told = -abs(told) WHERE told > 0' },
  note(COMPARES, cloudBooks),
  ...noteWentBack(laterThan(0)),
];

const noteWentBack = (now: number): SqlStatement[] => [
  note(WENT_BACK, String(now)),
  { sql: 'UPDATE main.records SET restored = max(version, ?) WHERE gone = 0', params: [now] },
  // Whoever has heard of it knows of this restore, and may go back further.
  markRestore(now),
];

/** A deletion of nothing, which all tills hear of. */
const markRestore = (version: number): SqlStatement => ({
  sql: "INSERT INTO main.records (uid, record_table, version, gone) VALUES ('restore.' || lower(hex(randomblob(8))), 'units', ?, 1)",
  params: [version],
});
