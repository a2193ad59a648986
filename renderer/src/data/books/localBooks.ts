// The books of a page that has no host: what the host would run, on a database of the page's own.
import { explainWith } from '#basics/errors';
import { Listeners } from '#basics/listeners';
import { sleep } from '#basics/sleep';
import type { HostApi } from '#bridge/channels';
import { getSettings } from '../settings/settingsStore';
import { isNativeMobile } from '#device/build';
import { openOnce } from '#device/database/openOnce';
import { sqliteService } from '#device/database/sqliteService';
import { webSqliteService } from '#device/database/webSqliteService';
import { DATABASE_FAILURES } from '#shared/db/failures';
import { Books } from '#shared/erp/books/books';
import type { ErpDelta } from '#shared/erp/delta';
import { submitTaxInvoice } from '#shared/tax/submit';

/** The only page that these books have. */
const PAGE = 'page';
const INTERNAL = 'Something went wrong inside TAVO. Load the page again and try once more.';

const listeners = new Listeners<ErpDelta>();

/** For a service that works on the books as a whole. The page hears of what it changes. */
export const openLocalBooks = openOnce(async () => {
  return new Books<typeof PAGE>({
    executor: await localExecutor(),
    tell: (delta, answered) => answered ?? listeners.tell(delta),
    answersSent,
    pause: sleep,
    logFailure: (error, text) => console.error(text, error),
  });
});

/** The page's database: the phone's own, or one in the browser's storage. */
const localExecutor = () => (isNativeMobile() ? sqliteService : webSqliteService).initDatabase();

/** The books as the page asks for them. */
export const localBooks: HostApi['erp'] = {
  hydrate: (known) => ask((books) => books.hydrate(PAGE, known)),
  historyKeys: (part) => ask((books) => books.historyKeys(part)),
  historySlice: (table, keys) => ask((books) => books.historySlice(table, keys)),
  largestSaleNumber: (prefix) => ask((books) => books.largestSaleNumber(prefix)),
  itemNames: (document) => ask((books) => books.itemNames(document)),
  countNaming: (named, id) => ask((books) => books.countNaming(named, id)),
  write: (op, createdBy, writeId) => ask((books) => books.write(op, { page: PAGE, createdBy, writeId })),
  isStored: (writeId) => ask((books) => books.isStored(writeId)),
  // Only a host can end while a page waits for its answer.
  takeInterrupted: async () => [],
  reportSale: (ref) => ask((books) => books.reportSale(ref, (sale) => submitTaxInvoice(sale, getSettings()))),
  reset: () => ask((books) => books.reset(PAGE)),
  onChanged: listeners.add,
};

async function ask<Answer>(question: (books: Books<typeof PAGE>) => Promise<Answer>): Promise<Answer> {
  try {
    return await question(await openLocalBooks());
  } catch (error) {
    throw new Error(explainLocal(error), { cause: error });
  }
}

/** The sentence for the user when something failed in these books. */
export const explainLocal = (error: unknown): string => explainWith(DATABASE_FAILURES, error, INTERNAL);

/** Lets the page handle an answer first. It is a message because browsers delay repeated timers by four milliseconds. */
const answersSent = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
