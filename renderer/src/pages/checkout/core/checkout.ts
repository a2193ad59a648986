import { messageOf } from '#basics/errors';
import { ensurePartyLedger, findLastTillSale, findStoredSale, hasPartyLedger, listedName } from '#data/books';
import { dropDraft, type DraftKeeper } from '#data/drafts/drafts';
import { getSettings } from '#data/settings/settingsStore';
import {
  ENTERING,
  SAME_PRESS_MS,
  SALE_INVOICE,
  withReceived,
  billOperations,
  createBillStore,
  getItemUnits,
  isBlank,
  isTypedInto,
  newPricesSince,
  newRow,
  reportAndPrint,
  storePrices,
  withPaymentMethod,
  withResolvedParty,
  type BillFigures,
  type CartRow,
  type EnteredBill,
  type EntryServices,
  type PriceChange,
  type RowTerms,
  type SavedBill,
  type SavedBillServices,
  findOutOfStockItem,
  leftInStock,
  shortageIn,
} from '#forms/bill';
import { keyOf } from '#services/shortcuts/shortcutClient';
import type { Payment } from '#shared/printing/dueReceipts';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { PaymentMethod } from '#shared/records/money';
import { num } from '#shared/records/values';
import { newSale, type CartDraft } from './cart';
import { validateSale } from './checks';
import { persistSale } from './completion';
import { figuresOf } from './figures';
import { PHASES } from './phase';

/** Calls of the checkout to the page around it. */
export interface CheckoutServices extends EntryServices, SavedBillServices {
  /** Keeps the sale outside the page. Without it the sale goes with the page. */
  keeper?: DraftKeeper<CartDraft>;
  /** Starts to print the receipt of a sale as it is in the books. */
  printStoredReceipt(sale: LedgerTxnRow, paid?: Payment): void;
}

/** The sales of one checkout page, one after the other. It lives as long as the page. */
export type Checkout = ReturnType<typeof createCheckout>;

