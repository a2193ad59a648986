import type { HostApi } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { ensureHydrated, getItemById, resetAndRehydrate } from '#data/books';
import type { ToastMessage } from '#kit/toasts/notify';
import { ErpService } from '#main/erp/erpService';
import type { ErpDelta } from '#shared/erp/delta';
import { openTestShop } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { createCheckout, type CheckoutServices } from './checkout';

const page: Caller = { id: 'till', windowId: undefined, push() {}, onGone() {} };
const otherPage: Caller = { ...page, id: 'other till' };
/** The page loads its books once, and hears of changes from then on. */
let hear = (_delta: ErpDelta): void => {};

/**
 * A checkout on a shop of its own, with the real books behind it. `prepare` fills the shop before the page reads it.
 */
export async function openTill(
  prepare: (shop: ReturnType<typeof openTestShop>) => void = () => {},
  services: Partial<CheckoutServices> = {},
) {
  const shop = openTestShop();
  shop.db.exec("UPDATE units SET code = 'old ' || id WHERE id < 500; UPDATE units SET code = name WHERE id > 500");
  prepare(shop);
  const host = new ErpService(
    () => shop.db,
    { pushExcept: (except, _channel, delta) => except !== page && hear(delta as ErpDelta) },
    { info() {}, warn() {}, error() {} },
  );
  let beforeWrite = async (_op: ErpWriteOp, _store: () => Promise<unknown>): Promise<void> => {};
  const erp: HostApi['erp'] = {
    hydrate: async () => host.handlers.hydrate(page),
    write: async (op, createdBy) => {
      const store = async () => host.handlers.write(page, op, createdBy);
      await beforeWrite(op, store);
      return store();
    },
    // The page loads its books once. A reset that empties nothing makes it load those of the next shop.
    reset: async () => host.handlers.hydrate(page),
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
    /** Writes as another window of the shop does. */
    writeElsewhere: (op: ErpWriteOp) => host.handlers.write(otherPage, op, undefined),
    /** Lets the test act, or fail, before a write reaches the books. It may also store it itself, and then fail. */
    onWrite(act: typeof beforeWrite) {
      beforeWrite = act;
    },
  };
}
