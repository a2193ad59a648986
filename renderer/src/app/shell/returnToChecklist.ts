import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { pageFor, type NavKey } from '#data/navigation/nav';
import { dismissOnboarding, useChecklist, useOnboardingSteps } from '#data/onboarding/onboarding';
import { isDialogOpen, notify } from '#kit';
import type { Select } from './select';

/** How long the finished page stays before the checklist opens. */
const RETURN_MS = 700;

/**
 * Opens the setup checklist again when the user has just finished a step on its page, once for each step. A page that
 * only had to be looked at stays: it is still being read. After the last step it congratulates.
 */
export function useReturnToChecklist(activeKey: NavKey, onSelect: Select): void {
  const { steps, allComplete } = useOnboardingSteps();
  const isOpen = useChecklist() === 'open';
  const page = pageFor(activeKey);
  const step = steps.find(({ navKey }) => navKey === page);
  const isMissing = isOpen && step?.done === false;
  const [visit, setVisit] = useState({ page, wasMissing: isMissing });
  if (visit.page !== page) setVisit({ page, wasMissing: isMissing });
  const finished = visit.wasMissing && step?.done ? step.key : undefined;
  const returned = useRef(new Set<string>());

  const comeBack = useEffectEvent(() => {
    if (!step || returned.current.has(step.key)) return undefined;
    returned.current.add(step.key);
    const next = step.isLookedAt ? 'the setup checklist is on the home page' : 'back to your setup checklist';
    if (!allComplete) notify({ title: 'Step complete!', body: `${step.title} is done — ${next}.` });
    return step.isLookedAt ? undefined : onceUncovered(() => onSelect('home', 'Home'));
  });
  useEffect(() => (finished ? comeBack() : undefined), [finished]);

  useEffect(() => {
    if (!allComplete || !isOpen) return;
    dismissOnboarding();
    notify({ title: 'Congratulations!', body: "You've completed your setup — every onboarding step is done." });
  }, [allComplete, isOpen]);
}

/** Runs this as soon as no dialog or list is open, so that no half-filled form or search is lost. Returns how to cancel it. */
function onceUncovered(run: () => void): () => void {
  const attempt = (): void => {
    if (isDialogOpen() || document.querySelector('[role=combobox][aria-expanded=true]'))
      timer = setTimeout(attempt, RETURN_MS);
    else run();
  };
  let timer = setTimeout(attempt, RETURN_MS);
  return () => clearTimeout(timer);
}
