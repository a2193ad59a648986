import {
  applyRoundOff,
  getItemById,
  getItemPack,
  getItemUnitFactor,
  getPaid,
  getPartyPrice,
  getSupplierPrice,
  getUnitShort,
  getUsualPrice,
  packOf,
} from '#data/books';
import type { StoredDoc } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { roundToCents, withoutDust } from '#shared/rules/amounts';
import type { RowFigures } from '#shared/rules/bill';
import {
  baseUnitsInOne,
  isOfSingles,
  piecesOn,
  wholesaleUnitPrice,
  type EntryRow,
  type Pieces,
} from '#shared/rules/billRows';
import { labelsOfItem } from './itemLabels';
import { BOX_UNIT_ID, getItemUnits, isCountedInBoxes, unitFor, type ItemUnitOption, type Packing } from './itemUnits';

/** The rows of a bill being entered. */
export interface Rows {
  /** Never empty. */
  rows: readonly CartRow[];
  /**
   * The row whose item was added last, or whose quantity last went up by one. When it is deleted, the lowest one with an
   * item takes its place.
   */
  lastAddedKey: string | null;
  /** The party whose own prices the rows have. */
  pricedFor: number | null;
}

/** How rows are priced. */
export interface RowTerms {
  /** Whether rows have sale prices. Otherwise they have purchase prices. */
  isSale: boolean;
  /**
   * Whether rows show their batch and its dates. An order must not ask for the batch that is running out, nor a bill give it
   * to what has just come.
   */
  isInvoice?: boolean;
  /** The party whose own prices apply. */
  partyPriceId: number | null;
  /** The rows go back, and are worth what was paid for them. */
  isReturn?: boolean;
  /** The number of the one piece that is priced, if it was scanned. */
  serial?: string;
  /** Whether that party is the one that a reopened bill was stored for. Its stored prices stay then. */
  isStoredParty?: boolean;
  /** The party's prices are those that it had before this document. */
  before?: StoredDoc;
  /** Whether an item that is picked in a row may come from another batch than in the other rows. */
  hasBatches?: boolean;
}

/** One line of a bill. Without an item it is blank or holds typed text only. */
export interface CartRow extends EntryRow {
  key: string;
  /** The chosen unit; null on a box row and on a blank one. */
  unitId: number | null;
  /** On a box row the short name of the item's base unit. */
  baseUnit: string | null;
  batch: string;
  serial: string;
  /** Whether a person typed the quantity. */
  qtyTyped?: boolean;
  /** What the row counted before the last one came. A figure that is typed then may be for that one alone. */
  had?: number;
  exp: string;
  mfg: string;
  /**
   * The row as it was before somebody typed over the name of its item. Typing that name again brings it back, with its
   * unit and its price.
   */
  typedOver?: CartRow;
  /**
   * What a stored row costs once its quantity changes, before any wholesale price. Absent where the stored price was
   * typed, which stays.
   */
  listPrice?: string;
  /** Which line of the stored document the row was, counted from 0. Absent once its item or unit was chosen anew. */
  storedLine?: number;
  /** The MRP of that line. */
  mrp?: number;
}

export const newRow = (): CartRow => ({
  key: `r${crypto.randomUUID()}`,
  ...NO_ITEM,
});

const NO_ITEM = {
  itemId: null,
  item: '',
  qty: '',
  discountPct: '',
  taxId: 'none',
  taxRate: undefined,
  unit: 'Pcs',
  unitId: null,
  conversionFactor: 1,
  price: '',
  priceEdited: false,
  priceHeld: false,
  boxPack: null,
  baseUnit: null,
  batch: '',
  serial: '',
  exp: '',
  mfg: '',
  typedOver: undefined,
  listPrice: undefined,
  storedLine: undefined,
};

export const isBoxRow = (row: CartRow): boolean => (row.boxPack ?? 0) > 0;

/**
 * What the row's unit is called: on the screen, and from there on paper and in the books. It may have been renamed. A stored
 * row keeps the name under which it was sold.
 */
