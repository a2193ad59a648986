import {
  ITEMS,
  getItemById,
  getItemPack,
  getItemsByCode,
  getUnitShort,
  listedName,
  packOf,
  priceRs,
} from '#data/books';
import { getSettings, setSettings } from '#data/settings/settingsStore';
import { leaveList } from '#kit/fields/openList';
import type { ToastMessage } from '#kit/toasts/notify';
import { playScanBeep } from '#services/scanning';
import type { ItemRow } from '#shared/records/items';
import { codeKey } from '#shared/rules/itemCodes';
import type { BillDraft } from './draft';
import type { EntryState } from './billState';
import type { BillStore } from './billStore';
import { showsBatches, showsSerials } from './itemLabels';
import { packName, type Packing } from './itemUnits';
import {
  beginsCode,
  figureMeanings,
  findExactItemMatch,
  isBoxScan,
  isOfSeveral,
  isSought,
  isWrongCode,
  itemsNamed,
  matchedItems,
  meaningsBeforeMoney,
  qtyProblem,
  typedQty,
  whyLeftOut,
  wordsOf,
  type FigureMeaning,
  type Piece,
} from './lookups';
import {
  findRow,
  lastAddedRow,
  otherRowHolding,
  packingOf,
  rowCountedUp,
  rowFieldsFor,
  sharesSerial,
  waitingRow,
  withAdded,
  withItem,
  withItemInRow,
  withNothingFound,
  withRow,
  withSerialsUnshared,
  withWaitingQty,
  withoutCleared,
  type CartRow,
  type RowTerms,
} from './rows';

