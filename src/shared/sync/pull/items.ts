// The parts of pulled items and units that aren't copied column by column.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { keepPacks, rateForAnyNames } from '../../erp/write/renamedUnits';
import { insertRow } from '../../erp/write/rowStatements';
import { num, str } from '../../records/values';
import { localIdOf } from '../ids';
import { cloudId, type CloudRow, type Values } from './cloudRows';
import type { ListedRow } from './pager';
import type { Arrival } from './pullEntity';
import type { Intake } from './references';
import { commit, deleteRow, putRow, storedRows } from './rowWriter';

/** The units, pack and picture of a pulled item, whose `values` hold local keys already. */
export async function itemValues(intake: Intake, { row, values, stored }: Arrival): Promise<Values> {
  const own = stored?.values;
  return {
    ...(await unitsOfItem(intake.exec, values, own)),
    // An item without packs goes up as one with packs of 1.
    ...(own?.pack_quantity === null && num(values.pack_quantity) === 1 && { pack_quantity: null }),
    ...(await rateOfItem(intake.exec, values, own)),
    ...(values.image !== undefined && pictureOf(row, own, intake.run.baseUrl)),
  };
}

/** The cloud has the rate as any till reads it. One that means the same here stays as it was typed. */
async function rateOfItem(exec: ErpExecutor, values: Values, own: Values | undefined): Promise<Values> {
  const isSamePair = own?.unit === values.unit && own?.secondary_unit_id === values.secondary_unit_id;
  if (!own || !isSamePair || num(own.conversion_rate) <= 1) return {};
  const sent = await rateForAnyNames(exec, {
    unitId: num(own.unit),
    secondaryUnitId: num(own.secondary_unit_id),
    conversionRate: num(own.conversion_rate),
  });
  return sent === num(values.conversion_rate) ? { conversion_rate: own.conversion_rate ?? null } : {};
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

/**
 * The till that sent a picture keeps its own file name for it. `synced_image` says that the cloud has this picture, so
 * no later edit sends it again.
 */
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

/** A unit that another till has renamed holds as many of others as before. */
export async function keepPacksOfUnit({ exec }: Intake, { values, stored }: Arrival): Promise<SqlStatement[]> {
  if (!stored) return [];
  const { name, code } = { ...stored.values, ...values };
  const { statements } = await keepPacks(exec, stored.key, { full: str(name), short: str(code) }, 'another till');
  return statements;
}

/**
 * Stores how many of another unit one pulled unit is. It runs when all units are here, and neither deletes a conversion
 * nor changes one that is unsent.
 */
export async function applyPulledUnitConversions(exec: ErpExecutor, { id, row }: ListedRow): Promise<void> {
  if (str(row.operator).trim() !== '*') return;
  const big = await localIdOf(exec, 'units', id);
  const small = await localIdOf(exec, 'units', cloudId(row.base_unit));
  const factor = num(row.operation_value);
  if (big === null || small === null || small === big || factor <= 0) return;
  const [stored] = await storedRows(exec, 'unit_conversions', PAIR, big, small);
  if (!stored?.values.unsent)
    await commit(exec, putRow('unit_conversions', stored, { big_unit_id: big, small_unit_id: small, factor }));
}
