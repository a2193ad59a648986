// What only this till knows of a record, such as the number that the tax authority gave to a sale. A sale that another till
// edits, or that a restored backup sends anew, arrives as the deletion of the old record and as a new one of the same
// reference. In between, this waits in `app_kv`.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { Computed } from '../../erp/write/rowStatements';
import { str } from '../../records/values';
import { ITEM_LISTS, TAX_COLUMNS } from '../onlyHere';
import { KNOWN_ONLY_HERE } from '../sharing';
import type { Values } from './cloudRows';
import { putRow, storedRows, type RowKey, type StoredRow } from './rowWriter';

interface Known {
  /** The value of `alike`. */
  of: string;
  columns: Values;
  /** The rows of its own lists. */
  lists: Partial<Record<TableName, Values[]>>;
  /** The lines of other items' recipes that name it. */
  recipeLines: number[];
}

/**
 * How to tell that a new record is the deleted one: by its reference, and by a column that hardly any edit changes. The
 * number of a deleted sale may be given again on another day.
 */
const SAME = {
  sales: { reference: 'reference_no', alike: 'date' },
  products: { reference: 'code', alike: 'name' },
} as const satisfies Partial<Record<TableName, object>>;
type KnownTable = keyof typeof SAME;

export const isKnownOnlyHere = (table: TableName): table is KnownTable => Object.hasOwn(SAME, table);

const LISTS = Object.keys(ITEM_LISTS) as (keyof typeof ITEM_LISTS)[];

/** For the transaction that deletes the record. */
export async function noteKnownOnlyHere(
  exec: ErpExecutor,
  table: KnownTable,
  { key, values }: StoredRow,
): Promise<SqlStatement> {
  const known = table === 'sales' ? knownOfSale(values) : await knownOfItem(exec, key);
  const name = nameOf(table, values);
  if (!known) return forget(name);
  return {
    sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)',
    params: [name, JSON.stringify({ of: likenessOf(table, values), ...known })],
  };
}

/** For the transaction that stores a pulled record. One that was here already has a number as its key, and kept all. */
export async function knownBefore(
  exec: ErpExecutor,
  table: TableName,
  values: Values,
  key: RowKey,
): Promise<SqlStatement[]> {
  if (!isKnownOnlyHere(table) || typeof key === 'number') return [];
  const name = nameOf(table, values);
  const [note] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [name]);
  if (!note) return [];
  const { of, columns, lists, recipeLines } = JSON.parse(note.value) as Known;
  if (of !== likenessOf(table, values)) return [forget(name)];
  return [
    forget(name),
    ...Object.entries(columns).map(([column, value]) => ({
      sql: `UPDATE ${table} SET ${column} = ? WHERE id = (${key.sql})`,
      params: [value, ...key.params],
    })),
    ...LISTS.flatMap((list) =>
      (lists[list] ?? []).flatMap((row) => putRow(list, undefined, { ...row, ...materialOf(row), product_id: key })),
    ),
    ...recipeLines.map((line) => ({
      sql: `UPDATE product_bom_items SET raw_material_id = (${key.sql}) WHERE id = ? AND raw_material_id IS NULL`,
      params: [...key.params, line],
    })),
  ];
}

/** A recipe may name an item that was deleted meanwhile. */
const materialOf = ({ raw_material_id = null }: Values) =>
  raw_material_id !== null && {
    raw_material_id: new Computed('SELECT id FROM products WHERE id = ?', [raw_material_id]),
  };

const nameOf = (table: KnownTable, values: Values): string =>
  `${KNOWN_ONLY_HERE}${table}.${str(values[SAME[table].reference])}`;

/** A service may add a time to a day. */
const likenessOf = (table: KnownTable, values: Values): string => {
  const text = str(values[SAME[table].alike]);
  return table === 'sales' ? text.slice(0, 10) : text;
};

const forget = (name: string): SqlStatement => ({ sql: 'DELETE FROM app_kv WHERE key = ?', params: [name] });

function knownOfSale(sale: Values): Omit<Known, 'of'> | undefined {
  if (sale.tax_authority_status === 'not_applicable') return undefined;
  const columns = Object.fromEntries(TAX_COLUMNS.map((column) => [column, sale[column] ?? null]));
  return { columns, lists: {}, recipeLines: [] };
}

async function knownOfItem(exec: ErpExecutor, key: number): Promise<Omit<Known, 'of'> | undefined> {
  const lists: Known['lists'] = {};
  for (const list of LISTS) {
    const rows = await storedRows(exec, list, 'product_id = ?', key);
    lists[list] = rows.map(({ values }) =>
      Object.fromEntries(ITEM_LISTS[list].map((column) => [column, values[column] ?? null])),
    );
  }
  const used = await storedRows(exec, 'product_bom_items', 'raw_material_id = ?', key);
  const recipeLines = used.map((line) => line.key);
  const isAny = recipeLines.length > 0 || Object.values(lists).some((rows) => rows.length > 0);
  return isAny ? { columns: {}, lists, recipeLines } : undefined;
}
