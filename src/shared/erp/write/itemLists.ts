// The lists of an item that have tables of their own. An edit stores a changed list whole.
import type { SqlStatement } from '../../db/executor';
import type { ItemChanges } from '../../records/items';
import { num, str } from '../../records/values';
import { asScanned } from '../../rules/itemCodes';
import { insertRow, type Computed } from './rowStatements';

const LIST_TABLES = [
  ['altBarcodes', 'product_barcodes'],
  ['bom', 'product_bom_items'],
  ['batches', 'product_batches'],
  ['serials', 'product_serials'],
] as const;

type Lists = Pick<ItemChanges, (typeof LIST_TABLES)[number][0]>;
type ItemId = number | Computed;

/** What the lists of an item may hold together. Each sale of it has them read anew, and sent to every window. */
const MOST_ROWS = 5000;
const MOST_LETTERS = 200_000;

/** `stored` is the item that an edit changes. What it has already may be more, but doesn't grow. */
export function listStatements(id: ItemId, changes: Lists, stored: Lists = {}): SqlStatement[] {
  const [before, after] = [sizeOf({}, stored), sizeOf(changes, stored)];
  if (after.rows > Math.max(MOST_ROWS, before.rows) || after.letters > Math.max(MOST_LETTERS, before.letters))
    throw new Error('These batches, serial numbers, barcodes or materials are too many for one item. Enter fewer.');
  const { altBarcodes, bom, batches, serials } = changes;
  return [
    ...altBarcodeStatements(id, altBarcodes),
    ...bomInsertStatements(id, bom),
    ...batchInsertStatements(id, batches),
    ...serialInsertStatements(id, serials),
  ];
}

function sizeOf(changes: Lists, stored: Lists) {
  const rows = LIST_TABLES.flatMap(([list]): (string | object)[] => changes[list] ?? stored[list] ?? []);
  const values = rows.flatMap((row): unknown[] => (typeof row === 'string' ? [row] : Object.values(row)));
  return { rows: rows.length, letters: values.filter((value) => typeof value === 'string').join('').length };
}

/** Empties all lists of an item, or only those that an edit changes. */
export function clearItemLists(id: number, changes?: Lists): SqlStatement[] {
  const statements: SqlStatement[] = [];
  for (const [list, table] of LIST_TABLES)
    if (!changes || changes[list]) statements.push({ sql: `DELETE FROM ${table} WHERE product_id = ?`, params: [id] });
  return statements;
}

const altBarcodeStatements = (product_id: ItemId, barcodes: Lists['altBarcodes']): SqlStatement[] =>
  filled(barcodes, (code) => asScanned(str(code))).map(({ text }) =>
    insertRow('product_barcodes', { product_id, product_code: text }),
  );

const bomInsertStatements = (product_id: ItemId, lines: Lists['bom'] = []): SqlStatement[] =>
  lines.map((line, sort_order) =>
    insertRow('product_bom_items', {
      product_id,
      line_type: line.lineType,
      cost: num(line.cost),
      sort_order,
      ...(line.lineType === 'material' && {
        raw_material_id: line.rawMaterialId,
        qty: line.qty,
        in_second_unit: line.isInSecondUnit ? 1 : null,
        price_per_unit: line.pricePerUnit,
      }),
      ...(line.lineType === 'cost' && { label: line.label || null }),
    }),
  );

const batchInsertStatements = (product_id: ItemId, batches: Lists['batches']): SqlStatement[] =>
  filled(batches, ({ batchNo }) => batchNo).map(({ text, line }, sort_order) =>
    insertRow('product_batches', { id: line.id, product_id, batch_no: text, qty: num(line.qty), sort_order }),
  );

const serialInsertStatements = (product_id: ItemId, serials: Lists['serials']): SqlStatement[] =>
  filled(serials, ({ serialNo }) => asScanned(str(serialNo))).map(({ text }, sort_order) =>
    insertRow('product_serials', { product_id, serial_no: text, sort_order }),
  );

const filled = <Line>(lines: readonly Line[] | undefined, textOf: (line: Line) => string) =>
  (lines ?? []).map((line) => ({ line, text: str(textOf(line)).trim() })).filter(({ text }) => text !== '');
