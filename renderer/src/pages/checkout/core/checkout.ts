import {
  ensurePartyLedger,
  hasPartyLedger,
  getItemById,
  getUnitShort,
  packOf,
  setItemPriceAction,
  subscribe as subscribeToBooks,
} from '#data/books';
import type { Rights } from '#data/rights/rights';
import { getSettings, subscribe as subscribeToSettings } from '#data/settings/settingsStore';
import {
  balanceOf,
  baseQtyOf,
  detectPriceChanges,
  findExactItemMatch,
  isBoxScan,
  matchedItems,
  isItemCode,
  type ItemUnitOption,
  type PriceChange,
} from '#forms/bill';
import { sanitizePercentInput, sanitizePositiveNumberInput } from '#kit/fields/typedText';
import type { ToastMessage } from '#kit/toasts/notify';
import { listenForKeyboardWedgeScans, playScanBeep } from '#services/scanning';
import type { TaxSubmitResult } from '#services/tax/invoice';
import { reportStoredSale } from '#services/tax/storedSales';
import { setActiveSaleInProgress } from '#services/updates/activeSale';
import { messageOf } from '#shared/errors';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { withoutDust } from '#shared/rules/amounts';
import {
  isBlank,
  newSale,
  newRow,
  otherRowHolding,
  packingOf,
  repriced,
  rowFieldsFor,
  rowHolding,
  withAdded,
  withItem,
  withItemInRow,
  withNewRow,
  withRow,
  withUnit,
  withoutRow,
  type CartDraft,
  type CartRow,
  type Packing,
  type SalePaymentMethod,
} from './cart';
import { findOutOfStockItem, validateSale } from './checks';
import { storeSale, type CompletedSale, type EnteredSale } from './completion';
import { figuresOf, type SaleFigures } from './figures';
import { pickedParty, resolvedParty, typedParty } from './party';
import { PHASES, type Phase } from './phase';
import { promptsFor, type Prompts } from './prompts';

/** Who presses Save twice, or keeps the key down, means one sale. */
const SAME_PRESS_MS = 1000;

/** What the checkout needs of the page around it. */
export interface CheckoutServices {
  notify(message: ToastMessage): void;
  /** The rights of whoever is signed in at that moment. */
  can: Rights['can'];
  /** Moves the focus to the search box. */
  focusSearch(): void;
  /** Reports a stored sale to the tax authority that the settings name. */
  submitTaxInvoice(sale: LedgerTxnRow): Promise<TaxSubmitResult>;
  /** Prints the receipt of a sale that was just stored. Nobody waits for it. */
  printReceipt(sale: CompletedSale): void;
}

/** Everything that the checkout shows. Each change makes a new one. */
export interface CheckoutState extends Prompts {
  draft: CartDraft;
  figures: SaleFigures;
  /** The text of the search box. */
  search: string;
  /** From Save until the tax authority has answered. Save does nothing meanwhile; everything else works. */
  saving: boolean;
  /** What the open form for a new item is for: a code that no item has, or a row. */
  newItemFor: { pendingBarcodeValue: string } | { pendingItemRowKey: string } | null;
  /** The row that waits for the cashier to confirm that it goes. */
  confirmDeleteRowKey: string | null;
  /** The product of which there isn't enough to save the sale. */
  outOfStockItemName: string | null;
  /** The typed prices of which the cashier is asked whether they become the items' prices. */
  priceUpdateChanges: readonly PriceChange[] | null;
}

/** The fields of a sale that are simply typed or chosen. The others have an operation of their own. */
export type PlainSaleFields = Pick<
  CartDraft,
  'phone' | 'discountPct' | 'taxId' | 'date' | 'roundOff' | 'terms' | 'description' | 'imageName' | 'docName'
>;
export type PlainRowFields = Pick<CartRow, 'item' | 'qty' | 'price' | 'batch' | 'taxId' | 'discountPct'>;

/**
 * The sale of one checkout page, from its first scan until it is stored, and then the next one. It lives as long as the
 * page.
 */
