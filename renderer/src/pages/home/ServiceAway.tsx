import { MessageBar, MessageBarBody, MessageBarTitle } from '@fluentui/react-components';
import { useServiceAway, wayToService } from '#services/account';

/** Tells that the account's service is away before somebody signs out and can't come back. */
export function ServiceAway() {
  if (!useServiceAway()) return null;
  return (
    <MessageBar layout="multiline" intent="warning">
      <MessageBarBody>
        <MessageBarTitle>The TAVO service can't be reached.</MessageBarTitle>
        Go on selling, but stay signed in: nobody can sign in until it is back. {wayToService()}
      </MessageBarBody>
    </MessageBar>
  );
}
