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
    // Over all but the notice of an update, for which the connection is meant to end.
    zIndex: 1_999_999,
  },
  body: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
});

/** A break of less than this passes unseen. */
const PATIENCE_MS = 700;

/** Says that the program doesn't answer, until it does again. */
export function ConnectionNotice() {
  const styles = useStyles();
  const lost = useConnectionState() === 'lost';
  const [shown, setShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setShown(lost), lost ? PATIENCE_MS : 0);
    return () => clearTimeout(timer);
  }, [lost]);
  if (!shown) return null;
  return (
    <MessageBar intent="warning" className={styles.notice} role="status">
      <MessageBarBody className={styles.body}>
        <Spinner size="tiny" />
        The connection to TAVO was lost. It comes back by itself; what you typed stays here.
      </MessageBarBody>
    </MessageBar>
  );
}
