// Tills that were used alone may have made the same thing. The service's stands, and gains the other's codes, batches and serial numbers.
import { words } from '#basics/words';
import { isAny, type ErpExecutor, type SqlStatement, type SqlValue } from '../../db/executor';
import { buildAdjustStock } from '../../erp/write/adjustments';
import { holdersOfCodes } from '../../erp/write/itemCodes';
import { num, str } from '../../records/values';
import { codeKey, codesOfItem } from '../../rules/itemCodes';
import { isSameName } from '../../rules/sameName';
import { codesInBody, shareCode } from './codes';
import { TYPED, hasMadeUpCode, noteBefore, tellRate, tellTyped } from './differences';
import { keyOf } from '../sharing';
import { FORM, placesNaming, type RecordTable } from './forms';
import { joinLists, saidIn } from './merge';
import { IS_DUE, bodyHere, rowsIn, type Body, type Known, type SharedRecord } from './pack';

interface Twin {
  /** The record of this till. From now on it goes by the other one's name. */
  known: Known;
  body: Body;
  along: readonly SqlStatement[];
  /** What is done here as soon as the two are one. */
  after?: readonly SqlStatement[];
}

export async function twinOf(exec: ErpExecutor, theirs: SharedRecord): Promise<Twin | undefined> {
  const { table, body } = theirs;
  if (!body) return undefined;
  // The first rate between two units stands, too, whichever is the big one: stock has been counted by it.
  if (table === 'unit_conversions') {
    const [known] = await exec.query<Known>(SAME_UNITS, [str(body.big_unit_id), str(body.small_unit_id)]);
    if (!known) return undefined;
    const own = (await bodyHere(exec, known)) ?? body;
    const holdsOwn = isOutranked(body, own);
    return { known, body: holdsOwn ? own : body, along: await tellRate(exec, known, body, holdsOwn) };
  }
  // This till has it from a backup that was made before the two met.
  const sql = 'SELECT * FROM records WHERE record_table = ? AND gone = 0 AND uid IN (SELECT value FROM json_each(?))';
  const [same] = body.former_names ? await exec.query<Known>(sql, [table, str(body.former_names)]) : [];
  const was = same && (await bodyHere(exec, same));
  if (was) return { ...(await joined(exec, table, same, was, body)), body };
  const candidates = await unknownThere(exec, table, await alike(exec, table, body));
  for (const known of candidates) {
    const own = await bodyHere(exec, known);
    // A code that was made up to leave another item its own means nothing.
    if (own && table === 'products' && (await hasMadeUpCode(exec, num(known.key)))) delete own.code;
    if (own && isSame(table, own, body)) return joined(exec, table, known, own, body);
  }
  return undefined;
}

const SAME_UNITS = `SELECT records.* FROM unit_conversions CROSS JOIN records ON record_table = 'unit_conversions' AND key = id
  WHERE (SELECT count(*) FROM records WHERE uid IN (?, ?) AND key IN (big_unit_id, small_unit_id)) = 2`;

/** The keys of rows that may stand for the same. */
async function alike(exec: ErpExecutor, table: RecordTable, body: Body): Promise<number[]> {
  if (table === 'products') return (await holdersOfCodes(exec, codesOfItem(codesInBody(body)))).map(({ id }) => id);
  const columns = NAMED[table];
  if (!columns) return [];
  // There are few rows in these tables, and few parties that were never sent.
  const unsent = table === 'companies' ? `JOIN records ON key = id WHERE ${IS_DUE} AND record_table = 'companies'` : '';
  const rows = await exec.query<Record<string, SqlValue>>(
    `SELECT ${keyOf(table)} AS alike, ${columns.join(', ')} FROM ${table} ${unsent}`,
  );
  const calledSo = (column: string) => rows.filter((row) => row[column] && isSameName(row[column], body[column]));
  return (columns.map(calledSo).find((found) => found.length > 0) ?? []).map((row) => num(row.alike));
}

/** The columns by whose text two records may be the same. Lists show of “Pieces” and “pcs” only that both are “pcs”. */
const NAMED: Partial<Record<RecordTable, readonly string[]>> = {
  units: ['name', 'code'],
  categories: ['name'],
  expense_categories: ['name'],
  brands: ['name'],
  companies: ['name'],
  accounts: ['a_title'],
};

/** Those that the service hasn't told, whatever another one knows of them. */
const unknownThere = (exec: ErpExecutor, table: RecordTable, keys: readonly number[]): Promise<Known[]> =>
  keys.length === 0
    ? Promise.resolve([])
    : exec.query<Known>(
        'SELECT * FROM records WHERE record_table = ? AND key IN (SELECT value FROM json_each(?)) AND told <= 0 AND gone = 0 ORDER BY key',
        [table, JSON.stringify(keys)],
      );

function isSame(table: RecordTable, own: Body, theirs: Body): boolean {
  if (table === 'units') return contradiction(own, theirs) === undefined;
  if (!isSameName(own.name, theirs.name)) return false;
  if (table === 'companies') return isSamePerson(own, theirs);
  if (table === 'accounts') return isSameAccount(own, theirs);
  if (table !== 'products') return (own.parent_id ?? 0) === (theirs.parent_id ?? 0);
  const isAsMany = own.secondary_unit_id === theirs.secondary_unit_id && own.conversion_rate === theirs.conversion_rate;
  return (
    shareCode(codesInBody(own), codesInBody(theirs)) &&
    (own.unit ?? 0) === (theirs.unit ?? 0) &&
    (isAsMany || !own.secondary_unit_id || !theirs.secondary_unit_id)
  );
}

