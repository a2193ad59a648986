import { useEffect } from 'react';
import type { Navigate } from '#data/navigation/nav';
import { dismissOnboarding, useOnboardingDismissed } from '#data/onboarding/onboarding';
import { useTour } from '#services/tours';
import { DashboardHome } from './DashboardHome';
import { OnboardingHome } from './OnboardingHome';

/** The page that the main window opens on: the first steps of a new shop, and from then on how the shop is doing. */
export function Home({ onNavigate }: { onNavigate: Navigate }) {
  const isDismissed = useOnboardingDismissed();
  const { setScreenKey } = useTour();
  useEffect(() => {
    // No tour goes by this name, so that none begins over the checklist.
    setScreenKey?.(isDismissed ? undefined : 'onboarding');
    return () => setScreenKey?.(undefined);
  }, [isDismissed, setScreenKey]);

  return isDismissed ? (
    <DashboardHome onNavigate={onNavigate} />
  ) : (
    <OnboardingHome onNavigate={onNavigate} onDismiss={dismissOnboarding} />
  );
}
