import {
  ITEM_CATEGORIES,
  UNITS,
  getCategoriesByName,
  getUnitsByName,
  normLower,
  type CategoryRow,
  type UnitRow,
} from '#data/books';
import type { ListColumn } from '#kit';
import { changesOf } from '#shared/records/changes';
import { exported, type ImportExportDomain } from './domain';

const CATEGORY_COLUMNS: ListColumn<CategoryRow>[] = [{ key: 'name', label: 'Name', value: ({ name }) => name }];

export const CATEGORIES: ImportExportDomain = {
  key: 'categories',
  label: 'Categories',
  matching: 'updates',
  dbColumns: [{ key: 'name', label: 'Category Name', required: true, alsoCalled: ['Group', 'Group Name'] }],
  resolveRow({ name: typed = '' }) {
    const name = typed.trim();
    if (!name) return { error: 'category name is required' };
    const [category] = getCategoriesByName(name);
    return category
      ? { action: 'update', op: { kind: 'updateCategory', id: category.id, name } }
      : { action: 'create', op: { kind: 'createCategory', name } };
  },
  ...exported({
    columns: CATEGORY_COLUMNS,
    id: ({ id }) => id,
    records: () => ITEM_CATEGORIES,
    domain: 'categories',
  }),
};

const UNIT_COLUMNS: ListColumn<UnitRow>[] = [
  { key: 'full', label: 'Full Name', value: ({ full }) => full },
  { key: 'short', label: 'Short Name', value: ({ short }) => short },
];

export const UNIT_NAMES: ImportExportDomain = {
  key: 'units',
  label: 'Units',
  matching: 'updates',
  dbColumns: [
    { key: 'full', label: 'Full Name', required: true, alsoCalled: ['Unit Name', 'Unit', 'UOM'] },
    { key: 'short', label: 'Short Name', required: true, alsoCalled: ['Abbreviation', 'Symbol'] },
  ],
  resolveRow({ full: typedFull = '', short: typedShort = '' }) {
    const [full, short] = [typedFull.trim(), typedShort.trim()];
    if (!full || !short) return { error: 'full and short unit names are required' };
    // Units are matched by their full name, because many may share a short name such as "pc".
    const unit = getUnitsByName(full).find((one) => normLower(one.full) === normLower(full));
    return unit
      ? { action: 'update', op: { kind: 'updateUnit', id: unit.id, changes: changesOf(unit, { full, short }) } }
      : { action: 'create', op: { kind: 'createUnit', full, short } };
  },
  ...exported({ columns: UNIT_COLUMNS, id: ({ id }) => id, records: () => UNITS, domain: 'units' }),
};