export function unitNameOf({ itemId, unitId, unit, boxPack, storedLine }: CartRow): string {
  if (boxPack || unitId === null || storedLine !== undefined) return unit;
  return getItemUnits(itemId).find(({ id }) => id === unitId)?.short ?? (getUnitShort(unitId) || unit);
}

/** Whether nothing stands in a row. */
export const isBlank = (row: CartRow): boolean =>
  row.itemId === null && row.item.trim() === '' && !num(row.qty) && !num(row.price);

/** Whether a box says anything but nothing. "1,5" does, though it will be asked what it means. */
const says = (figure: string): boolean => Number(figure) !== 0;

const patchRow = <Draft extends Rows>(draft: Draft, key: string, patch: Partial<CartRow>): Draft => {
  const rows = draft.rows.map((row) =>
    row.key === key ? { ...row, ...('qty' in patch && priceForOtherQty(row)), ...patch } : row,
  );
  return { ...draft, rows: withPricesForOtherQtys(rows, piecesOn(draft.rows)) };
};

/** The pieces of an item count together for its wholesale price, so more of them in one row change the price of all. */
function withPricesForOtherQtys(rows: CartRow[], before: Pieces): CartRow[] {
  const now = piecesOn(rows);
  const isChanged = (itemId: number | null): boolean =>
    itemId !== null && before.has(itemId) && before.get(itemId) !== now.get(itemId);
  return rows.map((row) => (row.priceHeld && isChanged(row.itemId) ? { ...row, ...priceForOtherQty(row) } : row));
}

const priceForOtherQty = ({ priceHeld, priceEdited, listPrice }: CartRow): Partial<CartRow> =>
  priceHeld && !priceEdited && listPrice !== undefined ? { price: listPrice, priceHeld: false } : {};

/** Changes a row. When the last row gets a text, a blank row is added beneath it. */
export function withRow<Draft extends Rows>(draft: Draft, key: string, patch: Partial<CartRow>): Draft {
  const changed = patchRow(draft, key, patch);
  const last = changed.rows.at(-1);
  return 'item' in patch && last?.key === key && last.item.trim() !== '' ? withNewRow(changed) : changed;
}

/**
 * Takes what is typed into the item box of a row. The row's item is no longer meant once its name is typed over, so it
 * goes, with its unit and its price.
 */
export function withTypedItem<Draft extends Rows>(draft: Draft, key: string, text: string): Draft {
  const row = findRow(draft, key);
  if (!row || text === row.item) return draft;
  const picked = row.itemId === null ? row.typedOver : row;
  if (!picked) return withRow(draft, key, { item: text });
  if (text !== picked.item) return withRow(draft, key, { ...NO_ITEM, qty: row.qty, item: text, typedOver: picked });
  return withRow(draft, key, { ...picked, qty: row.qty });
}

/** Empties a row whose item was cleared away. */
export const withoutCleared = <Draft extends Rows>(draft: Draft, key: string): Draft => {
  const row = findRow(draft, key);
  return row?.typedOver && row.item.trim() === '' ? patchRow(draft, key, NO_ITEM) : draft;
};

export const withNewRow = <Draft extends Rows>(draft: Draft): Draft => ({ ...draft, rows: [...draft.rows, newRow()] });

/** Takes a row away. What is left ends with a row to type in. */
export function withoutRow<Draft extends Rows>(draft: Draft, key: string): Draft {
  const others = draft.rows.filter((row) => row.key !== key);
  const lastAddedKey = draft.lastAddedKey === key ? (lastWithItem(others)?.key ?? null) : draft.lastAddedKey;
  const left = { ...draft, lastAddedKey, rows: withPricesForOtherQtys(others, piecesOn(draft.rows)) };
  return others.slice(-1).some(isFree) ? left : withNewRow(left);
}

/**
 * The row to which one more of an item is added: one that counts in the same unit, if the bill has such a row. A carton
 * that was sold when it held more or less than today's is another unit, and a serial number stands for one piece. A row
 * whose quantity was typed stays as it is: the next bag has another weight.
 */
