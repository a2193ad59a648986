import initSqlJs from 'sql.js';
import engineUrl from 'sql.js/dist/sql-wasm-browser.wasm?url';
import type { BooksExecutor } from '#shared/erp/books/executor';
import { isDesktopBuild, isNativeMobile } from '../build';
import { openImageStore } from './imageStore';
import { becomeOnlyTab } from './onlyTab';
import { openOnce } from './openOnce';
import { PageDatabase } from './pageDatabase';
import { sealedMigrations } from './sealedMigrations';

/** The database of the browser build. */
export const webSqliteService = {
  /** Opens it and brings it up to date, once for all who ask. It waits for as long as another tab has it. */
  initDatabase: openOnce(async (): Promise<BooksExecutor> => {
    if (isDesktopBuild() || isNativeMobile()) throw new Error('webSqliteService.initDatabase() is web-only.');
    if (!isSecureContext)
      throw new Error('The browser stores nothing for this address. Open TAVO at an address with https://.');
    // Without this, the browser may throw the shop's data away when the disk fills up. It may refuse.
    void navigator.storage.persist().catch(() => false);
    await becomeOnlyTab();
    const engine = await initSqlJs({ locateFile: () => engineUrl });
    return PageDatabase.open(engine, openImageStore(), await sealedMigrations());
  }),
};
