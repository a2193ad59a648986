import { subscribe as subscribeToBooks } from '#data/books';
import { moduleForNavKey } from '#data/rights/navRights';
import { subscribe as subscribeToSettings } from '#data/settings/settingsStore';
import {
  NOTHING_GOING_ON,
  billOperations,
  createScans,
  createTurns,
  noAnswers,
  pricesToAskAbout,
  promptsFor,
  storePrices,
} from '../../bill';
import type {
  BillKind,
  BillState,
  EnteredBill,
  EntryServices,
  PriceChange,
  SalePaymentMethod,
  SavedBillServices,
} from '../../bill';
import { sanitizePositiveNumberInput } from '#kit/fields/typedText';
import { activeSaleReporter, setActiveSaleInProgress } from '#services/updates/activeSale';
import { getRowUnitOptions, pricedForParty, termsOf, withMethod, withResolvedParty } from './changes';
import { validationError } from './checks';
import { newDraft, nextDraft, type CartDraft } from './draft';
import { figuresOf } from './figures';
import { draftFromRecord, type DocRecord } from './reopening';
import { editedDoc, saveDocument } from './saving';

/** What the editor needs of the screen around it. */
export interface EditorServices extends EntryServices, SavedBillServices {
  /** A document was stored. */
  onSaved(): void;
  /** The last tab has gone. */
  close(): void;
}

/** Everything that the editor shows. `draft` is the active one. */
export interface EditorState extends BillState<CartDraft> {
  /** One for each tab. Never empty. */
  drafts: readonly CartDraft[];
  /** Why the active draft takes no changes, if so: it is on its way to the books, or the user may only look at it. */
  lock: 'saving' | 'rights' | null;
}

/** One press of "Save" or "Save & New", with the draft as it stood then. */
interface Save {
  entered: EnteredBill<CartDraft>;
  andNew: boolean;
}

type Phase =
  | { kind: 'entering' }
  | { kind: 'askingAboutPrices'; save: Save; changes: readonly PriceChange[] }
  /** Until the document is stored and the tax authority has answered, or the books have refused it. */
  | { kind: 'saving'; save: Save };

/** The drafts of one opening of the editor, all of one kind. */
export type Editor = ReturnType<typeof createEditor>;

