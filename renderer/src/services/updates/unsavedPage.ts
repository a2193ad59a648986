import { useEffect } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { setActiveSaleInProgress } from './activeSale';

let changedPages = 0;
let unsavedPages = 0;

/**
 * For a page whose typed changes go with it. While there are any, the Back button doesn't lead out of the program. If
 * the user wants to be asked, the page isn't left without a question either, whether for another page, by a sign-out or
 * with its window.
 */
export function useUnsavedPage(hasChanges: boolean): void {
  useEffect(() => {
    if (!hasChanges) return;
    changedPages++;
    return () => void changedPages--;
  }, [hasChanges]);
  const isAsked = useSettings().toggles.gen_confirm && hasChanges;
  useEffect(() => {
    if (!isAsked) return;
    unsavedPages++;
    setActiveSaleInProgress(true);
    return () => {
      unsavedPages--;
      setActiveSaleInProgress(false);
    };
  }, [isAsked]);
}

let saving: Promise<unknown> | undefined;

/**
 * Stores what was typed into a page. The page isn't left before that is over, and its window asks before it closes,
 * whether or not the user wants to be asked about unsaved forms.
 */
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

/** Whether something is typed into the page that is shown now, and not saved. */
export const isPageChanged = (): boolean => changedPages > 0;

/** Whether leaving the page that is shown now has to be asked about. */
export const isPageUnsaved = (): boolean => unsavedPages > 0 || saving !== undefined;
