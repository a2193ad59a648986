import { firstIndex } from '#basics/firstIndex';
import type { LedgerTxnRow } from '#shared/records/documents';
import { partyLedgerDelta } from '#shared/rules/balances';
import { byDateThenNumber, openAmounts } from '#shared/rules/openAmounts';
import { takeOut, type Follower } from './lists';

/** The documents of one party that count in its balance. */
interface Owing {
  docs: LedgerTxnRow[];
  /** From the first read on. Sorting once is quicker than finding a place for each document of a load. */
  isSorted: boolean;
  /** Those on which something is open. */
  open: Set<LedgerTxnRow>;
}

interface OwingByParty extends Follower<LedgerTxnRow> {
  parties(): Iterable<number>;
  /** The party's documents in the order in which they are settled. */
  of(partyId: number): readonly LedgerTxnRow[];
  /** The documents on which something else is open now that the party has this balance, each with the new amount. */
  settle(partyId: number, balance: number): [LedgerTxnRow, open: number | undefined][];
}

/** Keeps the documents of each party from which its open amounts follow, so that a write costs what is open then. */
export function owingByParty(): OwingByParty {
  const parties = new Map<number, Owing>();

  const docsOf = (partyId: number): LedgerTxnRow[] => {
    const owing = parties.get(partyId);
    if (!owing) return [];
    if (!owing.isSorted) owing.docs.sort(byDateThenNumber);
    owing.isSorted = true;
    return owing.docs;
  };

  return {
    add(txn) {
      if (partyLedgerDelta(txn) === 0) return;
      let owing = parties.get(txn.partyId);
      if (!owing) parties.set(txn.partyId, (owing = { docs: [], isSorted: false, open: new Set() }));
      const { docs, isSorted } = owing;
      docs.splice(isSorted ? firstIndex(docs, (one) => byDateThenNumber(one, txn) > 0) : docs.length, 0, txn);
      if (txn.open) owing.open.add(txn);
    },
    remove(txn) {
      const owing = parties.get(txn.partyId);
      if (!owing) return;
      takeOut(owing.docs, txn);
      owing.open.delete(txn);
    },
    parties: () => parties.keys(),
    of: docsOf,
    settle(partyId, balance) {
      const owing = parties.get(partyId);
      if (!owing) return [];
      const now = openAmounts(balance, docsOf(partyId));
      const before = owing.open;
      owing.open = new Set(now.keys());
      return [...new Set([...before, ...owing.open])].flatMap((txn) => {
        const open = now.get(txn);
        return open === txn.open ? [] : [[txn, open]];
      });
    },
  };
}
