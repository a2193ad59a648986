import { ITEMS, getItemUnitFactor, getItemsByText, getUnitConversion } from '#data/books';
import type { UnitRow } from '#shared/records/items';
import { isBigger, tellingName } from '#shared/rules/unitNames';

/** An item code that finds no item yet, made from the clock. */
export const newItemCode = (): string => firstFree((time) => `IC-${String(time).slice(-6)}`);

/** A barcode that finds no item yet, made from the clock. */
export const newBarcode = (): string => firstFree(String);

function firstFree(codeAt: (time: number) => string): string {
  for (let time = Date.now(); ; time++) {
    const code = codeAt(time);
    if (getItemsByText(code).length === 0) return code;
  }
}

const PIECE_NAMES = ['pc', 'pcs', 'piece', 'pieces', 'no', 'nos', 'unit', 'units'];

/** The unit of a new item: pieces, where the shop has them. */
export const defaultUnit = (units: readonly UnitRow[]): UnitRow | undefined =>
  units.find(({ short, full }) => PIECE_NAMES.includes((short || full).trim().toLowerCase())) ?? units[0];

/**
 * Whether one unit holds several of another: as in the latest item that has both, or as the shop has linked them, or else as their
 * names let expect. The link may be of an item that was corrected since.
 */
export function holdsSeveral(unit: UnitRow, other: UnitRow): boolean {
  const units = [unit.id, other.id];
  const inBoth = ITEMS.findLast((item) => units.every((id) => id === item.unitId || id === item.secondaryUnitId));
  if (inBoth) return getItemUnitFactor(inBoth, unit.id) > getItemUnitFactor(inBoth, other.id);
  const factor = getUnitConversion(unit.id, other.id);
  return factor === undefined ? isBigger(tellingName(unit), tellingName(other)) : factor > 1;
}
