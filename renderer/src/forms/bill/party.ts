import { getPartyById } from '#data/books';
import type { PartyRow } from '#shared/records/parties';
import type { BillDraft } from './draft';
import { findExactPartyMatch } from './lookups';

type PartyFields = Pick<BillDraft, 'party' | 'partyId' | 'phone'>;

export const pickedParty = ({ name, id, phone }: PartyRow): PartyFields => ({ party: name, partyId: id, phone });

/** Typing makes the text a new name: the party that was picked is no longer meant, and its phone goes with it. */
export function typedParty({ partyId, phone }: PartyFields, text: string): PartyFields {
  const picked = partyId === null ? undefined : getPartyById(partyId);
  return { party: text, partyId: null, phone: picked?.phone === phone ? '' : phone };
}

/** Picks the party that a typed name names exactly. One that was deleted since it was picked is a typed name again. */
export function resolvedParty(fields: PartyFields): PartyFields {
  if (fields.partyId !== null && getPartyById(fields.partyId)) return fields;
  const party = findExactPartyMatch(fields.party);
  return party
    ? { party: party.name, partyId: party.id, phone: party.phone || fields.phone }
    : { ...fields, partyId: null };
}
