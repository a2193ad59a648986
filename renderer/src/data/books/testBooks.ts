import type { HostApi } from '#bridge/channels';
import type { ErpDelta } from '#shared/erp/delta';
import { readStored } from '#shared/erp/read/storedDocument';
import { openTestShop, type TestShop } from '#shared/erp/write/testShop';
import { isSound } from '#shared/erp/write/soundDocument';
import { isImport } from '#shared/erp/writeNeeds';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { TaxInvoicePayload, TaxSubmitResult } from '#shared/tax/invoice';
import { getItemById } from './mirror';
import { ensureHistory, ensureHydrated, showOtherBooks } from './store';
import { startTestHost } from './testHost';

/** The page loads its books once, and hears of changes from then on. */
let hear = (_delta: ErpDelta): void => {};

let authority: ((sale: TaxInvoicePayload) => Promise<TaxSubmitResult>) | undefined;
/** What the tax authority does from now on when it hears of a sale. */
export const answerReportsBy = (answer: typeof authority): void => void (authority = answer);

/**
 * Puts a shop of its own behind the page's books. `prepare` fills it before the page reads it. A page that has loaded
 * the history keeps it, so tests `withoutHistory` need a file of their own.
 */
export async function openTestBooks(prepare: (shop: TestShop) => void = () => {}, withoutHistory = false) {
  const shop = openTestShop();
  shop.db.exec("UPDATE units SET code = 'old ' || id WHERE id < 500; UPDATE units SET code = name WHERE id > 500");
  prepare(shop);
  const host = startTestHost(
    () => shop.db,
    (delta) => hear(delta),
    async (sale) => authority?.(sale) ?? { ok: false, error: 'No tax authority selected' },
  );
  let beforeWrite = async (_op: ErpWriteOp, _store: () => Promise<unknown>): Promise<void> => {};
  const erp: HostApi['erp'] = {
    ...host.erp,
    write: async (op, createdBy, writeId) => {
      if ('draft' in op && !isImport(op)) {
        const { posted, offered } = op.source ? await readStored(shop.exec, op.source) : {};
        const before = posted ?? offered;
        if ((before || !op.source) && !isSound(op, before)) throw new Error('No host stores such sums.');
      }
      const store = () => host.erp.write(op, createdBy, writeId);
      await beforeWrite(op, store);
      return store();
    },
    onChanged: (listener) => {
      hear = listener;
      return () => {};
    },
  };
  const events: unknown[][] = [];
  const track = async (...event: unknown[]) => void events.push(event);
  const openSales: boolean[] = [];
  // Nothing else is asked of the host here.
  globalThis.api = {
    erp,
    analytics: { track },
    autoUpdate: { reportActiveSale: (active: boolean) => openSales.push(active) },
  } as unknown as HostApi;
  await ensureHydrated();
  // The page loads its books once, so it is told that there are others.
  await showOtherBooks();
  if (!withoutHistory) await ensureHistory();

  return {
    shop,
    events,
    openSales,
    item: (id: number) => {
      const item = getItemById(id);
      if (!item) throw new Error(`No item ${id}`);
      return item;
    },
    erp,
    writeElsewhere: host.writeElsewhere,
    /** Lets the test act, or fail, before a write reaches the books. It may also store it itself, and then fail. */
    onWrite(act: typeof beforeWrite) {
      beforeWrite = act;
    },
  };
}
