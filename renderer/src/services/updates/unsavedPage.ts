import { useEffect } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { setActiveSaleInProgress } from './activeSale';

let unsavedPages = 0;

/**
 * For a page whose typed changes go with it. While there are any, and the user wants to be asked, the page isn't left
 * without a question, whether for another page, by a sign-out or with its window.
 */
export function useUnsavedPage(hasChanges: boolean): void {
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

/** Whether leaving the page that is shown now has to be asked about. */
export const isPageUnsaved = (): boolean => unsavedPages > 0;
