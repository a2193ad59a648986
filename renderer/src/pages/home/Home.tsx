import type { Navigate } from '#data/navigation/nav';
import { dismissOnboarding, useChecklist } from '#data/onboarding/onboarding';
import { Stack } from '#kit/page/cards';
import { MissingCopyNotice } from '#services/copies';
import { DashboardHome } from './DashboardHome';
import { OnboardingHome } from './OnboardingHome';
import { OwnerFirst } from './OwnerFirst';
import { ServiceAway } from './ServiceAway';

/** The page that the main window opens on: the first steps of a new shop, and from then on how the shop is doing. */
export function Home({ onNavigate }: { onNavigate: Navigate }) {
  const isNew = useChecklist() === 'open';
  return (
    <Stack>
      <ServiceAway />
      <OwnerFirst />
      <MissingCopyNotice onNavigate={onNavigate} />
      {isNew ? (
        <OnboardingHome onNavigate={onNavigate} onDismiss={dismissOnboarding} />
      ) : (
        <DashboardHome onNavigate={onNavigate} />
      )}
    </Stack>
  );
}
