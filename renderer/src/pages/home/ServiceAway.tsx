import { MessageBar, MessageBarBody, MessageBarTitle } from '@fluentui/react-components';
import { useServiceAway, wayToService } from '#services/account';
import { useSyncStatus } from '#services/sync';
import { SIGN_IN_ENDED } from '#shared/sync/status';

/**
 * Tells that the account's service is away before somebody signs out and can't come back, and that it no longer takes what
 * is sold here.
 */
export function ServiceAway() {
  const isAway = useServiceAway();
  const hasSignInEnded = useSyncStatus()?.lastError?.endsWith(SIGN_IN_ENDED);
  if (!isAway && !hasSignInEnded) return null;
  return (
    <MessageBar layout="multiline" intent="warning">
      <MessageBarBody>
        <MessageBarTitle>{isAway ? "The TAVO service can't be reached." : SIGN_IN_ENDED}</MessageBarTitle>
        {isAway
          ? `Go on selling, but stay signed in: nobody can sign in until it is back. ${wayToService()}`
          : 'What you sell stays on this till, and nothing comes from the others. Sign out and sign in again.'}
      </MessageBarBody>
    </MessageBar>
  );
}
