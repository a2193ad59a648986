import { getItemById, getItemUnitFactor, getUnitById, hasUnitConversion } from '#data/books';
import type { BomLine, ItemInput, UnitRow } from '#shared/records/items';
import { roundToCents, toNumber, withoutDust } from '#shared/rules/amounts';

/** One row of the Manufacturing tab: a raw material, or a cost such as labour. Numbers are held as typed. */
export interface BomFormRow {
  lineType: BomLine['lineType'];
  rawMaterialId: number | null;
  label: string;
  qty: string;
  unitId: number | null;
  cost: string;
}

export const EMPTY_BOM_MATERIAL_ROW: BomFormRow = {
  lineType: 'material',
  rawMaterialId: null,
  label: '',
  qty: '',
  unitId: null,
  cost: '',
};
export const EMPTY_BOM_COST_ROW: BomFormRow = { ...EMPTY_BOM_MATERIAL_ROW, lineType: 'cost' };

export function bomRowFromLine(line: BomLine): BomFormRow {
  const { lineType, rawMaterialId, label, qty, cost } = line;
  const [base, second] = rawMaterialUnitOptions(rawMaterialId);
  const unitId = (line.isInSecondUnit ? (second ?? base) : base)?.id ?? line.unitId;
  const inUnit = qty === null ? '' : withoutDust(qty / getItemUnitFactor(getItemById(rawMaterialId), unitId));
  return { lineType, rawMaterialId, label, qty: String(inUnit), unitId, cost: String(cost) };
}

/** The material's base unit, then its secondary one, if it is known how many go into the other. */
export function rawMaterialUnitOptions(rawMaterialId: number | null): UnitRow[] {
  const material = getItemById(rawMaterialId);
  if (!material) return [];
  const { unitId, secondaryUnitId, conversionRate } = material;
  const isConverted = !!conversionRate || hasUnitConversion(unitId, secondaryUnitId);
  return [...new Set([unitId, isConverted ? secondaryUnitId : null])].flatMap((id) => getUnitById(id) ?? []);
}

/** The cost of one of the row's unit, at the material's purchase price. */
export const bomMaterialPricePerUnit = ({ rawMaterialId, unitId }: BomFormRow): number => {
  const material = getItemById(rawMaterialId);
  return withoutDust((material?.purchasePrice ?? 0) * getItemUnitFactor(material, unitId));
};

/** A gram costs less than a paisa, so only the cost of all of them is rounded. */
export const bomLineCost = (row: BomFormRow): number =>
  row.lineType === 'cost' ? toNumber(row.cost) : roundToCents(toNumber(row.qty) * bomMaterialPricePerUnit(row));

export const totalEstimatedCost = (rows: readonly BomFormRow[]): number =>
  roundToCents(rows.reduce((total, row) => total + bomLineCost(row), 0));

/** The rows that say something, as they are stored: in the base unit, whatever a recipe says. */
export const bomLinesOf = (rows: readonly BomFormRow[]): NonNullable<ItemInput['bom']> =>
  rows.flatMap((row): NonNullable<ItemInput['bom']> => {
    if (row.lineType === 'cost') {
      const label = row.label.trim();
      const cost = bomLineCost(row);
      return label ? [{ lineType: 'cost', rawMaterialId: null, label, qty: null, pricePerUnit: null, cost }] : [];
    }
    const material = getItemById(row.rawMaterialId);
    if (!material) return [];
    const qty = withoutDust(toNumber(row.qty) * getItemUnitFactor(material, row.unitId));
    const pricePerUnit = material.purchasePrice;
    const cost = roundToCents(qty * pricePerUnit);
    const isInSecondUnit = row.unitId !== material.unitId;
    return [{ lineType: 'material', rawMaterialId: material.id, qty, isInSecondUnit, pricePerUnit, cost }];
  });
