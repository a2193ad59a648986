import { makeStyles, tokens } from '@fluentui/react-components';

const useStyles = makeStyles({
  place: { containerType: 'inline-size', width: '100%' },
  text: {
    display: 'block',
    color: tokens.colorNeutralForeground1,
    lineHeight: tokens.lineHeightBase600,
    fontWeight: tokens.fontWeightSemibold,
  },
});

/** The width of a letter as a share of its height, a little more than the average in an amount. */
const LETTER_WIDTH = 0.54;

/**
 * The large amount on a card. On a narrow card it gets smaller, because an amount that is broken over two lines reads
 * like two amounts.
 */
export function Figure({ text, color }: { text: string; color?: string }) {
  const styles = useStyles();
  const fitting = `calc(100cqi / ${text.length * LETTER_WIDTH})`;
  const fontSize = `clamp(${tokens.fontSizeBase300}, ${fitting}, ${tokens.fontSizeBase600})`;
  return (
    <div className={styles.place}>
      <span className={styles.text} style={{ color, fontSize }}>
        {text}
      </span>
    </div>
  );
}
