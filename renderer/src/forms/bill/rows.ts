import {
  getItemById,
  getPartyBoxPrice,
  getPartyPriceForUnit,
  getPriceForUnit,
  getUnitShort,
  packOf,
} from '#data/books';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import type { EntryRow } from '#shared/rules/billRows';
import { defaultBatchFor, defaultExpFor, defaultMfgFor } from './itemLabels';
import { BOX_UNIT_ID, getItemUnits, isCountedInBoxes, type ItemUnitOption } from './itemUnits';

/** The rows of a bill being entered. */
export interface Rows {
  /** Never empty. */
  rows: readonly CartRow[];
  /** The row whose item was added last, or whose quantity last went up by one. It may have been deleted since. */
  lastAddedKey: string | null;
  /** The party whose own prices the rows have. */
  pricedFor: number | null;
}

/** How rows are priced, and which of them take the same item again. */
export interface RowTerms {
  /** Whether rows have sale prices. Otherwise they have purchase prices. */
  isSale: boolean;
  /** The party whose own sale prices apply. */
  partyPriceId: number | null;
  /** Whether that party is the one that a reopened bill was stored for. Its stored prices stay then. */
  isStoredParty?: boolean;
  /**
   * Whether boxes of an item get a row of their own. Otherwise an item that is added again goes to the row that has it.
   */
  keepsBoxesApart: boolean;
}

/** One line of a bill. Without an item it is blank or holds typed text only. */
export interface CartRow extends EntryRow {
  key: string;
  /** The chosen unit; null on a box row and on a blank one. */
  unitId: number | null;
  image: string | null;
  /** On a box row the short name of the item's base unit. */
  baseUnit: string | null;
  batch: string;
  serial: string;
  exp: string;
  mfg: string;
  model: string;
  size: string;
}

export const newRow = (): CartRow => ({
  key: `r${crypto.randomUUID()}`,
  qty: '',
  taxId: 'none',
  discountPct: '',
  ...NO_ITEM,
});

const NO_ITEM = {
  itemId: null,
  item: '',
  unit: 'Pcs',
  unitId: null,
  conversionFactor: 1,
  price: '',
  priceEdited: false,
  priceHeld: false,
  image: null,
  boxPack: null,
  baseUnit: null,
  batch: '',
  serial: '',
  exp: '',
  mfg: '',
  model: '',
  size: '',
};

/** How many of an item come into a bill at once: one of its base unit, or one of its pack. */
export type Packing = 'unit' | 'box';

export const isBoxRow = (row: CartRow): boolean => (row.boxPack ?? 0) > 0;

/** Whether a row has neither a text nor an amount. */
export const isBlank = (row: CartRow): boolean =>
  row.itemId === null && row.item.trim() === '' && num(row.qty) * num(row.price) === 0;

const patchRow = <Draft extends Rows>(draft: Draft, key: string, patch: Partial<CartRow>): Draft => ({
  ...draft,
  rows: draft.rows.map((row) =>
    row.key === key ? { ...row, ...('qty' in patch && { priceHeld: false }), ...patch } : row,
  ),
});

/** Changes a row. When the last row gets a text, a blank row is added beneath it. */
export function withRow<Draft extends Rows>(draft: Draft, key: string, patch: Partial<CartRow>): Draft {
  const changed = patchRow(draft, key, patch);
  const last = changed.rows.at(-1);
  return 'item' in patch && last?.key === key && last.item.trim() !== '' ? withNewRow(changed) : changed;
}

export const withNewRow = <Draft extends Rows>(draft: Draft): Draft => ({ ...draft, rows: [...draft.rows, newRow()] });

/** Takes a row away. The only row of a bill stays. */
export const withoutRow = <Draft extends Rows>(draft: Draft, key: string): Draft =>
  draft.rows.length > 1 ? { ...draft, rows: draft.rows.filter((row) => row.key !== key) } : draft;

/** The row to which one more of an item is added, if the bill has the item already. */
export const rowHolding = ({ rows }: Rows, itemId: number, packing: Packing, terms: RowTerms): CartRow | undefined =>
  rows.find((row) => holds(row, itemId, packing, terms));

const holds = (row: CartRow, itemId: number, packing: Packing, { keepsBoxesApart }: RowTerms): boolean =>
  row.itemId === itemId && (!keepsBoxesApart || isBoxRow(row) === (packing === 'box'));

/** Adds one of an item to the row that has it, or else puts it into the first free row. */
export function withItem<Draft extends Rows>(draft: Draft, item: ItemRow, packing: Packing, terms: RowTerms): Draft {
  const holding = rowHolding(draft, item.id, packing, terms);
  if (holding) return oneMore(draft, holding);
  // A row whose text was cleared still has its item, so it isn't free.
  const free = draft.rows.find((row) => row.item === '' && row.itemId === null);
  const roomy = free ? draft : withNewRow(draft);
  const target = free ?? roomy.rows.at(-1);
  return target ? withAdded(roomy, target.key, rowFieldsFor(item, packing, terms, target.qty)) : draft;
}

/** Puts an item into a row. If another row has it already, one is added there, and this row is cleared. */
export function withItemInRow<Draft extends Rows>(draft: Draft, key: string, item: ItemRow, terms: RowTerms): Draft {
  const other = otherRowHolding(draft, key, item.id, terms);
  if (other) return patchRow(oneMore(draft, other), key, NO_ITEM);
  const row = draft.rows.find((one) => one.key === key);
  return row ? withAdded(draft, key, rowFieldsFor(item, 'unit', terms, row.qty)) : draft;
}

