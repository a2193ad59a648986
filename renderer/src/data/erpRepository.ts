import type { HostApi } from '../../../src/bridge/channels';
import { applyDelta, changedPart, noBooks, type ErpDelta } from '../../../src/shared/erp/delta';
import type { ErpSnapshot } from '../../../src/shared/erp/snapshot';
import type { ErpWriteOp } from '../../../src/shared/erp/writeOp';
import { onHostRestarted } from '../host/connection';

/** The books as the host last told them. The mirror is filled from the parts that change. */
let books = noBooks();
let signedInUserId: () => number | undefined = () => undefined;

/** Tells whose id goes with every write. */
export function setWriter(userId: () => number | undefined): void {
  signedInUserId = userId;
}

/** Reads and writes the business data where it is stored. Every operation fails with a sentence for the user. */
export const erpRepository = {
  hydrate: async (): Promise<ErpSnapshot> => take(await host().hydrate()),

  /** Answers the parts of the books that the write changed, each whole. */
  write: async (op: ErpWriteOp): Promise<ErpSnapshot> => take(await host().write(op, signedInUserId())),

  /** Empties the books. */
  reset: async (): Promise<ErpSnapshot> => take(await host().reset()),

  /** Reports what any window, or the cloud, changed. A host that was started anew is read whole. */
  onErpChanged(callback: (snapshot: ErpSnapshot) => void): () => void {
    const report = (snapshot: Promise<ErpSnapshot>): void => void snapshot.then(callback, () => undefined);
    const ends = [
      host().onChanged((delta) => {
        const snapshot = adopt(delta);
        if (snapshot) callback(snapshot);
        else report(erpRepository.hydrate());
      }),
      onHostRestarted(() => report(erpRepository.hydrate())),
    ];
    return () => ends.forEach((end) => end());
  },
};

function host(): HostApi['erp'] {
  if (!globalThis.api) throw new Error('This page has no connection to the program. Open it from the program again.');
  return globalThis.api.erp;
}

/** What a delta changed, or null when an earlier one is missing. */
function adopt(delta: ErpDelta): ErpSnapshot | null {
  const next = applyDelta(books, delta);
  if (!next) return null;
  // The window that writes hears of it twice: by the answer and by what every window is told.
  if (next === books) return {};
  books = next;
  return changedPart(books, delta);
}

const take = async (delta: ErpDelta): Promise<ErpSnapshot> => adopt(delta) ?? erpRepository.hydrate();
