import { useCallback, type ReactNode } from 'react';
import { useDiscardQuestion } from '#kit';
import { isPageUnsaved, whenPageIsSaved } from './unsavedPage';

/** For whatever takes the user away from the open page: `leave` first asks if typed changes would go with it. */
export function useLeavePage(): { leave: (go: () => void) => void; question: ReactNode } {
  const { discard, question } = useDiscardQuestion();
  const leave = useCallback((go: () => void) => whenPageIsSaved(() => discard(isPageUnsaved(), go, true)), [discard]);
  return { leave, question };
}
