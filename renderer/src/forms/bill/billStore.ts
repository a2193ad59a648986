import { Listeners } from '#basics/listeners';
import { subscribe as subscribeToBooks } from '#data/books';
import type { DraftKeeper } from '#data/drafts/drafts';
import type { Rights } from '#data/rights/rights';
import { subscribe as subscribeToSettings } from '#data/settings/settingsStore';
import type { ToastMessage } from '#kit/toasts/notify';
import { activeSaleReporter } from '#services/updates/activeSale';
import type { BillFigures } from '#shared/rules/bill';
import type { BillKind } from './billKinds';
import { figureFault, doubtAbout, searchProblem } from './checks';
import { NOTHING_GOING_ON, type BillState, type Lock } from './billState';
import { createDialogOrder } from './dialogOrder';
import type { BillDraft } from './draft';
import { isSameFault, type BillFault } from './faults';
import { withoutRefusedParty } from './party';
import { pricesToAskAbout, type PriceChange } from './priceChanges';
import { pricedForParty, withoutWaitingQty, type CartRow, type RowTerms } from './rows';
import { createScans } from './scans';

/** Calls to the screen around a bill while it is entered. */
export interface EntryServices {
  notify(message: ToastMessage): void;
  /** The rights of whoever is signed in at that moment. */
  can: Rights['can'];
  /** Moves the focus to the search box. After an item was added, it stays at the money if it is there. */
  focusSearch(isItemAdded?: boolean): void;
  /** Waits for items that are still on their way to this computer, until `isHere`. Absent where all are here. */
  untilItemsCame?(isHere: () => boolean): Promise<void>;
}

/** A stage between the first scan and the receipt, with what the user can do to the bill in it. */
export interface Phase {
  /** Whether the buttons that save are off. */
  saving: boolean;
  /** Whether that is because the tax authority hasn't answered yet. */
  awaitsAuthority?: boolean;
  /** Whether scanned items go into the bill. Else they are held back. */
  takesItems: boolean;
  /** Whether a row may bring up its serial picker or its low-stock notice. */
  prompts: boolean;
}

export const ENTERING: Phase = { saving: false, takesItems: true, prompts: true };

/** Pressing Save twice within this time, or holding the key down, counts as one press. */
export const SAME_PRESS_MS = 500;

/** The rules in which the checkout and the editor differ. */
interface BillSide<Draft extends BillDraft> {
  kind: BillKind;
  services: EntryServices;
  phases: Record<'askingAboutPrices' | 'storing', Phase>;
  /** On which terms items come into the rows of a draft. */
  termsFor(draft: Draft): RowTerms;
  /**
   * The figures of a draft, with the draft itself, which may follow from them in turn. `previous` saves work after a
   * change of the draft alone.
   */
  workOut(draft: Draft, previous?: BillFigures<CartRow>): Pick<BillState<Draft>, 'draft' | 'figures'>;
  /** The first thing that keeps a draft from being saved. Its mark goes as soon as this no longer finds it. */
  findFault(draft: Draft, figures: BillFigures<CartRow>): BillFault | undefined;
  lockOf(draft: Draft): Lock;
  /** The tab of a draft. Absent where one draft follows another in the same place. */
  tabOf?(draft: Draft): string;
  /** Keeps the drafts that were begun, so that they outlive their page. */
  keeper?: DraftKeeper<Draft> | undefined;
}

/** Posts a bill, and before that the prices that are to become the items' prices. */
type PostBill = (prices: readonly PriceChange[]) => Promise<void>;

export type BillStore<Draft extends BillDraft> = ReturnType<typeof createBillStore<Draft>>;

/**
 * Holds what is entered at the checkout or in the editor, with everything that follows from it: figures, dialogs, and
 * what the host is told. Views get its state and the operations on it, never the store itself.
 */
