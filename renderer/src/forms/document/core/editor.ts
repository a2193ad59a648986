import { getItemById, itemNamesOf } from '#data/books';
import type { DraftKeeper } from '#data/drafts/drafts';
import { moduleForNavKey } from '#data/rights/navRights';
import {
  ENTERING,
  billOperations,
  changeOf,
  movedNow,
  createBillStore,
  isTypedInto,
  newPricesSince,
  storePrices,
  withReceived,
} from '../../bill';
import type { BillKind, BillState, EntryServices, Lock, Phase, PriceChange, SavedBillServices } from '../../bill';
import { unreportedReason } from '#services/tax/storedSales';
import { setActiveSaleInProgress } from '#services/updates/activeSale';
import { counted } from '#shared/rules/counted';
import type { PaymentMethod } from '#shared/records/money';
import { getRowUnitOptions, termsOf, withMethod, withTypedParty } from './changes';
import { validationError } from './checks';
import { newDraft, nextDraft, type DocumentDraft } from './draft';
import { figuresOf } from './figures';
import { draftFromRecord, withItemNames, type DocRecord } from './reopening';
import { editedDoc, saveDocument } from './saving';
import { doublePayment, nothingPaid, settledOf, unpaidReturn, type Settled } from './settled';

export type Question = NonNullable<ReturnType<typeof doublePayment>>;

/** Calls of the editor to the screen around it. */
export interface EditorServices extends EntryServices, SavedBillServices {
  /** Asks before a save goes on. */
  ask(question: Question, goOn: () => void): void;
  /** The last tab has gone. */
  close(): void;
  /** Keeps new documents outside the page. Without it they go with the editor. */
  keeper?: DraftKeeper<DocumentDraft>;
}

/** During a save only its own tab is locked. The others can be changed. */
const SAVING: Phase = { ...ENTERING, saving: true };
const REPORTING: Phase = { ...SAVING, awaitsAuthority: true };

/** The drafts of one opening of the editor, all of one kind. */
export type Editor = ReturnType<typeof createEditor>;

