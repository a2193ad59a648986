/*
 * Gathers the state of the service, the last sync error and the missing copy of the books, and
 * shows a warning bar for each trouble found. With none of them it renders nothing, and several
 * bars can stand at once. Where the copy is looked for depends on whether the page runs with
 * globalThis.api.
 */
import { Link } from '@fluentui/react-components';
import type { Navigate } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { isDesktopBuild, isNativeMobile } from '#device/build';
import { NoticeBar, inWords, useLoaded } from '#kit';
import { useServiceAway, wayToService } from '#services/account';
import { useSyncStatus } from '#services/sync';
import type { MissingCopy } from '#shared/backup/copies';
import { SIGN_IN_ENDED } from '#shared/sync/status';
import { OWNER_FIRST } from '#shared/sync/tillKey';

const LOOK_AGAIN_MS = 15_000;

/** What the shop has to be warned of, each with the way out. */
export function HomeNotices({ onNavigate }: { onNavigate: Navigate }) {
  const isAway = useServiceAway();
  // A missing status or error becomes an empty text, so the checks below can call endsWith
  // directly. They compare the end alone, so words in front of the known message don't matter.
  const syncError = useSyncStatus()?.lastError ?? '';
  const missingCopy = useLoaded(true, findMissingCopy, LOOK_AGAIN_MS);
  const { canView } = usePermissions();
  // The sign-in notice waits while the service is away, because it says to sign out, which is just
  // what the first notice warns against.
  return (
    <>
      {isAway && (
        // Said before somebody signs out and can't come back.
        <NoticeBar intent="warning" title="The TAVO service can't be reached.">
          Go on selling, but stay signed in{!globalThis.api && ' and keep this page open'}: nobody can sign in until it
          is back. {wayToService()}
        </NoticeBar>
      )}
      {!isAway && syncError.endsWith(SIGN_IN_ENDED) && (
        <NoticeBar intent="warning" title={SIGN_IN_ENDED}>
          What you sell stays on this till, and nothing comes from the others. Sign out and sign in again.
        </NoticeBar>
      )}
      {syncError.endsWith(OWNER_FIRST) && (
        <NoticeBar intent="warning" title="The shop's owner has to sign in here once.">
          {OWNER_FIRST}
        </NoticeBar>
      )}
      {missingCopy && (
        <NoticeBar intent="warning" title={sinceWhen(missingCopy)}>
          {missingCopy.way}{' '}
          {isDesktopBuild() && canView('sync') && (
            <Link inline as="button" onClick={() => onNavigate('backup-computer', 'Backup To Computer')}>
              Backup To Computer
            </Link>
          )}
        </NoticeBar>
      )}
    </>
  );
}

/** Since when no copy of the books would be left if this computer broke. */
function sinceWhen({ since }: MissingCopy): string {
  const here = isDesktopBuild() ? 'computer' : isNativeMobile() ? 'phone' : 'browser';
  // With null there is no earlier copy whose age could be named, so the sentence has no time in
  // it.
  return since === null
    ? `There is no copy of your books outside this ${here}.`
    : `Outside this ${here} there has been no new copy of your books since ${inWords(since)}.`;
}

/**
 * Without globalThis.api the answer comes from a module that is imported on demand, so it isn't
 * loaded here where the bridge exists.
 */
const findMissingCopy = async (): Promise<MissingCopy | null> =>
  globalThis.api ? globalThis.api.backup.findMissingCopy() : (await import('./salesOnlyHere')).findSalesOnlyHere();
