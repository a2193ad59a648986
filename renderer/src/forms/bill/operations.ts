import { getItemById, getUnitShort, listedName } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import type { PaymentMethod } from '#shared/records/money';
import type { PartyRow } from '#shared/records/parties';
import { withoutDust } from '#shared/rules/amounts';
import { baseQtyOf } from '#shared/rules/billRows';
import { goesThroughBank } from '#shared/rules/paymentMethods';
import type { BillDraft } from './draft';
import type { BillState } from './billState';
import type { BillStore } from './billStore';
import { isSoldElsewhere } from './checks';
import { itemEntry } from './itemEntry';
import type { ItemUnitOption } from './itemUnits';
import { pickedParty, typedParty } from './party';
import {
  findRow,
  lastAddedRow,
  withNewRow,
  withRow,
  withSerial,
  withTypedItem,
  withUnit,
  withoutRow,
  type CartRow,
} from './rows';

/** The fields of a bill that are simply typed or chosen. The others have an operation of their own. */
type PlainBillFields = Pick<
  BillDraft,
  'phone' | 'discountPct' | 'taxId' | 'date' | 'roundOff' | 'terms' | 'description' | 'imageName' | 'docName'
>;
type PlainRowFields = Pick<CartRow, 'qty' | 'price' | 'batch' | 'taxId' | 'discountPct'>;

/** The bill that the views draw, and the operations that they call. The checkout is one, and so is the editor. */
export interface BillEntry extends ReturnType<typeof billOperations<BillDraft>> {
  /** The first word of the guided tour's anchors. */
  tour: 'pos' | 'txn';
  /** The units that a row offers. If there are none, the row's unit is shown and can't be changed. */
  getRowUnitOptions(row: CartRow): readonly Pick<ItemUnitOption, 'id' | 'label'>[];
  /** The party box was left: a name that a party has picks that party. */
  leaveParty(): void;
  choosePaymentMethod(method: PaymentMethod): void;
}

/** The rate of a tax that is chosen. The bill keeps it, whatever becomes of that tax before the bill is stored. */
const rateNow = (taxId: string): number | undefined => getSettings().taxRates.find(({ id }) => id === taxId)?.rate;

/** The operations on a bill that are the same at the checkout and in the editor. */
export function billOperations<Draft extends BillDraft>(store: BillStore<Draft>) {
  const { kind, getState, subscribe, enterBox, takeBackTyped, refusesFigure, answerDoubt, answerAboutPrices } = store;
  const items = itemEntry(store);
  const prompts = promptOperations(store);

  /** A scanned code is the serial number that is being asked for, or else an item. */
  const takeScan = (code: string): void => {
    const { figures, serialPickerRowKey, lock } = getState();
    // An item scanned into a bill that the user may only look at would wait for another tab, where nobody expects it.
    if (lock === 'rights') return;
    const asked = figures.rows.find(({ row }) => row.key === serialPickerRowKey);
    const serials = asked?.item ? prompts.availableSerialsFor(asked.row.key, asked.item, true) : [];
    const serial = serials.find((one) => one.toLowerCase() === code.toLowerCase());
    if (serial === undefined) items.applyBarcode(code);
    else prompts.closeSerialPicker(serial);
  };

  return {
    kind,
    getState,
    subscribe,
    start: () => store.start(takeScan),
    enterBox,
    takeBackTyped,
    refusesFigure,
    /** Goes on to the next item. */
    focusSearch: (): void => store.services.focusSearch(),
    /** Opens a dialog, or closes the one that was opened. */
    open: (opened: BillState['opened']): void => store.set({ opened }),
    ...items,
    ...rowOperations(store),
    ...prompts,
    ...headOperations(store),
    answerDoubt,
    /** Stores the typed prices of these items, and then the bill. */
    handlePriceUpdateConfirm: answerAboutPrices,
    /** Stores the bill alone. */
    handlePriceUpdateSkip: () => answerAboutPrices([]),
  };
}

