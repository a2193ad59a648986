import type { CSSProperties } from 'react';
import { makeStyles, mergeClasses, tokens, type GriffelStyle } from '@fluentui/react-components';

const useStyles = makeStyles({
  place: { containerType: 'inline-size', width: 'var(--figure-width, 100%)' },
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
 * Cards with figures on a phone: two side by side, as they would leave no room for the rows one below the other. A last
 * one fills its line, but its figure gets no more room than the others, so that all have one size.
 */
export const FIGURES_IN_PAIRS: GriffelStyle = {
  display: 'grid',
  gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
  gap: tokens.spacingHorizontalS,
  '& > :last-child:nth-child(odd)': { gridColumn: '1 / -1' },
  '& > :last-child:nth-child(odd):not(:first-child)': {
    '--figure-width': `calc(50% - ${tokens.spacingHorizontalL} - ${tokens.strokeWidthThin} - ${tokens.spacingHorizontalS} / 2)`,
  },
};

/** The amount of a card or row. A long one gets smaller: cut off or broken, it would read like another one. */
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
