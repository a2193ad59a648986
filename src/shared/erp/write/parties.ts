import type { PartyForm } from '../../records/parties';
import { num, str } from '../../records/values';
import { deleteRecord } from './deletions';
import type { WriteHandlers } from './handler';
import { insertRow, updateRow } from './rowStatements';

/** Every party can stand on either side of a document: the cloud calls that the combined group. */
const COMBINED = { group_name: 'Combined', combine_group: 'Combined', customer_group_id: 3 };

export const partyWrites: WriteHandlers<'createParty' | 'updateParty' | 'deleteParty'> = {
  createParty: ({ form }) => ({
    statements: [insertRow('companies', { ...COMBINED, ...partyColumns(form) })],
    domains: ['parties'],
  }),

  updateParty: ({ id, form }) => ({
    statements: [updateRow('companies', id, { ...partyColumns(form), last_updated: new Date().toISOString() })],
    domains: ['parties'],
  }),

  deleteParty: async ({ id }, { exec, createdBy }) => ({
    statements: await deleteRecord(exec, 'party', id, createdBy),
    domains: ['parties'],
  }),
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
    address: str(form.address),
  };
}