function rowHolding({ rows }: Pick<Rows, 'rows'>, item: ItemRow, packing: Packing): CartRow | undefined {
  const size = packing === 'box' ? packOf(item) : 1;
  const holding = rows.filter(
    (row) =>
      row.itemId === item.id &&
      !row.serial &&
      !isGivenAway(row) &&
      packingIn(row, item) === packing &&
      holds(row, size),
  );
  const last = holding.at(-1);
  return last?.qtyTyped || !Number.isInteger(Number(last?.qty)) ? undefined : last;
}

/** The price that somebody typed for an item's unit holds in each row that comes, until they type another. */
function atAgreedPrice({ rows }: Rows, key: string, fields: Partial<CartRow>): Partial<CartRow> {
  const { itemId, unitId, boxPack } = fields;
  const last = rows.findLast(
    (row) =>
      row.key !== key && row.itemId === itemId && row.unitId === unitId && row.boxPack === boxPack && !isGivenAway(row),
  );
  return last?.priceEdited ? { ...fields, price: last.price, priceEdited: true } : fields;
}

/** Whether a row costs nothing because somebody said so. Of "ten and one free", the next piece is paid for again. */
const isGivenAway = ({ price, priceEdited, priceHeld }: CartRow): boolean =>
  num(price) === 0 && (priceEdited || priceHeld === true);

const holds = (row: CartRow, size: number): boolean => withoutDust(baseUnitsInOne(row)) === withoutDust(size);

/** What one more in the row's quantity stands for. Neither, where the row counts in a second unit that is no pack. */
function packingIn(row: CartRow, item: ItemRow): Packing | undefined {
  if (isBoxRow(row)) return 'box';
  if (item.unitId === null || (row.unitId ?? item.unitId) === item.unitId) return 'unit';
  return row.unitId === item.secondaryUnitId && getItemPack(item)?.kind === 'second unit' ? 'box' : undefined;
}

/** The row in which a quantity waits for its item. */
export const waitingRow = ({ rows }: Pick<Rows, 'rows'>): CartRow | undefined =>
  rows.find((row) => isFree(row) && says(row.qty));

/** Lets a quantity wait for the item that comes next. */
export const withWaitingQty = <Draft extends Rows>(draft: Draft, qty: string): Draft => {
  const free = draft.rows.find(isFree);
  return free ? withRow(draft, free.key, { qty }) : draft;
};

/** Forgets that quantity. */
export function withoutWaitingQty<Draft extends Rows>(draft: Draft): Draft {
  const waiting = waitingRow(draft);
  return waiting ? patchRow(draft, waiting.key, NO_ITEM) : draft;
}

/**
 * The bill after something was sought that didn't come into it. A quantity that was typed for it goes with it, and one that
 * is typed next isn't for the item before it.
 */
export const withNothingFound = <Draft extends Rows>(draft: Draft): Draft => ({
  ...withoutWaitingQty(draft),
  lastAddedKey: null,
});

/** A stored row has no text if its item was deleted, but it isn't free. */
const isFree = ({ item, itemId }: CartRow): boolean => item === '' && itemId === null;

/** The row that is counted up when an item is scanned or chosen from the list. None where it was typed how many. */
export const rowCountedUp = (draft: Pick<Rows, 'rows'>, item: ItemRow, packing: Packing): CartRow | undefined =>
  waitingRow(draft) ? undefined : rowHolding(draft, item, packing);

/**
 * Adds as many of an item as were typed for it, else one: to the row that has it, or in the first free row. A piece with a
 * serial number has a row of its own.
 */
export function withItem<Draft extends Rows>(draft: Draft, item: ItemRow, packing: Packing, terms: RowTerms): Draft {
  const holding = terms.serial ? undefined : rowCountedUp(draft, item, packing);
  if (holding) return withOneMore(draft, holding);
  const free = waitingRow(draft) ?? draft.rows.find(isFree);
  const roomy = free ? draft : withNewRow(draft);
  const target = free ?? roomy.rows.at(-1);
  if (!target) return draft;
  const fields = atAgreedPrice(draft, target.key, rowFieldsFor(item, packing, terms, target.qty));
  const added = withAdded(roomy, target.key, fields);
  return terms.serial ? withSerial(added, target.key, terms.serial) : added;
}

