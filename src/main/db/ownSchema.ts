import Database from 'better-sqlite3';
import { READ_APPLIED, runMigrations, type AppliedMigration } from '#shared/db/migrations/migrate';
import { HEARD, LAST_VERSION } from '#shared/db/migrations/records';
import { LAST_SALE_NUMBER, SALE_NUMBERS_ELSEWHERE, SPENT_SALE_NUMBERS } from '#shared/erp/read/saleNumbers';
import { checksummedMigrations, forMigrations } from './migrate';

const NEWER = 'This backup was made by a newer version of TAVO. Update TAVO, then restore it.';
export const OTHER_VERSION = 'This backup was made by an incompatible version of TAVO.';
const FOREIGN =
  "The database in this backup isn't built the way TAVO builds it, so nothing was restored. Choose another backup.";

/** Fails unless a database from outside has just what its migrations make: a trigger could change any sale. */
export function assertOwnSchema(db: Database.Database): void {
  // A column may be an expression that takes days. So no row is read before it is known how its table is built.
  if (schemaOf(db, '_migrations') !== schemaAfter([], '_migrations')) throw new Error(FOREIGN);
  const applied = forMigrations(db).query<AppliedMigration>(READ_APPLIED);
  const known = new Map(checksummedMigrations().map((migration) => [migration.name, migration]));
  if (applied.some(({ name }) => !known.has(name))) throw new Error(NEWER);
  if (applied.some(({ name, checksum }) => known.get(name)?.checksum !== checksum)) throw new Error(OTHER_VERSION);

  // They run in the order in which this database got them, because the order of the columns follows from it.
  const migrations = applied.flatMap(({ name }) => known.get(name) ?? []);
  if (schemaOf(db) !== schemaAfter(migrations)) throw new Error(FOREIGN);
  // SQLite stores nothing more in a table whose rows have reached the last number. A new shop goes on from the numbers of
  // the one before it, and these may be as high as any that are carried over.
  if (db.prepare('SELECT 1 FROM sqlite_sequence WHERE seq > ?').get(2 * MOST_ROWS)) throw new Error(FOREIGN);
}

/**
 * Fails if a database that is up to date says that it was changed in a far future, or that the last sale has no next number. The
 * shop could change and sell nothing more, and these figures outlast any other restore.
 */
export function assertOwnFigures(db: Database.Database): void {
  const tooHigh = `SELECT 1 FROM records WHERE max(version, abs(told), restored) > ${LAST_VERSION}
    UNION ALL SELECT 1 FROM app_kv WHERE key = '${HEARD}' AND CAST(value AS REAL) > ${LAST_VERSION}
    UNION ALL SELECT 1 FROM app_kv, json_each(iif(json_valid(app_kv.value), app_kv.value, '[0.5]')) AS last
      WHERE app_kv.key IN ('${SALE_NUMBERS_ELSEWHERE}', '${SPENT_SALE_NUMBERS}') AND (last.type <> 'integer' OR last.value > ${LAST_SALE_NUMBER})`;
  if (db.prepare(tooHigh).get()) throw new Error(FOREIGN);
}

/** More than any shop has ever numbered. */
export const MOST_ROWS = 1e12;

function schemaAfter(migrations: Parameters<typeof runMigrations>[1], table?: string): string | undefined {
  const db = new Database(':memory:');
  try {
    runMigrations(forMigrations(db), migrations);
    return schemaOf(db, table);
  } catch {
    // No database can have had these migrations in this order.
    return undefined;
  } finally {
    db.close();
  }
}

/** SQLite's own statistics come and go. Built in any other way, they are a stranger's. */
const STATISTICS = [
  'CREATE TABLE sqlite_stat1(tbl,idx,stat)',
  'CREATE TABLE sqlite_stat4(tbl,idx,neq,nlt,ndlt,sample)',
];

/** Everything that the database or one table consists of, as one text. */
function schemaOf(db: Database.Database, table?: string): string {
  const parts = db
    .prepare<[string | undefined], string | null>(
      `SELECT type || ' ' || name || ' on ' || tbl_name || ': ' || coalesce(sql, '') FROM sqlite_master
        WHERE tbl_name = coalesce(?, tbl_name) AND coalesce(sql, '') NOT IN ('${STATISTICS.join("', '")}') ORDER BY 1`,
    )
    .pluck()
    .all(table);
  return parts.map((part) => String(part).replace(/\s+/g, ' ')).join('\n');
}
