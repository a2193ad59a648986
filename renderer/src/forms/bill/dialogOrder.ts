import type { RowFigures } from '#shared/rules/bill';
import { codeKey } from '#shared/rules/itemCodes';
import { answeredRowsOf, promptsFor, type Prompts } from './prompts';
import type { CartRow } from './rows';

interface HeldBack {
  tab: string;
  act: () => void | Promise<void>;
  /** The code or name that an item is looked up by. */
  text?: string;
  /** For a save: whether the last one isn't done yet. What was scanned after it waits too, as it is for the next sale. */
  isTooEarly?: () => boolean;
}

interface Bill {
  takesItems(): boolean;
  isOneOpen(): boolean;
  /** Opens the next dialog, if one is due. */
  showNext(): void;
  /** The tab that is shown. What is held back in one tab is added to that one alone. */
  shownTab(): string;
}

/** Lets the dialogs of a bill come one after the other, and holds back what is scanned while one is in the way. */
export function createDialogOrder(firstRows: readonly CartRow[], { takesItems, isOneOpen, showNext, shownTab }: Bill) {
  const answered = answeredRowsOf(firstRows);
  let heldBack: HeldBack[] = [];
  let isOneClosing = false;
  let isOneComing = false;
  const isOneInTheWay = (): boolean => isOneClosing || isOneComing || isOneOpen();
  const addHeldBack = (): void => {
    while (takesItems() && !isOneInTheWay()) {
      const next = heldBack.find(({ tab }) => tab === shownTab());
      if (!next || next.isTooEarly?.()) return;
      heldBack = heldBack.filter((one) => one !== next);
      const coming = next.act();
      if (coming) void waitFor(coming);
    }
  };
  const waitFor = async (coming: Promise<void>): Promise<void> => {
    isOneComing = true;
    await coming;
    isOneComing = false;
    addHeldBack();
  };
  return {
    /** The rows that are done with a prompt. */
    answered,
    /** The prompts for these rows. Those that are `open` stay so; a new one comes only if it `mayCome` now. */
    duePrompts: (rows: readonly RowFigures<CartRow>[], open: Prompts, mayCome: boolean): Prompts =>
      promptsFor(rows, open, answered, mayCome && !isOneInTheWay()),
    /**
     * To be called when a dialog has its answer. The next dialog comes only after this one is gone: else the page would
     * show the old one with other contents, and a dialog that closes itself after its answer would close the next one
     * too.
     */
    closed(): void {
      isOneClosing = true;
      setTimeout(() => {
        isOneClosing = false;
        showNext();
        addHeldBack();
      });
    },
    /**
     * Adds an item at once, or when no dialog is in the way and the bill takes items again. `text` is the code or name
     * that it is looked up by. The next one waits for a promise.
     */
    addWhenFree(add: () => void | Promise<void>, text?: string): void {
      heldBack.push({ tab: shownTab(), act: add, text });
      addHeldBack();
    },
    /** Saves the next sale in its turn, with what was scanned for it while the last one was on its way. */
    saveInTurn(save: () => void, isTooEarly: () => boolean): void {
      heldBack.push({ tab: shownTab(), act: save, isTooEarly });
      addHeldBack();
    },
    /** The last sale couldn't be saved, so it isn't the next one's turn. */
    forgetSaves(): void {
      heldBack = heldBack.filter(({ isTooEarly }) => !isTooEarly);
    },
    /** Whether an item is looked up that may still come. */
    isOneComing: (): boolean => isOneComing,
    /** Drops what was held back in the shown tab for a code that no item is to get. */
    forgetCode(code: string): void {
      heldBack = heldBack.filter(({ tab, text = '' }) => tab !== shownTab() || codeKey(text) !== codeKey(code));
    },
    /** Keeps what was held back in a tab for the next bill there. */
    moveTab(from: string, to: string): void {
      heldBack = heldBack.map((one) => (one.tab === from ? { ...one, tab: to } : one));
    },
    /** Drops what was held back in a tab that is gone, and answers how many items that were. */
    forgetTab(gone: string): number {
      const before = heldBack.length;
      heldBack = heldBack.filter(({ tab }) => tab !== gone);
      return before - heldBack.length;
    },
    /** Adds the items that were held back, as far as the bill takes them. */
    addHeldBack,
  };
}
