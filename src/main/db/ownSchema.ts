import Database from 'better-sqlite3';
import { READ_APPLIED, runMigrations, type AppliedMigration } from '#shared/db/migrations/migrate';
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
}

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