/**
 * Puts an item into a row. If another row has it already, that one is counted up, and this one is emptied, unless it says
 * how many, or the item has one more batch to sell from.
 */
export function withItemInRow<Draft extends Rows>(draft: Draft, key: string, item: ItemRow, terms: RowTerms): Draft {
  const row = findRow(draft, key);
  if (!row) return draft;
  if (isTypedOver(row, item)) return withRow(draft, key, { ...row.typedOver, qty: row.qty });
  const other = otherRowHolding(draft, key, item, terms);
  if (!other) {
    const batch = nextBatch(otherRows(draft, key), item, terms);
    const fields = atAgreedPrice(draft, key, rowFieldsFor(item, 'unit', terms, row.qty));
    return withAdded(draft, key, { ...fields, ...(batch && { batch }) });
  }
  return patchRow(withOneMore(draft, other), key, NO_ITEM);
}

/** The row that is counted up for an item which is picked in the row of that key. */
export function otherRowHolding(draft: Rows, key: string, item: ItemRow, terms: RowTerms): CartRow | undefined {
  const rows = otherRows(draft, key);
  const staysThere = draft.rows.some((row) => row.key === key && (isTypedOver(row, item) || says(row.qty)));
  return staysThere || nextBatch(rows, item, terms) ? undefined : rowHolding({ rows }, item, 'unit');
}

const otherRows = ({ rows }: Rows, key: string): CartRow[] => rows.filter((row) => row.key !== key);

/** The first batch of an item from which none of these rows sells single pieces. */
function nextBatch(rows: readonly CartRow[], item: ItemRow, { hasBatches }: RowTerms): string | undefined {
  if (!hasBatches) return undefined;
  const ofItem = rows.filter((row) => row.itemId === item.id && packingIn(row, item) === 'unit');
  return item.batches.find(({ batchNo }) => !ofItem.some(({ batch }) => batch === batchNo))?.batchNo;
}

/** Whether the row had this item until its name was typed over, so that picking it again brings the row back. */
const isTypedOver = ({ typedOver }: CartRow, { id }: ItemRow): boolean => typedOver?.itemId === id;

const withOneMore = <Draft extends Rows>(draft: Draft, { key, qty }: CartRow): Draft =>
  withAdded(draft, key, { qty: textOf(num(qty) + 1), had: num(qty) });

/** Changes a row and marks it as the one that was added last. */
export const withAdded = <Draft extends Rows>(draft: Draft, key: string, patch: Partial<CartRow>): Draft => ({
  ...withRow(draft, key, patch),
  lastAddedKey: key,
});

/**
 * Gives a row a serial number, which stands for one piece. If the row has more, they go into a row of their own, so that
 * the next number can be asked for.
 */
export function withSerial<Draft extends Rows>(draft: Draft, key: string, serial: string): Draft {
  const rows = draft.rows.flatMap((row): CartRow[] => {
    if (row.key !== key) return [row];
    if (!hasSeveralPieces(row)) return [{ ...row, serial }];
    const others = { ...row, key: newRow().key, qty: textOf(num(row.qty) - 1), serial: '', storedLine: undefined };
    return [{ ...row, qty: '1', serial }, others];
  });
  return { ...draft, rows };
}

const hasSeveralPieces = (row: CartRow): boolean =>
  isOfSingles(row) && Number.isInteger(num(row.qty)) && num(row.qty) > 1;

/** Whether a quantity was typed after the serial number was picked, so that several pieces share it. */
export const sharesSerial = (row: CartRow): boolean =>
  row.serial !== '' && row.qtyTyped === true && hasSeveralPieces(row);

