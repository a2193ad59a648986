// Parties, and the lists that items are filed under.
import type { Row } from '../../db/rows';
import { cloudTime, pick, stripLocalCols, type BookFields } from './fields';
import { creates, editsOf, notBuilt, type Building } from './task';

/**
 * Creates and edits of a party share this list, so a field added here goes out with both.
 */
const partyRecord = (party: Row<'companies'>) =>
  pick(
    party,
    'name phone email opening_balance gst_no address city state postal_code country company vat_no',
    'group_id group_name customer_group_id customer_group_name',
    'price_group_id price_group_name check_fbr deposit_amount identity_type id_no',
  ) satisfies BookFields<'companies'>;

/**
 * Only the edit carries `last_updated`; a create goes without it.
 */
export const PARTIES = [
  creates({ name: 'Companies', table: 'companies', record: partyRecord }),
  editsOf('Company', 'companies', (party) => ({
    ...partyRecord(party),
    last_updated: cloudTime(party.last_updated),
  })),
];

/**
 * The `parent_id` of the row is a local id, so it is looked up through `refs` and not picked with
 * the other fields.
 */
const categoryRecord = async (category: Row<'categories'>, { refs }: Building) =>
  ({
    ...pick(category, 'code name image slug status discount start end color hide pos_live sorting'),
    parent_id: await refs.of('categories', category, 'parent_id'),
    updated_at: cloudTime(category.updated_at),
  }) satisfies BookFields<'categories'>;

export const CATEGORIES = [
  creates({ name: 'Category', table: 'categories', record: categoryRecord }),
  editsOf('Category', 'categories', categoryRecord),
];

/**
 * Unlike a party or category, a unit has no list of fields to send: what `stripLocalCols` leaves
 * is sent, so a new column may go along unless it is named there.
 */
const unitRecord = (unit: Row<'units'>) => stripLocalCols(unit, 'last_updated');

/**
 * The three nulls must come after the spread to override what the row holds. Edits send the row's
 * own values.
 */
export const UNITS = [
  creates({
    name: 'Units',
    notBuilt: notBuilt('/api/sync/units-bulk', 'this entity'),
    table: 'units',
    // Conversions follow by themselves. What a pull has left of one on the row names a unit by another service's id.
    record: (unit) => ({ ...unitRecord(unit), base_unit: null, operator: null, operation_value: null }),
  }),
  editsOf('Unit', 'units', unitRecord),
];

/**
 * Stands after the spread, so that the converted time replaces the stored one.
 */
const brandRecord = (brand: Row<'brands'>) => ({
  ...stripLocalCols(brand),
  last_updated: cloudTime(brand.last_updated),
});

export const BRANDS = [
  editsOf('Brand', 'brands', brandRecord),
  creates({
    name: 'Brands',
    notBuilt: notBuilt('/api/sync/brands-bulk', 'this entity'),
    table: 'brands',
    record: brandRecord,
  }),
];