export function createEditor(kind: BillKind, record: DocRecord | null | undefined, services: EditorServices) {
  const listeners = new Set<() => void>();
  const answered = noAnswers();
  let phase: Phase = { kind: 'entering' };
  let isOpen = false;

  const may = (action: 'add' | 'edit'): boolean => services.can(moduleForNavKey(kind.docKey) ?? 'sale', action);
  const lockOf = ({ id, opened }: CartDraft): EditorState['lock'] => {
    if (phase.kind !== 'entering' && phase.save.entered.draft.id === id) return 'saving';
    return may(opened ? 'edit' : 'add') ? null : 'rights';
  };

  const first = record ? draftFromRecord(record, kind) : newDraft(kind);
  // The stock has lost what a stored invoice sold already, which is no news.
  for (const { key, priceHeld } of first.rows) if (priceHeld) answered.notifiedLowStockRowKeys.add(key);
  let state: EditorState = {
    ...NOTHING_GOING_ON,
    drafts: [first],
    draft: first,
    figures: figuresOf(first, kind),
    lock: lockOf(first),
  };

  const set = (patch: Partial<EditorState>): void => {
    state = { ...state, ...patch };
    for (const listener of [...listeners]) listener();
  };

  /** Makes a draft the active one, with everything that follows from it. `afresh` is for a change of books or settings. */
  const show = (next: CartDraft, patch: Partial<EditorState> = {}, afresh = false): void => {
    if (patch.drafts || next.id !== state.draft.id) scans.forget();
    const lock = lockOf(next);
    const draft = lock ? next : pricedForParty(next, kind);
    const drafts = (patch.drafts ?? state.drafts).map((one) => (one.id === draft.id ? draft : one));
    const figures = figuresOf(draft, kind, afresh ? undefined : state.figures);
    const mayAsk = kind.isInvoice && !lock && !turns.isDialogInTheWay();
    const prompts = promptsFor(figures.rows, { ...state, ...patch }, answered, mayAsk);
    set({ ...patch, drafts, draft, figures, lock, ...prompts });
  };
  const scans = createScans(() => state, show);
  const type = (to: (draft: CartDraft) => CartDraft, patch?: Partial<EditorState>): void =>
    show(state.lock ? state.draft : to(state.draft), patch);
  const change: typeof type = (to, patch) => {
    if (!state.lock) scans.outlast(to, patch);
    type(to, patch);
  };
  const refresh = (): void => show(state.draft, {}, true);

  const turns = createTurns({
    takesItems: () => !state.lock,
    isItemFormOpen: () => state.newItemFor !== null,
    showAgain: () => show(state.draft),
  });

  const enter = (next: Phase): void => {
    phase = next;
    const priceUpdateChanges = next.kind === 'askingAboutPrices' ? next.changes : null;
    show(state.draft, { saving: next.kind !== 'entering', priceUpdateChanges });
  };

  const close = (): void => {
    isOpen = false;
    services.close();
  };
  const closeTab = (id: string): void => {
    const drafts = state.drafts.filter((draft) => draft.id !== id);
    const active = drafts.find((draft) => draft === state.draft) ?? drafts.at(-1);
    if (active) show(active, { drafts });
    // A save may end after the editor was closed, when its owner may have opened another.
    else if (isOpen) close();
  };

  const emptyTab = (saved: CartDraft): void => {
    const next = nextDraft(saved, kind);
    const drafts = state.drafts.map((draft) => (draft.id === next.id ? next : draft));
    show(state.draft.id === next.id ? next : state.draft, { drafts });
  };

  const proceedSave = async (save: Save, pricesToStore: readonly PriceChange[]): Promise<void> => {
    const { draft } = save.entered;
    enter({ kind: 'saving', save });
    // The window asks before it closes on an invoice that is still being reported, even once the editor is gone.
    setActiveSaleInProgress(true);
    try {
      await storePrices(pricesToStore);
      if (!(await saveDocument(save.entered, services))) return;
      services.onSaved();
      services.notify({ title: `${kind.txnTitle} saved`, ...(draft.party && { body: `For ${draft.party}` }) });
      if (save.andNew) emptyTab(draft);
      else closeTab(draft.id);
    } finally {
      setActiveSaleInProgress(false);
      enter({ kind: 'entering' });
      turns.addWaiting();
    }
  };

  const answerAboutPrices = async (itemIds: readonly number[]): Promise<void> => {
    if (phase.kind !== 'askingAboutPrices') return;
    await proceedSave(
      phase.save,
      phase.changes.filter(({ itemId }) => itemIds.includes(itemId)),
    );
  };

  const operations = billOperations({
    kind,
    services,
    turns,
    answered,
    state: () => state,
    set,
    change,
    type,
    termsFor: (draft: CartDraft) => termsOf(draft, kind),
  });
  const hearScans = (): (() => void) =>
    scans.listen({
      ...operations,
      // It would wait for another tab, where nobody expects it.
      applyBarcode: (code) => state.lock !== 'rights' && operations.applyBarcode(code),
    });

  return {
    ...operations,
    kind,
    tour: 'txn' as const,
    getState: (): EditorState => state,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },

    /**
     * Follows the books, the settings and the scanner, and tells the host while there are unsaved rows. The screen calls
     * it when it appears, and what it answers when it goes.
     */
    start(): () => void {
      const report = activeSaleReporter();
      const holdsItems = (draft: CartDraft): boolean =>
        lockOf(draft) !== 'rights' && draft.rows.some(({ itemId }) => itemId !== null);
      const reportDrafts = (): void => report(state.drafts.some(holdsItems));
      isOpen = true;
      listeners.add(reportDrafts);
      refresh();
      const ends = [subscribeToBooks(refresh), subscribeToSettings(refresh)];
      if (kind.kind === 'doc') ends.push(hearScans());
      return () => {
        isOpen = false;
        listeners.delete(reportDrafts);
        ends.forEach((end) => end());
        report(false);
      };
    },

    mayAdd: (): boolean => may('add'),
    addTab(): void {
      const draft = newDraft(kind);
      if (may('add')) show(draft, { drafts: [...state.drafts, draft] });
    },
    chooseTab: (id: string): void => show(state.drafts.find((draft) => draft.id === id) ?? state.draft),
    closeTab,

    getRowUnitOptions,
    leaveParty: (): void => change(withResolvedParty),
    choosePaymentMethod: (method: SalePaymentMethod): void => change((draft) => withMethod(draft, method, kind)),
    typeReceived: (text: string): void => type((draft) => ({ ...draft, received: sanitizePositiveNumberInput(text) })),

    /**
     * Checks the active draft, stores it, and then empties its tab or closes it. Where something is missing it says so
     * or asks, and the draft stays as it is; so it does when the books refuse it.
     */
    async save(andNew: boolean): Promise<void> {
      if (phase.kind !== 'entering' || !isOpen) return;
      if (!may(editedDoc(state.draft) ? 'edit' : 'add')) {
        const title = `You can't save this ${kind.txnTitle.toLowerCase()}`;
        return services.notify({ title, body: 'Ask the owner of the shop for the right to.', intent: 'warning' });
      }
      change(withResolvedParty);
      const entered = { kind, draft: state.draft, figures: state.figures };
      const problem = validationError(entered);
      if (problem) return services.notify({ title: 'Complete the form', body: problem, intent: 'error' });
      const changes = kind.isInvoice ? pricesToAskAbout(entered.draft.rows, services.can) : [];
      if (changes.length > 0) return enter({ kind: 'askingAboutPrices', save: { entered, andNew }, changes });
      await proceedSave({ entered, andNew }, []);
    },
    handlePriceUpdateConfirm: answerAboutPrices,
    handlePriceUpdateSkip: (): Promise<void> => answerAboutPrices([]),
  };
}
