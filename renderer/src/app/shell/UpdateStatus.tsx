/*
 * Shows where the desktop update stands, or nothing when there is no updater or no update. The
 * state from useDesktopUpdate picks the view: a running or finished download shows a progress bar,
 * and other states show a button that calls startDesktopUpdate. The compact flag narrows the bar
 * and leaves the button with its icon only.
 */
import { Button, ProgressBar, Text, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ArrowDownloadRegular } from '@fluentui/react-icons';
import { Tip } from '#kit';
import { startDesktopUpdate, useDesktopUpdate } from '#services/updates/desktopUpdate';

const useStyles = makeStyles({
  progress: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, flexShrink: 0, minWidth: '170px' },
  compactProgress: { minWidth: '60px' },
  bar: { flex: 1 },
  button: { flexShrink: 0 },
});

/** Offers a new version, and shows the progress of its download. */
export function UpdateStatus({ compact }: { compact: boolean }) {
  const styles = useStyles();
  const { updater, updateAvailable, forceUpdate, targetVersion, currentVersion } = useDesktopUpdate();
  if (!updater || !updateAvailable) return null;

  const isDownloaded = updater.state === 'downloaded';
  if (isDownloaded || updater.state === 'downloading') {
    // A finished download counts as 100 whatever progressPercent holds, and one without a figure
    // yet counts as 0. A percent of 42.4 fills the bar to 0.424 and reads "42%".
    const percent = isDownloaded ? 100 : (updater.progressPercent ?? 0);
    const tip = isDownloaded
      ? `Installing version ${targetVersion} and restarting…`
      : `Downloading version ${targetVersion}…`;
    return (
      <Tip content={tip} relationship="description" positioning="below">
        <div role="status" className={mergeClasses(styles.progress, compact && styles.compactProgress)}>
          <ProgressBar thickness="large" value={percent / 100} className={styles.bar} aria-label="Update" />
          <Text size={200}>{isDownloaded ? 'Restarting…' : `${Math.round(percent)}%`}</Text>
        </div>
      </Tip>
    );
  }
  // A forced update gets no button here. Its progress still shows, because the branch above has
  // returned by then.
  if (forceUpdate) return null;
  const tip = `Version ${targetVersion} is available (you have ${currentVersion}). Click to download and install.`;
  return (
    <Tip content={tip} relationship="description" positioning="below">
      <Button
        appearance="primary"
        className={styles.button}
        icon={<ArrowDownloadRegular />}
        aria-label={compact ? 'Update available' : undefined}
        onClick={startDesktopUpdate}
      >
        {!compact && 'Update'}
      </Button>
    </Tip>
  );
}
