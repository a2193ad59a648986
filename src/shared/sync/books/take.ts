// Takes in what other tills have changed. The later version of a record holds.
import { isAny, type ErpExecutor, type SqlStatement, type SqlValue } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { keepFigure } from '../../erp/read/gone';
import { encodePurchaseAllocations, purchasesNamedIn } from '../../erp/notes';
import { keepCompleted, reopenConverted } from '../../erp/write/conversions';
import { quietly } from '../../erp/write/deletions';
import { Computed, insertRow, updateRow } from '../../erp/write/rowStatements';
import { num, str } from '../../records/values';
import { note } from '../../db/noted';
import { keyOf } from '../sharing';
import { aheadOf } from './counts';
import { noteChangedTwice, noteMadeTwice, noteSetTwice, tellKept } from './differences';
import { nameAnew } from './formerNames';
import { FORM, sharedColumns, type Part, type RecordTable } from './forms';
import { book, reckon, reckonLoan } from './figures';
import { baseOf, joinEdits, toldBodyOf } from './merge';
import { MOST_UNASKED, bodyHere, knownAs, rowsIn, type Body, type Known, type SharedRecord } from './pack';
import { literally } from './packs';
import { leaveCodes, makeRoom } from './room';
import { isStillNeeded } from './stillNeeded';
import { repoint, twinOf } from './twins';

/** Two tills hardly ever give one version. */
const chance = (): number => 1 + Math.floor(Math.random() * 1000);

/** Later than a version, and later than all that anybody did until now. */
export const laterThan = (version: number): number => Math.max(version, Date.now() * 1000) + chance();

/** Keeps what a bill had moved before it was corrected or deleted, once it is taken in. */
export async function keepFormer(exec: ErpExecutor, { uid, version, former }: SharedRecord): Promise<void> {
  const sql = 'UPDATE records SET former = json(?) WHERE uid = ? AND version = ?';
  if (former) await exec.writeTx([{ sql, params: [former, uid, version] }]);
}

/** Stores one record of another till, whole or not at all. `exec` is in a turn of the books' queue. */
export async function take(exec: ErpExecutor, sent: SharedRecord): Promise<void> {
  const { uid, table, version, earlier } = sent;
  if (earlier) await recognise(exec, earlier, sent);
  const known = await knownAs(exec, uid);
  // It is here, or what was made of it here.
  if (known?.told === version) return;
  const body = sent.body && (await literally(exec, table, sent.body, known && toldBodyOf(known)));
  const record = { ...sent, body };
  const twin = body && !known?.version ? await twinOf(exec, record) : undefined;
  if (twin) {
    const moved = known?.key && twin.known.key ? repoint(table, known.key, twin.known.key) : [];
    const later = { ...record, body: twin.body, version: laterThan(version) };
    return store(exec, twin.known, later, record, [...moved, ...twin.along], twin.after);
  }
  const isChangedTwice = known && (await noteChangedTwice(exec, known, record));
  if (known && isAlive(known) && body) {
    const joined = await joinEdits(exec, known, record);
    if (joined) {
      await noteSetTwice(exec, known, joined, record);
      if (joined.body === body) return store(exec, known, record, record);
      // Other tills that were told what this one had been told then know that it is in it.
      const told = { ...record, version: Math.max(version, Math.abs(known.told)) };
      // Nobody has edited it now: what a third till has changed since the two edits is later.
      const later = Math.max(version, known.version) + MOST_UNASKED + chance();
      return store(exec, known, { ...record, body: joined.body, version: later }, told);
    }
  }
  if (!known?.version) await noteMadeTwice(exec, record);
  // What was changed here is later, and goes up next. By the version that it began with, the other till tells that it lost one.
  // What another service or an older copy of it has from before that isn't what anybody here began with.
  if (known && known.version >= version)
    return isChangedTwice || version < Math.abs(known.told) ? undefined : exec.writeTx([noteTold(record)]);
  if (body) return store(exec, known, record, record);
  if (!known || !isAlive(known))
    return exec.writeTx([
      {
        sql: `INSERT INTO records (uid, record_table, version, gone, told) VALUES (?, ?, ?, 1, ?)
          ON CONFLICT (uid) DO UPDATE SET version = excluded.version, told = excluded.told`,
        params: [uid, table, version, version],
      },
    ]);
  // Whoever went back to a backup wants what it holds, also if another till has gone back to one without it.
  // A till that has heard of that gives a later version, wherever its clock stands.
  const isWanted = version + Math.max(aheadOf(sent), 0) <= known.restored;
  if (isWanted || (await isStillNeeded(exec, table, known.key)))
    return exec.writeTx([
      { sql: 'UPDATE records SET version = ?, told = ? WHERE uid = ?', params: [laterThan(version), version, uid] },
      ...(isWanted ? [] : tellKept(await bodyHere(exec, known))),
    ]);
  // This till may have deleted the other sale of the same order.
  if (table === 'sales' || table === 'purchases' || table === 'quotes')
    await exec.writeTx(await reopenConverted(exec, { table, pk: num(known.key) }));
  return drop(exec, known, version);
}

