/*
 * Shows whether a Google Drive account is connected, and lets a connected one switch auto-backup
 * or be disconnected. The connection lives in the settings store: both components read it through
 * `useSettings`, and `setDrive` writes it. Connect Account and Backup Now start no transfer; they
 * put the text of `whyNotToDrive` into the state of `BackupDrive`, which shows it as a warning
 * above the panel.
 */
import { useState } from 'react';
import { Badge, Button, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { CheckmarkCircleRegular, CloudArrowUpRegular } from '@fluentui/react-icons';
import { isDesktopBuild } from '#device/build';
import { setDrive, useSettings } from '#data/settings/settingsStore';
import { EditGate } from '#forms/rights/EditGate';
import { ConfirmDialog, LINE, TONES, formatDateTime, notify } from '#kit';
import { AlertTip } from '#kit/page/AlertTip';
import { Caption, CardHead, Panel, Row } from '#kit/page/cards';
import { LinesCard } from '#kit/page/MainWithSide';
import { BackupPage } from './BackupPage';

const DRIVE_BENEFITS = [
  'Your backup stays off this computer, in your own Google account',
  'Automatic uploads run daily once connected — no manual steps',
  'Restore to any device just by signing in to the same account',
];

/** Uploads to Google Drive aren't built yet. An owner must not rely on a backup that doesn't exist. */
const whyNotToDrive = (): string =>
  isDesktopBuild()
    ? "Google Drive backup isn't available in this build yet. Use Backup To Computer."
    : 'Google Drive backup is only available in the desktop app.';

/**
 * `more` draws a line above each section of a connected account. The red of `disconnect` is bound
 * to `:enabled`, so a disabled button would keep its usual colour.
 */
const useStyles = makeStyles({
  texts: { flex: '1 1 0', minWidth: 0 },
  more: {
    paddingTop: tokens.spacingVerticalM,
    borderTop: LINE,
  },
  label: { fontWeight: tokens.fontWeightSemibold },
  disconnect: { ':enabled': { color: TONES.red } },
});

/** The connection to the shop's Google Drive. */
export function BackupDrive() {
  const { connected, accountEmail } = useSettings().drive;
  // Two states, because each warning has its own title and both may be visible at once. Nothing
  // resets them, so a warning stays while the page is mounted, and clicking again just sets the
  // same text.
  const [connectFailure, setConnectFailure] = useState<string>();
  const [backupFailure, setBackupFailure] = useState<string>();
  // The heading is the account's address only while connected. A connected account whose
  // `accountEmail` is null or empty falls back to "Google Drive", so the heading is never blank.
  return (
    <BackupPage side={<LinesCard title="Why back up to Drive" lines={DRIVE_BENEFITS} />}>
      {connectFailure && <AlertTip intent="warning" title="Couldn't connect" detail={connectFailure} />}
      {backupFailure && <AlertTip intent="warning" title="Backup failed" detail={backupFailure} />}
      <EditGate module="sync">
        <Panel>
          <CardHead
            icon={<CloudArrowUpRegular />}
            color="brand"
            title={(connected && accountEmail) || 'Google Drive'}
            text={connected ? 'Account connected' : 'Connect your account to back up to Drive.'}
          >
            {connected ? (
              <Badge appearance="tint" color="success" icon={<CheckmarkCircleRegular />}>
                Connected
              </Badge>
            ) : (
              <Button appearance="primary" onClick={() => setConnectFailure(whyNotToDrive())}>
                Connect Account
              </Button>
            )}
          </CardHead>
          {connected && <Connection onBackup={() => setBackupFailure(whyNotToDrive())} />}
        </Panel>
      </EditGate>
    </BackupPage>
  );
}

/** The settings of a connected account. Only stored settings of another build may hold one. */
function Connection({ onBackup }: { onBackup: () => void }) {
  // Rendered only while `connected` is true, so it needs no state for a missing account.
  // `onBackup` comes from the parent because the warning it sets is shown there, outside this
  // panel.
  const styles = useStyles();
  const { auto, lastBackupAt } = useSettings().drive;
  // The Disconnect button only sets this. The connection is given up when the dialog is confirmed.
  const [isAsking, setAsking] = useState(false);

  // The switch is controlled by the stored `auto`, so it moves because the store changes and not
  // because of the click itself. Only the changed field is handed over.
  const turn = (on: boolean): void => {
    setDrive({ auto: on });
    notify(`Drive auto-backup turned ${on ? 'on' : 'off'}`);
  };
  const disconnect = (): void => {
    // `auto` is turned off along with the account; otherwise an account connected later would
    // start with automatic uploads already on. Once `connected` is false the parent stops
    // rendering this component, including the dialog that called this.
    setDrive({ connected: false, accountEmail: null, auto: false });
    notify('Google Drive disconnected');
  };

  return (
    <>
      <Row className={styles.more}>
        <div className={styles.texts}>
          <div className={styles.label}>Auto-backup to Drive</div>
          <Caption>Upload a fresh copy every day automatically.</Caption>
        </div>
        <Switch aria-label="Auto-backup to Drive" checked={auto} onChange={(_, { checked }) => turn(checked)} />
      </Row>
      <Row wrap className={styles.more}>
        <div className={styles.texts}>Last Drive backup: {formatDateTime(lastBackupAt)}</div>
        <Button appearance="primary" onClick={onBackup}>
          Backup Now
        </Button>
      </Row>
      <Row wrap className={styles.more}>
        <div className={styles.texts}>
          <Caption>Disconnecting stops future automatic uploads. Existing backups in Drive are kept.</Caption>
        </div>
        <Button appearance="subtle" className={styles.disconnect} onClick={() => setAsking(true)}>
          Disconnect
        </Button>
      </Row>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="Disconnect Google Drive?"
        message="Automatic backups to Drive will stop. You can reconnect any time."
        confirmLabel="Disconnect"
        onConfirm={disconnect}
      />
    </>
  );
}
