import type { Navigate } from '#data/navigation/nav';
import { dismissOnboarding, useChecklist } from '#data/onboarding/onboarding';
import { DashboardHome } from './DashboardHome';
import { OnboardingHome } from './OnboardingHome';

/** The page that the main window opens on: the first steps of a new shop, and from then on how the shop is doing. */
export function Home({ onNavigate }: { onNavigate: Navigate }) {
  return useChecklist() === 'open' ? (
    <OnboardingHome onNavigate={onNavigate} onDismiss={dismissOnboarding} />
  ) : (
    <DashboardHome onNavigate={onNavigate} />
  );
}