const isAlive = ({ gone, key }: Known): boolean => !gone && key !== null;

/**
 * A record of the time before the names that was sent from another copy of these books, or whose answer was lost. Of others an
 * earlier name tells nothing: a copied data folder gives it to two records.
 */
async function recognise(exec: ErpExecutor, earlier: string, { uid, table, version }: SharedRecord): Promise<void> {
  const own = await knownAs(exec, earlier);
  if (!own || !isAlive(own)) return;
  const lost = 'unanswered_creates WHERE record_table = ? AND local_id = ?';
  // What came out of such a backup has version 1, and perhaps had to make room for another one's number since.
  if (own.version > MOST_UNASKED && !(await isAny(exec, lost, [table, own.key]))) return;
  const known = await knownAs(exec, uid);
  if (!known) return exec.writeTx([{ sql: 'UPDATE records SET uid = ? WHERE uid = ?', params: [uid, earlier] }]);
  // Books that hold it already have taken the backup in.
  if (own.key && known.key) await exec.writeTx(quietly(repoint(table, own.key, known.key)));
  await drop(exec, own, version);
}

/** The service has this version of a record. */
export const noteTold = (record: SharedRecord): SqlStatement => ({
  sql: 'UPDATE records SET told = ?, base = coalesce(?, iif(gone, base, NULL)) WHERE uid = ?',
  params: [record.version, baseOf(record), record.uid],
});

/** Writes a record over the one that is here, if any. `told` is the one that the service has. */
async function store(
  exec: ErpExecutor,
  known: Known | undefined,
  { uid, table, version, body }: SharedRecord,
  told: SharedRecord,
  along: readonly SqlStatement[] = [],
  after: readonly SqlStatement[] = [],
): Promise<void> {
  if (!body) return;
  const names = new Keys(exec, uid);
  const isStored = known !== undefined && isAlive(known);
  const was = known?.key ?? (await names.newKey(table, uid));
  const room = await makeRoom(exec, table, was, body);
  const key = isStored && (table === 'sales' || table === 'purchases') ? await names.newKey(table, uid, 0) : was;
  const row = await rowOf(names, table, FORM[table], body);
  // By that each till can say, once it has edited the item, that its stock was counted. See `IS_COUNTED`.
  if (body.counted) row.quantity = num(body.beginning);
  const parts = await partsOf(names, table, FORM[table], body, key);
  const clear = isStored ? [...book(table, was, -1), ...clearParts(table, was)] : [];
  await exec.writeTx([
    ...quietly([
      ...names.reserved,
      ...along,
      ...room,
      ...clear,
      ...(key === was ? [] : moveBill(table, was, key)),
      isStored ? updateRow(table, key, row) : insertRow(table, { [keyOf(table)]: key, ...row }),
      ...parts,
      ...book(table, key, 1),
      ...('beginning' in body ? reckon(table, key, num(body.beginning)) : []),
      ...(table === 'bank_go' ? [reckonLoan(num(row.a_id))] : []),
      ...(table === 'products' ? findMaterial(uid, key) : []),
      ...nameAnew(table, key, uid),
      {
        sql: `INSERT INTO records (uid, record_table, key, version, told, base) VALUES (?, ?, ?, ?, ?, ?)
          ON CONFLICT (uid) DO UPDATE SET key = excluded.key, version = excluded.version, gone = 0, told = excluded.told, base = excluded.base`,
        params: [uid, table, key, version, told.version, baseOf(told)],
      },
      ...(table === 'quotes' || body.made_from ? [keepCompleted(uid, str(body.made_from))] : []),
    ]),
    ...after,
  ]);
  for (const lost of names.missed) await bringBack(exec, lost);
}

