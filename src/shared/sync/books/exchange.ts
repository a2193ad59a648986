// Shares the books with TAVO's own service, which keeps the latest version of each record in the order in which they came. A
// till takes in what has come since it last asked, and then sends what the service hasn't heard of. Whether that is new, from
// a restored backup, or lost by the service makes no difference.
import { chunksOf } from '#basics/parts';
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import { HEARD, LAST_VERSION } from '../../db/migrations/records';
import { UNASKED } from '../../erp/write/deletions';
import { isPlainObject } from '../../settings/merge';
import { note, noted } from '../../db/noted';
import { str } from '../../records/values';
import { CycleEnded, type SyncRun } from '../run';
import { COMPARES, holdAgainst, isComparisonDue } from './comparison';
import { byClockHere, heardOf, keepCounts } from './counts';
import { noteLateEntries, tellDifferences } from './differences';
import { IS_COUNTED, settleCounts } from './figures';
import { noteFormerNames } from './formerNames';
import { IN_TURN, isRecordTable, type RecordTable } from './forms';
import { noteSent } from './merge';
import { IS_DUE, pack, type Body, type Known, type SharedRecord } from './pack';
import { keepFormer, noteTold, take } from './take';

/** The calls of the service. */
export const RECORDS_PATH = '/api/books/records';

/** What has come after a mark. */
export interface Later {
  records: SharedRecord[];
  /** Where the next question goes on. It means something to this service only. */
  mark: string;
  more: boolean;
  /** The service doesn't know the mark, so it answers from the beginning: it is another one, or an older copy of itself. */
  anew: boolean;
}

/** In `app_kv`. It stands in the books, so a backup brings along up to where it has heard. */
export const MARK = 'sync.mark';

/** The till can't save a sale during a turn, so each is kept short. */
const AT_ONCE = 20;
/** It takes in what a shop does in a week or two in one turn, of some seconds, where a count depends on that. */
const MOST_HELD = 5000;
const SENT_AT_ONCE = 100;
const LONGEST_SENT = 2_000_000;
/** In bytes. No document that can be entered is longer, whatever its letters, and the service takes no more in one call. */
const LONGEST_RECORD = 60_000_000;
/** In `app_kv`, before the name of a record that is longer: the version and what it is called. To find that out takes long. */
const TOO_LONG = 'sync.tooLong.';
const IS_TOO_LONG = `app_kv.key = '${TOO_LONG}' || uid AND CAST(value AS INTEGER) = version`;

export async function shareBooks(run: SyncRun): Promise<void> {
  let place = { mark: (await run.inTurn((exec) => noted(exec, MARK))) ?? '', isKept: true };
  if (place.mark === '') await run.inTurn(settleCounts);
  place = await takeAll(run, place);
  for (;;) {
    const sent = await sendSome(run, place);
    if (!sent) return run.inTurn((exec) => tellTooLong(run, exec));
    // Another till was faster. What it has sent comes first, so that whoever comes second sees both.
    place = sent === place.mark ? await takeAll(run, place) : { ...place, mark: sent };
  }
}

/** How far the till has heard. Once something couldn't be stored, that isn't kept, and comes again in the next cycle. */
interface Place {
  mark: string;
  isKept: boolean;
}

async function takeAll(run: SyncRun, { mark: after, isKept }: Place): Promise<Place> {
  const isCompared = await run.inTurn(isComparisonDue);
  let hasCome = false;
  // What is new here comes last if this till is told anew what it knows. Else a customer who was deleted and added again would
  // become one with the deleted one, of whom the service tells later.
  let hasMet = false;
  const unknown: SharedRecord[] = [];
  // A bill that was corrected stands in a later answer than a count that knew it, so what a count may meet is taken in as a whole.
  const held: SharedRecord[] = [];
  for (;;) {
    const later = readLater(await run.request(`${RECORDS_PATH}?${new URLSearchParams({ after }).toString()}`));
    if (later.anew) hasMet = await run.inTurn((exec) => forgetTold(exec, later.records));
    const known = hasMet && (await run.inTurn((exec) => knownAmong(exec, later.records)));
    held.push(...(known ? later.records.filter(({ uid }) => known.has(uid)) : later.records));
    if (known) unknown.push(...later.records.filter(({ uid }) => !known.has(uid)));
    if (!later.more) held.push(...unknown.splice(0));
    const waits = later.more && !isCompared && held.length < MOST_HELD && (await run.inTurn(mayMeetCounts));
    const rest = waits ? [] : held.splice(0);
    // A backup waits for the whole of the books.
    if (after === '' && rest.length > 0)
      await run.inTurn((exec) => exec.writeTx([note(PART_CAME, String(Date.now()))]));
    while (rest.length > 0)
      await run.inTurn(async (exec) => {
        const heard = isCompared ? undefined : await heardOf(exec, rest);
        // What a count didn't know of is settled with what has come. Between the two nobody may count, nor the power fail.
        for (const record of rest.splice(0, heard ? rest.length : AT_ONCE))
          isKept = (await takeOne(run, exec, record, isCompared ? holdAgainst : take)) && isKept;
        if (heard) await keepCounts(exec, heard);
      });
    hasCome ||= later.records.length > 0;
    await run.inTurn(async (exec) => {
      if (!later.more && hasCome) await tellDifferences(exec);
      const latest = Math.max(0, ...later.records.map(({ version }) => version));
      const notes = [
        ...(latest > Date.now() * 1000 ? [heed(latest)] : []),
        ...(later.mark !== after && isKept && unknown.length + held.length === 0 ? [note(MARK, later.mark)] : []),
        ...(later.mark !== after ? [note(PART_CAME, later.more ? String(Date.now()) : null)] : []),
        ...(isCompared && !later.more ? [note(COMPARES, null)] : []),
      ];
      if (notes.length > 0) await exec.writeTx(notes);
    });
    after = later.mark;
    if (!later.more) return { mark: after, isKept };
  }
}

