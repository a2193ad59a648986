import type { HostApi } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { openTestDatabase } from '#main/db/testDatabase';
import { ErpService } from '#main/erp/erpService';
import type { ErpDelta } from '#shared/erp/delta';
import { fillShop, type ShopSize } from './shop';

const page: Caller = { id: 'till', windowId: undefined, push() {}, onGone() {} };

/**
 * Opens a shop of this size, which the books of this page have yet to load. `carry` takes each answer of the host to
 * them.
 */
export function openShop(size: ShopSize, carry: (answer: ErpDelta) => ErpDelta = structuredClone) {
  const { db, close } = openTestDatabase();
  fillShop(db, size);
  const { handlers } = new ErpService(() => db, { pushExcept() {} }, { info() {}, warn() {}, error: console.error });
  const hydrate = async () => carry(await handlers.hydrate(page));
  const erp: HostApi['erp'] = {
    hydrate,
    write: async (op, createdBy) => carry(await handlers.write(page, op, createdBy)),
    // The page loads its books once; a reset that empties nothing makes it load them again.
    reset: hydrate,
    onChanged: () => () => {},
  };
  // The books ask for nothing else of the host.
  globalThis.api = { erp } as HostApi;
  return { db, close };
}
