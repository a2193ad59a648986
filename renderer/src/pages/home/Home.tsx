import type { Navigate } from '#data/navigation/nav';
import { dismissOnboarding, useChecklist } from '#data/onboarding/onboarding';
import { Stack } from '#kit/page/cards';
import { DashboardHome } from './DashboardHome';
import { HomeNotices } from './HomeNotices';
import { OnboardingHome } from './OnboardingHome';

/** The page that the main window opens on: the first steps of a new shop, and from then on how the shop is doing. */
export function Home({ onNavigate }: { onNavigate: Navigate }) {
  const isNew = useChecklist() === 'open';
  return (
    <Stack>
      <HomeNotices onNavigate={onNavigate} />
      {isNew ? (
        <OnboardingHome onNavigate={onNavigate} onDismiss={dismissOnboarding} />
      ) : (
        <DashboardHome onNavigate={onNavigate} />
      )}
    </Stack>
  );
}