/** Whether this till has counted or moved stock since it last sent something. */
const mayMeetCounts = (exec: ErpExecutor): Promise<boolean> =>
  isAny(exec, `records WHERE ${IS_DUE} AND record_table IN ('sales', 'purchases', 'adjustments', 'products')`);

/**
 * From now on nothing counts as told. If the service has any record that is known here, its tills and this one have met before,
 * and where edits began is still known. Otherwise this till was used alone. Answers whether they have met.
 */
async function forgetTold(exec: ErpExecutor, theirs: readonly SharedRecord[]): Promise<boolean> {
  const haveMet = theirs.length === 0 || (await knownAmong(exec, theirs)).size > 0;
  await exec.writeTx([{ sql: `UPDATE records SET told = ${haveMet ? '-abs(told)' : '0'} WHERE told <> 0` }]);
  return haveMet;
}

async function knownAmong(exec: ErpExecutor, theirs: readonly SharedRecord[]): Promise<ReadonlySet<string>> {
  const known = await exec.query<{ uid: string }>(
    'SELECT uid FROM records WHERE version > 0 AND uid IN (SELECT value FROM json_each(?))',
    [JSON.stringify(theirs.map(({ uid }) => uid))],
  );
  return new Set(known.map(({ uid }) => uid));
}

/** One that can't be stored doesn't hold up the others. */
async function takeOne(run: SyncRun, exec: ErpExecutor, sent: SharedRecord, store: typeof take): Promise<boolean> {
  try {
    const record = byClockHere(sent);
    if (store === take) await noteLateEntries(exec, record);
    await store(exec, record);
    const { uid, body } = record;
    await keepFormer(exec, record);
    if (typeof body?.former_names === 'string') await exec.writeTx([noteFormerNames(uid, body.former_names)]);
    return true;
  } catch (error) {
    if (error instanceof CycleEnded) throw error;
    run.failed(`taking in ${sent.table} ${sent.uid}`, error);
    return false;
  }
}

/**
 * Sends one request of what the service hasn't heard of, and answers the mark after it: the same if it wasn't taken, null when
 * there is nothing left.
 */
async function sendSome(run: SyncRun, { mark: after, isKept }: Place): Promise<string | null> {
  const records = await run.inTurn(async (exec) => {
    const due = await dueRecords(run, exec);
    const notes = noteSent(due);
    if (notes.length > 0) await exec.writeTx(notes);
    return due;
  });
  if (records.length === 0) return null;
  const answer = await run.request(RECORDS_PATH, { method: 'POST', body: { after, records, sent: Date.now() * 1000 } });
  if (!isPlainObject(answer) || typeof answer.mark !== 'string') return after;
  const mark = answer.mark;
  await run.inTurn((exec) => exec.writeTx([...records.map(noteTold), ...(isKept ? [note(MARK, mark)] : [])]));
  return mark;
}

async function dueRecords(run: SyncRun, exec: ErpExecutor): Promise<SharedRecord[]> {
  const packed: SharedRecord[] = [];
  let length = 0;
  for (const { table, gone } of IN_TURN) {
    // In any other order, SQLite would go through all that was ever sent.
    const due = await exec.query<Known>(
      `SELECT * FROM records WHERE ${IS_DUE} AND record_table = ? AND gone = ?
        AND NOT EXISTS (SELECT 1 FROM app_kv WHERE ${IS_TOO_LONG}) ORDER BY records.rowid LIMIT ?`,
      [table, gone, SENT_AT_ONCE - packed.length],
    );
    if (await haveToldCounted(exec, table, due)) return dueRecords(run, exec);
    // Long documents fill a call before all of them are packed.
    for (const some of chunksOf(due, AT_ONCE))
      for (const record of await pack(exec, some)) {
        const own = new TextEncoder().encode(JSON.stringify(record)).length;
        if (own > LONGEST_RECORD) {
          const name = str(record.body?.name) || str(record.body?.reference_no) || 'Something that was deleted';
          await exec.writeTx([note(TOO_LONG + record.uid, `${record.version} ${name}`)]);
          continue;
        }
        length += own;
        if (length > LONGEST_SENT && packed.length > 0) return packed;
        packed.push(record);
      }
  }
  return packed;
}

