// Parties, and the lists that items are filed under.
import type { ErpExecutor } from '../../db/executor';
import type { Row } from '../../db/rows';
import { STORED_PARTY_COLUMNS } from '../../records/parties';
import { cloudTime, pick, stripLocalCols, type BookFields, type Fields } from './fields';
import { takeDifferences } from './joined';
import { bulk, creates, notBuilt, updates, type Building } from './task';

const partyRecord = (party: Row<'companies'>) =>
  pick(
    party,
    ...STORED_PARTY_COLUMNS,
    'group_id group_name customer_group_id customer_group_name company vat_no city state postal_code country',
    'price_group_id price_group_name check_fbr deposit_amount identity_type id_no',
  ) satisfies BookFields<'companies'>;

export const COMPANIES = creates({
  name: 'Companies',
  logAs: 'synccompanies',
  table: 'companies',
  route: bulk('companies'),
  record: partyRecord,
});

export const COMPANY_UPDATES = updates({
  name: 'Company Updates',
  logAs: 'syncCompanyUpdates',
  notBuilt: notBuilt('POST /api/sync/companies-bulk', 'company updates'),
  table: 'companies',
  route: bulk('companies'),
  record: (party) => ({ id: party.remote_id, ...partyRecord(party), last_updated: cloudTime(party.last_updated) }),
});

const categoryRecord = async (category: Row<'categories'>, { refs }: Building) =>
  ({
    ...pick(category, 'code name image slug status discount start end color hide pos_live sorting'),
    parent_id: await refs.of('categories', category, 'parent_id'),
    updated_at: cloudTime(category.updated_at),
  }) satisfies BookFields<'categories'>;

export const CATEGORY = creates({
  name: 'Category',
  logAs: 'synccategory',
  table: 'categories',
  route: bulk('categories'),
  record: categoryRecord,
});

export const CATEGORY_UPDATES = updates({
  name: 'Category Updates',
  logAs: 'syncCategoryUpdates',
  notBuilt: notBuilt('POST /api/sync/categories-bulk', 'category updates'),
  table: 'categories',
  route: bulk('categories'),
  record: async (category, building) => ({ id: category.remote_id, ...(await categoryRecord(category, building)) }),
});

const unitRecord = (unit: Row<'units'>) => stripLocalCols(unit, 'last_updated');

export const UNITS = creates({
  name: 'Units',
  logAs: 'syncunits',
  notBuilt: notBuilt('/api/sync/units-bulk', 'this entity'),
  table: 'units',
  route: bulk('units'),
  // Conversions follow by themselves. What a pull has left of one on the row names a unit by another service's id.
  record: async (unit, { exec, knowsExtensions }) => ({
    ...unitRecord(unit),
    ...{ base_unit: null, operator: null, operation_value: null },
    ...(knowsExtensions && { factors: await factorsOf(exec, unit) }),
  }),
  writeBack: takeDifferences('units'),
});

/** How many of smaller units this one makes. By that the cloud tells whether two tills mean the same by a box. */
export const factorsOf = (exec: ErpExecutor, { id }: Pick<Row<'units'>, 'id'>): Promise<Fields[]> =>
  exec.query(
    `SELECT name, factor FROM unit_conversions JOIN units ON units.id = small_unit_id
        WHERE big_unit_id = ? AND factor > 1
      UNION ALL SELECT name, 1 / factor FROM unit_conversions JOIN units ON units.id = big_unit_id
        WHERE small_unit_id = ? AND factor > 0 AND factor < 1`,
    [id, id],
  );

export const UNIT_UPDATES = updates({
  name: 'Unit Updates',
  logAs: 'syncUnitUpdates',
  notBuilt: notBuilt('POST /api/sync/units-bulk', 'unit updates'),
  table: 'units',
  route: bulk('units'),
  record: (unit) => ({ ...unitRecord(unit), id: unit.remote_id }),
});

const brandRecord = (brand: Row<'brands'>) => ({
  ...stripLocalCols(brand),
  last_updated: cloudTime(brand.last_updated),
});

export const BRANDS = creates({
  name: 'Brands',
  logAs: 'syncbrands',
  notBuilt: notBuilt('/api/sync/brands-bulk', 'this entity'),
  table: 'brands',
  route: bulk('brands'),
  record: brandRecord,
});

export const BRAND_UPDATES = updates({
  name: 'Brand Updates',
  logAs: 'syncBrandUpdates',
  notBuilt: notBuilt('POST /api/sync/brands-bulk', 'brand updates'),
  table: 'brands',
  route: bulk('brands'),
  record: (brand) => ({ ...brandRecord(brand), id: brand.remote_id }),
});
