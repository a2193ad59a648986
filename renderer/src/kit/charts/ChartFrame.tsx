import type { ReactNode } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';

interface ChartFrameProps {
  ariaLabel: string;
  /** The labels of the value axis, each with its distance from the top as a CSS length. */
  ticks: readonly { text: string; top: string }[];
  children: ReactNode;
}

const useStyles = makeStyles({
  chart: { display: 'flex', width: '100%', height: '100%', minWidth: 0, color: tokens.colorNeutralForeground3 },
  axis: { position: 'relative', flexShrink: 0 },
  tick: {
    position: 'absolute',
    insetInlineEnd: '8px',
    translate: '0 -50%',
    fontSize: tokens.fontSizeBase100,
    whiteSpace: 'nowrap',
  },
  // A hover card finds the edges of the plot by container units.
  plot: {
    position: 'relative',
    flex: '1 1 0',
    minWidth: 0,
    containerType: 'inline-size',
    fontSize: tokens.fontSizeBase100,
  },
});

/** A value axis, and the box beside it that a chart draws in. Charts run from left to right in every language. */
export function ChartFrame({ ariaLabel, ticks, children }: ChartFrameProps) {
  const styles = useStyles();
  const longest = Math.max(...ticks.map(({ text }) => text.length));
  return (
    <div role="img" aria-label={ariaLabel} dir="ltr" className={styles.chart}>
      <div className={styles.axis} style={{ width: `calc(${longest}ch + 8px)` }}>
        {ticks.map(({ text, top }, index) => (
          <span key={index} className={styles.tick} style={{ top }} data-chart="tick">
            {text}
          </span>
        ))}
      </div>
      <div className={styles.plot}>{children}</div>
    </div>
  );
}
