// Two tills that were used alone may each have made the same thing. What the service has first stands, and gains what only
// the second till had noted of it.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { holdersOfCodes } from '../../erp/write/itemCodes';
import { num, str } from '../../records/values';
import { codesOfItem } from '../../rules/itemCodes';
import { isSameName } from '../../rules/sameName';
import { shareCode } from '../itemCodes';
import { noteDifference } from './differences';
import { placesNaming, type RecordTable } from './forms';
import { pack, type Body, type Known, type SharedRecord } from './pack';
import { codesInBody } from './room';

export interface Twin {
  /** The record of this till. From now on it goes by the other one's name. */
  known: Known;
  body: Body;
  along: readonly SqlStatement[];
}

export async function twinOf(exec: ErpExecutor, theirs: SharedRecord): Promise<Twin | undefined> {
  const { table, body } = theirs;
  if (!body) return undefined;
  // The first rate between two units stands: stock has been counted by it.
  if (table === 'unit_conversions') {
    const [known] = await exec.query<Known>(SAME_UNITS, [str(body.big_unit_id), str(body.small_unit_id)]);
    return known && { known, body, along: [] };
  }
  const candidates = await neverTold(exec, table, await alike(exec, table, body));
  for (const known of candidates) {
    const own = (await pack(exec, [known]))[0]?.body;
    if (own && isSame(table, own, body)) return joined(table, known, own, body);
  }
  return undefined;
}

const SAME_UNITS = `SELECT records.* FROM unit_conversions CROSS JOIN records ON record_table = 'unit_conversions' AND key = id
  WHERE big_unit_id = (SELECT key FROM records WHERE uid = ?) AND small_unit_id = (SELECT key FROM records WHERE uid = ?)`;

/** The keys of rows that may stand for the same. */
async function alike(exec: ErpExecutor, table: RecordTable, body: Body): Promise<number[]> {
  if (table === 'products') return (await holdersOfCodes(exec, codesOfItem(codesInBody(body)))).map(({ id }) => id);
  if (!NAMED.includes(table)) return [];
  // There are few rows in these tables.
  const rows = await exec.query<{ id: number; name: string }>(`SELECT id, name FROM ${table}`);
  return rows.filter(({ name }) => isSameName(name, body.name)).map(({ id }) => id);
}

const NAMED: readonly RecordTable[] = ['units', 'categories', 'expense_categories', 'brands'];

const neverTold = (exec: ErpExecutor, table: RecordTable, keys: readonly number[]): Promise<Known[]> =>
  keys.length === 0
    ? Promise.resolve([])
    : exec.query<Known>(
        'SELECT * FROM records WHERE record_table = ? AND key IN (SELECT value FROM json_each(?)) AND told = 0 AND gone = 0 ORDER BY key',
        [table, JSON.stringify(keys)],
      );

function isSame(table: RecordTable, own: Body, theirs: Body): boolean {
  if (!isSameName(own.name, theirs.name)) return false;
  if (table === 'units') return contradiction(own, theirs) === undefined;
  if (table !== 'products') return (own.parent_id ?? 0) === (theirs.parent_id ?? 0);
  const isAsMany = own.secondary_unit_id === theirs.secondary_unit_id && own.conversion_rate === theirs.conversion_rate;
  return (
    shareCode(codesInBody(own), codesInBody(theirs)) &&
    (own.unit ?? 0) === (theirs.unit ?? 0) &&
    (isAsMany || !own.secondary_unit_id || !theirs.secondary_unit_id)
  );
}

/** How many of other units one makes, for the first of them of which both tills say another number. */
export function contradiction(own: Body, theirs: Body): { name: string; factor: number } | undefined {
  const [ownRates, theirRates] = [own, theirs].map(({ rates }) => (Array.isArray(rates) ? (rates as Body[]) : []));
  for (const { name, factor } of ownRates ?? []) {
    const other = theirRates?.find((one) => isSameName(one.name, name));
    if (other && Math.abs(num(other.factor) / num(factor) - 1) > 1e-6) return { name: str(name), factor: num(factor) };
  }
  return undefined;
}

function joined(table: RecordTable, known: Known, own: Body, theirs: Body): Twin {
  const body: Body = { ...own, ...theirs };
  if (table !== 'products') return { known, body, along: [] };
  const barcodes = new Set([...codesOfItem({ ...codesInBody(theirs), boxBarcode: '', itemCode: '' })]);
  const ownCodes = codesOfItem({ ...codesInBody(own), boxBarcode: '' });
  for (const code of ownCodes) if (!isSameName(code, theirs.code)) barcodes.add(code);
  body.product_barcodes = [...barcodes].map((product_code) => ({ product_code }));
  // The price of a box of 24 would be wrong for one of 12.
  if (own.pack_quantity !== theirs.pack_quantity && theirs.pack_quantity)
    for (const field of ['pack_sale_price', 'pack_cost', 'box_barcode']) if (!(field in theirs)) delete body[field];
  const holdsOwnCount = Boolean(own.counted) && !theirs.counted;
  if (holdsOwnCount) body.beginning = own.beginning ?? 0;
  const differing = TOLD.flatMap(([field, called]) =>
    field in own && own[field] !== theirs[field] ? `${called} is now ${str(theirs[field]) || '0'}, and was ${str(own[field])}` : [],
  );
  return {
    known,
    body,
    along: [
      ...(own.counted && !holdsOwnCount ? [takeBackCounts(num(known.key))] : []),
      ...(differing.length > 0 ? [noteDifference(`${str(theirs.name)}: its ${differing.join('; its ')} on this till`)] : []),
    ],
  };
}

const TOLD = [
  ['price', 'sale price'],
  ['cost', 'purchase price'],
  ['wholesale_price', 'wholesale price'],
  ['pack_quantity', 'pack size'],
  ['pack_sale_price', 'sale price of a box'],
] as const;

/**
 * The other till's count holds. So what led to the count of this one moves nothing in the shared books. Both lines stay in
 * the history, and no other till ever sees one without the other.
 */
const takeBackCounts = (item: number): SqlStatement => ({
  sql: `INSERT INTO adjustment_items (adjustment_id, product_id, quantity, warehouse_id, type, created_at)
    SELECT adjustment_id, product_id, abs(quantity), line.warehouse_id,
      iif(type = 'subtraction' OR quantity < 0, 'addition', 'subtraction'), created_at
    FROM adjustment_items AS line CROSS JOIN records ON record_table = 'adjustments' AND key = adjustment_id AND told = 0
    WHERE product_id = ?`,
  params: [item],
});

/** Has all that names one row of a table name another. */
export const repoint = (table: RecordTable, from: number, to: number): SqlStatement[] =>
  placesNaming(table).map(({ place, column }) => ({
    sql: `UPDATE ${place} SET ${column} = ? WHERE ${column} = ?`,
    params: [to, from],
  }));