/** Leaves each serial number to one piece. The others of its row go into a row of their own. */
export const withSerialsUnshared = <Draft extends Rows>(draft: Draft): Draft =>
  draft.rows.filter(sharesSerial).reduce((changed, { key, serial }) => withSerial(changed, key, serial), draft);

/** The text of the price box. It is the price that is charged, also where that is the wholesale price. */
export const priceShownFor = ({ row, isWholesale, rowUnitPrice }: RowFigures<CartRow>): string =>
  isWholesale ? textOf(rowUnitPrice) : row.price;

export const findRow = ({ rows }: Pick<Rows, 'rows'>, key: string | null): CartRow | undefined =>
  rows.find((row) => row.key === key);

/** The row that was scanned last, or the lowest one with an item when that is gone. */
export const lastAddedRow = (draft: Rows): CartRow | undefined =>
  findRow(draft, draft.lastAddedKey) ?? lastWithItem(draft.rows);

const lastWithItem = (rows: readonly CartRow[]): CartRow | undefined => rows.findLast(({ itemId }) => itemId !== null);

/** Everything in a row that follows from its item. */
export function rowFieldsFor(item: ItemRow, packing: Packing, terms: RowTerms, qty: string): Partial<CartRow> {
  return {
    itemId: item.id,
    item: item.name,
    qty: says(qty) ? qty : '1',
    qtyTyped: says(qty),
    had: undefined,
    ...inUnit(item, unitFor(item, packing), terms),
    ...labelsOfItem(terms.isInvoice ? item : null),
    serial: '',
    typedOver: undefined,
    storedLine: undefined,
  };
}

/**
 * Changes a row's unit. The quantity keeps its number and counts the new unit, which has the price and the size of today.
 */
export function withUnit<Draft extends Rows>(
  draft: Draft,
  key: string,
  { id }: Pick<ItemUnitOption, 'id'>,
  terms: RowTerms,
): Draft {
  const item = getItemById(findRow(draft, key)?.itemId);
  if (!item) return patchRow(draft, key, { unit: getUnitShort(id), unitId: id, boxPack: null, baseUnit: null });
  const unit = getItemUnits(item.id).find((one) => one.id === id);
  if (!unit) return draft;
  const fields = atAgreedPrice(draft, key, { itemId: item.id, ...inUnit(item, unit, terms) });
  return patchRow(draft, key, { ...fields, storedLine: undefined });
}

/** A row's unit, with its size and price of today. */
const inUnit = (item: ItemRow, unit: ItemUnitOption, terms: RowTerms) => ({
  ...countedIn(item, unit),
  priceEdited: false,
  priceHeld: false,
  price: priceText(priceOfUnit(item, unit.factor, terms)),
  ...taxFields(item, unit.factor, terms),
});

const countedIn = (item: ItemRow, { id, short, factor }: ItemUnitOption) => ({
  unit: short,
  ...(id === BOX_UNIT_ID
    ? { unitId: null, conversionFactor: 1, boxPack: factor, baseUnit: getUnitShort(item.unitId) }
    : { unitId: id, conversionFactor: factor, boxPack: null, baseUnit: null }),
});

/**
 * A row that was kept, with its item and its unit as they are today. One that has lost either leaves its name, for which
 * another one can be picked.
 */
export function asOfToday(row: CartRow): CartRow {
  const item = getItemById(row.itemId);
  const unit =
    item && (isBoxRow(row) ? unitFor(item, 'box') : getItemUnits(item.id).find(({ id }) => id === row.unitId));
  return unit ? { ...row, item: item.name, ...countedIn(item, unit) } : { ...row, itemId: null };
}

/**
 * Gives the rows the prices of the party that the bill is for, and those that go back the tax that it paid. Typed prices
 * stay, also those of a stored bill. Its other prices stay until another party is picked.
 */
