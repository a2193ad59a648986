/*
 * Offers one button that puts the settings back to their defaults after a confirmation. The button
 * only opens the dialog; confirming it starts `reset`, whose promise passes first through the
 * failure notice and then through the success notice. The dialog text states what is kept, so it
 * has to be changed together with the list of exceptions given to `resetSettings`.
 */
import { Button } from '@fluentui/react-components';
import { ArrowResetRegular } from '@fluentui/react-icons';
import { resetSettings } from '#data/settings/settingsStore';
import { ConfirmDialog, SettingRow, useTarget, notifyWhenDone, notifyWhenFailed } from '#kit';
import { applyBusinessDetails, getSession } from '#services/account';
import { Card } from '../parts/layout';

export function ResetCard() {
  const question = useTarget();
  return (
    <Card title="Reset">
      <SettingRow
        label="Reset to Defaults"
        sub="Restore every setting — appearance, print, transaction, taxes and more — to its original default"
      >
        <Button appearance="outline" icon={<ArrowResetRegular />} onClick={() => question.show()}>
          Reset to Defaults
        </Button>
      </SettingRow>
      <ConfirmDialog
        {...question.dialog}
        title="Reset all settings?"
        message={
          <>
            <span>
              This restores every setting in the app to its default value. Your business data (parties, items,
              transactions) is not affected. This can’t be undone.
            </span>
            <span>
              The tax-authority keys and the business profile are reset too, except the name, address, phone and e-mail
              in your account. The backup settings and the staff with their roles are kept.
            </span>
          </>
        }
        confirmLabel="Reset to Defaults"
        busyLabel="Resetting…"
        onConfirm={() =>
          notifyWhenDone(notifyWhenFailed(reset(), 'Could not reset settings'), 'Settings restored to defaults')
        }
      />
    </Card>
  );
}

/**
 * The order matters: the account details go on top of the defaults, so they are applied only once
 * the reset has finished. If `resetSettings` rejects, they are not applied and the failure notice
 * appears.
 */
async function reset(): Promise<void> {
  // The backup settings are kept: resetting them to 5 archives would make the next backup delete all older ones.
  await resetSettings(['backup', 'sync']);
  // Without this, receipts would say "My Business" until the next sign-in.
  applyBusinessDetails(getSession());
}
