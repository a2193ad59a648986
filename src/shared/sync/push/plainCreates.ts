// New master data of a build without a host: whole rows, one at a time. All else stays on the device.
import type { ErpExecutor } from '../../db/executor';
import type { Row } from '../../db/rows';
import { storedStocks } from '../../erp/write/stock';
import { remoteIdOf } from '../ids';
import { linkCreate } from '../linkCreate';
import type { SyncedTable } from '../sharing';
import { isNew } from '../unsent';
import { partsOf, stripLocalCols, type Fields } from './fields';
import { unsentDeletionOf } from './references';
import { creates, dueRow, succeeded, type Building, type RowTask } from './task';

interface PlainCreate<T extends SyncedTable> {
  table: T;
  /** Under which the answer has the new id. */
  createIdKey: string;
  /** Columns that mean something on this device only. */
  local?: (keyof Row<T>)[];
  /** Fields that are sent in another form than they are stored in. */
  changed?: (row: Row<T>, building: Building) => Fields | Promise<Fields>;
}

function plainCreates<T extends SyncedTable>({ table, createIdKey, local = [], changed }: PlainCreate<T>): RowTask {
  const task = creates({
    name: table,
    logAs: `push(${table})`,
    table,
    route: { path: `/api/${table}` },
    idIn: (answer) => succeeded(answer) && answer[createIdKey],
    record: async (row, building) => ({
      ...stripLocalCols<Row<T>>(row, ...local),
      ...(await changed?.(row, building)),
    }),
  });
  return {
    ...task,
    pack: async (key, exec, run) => ((await revive(exec, table, key)) ? null : task.pack(key, exec, run)),
  };
}

/** These builds send no deletions. So a new record with a deleted one's code or name counts as its edit. */
async function revive(exec: ErpExecutor, table: SyncedTable, key: number): Promise<boolean> {
  const row = await dueRow(exec, table, isNew(table), key);
  const deletion = row && (await unsentDeletionOf(exec, table, row));
  if (!deletion) return false;
  const { id, type } = deletion;
  const withdrawn = [
    { sql: 'UPDATE deleted_tavo SET sync = 1 WHERE del_id = ? AND type = ?', params: [id, type] },
    { sql: "UPDATE product_deletes SET sync = 1 WHERE remote_product_id = ? AND ? = 'products'", params: [id, table] },
  ];
  await linkCreate(exec, table, row, id, { editFollows: true, writeBack: withdrawn });
  return true;
}

/** Parents go before the rows that name them. */
export const PLAIN_CREATES: readonly RowTask[] = [
  plainCreates({ table: 'companies', createIdKey: 'company_id' }),
  plainCreates({
    table: 'categories',
    createIdKey: 'category_id',
    changed: async (category, { refs }) => ({ parent_id: await refs.of('categories', category, 'parent_id') }),
  }),
  plainCreates({ table: 'brands', createIdKey: 'id' }),
  plainCreates({
    table: 'accounts',
    createIdKey: 'account_id',
    local: ['a_id', 'edited_at'],
    changed: async ({ biller_id }, { exec }) => ({ biller_id: await remoteIdOf(exec, 'billers', biller_id) }),
  }),
  // Which unit it is a multiple of was pulled from the cloud, perhaps from another shop's books.
  plainCreates({ table: 'units', createIdKey: 'id', changed: () => ({ base_unit: null }) }),
  plainCreates({ table: 'products', createIdKey: 'product_id', local: ['synced_image'], changed: itemFields }),
];

async function itemFields(item: Row<'products'>, { exec, refs, isOwnService }: Building): Promise<Fields> {
  return {
    unit: await refs.of('units', item, 'unit'),
    sale_unit: await refs.of('units', item, 'sale_unit'),
    purchase_unit: await refs.of('units', item, 'purchase_unit'),
    secondary_unit_id: await refs.of('units', item, 'secondary_unit_id'),
    category_id: await refs.of('categories', item, 'category_id'),
    brand: await refs.of('brands', item, 'brand'),
    // These builds don't send sales, so the cloud gets the stock as it is now.
    quantity: (await storedStocks(exec, [item.id])).get(item.id),
    ...(isOwnService && {
      barcodes: (await partsOf(exec, 'product_barcodes', 'product_id', item.id)).map((one) => one.product_code),
    }),
  };
}
