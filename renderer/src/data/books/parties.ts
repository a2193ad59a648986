import type { LedgerDocKey, LedgerTxnRow } from '#shared/records/documents';
import type { PartyRow } from '#shared/records/parties';
import { balanceOrNothing, partyLedgerDelta } from '#shared/rules/balances';
import { ExactSum } from '#shared/rules/exactSum';
import { byDateThenNumber, settledBy } from '#shared/rules/openAmounts';
import { erpRepository } from './erpRepository';
import type { Id } from './lists';
import {
  PARTIES,
  followLedger,
  followParties,
  getPartyById,
  normLower,
  openingBalanceOf,
  owingTxns,
  partiesByEmail,
  partiesByName,
  txnsByParty,
} from './mirror';
import { sumOf, sumsBy } from './sums';

/** Empty for the walk-in party and for one that is gone. */
export const getPartyName = (id: Id): string => getPartyById(id)?.name ?? '';

/** The name of a party, also of a deleted one if a sale or purchase still has it. */
export const nameOfParty = (id: Id): string =>
  getPartyName(id) || (id && txnsByParty(id).find(({ partyName }) => partyName)?.partyName) || '';

/** Whom a document is for: the party's name as it is now, or as documents keep it when the party is gone. */
export const partyNameOf = ({ partyId, partyName }: { partyId: number; partyName?: string }): string =>
  getPartyName(partyId) || partyName || nameOfParty(partyId);

/** The parties with this name, in any letter case, by ascending id. */
export const getPartiesByName = (name: string): readonly PartyRow[] =>
  name.trim() ? partiesByName(normLower(name)) : [];

/** Whether another party than `exceptId` has this e-mail. */
export function partyEmailExists(email: string, exceptId?: Id): boolean {
  const wanted = email.trim().toLowerCase();
  return wanted !== '' && partiesByEmail(wanted).some((party) => party.id !== exceptId);
}

/** How many documents name the party. */
export const txnCountForParty = (partyId: number): number => txnsByParty(partyId).length;

/** How many documents and cheques name the party, also those that whoever asks may not see. */
export const partyRefCount = (partyId: number): Promise<number> => erpRepository.countNaming('party', partyId);

/** The documents that settled one of the same party, wholly or in part. None if its opening balance did. */
export const settlersOf = (txn: LedgerTxnRow): LedgerTxnRow[] =>
  settledBy(openingBalanceOf(txn.partyId), owingTxns(txn.partyId), txn);

/** The party's purchases, less its returns. */
export const salesTotalForParty = (partyId: number): number => soldTo().of(partyId);

/** The sales to the customer who bought the most; 0 while nobody has bought anything. */
export const getTopCustomerSales = (): number => PARTIES.reduce((top, { id }) => Math.max(top, soldTo().of(id)), 0);

/** What all parties together owe the shop. */
export const getTotalReceivable = (): number => receivable().sum.value;

/** What the shop owes to all parties together. */
export const getTotalPayable = (): number => payable().sum.value;

const SALES_SIGN: Partial<Record<LedgerDocKey, 1 | -1>> = { 'sale-invoices': 1, 'sale-return': -1 };
const soldTo = followLedger(() =>
  sumsBy<LedgerTxnRow>(
    ({ partyId }) => partyId,
    ({ docKey, total }) => (SALES_SIGN[docKey] ?? 0) * total,
  ),
);
const receivable = followParties(() => sumOf<PartyRow>(({ balance }) => Math.max(0, balance)));
const payable = followParties(() => sumOf<PartyRow>(({ balance }) => Math.max(0, -balance)));

/** The party's documents by their dates and numbers, oldest first, each with the party's balance after it. */
export function partyHistory(partyId: number): { txn: LedgerTxnRow; balance: number }[] {
  const opening = openingBalanceOf(partyId);
  const owed = new ExactSum();
  return [...txnsByParty(partyId)].sort(byDateThenNumber).map((txn) => {
    owed.add(partyLedgerDelta(txn));
    return { txn, balance: balanceOrNothing(opening + owed.value) };
  });
}
