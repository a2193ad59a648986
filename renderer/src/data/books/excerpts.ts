// The checkout doesn't wait for the history to load. It asks the host for the few records that it needs.
import { noRecords, type HistoryChange, type HistoryRecords } from '#shared/erp/history';
import { ledgerOf } from '#shared/erp/read/historyLists';
import type { LedgerTxnRow } from '#shared/records/documents';
import { balanceOrNothing, openBalance, partyBalance, partyLedgerDelta } from '#shared/rules/balances';
import { byDateThenNumber, openAmounts } from '#shared/rules/openAmounts';
import { isHistoryLoaded } from './history';
import { layOverRecords } from './historyChanges';
import { getPartyById, openingBalanceOf, txnsByParty } from './mirror';
import { readHistory } from './slices';
import { bump } from './versions';

/** The sale or sale return that is stored under a reference. */
export async function findStoredSale(ref: string): Promise<LedgerTxnRow | undefined> {
  let found: LedgerTxnRow | undefined;
  await readHistory({ kind: 'sale', ref }, ({ sales }) => (found = sales.find((sale) => sale.ref === ref)));
  return found;
}

/** The sale that was saved last at a till of this computer. Undefined if there is none, or it has been deleted since. */
export async function findLastTillSale(): Promise<LedgerTxnRow | undefined> {
  let found: LedgerTxnRow | undefined;
  await readHistory({ kind: 'lastTillSale' }, ({ sales }) => (found = sales[0]));
  return found;
}

interface PartyLedger {
  records: HistoryRecords;
  /** The records as a ledger, made when it is first asked for after a change. */
  txns?: readonly LedgerTxnRow[];
}

const ledgers = new Map<number, PartyLedger>();
const loads = new Map<number, Promise<void>>();

/** Whether all ledger documents of a party are at hand, and with them its last prices. */
export const hasPartyLedger = (partyId: number): boolean => isHistoryLoaded() || ledgers.has(partyId);

/** Fetches the documents of a party unless they are at hand. From then on they follow every change. */
export async function ensurePartyLedger(partyId: number): Promise<void> {
  if (hasPartyLedger(partyId)) return;
  const load = loads.get(partyId) ?? loadPartyLedger(partyId).finally(() => loads.delete(partyId));
  loads.set(partyId, load);
  await load;
}

/** The ledger documents of a party for which `hasPartyLedger` holds. */
export function partyLedger(partyId: number): readonly LedgerTxnRow[] {
  const ledger = isHistoryLoaded() ? undefined : ledgers.get(partyId);
  return ledger ? (ledger.txns ??= ledgerOf(ledger.records)) : txnsByParty(partyId);
}

/** What a party owes now, also in a window without the history. */
export async function currentBalanceOf(partyId: number): Promise<number | undefined> {
  await ensurePartyLedger(partyId);
  const party = getPartyById(partyId);
  return party && partyBalance(party, partyLedger(partyId));
}

/** What a party owes beside one bill, or the shop owes it; below 0 it has an advance. */
export interface AccountBeside {
  owed: number;
  /** The debts that are settled only after the bill. */
  newer: number;
}

/** The account of a party beside a bill of it, which has no reference while it is new. Undefined while it isn't at hand. */
export function accountBeside(
  partyId: number,
  docKey: 'sale-invoices' | 'purchase-bills',
  ref?: string,
): AccountBeside | undefined {
  const party = hasPartyLedger(partyId) ? getPartyById(partyId) : undefined;
  if (!party) return undefined;
  const side = docKey === 'sale-invoices' ? 1 : -1;
  const docs = partyLedger(partyId);
  const bill = ref === undefined ? undefined : docs.find((doc) => doc.docKey === docKey && doc.ref === ref);
  const balance = side * partyBalance(party, docs);
  if (!bill) return { owed: balance, newer: 0 };
  const newer = docs
    .filter((doc) => doc.docKey === docKey && byDateThenNumber(doc, bill) > 0)
    .reduce((sum, doc) => sum + Math.max(0, side * partyLedgerDelta(doc)), 0);
  return { owed: balanceOrNothing(balance - side * partyLedgerDelta(bill)), newer };
}

/** A stored document as far as it says who owes what. */
export type OwedDoc = Pick<LedgerTxnRow, 'docKey' | 'ref' | 'partyId' | 'total' | 'paid'>;

/** What is still open on a stored document, also in a window without the history. */
export async function currentOpenOf(owed: OwedDoc): Promise<number> {
  const { docKey, ref, partyId, total, paid } = owed;
  if (!partyId) return openBalance(total, paid);
  if (partyLedgerDelta(owed) === 0) return 0;
  await ensurePartyLedger(partyId);
  const docs = partyLedger(partyId).toSorted(byDateThenNumber);
  const doc = docs.find((one) => one.docKey === docKey && one.ref === ref);
  const balance = partyBalance({ openingBalance: openingBalanceOf(partyId) }, docs);
  return (doc && openAmounts(balance, docs).get(doc)) ?? 0;
}

export function tellExcerpts({ keys, records }: HistoryChange): void {
  for (const [partyId, ledger] of ledgers) {
    layOverRecords(ledger.records, { keys, records: ownedBy(partyId, records) });
    ledger.txns = undefined;
  }
}

export const forgetExcerpts = (): void => ledgers.clear();

const loadPartyLedger = (partyId: number): Promise<void> =>
  readHistory({ kind: 'party', partyId }, (records) => {
    ledgers.set(partyId, { records: ownedBy(partyId, records) });
    bump();
  });

function ownedBy(partyId: number, { sales, purchases, deposits }: HistoryRecords): HistoryRecords {
  // Copies, since each ledger numbers its documents by their place in it.
  const own = (txns: LedgerTxnRow[]) => txns.filter((txn) => txn.partyId === partyId).map((txn) => ({ ...txn }));
  return { ...noRecords(), sales: own(sales), purchases: own(purchases), deposits: own(deposits) };
}