export type Checkout = ReturnType<typeof createCheckout>;

export function createCheckout(services: CheckoutServices) {
  const firstSale = newSale();
  let state: CheckoutState = {
    draft: firstSale,
    figures: figuresOf(firstSale),
    search: '',
    saving: false,
    newItemFor: null,
    confirmDeleteRowKey: null,
    serialPickerRowKey: null,
    lowStockRowKey: null,
    outOfStockItemName: null,
    priceUpdateChanges: null,
  };
  const listeners = new Set<() => void>();
  const answered = { skippedSerialRowKeys: new Set<string>(), notifiedLowStockRowKeys: new Set<string>() };

  let phase: Phase = { kind: 'entering' };
  let storedAt = -Infinity;

  // One dialog is gone before the next one comes. Else the page would show the old one with other contents, and a
  // dialog that closes itself after its answer would close the next one too.
  let justClosed = false;
  const goOnLater = (): void => {
    justClosed = true;
    setTimeout(() => {
      justClosed = false;
      show(state.draft);
      addWaiting();
    });
  };

  /** The party whose own prices the rows have. Until its documents are read, they have the items' prices. */
  const partyRatePartyId = (draft: CartDraft): number | null =>
    getSettings().checks.it_partyRate && partyWithUnreadPrices(draft) === null ? draft.partyId : null;
  let pricedFor: number | null = null;

  const set = (patch: Partial<CheckoutState>): void => {
    state = { ...state, ...patch };
    for (const listener of [...listeners]) listener();
  };

  const enter = (next: Phase): void => {
    phase = next;
    set({
      saving: PHASES[next.kind].saving,
      priceUpdateChanges: next.kind === 'askingAboutPrices' ? next.changes : null,
    });
  };
  /** The form for a new item is open, or a dialog is on its way out. */
  const isDialogInTheWay = (): boolean => justClosed || state.newItemFor !== null;

  /** Shows a draft with everything that follows from it. `afresh` is for a change of what the figures are made from. */
  const show = (next: CartDraft, patch: Partial<CheckoutState> = {}, afresh = false): void => {
    const unread = partyWithUnreadPrices(next);
    // The books tell when they are read, and Save says so if they can't be.
    if (unread !== null) ensurePartyLedger(unread).catch(() => undefined);
    const partyId = partyRatePartyId(next);
    let draft = partyId === pricedFor ? next : repriced(next, partyId);
    pricedFor = partyId;
    let figures = figuresOf(draft, afresh ? undefined : state.figures);
    const received = receivedFor(draft, figures.grandTotal);
    if (received !== draft.received) {
      draft = { ...draft, received };
      figures = { ...figures, balance: balanceOf(figures.grandTotal, received) };
    }
    const mayAsk = PHASES[phase.kind].prompts && !isDialogInTheWay();
    set({ ...patch, draft, figures, ...promptsFor(figures.rows, { ...state, ...patch }, answered, mayAsk) });
  };

  // A scanner types like a person, only faster, so its first keys land in whatever has the focus. What is done
  // otherwise is done to `untyped` too: the state without those keys.
  let untyped: { draft: CartDraft; search: string } | undefined;
  const change = (to: (draft: CartDraft) => CartDraft, patch: Partial<CheckoutState> = {}): void => {
    if (untyped) untyped = { draft: to(untyped.draft), search: patch.search ?? untyped.search };
    show(to(state.draft), patch);
  };
  const type = (to: (draft: CartDraft) => CartDraft): void => show(to(state.draft));
  const expectScan = (): (() => void) => {
    untyped = { draft: state.draft, search: state.search };
    return () => {
      if (untyped) show(untyped.draft, { search: untyped.search });
      untyped = undefined;
    };
  };

  // What is scanned while a question is open or the sale is on its way to the database waits, and then goes into the
  // sale that is there.
  const waiting: (() => void)[] = [];
  const whenFree = (add: () => void): void => {
    waiting.push(add);
    addWaiting();
  };
  const addWaiting = (): void => {
    while (PHASES[phase.kind].takesItems && !isDialogInTheWay()) {
      const add = waiting.shift();
      if (!add) return;
      add();
    }
  };

  const add = (item: ItemRow, packing: Packing): void => {
    const isThere = rowHolding(state.draft, item.id, packing) !== undefined;
    const { soundOnScan, focusBarcodeAfterAdd } = getSettings().txnEntry;
    change((draft) => withItem(draft, item, packing, partyRatePartyId(draft)), { search: '' });
    services.notify(addedToast(item, packing, isThere));
    if (soundOnScan !== false) playScanBeep();
    if (focusBarcodeAfterAdd !== false) services.focusSearch();
  };
  const addItemByScan = (item: ItemRow, text: string): void => add(item, packingOf(item, isBoxScan(item, text)));
  const addByCode = (text: string): void => {
    const item = findExactItemMatch(text);
    if (item) addItemByScan(item, text);
    else openAddItemForBarcode(text.trim());
  };

  const openAddItemForBarcode = (barcode: string): void => {
    if (!services.can('items', 'add')) {
      set({ search: '' });
      services.notify({
        title: 'No matching item',
        body: `No item has the code "${barcode}". Ask somebody who may add items to add it.`,
        intent: 'warning',
      });
      return;
    }
    set({ newItemFor: { pendingBarcodeValue: barcode }, search: '' });
    services.notify({ title: 'No matching item', body: `Add a new item for "${barcode}"`, intent: 'warning' });
  };

  // Counts the drafts, so that a save knows whether the one that it stored is still on the screen.
  let drafts = 0;
  const startAfresh = (rows: readonly CartRow[] = []): void => {
    drafts++;
    const fresh = newSale();
    const next = rows.length > 0 ? { ...fresh, rows: [...rows, newRow()] } : fresh;
    change(() => next);
  };

  const proceedCompleteSale = async (pricesToStore: readonly PriceChange[]): Promise<void> => {
    const sale: EnteredSale = { draft: state.draft, figures: state.figures };
    const draftNo = drafts;
    enter({ kind: 'storing' });
    try {
      for (const { itemId, newPrice } of pricesToStore) await setItemPriceAction(itemId, newPrice);
      const posted = await storeSale(sale, services.notify);
      if (!posted) return;
      storedAt = performance.now();
      if (drafts === draftNo) startAfresh(notIn(sale.draft, state.draft));
      enter({ kind: 'reporting' });
      addWaiting();

      const authorityInvoiceNumber = posted.taxAuthorityPending
        ? await reportStoredSale(posted.ref, services.submitTaxInvoice)
        : undefined;
      if (getSettings().txnEntry.autoPrintOnSave !== false)
        services.printReceipt({ ...sale, ref: posted.ref, authorityInvoiceNumber });
    } finally {
      enter({ kind: 'entering' });
      addWaiting();
    }
  };

  /** Holds a save back until the rows have the party's prices. Scans meanwhile are for the next sale. */
  const waitForPartyPrices = async (partyId: number): Promise<boolean> => {
    enter({ kind: 'readingPrices' });
    try {
      await ensurePartyLedger(partyId);
      return true;
    } catch (error) {
      services.notify({ title: "Could not read this party's prices", body: messageOf(error), intent: 'error' });
      return false;
    } finally {
      show(state.draft);
      enter({ kind: 'entering' });
      setTimeout(addWaiting);
    }
  };

  const removeRow = (key: string): void => {
    answered.notifiedLowStockRowKeys.delete(key);
    change((draft) => withoutRow(draft, key));
  };

  const availableSerialsFor = (key: string, item: ItemRow): string[] =>
    item.serials
      .map(({ serialNo }) => serialNo)
      .filter((serial) => !state.draft.rows.some((row) => row.key !== key && row.serial === serial));
  const closeSerialPicker = (serial?: string): void => {
    const key = state.serialPickerRowKey;
    if (key === null) return;
    answered.skippedSerialRowKeys.add(key);
    goOnLater();
    change((draft) => (serial === undefined ? draft : withRow(draft, key, { serial })), { serialPickerRowKey: null });
  };

  /** A scanned code is the serial number that is being asked for, or else an item. */
  const takeScan = (code: string): void => {
    const asked = state.figures.rows.find(({ row }) => row.key === state.serialPickerRowKey);
    const serials = asked?.item ? availableSerialsFor(asked.row.key, asked.item) : [];
    const serial = serials.find((one) => one.toLowerCase() === code.toLowerCase());
    if (serial === undefined) whenFree(() => addByCode(code));
    else closeSerialPicker(serial);
  };

  return {
    getState: (): CheckoutState => state,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },

    /**
     * Follows the books, the settings and the scanner, and tells the host while there is something in the cart. The
     * page calls it when it appears, and what it answers when it goes.
     */
    start(): () => void {
      let reported = false;
      const report = (active: boolean): void => {
        if (active !== reported) setActiveSaleInProgress(active);
        reported = active;
      };
      // A stored sale has left the cart, but its report to the tax authority and its receipt may be still to come.
      const reportCart = (): void => report(state.saving || state.draft.rows.some((row) => row.itemId !== null));
      const refresh = (): void => show(state.draft, {}, true);
      listeners.add(reportCart);
      refresh();
      const ends = [
        subscribeToBooks(refresh),
        subscribeToSettings(refresh),
        listenForKeyboardWedgeScans(takeScan, { takeBack: expectScan, isKnown: isItemCode }),
        () => listeners.delete(reportCart),
        () => report(false),
      ];
      return () => ends.forEach((end) => end());
    },

    // The search box

    setSearch: (search: string): void => set({ search }),
    /**
     * Enter in the search box: adds the item that the text names, else the first that it finds, else offers to make
     * one.
     */
    enterSearch(): void {
      const text = state.search;
      if (text.trim() === '') return;
      // The text may have to wait, and the next code must not be typed onto its end.
      set({ search: '' });
      whenFree(() => {
        const found = findExactItemMatch(text) ?? matchedItems(text)[0];
        if (found) addItemByScan(found, text);
        else openAddItemForBarcode(text.trim());
      });
    },
    /** A code from a camera. One that no item has opens the form for a new item. */
    applyBarcode(text: string): void {
      if (text.trim() !== '') whenFree(() => addByCode(text));
    },
    /** Adds one of the item's base unit. */
    insertItem: (item: ItemRow): void => whenFree(() => add(item, 'unit')),
    /** Adds one box of the item. */
    insertBoxItem: (item: ItemRow): void => whenFree(() => add(item, packingOf(item, true))),

    // The form for a new item

    /** Opens the form for a code, or for a row. It does nothing for who may not add items. */
    openNewItem(newItemFor: NonNullable<CheckoutState['newItemFor']>): void {
      if (services.can('items', 'add')) set({ newItemFor });
    },
    /**
     * Puts the item that the form has just stored where it was wanted, and closes the form. Without an item it only
     * closes.
     */
    closeNewItem(item?: ItemRow): void {
      const wanted = state.newItemFor;
      if (!wanted) return;
      goOnLater();
      set({ newItemFor: null });
      const rowKey =
        'pendingItemRowKey' in wanted
          ? state.draft.rows.find(({ key }) => key === wanted.pendingItemRowKey)?.key
          : undefined;
      if (item && rowKey) {
        const { qty: _one, ...fields } = rowFieldsFor(item, 'unit', partyRatePartyId(state.draft), '');
        change((draft) => withAdded(draft, rowKey, fields));
        services.notify({ title: 'Item added', body: item.name });
      } else if (item) {
        add(item, 'unit');
      }
    },

    // The rows

    /** What is typed or chosen in a row. Numbers lose everything but digits and a point. */
    setRow(key: string, patch: Partial<PlainRowFields>): void {
      const cleaned: Partial<CartRow> = { ...patch };
      if (patch.qty !== undefined) cleaned.qty = sanitizePositiveNumberInput(patch.qty);
      if (patch.discountPct !== undefined) cleaned.discountPct = sanitizePercentInput(patch.discountPct);
      if (patch.price !== undefined) {
        cleaned.price = sanitizePositiveNumberInput(patch.price);
        cleaned.priceEdited = true;
      }
      type((draft) => withRow(draft, key, cleaned));
    },
    addRow: (): void => change(withNewRow),
    /**
     * Puts an item into a row. Where another row has it already, that one counts one more and this one is blank again.
     */
    setRowToItem(key: string, item: ItemRow): void {
      whenFree(() => {
        if (!state.draft.rows.some((row) => row.key === key)) return add(item, 'unit');
        const isThere = otherRowHolding(state.draft, key, item.id) !== undefined;
        change((draft) => withItemInRow(draft, key, item, partyRatePartyId(draft)));
        if (isThere) services.notify(addedToast(item, 'unit', true));
      });
    },
    /** Chooses one of `getItemUnits` of the row's item. */
    setRowUnit: (key: string, option: Pick<ItemUnitOption, 'id'>): void =>
      change((draft) => withUnit(draft, key, option, partyRatePartyId(draft))),
    /** The delete button of a row: asks first where the shop wants that. */
    requestRemoveRow({ key, item }: CartRow): void {
      if (getSettings().txnEntry.confirmBeforeDeleteRow === true && item.trim() !== '')
        return set({ confirmDeleteRowKey: key });
      removeRow(key);
      // The button that had the focus went with its row.
      services.focusSearch();
    },
    /** Answers that question. */
    closeRemoveQuestion(remove: boolean): void {
      const key = state.confirmDeleteRowKey;
      set({ confirmDeleteRowKey: null });
      if (remove && key !== null) removeRow(key);
    },
    removeLastRow(): void {
      const last = state.draft.rows.findLast((row) => row.itemId !== null);
      if (last) removeRow(last.key);
    },

    // Serial numbers and low stock

    /** The serial numbers that a row may still take: those that no other row has. */
    availableSerialsFor,
    /** The button of a row. The picker also opens by itself, once for each row. */
    openSerialPicker(key: string): void {
      answered.skippedSerialRowKeys.delete(key);
      set({ serialPickerRowKey: key });
    },
    /** Without a serial number the row stays without one. */
    closeSerialPicker,
    /** What the low-stock notice says: the stock that this row leaves. */
    lowStock(): { itemName: string; remainingQty: number; unitShort: string } | undefined {
      const row = state.draft.rows.find(({ key }) => key === state.lowStockRowKey);
      const item = getItemById(row?.itemId);
      if (!row || !item) return undefined;
      return {
        itemName: item.name,
        remainingQty: Math.max(0, withoutDust((item.stock ?? 0) - baseQtyOf(row))),
        unitShort: getUnitShort(item.unitId),
      };
    },
    closeLowStock(): void {
      if (state.lowStockRowKey === null) return;
      answered.notifiedLowStockRowKeys.add(state.lowStockRowKey);
      goOnLater();
      set({ lowStockRowKey: null });
    },

    // The bill

    /** What is typed or chosen for the whole sale. Discounts end at 100 percent and have no sign. */
    update(patch: Partial<PlainSaleFields>): void {
      const cleaned = { ...patch };
      if (patch.discountPct !== undefined) cleaned.discountPct = sanitizePercentInput(patch.discountPct);
      type((draft) => ({ ...draft, ...cleaned }));
    },
    /** From now on the received amount no longer follows the total. */
    typeReceived: (text: string): void =>
      type((draft) => ({ ...draft, received: sanitizePositiveNumberInput(text), receivedTouched: true })),
    /** Typing a name unpicks the party that was picked. */
    typeParty: (text: string): void => type((draft) => ({ ...draft, ...typedParty(draft, text) })),
    pickParty: (party: PartyRow): void => change((draft) => ({ ...draft, ...pickedParty(party) })),
    /** The cashier left the party box: a name that a party has picks that party. */
    leaveParty: (): void => change((draft) => ({ ...draft, ...resolvedParty(draft) })),
    choosePaymentMethod: (paymentMethod: SalePaymentMethod): void =>
      change((draft) => ({
        ...draft,
        paymentMethod,
        bankAccountId: paymentMethod === 'bank' ? draft.bankAccountId : null,
        ...(paymentMethod === 'credit' && { received: '', receivedTouched: false }),
      })),
    /** Takes the money into this account, whatever the method was. */
    chooseBankAccount: (bankAccountId: number): void =>
      change((draft) => ({ ...draft, paymentMethod: 'bank', bankAccountId })),

    // Saving

    /**
     * Save: checks the sale, stores it, reports it and shows an empty one. Where something is missing it says so or
     * asks, and the sale stays as it is; so it does when it couldn't be stored.
     */
    async completeSale(): Promise<void> {
      if (phase.kind !== 'entering') return;
      if (state.draft.rows.every(isBlank) && performance.now() - storedAt < SAME_PRESS_MS) return;
      if (!services.can('sale', 'add')) {
        return services.notify({
          title: "You can't save sales",
          body: 'Ask the owner of the shop to let you add sales.',
          intent: 'warning',
        });
      }
      change((draft) => ({ ...draft, ...resolvedParty(draft) }));
      const unread = partyWithUnreadPrices(state.draft);
      if (unread !== null && !(await waitForPartyPrices(unread))) return;
      const { draft } = state;
      const problem = validateSale(draft);
      if (problem) return services.notify({ title: 'Complete the sale', body: problem, intent: 'warning' });
      const short = findOutOfStockItem(draft);
      if (short) return set({ outOfStockItemName: short.name });
      const changes =
        getSettings().checks.it_updateSale && services.can('items', 'edit') ? detectPriceChanges(draft.rows) : [];
      if (changes.length > 0) return enter({ kind: 'askingAboutPrices', changes });
      await proceedCompleteSale([]);
    },
    closeOutOfStock: (): void => set({ outOfStockItemName: null }),
    /** Stores the typed prices of these items, and then the sale. */
    async handlePriceUpdateConfirm(itemIds: readonly number[]): Promise<void> {
      if (phase.kind === 'askingAboutPrices')
        await proceedCompleteSale(phase.changes.filter(({ itemId }) => itemIds.includes(itemId)));
    },
    /** Stores the sale alone. */
    async handlePriceUpdateSkip(): Promise<void> {
      if (phase.kind === 'askingAboutPrices') await proceedCompleteSale([]);
    },
    /** Throws the sale away, at once. One that is being stored is stored all the same. */
    cancelSale(): void {
      if (phase.kind === 'askingAboutPrices') enter({ kind: 'entering' });
      startAfresh();
      addWaiting();
    },
  };
}

