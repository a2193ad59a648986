import { MessageBar, MessageBarBody, Spinner, makeStyles, tokens } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import { useConnectionState } from '#device/connection';

const useStyles = makeStyles({
  notice: {
    position: 'fixed',
    insetBlockStart: tokens.spacingVerticalS,
    insetInline: 0,
    marginInline: 'auto',
    maxWidth: '560px',
    width: 'calc(100% - 32px)',
    // Above everything but `UpdateInstallingOverlay`: during an update the connection is expected to end.
    zIndex: 1_999_999,
  },
  body: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
});

/** A lost connection that returns within this time isn't mentioned. */
const PATIENCE_MS = 700;
/** After this time the host has probably stopped, and the notice says how to start it again. */
const GONE_MS = 10_000;

const COMES_BACK = 'The connection to TAVO was lost. It comes back by itself; what you typed stays here.';
const START_AGAIN =
  "TAVO doesn't answer. If it has stopped, start it again and open the address that its terminal then shows. Open sales and documents wait there.";

/** Says that the host doesn't answer, for as long as that lasts. */
export function ConnectionNotice() {
  const styles = useStyles();
  const lost = useConnectionState() === 'lost';
  const [notice, setNotice] = useState<string>();
  useEffect(() => {
    if (!lost) return undefined;
    const timers = [
      setTimeout(() => setNotice(COMES_BACK), PATIENCE_MS),
      setTimeout(() => setNotice(START_AGAIN), GONE_MS),
    ];
    return () => {
      timers.forEach(clearTimeout);
      setNotice(undefined);
    };
  }, [lost]);
  if (!notice) return null;
  return (
    <MessageBar intent="warning" className={styles.notice} role="status">
      <MessageBarBody className={styles.body}>
        <Spinner size="tiny" />
        {notice}
      </MessageBarBody>
    </MessageBar>
  );
}
