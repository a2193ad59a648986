// Reads records as tills send them to each other: the keys of other records become their lasting names.
import { groupBy } from '#basics/parts';
import type { ErpExecutor, SqlValue } from '../../db/executor';
import { noted } from '../../db/noted';
import type { TableName } from '../../db/rows';
import { decodePurchaseAllocations } from '../../erp/notes';
import { num, str } from '../../records/values';
import { paymentRef } from '../../rules/documentKinds';
import { keyOf } from '../sharing';
import { formerNamesOf } from './formerNames';
import { FORM, isJoined, isNamed, sharedColumns, type Part, type RecordTable } from './forms';
import { BEGINNING, IS_COUNTED } from './figures';

/** The columns of a row that say something unusual, and the rows that belong to it under the name of their table. */
export interface Body {
  [column: string]: SqlValue | readonly Body[];
}

/** The rows that a record says of a part; none where it says nothing. */
export const rowsIn = (part: Body[string] | undefined): readonly Body[] =>
  Array.isArray(part) ? (part as Body[]) : [];

/** One version of a record. A deleted one has no body. */
export interface SharedRecord {
  uid: string;
  table: RecordTable;
  version: number;
  body: Body | null;
  /** What a backup calls it that was made before records had names, and before it was sent. */
  earlier?: string | null;
  /** What a corrected or deleted bill had moved before. */
  former?: string | null;
  /** How long ago the service heard of this version when it answered, in microseconds. The clocks of the tills don't matter for it. */
  age?: number;
  /** When that was, by the clock of the till that has the answer. */
  came?: number;
  /** When its till sent it, by its own clock. */
  sent?: number;
}

/** A record as its till has noted it. */
export interface Known {
  uid: string;
  record_table: RecordTable;
  key: number | null;
  version: number;
  gone: 0 | 1;
  told: number;
  base: string | null;
  restored: number;
  former: string | null;
}

export const knownAs = async (exec: ErpExecutor, uid: string): Promise<Known | undefined> =>
  (await exec.query<Known>('SELECT * FROM records WHERE uid = ?', [uid]))[0];

/** SQL for records that the service hasn't heard of, as an index finds them. */
export const IS_DUE = '(version <> told) = 1 AND version > 0';

/** Whatever somebody does to a record makes it later by more than this. What is `UNASKED` doesn't. */
export const MOST_UNASKED = 9;

/** Records that say how many of one unit another one holds. With `literal` they mean it, whatever the units are called. */
export const SAYS_PACKS: readonly RecordTable[] = ['products', 'unit_conversions'];

/** In `app_kv`: the latest version in these books when they were copied. */
export const COPIED = 'sync.copied';

/** Where edits began of records that the service didn't know then; 0 if these books were never copied. */
export const copiedAt = async (exec: ErpExecutor): Promise<number> => num(await noted(exec, COPIED));

type Row = Record<string, SqlValue>;

/** How a record is in these books; null once it is deleted. */
export const bodyHere = async (exec: ErpExecutor, known: Known): Promise<Body | null> =>
  (await pack(exec, [known]))[0]?.body ?? null;