/** The party of a sale, if it is to get its own prices and these are not at hand yet. */
const partyWithUnreadPrices = ({ partyId }: CartDraft): number | null =>
  getSettings().checks.it_partyRate && partyId !== null && !hasPartyLedger(partyId) ? partyId : null;

/** The received amount, which is the total until the cashier types one. */
function receivedFor({ receivedTouched, paymentMethod, received }: CartDraft, grandTotal: number): string {
  if (receivedTouched || paymentMethod === 'credit') return received;
  return grandTotal > 0 ? String(Math.round(withoutDust(grandTotal * 100)) / 100) : '';
}

/** The rows that came into the cart after it was posted. */
function notIn(posted: CartDraft, now: CartDraft): CartRow[] {
  const keys = new Set(posted.rows.filter((row) => row.itemId !== null).map((row) => row.key));
  return now.rows.filter((row) => !keys.has(row.key) && !isBlank(row));
}

function addedToast(item: ItemRow, packing: Packing, isThere: boolean): ToastMessage {
  if (isThere) return { title: packing === 'box' ? 'Box qty increased' : 'Quantity increased', body: item.name };
  if (packing === 'unit') return { title: 'Item added', body: item.name };
  return { title: 'Box added', body: `${item.name} · ${packOf(item)} ${getUnitShort(item.unitId) || 'unit'}/box` };
}
