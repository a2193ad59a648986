/*
 * Turns the creation, edit and deletion of a party into SQL statements for its companies row.
 * PARTY_COLUMNS maps form fields to columns for both create and update; an edited address is then
 * split once more against the stored place. For an edit of the opening balance, firstDayOf finds
 * the day it counts from, and assertOpen gets that day before any statement is built.
 * keepTypedPhone fills in a phone from a document.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft } from '../../records/documents';
import { PARTY_FIELDS, eachPartyText, joinAddress, type PartyForm } from '../../records/parties';
import { num, str } from '../../records/values';
import { displayDateToDb, stampToDisplay } from '../../rules/dates';
import { keepFigure } from '../read/gone';
import { UNASKED, deleteRecord, quietly } from './deletions';
import type { SomeWrites } from './handler';
import { changedColumns, insertRow, newColumns, updateRow, type ColumnsByField } from './rowStatements';

/** Every party can stand on either side of a document: the cloud calls that the combined group. */
const COMBINED = { group_name: 'Combined', combine_group: 'Combined', customer_group_id: 3 };

export const partyWrites = {
  createParty: ({ form }, { onlyAdds }) => [
    insertRow('companies', { ...COMBINED, ...newColumns(PARTY_COLUMNS, form), only_added: onlyAdds }),
  ],
  async updateParty({ id, changes }, { exec, assertOpen }) {
    const { address } = changes;
    if (changes.openingBalance !== undefined)
      assertOpen(await firstDayOf(exec, id, num(changes.openingBalance)), 'This opening balance');
    // The address columns are spread last, so the line without its city replaces the whole typed
    // text that PARTY_COLUMNS gives.
    const columns = {
      ...changedColumns(PARTY_COLUMNS, changes),
      ...(address !== undefined && (await addressColumns(exec, id, address))),
    };
    // With no column to change, last_updated must stay too: firstDayOf takes it as the day of the
    // opening balance.
    if (Object.keys(columns).length === 0) return [];
    return [updateRow('companies', id, { ...columns, last_updated: new Date().toISOString(), only_added: null })];
  },
  // The statements of keepFigure come first, while the row still exists.
  deleteParty: async ({ id }, { exec, createdBy }) => [
    ...keepFigure('companies', id),
    ...(await deleteRecord(exec, 'party', id, createdBy)),
  ],
} satisfies SomeWrites;

const PARTY_COLUMNS: ColumnsByField<PartyForm, 'companies'> = {
  ...eachPartyText((field) => (text?: string) => ({ [PARTY_FIELDS[field].column]: str(text) })),
  name: (typed) => {
    const name = str(typed).trim() || 'New Party';
    return { name, company: name };
  },
  gstin: (number) => ({ gst_no: str(number) || null }),
  openingBalance: (balance) => ({ opening_balance: num(balance) }),
};

/** The day (YYYY-MM-DD) from which a new opening balance counts, which has no date. Empty if it is the old one. */
export async function firstDayOf(exec: ErpExecutor, id: number, openingBalance: number): Promise<string> {
  // No row comes back for an unknown party or an unchanged balance. A stored NULL counts as 0, so
  // 0 over NULL is no change.
  const [party] = await exec.query<{ saved: string; traded: string | null }>(
    `SELECT last_updated AS saved, (SELECT min(date) FROM (
        SELECT date FROM sales WHERE customer_id = companies.id
        UNION ALL SELECT date FROM purchases WHERE supplier_id = companies.id
        UNION ALL SELECT date FROM deposits WHERE company_id = companies.id)) AS traded
      FROM companies WHERE id = ? AND coalesce(opening_balance, 0) <> ?`,
    [id, openingBalance],
  );
  if (!party) return '';
  const saved = displayDateToDb(stampToDisplay(party.saved));
  const traded = str(party.traded).slice(0, 10);
  // Days as YYYY-MM-DD sort as text. A first bill of 2024-12-31 on a party last saved in 2025
  // gives 2024-12-31; without documents the day of saving counts.
  return traded && traded < saved ? traded : saved;
}

/** Gives a party without a phone number the one that was typed on its document, unless another till has entered one. */
export const keepTypedPhone = ({ partyId, partyPhone }: LedgerDraft): SqlStatement[] =>
  partyId && partyPhone
    ? quietly([
        {
          sql: `UPDATE records SET version = ${UNASKED}
            WHERE record_table = 'companies' AND key = (SELECT id FROM companies WHERE ${LACKS_PHONE})`,
          params: [partyId],
        },
        {
          sql: `UPDATE companies SET phone = ?, last_updated = ? WHERE ${LACKS_PHONE}`,
          params: [partyPhone, new Date().toISOString(), partyId],
        },
      ])
    : [];

/**
 * Null and blanks count as no phone. Both statements of keepTypedPhone test this, so the one on
 * records has to run first: once the phone is set, the condition no longer holds.
 */
const LACKS_PHONE = "id = ? AND trim(coalesce(phone, '')) = ''";

type AddressParts = Pick<Row<'companies'>, 'address' | 'city' | 'state' | 'postal_code' | 'country'>;

/** The columns of a typed address. The stored city, state, postal code and country stay while it ends with them. */
async function addressColumns(exec: ErpExecutor, id: number, typed: string): Promise<Partial<AddressParts>> {
  const [stored] = await exec.query<AddressParts>(
    'SELECT address, city, state, postal_code, country FROM companies WHERE id = ?',
    [id],
  );
  if (!stored) return {};
  const place = joinAddress([stored.city, stored.state, stored.postal_code, stored.country]);
  const text = typed.trim();
  if (text === joinAddress([stored.address, place])) return { address: stored.address };
  if (!place) return { address: typed };
  // Cuts as many characters as the stored place takes, without looking at them; the next check
  // tells whether they were the place. With Lahore, Pakistan, 18 characters go: "Canal Road,
  // Lahore, Pakistan" leaves "Canal Road", while "Mall Road, Multan" leaves nothing, doesn't join
  // back to the text and is stored whole.
  const line = text.slice(0, -`, ${place}`.length);
  if (joinAddress([line, place]) === text) return { address: line };
  // The old place is cleared, or it would be joined onto the new address on reading.
  return { address: typed, city: '', state: '', postal_code: '', country: '' };
}
