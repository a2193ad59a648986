import { useEffect, useEffectEvent, useRef } from 'react';
import type { NavKey } from '#data/navigation/nav';
import { dismissOnboarding, useChecklist, useOnboardingSteps } from '#data/onboarding/onboarding';
import { isDialogOpen, notify } from '#kit';
import type { Select } from './select';

/** How long the finished page stays before the checklist opens. */
const RETURN_MS = 700;

/**
 * Opens the setup checklist again when the user has finished the step that belongs to the current page, once for each
 * step. After the last step it congratulates.
 */
export function useReturnToChecklist(activeKey: NavKey, onSelect: Select): void {
  const { steps, allComplete } = useOnboardingSteps();
  const isOpen = useChecklist() === 'open';
  const returned = useRef(new Set<string>());
  const step = steps.find(({ navKey }) => navKey === activeKey);
  const finished = isOpen && !allComplete && step?.done ? step : undefined;
  const { key, title } = finished ?? {};
  // Leaves only a page that belongs to a step. Any other page may hold an unfinished sale or import, which would be
  // lost.
  const leaveStep = useEffectEvent(() => step && onSelect('home', 'Home'));

  useEffect(() => {
    if (!allComplete || !isOpen) return;
    dismissOnboarding();
    notify({
      title: 'Congratulations!',
      body: "You've completed your setup — every onboarding step is done.",
      intent: 'success',
    });
    onceUncovered(0, leaveStep);
  }, [allComplete, isOpen]);

  useEffect(() => {
    if (!key || returned.current.has(key)) return undefined;
    notify({ title: 'Step complete!', body: `${title} is done — back to your setup checklist.`, intent: 'success' });
    return onceUncovered(RETURN_MS, () => {
      returned.current.add(key);
      onSelect('home', 'Home');
    });
  }, [key, title, onSelect]);
}

/**
 * Runs this after the delay, or as soon as no dialog is open, so that no half-filled form is lost. Returns how to
 * cancel it.
 */
function onceUncovered(delay: number, run: () => void): () => void {
  const attempt = (): void => {
    if (isDialogOpen()) timer = setTimeout(attempt, RETURN_MS);
    else run();
  };
  let timer = setTimeout(attempt, delay);
  return () => clearTimeout(timer);
}