export function pricedForParty<Draft extends Rows>(draft: Draft, terms: RowTerms): Draft {
  const { partyPriceId, isStoredParty } = terms;
  if (partyPriceId === draft.pricedFor) return draft;
  const isForAnother = partyPriceId !== null && !isStoredParty;
  const rows = draft.rows.map((row) => {
    const ofRow = { ...terms, serial: row.serial };
    const wasTyped = row.listPrice === undefined;
    const priceHeld = row.priceHeld && (wasTyped || !isForAnother);
    const item = getItemById(row.itemId);
    const price = item && !row.priceEdited && !priceHeld ? priceText(priceOfRow(row, item, ofRow)) : row.price;
    const { taxRate } = { ...row, ...(item && !priceHeld && taxFields(item, baseUnitsInOne(row), ofRow)) };
    const isSame = price === row.price && priceHeld === row.priceHeld && taxRate === row.taxRate;
    return isSame ? row : { ...row, price, priceHeld, taxRate };
  });
  return { ...draft, rows, pricedFor: partyPriceId };
}

/**
 * What a stored row costs once its quantity changes. None if neither today's prices nor those that the party had before
 * the document explain the stored one: then somebody typed it, or the item cost something else that day, and it stays.
 */
export function listPriceOf(
  row: CartRow,
  item: ItemRow,
  terms: RowTerms,
  { doc, pieces }: { doc: StoredDoc; pieces: Pieces },
): string | undefined {
  if (!terms.isSale) return undefined;
  const wholesale = paysBack(terms) ? undefined : wholesaleUnitPrice({ ...row, priceHeld: false }, item, pieces);
  const isCharged = (price: number): boolean => withoutDust(price - num(row.price)) === 0;
  const isListed =
    wholesale === undefined
      ? isCharged(priceOfRow(row, item, { ...terms, partyPriceId: null })) ||
        isCharged(priceOfRow(row, item, { ...terms, before: doc }))
      : isCharged(wholesale);
  if (!isListed) return undefined;
  return wholesale === undefined ? row.price : textOf(priceOfRow(row, item, terms));
}

/** Today's price for one of the row's unit. A carton that came into the bill when it held more or less costs its part. */
function priceOfRow(row: CartRow, item: ItemRow, terms: RowTerms): number {
  const sizeOfToday = isBoxRow(row) ? packOf(item) : getItemUnitFactor(item, row.unitId);
  const price = priceOfUnit(item, sizeOfToday, terms);
  return holds(row, sizeOfToday) ? price : applyRoundOff(roundToCents((price * baseUnitsInOne(row)) / sizeOfToday));
}

/** The packing that a scanned code stands for. A box of an item that is counted in boxes is one of its unit. */
export const packingOf = (item: ItemRow, isBoxCode: boolean): Packing =>
  isBoxCode && !isCountedInBoxes(item) ? 'box' : 'unit';

const textOf = (amount: number): string => String(withoutDust(amount));

/** The first text of a price box. What has no price yet is asked for one: it is no present until somebody says so. */
const priceText = (price: number): string => (price === 0 ? '' : textOf(price));

/** What a unit that holds `size` base units costs today. */
function priceOfUnit(item: ItemRow, size: number, terms: RowTerms): number {
  const { isSale, isReturn, partyPriceId, before } = terms;
  const paid = paidBefore(item, size, terms);
  if (paid) return paid.price;
  if (isSale) return getPartyPrice(item, size, partyPriceId, before);
  return isReturn ? getUsualPrice(item, size, 'purchasePrice') : getSupplierPrice(item, size);
}

/** Whether a party is named that gets back what it paid, whatever the items cost today. */
export const paysBack = ({ isReturn, partyPriceId }: RowTerms): boolean => isReturn === true && partyPriceId !== null;

const paidBefore = (item: ItemRow, size: number, { isReturn, partyPriceId, ...terms }: RowTerms) =>
  isReturn ? getPaid(item, size, { ...terms, partyId: partyPriceId }) : undefined;

/** What goes back has the tax that was paid on it. In other documents a row's tax is chosen. */
const taxFields = (item: ItemRow, size: number, terms: RowTerms): Pick<CartRow, 'taxRate'> =>
  terms.isReturn ? { taxRate: paidBefore(item, size, terms)?.taxRate } : {};
