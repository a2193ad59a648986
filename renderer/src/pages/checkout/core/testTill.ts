import type { HostApi } from '#bridge/channels';
import { ensureHistory, ensureHydrated, getItemById, resetAndRehydrate } from '#data/books';
import { startTestHost } from '#data/books/testHost';
import type { ToastMessage } from '#kit/toasts/notify';
import type { ErpDelta } from '#shared/erp/delta';
import { openTestShop } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { createCheckout, type CheckoutServices } from './checkout';

/** The page loads its books once, and hears of changes from then on. */
let hear = (_delta: ErpDelta): void => {};

/**
 * A checkout on a shop of its own, with the real books behind it. `prepare` fills the shop before the page reads it.
 * A page that has loaded the history keeps it, so tests `withoutHistory` need a file of their own.
 */
export async function openTill(
  prepare: (shop: ReturnType<typeof openTestShop>) => void = () => {},
  { withoutHistory, ...services }: Partial<CheckoutServices> & { withoutHistory?: true } = {},
) {
  const shop = openTestShop();
  shop.db.exec("UPDATE units SET code = 'old ' || id WHERE id < 500; UPDATE units SET code = name WHERE id > 500");
  prepare(shop);
  const host = startTestHost(
    () => shop.db,
    (delta) => hear(delta),
  );
  let beforeWrite = async (_op: ErpWriteOp, _store: () => Promise<unknown>): Promise<void> => {};
  const erp: HostApi['erp'] = {
    ...host.erp,
    write: async (op, createdBy, writeId) => {
      const store = () => host.erp.write(op, createdBy, writeId);
      await beforeWrite(op, store);
      return store();
    },
    // The page loads its books once. A reset that empties nothing makes it load those of the next shop.
    reset: () => host.erp.hydrate(),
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
  await resetAndRehydrate();
  if (!withoutHistory) await ensureHistory();

  const toasts: ToastMessage[] = [];
  const printed: Parameters<CheckoutServices['printReceipt']>[0][] = [];
  const checkout = createCheckout({
    notify: (message) => void toasts.push(message),
    can: () => true,
    focusSearch() {},
    submitTaxInvoice: async () => ({ ok: false, error: 'No tax authority selected' }),
    printReceipt: (sale) => void printed.push(sale),
    ...services,
  });
  return {
    shop,
    checkout,
    toasts,
    printed,
    events,
    openSales,
    /** The rows with something in them, as they are read at a glance. */
    rows: () =>
      checkout
        .getState()
        .draft.rows.filter((row) => row.item)
        .map(({ qty, unit, item, price }) => `${qty} ${unit} ${item} ${price}`),
    keyOf: (itemId: number) => checkout.getState().draft.rows.find((row) => row.itemId === itemId)?.key ?? '',
    titles: () => toasts.splice(0).map(({ title, body }) => (body ? `${title}: ${body}` : title)),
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
