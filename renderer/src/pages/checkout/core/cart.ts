import {
  getItemById,
  getPartyBoxPrice,
  getPartyPriceForUnit,
  getUnitShort,
  isAutoRoundOffOn,
  packOf,
} from '#data/books';
import {
  BOX_UNIT_ID,
  defaultBatchFor,
  defaultExpFor,
  defaultMfgFor,
  getItemUnits,
  isCountedInBoxes,
  type EntryRow,
  type ItemUnitOption,
} from '#forms/bill';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';

export type SalePaymentMethod = 'cash' | 'bank' | 'credit';

/** The sale being entered. It is never changed in place. */
export interface CartDraft {
  /** Shown while the sale is entered. The stored sale, its toast and its receipt have the reference instead. */
  number: number;
  paymentMethod: SalePaymentMethod;
  bankAccountId: number | null;
  /** Empty for a walk-in customer, the picked party's name, or a typed name that is no party yet. */
  party: string;
  partyId: number | null;
  phone: string;
  /** Never empty. */
  rows: readonly CartRow[];
  /** The row that an item last came into, or that last counted one more. It may be gone since. */
  lastAddedKey: string | null;
  discountPct: string;
  /** "none" or the id of a tax rate. */
  taxId: string;
  received: string;
  /** Whether the cashier typed the received amount. Until then it follows the total. */
  receivedTouched: boolean;
  /** "DD/MM/YYYY"; empty means today. */
  date: string;
  roundOff: boolean;
  terms: string;
  description: string;
  imageName: string;
  docName: string;
}

/** One line of the cart. Without an item it is blank or holds typed text only. */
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

export const newSale = (): CartDraft => ({
  number: 1000 + Math.floor(Math.random() * 9000),
  paymentMethod: 'cash',
  bankAccountId: null,
  party: '',
  partyId: null,
  phone: '',
  rows: [newRow()],
  lastAddedKey: null,
  discountPct: '',
  taxId: 'none',
  received: '',
  receivedTouched: false,
  date: '',
  roundOff: isAutoRoundOffOn(),
  terms: '',
  description: '',
  imageName: '',
  docName: '',
});

/** How many of an item come into the cart at once: one of its base unit, or one of its pack. */
export type Packing = 'unit' | 'box';

export const isBoxRow = (row: CartRow): boolean => (row.boxPack ?? 0) > 0;

/** Without text and without anything to charge. */
export const isBlank = (row: CartRow): boolean =>
  row.itemId === null && row.item.trim() === '' && num(row.qty) * num(row.price) === 0;

const patchRow = (draft: CartDraft, key: string, patch: Partial<CartRow>): CartDraft => ({
  ...draft,
  rows: draft.rows.map((row) => (row.key === key ? { ...row, ...patch } : row)),
});

/** Changes a row. One that gives the last row a text adds a blank row beneath it. */
export function withRow(draft: CartDraft, key: string, patch: Partial<CartRow>): CartDraft {
  const changed = patchRow(draft, key, patch);
  const last = changed.rows.at(-1);
  return 'item' in patch && last?.key === key && last.item.trim() !== '' ? withNewRow(changed) : changed;
}

export const withNewRow = (draft: CartDraft): CartDraft => ({ ...draft, rows: [...draft.rows, newRow()] });

/** Takes a row away. The only row of a sale stays. */
export const withoutRow = (draft: CartDraft, key: string): CartDraft =>
  draft.rows.length > 1 ? { ...draft, rows: draft.rows.filter((row) => row.key !== key) } : draft;

/** The row that takes one more of an item which is in the cart already. */
export const rowHolding = ({ rows }: CartDraft, itemId: number, packing: Packing): CartRow | undefined =>
  rows.find((row) => row.itemId === itemId && isBoxRow(row) === (packing === 'box'));

/**
 * Adds one of an item: to the row that has it, else in the first free row. `partyId` is the party whose own prices
 * apply.
 */
export function withItem(draft: CartDraft, item: ItemRow, packing: Packing, partyId: number | null): CartDraft {
  const holding = rowHolding(draft, item.id, packing);
  if (holding) return oneMore(draft, holding);
  // A row whose text was just cleared still has its item and isn't free.
  const free = draft.rows.find((row) => row.item === '' && row.itemId === null);
  const roomy = free ? draft : withNewRow(draft);
  const target = free ?? roomy.rows.at(-1);
  return target ? withAdded(roomy, target.key, rowFieldsFor(item, packing, partyId, target.qty)) : draft;
}

