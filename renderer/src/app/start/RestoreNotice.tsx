import { useEffect, useState } from 'react';
import { Button } from '@fluentui/react-components';
import { wasLoadedAnew } from '#device/connection';
import { PlainDialog } from '#kit';

/** After a backup was restored, tells the owner what is still to be done by hand. */
export function RestoreNotice() {
  const [notice, setNotice] = useState<string | null>(null);
  const close = (): void => setNotice(null);
  useEffect(() => {
    // It is for whoever restored the backup.
    if (wasLoadedAnew()) return;
    // If the host can't answer now, the next start asks again.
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
