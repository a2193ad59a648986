import { phoneToFind } from '../phoneNumbers/phoneNumbers';
import { PARTY_FIELDS, PARTY_TEXTS, type PartyRow } from '../records/parties';

/** The numbers by which a party is found besides its name: each as it is stored, and as `soughtText` looks for it. */
export const PARTY_NUMBERS = PARTY_TEXTS.filter((field) => PARTY_FIELDS[field].tellsApart).flatMap((field) => [
  (party: PartyRow) => party[field],
  (party: PartyRow) => phoneToFind(party[field]),
]);

/** All of them in one text. No search matches across two, as nobody can type the line break. */
export const partyNumbers = (party: PartyRow): string => PARTY_NUMBERS.map((numberOf) => numberOf(party)).join('\n');
