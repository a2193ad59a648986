/*
 * Hides the window behind a notice while the desktop update reports that it is installing, and
 * draws nothing at other times. It keeps no state of its own: the hook supplies both the flag and
 * the version.
 */
import { Spinner, Text, Title3, makeStyles, tokens } from '@fluentui/react-components';
import { useDesktopUpdate } from '#services/updates/desktopUpdate';
import { BACKDROP } from './backdrop';

/**
 * Within one stacking context this lies above the sign-out cover, whose layer is 100,000.
 */
const useStyles = makeStyles({
  root: {
    ...BACKDROP,
    zIndex: 2_000_000,
    gap: tokens.spacingHorizontalXL,
    padding: tokens.spacingHorizontalL,
    textAlign: 'center',
  },
  text: { maxWidth: '360px', color: tokens.colorNeutralForeground2 },
});

/** Covers every window while an update installs, so that nobody enters anything. */
export function UpdateInstallingOverlay() {
  const styles = useStyles();
  // Without a version the title ends after the program's name.
  const { installing, targetVersion } = useDesktopUpdate();
  if (!installing) return null;
  return (
    <div role="alert" className={styles.root}>
      <Spinner size="huge" />
      <Title3 align="center">Updating TAVO{targetVersion && ` to version ${targetVersion}`}</Title3>
      <Text align="center" dir="auto" className={styles.text}>
        Please wait — TAVO is installing the update and will restart automatically. This only takes a moment; do not
        close or restart your computer.
      </Text>
    </div>
  );
}
