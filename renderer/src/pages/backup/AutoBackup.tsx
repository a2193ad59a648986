/*
 * Shows the settings for automatic backups beside a summary of the existing ones, and stores each
 * change at once. Settings, list and the `change` function all come from `useBackups`; no copy is
 * kept here, so the controls show what that hook holds. While there are no settings, the controls
 * are disabled and show stand-by values: off, daily and 5 copies. Whether the program runs with a
 * host decides between a warning and the line about the next backup.
 */
import { useId } from 'react';
import { Badge, Field, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { isDesktopBuild } from '#device/build';
import { EditGate } from '#forms/rights/EditGate';
import { Dropdown, SpinButton, SummaryCard, formatDateTime, notify } from '#kit';
import { AlertTip } from '#kit/page/AlertTip';
import { Caption, CardHead, Panel, Row } from '#kit/page/cards';
import { LinesCard } from '#kit/page/MainWithSide';
import type { HostBackupSettings } from '#shared/backup/backups';
import { BackupPage } from './BackupPage';
import { COPIES_WITHOUT_HOST } from './backups';
import { formatBytes, frequencyLabel, nextBackupLabel, whereCopiesLie } from './texts';
import { useBackups } from './useBackups';

/**
 * Text for the side card only; no backup reads this list.
 */
const BACKUP_INCLUDES = [
  'Parties & customer balances',
  'Items & stock levels',
  'Sales, purchases & payments',
  'Business settings & templates',
];

/**
 * `as const` keeps the values as the literal types "daily" and "weekly" rather than any string.
 */
const FREQUENCIES = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
] as const;

/**
 * Each field asks for 200 pixels and grows from there; when they don't fit side by side, they
 * wrap.
 */
const useStyles = makeStyles({
  fields: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalL, '& > *': { flex: '1 1 200px' } },
});

/** Whether, how often and how many backups the program makes by itself. */
export function AutoBackup() {
  const styles = useStyles();
  // Names both the panel and the switch by the card's title. The switch has no label of its own,
  // so it relies on this.
  const titleId = useId();
  const backups = useBackups();
  const { settings, list, change } = backups;
  const hasHost = isDesktopBuild();

  // The notice waits for `change` and appears only if that succeeded. Without a host it stays away
  // even then, as "turned on" would promise backups that aren't made.
  const turn = async (autoEnabled: boolean): Promise<void> => {
    if ((await change({ autoEnabled })) && hasHost) notify(`Automatic backup turned ${autoEnabled ? 'on' : 'off'}`);
  };
  // Takes numbers from typing and from the spin buttons alike. An emptied field gives
  // `Number('')`, which is 0, and is ignored like 2.5 or the `NaN` of other text, so the stored
  // count stays until a whole number above zero is there.
  const keep = (count: number): void => {
    if (Number.isInteger(count) && count > 0) void change({ retentionCount: count });
  };

  // The frequency can be changed only while automatic backup is on, but the number of copies also
  // while it is off. The badge carries two facts: its text says whether the schedule is on, its
  // colour whether the last backup failed.
  return (
    <BackupPage
      backups={backups}
      side={
        <>
          <SummaryCard
            label="Backup Overview"
            value={formatBytes(list.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0))}
            subs={[
              { label: 'Backups kept', value: String(list.length) },
              { label: 'Frequency', value: frequencyLabel(settings) },
            ]}
          />
          <LinesCard title="What gets backed up" lines={BACKUP_INCLUDES} />
        </>
      }
    >
      {/* Without a host the settings are stored but no backup is ever made, and the owner has to know that. */}
      {!hasHost && (
        <AlertTip
          intent="warning"
          title="No backup is made here"
          detail={`Automatic backup only runs in the desktop app. ${COPIES_WITHOUT_HOST}`}
        />
      )}
      {settings?.lastBackupResult && <LastResult {...settings} />}
      <EditGate module="sync">
        <Panel aria-labelledby={titleId}>
          <CardHead
            title="Automatic Backup"
            titleId={titleId}
            text={`Back up your data on a schedule without lifting a finger. ${whereCopiesLie(settings)}`}
          >
            <Switch
              aria-labelledby={titleId}
              checked={settings?.autoEnabled ?? false}
              disabled={!settings}
              onChange={(_, { checked }) => void turn(checked)}
            />
          </CardHead>
          <div className={styles.fields}>
            <Field label="Backup Frequency">
              <Dropdown
                options={FREQUENCIES}
                value={settings?.frequency === 'weekly' ? 'weekly' : 'daily'}
                disabled={!settings?.autoEnabled}
                onChange={(frequency) => void change({ frequency })}
              />
            </Field>
            <Field label="Backups to Keep">
              <SpinButton
                min={1}
                max={30}
                value={settings?.retentionCount ?? 5}
                disabled={!settings}
                // Stores a typed number at once. `onChange` isn't called while the user types.
                onType={(text) => keep(Number(text))}
                onChange={(_, { value }) => keep(Number(value))}
              />
            </Field>
          </div>
          {hasHost && (
            <Row wrap>
              <Badge appearance="tint" color={settings?.lastBackupResult === 'failed' ? 'danger' : 'success'}>
                {settings?.autoEnabled ? 'Scheduled' : 'Off'}
              </Badge>
              <Caption>Next backup: {nextBackupLabel(settings)}</Caption>
            </Row>
          )}
        </Panel>
      </EditGate>
    </BackupPage>
  );
}

/**
 * Rendered only once there is a result, so whatever isn't "success" is shown as a failure. The
 * time is that of the last attempt, whether it succeeded or not.
 */
function LastResult({ lastBackupResult, lastBackupAt }: HostBackupSettings) {
  const at = formatDateTime(lastBackupAt);
  return lastBackupResult === 'success' ? (
    <AlertTip intent="success" title="Last backup successful" detail={`Your data was last backed up ${at}.`} />
  ) : (
    <AlertTip intent="warning" title="Last backup failed" detail={`The attempt at ${at} failed.`} />
  );
}