/** All records are of one table. One whose row is missing counts as deleted. */
export async function pack(exec: ErpExecutor, known: readonly Known[]): Promise<SharedRecord[]> {
  const [first] = known;
  if (!first) return [];
  const table = first.record_table;
  const keys = known.flatMap(({ key, gone }) => (gone || key === null ? [] : key));
  const beginning = BEGINNING[table];
  const rows = await exec.query<Row>(
    `SELECT *${beginning ? `, ${beginning} AS beginning` : ''}${table === 'products' ? `, ${IS_COUNTED} AS counted` : ''} FROM ${table} WHERE ${keyOf(table)} IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(keys)],
  );
  const names = new Names(exec);
  const formerNames = isNamed(table)
    ? await formerNamesOf(
        exec,
        known.map(({ uid }) => uid),
      )
    : undefined;
  const copied = isJoined(table) ? 0 : await copiedAt(exec);
  const rates = table === 'units' ? await ratesOf(exec, keys) : new Map<number, Body[]>();
  const bodies = await bodiesOf(exec, table, { ...FORM[table], key: keyOf(table) }, rows, names);
  await names.find();
  const byKey = new Map(rows.map((row, at) => [num(row[keyOf(table)]), { row, body: bodies[at]?.() }]));
  return known.map(({ uid, key, version, gone, told, base, restored, former }) => {
    const { row, body = null } = (!gone && key !== null && byKey.get(key)) || {};
    if (!body || !row) return { uid, table, version, former, body: null };
    const ownRates = rates.get(num(key));
    return {
      uid,
      table,
      version,
      former,
      body: {
        ...body,
        ...(beginning && { beginning: num(row.beginning) }),
        ...(row.counted && { counted: 1 }),
        ...(SAYS_PACKS.includes(table) && { literal: 1 }),
        // The version that was edited. By that the other till tells what is in this one.
        ...((told !== 0 || copied > 0) && { from: Math.abs(told) || copied }),
        ...(base && isJoined(table) && cameFrom(base, Math.abs(told), version)),
        ...(ownRates && { rates: ownRates }),
        ...(formerNames?.has(uid) && { former_names: formerNames.get(uid) }),
        ...(restored === version && { restored: 1 }),
      },
    };
  });
}

/**
 * The latest versions that are in this one, and how the record was before it was edited. Tills that have been told of different
 * edits, by a service that was replaced or from a copy of the books, both have heard of that. See `noteCopied`.
 */
function cameFrom(base: string, told: number, version: number): Body {
  const { told: body, copied } = JSON.parse(base) as { told: Body; copied?: number };
  const isEdited = told !== version;
  const past = [...versionsIn(body), ...(isEdited && told > 0 ? [told] : [])].slice(-MOST_NAMED);
  return {
    ...(past.length > 0 && { past: past.join(' ') }),
    ...(isEdited && copied !== version && { began: [{ ...body, past: null, began: null }] }),
  };
}

const MOST_NAMED = 30;

/** The versions that a record says are in it. */
export const versionsIn = ({ past }: Body): number[] => (past ? str(past).split(' ').map(Number) : []);

/** How many of smaller units each makes. By that another till tells whether both mean the same by a box. */
async function ratesOf(exec: ErpExecutor, units: readonly number[]): Promise<Map<number, Body[]>> {
  const found = await exec.query<{ unit: number; name: string; factor: number }>(
    `SELECT big_unit_id AS unit, name, factor FROM unit_conversions JOIN units ON units.id = small_unit_id WHERE factor > 1
      UNION ALL SELECT small_unit_id, name, 1 / factor FROM unit_conversions JOIN units ON units.id = big_unit_id
      WHERE factor > 0 AND factor < 1`,
  );
  const rates = new Map<number, Body[]>();
  for (const { unit, name, factor } of found)
    if (units.includes(unit)) rates.set(unit, [...(rates.get(unit) ?? []), { name, factor }]);
  return rates;
}

/** The bodies can only be read once the names are found. */
async function bodiesOf(
  exec: ErpExecutor,
  table: TableName,
  { key = 'id', names: named = {}, parts = {}, of }: Partial<Part> & { key?: string },
  rows: readonly Row[],
  names: Names,
): Promise<(() => Body)[]> {
  const partsOf = new Map<TableName, Map<number, (() => Body)[]>>();
  const keys = JSON.stringify(rows.map((row) => row[key]));
  for (const [partTable, part] of Object.entries(parts) as [TableName, Part][]) {
    const found = await exec.query<Row>(
      `SELECT * FROM ${partTable} WHERE ${part.of} IN (SELECT value FROM json_each(?)) ${part.only ? `AND ${part.only}` : ''} ORDER BY id`,
      [keys],
    );
    const bodies = await bodiesOf(exec, partTable, part, found, names);
    partsOf.set(
      partTable,
      groupBy(bodies, (_, at) => num(found[at]?.[part.of])),
    );
  }
  const columns = [...sharedColumns(table)].filter(([column]) => column !== of);
  for (const row of rows) {
    for (const [column, otherTable] of Object.entries(named)) names.ask(otherTable, row[column]);
    if (table === 'deposits') for (const { id } of decodePurchaseAllocations(row.note)) names.ask('purchases', id);
  }
  return rows.map((row) => () => {
    const body: Body = {};
    for (const [column, usual] of columns) {
      const value = row[column] ?? null;
      const otherTable = named[column];
      if (value !== usual) body[column] = otherTable ? names.of(otherTable, value) : value;
    }
    if (table === 'deposits') {
      // It keeps the number that it has here, and that is on its receipt.
      body.v_no = row.v_no ?? paymentRef(num(row.id));
      const shares = decodePurchaseAllocations(row.note);
      if (shares.length > 0) body.note = null;
      if (shares.length > 0) body.shares = shares.map(({ id, amt }) => ({ bill: names.of('purchases', id), amt }));
    }
    for (const [partTable, byOwner] of partsOf) {
      const own = byOwner.get(num(row[key]));
      if (own) body[partTable] = own.map((read) => read());
    }
    return body;
  });
}

/** Finds the names of many records at once. */
class Names {
  private readonly asked = new Map<RecordTable, Set<SqlValue>>();
  private readonly found = new Map<string, string>();

  constructor(private readonly exec: ErpExecutor) {}

  ask(table: RecordTable, key: SqlValue | undefined): void {
    if (!key) return;
    const keys = this.asked.get(table) ?? new Set();
    this.asked.set(table, keys.add(key));
  }

  async find(): Promise<void> {
    for (const [table, keys] of this.asked) {
      const named = await this.exec.query<{ key: number; uid: string }>(
        'SELECT key, uid FROM records WHERE record_table = ? AND key IN (SELECT value FROM json_each(?))',
        [table, JSON.stringify([...keys])],
      );
      for (const { key, uid } of named) this.found.set(`${table} ${key}`, uid);
    }
  }

  /** 0 and null name nothing, and stay as they are. */
  of(table: RecordTable, key: SqlValue): SqlValue {
    return key ? (this.found.get(`${table} ${String(key)}`) ?? null) : key;
  }
}