export const otherRowHolding = ({ rows }: Rows, key: string, itemId: number, terms: RowTerms): CartRow | undefined =>
  rows.find((row) => row.key !== key && holds(row, itemId, 'unit', terms));

const oneMore = <Draft extends Rows>(draft: Draft, { key, qty }: CartRow): Draft =>
  withAdded(draft, key, { qty: textOf(num(qty) + 1) });

/** Changes a row and marks it as the one that was added last. */
export const withAdded = <Draft extends Rows>(draft: Draft, key: string, patch: Partial<CartRow>): Draft => ({
  ...withRow(draft, key, patch),
  lastAddedKey: key,
});

/** The row that was scanned last, or the lowest one with an item when that is gone. */
export const lastAddedRow = ({ rows, lastAddedKey }: Rows): CartRow | undefined =>
  rows.find(({ key }) => key === lastAddedKey) ?? rows.findLast(({ itemId }) => itemId !== null);

/** Everything in a row that follows from its item. */
export function rowFieldsFor(item: ItemRow, packing: Packing, terms: RowTerms, qty: string): Partial<CartRow> {
  return {
    itemId: item.id,
    item: item.name,
    image: item.image || null,
    qty: qty === '' || qty === '0' ? '1' : qty,
    ...(packing === 'box' ? boxFields(item, packOf(item), terms) : unitFields(item, item.unitId, 1, terms)),
    batch: defaultBatchFor(item),
    serial: '',
    exp: defaultExpFor(item),
    mfg: defaultMfgFor(item),
    model: item.modelNumber,
    size: item.size,
  };
}

/**
 * Changes a row's unit. The quantity keeps its number and counts the new unit, and the price is that of the new unit.
 */
export function withUnit<Draft extends Rows>(
  draft: Draft,
  key: string,
  { id }: Pick<ItemUnitOption, 'id'>,
  terms: RowTerms,
): Draft {
  const item = getItemById(draft.rows.find((row) => row.key === key)?.itemId);
  if (!item) return patchRow(draft, key, { unit: getUnitShort(id), unitId: id, boxPack: null, baseUnit: null });
  const unit = getItemUnits(item.id).find((one) => one.id === id);
  if (!unit) return draft;
  return patchRow(draft, key, unitPatchForRow(item, unit, terms));
}

const unitPatchForRow = (item: ItemRow, { id, factor }: ItemUnitOption, terms: RowTerms): Partial<CartRow> =>
  id === BOX_UNIT_ID ? boxFields(item, factor, terms) : unitFields(item, id, factor, terms);

/**
 * Gives the rows the prices of the party that the bill is for. Typed prices stay. The prices of a stored bill stay too,
 * until another party is picked.
 */
export function pricedForParty<Draft extends Rows>(draft: Draft, terms: RowTerms): Draft {
  const { partyPriceId, isStoredParty } = terms;
  if (partyPriceId === draft.pricedFor) return draft;
  const isForAnother = partyPriceId !== null && !isStoredParty;
  const rows = draft.rows.map((row) => {
    const priceHeld = row.priceHeld && !isForAnother;
    const item = row.priceEdited || priceHeld ? undefined : getItemById(row.itemId);
    const price = item ? textOf(priceOfRow(row, item, terms)) : row.price;
    return price === row.price && priceHeld === row.priceHeld ? row : { ...row, price, priceHeld };
  });
  return { ...draft, rows, pricedFor: partyPriceId };
}

const priceOfRow = (row: CartRow, item: ItemRow, terms: RowTerms): number =>
  isBoxRow(row) ? priceOfBox(item, terms) : priceForItemUnit(item, row.unitId, terms);

/** The packing that a scanned code stands for. A box of an item that is counted in boxes is one of its unit. */
export const packingOf = (item: ItemRow, isBoxCode: boolean): Packing =>
  isBoxCode && !isCountedInBoxes(item) ? 'box' : 'unit';

const textOf = (amount: number): string => String(withoutDust(amount));

const unitFields = (item: ItemRow, unitId: number | null, factor: number, terms: RowTerms) => ({
  unit: getUnitShort(unitId),
  unitId,
  conversionFactor: factor,
  boxPack: null,
  baseUnit: null,
  priceEdited: false,
  priceHeld: false,
  price: textOf(priceForItemUnit(item, unitId, terms)),
});

const boxFields = (item: ItemRow, pack: number, terms: RowTerms) => ({
  unit: 'Box',
  unitId: null,
  conversionFactor: 1,
  boxPack: pack,
  baseUnit: getUnitShort(item.unitId),
  priceEdited: false,
  priceHeld: false,
  price: textOf(priceOfBox(item, terms)),
});

const priceForItemUnit = (item: ItemRow, unitId: number | null, { isSale, partyPriceId }: RowTerms): number =>
  isSale ? getPartyPriceForUnit(item, unitId, partyPriceId) : getPriceForUnit(item, unitId, 'purchasePrice');

function priceOfBox(item: ItemRow, { isSale, partyPriceId }: RowTerms): number {
  if (isSale) return getPartyBoxPrice(item, partyPriceId);
  return item.packCost && item.packCost > 0 ? item.packCost : item.purchasePrice * packOf(item);
}