async function tellTooLong(run: SyncRun, exec: ErpExecutor): Promise<void> {
  const found = await exec.query<{ uid: string; value: string }>(
    `SELECT uid, value FROM records CROSS JOIN app_kv ON ${IS_TOO_LONG} WHERE ${IS_DUE}`,
  );
  for (const { uid, value } of found)
    run.failed(
      `sending ${uid}`,
      new Error(`${value.slice(value.indexOf(' ') + 1)} is too long for the other tills. Shorten what is in it.`),
    );
}

/**
 * The first delivery or adjustment of an item counts it. A till that joins with a count of its own has to read that in the item's
 * record, which goes first. Answers whether there are such items.
 */
async function haveToldCounted(exec: ErpExecutor, table: RecordTable, due: readonly Known[]): Promise<boolean> {
  const [lines, of] = COUNTING[table] ?? [];
  if (!lines || due.length === 0) return false;
  const keys = JSON.stringify(due.map(({ key }) => key));
  const uncounted = `record_table = 'products' AND version = told AND base ->> '$.told.counted' IS NULL
    AND key IN (SELECT product_id FROM ${lines} WHERE ${of} IN (SELECT value FROM json_each(?)))
    AND EXISTS (SELECT 1 FROM products WHERE id = key AND ${IS_COUNTED})`;
  if (!(await isAny(exec, `records WHERE ${uncounted}`, [keys]))) return false;
  await exec.writeTx([{ sql: `UPDATE records SET version = ${UNASKED} WHERE ${uncounted}`, params: [keys] }]);
  return true;
}

const COUNTING: Partial<Record<RecordTable, readonly [lines: string, of: string]>> = {
  purchases: ['purchase_items', 'purchase_id'],
  adjustments: ['adjustment_items', 'adjustment_id'],
};

/** How many records the service hasn't heard of. */
export async function countDue(exec: ErpExecutor): Promise<number> {
  const [due] = await exec.query<{ count: number }>(`SELECT count(*) AS count FROM records WHERE ${IS_DUE}`);
  return due?.count ?? 0;
}

/** When the first change was made that the service hasn't heard of. Null when it has heard of all. */
export async function firstDue(exec: ErpExecutor): Promise<string | null> {
  const [due] = await exec.query<{ version: number | null }>(
    `SELECT min(version) AS version FROM records WHERE ${IS_DUE}`,
  );
  return due?.version ? new Date(due.version / 1000).toISOString() : null;
}

/** Where another till's clock is ahead, what is changed here from now on is later all the same. */
const heed = (version: number): SqlStatement => ({
  sql: `INSERT INTO app_kv (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = max(CAST(value AS INTEGER), ?)`,
  params: [HEARD, String(version), version],
});

/** In `app_kv`, while only a part of what the service has is here: when the latest part came. */
export const PART_CAME = 'sync.partCame';

/** For books that are emptied. The service then tells them all of it again. */
export const FORGET_MARK = note(MARK, null);

function readLater(answer: unknown): Later {
  if (!isPlainObject(answer) || !Array.isArray(answer.records) || typeof answer.mark !== 'string')
    throw new Error(
      'The service gave an answer that TAVO can’t read. Update TAVO on the computer that runs the service.',
    );
  // Taking them in may last.
  const now = Date.now() * 1000;
  return {
    records: answer.records
      .filter(isRecord)
      // A later version may know more kinds. Names in SQL only ever come from the tables.
      .filter(({ table }) => isRecordTable(table))
      .map((record) => ({ ...record, came: now - (record.age ?? Infinity) })),
    mark: answer.mark,
    more: answer.more === true,
    anew: answer.anew === true,
  };
}

/** Also of a kind that only a later version knows, which the service keeps for the tills that do. */
export const isRecord = (value: unknown): value is SharedRecord =>
  isPlainObject(value) &&
  typeof value.uid === 'string' &&
  value.uid !== '' &&
  value.uid.length <= 200 &&
  typeof value.table === 'string' &&
  value.table.length <= 200 &&
  Number.isSafeInteger(value.version) &&
  Number(value.version) > 0 &&
  Number(value.version) <= LAST_VERSION &&
  (value.body === null || isBody(value.body));

const isBody = (value: unknown): value is Body =>
  isPlainObject(value) &&
  Object.values(value).every(
    (one) =>
      one === null || typeof one === 'string' || typeof one === 'number' || (Array.isArray(one) && one.every(isBody)),
  );
