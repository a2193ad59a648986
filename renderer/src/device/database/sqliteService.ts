/*
 * Takes one connection through opening, migrating and the switch to enforced foreign keys, and
 * only then wraps it in an executor. A caller therefore never gets a database whose migrations are
 * still running.
 */
import type { BooksExecutor } from '#shared/erp/books/executor';
import { isNativeMobile } from '../build';
import { getPhonePlugins } from '../phonePlugins';
import { openOnce } from './openOnce';
import { createPhoneExecutor, openConnection, runMigrations } from './phoneDatabase';
import { checksummedMigrations } from './checksummedMigrations';

/** The database of the phone build. */
export const sqliteService = {
  /** Opens the database and runs the missing migrations. All callers share one connection. */
  initDatabase: openOnce(async (): Promise<BooksExecutor> => {
    if (!isNativeMobile()) throw new Error('sqliteService.initDatabase() is native-mobile-only.');
    const plugin = getPhonePlugins().Sqlite;
    if (!plugin) throw new Error("This version of the app can't store data on the phone. Install the newest one.");
    const connection = await openConnection(plugin);
    await runMigrations(connection, await checksummedMigrations());
    await connection.execute('PRAGMA foreign_keys = ON', { transaction: false });
    return createPhoneExecutor(connection);
  }),
};
