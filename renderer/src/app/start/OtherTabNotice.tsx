import { Text, Title3, makeStyles, tokens } from '@fluentui/react-components';
import { useIsOtherTabOpen } from '#device/database/onlyTab';
import { BACKDROP } from './backdrop';

const useStyles = makeStyles({
  root: {
    ...BACKDROP,
    // Above `HydrationSplash`, which this tab shows while it waits.
    zIndex: 100_001,
    gap: tokens.spacingVerticalL,
    padding: tokens.spacingHorizontalL,
  },
  text: { maxWidth: '420px', color: tokens.colorNeutralForeground2 },
});

/** Covers a tab that has to wait for the one that has the shop's data. */
export function OtherTabNotice() {
  const styles = useStyles();
  if (!useIsOtherTabOpen()) return null;
  return (
    <div role="status" className={styles.root}>
      <Title3 as="h1">TAVO is open in another tab</Title3>
      <Text align="center" className={styles.text}>
        Only one tab at a time can work with the shop's data. Go on there, or close it: this one then opens by itself.
      </Text>
    </div>
  );
}