/** `unsaved` are new documents that were open in an editor which didn't close by itself. */
export function createEditor(
  kind: BillKind,
  record: DocRecord | null | undefined,
  services: EditorServices,
  unsaved: readonly DocumentDraft[] = [],
) {
  let isOpen = false;
  /** Whether the user has closed the editor, and what is in it is to go. */
  let isClosed = false;
  /** The tab that is being saved. */
  let savedId: string | undefined;

  const may = (action: 'add' | 'edit'): boolean => services.can(moduleForNavKey(kind.docKey) ?? 'sale', action);
  const lockOf = ({ id, opened }: DocumentDraft): Lock => {
    if (id === savedId) return 'saving';
    return may(opened ? 'edit' : 'add') ? null : 'rights';
  };

  const { keeper } = services;
  const first = record ? draftFromRecord(record, kind) : (unsaved[0] ?? newDraft(kind));
  const store = createBillStore(first, {
    kind,
    services,
    phases: { askingAboutPrices: SAVING, storing: SAVING },
    termsFor: (draft) => termsOf(draft, kind),
    workOut(draft, previous) {
      const figures = figuresOf(draft, kind, previous);
      return kind.kind === 'payment' || kind.isCreditOnlyDoc ? { draft, figures } : withReceived(draft, figures);
    },
    findFault: (draft, figures) => validationError({ kind, draft, figures }, services.can),
    lockOf,
    tabOf: ({ id }) => id,
    // An edit is of a document that may have changed by the time when somebody could go on with it.
    keeper: keeper && {
      follow: (drafts) => keeper.follow(isClosed ? [] : drafts.filter(({ opened }) => !opened)),
      end: keeper.end,
    },
  });
  if (unsaved.length > 1) store.show(first, { drafts: unsaved });
  const { getState, change } = store;
  /** How the drafts began that weren't empty then, by their tabs. */
  const starts = new Map<string, DocumentDraft>(record ? [[first.id, getState().draft]] : []);
  const operations = billOperations(store);

  const savedServices: EntryServices & SavedBillServices = {
    ...services,
    onReport: () => store.enter(REPORTING),
  };

  const showTab = (draft: DocumentDraft, drafts: BillState<DocumentDraft>['drafts']): void => {
    store.forgetTyped();
    store.show(draft, { drafts });
    store.dialogs.addHeldBack();
  };
  const nameGoneItems = async (): Promise<void> => {
    const { opened } = getState().draft;
    if (!opened || opened.doc.items.every(({ itemId }) => getItemById(itemId))) return;
    const names = await itemNamesOf(opened.doc);
    const { draft, drafts } = getState();
    store.show(withItemNames(draft, names), { drafts: drafts.map((one) => withItemNames(one, names)) });
  };
  const closeTab = (id: string): void => {
    const lost = store.dialogs.forgetTab(id);
    if (lost > 0) {
      const title = `${counted(lost, 'item')} not added`;
      const body = `Scanned while the ${kind.txnTitle.toLowerCase()} was being saved. Scan again where you want it.`;
      services.notify({ title, body, intent: 'warning' });
    }
    const { draft: shown, drafts } = getState();
    const left = drafts.filter((draft) => draft.id !== id);
    const next = left.find((draft) => draft === shown) ?? left.at(-1);
    if (next) return showTab(next, left);
    // A save may end after the editor was closed. Closing it again could close another one that is open by then.
    if (!isOpen) return;
    isOpen = false;
    close();
  };
  const close = (): void => {
    isClosed = true;
    keeper?.follow([]);
    services.close();
  };
  const emptyTab = (saved: DocumentDraft): void => {
    const { draft: shown, drafts } = getState();
    const next = nextDraft(saved, kind);
    starts.set(next.id, next);
    store.dialogs.moveTab(saved.id, next.id);
    showTab(
      shown.id === saved.id ? next : shown,
      drafts.map((draft) => (draft.id === saved.id ? next : draft)),
    );
  };

  return {
    ...operations,
    tour: 'txn' as const,
    start(): () => void {
      isOpen = true;
      const end = operations.start();
      void nameGoneItems();
      return () => {
        isOpen = false;
        end();
      };
    },

    mayAdd: (): boolean => may('add'),
    /** Why the tax authority doesn't know of the stored sale that is shown, if it should. */
    unreportedReason(): string | undefined {
      const { opened } = getState().draft;
      return opened && unreportedReason(opened.doc);
    },
    /** What is settled of the stored document in a tab, as long as it stays with its party. */
    settled(tab: string, partyId: number | null): Settled | undefined {
      const draft = getState().drafts.find(({ id }) => id === tab);
      return draft && settledOf({ ...draft, partyId });
    },
    addTab(): void {
      const draft = newDraft(kind);
      if (may('add')) showTab(draft, [...getState().drafts, draft]);
    },
    chooseTab(id: string): void {
      const { draft: shown, drafts } = getState();
      const chosen = drafts.find((draft) => draft.id === id);
      if (chosen && chosen !== shown) showTab(chosen, drafts);
    },
    /** Whether closing a tab, or all of them, drops something typed. What is just being saved isn't dropped. */
    hasUnsaved: (id?: string): boolean =>
      getState().drafts.some(
        (draft) =>
          (id === undefined || draft.id === id) &&
          draft.id !== savedId &&
          isTypedInto(draft, starts.get(draft.id) ?? newDraft(kind)),
      ),
    closeTab,
    /** Closes the editor, and drops what isn't saved. */
    close,

    getRowUnitOptions,
    leaveParty: (): void => change(withTypedParty),
    choosePaymentMethod: (method: PaymentMethod): void => change((draft) => withMethod(draft, method)),

    /**
     * Checks the shown draft, stores it, and then empties its tab or closes it. Where something is missing it says so
     * or asks, and the draft stays as it is; so it does when the books refuse it.
     */
    async save(andNew: boolean): Promise<void> {
      if (!store.isEntering() || !isOpen) return;
      if (!may(editedDoc(getState().draft) ? 'edit' : 'add')) {
        const title = `You can't save this ${kind.txnTitle.toLowerCase()}`;
        return services.notify({ title, body: 'Ask the owner of the shop for the right to.', intent: 'warning' });
      }
      const shown = getState();
      change(withTypedParty);
      const news = operations.leaveItems() ?? newPricesSince(shown, getState());
      const { draft, figures } = getState();
      const entered = { kind, draft, figures };
      if (news) return services.notify({ title: 'Complete the form', body: news, intent: 'error' });
      if (store.markFault()) return;
      const answer = store.askAboutDoubt();
      if (answer && !(await answer)) return;

      const proceedSave = async (pricesToStore: readonly PriceChange[]): Promise<void> => {
        // The window must ask before it closes while an invoice is being reported, even if the editor was closed
        // before.
        setActiveSaleInProgress(true);
        try {
          await storePrices(pricesToStore);
          if (!(await saveDocument(entered, savedServices))) return;
          const body = [draft.party && `For ${draft.party}`, changeOf(entered), ...movedNow(entered)];
          services.notify({ title: `${kind.txnTitle} saved`, body: body.filter(Boolean).join(' · ') });
          if (andNew) emptyTab(draft);
          else closeTab(draft.id);
        } finally {
          setActiveSaleInProgress(false);
          savedId = undefined;
        }
      };
      const save = async (): Promise<void> => {
        savedId = draft.id;
        await store.save(proceedSave);
      };
      const question = nothingPaid(entered) ?? doublePayment(entered) ?? unpaidReturn(entered);
      if (question) services.ask(question, () => void save());
      else await save();
    },
  };
}