/** Puts an item into a row. If another row has it already, that one counts one more and this one is blank again. */
export function withItemInRow(draft: CartDraft, key: string, item: ItemRow, partyId: number | null): CartDraft {
  const other = otherRowHolding(draft, key, item.id);
  if (other) return patchRow(oneMore(draft, other), key, NO_ITEM);
  const row = draft.rows.find((one) => one.key === key);
  return row ? withAdded(draft, key, rowFieldsFor(item, 'unit', partyId, row.qty)) : draft;
}

export const otherRowHolding = (draft: CartDraft, key: string, itemId: number): CartRow | undefined =>
  draft.rows.find((row) => row.key !== key && row.itemId === itemId && !isBoxRow(row));

const oneMore = (draft: CartDraft, { key, qty }: CartRow): CartDraft =>
  withAdded(draft, key, { qty: textOf(num(qty) + 1) });

/** Changes a row because an item came into it. */
export const withAdded = (draft: CartDraft, key: string, patch: Partial<CartRow>): CartDraft => ({
  ...withRow(draft, key, patch),
  lastAddedKey: key,
});

/** The row that was scanned last, or the lowest one with an item when that is gone. */
export const lastAddedRow = ({ rows, lastAddedKey }: CartDraft): CartRow | undefined =>
  rows.find(({ key }) => key === lastAddedKey) ?? rows.findLast(({ itemId }) => itemId !== null);

/** Everything in a row that follows from its item. */
export function rowFieldsFor(item: ItemRow, packing: Packing, partyId: number | null, qty: string): Partial<CartRow> {
  return {
    itemId: item.id,
    item: item.name,
    image: item.image || null,
    qty: qty === '' || qty === '0' ? '1' : qty,
    ...(packing === 'box' ? boxFields(item, packOf(item), partyId) : unitFields(item, item.unitId, 1, partyId)),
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
export function withUnit(
  draft: CartDraft,
  key: string,
  { id }: Pick<ItemUnitOption, 'id'>,
  partyId: number | null,
): CartDraft {
  const item = getItemById(draft.rows.find((row) => row.key === key)?.itemId);
  const unit = getItemUnits(item?.id).find((one) => one.id === id);
  if (!item || !unit) return draft;
  return patchRow(
    draft,
    key,
    id === BOX_UNIT_ID ? boxFields(item, unit.factor, partyId) : unitFields(item, unit.id, unit.factor, partyId),
  );
}

/** Prices the rows for another party. What the cashier typed stays. */
export function repriced(draft: CartDraft, partyId: number | null): CartDraft {
  const rows = draft.rows.map((row) => {
    const item = row.priceEdited ? undefined : getItemById(row.itemId);
    const price = item
      ? textOf(isBoxRow(row) ? getPartyBoxPrice(item, partyId) : getPartyPriceForUnit(item, row.unitId, partyId))
      : row.price;
    return price === row.price ? row : { ...row, price };
  });
  return rows.some((row, place) => row !== draft.rows[place]) ? { ...draft, rows } : draft;
}

/** The packing that a scanned code stands for. An item counted in boxes comes as one of its own unit. */
export const packingOf = (item: ItemRow, isBoxCode: boolean): Packing =>
  isBoxCode && !isCountedInBoxes(item) ? 'box' : 'unit';

const textOf = (amount: number): string => String(withoutDust(amount));

const unitFields = (item: ItemRow, unitId: number | null, factor: number, partyId: number | null) => ({
  unit: getUnitShort(unitId),
  unitId,
  conversionFactor: factor,
  boxPack: null,
  baseUnit: null,
  priceEdited: false,
  price: textOf(getPartyPriceForUnit(item, unitId, partyId)),
});

const boxFields = (item: ItemRow, pack: number, partyId: number | null) => ({
  unit: 'Box',
  unitId: null,
  conversionFactor: 1,
  boxPack: pack,
  baseUnit: getUnitShort(item.unitId),
  priceEdited: false,
  price: textOf(getPartyBoxPrice(item, partyId)),
});
