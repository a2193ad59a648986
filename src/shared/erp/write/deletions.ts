import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerSource } from '../../records/documents';
import { insertRow, type Computed } from './rowStatements';

/** The numbers by which the cloud and the shop's other devices know what kind of record was deleted. */
export const DELETED_TAVO_TYPE = {
  sale: 1,
  product: 2,
  purchase: 3,
  payment: 4,
  quote: 5,
  party: 6,
  deposit: 7,
  expense: 8,
  expenseCategory: 9,
  bankAccount: 10,
  brand: 11,
  moneyTxn: 12,
  loanTxn: 13,
  unitConversion: 14,
  category: 15,
} as const;

export type DeletedTavoType = (typeof DELETED_TAVO_TYPE)[keyof typeof DELETED_TAVO_TYPE];

/** Where a record of each kind lives while it exists. Unit conversions have no counterpart in the cloud. */
export const DELETED_TAVO_SOURCE = {
  1: { table: 'sales', key: 'id', reference: 'reference_no' },
  2: { table: 'products', key: 'id', reference: 'code' },
  3: { table: 'purchases', key: 'id', reference: 'reference_no' },
  4: { table: 'payments', key: 'id' },
  5: { table: 'quotes', key: 'id', reference: 'reference_no' },
  6: { table: 'companies', key: 'id' },
  7: { table: 'deposits', key: 'id' },
  8: { table: 'expenses', key: 'id' },
  9: { table: 'expense_categories', key: 'id' },
  10: { table: 'accounts', key: 'a_id' },
  11: { table: 'brands', key: 'id', reference: 'name' },
  12: { table: 'bank_go', key: 'id' },
  13: { table: 'bank_go', key: 'id' },
  14: null,
  15: { table: 'categories', key: 'id' },
} as const satisfies Record<DeletedTavoType, DeletionSource | null>;

export interface DeletionSource {
  table: string;
  key: string;
  /** The column of which the cloud lets no two records have the same value. */
  reference?: string;
}

/** For changes that give no record a new version. The triggers that do so look for a row in `taking_in`. */
export const quietly = (statements: readonly SqlStatement[]): SqlStatement[] => [
  { sql: 'INSERT INTO taking_in (id) VALUES (1)' },
  ...statements,
  { sql: 'DELETE FROM taking_in' },
];

/** SQL for the next version of a record that the others have to hear of, but that gives way to whatever somebody does to it. */
export const UNASKED = 'version + 1';

/** Deletes one record and notes that for the cloud. What belongs to the record is its own area's to clear. */
export async function deleteRecord(
  exec: ErpExecutor,
  kind: keyof typeof DELETED_TAVO_TYPE,
  id: number,
  createdBy: number,
): Promise<SqlStatement[]> {
  const type = DELETED_TAVO_TYPE[kind];
  // Only unit conversions have no source there.
  const { table, key } = DELETED_TAVO_SOURCE[type] ?? { table: 'unit_conversions', key: 'id' };
  return [
    { sql: `DELETE FROM ${table} WHERE ${key} = ?`, params: [id] },
    await buildDeletedTavoRecord(exec, type, id, createdBy),
  ];
}

/**
 * The statement that notes the deletion of a record for the cloud, if that has it. Build it while the record is there,
 * and run it in the transaction that deletes it, after that.
 */
export async function buildDeletedTavoRecord(
  exec: ErpExecutor,
  type: DeletedTavoType,
  localId: number,
  createdBy: number,
): Promise<SqlStatement> {
  const known = await knownToCloudAs(exec, type, localId);
  return insertRow('deleted_tavo', {
    user_id: createdBy,
    del_id: known?.id ?? localId,
    type,
    sync: known ? 0 : 1,
    ...(known?.reference && { reference: known.reference }),
  });
}

/** Notes that an edited document's new row stands for the old one. Otherwise two tills' edits would make two of it. */
export function noteReplaced(
  table: 'sales' | 'purchases',
  edited: LedgerSource | undefined,
  by: Computed,
): SqlStatement[] {
  if (edited?.table !== table) return [];
  return [
    // It keeps its name.
    { sql: `DELETE FROM records WHERE record_table = ? AND key = (${by.sql})`, params: [table, ...by.params] },
    {
      sql: `UPDATE records SET key = (${by.sql}), gone = 0, version = version + 1 WHERE record_table = ? AND key = ?`,
      params: [...by.params, table, edited.pk],
    },
  ];
}

async function knownToCloudAs(exec: ErpExecutor, type: DeletedTavoType, localId: number) {
  const source: DeletionSource | null = DELETED_TAVO_SOURCE[type];
  if (!source) return null;
  const [row] = await exec.query<{ remote_id: number | null; sync: number; reference: string | null }>(
    `SELECT remote_id, sync, ${source.reference ?? 'NULL'} AS reference FROM ${source.table} WHERE ${source.key} = ?`,
    [localId],
  );
  if (!row) return null;
  // An item that an earlier version sent may have taken over the cloud's id as its own.
  const id = row.remote_id ?? (type === DELETED_TAVO_TYPE.product && row.sync === 1 ? localId : null);
  return id === null ? null : { id, reference: row.reference };
}
