/*
 * Draws the card with the sync switch, the time of the last sync, a button for a sync by hand and
 * whatever the sync has to report. The saved settings come in as props while the live state comes
 * from useSyncStatus, so the card has to draw sensibly before there is a status. Clicks go to the
 * functions of syncActions. The button and the status line need sync to be on, but the list of
 * differences shows either way.
 */
import { Badge, Button, Spinner, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowSyncRegular, CloudSyncRegular } from '@fluentui/react-icons';
import { NoticeBar, formatDateTime, useAction } from '#kit';
import { DIFFERENCES, useSyncStatus } from '#services/sync';
import type { SyncSettings } from '#shared/settings/settings';
import { Caption } from '#kit/page/cards';
import { SectionCard } from './cards';
import { forgetDifferences, runSyncNow, statusLine, toggleSync } from './syncActions';

/**
 * The row is at least 24px high, so it doesn't shrink when the button goes. A long list of
 * differences scrolls within 200px instead of stretching the card.
 */
const useStyles = makeStyles({
  status: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    minHeight: '24px',
  },
  button: { marginInlineStart: 'auto' },
  differences: { maxHeight: '200px', overflowY: 'auto', margin: 0 },
});

export function SyncCard({ enabled, lastSyncedAt }: Pick<SyncSettings, 'enabled' | 'lastSyncedAt'>) {
  const styles = useStyles();
  const { busy, run } = useAction();
  const status = useSyncStatus();
  // Falsy when sync is off, when there is no status yet and when all is well, and then no notice
  // is drawn. A truthy line implies a status, which is why the notice reads status.lastError
  // without a check. Three waiting changes and no error give an info notice.
  const line = enabled && status && statusLine(status);
  // The time of an automatic sync is known to the host alone, so the later of the two times shows.
  const syncedAt = [lastSyncedAt ?? '', status?.lastSuccessAt ?? ''].sort().at(-1);
  // The two times were compared as text, which puts ISO times in UTC in the right order. A missing
  // one counts as '' and sorts first.
  return (
    <SectionCard
      icon={<CloudSyncRegular />}
      title="Enable Sync"
      text="Keep your data mirrored across phones, tablets and computers."
      control={<Switch aria-label="Enable Sync" checked={enabled} onChange={(_, { checked }) => toggleSync(checked)} />}
    >
      <div className={styles.status}>
        <Badge appearance="tint" color={enabled ? 'success' : 'informative'}>
          {enabled ? 'Sync On' : 'Sync Off'}
        </Badge>
        <Caption>
          {enabled
            ? `Last synced: ${formatDateTime(syncedAt)}`
            : 'Turn on sync to share data across your devices and team.'}
        </Caption>
        {enabled && (
          <Button
            className={styles.button}
            size="small"
            icon={busy ? <Spinner size="extra-tiny" aria-hidden /> : <ArrowSyncRegular />}
            disabledFocusable={busy}
            onClick={() => void run(runSyncNow)}
          >
            {busy ? 'Syncing…' : 'Sync Now'}
          </Button>
        )}
      </div>
      {line && <NoticeBar intent={status.lastError ? 'warning' : 'info'}>{line}</NoticeBar>}
      {status && status.differences.length > 0 && <Differences lines={status.differences} />}
    </SectionCard>
  );
}

/** What another till had otherwise stays in sight until somebody has read it. */
function Differences({ lines }: { lines: string[] }) {
  const styles = useStyles();
  const { busy, run } = useAction();
  // Two lines may read the same, so the place serves as the key. The items hold no state that
  // could end up on another line.
  return (
    <NoticeBar
      intent="warning"
      title={DIFFERENCES}
      actions={
        <Button size="small" disabledFocusable={busy} onClick={() => void run(forgetDifferences)}>
          Got it
        </Button>
      }
    >
      <ul className={styles.differences}>
        {lines.map((line, place) => (
          <li key={place}>{line}</li>
        ))}
      </ul>
    </NoticeBar>
  );
}
