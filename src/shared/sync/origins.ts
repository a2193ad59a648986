// Rows that come out of a backup may have been sent since it was made, and changed or deleted. So each new record goes up
// with a name that every copy of the books gives it. By that the cloud recognises it, and lets what was done later stand.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import { num, str } from '../records/values';
import type { AttachedBooks } from './cloudBooks';
import { lastKeysIn, notedDevices, type LastKeys } from './firstDevice';
import type { OriginExtensions } from './protocolExtensions';
import { SYNCED, editTimeOf, keyOf, type SyncedTable } from './sharing';
import { NAME_BOOKS_ANEW, nameOf } from './sameBooks';
import { isAnyDeletionWaiting, isEdited, isNew } from './unsent';

const KEY = 'books.origins';

/** Books that a restore has put in the place of others. */
interface Origin {
  name: string;
  /** Rows up to these keys were made in them, unless an earlier origin has them too. */
  lastKeys: LastKeys;
  /** When they were restored, if what they had not sent gives way to later changes. */
  yieldsAt?: string;
}

/**
 * In `app_kv`, before the table and key of a row that the backup had not sent: the time of its latest edit. If the row
 * still has that, nobody has edited it since the restore, whatever the clocks of the two computers say.
 */
const UNSENT = 'books.unsent.';

const FORGET_UNSENT: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key GLOB ?', params: [`${UNSENT}*`] };

const NOTE_UNSENT = (Object.keys(SYNCED) as SyncedTable[]).flatMap((table): SqlStatement[] => {
  const [key, time] = [keyOf(table), editTimeOf(table)];
  if (!time) return [];
  const where = `${time} IS NOT NULL AND (${isNew(table)} OR ${isEdited(table)})`;
  return [
    {
      sql: `INSERT INTO app_kv (key, value) SELECT '${UNSENT}${table}.' || ${key}, ${time} FROM ${table} WHERE ${where}`,
    },
  ];
});

/** Names the restored books anew, and notes which of their rows they had before. */
export async function nameRestoredBooks(exec: ErpExecutor, answer: 'undo' | 'keep'): Promise<SqlStatement[]> {
  const earlier = (await originsIn(exec)).map(({ yieldsAt: _, ...origin }) => origin);
  const origin: Origin = {
    name: await presentName(exec),
    lastKeys: await lastKeysIn(exec),
    ...(answer === 'keep' && { yieldsAt: new Date().toISOString() }),
  };
  const value = JSON.stringify([...earlier, origin]);
  return [
    NAME_BOOKS_ANEW,
    { sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)', params: [KEY, value] },
    FORGET_UNSENT,
    ...NOTE_UNSENT,
  ];
}

/** The fields by which the cloud recognises a row that it may have from before a restore. */
export async function originOf(
  exec: ErpExecutor,
  table: SyncedTable,
  key: number,
  row: Readonly<Record<string, unknown>>,
): Promise<OriginExtensions> {
  const { changedAt, keepsRemoved } = SYNCED[table];
  if (keepsRemoved) return {};
  const origins = await originsIn(exec);
  const has = ({ lastKeys }: Origin, ownKey: number): boolean => ownKey <= (lastKeys[table] ?? 0);
  // An edited sale or purchase gets another key. Its number doesn't tell it: a new one may have that of a deleted one.
  const firstKey = num(row.first_id) || key;
  const self = changedAt ? key : `#${firstKey}`;
  const origin = origins.find((one) => has(one, firstKey));
  const made_as = `${origin?.name ?? (await presentName(exec))} ${self}`;
  const restored = origins.at(-1);
  if (!origin || !restored) return { made_as };
  const noted = `${UNSENT}${table}.${key}`;
  const [unsent] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [noted]);
  const isYielding =
    restored.yieldsAt && has(restored, key) && str(row[editTimeOf(table) ?? '']) === (unsent?.value ?? '');
  return {
    made_as,
    // Until then the cloud may still hold a record of that name that is to go.
    ...(!(await isAnyDeletionWaiting(exec, table)) && { in_backup: unsent?.value ?? str(origin.lastKeys[table]) }),
    ...(isYielding && { known_at: str(row.synced_last_updated) }),
  };
}

/** Whether this till has still to send the row that another one has sent out of a backup. */
export async function isSentByAnother(exec: ErpExecutor, table: SyncedTable, madeAs: unknown): Promise<boolean> {
  const firstKey = Number(/ #?(\d+)$/.exec(str(madeAs))?.[1]);
  if (!firstKey) return false;
  const key = (await keyToday(exec, table, firstKey)) ?? firstKey;
  const [row] = await exec.query(`SELECT * FROM ${table} WHERE ${keyOf(table)} = ? AND ${isNew(table)}`, [key]);
  return row !== undefined && (await originOf(exec, table, key, { ...row })).made_as === madeAs;
}

/** The key of an unsent sale or purchase that was edited since it had this one. */
async function keyToday(exec: ErpExecutor, table: SyncedTable, firstKey: number): Promise<number | undefined> {
  if (table !== 'sales' && table !== 'purchases') return undefined;
  // No index has the first keys, so it only looks where the document isn't under its first one.
  const [edited] = await exec.query<{ id: number }>(
    `SELECT id FROM ${table} WHERE NOT EXISTS (SELECT 1 FROM ${table} WHERE id = ?) AND ${isNew(table)} AND first_id = ?`,
    [firstKey, firstKey],
  );
  return edited?.id;
}

/** SQL for the name of a sale, which it has in every copy of the books that made it. */
export async function nameOfSale(exec: ErpExecutor, books: AttachedBooks): Promise<string> {
  const quoted = (name: string): string => `'${name.replaceAll("'", "''")}'`;
  const cases = (await originsIn(exec, books)).map(
    ({ name, lastKeys }) => `WHEN coalesce(sales.first_id, sales.id) <= ${lastKeys.sales ?? 0} THEN ${quoted(name)}`,
  );
  return `(CASE ${cases.join(' ')} WHEN 1 THEN ${quoted(await presentName(exec, books))} END || ' ' || sales.reference_no)`;
}

/** Whether the attached books go on from this backup or a later state of its books, and were never emptied since. */
export async function goesOnFromBackup(exec: ErpExecutor): Promise<boolean> {
  const [name, rows] = [await presentName(exec), Object.entries(await lastKeysIn(exec))];
  const holdsAll = (held: Partial<Record<string, number | null>>): boolean =>
    rows.every(([table, last]) => (last ?? 0) <= (held[table] ?? 0));
  return (await originsIn(exec, 'cloud')).some((origin) => origin.name === name && holdsAll(origin.lastKeys));
}

/** For books that are emptied. None of their rows is left. */
export const FORGET_ORIGINS: readonly SqlStatement[] = [
  { sql: 'DELETE FROM app_kv WHERE key = ?', params: [KEY] },
  FORGET_UNSENT,
];

async function originsIn(exec: ErpExecutor, books: AttachedBooks = 'main'): Promise<Origin[]> {
  const [noted] = await exec.query<{ value: string }>(`SELECT value FROM ${books}.app_kv WHERE key = ?`, [KEY]);
  return noted ? (JSON.parse(noted.value) as Origin[]) : [];
}

/** Books that were never restored have no name of their own, but only one device has them. */
const presentName = async (exec: ErpExecutor, books: AttachedBooks = 'main'): Promise<string> =>
  (await nameOf(exec, books)) ?? (await notedDevices(exec, books))?.present ?? '';
