import type { LedgerTxnRow } from '#shared/records/documents';
import { partyLedgerDelta } from '#shared/rules/balances';
import { byDateThenNumber, openAmounts } from '#shared/rules/openAmounts';
import { SortedRows } from './sortedRows';

/** The documents of one party that count in its balance. */
interface Owing {
  docs: SortedRows<LedgerTxnRow>;
  /** Those on which something is open. */
  open: Set<LedgerTxnRow>;
}

/** Keeps the documents of each party from which its open amounts follow, so that a write costs what is open then. */
export function owingByParty() {
  const parties = new Map<number, Owing>();

  return {
    add(txn: LedgerTxnRow): void {
      if (partyLedgerDelta(txn) === 0) return;
      let owing = parties.get(txn.partyId);
      if (!owing)
        parties.set(txn.partyId, (owing = { docs: new SortedRows<LedgerTxnRow>(byDateThenNumber), open: new Set() }));
      owing.docs.add(txn);
      if (txn.open) owing.open.add(txn);
    },
    remove(txn: LedgerTxnRow): void {
      const owing = parties.get(txn.partyId);
      if (!owing) return;
      owing.docs.remove((one) => one === txn);
      owing.open.delete(txn);
    },
    parties: () => parties.keys(),
    /** The party's documents in the order in which they are settled. */
    of: (partyId: number) => parties.get(partyId)?.docs.all() ?? [],
    /** The documents on which something else is open now that the party has this balance, each with the new amount. */
    settle(partyId: number, balance: number): [LedgerTxnRow, open: number | undefined][] {
      const owing = parties.get(partyId);
      if (!owing) return [];
      const now = openAmounts(balance, owing.docs.all());
      const before = owing.open;
      owing.open = new Set(now.keys());
      return [...new Set([...before, ...owing.open])].flatMap((txn) => {
        const open = now.get(txn);
        return open === txn.open ? [] : [[txn, open]];
      });
    },
  };
}
