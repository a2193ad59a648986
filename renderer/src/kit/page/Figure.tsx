import { makeStyles, tokens } from '@fluentui/react-components';

const useStyles = makeStyles({
  place: { containerType: 'inline-size', width: '100%' },
  text: {
    display: 'block',
    color: tokens.colorNeutralForeground1,
    lineHeight: tokens.lineHeightBase600,
    fontWeight: tokens.fontWeightBold,
  },
});

/** A little more than the average letter of an amount is wide, as a share of its height. */
const LETTER_WIDTH = 0.54;

/** The large figure of a card. Where that is narrow, it gets smaller, as an amount in two lines reads like two. */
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
