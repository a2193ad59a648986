// The cloud service may have been restored from an older copy of its folder. What it has lost since, the shop's tills
// still have. Each of them sends that again under names that all of them give it, so that no record comes back twice.
import type { SqlStatement } from '../db/executor';
import { LOAN_ENTRY_TYPE } from '../erp/codes';
import { DELETED_TAVO_SOURCE, DELETED_TAVO_TYPE as DELETED, type DeletionSource } from '../erp/write/deletions';
import { isPlainObject } from '../settings/merge';
import { SYNC_USER } from './linkCreate';
import { LOST_VERSION, lostNames, type CloudLoss, type HeldRecord } from './lostRecords';
import { FORMER_KEY } from './formerKeys';
import { heardOf, isKnownLoss, latestOf, noteLoss } from './heard';
import { alsoEdited } from './restored/undo';
import type { SyncRun } from './run';
import { SYNCED, WAITING_FOR_PULL, deletionTypeOf, keyOf, type SyncedTable } from './sharing';
import { BANK_ENTRY_STANDALONE, LOAN_SETTLEMENT_PENDING } from './unsent';

/** What the service calls a kind of record, if that isn't the table's name. */
const KINDS: Partial<Record<SyncedTable, string>> = {
  bank_go: 'entries',
  shared_users: 'users',
  custom_roles: 'roles',
};

/** The cursors of the lists that have another name than at the service. */
const CURSORS: Partial<Record<string, string>> = {
  entries: 'bank_go',
  'payments-out': 'payments_out',
  roles: 'custom_roles',
};

const TABLES = Object.keys(SYNCED) as SyncedTable[];

/** Has all sent again that the service has lost. From then on the rows' own states say what is due. */
export async function bringBackLost(run: SyncRun, loss: CloudLoss): Promise<void> {
  if (await isKnownLoss(run, loss.until)) return;
  run.log.warn(`sync: the cloud has lost what it was sent after ${loss.since}, so that goes up again`);
  const held = new Map<SyncedTable, Held[]>();
  for (const table of TABLES) {
    const records = await heldBy(run, table, loss);
    if (records) held.set(table, records);
  }
  await run.inTurn((exec) =>
    exec.writeTx([
      ...setLostIdsApart([...held.keys()], loss),
      ...[...held].flatMap(([table, records]) => compare(table, JSON.stringify(records), loss)),
      ...FORGET_LOST_IDS,
      noteLoss(loss.until),
    ]),
  );
}

interface Held extends Pick<HeldRecord, 'id' | 'was' | 'gone' | 'version'> {
  /** Under which id this till knows it. Lost ids are negative here. */
  known: number;
  /** Whether this till has pulled the record. If it isn't here any more, it was deleted. */
  seen: boolean;
}

/** What the service has of a table; null where it wants nothing from this user. */
async function heldBy(run: SyncRun, table: SyncedTable, { since, last_id }: CloudLoss): Promise<Held[] | null> {
  const all: Held[] = [];
  const heard = await heardOf(run);
  // The list of users comes whole each time.
  const heardIn = (list: string) => (list === 'users' ? latestOf(heard) : (heard[CURSORS[list] ?? list] ?? ''));
  for (;;) {
    const after = all.at(-1)?.id ?? 0;
    const query = { kind: KINDS[table] ?? table, since, last_id: String(last_id), after: String(after) };
    const answer = await run.request(`/api/sync/held-records?${new URLSearchParams(query).toString()}`);
    if (!isPlainObject(answer) || !Array.isArray(answer.records)) return null;
    const records = answer.records as HeldRecord[];
    if (records.length === 0) return all;
    for (const { id, was, replaces, gone, list, stamp, version } of records) {
      const known = was === null ? (id > last_id && replaces) || id : -was;
      const seen = id <= last_id && stamp <= heardIn(list);
      all.push({ id, was, known, gone, version: version > since ? version : since, seen });
    }
  }
}

const HELD = `(SELECT value ->> 'id' AS id, value ->> 'was' AS was, value ->> 'known' AS known,
  value ->> 'gone' AS gone, value ->> 'version' AS version, value ->> 'seen' AS seen FROM json_each(?)) AS held`;