/** A corrected bill stands in a new row. Whoever has the former one open is told, and doesn't save over it. */
function moveBill(table: RecordTable, from: number, to: number): SqlStatement[] {
  /** The payments to the supplier say by its key what went to a purchase. */
  const shares = {
    sql: `UPDATE deposits SET note = replace(note, '"id":' || ? || ',', '"id":' || ? || ',')
      WHERE type = 1 AND company_id = (SELECT supplier_id FROM purchases WHERE id = ?) AND ? IN (${purchasesNamedIn('note')})`,
    params: [from, to, from, from],
  };
  return [
    ...(table === 'purchases' ? [shares] : []),
    { sql: `UPDATE ${table} SET id = ? WHERE id = ?`, params: [to, from] },
    { sql: 'UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = ?', params: [to, table] },
  ];
}

/** Somebody has used a record since it was deleted here, where nobody knew. */
async function bringBack(exec: ErpExecutor, uid: string): Promise<void> {
  // Whoever uses it may have given it its key just now.
  const known = await knownAs(exec, uid);
  if (!known) return;
  const table = known.record_table;
  const was = toldBodyOf(known);
  const told = { uid, table, version: Math.abs(known.told), body: was && (await literally(exec, table, was)) };
  const body = told.body && table === 'products' ? await leaveCodes(exec, known.key, told.body) : told.body;
  await store(exec, known, { ...told, body, version: laterThan(known.version) }, told, [], tellKept(was));
}

async function drop(exec: ErpExecutor, { uid, record_table: table, key }: Known, version: number): Promise<void> {
  if (key === null) return;
  await exec.writeTx(
    quietly([
      ...(await removalOf(exec, table, key)),
      {
        sql: 'UPDATE records SET version = ?, told = ?, gone = 1, base = NULL WHERE uid = ?',
        params: [version, version, uid],
      },
    ]),
  );
}

/** Deletes a record with all that it moved, as its own till did. */
export async function removalOf(exec: ErpExecutor, table: RecordTable, key: number): Promise<SqlStatement[]> {
  const [entry] =
    table === 'bank_go' ? await exec.query<{ a_id: number }>('SELECT a_id FROM bank_go WHERE id = ?', [key]) : [];
  return [
    ...book(table, key, -1),
    ...clearParts(table, key),
    ...keepFigure(table, key),
    ...(ALSO_CLEARED[table] ?? []).map((sql) => ({ sql, params: [key] })),
    { sql: `DELETE FROM ${table} WHERE ${keyOf(table)} = ?`, params: [key] },
    ...(entry ? [reckonLoan(entry.a_id)] : []),
  ];
}

/** In `app_kv`, before the name of an item that hasn't arrived yet or may come back, and of one that is made of it. */
const WAITS = 'sync.material.';

const ALSO_CLEARED: Partial<Record<RecordTable, readonly string[]>> = {
  products: [
    'DELETE FROM warehouses_products WHERE product_id = ?',
    `INSERT OR REPLACE INTO app_kv (key, value)
      SELECT '${WAITS}' || used.uid || ' ' || made.uid || ' ' || sort_order, json_object('item', made.uid, 'line', sort_order)
      FROM product_bom_items CROSS JOIN records AS used ON used.record_table = 'products' AND used.key = raw_material_id
        CROSS JOIN records AS made ON made.record_table = 'products' AND made.key = product_id
      WHERE raw_material_id = ?`,
    'UPDATE product_bom_items SET raw_material_id = NULL WHERE raw_material_id = ?',
  ],
};

/** Deletes the rows that belong to a record, those deepest down first. */
export function clearParts(table: RecordTable, key: number): SqlStatement[] {
  const clear = (parts: Readonly<Partial<Record<TableName, Part>>> = {}, owners: string): string[] =>
    (Object.entries(parts) as [TableName, Part][]).flatMap(([part, { of, only, parts: deeper }]) => {
      const where = `${of} IN (${owners})${only ? ` AND ${only}` : ''}`;
      return [...clear(deeper, `SELECT id FROM ${part} WHERE ${where}`), `DELETE FROM ${part} WHERE ${where}`];
    });
  return clear(FORM[table].parts, '?').map((sql) => ({ sql, params: [key] }));
}

type Named = Pick<Part, 'names'>;

/** All shared columns of a row. What its record doesn't say is as usual. */
async function rowOf(
  keys: Keys,
  table: TableName,
  { names = {} }: Named,
  body: Body,
): Promise<Record<string, SqlValue>> {
  const row: Record<string, SqlValue> = {};
  for (const [column, usual] of sharedColumns(table)) {
    const value = body[column];
    const said = value === undefined || typeof value === 'object' ? (value === null ? null : usual) : value;
    const named = names[column];
    // One that was deleted long ago has no name. Where a column must name something, it names none.
    if (!named || typeof said !== 'string') row[column] = named && said === null ? usual : said;
    // A recipe can't name an item that isn't here.
    else if (column === 'raw_material_id') row[column] = await keys.ofMaterial(said, num(body.sort_order));
    else row[column] = await keys.of(named, said);
  }
  if (table === 'deposits' && Array.isArray(body.shares)) {
    const shares = [];
    for (const { bill, amt } of body.shares as Body[])
      if (bill) shares.push({ id: await keys.of('purchases', str(bill)), amt: num(amt) });
    row.note = encodePurchaseAllocations(shares);
  }
  return row;
}

