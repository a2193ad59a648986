import { useEffect, useEffectEvent, useRef } from 'react';
import type { NavKey } from '#data/navigation/nav';
import { dismissOnboarding, useOnboardingDismissed, useOnboardingSteps } from '#data/onboarding/onboarding';
import { isDialogOpen, notify } from '#kit';
import type { Select } from './select';

/** How long the user sees what they finished before they are led back. */
const RETURN_MS = 700;

/**
 * Leads a new shop's owner back to the checklist when the step of the page on the screen is done, once for each step,
 * and congratulates after the last.
 */
export function useReturnToChecklist(activeKey: NavKey, onSelect: Select): void {
  const { steps, allComplete } = useOnboardingSteps();
  const isDismissed = useOnboardingDismissed();
  const returned = useRef(new Set<string>());
  const step = steps.find(({ navKey }) => navKey === activeKey);
  const finished = !isDismissed && !allComplete && step?.done ? step : undefined;
  const { key, title } = finished ?? {};
  // Any other page may hold a sale or an import, which would be lost with it.
  const leaveStep = useEffectEvent(() => step && onSelect('home', 'Home'));

  useEffect(() => {
    if (!allComplete || isDismissed) return;
    dismissOnboarding();
    notify({
      title: 'Congratulations!',
      body: "You've completed your setup — every onboarding step is done.",
      intent: 'success',
    });
    onceUncovered(0, leaveStep);
  }, [allComplete, isDismissed]);

  useEffect(() => {
    if (!key || returned.current.has(key)) return undefined;
    notify({ title: 'Step complete!', body: `${title} is done — back to your setup checklist.`, intent: 'success' });
    return onceUncovered(RETURN_MS, () => {
      returned.current.add(key);
      onSelect('home', 'Home');
    });
  }, [key, title, onSelect]);
}

/** Runs this after a while, but takes nobody out of a dialog that they type in. The answer cancels it. */
function onceUncovered(delay: number, run: () => void): () => void {
  const attempt = (): void => {
    if (isDialogOpen()) timer = setTimeout(attempt, RETURN_MS);
    else run();
  };
  let timer = setTimeout(attempt, delay);
  return () => clearTimeout(timer);
}
