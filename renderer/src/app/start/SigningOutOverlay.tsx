import { Spinner, Title3, makeStyles, tokens } from '@fluentui/react-components';
import { focusOn } from '#kit';
import { useAuth } from '#services/account';
import { BACKDROP } from './backdrop';

const useStyles = makeStyles({ root: { ...BACKDROP, zIndex: 100_000, gap: tokens.spacingHorizontalXL } });

/** Covers the page of somebody who has pressed "Sign out" and gone. The last sync may take a while. */
export function SigningOutOverlay() {
  const styles = useStyles();
  if (!useAuth().isLeaving) return null;
  return (
    // What the next person types must not reach the page.
    <div role="status" tabIndex={-1} ref={focusOn} className={styles.root}>
      <Spinner size="huge" />
      <Title3>Signing out…</Title3>
    </div>
  );
}
