import { getPartyById } from '#data/books';
import { isPhoneNumber } from '#shared/phoneNumbers/phoneNumbers';
import type { PartyRow } from '#shared/records/parties';
import type { BillDraft } from './draft';
import type { BillFault } from './faults';
import { findExactPartyMatch } from './lookups';

type PartyFields = Pick<BillDraft, 'party' | 'partyId' | 'phone'>;

export const pickedParty = ({ name, id, phone }: PartyRow): PartyFields => ({ party: name, partyId: id, phone });

/** A party that was picked is no longer meant once its name is typed over. Its phone number goes too. */
export function typedParty({ partyId, phone }: PartyFields, text: string): PartyFields {
  const picked = partyId === null ? undefined : getPartyById(partyId);
  return { party: text, partyId: null, phone: picked?.phone === phone ? '' : phone };
}

/** What the form for a new party starts with: what was typed to find one. */
export function newPartyFrom({ party, partyId, phone }: PartyFields): Pick<PartyFields, 'phone'> & { name: string } {
  if (partyId !== null) return { name: '', phone: '' };
  return isPhoneNumber(party) ? { name: '', phone: party } : { name: party.trim(), phone };
}

/** Forgets a name for which nobody was found. */
export const withoutRefusedParty = <Draft extends PartyFields>(draft: Draft, fault: BillFault | null): Draft =>
  fault?.field === 'party' && draft.party !== '' ? { ...draft, party: '', partyId: null } : draft;

/**
 * Picks the party that has the typed name. A picked party that was deleted since counts as a typed name too. The same
 * draft if nothing changes.
 */
export function withResolvedParty<Draft extends PartyFields>(draft: Draft): Draft {
  if (draft.partyId !== null && getPartyById(draft.partyId)) return draft;
  const party = findExactPartyMatch(draft.party);
  if (party) return { ...draft, party: party.name, partyId: party.id, phone: party.phone || draft.phone };
  return draft.partyId === null ? draft : { ...draft, partyId: null };
}
