import type { HostApi } from '#bridge/channels';
import { untilAnswered } from '#bridge/client';
import { onHostRestarted } from '#device/connection';
import type { ErpDelta } from '#shared/erp/delta';
import type { HistoryTable } from '#shared/erp/history';
import type { HistoryPart } from '#shared/erp/read/history';
import type { Deletable } from '#shared/erp/read/naming';
import type { Keys } from '#shared/erp/read/reading';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { LedgerSource } from '#shared/records/documents';

let signedInUserId: () => number | undefined = () => undefined;

/** Tells whose id goes with every write. */
export function setWriter(userId: () => number | undefined): void {
  signedInUserId = userId;
}

/** Reads and writes the business data where it is stored. Every operation fails with a sentence for the user. */
export const erpRepository = {
  /** All master data, or what has changed in the books since a revision that the page holds. */
  hydrate: (knownRevision?: number): Promise<ErpDelta> =>
    untilAnswered(async () => (await stored()).hydrate(knownRevision)),

  historyKeys: (part: HistoryPart) => untilAnswered(async () => (await stored()).historyKeys(part)),
  historySlice: (table: HistoryTable, keys: Keys) =>
    untilAnswered(async () => (await stored()).historySlice(table, keys)),
  largestSaleNumber: (prefix: string) => untilAnswered(async () => (await stored()).largestSaleNumber(prefix)),
  itemNames: (document: LedgerSource) => untilAnswered(async () => (await stored()).itemNames(document)),
  countNaming: (named: Deletable, id: number) => untilAnswered(async () => (await stored()).countNaming(named, id)),

  /**
   * Answers what the write changed. By its id it is stored once, however often it has to be sent. A draft has one already, as it
   * outlives its page and could be sent again by the next one.
   */
  write(op: ErpWriteOp, writeId: string = crypto.randomUUID()): Promise<ErpDelta> {
    const createdBy = signedInUserId();
    return untilAnswered(async () => (await stored()).write(op, createdBy, writeId));
  },
  isStored: (writeId: string, isOwn?: boolean) => untilAnswered(async () => (await stored()).isStored(writeId, isOwn)),
  takeInterrupted: async () => (await stored()).takeInterrupted(),

  /** Not asked again if the host is started anew meanwhile, as the tax authority may have heard of the sale. */
  reportSale: async (ref: string) => (await stored()).reportSale(ref),

  /** Empties the books. */
  reset: async (): Promise<ErpDelta> => (await stored()).reset(),

  /** Reports what other windows or the cloud changed, and all master data when the host was started anew. */
  onErpChanged(callback: (delta: ErpDelta) => void): () => void {
    const following = stored().then((books) => books.onChanged(callback));
    const ends = [
      () => void following.then((end) => end()),
      onHostRestarted(() => void erpRepository.hydrate().then(callback, () => undefined)),
    ];
    return () => ends.forEach((end) => end());
  },
};

/** The desktop's pages load nothing of a database of their own. */
const stored = async (): Promise<HostApi['erp']> => globalThis.api?.erp ?? (await import('./localBooks')).localBooks;