export function createCheckout(services: CheckoutServices, first = newSale()) {
  const store = createBillStore(first, {
    kind: SALE_INVOICE,
    services,
    phases: PHASES,
    termsFor,
    workOut,
    findFault: (draft, figures) => validateSale(draft, figures, services.can),
    lockOf: () => null,
    keeper: services.keeper,
  });
  const { getState, set, change, enter, dialogs } = store;
  const operations = billOperations(store);

  let storedAt = -Infinity;
  /** The sale that was stored last, or is being stored. */
  let postedId: string | undefined;
  /** The sale that was cancelled last, until the next one is saved. */
  let cancelled: { draft: CartDraft; at: number } | undefined;
  /** The sale that was saved last. The promise resolves when the tax authority has answered. */
  let lastSold: Promise<SavedBill> | undefined;

  /** What is in the search box stays there: after a save, it is for the next sale. */
  const startAfresh = (rows: readonly CartRow[] = []): void => {
    cancelled = undefined;
    const { pricedFor } = getState().draft;
    const fresh = newSale();
    const next = rows.length > 0 ? { ...fresh, pricedFor, rows: [...rows, newRow()] } : fresh;
    change(() => next, { drafts: [next] });
  };

  const proceedCompleteSale = async (sale: EnteredBill, pricesToStore: readonly PriceChange[]): Promise<void> => {
    const { draft } = sale;
    // Another till may have sold the last ones while the cashier was asked about something.
    const short = findOutOfStockItem(draft);
    if (short) return set({ outOfStockItemName: listedName(short) });
    await storePrices(pricesToStore);
    // Whoever types on from here types the next sale.
    services.focusSearch();
    postedId = draft.id;
    const isNextStored = store.until(() => postedId !== draft.id);
    const posted = await persistSale(sale, services.notify, isNextStored);
    if (!posted) {
      postedId = undefined;
      return dialogs.forgetSaves();
    }
    // The page may have gone meanwhile, and left the sale to the next one.
    dropDraft(draft.id);
    storedAt = performance.now();
    // The cashier may have cancelled the sale meanwhile, and begun the next one.
    const now = getState();
    if (now.draft.id === draft.id) startAfresh(notIn(draft, now.draft));
    const isToReport = posted.taxAuthorityPending === true;
    enter({ ...PHASES.reporting, awaitsAuthority: isToReport });
    dialogs.addHeldBack();
    lastSold = reportAndPrint({ ...sale, ref: posted.ref }, isToReport, services);
    await lastSold;
  };

  /** Delays a save until the party's prices have been read. Items scanned meanwhile go into the next sale. */
  const waitForPartyPrices = async (partyId: number): Promise<boolean> => {
    enter(PHASES.readingPrices);
    try {
      await ensurePartyLedger(partyId);
      return true;
    } catch (error) {
      services.notify({ title: "Could not read this party's prices", body: messageOf(error), intent: 'error' });
      return false;
    } finally {
      enter(ENTERING);
      setTimeout(dialogs.addHeldBack);
    }
  };

  const isUntouched = (search: string): boolean => getState().draft.rows.every(isBlank) && search.trim() === '';

  /**
   * `pressedAt` is when Save was pressed, and `search` what was in the search box then. Holding it down isn't another press, and
   * what is typed after it is for the next sale.
   */
  const saveFor = async (pressedAt: number, search = getState().search): Promise<void> => {
    if (isUntouched(search) && (!store.isEntering() || pressedAt - storedAt < SAME_PRESS_MS)) return;
    if (!store.isEntering())
      return dialogs.saveInTurn(
        () => void saveFor(pressedAt, search),
        () => !store.isEntering() && !isUntouched(search),
      );
    if (!services.can('sale', 'add')) {
      return services.notify({
        title: "You can't save sales",
        body: 'Ask the owner of the shop to let you add sales.',
        intent: 'warning',
      });
    }
    const shown = getState();
    // No change by itself: after a name that is refused, Escape puts back the party that was typed over.
    store.show(withResolvedParty(shown.draft));
    const picked = operations.leaveItems();
    const unread = partyWithUnreadPrices(getState().draft);
    if (unread !== null && !(await waitForPartyPrices(unread))) return;
    const { draft, figures } = getState();
    // The cashier may have cancelled the sale meanwhile.
    if (draft.id !== shown.draft.id) return;
    const news = picked ?? newPricesSince(shown, getState());
    if (news) return services.notify({ title: 'Complete the sale', body: news, intent: 'warning' });
    if (store.markFault(search === getState().search ? search : '')) return;
    const short = findOutOfStockItem(draft);
    if (short) return set({ outOfStockItemName: listedName(short) });
    const answer = store.askAboutDoubt();
    if (answer && !(await answer)) return;
    const sale = { kind: SALE_INVOICE, draft, figures };
    await store.save((pricesToStore) => proceedCompleteSale(sale, pricesToStore));
  };

  return {
    ...operations,
    tour: 'pos' as const,

    getRowUnitOptions({ itemId }: CartRow) {
      const units = getItemUnits(itemId);
      return units.length > 1 ? units : [];
    },
    leaveParty: (): void => change(withResolvedParty),
    choosePaymentMethod: (paymentMethod: PaymentMethod): void =>
      change((draft) => withPaymentMethod(draft, paymentMethod)),

    // Saving

    /**
     * Save: checks the sale, stores it, reports it and shows an empty one. Where something is missing it says so or
     * asks, and the sale stays as it is; so it does when it couldn't be stored.
     */
    async completeSale(): Promise<void> {
      await saveFor(performance.now());
    },
    /** What there is of the product that isn't enough, if anything. */
    leftInStock(): string | undefined {
      const short = findOutOfStockItem(getState().draft);
      return short && leftInStock(short);
    },
    /** Closes the notice, and leads to the quantity that is too much. */
    closeOutOfStock: (): void => set({ outOfStockItemName: null, fault: shortageIn(getState().draft) ?? null }),
    /**
     * Prints the receipt of the sale that was saved last, also where receipts don't print by themselves. It prints what is
     * in the books now: the sale may have been corrected since.
     */
    async printLastReceipt(): Promise<void> {
      const sold = await lastSold;
      try {
        const stored = await (sold ? findStoredSale(sold.ref) : findLastTillSale());
        if (stored) return services.printStoredReceipt(stored, sold && paidFor(stored, sold));
      } catch (error) {
        return services.notify({ title: 'Could not read the sale', body: messageOf(error), intent: 'error' });
      }
      services.notify({
        title: sold ? `${sold.ref} isn't in the books any more` : 'There is no receipt to print',
        body: sold
          ? 'It was deleted after it was saved, so nothing was printed.'
          : 'No sale was saved here, or the last one was deleted. Others can be printed from the list of sales.',
        intent: 'warning',
      });
    },
    /** Whether `cancelSale` drops something typed. */
    hasUnsaved(): boolean {
      const { draft } = getState();
      return draft.id !== postedId && isTypedInto(draft, newSale());
    },
    /**
     * Discards the sale at once, without a question. Without an item on the bill, it brings back the one that was cancelled
     * last. A sale that is already being stored is stored all the same.
     */
    cancelSale(): void {
      const { draft, priceUpdateChanges } = getState();
      const at = performance.now();
      const last = hasItems(draft) ? undefined : cancelled;
      if (last && at - last.at < SAME_PRESS_MS) return;
      if (priceUpdateChanges) enter(ENTERING);
      startAfresh();
      if (last) store.show(last.draft, { drafts: [last.draft] }, true);
      else if (hasItems(draft) && draft.id !== postedId) {
        cancelled = { draft, at };
        const body = `${keyOf('sale.void') || 'Cancel'} once more brings it back, until the next sale is saved`;
        services.notify({
          title: 'Sale cancelled',
          body,
          intent: 'warning',
          until: store.until((now) => hasItems(now.draft)),
        });
      }
      operations.setSearch('');
      services.focusSearch();
      dialogs.addHeldBack();
    },
  };
}

