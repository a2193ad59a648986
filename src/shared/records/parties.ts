import { str } from './values';

/** A customer or supplier: one kind of party serves as both. */
export interface PartyRow {
  id: number;
  name: string;
  phone: string;
  openingBalance: number;
  /** What the party owes the shop; negative when the shop owes the party. */
  balance: number;
  type: 'customer' | 'supplier';
  email: string;
  gstin: string;
  address: string;
}

/** A party as the forms hand it over to be stored. What is left out is stored empty. */
export interface PartyForm {
  name: string;
  phone?: string;
  email?: string;
  gstin?: string;
  openingBalance?: number | string;
  address?: string;
}

/** The fields of a party that an edit changes. All others stay as they are stored. */
export type PartyChanges = Partial<PartyForm>;

/** The stored parts of an address as the one text that people see. */
export const joinAddress = (parts: readonly (string | null)[]): string =>
  parts
    .map((part) => str(part).trim())
    .filter(Boolean)
    .join(', ');
