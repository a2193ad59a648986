import type { HostApi } from '#bridge/channels';
import { onHostRestarted } from '#device/connection';
import type { ErpDelta } from '#shared/erp/delta';
import type { ErpWriteOp } from '#shared/erp/writeOp';

let signedInUserId: () => number | undefined = () => undefined;

/** Tells whose id goes with every write. */
export function setWriter(userId: () => number | undefined): void {
  signedInUserId = userId;
}

/** Reads and writes the business data where it is stored. Every operation fails with a sentence for the user. */
export const erpRepository = {
  /** The whole books, or what has changed in them since a revision that the page holds. */
  hydrate: async (knownRevision?: number): Promise<ErpDelta> => host().hydrate(knownRevision),

  /** Answers what the write changed. */
  write: async (op: ErpWriteOp): Promise<ErpDelta> => host().write(op, signedInUserId()),

  /** Empties the books. */
  reset: async (): Promise<ErpDelta> => host().reset(),

  /** Reports what other windows or the cloud changed, and the whole books when the host was started anew. */
  onErpChanged(callback: (delta: ErpDelta) => void): () => void {
    const ends = [
      host().onChanged(callback),
      onHostRestarted(() => void erpRepository.hydrate().then(callback, () => undefined)),
    ];
    return () => ends.forEach((end) => end());
  },
};

function host(): HostApi['erp'] {
  if (!globalThis.api) throw new Error('This page has no connection to the program. Open it from the program again.');
  return globalThis.api.erp;
}
