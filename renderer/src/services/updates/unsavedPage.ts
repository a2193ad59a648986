import { useEffect } from 'react';
import { setActiveSaleInProgress } from './activeSale';

let unsavedPages = 0;

/**
 * For a page whose typed changes go with it. While there are any, it isn't left without a question, whether for another
 * page, by a sign-out or with its window. Everybody is asked: who looks something up during a stock count doesn't mean to
 * begin it anew.
 */
export function useUnsavedPage(hasChanges: boolean): void {
  useEffect(() => {
    if (!hasChanges) return;
    unsavedPages++;
    setActiveSaleInProgress(true);
    return () => {
      unsavedPages--;
      setActiveSaleInProgress(false);
    };
  }, [hasChanges]);
}

let saving: Promise<unknown> | undefined;

/** Stores what was typed into a page. The page isn't left before that is over, and its window asks before it closes. */
export async function savingPage(save: () => Promise<void>): Promise<void> {
  setActiveSaleInProgress(true);
  try {
    await (saving = save());
  } finally {
    saving = undefined;
    setActiveSaleInProgress(false);
  }
}

/** Runs at once, or as soon as the page that is shown has stored what it is storing. */
export function whenPageIsSaved(go: () => void): void {
  if (saving) void saving.then(go, go);
  else go();
}

/** Whether leaving the page that is shown now has to be asked about. */
export const isPageUnsaved = (): boolean => unsavedPages > 0 || saving !== undefined;