/** Two people may share a name, but not with their phone and e-mail. What they owe from earlier has to be one sum. */
function isSamePerson(own: Body, theirs: Body): boolean {
  const [phone, other] = [own, theirs].map((one) => str(one.phone).replace(/\D/g, '').slice(-9));
  const isOne = (column: string): boolean => !own[column] || !theirs[column] || own[column] === theirs[column];
  return phone !== '' && phone === other && isOne('email') && isOne('opening_balance');
}

/** A bank has one account of a number. */
function isSameAccount(own: Body, theirs: Body): boolean {
  const [number, other] = [own, theirs].map((one) => str(one.a_account).replace(/\W/g, ''));
  return number !== '' && number === other && own.a_type === theirs.a_type;
}

/** How many of other units one makes, for the first of them of which both tills say another number. */
export function contradiction(own: Body, theirs: Body): { name: string; factor: number } | undefined {
  const [ownRates, theirRates] = [own, theirs].map(({ rates }) => rowsIn(rates));
  for (const { name, factor } of ownRates ?? []) {
    const other = theirRates?.find((one) => isSameName(one.name, name));
    if (other && Math.abs(num(other.factor) / num(factor) - 1) > 1e-6) return { name: str(name), factor: num(factor) };
  }
  return undefined;
}

/** Whoever may only add such records changes nothing of what others have entered. */
const isOutranked = (one: Body, other: Body): boolean => Boolean(one.only_added) && !other.only_added;

async function joined(exec: ErpExecutor, table: RecordTable, known: Known, own: Body, theirs: Body): Promise<Twin> {
  // Otherwise the first one's figures hold.
  const holdsOwn = isOutranked(theirs, own);
  const [held, other] = holdsOwn ? [own, theirs] : [theirs, own];
  const body: Body = { ...held };
  for (const [part, { called }] of Object.entries(FORM[table].parts ?? {})) {
    const rows = called && joinLists(called, [own[part], undefined, theirs[part]], holdsOwn);
    if (rows) body[part] = rows;
  }
  // What was typed with the other gives way to no empty box.
  const typed = table === 'products' ? OF_ITEMS : Object.values(TYPED[table] ?? {});
  for (const column of other.only_added ? [] : typed)
    body[column] = saidIn(body, column) || (saidIn(other, column) ?? body[column] ?? null);
  if (table !== 'products') return { known, body, along: [], after: tellTyped(table, other, body) };
  const onPieces = (one: Body) => codesOfItem({ ...codesInBody(one), boxBarcode: '' });
  body.code ||= str(other.code);
  const barcodes = [held, other].flatMap(onPieces).filter((code) => codeKey(code) !== codeKey(str(body.code)));
  const apart = new Map<string, string>();
  for (const code of barcodes) if (!apart.has(codeKey(code))) apart.set(codeKey(code), code);
  body.product_barcodes = [...apart.values()].map((product_code) => ({ product_code }));
  const item = num(known.key);
  // A till that has never counted it says nothing of its stock.
  const holdsOwnCount = Boolean(own.counted) && (holdsOwn || !theirs.counted);
  // What was typed with the item here is a count like any other: what the other till had sold before is in it.
  const counted = holdsOwnCount ? num(own.beginning) : 0;
  const { beginning = 0, created_at = '' } = theirs;
  Object.assign(body, { beginning, created_at: holdsOwnCount ? '' : created_at });
  const givesWay = Boolean(own.counted) && !holdsOwnCount;
  const isRecounted = givesWay && (own.beginning !== beginning || (await isAny(exec, OWN_COUNTS, [item])));
  const counts = new Map([[item, { at: Date.parse(str(own.created_at)) || 0 }]]);
  return {
    known,
    body,
    along: [noteBefore(item, { isRecounted }), ...(givesWay ? takeBackCounts(item) : [])],
    after: [
      ...(counted === 0 ? [] : buildAdjustStock(new Map([[item, counted]]), 1, { counts })),
      ...(holdsOwn ? tellTyped(table, theirs, { ...body, beginning: counted || beginning }) : []),
    ],
  };
}

/** What somebody may not have typed yet of an item. One without a box or a wholesale price has none. */
const OF_ITEMS = words(
  'cost category_id brand image pct_code model_number size product_details expiry_date mfg_date cf1 cf2 cf3',
);

const OWN_COUNTS = `adjustment_items CROSS JOIN records ON record_table = 'adjustments' AND key = adjustment_id AND told <= 0
  WHERE product_id = ?`;

/**
 * The other till's count holds. So what led to the count of this one moves nothing in the shared books. Both lines stay in
 * the history, and no other till ever sees one without the other.
 */
const takeBackCounts = (item: number): SqlStatement[] => [
  {
    sql: `INSERT INTO adjustment_items (adjustment_id, product_id, quantity, warehouse_id, type, created_at)
      SELECT adjustment_id, product_id, abs(quantity), line.warehouse_id,
        iif(type = 'subtraction' OR quantity < 0, 'addition', 'subtraction'), created_at
      FROM adjustment_items AS line CROSS JOIN records ON record_table = 'adjustments' AND key = adjustment_id AND told <= 0
      WHERE product_id = ?`,
    params: [item],
  },
  ...[
    "UPDATE records SET version = version + 1 WHERE record_table = 'adjustments' AND told <= 0 AND key",
    "UPDATE adjustments SET is_count = 0 WHERE id IN (SELECT key FROM records WHERE record_table = 'adjustments' AND told <= 0) AND id",
  ].map((sql) => ({
    sql: `${sql} IN (SELECT adjustment_id FROM adjustment_items WHERE product_id = ?)`,
    params: [item],
  })),
];

/** Has all that names one row of a table name another. */
export const repoint = (table: RecordTable, from: number, to: number): SqlStatement[] =>
  placesNaming(table).map(({ place, column }) => ({
    sql: `UPDATE ${place} SET ${column} = ? WHERE ${column} = ?`,
    params: [to, from],
  }));
