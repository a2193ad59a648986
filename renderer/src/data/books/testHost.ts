import type { Database } from 'better-sqlite3';
import type { HostApi } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { ErpService } from '#main/erp/erpService';
import type { ErpDelta } from '#shared/erp/delta';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { TaxInvoicePayload, TaxSubmitResult } from '#shared/tax/invoice';

const page: Caller = { id: 'page', windowId: undefined, push() {}, onGone() {} };
const otherPage: Caller = { ...page, id: 'other page' };

/** As the bridge carries it. */
const carried = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value)) as Value;

/** The host's real service over a database, and `erp`, by which one page reaches it. */
export function startTestHost(
  getDb: () => Database,
  hear?: (delta: ErpDelta) => void,
  submit: (sale: TaxInvoicePayload) => Promise<TaxSubmitResult> = async () => ({
    ok: false,
    error: 'No tax authority selected',
  }),
) {
  const listeners = new Set(hear ? [hear] : []);
  const push = (delta: ErpDelta): void => listeners.forEach((listener) => listener(carried(delta)));
  const start = () =>
    new ErpService(
      getDb,
      { pushExcept: (except, _channel, delta) => except !== page && push(delta as ErpDelta), isLoadedFor: () => true },
      { info() {}, warn() {}, error() {} },
    );
  let service = start();
  const erp: HostApi['erp'] = {
    hydrate: async (known) => carried(await service.handlers.hydrate(page, known)),
    historyKeys: async (part) => carried(await service.handlers.historyKeys(page, part)),
    historySlice: async (table, keys) => carried(await service.handlers.historySlice(page, table, keys)),
    largestSaleNumber: async (prefix) => service.handlers.largestSaleNumber(page, prefix),
    itemNames: async (document) => service.handlers.itemNames(page, document),
    countNaming: async (named, id) => service.handlers.countNaming(page, named, id),
    write: async (op, createdBy, writeId) => carried(await service.handlers.write(page, op, createdBy, writeId)),
    isStored: async (writeId) => service.handlers.isStored(page, writeId),
    takeInterrupted: async () => [],
    reportSale: async (ref) => carried(await service.reportSale(ref, submit)),
    reset: async () => carried(await service.handlers.reset(page)),
    onChanged: (listener) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
  return {
    erp,
    /** Writes as another window of the shop does. */
    writeElsewhere: async (op: ErpWriteOp) => service.handlers.write(otherPage, op),
    resetElsewhere: async () => service.handlers.reset(otherPage),
    broadcast: () => service.broadcast(),
    /** Another run of the host takes over, and the page asks it for the books as it does on a new connection. */
    async restart() {
      await service.inTurn(async () => undefined);
      // Each run counts its revisions from the clock.
      await new Promise((resolve) => setTimeout(resolve, 50));
      service = start();
      push(await service.handlers.hydrate(page));
    },
  };
}
