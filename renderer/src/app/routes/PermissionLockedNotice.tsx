import { LockClosedRegular } from '@fluentui/react-icons';
import type { Navigate } from '#data/navigation/nav';
import { useScreenTour } from '#services/tours';
import { NoticeCard } from './NoticeCard';

interface PermissionLockedNoticeProps {
  featureLabel: string;
  roleName?: string;
  onNavigate?: Navigate;
}

/** Shown instead of a page that the user's role may not view. */
export function PermissionLockedNotice({ featureLabel, roleName, onNavigate }: PermissionLockedNoticeProps) {
  // The page's own tour would explain controls that aren't on the screen, so the welcome tour takes its place.
  useScreenTour('onboarding');
  return (
    <NoticeCard icon={<LockClosedRegular />} title={`You don't have access to ${featureLabel}`} onNavigate={onNavigate}>
      Your role{roleName && ` (${roleName})`} doesn't include permission to view this page. Ask the account owner to
      update it under Sync &amp; Share ▸ Roles &amp; Permissions.
    </NoticeCard>
  );
}
