import { Button, ProgressBar, Text, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { useState, type ReactNode } from 'react';
import { ensureHistory, useHistory } from '#data/books';
import { NoticeCard } from './NoticeCard';

const useStyles = makeStyles({
  page: { display: 'contents' },
  hidden: { display: 'none' },
  waiting: {
    display: 'grid',
    placeContent: 'center',
    justifyItems: 'center',
    gap: tokens.spacingHorizontalM,
    minHeight: '100%',
    textAlign: 'center',
    // Shows after a delay, because a small shop's history has loaded by then and the notice would only flash.
    animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
    animationDuration: '0.2s',
    animationDelay: '0.25s',
    animationFillMode: 'both',
  },
  bar: { width: 'min(320px, 70cqi)' },
  buttons: { display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: tokens.spacingHorizontalS },
  hint: { color: tokens.colorNeutralForeground3 },
});

interface HistoryGateProps {
  children: ReactNode;
  /** Opens the backups, for a user who may restore one. */
  onRestore?: (() => void) | undefined;
}

/**
 * Shows a page only while the books' history is completely loaded. When the history has to be loaded again, the page is
 * hidden but not removed, so that nothing typed into it is lost.
 */
export function HistoryGate({ children, onRestore }: HistoryGateProps) {
  const styles = useStyles();
  const history = useHistory();
  const isWhole = history.kind === 'whole';
  const [wasShown, setWasShown] = useState(isWhole);
  if (isWhole && !wasShown) setWasShown(true);

  return (
    <>
      {wasShown && <div className={mergeClasses(styles.page, !isWhole && styles.hidden)}>{children}</div>}
      {history.kind === 'failed' && (
        <NoticeCard
          icon={<WarningRegular />}
          title="Your history could not be loaded"
          action={
            <div className={styles.buttons}>
              <Button onClick={() => void ensureHistory()}>Try again</Button>
              {onRestore && (
                <Button appearance="primary" onClick={onRestore}>
                  Restore a backup
                </Button>
              )}
            </div>
          }
        >
          {history.reason}
        </NoticeCard>
      )}
      {(history.kind === 'loading' || history.kind === 'unasked') && (
        <div className={styles.waiting}>
          <Text size={400} weight="semibold">
            Loading your history…
          </Text>
          <ProgressBar
            aria-label="Loading your history"
            className={styles.bar}
            thickness="large"
            max={100}
            value={history.kind === 'loading' ? history.percent : 0}
          />
          <Text className={styles.hint}>The checkout is ready: you can sell meanwhile.</Text>
        </div>
      )}
    </>
  );
}
