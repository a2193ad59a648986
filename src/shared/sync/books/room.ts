// No two records of a kind share a number, code or name. Tills that share their books give each other no reason to, but each
// may have been used alone before. The record that the service has had first keeps it.
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import { UNASKED } from '../../erp/write/deletions';
import { holdersOfCodes } from '../../erp/write/itemCodes';
import { str } from '../../records/values';
import { codeKey, codesOfItem } from '../../rules/itemCodes';
import { isSameName } from '../../rules/sameName';
import { codesInBody } from './codes';
import { noteBefore } from './differences';
import { FORM, type RecordTable } from './forms';
import { bodyHere, rowsIn, type Body, type Known } from './pack';
import { LEG_OF } from '../unsent';
import { contradiction } from './twins';

const UNIQUE: Partial<Record<RecordTable, string>> = {
  sales: 'reference_no',
  purchases: 'reference_no',
  quotes: 'reference_no',
  brands: 'name',
};

export async function makeRoom(
  exec: ErpExecutor,
  table: RecordTable,
  key: number,
  body: Body,
): Promise<SqlStatement[]> {
  if (table === 'units') return makeRoomForUnit(exec, key, body);
  if (table === 'products') return freeCodes(exec, key, body);
  const column = UNIQUE[table];
  if (!column) return [];
  const wanted = str(body[column]);
  const holders = await exec.query<Holder>(
    `SELECT id, ${column} AS code FROM ${table} WHERE ${column} = ? ${inAnyCase(column)} AND id <> ?`,
    [wanted, key],
  );
  const room: SqlStatement[] = [];
  for (const holder of holders)
    room.push(...(await tellApart(exec, table, column, holder, [wanted])), noteRoom(table, holder.id));
  return room;
}

/** Documents are compared as their index has them, or each would be compared with all others. */
const inAnyCase = (column: string): string => (column === 'reference_no' ? '' : 'COLLATE NOCASE');

/** A row, and the number, code or name that it leaves to another one. */
interface Holder {
  id: number;
  code: string;
}

/**
 * Adds `-R` and a number. The first one may be taken: each till begins with row 1, and several may have made room. `coming`
 * are the codes that the other row is about to get.
 */
async function freeName(
  exec: ErpExecutor,
  table: RecordTable,
  column: string,
  { id, code }: Holder,
  coming: readonly string[],
): Promise<string> {
  const isTaken = async (name: string): Promise<boolean> =>
    coming.some((one) => isSameName(one, name)) ||
    (await isAny(exec, `${table} WHERE ${column} = ? ${inAnyCase(column)}`, [name]));
  let number = id;
  while (await isTaken(`${code}-R${number}`)) number++;
  return `${code}-R${number}`;
}

/** Gives a row such a name, also where others tell it by its number. */
async function tellApart(
  exec: ErpExecutor,
  table: RecordTable,
  column: string,
  { id, code }: Holder,
  coming: readonly string[],
): Promise<SqlStatement[]> {
  const name = await freeName(exec, table, column, { id, code }, coming);
  const bill = FORM[table].parts?.payments?.of;
  return [
    { sql: `UPDATE ${table} SET ${column} = ? WHERE id = ? AND ${column} = ?`, params: [name, id, code] },
    // Its cheque and the entries of its money say for which bill they are.
    ...(bill
      ? [
          {
            sql: `UPDATE bank_go SET notes = json_set(notes, '$.r', ?) WHERE ${LEG_OF.payments}
              AND item_id IN (SELECT id FROM payments WHERE ${bill} = ?) AND iif(json_valid(notes), notes ->> '$.r', NULL) = ?`,
            params: [name, id, code],
          },
          {
            sql: `UPDATE payments SET reference_no = ? WHERE ${bill} = ? AND reference_no = ?`,
            params: [name, id, code],
          },
        ]
      : []),
  ];
}

/** The others hear of it, unless a later version is about to come: two items can have swapped their codes. */
const noteRoom = (table: RecordTable, key: number): SqlStatement => ({
  sql: `UPDATE records SET version = ${UNASKED} WHERE record_table = ? AND key = ?`,
  params: [table, key],
});

/** Two tills may each have a box, and not the same number of pieces in it. The one of this till is then told by its number. */
async function makeRoomForUnit(exec: ErpExecutor, key: number, body: Body): Promise<SqlStatement[]> {
  const units = await exec.query<Known & { name: string }>(
    "SELECT records.*, name FROM units CROSS JOIN records ON record_table = 'units' AND key = id WHERE id <> ? AND told <= 0",
    [key],
  );
  const statements: SqlStatement[] = [];
  for (const unit of units.filter(({ name }) => isSameName(name, body.name))) {
    const own = await bodyHere(exec, unit);
    const rate = own && contradiction(own, body);
    if (rate && unit.key !== null)
      statements.push(
        {
          sql: 'UPDATE units SET name = ? WHERE id = ?',
          params: [`${unit.name} (${rate.factor} ${rate.name})`, unit.key],
        },
        noteRoom('units', unit.key),
      );
  }
  return statements;
}

/** A scan finds one item. The others lose the codes that this one has. */
async function freeCodes(exec: ErpExecutor, key: number, body: Body): Promise<SqlStatement[]> {
  const codes = codesOfItem(codesInBody(body));
  const holders = await holdersOfCodes(exec, codes);
  const others = holders.filter(({ id }) => id !== key);
  const apart: SqlStatement[] = [];
  for (const holder of others) apart.push(...(await tellApart(exec, 'products', 'code', holder, codes)));
  return [
    ...others.map(({ id }) => noteBefore(id)),
    ...apart,
    ...others.flatMap(({ id, code }) => FREE_BARCODE.map((sql) => ({ sql, params: [id, code] }))),
    ...others.map(({ id }) => noteRoom('products', id)),
  ];
}

/** An item that comes back takes no code from the item that has it by now. */
export async function leaveCodes(exec: ErpExecutor, key: number | null, body: Body): Promise<Body> {
  const taken = new Set((await holdersOfCodes(exec, codesOfItem(codesInBody(body)))).map(({ code }) => codeKey(code)));
  const isFree = (code: unknown): boolean => !taken.has(codeKey(str(code)));
  if (taken.size === 0) return body;
  const held = { id: key ?? 1, code: str(body.code) };
  return {
    ...body,
    code: isFree(body.code) ? body.code! : await freeName(exec, 'products', 'code', held, []),
    box_barcode: isFree(body.box_barcode) ? body.box_barcode! : null,
    product_barcodes: rowsIn(body.product_barcodes).filter((one) => isFree(one.product_code)),
  };
}

const FREE_BARCODE = [
  'UPDATE products SET box_barcode = NULL WHERE id = ? AND box_barcode = ?',
  'DELETE FROM product_barcodes WHERE product_id = ? AND product_code = ?',
];