/**
 * Whether a note of a deletion has the cloud's id. Once it was told, only its number or what has replaced it says so.
 * Other notes have the key of a row that was never sent.
 */
const NAMES_CLOUD_ID = '(sync = 0 OR reference IS NOT NULL OR replaced_by IS NOT NULL)';

/** Turns them negative. Lost ids were given out again, so none may stay in its place while other records get theirs. */
const setLostIdsApart = (tables: readonly SyncedTable[], { last_id }: CloudLoss): SqlStatement[] => [
  {
    sql: `UPDATE deleted_tavo SET del_id = -del_id WHERE del_id > ? AND ${NAMES_CLOUD_ID}`,
    params: [last_id],
  },
  { sql: 'UPDATE unanswered_creates SET replaces = -replaces WHERE replaces > ?', params: [last_id] },
  { sql: 'UPDATE product_deletes SET sync = 1 WHERE sync = 0 AND remote_product_id > ?', params: [last_id] },
  {
    sql: `DELETE FROM app_kv WHERE (key GLOB '${WAITING_FOR_PULL}*' OR key GLOB '${FORMER_KEY}*')
      AND CAST(substr(key, length(rtrim(key, '0123456789')) + 1) AS INTEGER) > ?`,
    params: [last_id],
  },
  ...tables.map((table) => ({
    sql: `UPDATE ${table} SET remote_id = -remote_id WHERE remote_id > ?`,
    params: [last_id],
  })),
];

const FORGET_LOST_IDS: readonly SqlStatement[] = [
  { sql: 'UPDATE deleted_tavo SET del_id = 0, sync = 1 WHERE del_id < 0' },
  { sql: 'UPDATE unanswered_creates SET replaces = NULL WHERE replaces < 0' },
];

/** Marks what the service lacks of a table as new, edited or deleted. */
function compare(table: SyncedTable, held: string, loss: CloudLoss): SqlStatement[] {
  const { changedAt, keepsRemoved } = SYNCED[table];
  return [
    {
      sql: `UPDATE ${table} SET remote_id = held.id FROM ${HELD} WHERE ${table}.remote_id = -held.was`,
      params: [held],
    },
    {
      sql: `UPDATE unanswered_creates SET replaces = held.id FROM ${HELD}
        WHERE record_table = '${table}' AND unanswered_creates.replaces = -held.was`,
      params: [held],
    },
    ...(changedAt ? [markEdited(table, changedAt, held)] : []),
    ...(table === 'units' ? [SEND_CONVERSIONS] : []),
    ...(keepsRemoved ? dismissAgain(table, held) : reportDeletions(table, held, loss)),
    ...sendLost(table, loss),
  ];
}

/** The cloud's copy of a row is the older one if its version is. */
const markEdited = (table: SyncedTable, changedAt: string, held: string): SqlStatement => ({
  sql: `UPDATE ${table} SET synced_last_updated = '${LOST_VERSION}'${alsoEdited(table, '0')} FROM ${HELD}
    WHERE ${table}.remote_id = held.id AND NOT held.gone AND ${table}.sync = 1
      AND ${table}.${changedAt} IS ${table}.synced_last_updated
      AND replace(replace(${table}.${changedAt}, 'T', ' '), 'Z', '') > held.version`,
  params: [held],
});

const SEND_CONVERSIONS: SqlStatement = {
  sql: `UPDATE unit_conversions SET unsent = 1 WHERE EXISTS (
    SELECT 1 FROM units WHERE id IN (big_unit_id, small_unit_id) AND synced_last_updated = '${LOST_VERSION}')`,
};

/** Has the rows with a lost id sent as new ones, under the name that all tills give them. */
function sendLost(table: SyncedTable, loss: CloudLoss): SqlStatement[] {
  const type = deletionTypeOf(table);
  const source: DeletionSource | null = type ? DELETED_TAVO_SOURCE[type] : null;
  const typeOfRow =
    table === 'bank_go'
      ? `iif(bank_go.type IS ${LOAN_ENTRY_TYPE} OR ${LOAN_SETTLEMENT_PENDING}, ${DELETED.loanTxn}, ${DELETED.moneyTxn})`
      : (type ?? 'NULL');
  return [
    {
      sql: `INSERT OR REPLACE INTO unanswered_creates (record_table, local_id, client_uid, deleted_as, reference, replaces)
        SELECT '${table}', ${keyOf(table)}, ? || -remote_id, ${typeOfRow}, ${source?.reference ?? 'NULL'}, (
          SELECT max(del_id) FROM deleted_tavo AS earlier
          WHERE earlier.sync = 0 AND +earlier.type IS ${type ?? 'NULL'} AND earlier.replaced_by = ${table}.${keyOf(table)})
        FROM ${table} WHERE remote_id < 0`,
      params: [lostNames(loss)],
    },
    { sql: `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE remote_id < 0` },
  ];
}