async function partsOf(
  keys: Keys,
  table: TableName,
  { parts = {} }: Pick<Part, 'parts'>,
  body: Body,
  owner: number | Computed,
) {
  const statements: SqlStatement[] = [];
  for (const [partTable, part] of Object.entries(parts) as [TableName, Part][]) {
    for (const one of rowsIn(body[partTable])) {
      statements.push(
        insertRow(partTable, { ...(await rowOf(keys, partTable, part, one)), [part.of]: owner }),
        ...(await partsOf(keys, partTable, part, one, new Computed(`SELECT max(id) FROM ${partTable}`))),
      );
    }
  }
  return statements;
}

/** Puts an item that has just arrived into the recipes that name it. */
const findMaterial = (uid: string, key: number): SqlStatement[] => [
  {
    sql: `UPDATE product_bom_items SET raw_material_id = ? FROM app_kv JOIN records ON uid = value ->> 'item'
      WHERE app_kv.key > ? AND app_kv.key < ? AND product_id = records.key AND sort_order = value ->> 'line'`,
    params: [key, `${WAITS}${uid} `, `${WAITS}${uid}!`],
  },
  { sql: 'DELETE FROM app_kv WHERE key > ? AND key < ?', params: [`${WAITS}${uid} `, `${WAITS}${uid}!`] },
];

/** The keys of other records. One that hasn't arrived yet gets its key already, so nothing has to wait for it. */
class Keys {
  readonly reserved: SqlStatement[] = [];
  /** Records that are deleted here, which no other till has heard yet. */
  readonly missed: string[] = [];
  private readonly given = new Map<string, { table: RecordTable; key: number }>();

  constructor(
    private readonly exec: ErpExecutor,
    private readonly item: string,
  ) {}

  async of(table: RecordTable, uid: string): Promise<number> {
    const known = this.given.get(uid) ?? (await knownAs(this.exec, uid));
    if (known && 'gone' in known && known.gone && known.version !== Math.abs(known.told) && toldBodyOf(known))
      this.missed.push(uid);
    if (known?.key) return known.key;
    const key = await this.newKey(table, uid);
    this.reserved.push(
      {
        sql: `INSERT INTO records (uid, record_table, key, version, gone) VALUES (?, ?, ?, 0, 1)
          ON CONFLICT (uid) DO UPDATE SET key = excluded.key`,
        params: [uid, table, key],
      },
      // No new row may get it meanwhile.
      { sql: 'UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = ?', params: [key, table] },
      {
        sql: 'INSERT INTO sqlite_sequence (name, seq) SELECT ?, ? WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?)',
        params: [table, key, table],
      },
    );
    return key;
  }

  async ofMaterial(uid: string, line: number): Promise<number | null> {
    const known = await knownAs(this.exec, uid);
    if (known && isAlive(known)) return known.key;
    this.reserved.push(note(`${WAITS}${uid} ${this.item} ${line}`, JSON.stringify({ item: this.item, line })));
    return null;
  }

  /** The one that its name ends in, if that is free: some are printed on receipts and labels. */
  async newKey(table: RecordTable, uid: string, first = Number(/\.(\d+)$/.exec(uid)?.[1] ?? 0)): Promise<number> {
    const [found] = await this.exec.query<{ last: number; taken: number }>(
      `SELECT max(coalesce((SELECT max(key) FROM records WHERE record_table = ?), 0),
          coalesce((SELECT seq FROM sqlite_sequence WHERE name = ?), 0)) AS last,
        EXISTS (SELECT 1 FROM records WHERE record_table = ? AND key = ?)
          OR EXISTS (SELECT 1 FROM ${table} WHERE ${keyOf(table)} = ?) AS taken`,
      [table, table, table, first, first],
    );
    const given = [...this.given.values()].flatMap((one) => (one.table === table ? one.key : []));
    const isFree = first > 0 && !found?.taken && !given.includes(first);
    const key = isFree ? first : Math.max(num(found?.last), ...given) + 1;
    this.given.set(uid, { table, key });
    return key;
  }
}