/** The ways in which an item comes into a bill: by its code, from a list, or from the form for a new one. */
export function itemEntry<Draft extends BillDraft>(store: BillStore<Draft>) {
  const { kind, services, getState, set, change, type, termsFor, dialogs, markFault } = store;
  const setSearch = (search: string): void => type((draft) => draft, { search });

  const termsInRow = (draft: Draft): RowTerms => ({
    ...termsFor(draft),
    hasBatches: showsBatches({ ...kind, checks: getSettings().checks }),
  });

  const add = (item: ItemRow, packing: Packing, serial = ''): void => {
    const isThere = !serial && rowCountedUp(getState().draft, item, packing) !== undefined;
    const { soundOnScan, focusBarcodeAfterAdd } = getSettings().txnEntry;
    change((draft) => withItem(draft, item, packing, { ...termsFor(draft), serial }));
    const { priceEdited, price } = lastAddedRow(getState().draft) ?? {};
    const toast = addedToast(item, packing, isThere);
    // Whoever typed it for a remnant may not mean the full cloth after it.
    services.notify(priceEdited ? { ...toast, body: `${toast.body} at ${priceRs(price)}, as typed before` } : toast);
    if (soundOnScan) playScanBeep();
    if (focusBarcodeAfterAdd) services.focusSearch(true);
  };

  const pick = (item: ItemRow, packing: Packing): void => {
    setSearch('');
    dialogs.addWhenFree(() => add(item, packing));
  };

  const addItemByScan = (item: ItemRow, text: string): void => {
    const isBox = isBoxScan(item, text);
    if (isBox && !getItemPack(item)) return askBoxSize(item, text);
    add(item, packingOf(item, isBox));
  };

  /**
   * Adds what is found for a text: by its code or the serial number of a piece, then by its name. If there is nothing, `offer`
   * offers a new item, once no more items are to come.
   */
  const addFound = (text: string, find: () => ItemRow | undefined, offer: () => void): void | Promise<void> => {
    const end = (): void | Promise<void> => {
      const [coded] = getItemsByCode(text);
      const piece = pieceWith(text, kind.isReturn);
      const item = find();
      // Two tills may each have entered one of them.
      if (coded && piece && piece.item !== coded)
        return takeFigure(text, [
          { says: coded.name, item: coded },
          { says: `${piece.item.name}, serial number ${piece.serialNo}`, piece },
        ]);
      if (piece && !coded) addPiece(piece);
      else if (item) addItemByScan(item, text);
      else offer();
    };
    if (find() || pieceWith(text, kind.isReturn) || !services.untilItemsCame) return end();
    // Of those that are only called alike, a better one may still come.
    return services.untilItemsCame(() => findExactItemMatch(text) !== undefined).then(end);
  };

  /** Adds the one piece of an item that has a serial number, such as a phone by the code on its box. */
  const addPiece = ({ item, serialNo, isSold }: Piece): void => {
    // A purchase says which piece it was where a customer sells that back. All others are just that many more.
    const isBoughtBack = kind.docKey === 'purchase-bills' && isSold;
    if (kind.table !== 'sales' && !isBoughtBack) return add(item, 'unit');
    const body = `Serial number ${serialNo}`;
    if (getState().draft.rows.some(({ serial }) => serial === serialNo)) {
      change(withNothingFound);
      return services.notify({ title: `This ${item.name} is on the bill already`, body, intent: 'warning' });
    }
    add(item, 'unit', serialNo);
  };

  /** One piece in its place would give a whole carton away at the price of that. */
  const askBoxSize = ({ id, name }: ItemRow, code: string): void => {
    if (services.can('items', 'edit')) return set({ boxSizeFor: { itemId: id, code } });
    change(withNothingFound);
    services.notify({
      title: `How many ${name} does this box hold?`,
      body: `Ask somebody who may edit items to enter it. To sell single pieces, enter "${name}".`,
      intent: 'warning',
    });
  };

  const offerNewItem = (newItemFor: EntryState['newItemFor'], sought: string): void => {
    const mayAdd = services.can('items', 'add');
    set({ search: '', ...(mayAdd && { newItemFor }) });
    if (!mayAdd) change(withNothingFound);
    services.notify({
      title: 'No matching item',
      body: mayAdd
        ? `Add a new item for "${sought}"`
        : `No item has the name or code "${sought}". Ask somebody who may add items to add it.`,
      intent: 'warning',
    });
  };

  const letQtyWait = (qty: string, by = change): void => {
    by((draft) => withWaitingQty(draft, qty));
    const until = store.until(({ draft }) => !waitingRow(draft));
    const notice = { title: `${qty} of the next item`, body: 'Scan it, or enter its name', until };
    // Not where the item follows at once, as from a scanner.
    queueMicrotask(() => waitingRow(getState().draft) && services.notify(notice));
  };

  /**
   * Takes what is typed into the search box. A figure with a star counts the next item, after those that are held back, unless
   * it begins a code such as 25*40*8. A scanner may have typed it, so it goes with the other keys of a scan.
   */
  const typeSearch = (text: string): void => {
    const [, qty, rest = ''] = /^\s*(\d*\.?\d+)\s*\*\s*(.*)$/.exec(text) ?? [];
    const isQty = qty !== undefined && !beginsCode(text);
    setSearch(isQty ? rest : text);
    if (isQty) dialogs.addWhenFree(() => letQtyWait(qty, type));
  };

  /** Takes a figure for what it means at this till. If nobody has said that yet, asks, and keeps the answer. */
  const takeFigure = (figure: string, meanings = figureMeanings(figure, getState().draft)): void | Promise<void> => {
    const qty = typedQty(figure) ?? '';
    const take = ({ says, item, piece, row, received }: FigureMeaning): void => {
      if (piece) return addPiece(piece);
      if (received) return change((draft) => ({ ...draft, received, receivedTouched: true }));
      if (item) return addItemByScan(item, figure);
      if (!row) return letQtyWait(qty);
      change((draft) => withRow(draft, row.key, { qty: row.qty, qtyTyped: true, had: undefined }));
      leaveQty();
      if (!store.refusesFigure()) services.notify({ title: 'Quantity changed', body: says });
    };
    const [only, other] = meanings;
    if (!other) return only && take(only);
    return new Promise((end) => {
      const answer = (meant?: FigureMeaning): void => {
        dialogs.closed();
        set({ ofWhich: null });
        if (meant) {
          if (meant.kept) setSettings({ txnEntry: meant.kept });
          take(meant);
        }
        end();
      };
      set({ ofWhich: { figure, meanings, answer } });
    });
  };

  /** The item that Enter adds for a text in the search box. */
  const itemFor = (text: string): ItemRow | undefined => findExactItemMatch(text) ?? matchedItems(text, kind)[0];

  /** Puts an item into a row. If another row has it already, that row takes the quantity, and this one is emptied. */
  const setRowToItem = (key: string, item: ItemRow): void =>
    dialogs.addWhenFree(() => {
      const typed = findRow(getState().draft, key)?.item;
      if (typed === undefined) return add(item, 'unit');
      if (isBoxScan(item, typed)) {
        change((draft) => withRow(draft, key, { item: '' }));
        return addItemByScan(item, typed);
      }
      const { draft: before } = getState();
      const isThere = otherRowHolding(before, key, item, termsInRow(before)) !== undefined;
      change((draft) => withItemInRow(draft, key, item, termsInRow(draft)));
      if (isThere) services.notify(addedToast(item, 'unit', true));
    });

  /**
   * The item box of a row was left: an item's name or code picks that item, and no name empties the row. A number in a
   * new row is the quantity of what comes into it.
   */
  const leaveItem = (key: string): void => {
    const row = findRow(getState().draft, key);
    const item = typedItemOf(row);
    if (item) return setRowToItem(key, item);
    if (row?.typedOver) return change((draft) => withoutCleared(draft, key));
    const qty = row?.itemId === null && !isWrongCode(row.item) ? typedQty(row.item) : undefined;
    if (qty === undefined) return;
    change((draft) => withRow(draft, key, { item: '' }));
    letQtyWait(qty);
  };

  /**
   * Somebody went on from a quantity box. Pieces that were added to one with a serial number get their own row, and are
   * asked for theirs. While the quantity is typed it can't be known yet: 12 begins as 1.
   */
  const leaveQty = (): void => {
    const isAsked = showsSerials({ ...kind, checks: getSettings().checks });
    if (isAsked && getState().draft.rows.some(sharesSerial)) change(withSerialsUnshared);
  };

  return {
    setSearch: typeSearch,
    /**
     * Enter in the search box. Takes a short number for a quantity, and else adds the item that has exactly this name or code,
     * or the first one in the list. A text that means several items stays, until one is chosen. If there is no item, the form
     * for a new one opens, unless the list only leaves it out.
     */
    enterSearch(): void {
      const text = getState().search;
      if (text.trim() === '') return;
      if (qtyProblem(text, getState().draft)) return void markFault();
      if (isOfSeveral(text, matchedItems(text, kind))) return;
      // The item may be held back for a while. The box is emptied now, so that the next code doesn't follow this text.
      setSearch('');
      dialogs.addWhenFree(() => {
        if (typedQty(text)) return takeFigure(text);
        const find = (): ItemRow | undefined => itemFor(text);
        const leftOut = whyLeftOut(text, kind);
        if (leftOut) {
          change(withNothingFound);
          return services.notify({ ...leftOut, intent: 'warning' });
        }
        return addFound(text, find, () => offerNewItem(newItemFrom(text), text.trim()));
      }, text);
    },
    /** Whether nothing is called like the text in the search box. It is marked then: only Enter adds a new item. */
    refusesSearch(): boolean {
      const { search, draft } = getState();
      const isKnown = search.trim() === '' || wordsOf(search, draft) || itemFor(search) || whyLeftOut(search, kind);
      return !isKnown && markFault();
    },
    /** Somebody goes on to the money. A figure in the search box may be that, and is taken along. */
    goToMoney(goOn: () => void): void {
      const { search, draft } = getState();
      const meanings = meaningsBeforeMoney(search, draft);
      if (meanings.length > 0) {
        setSearch('');
        dialogs.addWhenFree(() => takeFigure(search, meanings));
      }
      if (getState().ofWhich) dialogs.addWhenFree(goOn);
      else goOn();
    },
    /**
     * A code from a camera or a scanner. A figure in the search box is taken first, as with Enter. A code that no item has
     * opens the form for a new item.
     */
    applyBarcode(text: string): void {
      const code = text.trim();
      if (code === '') return;
      const { search } = getState();
      // Nobody knows how many are meant.
      if (qtyProblem(search, getState().draft)) {
        markFault();
        return services.notify({
          title: `${code} wasn't added`,
          body: 'Correct the search box first',
          intent: 'warning',
        });
      }
      const find = (): ItemRow | undefined => findExactItemMatch(code);
      // Whoever was looking for the item by its name has found it.
      if (typedQty(search) || isSought(find(), search)) {
        change((draft) => draft, { search: '' });
        dialogs.addWhenFree(() => takeFigure(search));
      }
      dialogs.addWhenFree(() => addFound(code, find, () => offerNewItem({ pendingBarcodeValue: code }, code)), code);
    },
    /** Adds one of the item's base unit, which was picked for the text in the search box. */
    insertItem: (item: ItemRow): void => pick(item, 'unit'),
    /** Adds one box of the item. */
    insertBoxItem: (item: ItemRow): void => pick(item, packingOf(item, true)),
    setRowToItem,
    leaveItem,
    leaveQty,
    /**
     * Save was pressed, perhaps with the cursor still in a row. If that picks an item, the answer says so: its price
     * wasn't on the screen yet, and must be seen before it is charged. So it does if a serial number is asked for.
     */
    leaveItems(): string | undefined {
      if (dialogs.isOneComing()) return 'What you scanned is still on its way — save again when it is here';
      const { grandTotal } = getState().figures;
      const refusal = leaveList();
      if (refusal) return refusal;
      if (getState().figures.grandTotal !== grandTotal)
        return 'What you just chose changes the total — check it, then save again';
      const { rows } = getState().draft;
      const [picked] = rows.flatMap((row) => typedItemOf(row) ?? []);
      for (const { key } of rows) leaveItem(key);
      if (picked) return `${picked.name} was just added — check the total, then save again`;
      leaveQty();
      const { draft, serialPickerRowKey } = getState();
      const asked = findRow(draft, serialPickerRowKey);
      return asked && `Pick a serial number for each ${asked.item}, then save again`;
    },

    /** Closes the question how many a scanned box holds. Once that is known, the box comes into the bill. */
    closeBoxSize(): void {
      const asked = getState().boxSizeFor;
      if (!asked) return;
      const item = getItemById(asked.itemId);
      const isKnown = item && getItemPack(item);
      if (!isKnown) dialogs.forgetCode(asked.code);
      dialogs.closed();
      set({ boxSizeFor: null });
      if (isKnown) add(item, packingOf(item, true));
      else change(withNothingFound);
    },

    /** Opens the form for a new item, for a code or for a row, if the user may add items. */
    openNewItem(newItemFor: NonNullable<EntryState['newItemFor']>): void {
      if (services.can('items', 'add')) set({ newItemFor });
    },
    /**
     * Closes the form for a new item. An item that it has stored goes into the row for which the form was opened, or is
     * added to the bill if it was opened for a code. Without an item, the form doesn't open again for further scans of
     * that code, which came while it was open, and a name that was typed can be put right.
     */
    closeNewItem(item?: ItemRow): void {
      const wanted = getState().newItemFor;
      if (!wanted) return;
      if (!item && 'pendingBarcodeValue' in wanted) dialogs.forgetCode(wanted.pendingBarcodeValue);
      dialogs.closed();
      set({ newItemFor: null });
      if (!item) {
        if ('pendingItemRowKey' in wanted) return;
        if (!('pendingName' in wanted)) return change(withNothingFound);
        // How many are meant stays beside the name.
        change((draft) => ({ ...draft, lastAddedKey: null }), { search: wanted.pendingName });
        return void markFault();
      }
      if (!('pendingItemRowKey' in wanted) || !findRow(getState().draft, wanted.pendingItemRowKey)) {
        setSearch('');
        return addItemByScan(item, 'pendingBarcodeValue' in wanted ? wanted.pendingBarcodeValue : '');
      }
      const { qty: _one, qtyTyped: _no, ...fields } = rowFieldsFor(item, 'unit', termsFor(getState().draft), '');
      change((draft) => withAdded(draft, wanted.pendingItemRowKey, fields));
      services.notify(addedToast(item, 'unit', false));
    },
  };
}

