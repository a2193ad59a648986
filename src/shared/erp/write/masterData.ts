import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { deleteRecord, quietly } from './deletions';
import type { WriteFields } from '../writeOp';
import type { SomeWrites } from './handler';
import { changedColumns, insertRow, newColumns, updateRow, type ColumnsByField } from './rowStatements';

const now = (): string => new Date().toISOString();

/** Writes of the lists that items are filed under and counted in. */
export const masterDataWrites = {
  createCategory: ({ name }) => [insertRow('categories', { code: name, name })],
  // An import names every category again. One that stays as it is isn't sent to the cloud anew.
  updateCategory: ({ id, name }) => [
    {
      sql: 'UPDATE categories SET name = ?, updated_at = ? WHERE id = ? AND name IS NOT ?',
      params: [name, now(), id, name],
    },
  ],
  deleteCategory: async ({ id }, { exec, createdBy }) => [
    ...showWithout('category_id', id),
    ...(await deleteRecord(exec, 'category', id, createdBy)),
  ],

  createUnit: (unit) => [insertRow('units', { ...newColumns(UNIT_COLUMNS, unit), last_updated: now() })],
  updateUnit({ id, changes }) {
    const columns = changedColumns(UNIT_COLUMNS, changes);
    return Object.keys(columns).length === 0 ? [] : [updateRow('units', id, { ...columns, last_updated: now() })];
  },

  // The first factor given for two units stands, whichever is the big one: stock has been counted by it.
  createUnitConversion: ({ bigUnitId, smallUnitId, factor }, { onlyAdds }) => [
    {
      sql: `INSERT OR IGNORE INTO unit_conversions (big_unit_id, small_unit_id, factor, unsent, only_added)
        SELECT ?, ?, ?, 1, ? WHERE NOT EXISTS (SELECT 1 FROM unit_conversions WHERE small_unit_id = ? AND big_unit_id = ?)`,
      params: [bigUnitId, smallUnitId, factor, onlyAdds, bigUnitId, smallUnitId],
    },
  ],
  deleteUnitConversion: ({ id }, { exec, createdBy }) => deleteRecord(exec, 'unitConversion', id, createdBy),

  async createBrand({ name }, { exec }) {
    await assertBrandNameFree(exec, name);
    return [insertRow('brands', { name })];
  },
  async updateBrand({ id, name }, { exec }) {
    await assertBrandNameFree(exec, name, id);
    return [updateRow('brands', id, { name, last_updated: now() })];
  },
  deleteBrand: async ({ id }, { exec, createdBy }) => [
    ...showWithout('brand', id),
    ...(await deleteRecord(exec, 'brand', id, createdBy)),
  ],
} satisfies SomeWrites;

const UNIT_COLUMNS: ColumnsByField<WriteFields['createUnit'], 'units'> = {
  full: (name) => ({ name }),
  short: (code) => ({ code }),
};

/** The items of a deleted category or brand show none from now on. Only another cloud service is told so of each. */
const showWithout = (column: 'category_id' | 'brand', id: number): SqlStatement[] =>
  quietly([{ sql: `UPDATE products SET updated_at = ? WHERE ${column} = ?`, params: [new Date().toISOString(), id] }]);

async function assertBrandNameFree(exec: ErpExecutor, name: string, ownId = 0): Promise<void> {
  const taken = await exec.query('SELECT id FROM brands WHERE name = ? COLLATE NOCASE AND id <> ?', [name, ownId]);
  if (taken.length > 0) throw new Error('A brand with this name already exists');
}
