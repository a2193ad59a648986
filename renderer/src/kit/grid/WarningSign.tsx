/*
 * Puts a filled warning icon in front of a value and hands `text` to `Tip` as the icon's label.
 */
import { makeStyles, tokens } from '@fluentui/react-components';
import { WarningFilled } from '@fluentui/react-icons';
import { Tip } from '../controls/Tip';

/**
 * The 16px icon and its 4px margin add up to the `WARNING_SIGN` of 20 that `contentWidths`
 * reserves.
 */
const useStyles = makeStyles({
  sign: {
    flexShrink: 0,
    width: '16px',
    height: '16px',
    marginInlineEnd: tokens.spacingHorizontalXS,
    color: tokens.colorStatusWarningForeground3,
    cursor: 'help',
  },
});

/** Stands before a cell's value, with what is wrong as its tip. */
export function WarningSign({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <Tip content={text} relationship="label">
      <WarningFilled role="img" className={styles.sign} />
    </Tip>
  );
}
