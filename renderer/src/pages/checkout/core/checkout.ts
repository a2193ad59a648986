import { messageOf } from '#basics/errors';
import { ensurePartyLedger, hasPartyLedger, subscribe as subscribeToBooks } from '#data/books';
import { getSettings, subscribe as subscribeToSettings } from '#data/settings/settingsStore';
import {
  NOTHING_GOING_ON,
  SALE_INVOICE,
  balanceOf,
  billOperations,
  createScans,
  createTurns,
  getItemUnits,
  isBlank,
  newRow,
  noAnswers,
  pricesToAskAbout,
  promptsFor,
  reportAndPrint,
  repriced,
  resolvedParty,
  storePrices,
  withPaymentMethod,
  type BillState,
  type CartRow,
  type EntryServices,
  type PriceChange,
  type RowTerms,
  type SalePaymentMethod,
  type SavedBill,
  type SavedBillServices,
} from '#forms/bill';
import { sanitizePositiveNumberInput } from '#kit/fields/typedText';
import { activeSaleReporter } from '#services/updates/activeSale';
import { withoutDust } from '#shared/rules/amounts';
import { newSale, type CartDraft } from './cart';
import { findOutOfStockItem, validateSale } from './checks';
import { storeSale } from './completion';
import { figuresOf } from './figures';
import { PHASES, type Phase } from './phase';

/** Who presses Save twice, or keeps the key down, means one sale. */
const SAME_PRESS_MS = 1000;

/** What the checkout needs of the page around it. */
export interface CheckoutServices extends EntryServices, SavedBillServices {}

/** Everything that the checkout shows. While a sale is being saved, everything but Save works. */
interface CheckoutState extends BillState<CartDraft> {
  /** The product of which there isn't enough to save the sale. */
  outOfStockItemName: string | null;
}

/**
 * The sale of one checkout page, from its first scan until it is stored, and then the next one. It lives as long as the
 * page.
 */
export type Checkout = ReturnType<typeof createCheckout>;