export function createBillStore<Draft extends BillDraft>(first: Draft, side: BillSide<Draft>) {
  const { kind, services, phases, termsFor, workOut, lockOf, tabOf = () => '', keeper } = side;
  type State = BillState<Draft>;
  const findFault: typeof side.findFault = (draft, figures) =>
    figureFault(draft, figures.rules) ?? side.findFault(draft, figures);
  let state: State = { ...NOTHING_GOING_ON, drafts: [first], lock: lockOf(first), ...workOut(first) };
  let phase = ENTERING;
  let postAfterAnswer: PostBill | undefined;
  let answerDoubt = (_isMeant: boolean): void => {};
  let isGone = false;
  const listeners = new Listeners();

  const set = (patch: Partial<State>): void => {
    state = { ...state, ...patch };
    listeners.tell();
  };

  type Entered = Pick<State, 'draft' | 'figures' | 'search'>;
  const faultOf = ({ search, draft, figures }: Entered): BillFault | undefined =>
    searchProblem(search, draft) ?? findFault(draft, figures);
  /** The mark, as long as its field hasn't been put right. */
  const stillWrong = (marked: BillFault | null, entered: Entered): BillFault | null =>
    marked && entered.draft.id === state.draft.id && isSameFault(marked, faultOf(entered)) ? marked : null;

  const mark = (fault: BillFault | undefined): boolean => {
    if (fault) set({ fault });
    return fault !== undefined;
  };

  /** Shows a draft with everything that follows from it. `afresh` is for a change of what the figures are made from. */
  const show = (next: Draft, patch: Partial<State> = {}, afresh = false): void => {
    const lock = lockOf(next);
    const priced = lock ? next : pricedForParty(next, termsFor(next));
    const { draft, figures } = workOut(priced, afresh ? undefined : state.figures);
    const drafts = (patch.drafts ?? state.drafts).map((one) => (one.id === draft.id ? draft : one));
    const mayAsk = kind.isInvoice && !lock && phase.prompts;
    const prompts = dialogs.duePrompts(figures.rows, { ...state, ...patch }, mayAsk);
    const fault = stillWrong(patch.fault ?? state.fault, { draft, figures, search: patch.search ?? state.search });
    set({ ...patch, draft, drafts, figures, lock, fault, ...prompts });
  };
  const refresh = (): void => show(state.draft, {}, true);

  const dialogs = createDialogOrder(first.rows, {
    takesItems: () => !state.lock && phase.takesItems,
    isOneOpen: () => [state.newItemFor, state.boxSizeFor, state.doubt].some((one) => one !== null),
    showNext: () => show(state.draft),
    shownTab: () => tabOf(state.draft),
  });
  const scans = createScans(() => state, show);

  /** The bill without what was typed since the cursor came into its box, or since it changed otherwise. */
  let beforeTyping: Entered | undefined;
  const apply = (to: (draft: Draft) => Draft, patch?: Partial<State>): void =>
    show(state.lock ? state.draft : to(state.draft), patch);
  /** Changes the shown draft by keys typed into a box, which may turn out to be a scanner's. */
  const type: typeof apply = (to, patch) => {
    beforeTyping ??= state;
    apply(to, patch);
  };
  /** Changes the shown draft by anything else. Neither changes one that is locked. */
  const change: typeof apply = (to, patch) => {
    const next = state.lock ? state.draft : to(state.draft);
    // A save that was refused changes nothing, and Escape still takes back what was typed before it.
    if (next !== state.draft || patch) beforeTyping = undefined;
    if (!state.lock) scans.outlast(to, patch);
    apply(() => next, patch);
  };

  /** Begins the next phase. `priceUpdateChanges` is for the one that asks about them. */
  const enter = (next: Phase, priceUpdateChanges: readonly PriceChange[] | null = null): void => {
    phase = next;
    show(state.draft, { saving: next.saving, awaitsAuthority: next.awaitsAuthority ?? false, priceUpdateChanges });
  };
  const proceed = async (post: PostBill, prices: readonly PriceChange[]): Promise<void> => {
    enter(phases.storing);
    try {
      await post(prices);
    } finally {
      enter(ENTERING);
      dialogs.addHeldBack();
    }
  };

  /** Resolves as soon as the state is like that, or the screen has gone. */
  const until = (isSo: (state: State) => boolean): Promise<void> =>
    new Promise((end) => {
      const endListening = listeners.add(() => {
        if (!isGone && !isSo(state)) return;
        endListening();
        end();
      });
    });

  /** Whether there is something in it to lose. A payment has an amount instead of items. */
  const isBegun = (draft: Draft): boolean =>
    lockOf(draft) !== 'rights' &&
    (kind.kind === 'payment' ? draft.received !== '' : draft.rows.some(({ itemId }) => itemId !== null));

  return {
    kind,
    services,
    termsFor,
    dialogs,
    getState: (): State => state,
    subscribe: listeners.add,
    until,
    set,
    show,
    type,
    change,
    /** To be called before another tab is shown, into which nothing was typed. */
    forgetTyped(): void {
      beforeTyping = undefined;
      scans.forget();
    },
    /** To be called when the cursor comes into a box. */
    enterBox: (): void => void (beforeTyping = undefined),
    /** Puts back what the box with the cursor held when that came there, and answers whether there was anything to undo. */
    takeBackTyped(): boolean {
      const { draft, search } = beforeTyping?.draft.id === state.draft.id ? beforeTyping : state;
      const isTyped = draft !== state.draft || search !== state.search;
      // A slip in a name doesn't take back how many of it are wanted. Nobody wants half a name back that stood there before.
      const isName = search !== state.search && state.search !== '';
      // Where nothing was typed, it is what waits: a quantity for the next item, a text that was left in the search box, and
      // a name that was refused.
      const ofWaiting = (): Draft => withoutWaitingQty(withoutRefusedParty(draft, state.fault));
      const before = isName ? state.draft : isTyped || state.lock ? draft : ofWaiting();
      const sought = search === state.search && isTyped ? search : '';
      beforeTyping = undefined;
      const isUndone = before !== state.draft || sought !== state.search;
      if (isUndone) show(before, { search: sought });
      else if (state.fault) set({ fault: null });
      return isUndone;
    },

    enter,
    /** Whether nothing is being saved or asked, so that a save may begin. */
    isEntering: (): boolean => phase === ENTERING,
    /** Marks the first thing that keeps the shown bill from being saved, and answers whether there is one. */
    markFault: (search = state.search): boolean => mark(faultOf({ ...state, search })),
    /** Marks the first figure that can't be meant as it was typed, and answers whether there is one. */
    refusesFigure: (): boolean => mark(figureFault(state.draft, state.figures.rules)),
    /**
     * Asks whether something unlikely is meant, if there is any. What is stored then is the bill that was asked about.
     */
    askAboutDoubt(): Promise<boolean> | undefined {
      const { draft, figures } = state;
      const doubt = doubtAbout(draft, figures, kind);
      if (doubt === undefined) return undefined;
      set({ doubt });
      return new Promise<boolean>((answer) => (answerDoubt = answer)).then((isMeant) => {
        // Whoever goes back to the bill has something to put right there.
        set({ doubt: null, ...(!isMeant && { fault: doubt }) });
        if (!isMeant) dialogs.addHeldBack();
        return isMeant && state.draft.id === draft.id;
      });
    },
    answerDoubt: (isMeant: boolean): void => answerDoubt(isMeant),
    /** Runs `post`, but first asks whether typed prices become the items' prices, where the shop wants that. */
    async save(post: PostBill): Promise<void> {
      const changes = kind.isInvoice ? pricesToAskAbout(state.draft.rows, services.can) : [];
      if (changes.length === 0) return proceed(post, []);
      postAfterAnswer = post;
      enter(phases.askingAboutPrices, changes);
    },
    /** Answers that question with the items whose prices change, and goes on with the save. */
    async answerAboutPrices(itemIds: readonly number[]): Promise<void> {
      const prices = state.priceUpdateChanges?.filter(({ itemId }) => itemIds.includes(itemId));
      if (prices && postAfterAnswer) await proceed(postAfterAnswer, prices);
    },

    /**
     * Follows the books, the settings and the scanner, and tells the host while something is unsaved. The screen
     * calls it when it appears, and what it answers when it goes.
     */
    start(takeScan: (code: string) => void): () => void {
      isGone = false;
      const report = activeSaleReporter();
      // A sale that was just stored has left the cart, but its report to the tax authority and its receipt may be still
      // to come.
      const reportSale = (): void => report(state.saving || state.drafts.some(isBegun));
      const ends = [listeners.add(reportSale), listeners.add(() => keeper?.follow(state.drafts.filter(isBegun)))];
      refresh();
      ends.push(subscribeToBooks(refresh), subscribeToSettings(refresh));
      if (kind.kind === 'doc') ends.push(scans.listen(takeScan));
      return () => {
        ends.forEach((end) => end());
        keeper?.end();
        report(false);
        isGone = true;
        listeners.tell();
      };
    },
  };
}