/** The piece that has this serial number. A phone that was sold new and bought back may be another item by now. */
function pieceWith(code: string, isReturn: boolean): Piece | undefined {
  const wanted = codeKey(code);
  const pieces = ITEMS.flatMap((item) =>
    item.serials.filter(({ serialNo }) => codeKey(serialNo) === wanted).map((serial) => ({ item, ...serial })),
  );
  return pieces.find(({ isSold }) => isSold === isReturn) ?? pieces[0];
}

/** A new item for a text that was typed to find one: its name, unless it looks like a code. */
export function newItemFrom(typed: string): NonNullable<EntryState['newItemFor']> {
  const text = typed.trim();
  const isCode = /\d/.test(text) && !(/\s/.test(text) && /\p{L}/u.test(text));
  return isCode ? { pendingBarcodeValue: text } : { pendingName: text };
}

/** The only item whose name or code was typed into a row, if the row has no item yet. */
function typedItemOf(row: CartRow | undefined): ItemRow | undefined {
  const [only, other] = row?.itemId === null ? itemsNamed(row.item) : [];
  return other ? undefined : only;
}

function addedToast(item: ItemRow, packing: Packing, isThere: boolean): ToastMessage {
  const pack = packName(item);
  if (isThere)
    return { title: packing === 'box' ? `${pack} qty increased` : 'Quantity increased', body: listedName(item) };
  if (packing === 'unit') return { title: 'Item added', body: listedName(item) };
  const size = `${packOf(item)} ${getUnitShort(item.unitId) || 'unit'}/${pack.toLowerCase()}`;
  return { title: `${pack} added`, body: `${listedName(item)} · ${size}` };
}