export function createCheckout(services: CheckoutServices) {
  const firstSale = newSale();
  let state: CheckoutState = {
    ...NOTHING_GOING_ON,
    draft: firstSale,
    figures: figuresOf(firstSale),
    outOfStockItemName: null,
  };
  const listeners = new Set<() => void>();
  const answered = noAnswers();

  let phase: Phase = { kind: 'entering' };
  let storedAt = -Infinity;
  /** It is there once the tax authority has answered. */
  let lastSold: Promise<SavedBill> | undefined;

  // What is scanned while a question is open or the sale is on its way to the database waits, and then goes into the
  // sale that is there.
  const turns = createTurns({
    takesItems: () => PHASES[phase.kind].takesItems,
    isItemFormOpen: () => state.newItemFor !== null,
    showAgain: () => show(state.draft),
  });
  const { addWaiting, isDialogInTheWay } = turns;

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

  /** Shows a draft with everything that follows from it. `afresh` is for a change of what the figures are made from. */
  const show = (next: CartDraft, patch: Partial<CheckoutState> = {}, afresh = false): void => {
    const unread = partyWithUnreadPrices(next);
    // The books tell when they are read, and Save says so if they can't be.
    if (unread !== null) ensurePartyLedger(unread).catch(() => undefined);
    const terms = termsFor(next);
    let draft = terms.partyId === pricedFor ? next : repriced(next, terms);
    pricedFor = terms.partyId;
    let figures = figuresOf(draft, afresh ? undefined : state.figures);
    const received = receivedFor(draft, figures.grandTotal);
    if (received !== draft.received) {
      draft = { ...draft, received };
      figures = { ...figures, balance: balanceOf(figures.grandTotal, received) };
    }
    const mayAsk = PHASES[phase.kind].prompts && !isDialogInTheWay();
    set({ ...patch, draft, figures, ...promptsFor(figures.rows, { ...state, ...patch }, answered, mayAsk) });
  };

  const scans = createScans(() => state, show);
  const change = (to: (draft: CartDraft) => CartDraft, patch: Partial<CheckoutState> = {}): void => {
    scans.outlast(to, patch);
    show(to(state.draft), patch);
  };
  const type = (to: (draft: CartDraft) => CartDraft): void => show(to(state.draft));

  const kind = SALE_INVOICE;
  const operations = billOperations({
    kind,
    services,
    turns,
    answered,
    state: () => state,
    set,
    change,
    type,
    termsFor,
  });

  // Counts the drafts, so that a save knows whether the one that it stored is still on the screen.
  let drafts = 0;
  const startAfresh = (rows: readonly CartRow[] = []): void => {
    drafts++;
    const fresh = newSale();
    const next = rows.length > 0 ? { ...fresh, rows: [...rows, newRow()] } : fresh;
    change(() => next);
  };

  const proceedCompleteSale = async (pricesToStore: readonly PriceChange[]): Promise<void> => {
    const sale = { kind, draft: state.draft, figures: state.figures };
    const draftNo = drafts;
    enter({ kind: 'storing' });
    try {
      await storePrices(pricesToStore);
      const posted = await storeSale(sale, services.notify);
      if (!posted) return;
      storedAt = performance.now();
      if (drafts === draftNo) startAfresh(notIn(sale.draft, state.draft));
      enter({ kind: 'reporting' });
      addWaiting();
      lastSold = reportAndPrint({ ...sale, ref: posted.ref }, posted.taxAuthorityPending === true, services);
      await lastSold;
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

  return {
    ...operations,
    kind,
    tour: 'pos' as const,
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
      const report = activeSaleReporter();
      // A stored sale has left the cart, but its report to the tax authority and its receipt may be still to come.
      const reportCart = (): void => report(state.saving || state.draft.rows.some((row) => row.itemId !== null));
      const refresh = (): void => show(state.draft, {}, true);
      listeners.add(reportCart);
      refresh();
      const ends = [
        subscribeToBooks(refresh),
        subscribeToSettings(refresh),
        scans.listen(operations),
        () => listeners.delete(reportCart),
        () => report(false),
      ];
      return () => ends.forEach((end) => end());
    },

    getRowUnitOptions({ itemId }: CartRow) {
      const units = getItemUnits(itemId);
      return units.length > 1 ? units : [];
    },
    removeLastRow(): void {
      const last = state.draft.rows.findLast((row) => row.itemId !== null);
      if (last) operations.removeRow(last.key);
    },
    /** From now on the received amount no longer follows the total. */
    typeReceived: (text: string): void =>
      type((draft) => ({ ...draft, received: sanitizePositiveNumberInput(text), receivedTouched: true })),
    leaveParty: (): void => change((draft) => ({ ...draft, ...resolvedParty(draft) })),
    choosePaymentMethod: (paymentMethod: SalePaymentMethod): void =>
      change((draft) => ({
        ...withPaymentMethod(draft, paymentMethod),
        receivedTouched: draft.receivedTouched && paymentMethod !== 'credit',
      })),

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
      const changes = pricesToAskAbout(draft.rows, services.can);
      if (changes.length > 0) return enter({ kind: 'askingAboutPrices', changes });
      await proceedCompleteSale([]);
    },
    closeOutOfStock: (): void => set({ outOfStockItemName: null }),
    async handlePriceUpdateConfirm(itemIds: readonly number[]): Promise<void> {
      if (phase.kind === 'askingAboutPrices')
        await proceedCompleteSale(phase.changes.filter(({ itemId }) => itemIds.includes(itemId)));
    },
    async handlePriceUpdateSkip(): Promise<void> {
      if (phase.kind === 'askingAboutPrices') await proceedCompleteSale([]);
    },
    /** Prints the receipt of the sale that was saved last, also where receipts don't print by themselves. */
    async printLastReceipt(): Promise<void> {
      if (lastSold) return services.printReceipt(await lastSold);
      services.notify({
        title: 'There is no receipt to print yet',
        body: 'Save a sale first. Earlier ones can be printed from the list of sales.',
        intent: 'warning',
      });
    },
    /** Throws the sale away, at once. One that is being stored is stored all the same. */
    cancelSale(): void {
      if (phase.kind === 'askingAboutPrices') enter({ kind: 'entering' });
      startAfresh();
      addWaiting();
    },
  };
}

/** Until the documents of the party are read, the rows have the items' prices. */
const termsFor = (draft: CartDraft): RowTerms => ({
  isSale: true,
  partyId: getSettings().checks.it_partyRate && partyWithUnreadPrices(draft) === null ? draft.partyId : null,
  keepsBoxesApart: true,
});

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
