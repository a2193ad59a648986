/** Lets dialogs and scanned items come one after the other. */
export interface Turns {
  /** Runs at once, or when the bill takes items again. */
  whenFree(add: () => void): void;
  /** Runs what has waited, as far as the bill takes it. */
  addWaiting(): void;
  /**
   * A dialog has its answer. It is gone before the next one comes: else the page would show the old one with other
   * contents, and a dialog that closes itself after its answer would close the next one too.
   */
  goOnLater(): void;
  /** The form for a new item is open, or a dialog is on its way out. */
  isDialogInTheWay(): boolean;
}

interface TurnTaker {
  takesItems(): boolean;
  isItemFormOpen(): boolean;
  /** Brings up the next prompt, if one is due. */
  showAgain(): void;
}

export function createTurns({ takesItems, isItemFormOpen, showAgain }: TurnTaker): Turns {
  const waiting: (() => void)[] = [];
  let justClosed = false;
  const isDialogInTheWay = (): boolean => justClosed || isItemFormOpen();
  const addWaiting = (): void => {
    while (waiting.length > 0 && takesItems() && !isDialogInTheWay()) waiting.shift()?.();
  };
  return {
    isDialogInTheWay,
    addWaiting,
    whenFree(add) {
      waiting.push(add);
      addWaiting();
    },
    goOnLater() {
      justClosed = true;
      setTimeout(() => {
        justClosed = false;
        showAgain();
        addWaiting();
      });
    },
  };
}