function rowOperations<Draft extends BillDraft>(store: BillStore<Draft>) {
  const { services, dialogs, getState, set, change, type, termsFor } = store;
  const removeRow = (key: string): void => {
    const { notifiedLowStockRowKeys: notified } = dialogs.answered;
    const { rows } = getState().draft;
    const itemId = rows.find((row) => row.key === key)?.itemId ?? null;
    const other = rows.find((row) => row.key !== key && itemId !== null && row.itemId === itemId);
    // The notice holds for the product's other rows too, until the last of them has gone.
    if (notified.delete(key) && other) notified.add(other.key);
    change((draft) => withoutRow(draft, key));
  };
  return {
    removeRow,
    /** Removes the row in which the cursor is, or else the marked one, and marks the one that takes its place. */
    removeMarkedRow(focusedKey?: string): void {
      const { draft } = getState();
      const key = focusedKey ?? lastAddedRow(draft)?.key;
      if (key === undefined) return;
      const next = draft.rows[draft.rows.findIndex((row) => row.key === key) + 1];
      removeRow(key);
      if (next && next.itemId !== null) change((left) => ({ ...left, lastAddedKey: next.key }));
    },
    /** Takes a value that was typed or chosen in a row. */
    setRow(key: string, patch: Partial<PlainRowFields>): void {
      const changed: Partial<CartRow> = { ...patch };
      if (patch.qty !== undefined) Object.assign(changed, { qtyTyped: true, had: undefined });
      if (patch.taxId !== undefined) changed.taxRate = rateNow(patch.taxId);
      if (patch.price !== undefined) changed.priceEdited = true;
      // A figure that is typed next counts the row that was touched last.
      type((draft) => {
        const next = withRow(draft, key, changed);
        return next.rows.some((row) => row.key === key && row.itemId !== null) ? { ...next, lastAddedKey: key } : next;
      });
    },
    /** Typing over the name of a row's item undoes the choice of that item. */
    typeItem(key: string, text: string): void {
      type((draft) => withTypedItem(draft, key, text));
    },
    addRow: (): void => change(withNewRow),
    /** Chooses one of the units that the row offers. */
    setRowUnit: (key: string, option: Pick<ItemUnitOption, 'id'>): void =>
      change((draft) => withUnit(draft, key, option, termsFor(draft))),
    /** The delete button of a row. It asks first if the shop's settings say so. */
    requestRemoveRow({ key, item }: CartRow): void {
      if (getSettings().txnEntry.confirmBeforeDeleteRow && item.trim() !== '') return set({ confirmDeleteRowKey: key });
      removeRow(key);
      // The focus was on the delete button, which is gone with its row.
      services.focusSearch();
    },
    /** Answers whether the row is to be deleted. */
    closeRemoveQuestion(remove: boolean): void {
      const key = getState().confirmDeleteRowKey;
      set({ confirmDeleteRowKey: null });
      if (remove && key !== null) removeRow(key);
    },
  };
}

const promptOperations = <Draft extends BillDraft>({ dialogs, getState, set, change }: BillStore<Draft>) => ({
  /**
   * The serial numbers that a row may still take: those that neither a customer nor another row has. A piece that is scanned
   * is no customer's any more.
   */
  availableSerialsFor(key: string, item: ItemRow, isScanned = false): string[] {
    const { draft } = getState();
    return item.serials.flatMap((piece) => {
      const taker = draft.rows.find(({ serial }) => serial === piece.serialNo);
      const isHere = isScanned || !isSoldElsewhere(piece, item, draft);
      return isHere && (taker?.key ?? key) === key ? [piece.serialNo] : [];
    });
  },
  /** The serial button of a row. The picker also opens by itself, once for each row. */
  openSerialPicker(key: string): void {
    dialogs.answered.skippedSerialRowKeys.delete(key);
    set({ serialPickerRowKey: key });
  },
  /** Closes the picker. If no serial number was picked, the row has none. */
  closeSerialPicker(serial?: string): void {
    const key = getState().serialPickerRowKey;
    if (key === null) return;
    dialogs.answered.skippedSerialRowKeys.add(key);
    dialogs.closed();
    change((draft) => (serial === undefined ? draft : withSerial(draft, key, serial)), { serialPickerRowKey: null });
  },
  /** The figures of the low-stock notice: the stock that all rows of the item leave. */
  lowStock(): { itemName: string; remainingQty: number; unitShort: string } | undefined {
    const { draft, lowStockRowKey } = getState();
    const item = getItemById(findRow(draft, lowStockRowKey)?.itemId);
    if (!item) return undefined;
    const sold = draft.rows.reduce((sum, row) => (row.itemId === item.id ? sum + baseQtyOf(row) : sum), 0);
    return {
      itemName: listedName(item),
      remainingQty: Math.max(0, withoutDust((item.stock ?? 0) - sold)),
      unitShort: getUnitShort(item.unitId),
    };
  },
  closeLowStock(): void {
    const key = getState().lowStockRowKey;
    if (key === null) return;
    dialogs.answered.notifiedLowStockRowKeys.add(key);
    dialogs.closed();
    set({ lowStockRowKey: null });
  },
});

const headOperations = <Draft extends BillDraft>({ getState, markFault, change, type }: BillStore<Draft>) => ({
  /** Takes a value that was typed or chosen for the whole bill. */
  update(patch: Partial<PlainBillFields>): void {
    const changed: Partial<BillDraft> = { ...patch };
    if (patch.discountPct !== undefined) changed.exactDiscountPct = undefined;
    if (patch.taxId !== undefined) changed.taxRate = rateNow(patch.taxId);
    type((draft) => ({ ...draft, ...changed }));
  },
  /** From now on the received amount no longer follows the total. */
  typeReceived: (received: string, isRestOwed = false): void =>
    type((draft) => ({ ...draft, received, receivedTouched: true, isRestOwed })),
  /** Typing a name undoes the choice of a party. */
  typeParty: (text: string): void => type((draft) => ({ ...draft, ...typedParty(draft, text) })),
  /** The form for a new party was closed. If it was given up, somebody still has to be picked for the typed name. */
  closeNewParty(): void {
    const { party, partyId } = getState().draft;
    if (party.trim() && partyId === null) markFault();
  },
  pickParty: (party: PartyRow): void => change((draft) => ({ ...draft, ...pickedParty(party) })),
  /** Moves the money through this account, whatever the method was. */
  chooseBankAccount: (bankAccountId: number): void =>
    change((draft) => {
      const paymentMethod = goesThroughBank(draft.paymentMethod) ? draft.paymentMethod : 'bank';
      return { ...draft, paymentMethod, bankAccountId };
    }),
});
