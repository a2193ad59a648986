import { Tooltip, makeStyles, tokens } from '@fluentui/react-components';
import { WarningFilled } from '@fluentui/react-icons';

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
    <Tooltip content={text} relationship="label" withArrow>
      <WarningFilled role="img" className={styles.sign} />
    </Tooltip>
  );
}
