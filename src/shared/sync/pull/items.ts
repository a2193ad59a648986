// The parts of pulled items and units that aren't copied column by column.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { insertRow } from '../../erp/write/rowStatements';
import { num, str } from '../../records/values';
import { cloudId, localIdOf } from '../ids';
import { pushedPack } from '../push/items';
import { readPacks } from '../readPacks';
import type { CloudRow, Values } from './cloudRows';
import type { ListedRow } from './pager';
import type { Arrival } from './pullEntity';
import type { Intake } from './references';
import { commit, deleteRow, putRow, storedRows } from './rowWriter';

/** The units, pack and picture of a pulled item, whose `values` hold local keys already. */
export async function itemValues(intake: Intake, { row, values, stored }: Arrival): Promise<Values> {
  const own = stored?.values;
  const units = await unitsOfItem(intake.exec, values, own);
  return {
    ...units,
    ...(await packOfItem(intake.exec, { ...values, ...units }, own)),
    ...(values.image !== undefined && pictureOf(row, own, intake.run.baseUrl)),
  };
}

/** The pack as it is stored here. What the service was told of it comes back as it was sent, and says nothing new. */
async function packOfItem(exec: ErpExecutor, pulled: Values, own: Values | undefined): Promise<Values> {
  const hasSameUnits = own?.unit === pulled.unit && own?.secondary_unit_id === pulled.secondary_unit_id;
  const said: Values = hasSameUnits ? { ...own, ...pulled } : pulled;
  const isAsPushed =
    own !== undefined &&
    hasSameUnits &&
    isAnswerTo(num(own.conversion_rate), num(said.conversion_rate)) &&
    (pulled.pack_quantity === undefined || num(pulled.pack_quantity) === pushedPack(own));
  const { conversion_rate, pack_quantity } = isAsPushed ? own : said;
  return readPacks(exec, { ...said, conversion_rate, pack_quantity }, isAsPushed);
}

/** Whether a rate came back as it was sent, perhaps rounded: a twelfth as 0.0833. */
function isAnswerTo(sent: number, answered: number): boolean {
  const [, decimals = ''] = String(answered).split('.');
  return answered === sent || answered === Number(sent.toFixed(Math.max(4, decimals.length)));
}

async function unitsOfItem(exec: ErpExecutor, values: Values, own: Values | undefined): Promise<Values> {
  const { unit = null } = values;
  const pulled = { sale_unit: values.sale_unit ?? unit, purchase_unit: values.purchase_unit ?? unit };
  const buysInOther = unit !== null && pulled.purchase_unit !== unit;
  const secondary = buysInOther ? pulled.purchase_unit : (values.secondary_unit_id ?? null);
  const sameUnits = own?.unit === unit && own.secondary_unit_id === secondary;
  // The cloud isn't told in which of its two units an item is sold and bought. Its answer to that says nothing.
  const isAsPushed = pulled.sale_unit === unit && pulled.purchase_unit === (secondary ?? unit);
  const units = {
    secondary_unit_id: secondary,
    sale_unit: sameUnits && isAsPushed ? (own.sale_unit ?? null) : pulled.sale_unit,
    purchase_unit: sameUnits && isAsPushed ? (own.purchase_unit ?? null) : pulled.purchase_unit,
  };
  const ownRate = values.conversion_rate === undefined && sameUnits ? own.conversion_rate : values.conversion_rate;
  if (!buysInOther || num(ownRate) > 0) return units;
  const [conversion] = await storedRows(exec, 'unit_conversions', PAIR, unit, secondary);
  return conversion ? { ...units, conversion_rate: num(conversion.values.factor) } : units;
}

const PAIR = 'big_unit_id = ? AND small_unit_id = ?';

/** The till that sent a picture keeps its own file name. `synced_image` says that the cloud has this picture. */
function pictureOf(row: CloudRow, own: Values | undefined, baseUrl: string): Values {
  const pulled = str(row.image);
  const ownImage = str(own?.image);
  const isOwn = ownImage !== '' && (ownImage === row.image_path || ownImage === `${baseUrl}${pulled}`);
  const image = isOwn ? ownImage : pulled || null;
  return { image, synced_image: image };
}

/** Only TAVO's own service says which barcodes an item has besides its code. */
export async function putBarcodes({ exec, run }: Intake, { row, stored, key }: Arrival): Promise<SqlStatement[]> {
  if (!run.isOwnService || !Array.isArray(row.barcodes)) return [];
  const known = stored ? await storedRows(exec, 'product_barcodes', 'product_id = ?', stored.key) : [];
  if (known.map(({ values }) => values.product_code).join() === row.barcodes.join()) return [];
  return [
    ...known.map((one) => deleteRow('product_barcodes', one.key)),
    ...row.barcodes.map((code) => insertRow('product_barcodes', { product_id: key, product_code: str(code) })),
  ];
}

/** Stores how many of another unit one pulled unit is, once all units are here. Unsent conversions stay. */
export async function applyPulledUnitConversions(exec: ErpExecutor, { id, row }: ListedRow): Promise<void> {
  if (str(row.operator).trim() !== '*') return;
  const big = await localIdOf(exec, 'units', id);
  const small = await localIdOf(exec, 'units', cloudId(row.base_unit));
  if (big === null || small === null || small === big || num(row.operation_value) <= 0) return;
  const said = { unit: big, secondary_unit_id: small, conversion_rate: num(row.operation_value) };
  const { conversion_rate: factor } = await readPacks(exec, said);
  const [stored] = await storedRows(exec, 'unit_conversions', PAIR, big, small);
  if (!stored?.values.unsent)
    await commit(exec, putRow('unit_conversions', stored, { big_unit_id: big, small_unit_id: small, factor }));
}