/** Whoever was dismissed since may sign in again until the service hears of it. */
const dismissAgain = (table: SyncedTable, held: string): SqlStatement[] => [
  { sql: `DELETE FROM ${table} WHERE deleted = 1 AND remote_id < 0` },
  {
    sql: `INSERT INTO ${table} (local_id, name, permissions, deleted, sync, remote_id)
      SELECT 'dismissed ' || held.id, '', '{}', 1, 1, held.id FROM ${HELD}
      WHERE NOT held.gone AND held.was IS NULL AND held.seen AND NOT EXISTS (SELECT 1 FROM ${table} WHERE remote_id = held.id)`,
    params: [held],
  },
];

/** Has the cloud delete again what was deleted or replaced after this till had pulled it. */
function reportDeletions(table: SyncedTable, held: string, loss: CloudLoss): SqlStatement[] {
  const type = deletionTypeOf(table);
  if (type === undefined) return [];
  const key = keyOf(table);
  const notes = `deleted_tavo AS note WHERE +note.type IN (${(SYNCED[table].deletedAs ?? []).join(', ')})`;
  const noteOfHeld = `${notes} AND note.del_id = held.known AND (note.del_id < 0 OR ${NAMES_CLOUD_ID})`;
  // Only the new form of a sale or purchase waits until the old one is reported with it.
  const isDocument = table === 'sales' || table === 'purchases';
  const successor = `(SELECT max(${key}) FROM ${table} WHERE (remote_id < 0 OR remote_id IS NULL AND sync = 0)
    AND ${key} IN (SELECT note.replaced_by FROM ${noteOfHeld}))`;
  const hasCloudId = table === 'bank_go' ? `(${BANK_ENTRY_STANDALONE} OR ${LOAN_SETTLEMENT_PENDING})` : '1';
  return [
    {
      sql: `INSERT INTO deleted_tavo (user_id, del_id, type, replaced_by)
        SELECT ${SYNC_USER}, held.id, ${type}, ${isDocument ? successor : 'NULL'} FROM ${HELD}
        WHERE NOT held.gone
          AND (held.seen OR EXISTS (SELECT 1 FROM ${noteOfHeld}))
          AND NOT EXISTS (SELECT 1 FROM ${table} WHERE remote_id = held.id)
          AND NOT EXISTS (SELECT 1 FROM ${notes} AND note.sync = 0 AND note.del_id = held.id)
          AND NOT EXISTS (SELECT 1 FROM unanswered_creates JOIN ${table} ON ${key} = local_id
            WHERE record_table = '${table}' AND replaces = held.id)
          -- The record may be one of these.
          AND NOT EXISTS (SELECT 1 FROM ${table} WHERE sync = 1 AND remote_id IS NULL AND ${hasCloudId})`,
      params: [held],
    },
    {
      // Another till may still bring back what was deleted here. Then the pull knows it by this name, and has it deleted.
      sql: `INSERT OR IGNORE INTO unanswered_creates (record_table, local_id, client_uid, deleted_as)
        SELECT '${table}', lost.id, ? || -lost.id, lost.type FROM (
          SELECT del_id AS id, type FROM ${notes} AND del_id < 0
          UNION SELECT replaces, deleted_as FROM unanswered_creates WHERE record_table = '${table}' AND replaces < 0
        ) AS lost WHERE NOT EXISTS (SELECT 1 FROM ${table} WHERE remote_id = lost.id)
          AND lost.id NOT IN (SELECT -held.was FROM ${HELD} WHERE held.was IS NOT NULL)`,
      params: [lostNames(loss), held],
    },
  ];
}
