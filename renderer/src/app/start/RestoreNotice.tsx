import { useEffect, useState } from 'react';
import { Button } from '@fluentui/react-components';
import { PlainDialog } from '#kit';

/** Tells the owner what a restored shop still needs, once it runs. */
export function RestoreNotice() {
  const [notice, setNotice] = useState<string | null>(null);
  const close = (): void => setNotice(null);
  useEffect(() => {
    // If the host can't say now, the next start asks again.
    globalThis.api?.backup.takeNotice().then(setNotice, () => undefined);
  }, []);
  return (
    <PlainDialog
      open={notice !== null}
      onOpenChange={close}
      title="Your backup is restored"
      actions={
        <Button appearance="primary" onClick={close}>
          OK
        </Button>
      }
    >
      {notice}
    </PlainDialog>
  );
}
