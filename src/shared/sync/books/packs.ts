// The packs of items in records of other tills.
import type { ErpExecutor } from '../../db/executor';
import { num, str } from '../../records/values';
import { boxSizeAfter, pricedSize, type SaysPack } from '../../rules/packs';
import { readPacks } from '../readPacks';
import { SAYS_PACKS, knownAs, type Body, type SharedRecord } from './pack';

const SIZE = ['unit', 'secondary_unit_id', 'conversion_rate', 'pack_quantity'] as const;

/**
 * A record as this version says it. Tills of earlier versions read the size of a pack by the names of its units. What such a
 * till only passes on, as it was `told`, means what it did.
 */
export async function literally(
  exec: ErpExecutor,
  table: SharedRecord['table'],
  body: Body,
  told?: Body | null,
): Promise<Body> {
  if (body.literal || !SAYS_PACKS.includes(table)) return body;
  const isItem = table === 'products';
  const [unit, second] = isItem ? [body.unit, body.secondary_unit_id] : [body.big_unit_id, body.small_unit_id];
  const keyOf = async (uid: Body[string] | undefined) =>
    typeof uid === 'string' ? ((await knownAs(exec, uid))?.key ?? -1) : null;
  const said = { unit: await keyOf(unit), secondary_unit_id: await keyOf(second) };
  if (!isItem) {
    const { conversion_rate: factor } = await readPacks(exec, { ...said, conversion_rate: num(body.factor) });
    return { ...body, factor, literal: 1 };
  }
  const isPassedOn = !!told?.literal && SIZE.every((column) => told[column] === body[column]);
  const { price, cost, conversion_rate, pack_quantity, pack_sale_price, pack_cost, box_barcode } = body;
  const figures = { price, cost, conversion_rate, pack_quantity, pack_sale_price, pack_cost };
  const numbers = Object.fromEntries(Object.entries(figures).map(([column, value]) => [column, num(value) || null]));
  const read = await readPacks(exec, { ...said, ...numbers, box_barcode: box_barcode ? 'has one' : null }, isPassedOn);
  return withoutNulls({ ...body, ...read, literal: 1 });
}

/** An unusual value of these columns is none. */
const withoutNulls = (body: Body): Body =>
  Object.fromEntries(Object.entries(body).filter(([, value]) => value !== null));

/**
 * An item that is joined of two edits. Its box holds what the one that has its size saw. The price that somebody typed for a
 * whole box is left out, unless one of them has it with the same box and the same price of a piece: then it costs what is in
 * it.
 */
export function withFittingBox(item: Body, edits: readonly Body[]): Body {
  const seen = item.pack_quantity && edits.find((edit) => edit.pack_quantity === item.pack_quantity);
  const held = seen ? boxSizeAfter(packIn(seen), packIn(item)) : undefined;
  const joined: Body = { ...item, ...(held && { pack_quantity: held }) };
  const size = pricedSize(packIn(joined));
  const fitting = { ...joined };
  for (const [ofPiece, ofBox] of [
    ['price', 'pack_sale_price'],
    ['cost', 'pack_cost'],
  ] as const) {
    const isOf = (edit: Body): boolean =>
      edit[ofBox] === joined[ofBox] && edit[ofPiece] === joined[ofPiece] && pricedSize(packIn(edit)) === size;
    if (!edits.some(isOf)) delete fitting[ofBox];
  }
  return fitting;
}

const packIn = (item: Body): SaysPack => ({
  packQty: num(item.pack_quantity) || null,
  secondaryUnitId: str(item.secondary_unit_id),
  conversionRate: num(item.conversion_rate) || null,
});
