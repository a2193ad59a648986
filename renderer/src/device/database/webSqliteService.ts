import initSqlJs from 'sql.js';
import engineUrl from 'sql.js/dist/sql-wasm-browser.wasm?url';
import type { BooksExecutor } from '#shared/erp/books/executor';
import { isDesktopBuild, isNativeMobile } from '../build';
import { openImageStore } from './imageStore';
import { becomeOnlyTab } from './onlyTab';
import { openOnce } from './openOnce';
import { PageDatabase } from './pageDatabase';
import { checksummedMigrations } from './checksummedMigrations';

/** The database of the browser build. */
export const webSqliteService = {
  /** Opens the database and runs missing migrations. It waits while another tab has the database open. */
  initDatabase: openOnce(async (): Promise<BooksExecutor> => {
    if (isDesktopBuild() || isNativeMobile()) throw new Error('webSqliteService.initDatabase() is web-only.');
    if (!isSecureContext)
      throw new Error('The browser stores nothing for this address. Open TAVO at an address with https://.');
    // Asks the browser not to delete the shop's data when the disk fills up. The browser may refuse.
    void navigator.storage.persist().catch(() => false);
    await becomeOnlyTab();
    const engine = await initSqlJs({ locateFile: () => engineUrl });
    return PageDatabase.open(engine, openImageStore(), await checksummedMigrations());
  }),
};
