import { useEffect } from 'react';
import { ArrowSyncRegular, PeopleTeamRegular, ShieldCheckmarkRegular } from '@fluentui/react-icons';
import { saveSettings, useSettings, useSettingsReady } from '#data/settings/settingsStore';
import { isDesktopBuild } from '#device/build';
import { MainWithSide } from '#kit/page/MainWithSide';
import { useAuth } from '#services/account';
import { isStaff } from '#shared/permissions/signedIn';
import { SectionCard } from './cards';
import { RolesCard } from './RolesCard';
import { SyncCard } from './SyncCard';
import { allRoles, asStaffSeeIt, withOwnerDetails } from './team';
import { UsersCard } from './UsersCard';
import { whereBooksLie } from './whereBooksLie';

const UPDATES = {
  title: 'Real-time updates',
  text: 'Sales and stock stay in step across every device instantly.',
  icon: <ArrowSyncRegular />,
};
const TEAMWORK = {
  title: 'Work as a team',
  text: 'Give staff their own logins with the right permissions.',
  icon: <PeopleTeamRegular />,
};

/** Where the owner turns the sync on, runs it by hand, and says who else may sign in and what they may do. */
export function SyncShare() {
  return useSettingsReady() ? <Cards /> : null;
}

function Cards() {
  const { enabled, lastSyncedAt, users, roles: customRoles } = useSettings().sync;
  const { user } = useAuth();
  const owner = user && !isStaff(user) ? user : null;

  useEffect(() => {
    const refreshed = owner && withOwnerDetails(users, owner);
    // Nobody asked for it. At a sign-out the owner's phone goes before the page does, and this is refused.
    if (refreshed) void saveSettings({ sync: { users: refreshed } }).catch(() => undefined);
  }, [owner, users]);

  const onlyOwner = owner ? undefined : 'Only the account owner can do this.';
  const whyNot = enabled ? onlyOwner : 'Turn on sync first.';
  const team = { users: owner ? users : asStaffSeeIt(users), roles: allRoles(customRoles), whyNot };
  const whereabouts = { icon: <ShieldCheckmarkRegular />, ...whereBooksLie() };
  // Without a host, sales and stock aren't sent.
  const benefits = isDesktopBuild() ? [UPDATES, TEAMWORK, whereabouts] : [TEAMWORK, whereabouts];
  return (
    <MainWithSide
      side={benefits.map((benefit) => (
        <SectionCard key={benefit.title} {...benefit} />
      ))}
      data-tour="sync-content"
    >
      <SyncCard enabled={enabled} lastSyncedAt={lastSyncedAt} />
      <UsersCard {...team} owner={owner} tellsOwnerOnly={enabled && !owner} />
      <RolesCard {...team} />
    </MainWithSide>
  );
}
