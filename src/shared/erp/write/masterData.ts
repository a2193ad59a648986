import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { deleteRecord } from './deletions';
import type { WriteHandlers } from './handler';
import { touchOfItem } from './itemTouch';
import { insertRow, updateRow } from './rowStatements';

const now = (): string => new Date().toISOString();

/** Writes of the lists that items are filed under and counted in. */
export const masterDataWrites: WriteHandlers<
  | 'createCategory'
  | 'updateCategory'
  | 'deleteCategory'
  | 'createUnit'
  | 'updateUnit'
  | 'createUnitConversion'
  | 'deleteUnitConversion'
  | 'createBrand'
  | 'updateBrand'
  | 'deleteBrand'
> = {
  createCategory: ({ name }) => ({
    statements: [insertRow('categories', { code: name, name })],
    domains: ['categories'],
  }),
  updateCategory: ({ id, name }) => ({
    statements: [updateRow('categories', id, { name, updated_at: now() })],
    domains: ['categories'],
  }),
  deleteCategory: async ({ id }, { exec, createdBy }) => ({
    statements: [unlinkItems('category_id', id), ...(await deleteRecord(exec, 'category', id, createdBy))],
    domains: ['categories', 'items'],
  }),

  createUnit: ({ full, short }) => ({
    statements: [insertRow('units', { code: short, name: full, last_updated: now() })],
    domains: ['units'],
  }),
  updateUnit: ({ id, full, short }) => ({
    statements: [updateRow('units', id, { code: short, name: full, last_updated: now() })],
    domains: ['units'],
  }),

  // The first factor given for two units stands: stock has been counted by it.
  createUnitConversion: ({ bigUnitId, smallUnitId, factor }) => ({
    statements: [
      {
        sql: 'INSERT OR IGNORE INTO unit_conversions (big_unit_id, small_unit_id, factor, unsent) VALUES (?, ?, ?, 1)',
        params: [bigUnitId, smallUnitId, factor],
      },
    ],
    domains: ['unitConversions'],
  }),
  deleteUnitConversion: async ({ id }, { exec, createdBy }) => ({
    statements: await deleteRecord(exec, 'unitConversion', id, createdBy),
    domains: ['unitConversions'],
  }),

  async createBrand({ name }, { exec }) {
    await assertBrandNameFree(exec, name);
    return { statements: [insertRow('brands', { name })], domains: ['brands'] };
  },
  async updateBrand({ id, name }, { exec }) {
    await assertBrandNameFree(exec, name, id);
    return { statements: [updateRow('brands', id, { name, last_updated: now() })], domains: ['brands'] };
  },
  deleteBrand: async ({ id }, { exec, createdBy }) => ({
    statements: [unlinkItems('brand', id), ...(await deleteRecord(exec, 'brand', id, createdBy))],
    domains: ['brands', 'items'],
  }),
};

/** Takes a category or brand off its items, and marks them as edited so that the cloud hears of it. */
function unlinkItems(column: 'category_id' | 'brand', id: number): SqlStatement {
  const time = touchOfItem();
  return {
    sql: `UPDATE products SET ${column} = NULL, updated_at = ${time.sql} WHERE ${column} = ?`,
    params: [...time.params, id],
  };
}

async function assertBrandNameFree(exec: ErpExecutor, name: string, ownId = 0): Promise<void> {
  const taken = await exec.query('SELECT id FROM brands WHERE name = ? COLLATE NOCASE AND id <> ?', [name, ownId]);
  if (taken.length > 0) throw new Error('A brand with this name already exists');
}