/** The money of another total was another. */
const paidFor = ({ total }: LedgerTxnRow, { savedAt, figures, draft }: SavedBill): Payment => ({
  savedAt: savedAt.getTime(),
  ...(total === figures.grandTotal && { received: num(draft.received) }),
});

/** The figures of a sale, and the received amount that follows from them. */
function workOut(next: CartDraft, previous?: BillFigures<CartRow>) {
  const unread = partyWithUnreadPrices(next);
  // The rows get the prices when they are read, because the store follows the books. If that fails, Save tells the
  // user.
  if (unread !== null) ensurePartyLedger(unread).catch(() => undefined);
  // Money that was typed while the bill was empty was for the customer before, unless this one is named already.
  const isBegun = previous?.rows.every(({ row }) => row.itemId === null) && hasItems(next);
  return withReceived(
    isBegun && next.partyId === null ? { ...next, receivedTouched: false } : next,
    figuresOf(next, previous),
  );
}

/** Until the party's documents have been read, the rows have the items' own prices. */
export function termsFor(draft: CartDraft): RowTerms {
  const hasPrices = getSettings().checks.it_partyRate && partyWithUnreadPrices(draft) === null;
  return { isSale: true, isInvoice: true, partyPriceId: hasPrices ? draft.partyId : null };
}

/** The party of a sale, if its own prices apply and haven't been read yet. */
const partyWithUnreadPrices = ({ partyId }: CartDraft): number | null =>
  getSettings().checks.it_partyRate && partyId !== null && !hasPartyLedger(partyId) ? partyId : null;

const hasItems = ({ rows }: CartDraft): boolean => rows.some(({ itemId }) => itemId !== null);

/** The rows that came into the cart after it was posted. */
function notIn(posted: CartDraft, now: CartDraft): CartRow[] {
  const keys = new Set(posted.rows.filter((row) => row.itemId !== null).map((row) => row.key));
  return now.rows.filter((row) => !keys.has(row.key) && !isBlank(row));
}
