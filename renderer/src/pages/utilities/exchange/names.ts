/*
 * Sets out how lists of categories and of units are imported and exported. On import, gather puts
 * the rows into groups, and plan compares one group with the stored record of its name to choose
 * between create, update and keep. Planning stores nothing: it returns the write to be made, or
 * throws a Refusal when a required name is empty.
 */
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
import { Refusal, exported, type ImportExportDomain } from './domain';
import { gatherBy, tell } from './records';

const CATEGORY_COLUMNS: ListColumn<CategoryRow>[] = [{ key: 'name', label: 'Name', value: ({ name }) => name }];

export const CATEGORIES: ImportExportDomain = {
  key: 'categories',
  label: 'Categories',
  noun: 'category',
  dbColumns: [
    {
      key: 'name',
      label: 'Category Name',
      required: true,
      alsoCalled: 'Name, Category, Group, Group Name, نام, کیٹیگری, قسم',
    },
  ],
  // Categories have no marks that could tell two of one name apart, so both mark functions give
  // nothing.
  gather: (rows) =>
    gatherBy(rows, { toldBy: 'name', named: getCategoriesByName, marksIn: () => [], marksOf: () => [] }),
  plan(rows) {
    // Of a name in several rows, the last way to write it holds.
    const name = rows.at(-1)?.cells.name;
    if (!name) throw new Refusal('category name is required');
    const [category] = getCategoriesByName(name);
    const text = () => tell({ 'called {}': name }, category && { 'called {}': category.name });
    if (!category) return { action: 'create', name, text, write: { kind: 'createCategory', name } };
    // This comparison is exact, so a category that the lookup finds under another spelling is
    // renamed to the one in the file.
    return category.name === name
      ? { action: 'keep', name, text }
      : { action: 'update', name, text, write: { kind: 'updateCategory', id: category.id, name } };
  },
  ...exported({ columns: CATEGORY_COLUMNS, records: () => ITEM_CATEGORIES, domain: 'categories' }),
};

const UNIT_COLUMNS: ListColumn<UnitRow>[] = [
  { key: 'full', label: 'Full Name', value: ({ full }) => full },
  { key: 'short', label: 'Short Name', value: ({ short }) => short },
];

export const UNIT_NAMES: ImportExportDomain = {
  key: 'units',
  label: 'Units',
  noun: 'unit',
  dbColumns: [
    {
      key: 'full',
      label: 'Full Name',
      required: true,
      alsoCalled: 'Unit Name, Name, Unit, UOM, یونٹ, نام',
    },
    { key: 'short', label: 'Short Name', required: true, alsoCalled: 'Abbreviation, Symbol, Short, مخفف' },
  ],
  // Each row is a group of its own, which is why plan reads only the first.
  gather: (rows) => rows.map((row) => [row]),
  plan(rows) {
    const [full = '', short = ''] = [rows[0]?.cells.full, rows[0]?.cells.short];
    // A group without a row ends here too, since both names then default to empty.
    if (!full || !short) throw new Refusal('full and short unit names are required');
    // Units are matched by their full name, because many may share a short name such as "pc".
    const unit = getUnitsByName(full).find((one) => normLower(one.full) === normLower(full));
    const text = () => tell({ 'in short {}': short }, unit && { 'in short {}': unit.short });
    if (!unit) return { action: 'create', name: full, text, write: { kind: 'createUnit', full, short } };
    const changes = changesOf(unit, { full, short });
    // The full name is compared as well, because the match above disregards case: with “piece”
    // stored, a row with “Piece” still finds that unit, and the difference can be stored as an
    // update.
    return Object.keys(changes).length === 0
      ? { action: 'keep', name: full, text }
      : { action: 'update', name: full, text, write: { kind: 'updateUnit', id: unit.id, changes } };
  },
  ...exported({ columns: UNIT_COLUMNS, records: () => UNITS, domain: 'units' }),
};
