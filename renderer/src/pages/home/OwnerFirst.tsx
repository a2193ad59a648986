import { MessageBar, MessageBarBody, MessageBarTitle } from '@fluentui/react-components';
import { useSyncStatus } from '#services/sync';
import { OWNER_FIRST } from '#shared/sync/tillKey';

/** Tells staff on a computer that may not share the shop's books yet what has to be done. */
export function OwnerFirst() {
  if (!useSyncStatus()?.lastError?.endsWith(OWNER_FIRST)) return null;
  return (
    <MessageBar layout="multiline" intent="warning">
      <MessageBarBody>
        <MessageBarTitle>The shop's owner has to sign in here once.</MessageBarTitle>
        {OWNER_FIRST}
      </MessageBarBody>
    </MessageBar>
  );
}
