/*
 * Shows a warning while the books have no recent copy outside the device. The host looks for one
 * where there is a host; otherwise the browser's own books are checked. Nothing is drawn without a
 * finding, and the link needs both a desktop build and the right to view sync.
 */
import { Link, MessageBar, MessageBarBody, MessageBarTitle } from '@fluentui/react-components';
import type { Navigate } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { isDesktopBuild, isNativeMobile } from '#device/build';
import { inWords, useLoaded } from '#kit';
import type { MissingCopy } from '#shared/backup/copies';

/** Says since when no copy of the books would be left if this computer broke. The link leads to where one is made. */
export function MissingCopyNotice({ onNavigate }: { onNavigate: Navigate }) {
  const missing = useLoaded(true, findMissingCopy, LOOK_AGAIN_MS);
  const { canView } = usePermissions();
  if (!missing) return null;
  return (
    <MessageBar layout="multiline" intent="warning">
      <MessageBarBody>
        <MessageBarTitle>{sentenceOf(missing)}</MessageBarTitle> {missing.way}{' '}
        {isDesktopBuild() && canView('sync') && (
          <Link inline as="button" onClick={() => onNavigate('backup-computer', 'Backup To Computer')}>
            Backup To Computer
          </Link>
        )}
      </MessageBarBody>
    </MessageBar>
  );
}

function sentenceOf({ since }: MissingCopy): string {
  const here = isDesktopBuild() ? 'computer' : isNativeMobile() ? 'phone' : 'browser';
  // A null `since` means no copy at all, so no time may be put into words then.
  return since === null
    ? `There is no copy of your books outside this ${here}.`
    : `Outside this ${here} there has been no new copy of your books since ${inWords(since)}.`;
}

const LOOK_AGAIN_MS = 15_000;

/**
 * The import waits until it is needed, so a page with a host doesn't load that check.
 */
const findMissingCopy = async (): Promise<MissingCopy | null> =>
  globalThis.api ? globalThis.api.backup.findMissingCopy() : (await import('./onlyHere')).findSalesOnlyHere();
