import type { CSSProperties } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';

const useStyles = makeStyles({
  place: { containerType: 'inline-size', width: '100%' },
  text: {
    display: 'block',
    fontWeight: tokens.fontWeightSemibold,
    fontVariantNumeric: 'tabular-nums',
    whiteSpace: 'nowrap',
  },
  card: { color: tokens.colorNeutralForeground1, lineHeight: tokens.lineHeightBase600 },
  row: {},
});

/** The size of an amount that has room enough. */
const LARGEST = { card: tokens.fontSizeBase600, row: tokens.fontSizeBase300 };

/** The width of a figure's letter as a share of its height. */
const LETTER_WIDTH = 0.58;

/** The style of a row of cards whose amounts get one size, the one that the longest of them needs. */
export const figuresAlike = (texts: readonly string[]): CSSProperties =>
  ({ '--longest-figure': Math.max(0, ...texts.map(({ length }) => length)) }) as CSSProperties;

/**
 * The amount of a card, or of a row of a bill. Where it is long it gets smaller, because an amount that is cut off or
 * broken over two lines reads like another one.
 */
export function Figure({ text, color, on = 'card' }: { text: string; color?: string; on?: keyof typeof LARGEST }) {
  const styles = useStyles();
  const letters = `max(var(--longest-figure, 0), ${text.length})`;
  const fontSize = `min(${LARGEST[on]}, 100cqi / ${LETTER_WIDTH} / ${letters})`;
  return (
    <div className={styles.place}>
      <bdi className={mergeClasses(styles.text, styles[on])} style={{ color, fontSize }}>
        {text}
      </bdi>
    </div>
  );
}
