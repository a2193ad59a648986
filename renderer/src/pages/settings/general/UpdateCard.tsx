/*
 * Shows the updater's state and offers the one action that fits it: restart once an update is
 * downloaded, otherwise check. The status comes from `useUpdateStatus`, which reads it once and
 * then follows the service's change events, so the buttons never set it themselves. Both buttons
 * and the forced restart go through the same `useAction`, whose `busy` flag disables the buttons.
 */
import { useEffect, useState } from 'react';
import { Button, ProgressBar } from '@fluentui/react-components';
import { ArrowClockwiseRegular, ArrowSyncRegular } from '@fluentui/react-icons';
import { ConfirmDialog, SettingRow, notify, useAction, useTarget } from '#kit';
import { autoUpdateService } from '#services/updates/autoUpdateService';
import type { AutoUpdateStatus } from '#shared/updates/status';
import { Card } from '../parts/layout';
import { updateCaption } from './updateCaption';

/** Shown only if this copy of the program can update itself. */
export function UpdateCard() {
  const status = useUpdateStatus();
  const { busy, run } = useAction();
  const question = useTarget();
  // The status is undefined until the first answer or event, so nothing is drawn before then. The
  // return has to stay below the hooks, which React needs in the same order at each render.
  if (!status || status.state === 'unsupported') return null;

  // The first attempt is made with `force` false. If an active sale blocks it, the dialog opens,
  // and confirming that calls this again with true.
  const install = async (force: boolean): Promise<void> => {
    const { blockedByActiveSale } = await autoUpdateService.installNow(force);
    if (blockedByActiveSale) question.show();
  };
  // A percentage of null means no bar, while 0 still draws an empty one. The bar runs from 0 to 1,
  // so 45 becomes 0.45.
  const { state, progressPercent } = status;
  return (
    <Card title="Software Update">
      <SettingRow label={`TAVO v${status.currentVersion}`} sub={updateCaption(status)}>
        {state === 'downloaded' ? (
          <Button
            appearance="primary"
            icon={<ArrowClockwiseRegular />}
            disabledFocusable={busy}
            onClick={() => void run(() => install(false))}
          >
            Restart Now
          </Button>
        ) : (
          <Button
            appearance="outline"
            icon={<ArrowSyncRegular />}
            disabledFocusable={busy || state === 'checking' || state === 'downloading'}
            onClick={() => void run(check)}
          >
            Check for Updates
          </Button>
        )}
      </SettingRow>
      {state === 'downloading' && progressPercent !== null && (
        <ProgressBar aria-label="Download" value={progressPercent / 100} />
      )}
      <ConfirmDialog
        {...question.dialog}
        title="Restart and update now?"
        message="You have an unsaved sale in progress (in this window or the TAVO window). Restarting now to install the update will lose it. Restart anyway?"
        confirmLabel="Restart Anyway"
        onConfirm={() => void run(() => install(true))}
      />
    </Card>
  );
}

function useUpdateStatus(): AutoUpdateStatus | undefined {
  const [status, setStatus] = useState<AutoUpdateStatus>();
  useEffect(() => {
    // A failed reading is swallowed: the status stays undefined and the card hidden until a change
    // event brings one.
    autoUpdateService.status().then(setStatus, () => undefined);
    // What `onChanged` returns serves as the effect's cleanup, ending the subscription when the
    // card goes away.
    return autoUpdateService.onChanged(setStatus);
  }, []);
  return status;
}

/**
 * Finding an update starts its download at once, without a second click. The other two outcomes
 * only show a notice.
 */
async function check(): Promise<void> {
  const { state, error } = await autoUpdateService.check();
  if (state === 'available') await autoUpdateService.download();
  else if (state === 'up-to-date') notify("You're on the latest version");
  else if (state === 'error') notify({ title: error || 'Could not check for updates', intent: 'error' });
}
