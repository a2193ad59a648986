import { WrenchScrewdriverRegular } from '@fluentui/react-icons';
import type { Navigate } from '#data/navigation/nav';
import { NoticeCard } from './NoticeCard';

/** Shown instead of a page that is still being built. */
export function PlaceholderPage({ title, onNavigate }: { title: string; onNavigate?: Navigate }) {
  return (
    <NoticeCard icon={<WrenchScrewdriverRegular />} title={title} onNavigate={onNavigate}>
      This screen is coming soon.
      <br />
      It is still being built.
    </NoticeCard>
  );
}
