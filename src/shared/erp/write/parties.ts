import type { ErpExecutor } from '../../db/executor';
import type { Row } from '../../db/rows';
import { joinAddress, type PartyForm } from '../../records/parties';
import { num, str } from '../../records/values';
import { deleteRecord } from './deletions';
import type { WriteHandlers } from './handler';
import { insertRow, updateRow } from './rowStatements';

/** Every party can stand on either side of a document: the cloud calls that the combined group. */
const COMBINED = { group_name: 'Combined', combine_group: 'Combined', customer_group_id: 3 };

export const partyWrites: WriteHandlers<'createParty' | 'updateParty' | 'deleteParty'> = {
  createParty: ({ form }) => [
    insertRow('companies', { ...COMBINED, ...partyColumns(form), address: str(form.address) }),
  ],

  updateParty: async ({ id, form }, { exec }) => {
    const address = await addressColumns(exec, id, str(form.address));
    const columns = { ...partyColumns(form), ...address, last_updated: new Date().toISOString() };
    return [updateRow('companies', id, columns)];
  },

  deleteParty: ({ id }, { exec, createdBy }) => deleteRecord(exec, 'party', id, createdBy),
};

function partyColumns(form: PartyForm) {
  const name = str(form.name).trim() || 'New Party';
  return {
    name,
    company: name,
    phone: str(form.phone),
    email: str(form.email),
    gst_no: str(form.gstin) || null,
    opening_balance: num(form.openingBalance),
  };
}

type AddressParts = Pick<Row<'companies'>, 'address' | 'city' | 'state' | 'postal_code' | 'country'>;

/**
 * The columns that make an address read back as it was typed. People edit one text, in which the stored city, state,
 * postal code and country follow the address line: these stay for as long as the text ends with them.
 */
async function addressColumns(exec: ErpExecutor, id: number, typed: string): Promise<Partial<AddressParts>> {
  const [stored] = await exec.query<AddressParts>(
    'SELECT address, city, state, postal_code, country FROM companies WHERE id = ?',
    [id],
  );
  if (!stored) return {};
  const place = joinAddress([stored.city, stored.state, stored.postal_code, stored.country]);
  const text = typed.trim();
  if (text === joinAddress([stored.address, place])) return {};
  if (!place) return { address: typed };
  const line = text.slice(0, -`, ${place}`.length);
  if (joinAddress([line, place]) === text) return { address: line };
  return { address: typed, city: '', state: '', postal_code: '', country: '' };
}
