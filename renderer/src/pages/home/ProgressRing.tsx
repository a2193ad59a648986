/*
 * Draws a share in percent as a ring, with the figure written in its middle. Two circles of the
 * same geometry lie on each other: a grey track, and over it an arc whose single dash is shifted
 * to show the share.
 */
import { makeStyles, tokens } from '@fluentui/react-components';

const useStyles = makeStyles({
  ring: { position: 'relative', display: 'grid', placeItems: 'center', flexShrink: 0 },
  circles: { position: 'absolute', inset: 0, fill: 'none', rotate: '-90deg' },
  arc: {
    transition: 'stroke-dashoffset 400ms ease',
    '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
  },
  percent: { fontSize: tokens.fontSizeBase400, fontWeight: tokens.fontWeightSemibold },
});

const SIZE = 84;
const STROKE = 8;
/**
 * A stroke lies half on each side of its path, so 38 + 4 just reaches the edge at 42 and nothing
 * is cut off.
 */
const RADIUS = (SIZE - STROKE) / 2;
/**
 * The one dash is as long as the whole ring, about 238.8. At 25 percent it is shifted by three
 * quarters of that, about 179.1, which leaves a quarter visible.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;
const CIRCLE = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, strokeWidth: STROKE };

/** A circle that closes clockwise from twelve o'clock. */
export function ProgressRing({ percent }: { percent: number }) {
  const styles = useStyles();
  return (
    <div className={styles.ring} style={{ width: SIZE, height: SIZE }}>
      <svg className={styles.circles} viewBox={`0 0 ${SIZE} ${SIZE}`} aria-hidden>
        <circle {...CIRCLE} stroke={tokens.colorNeutralBackground5} />
        <circle
          {...CIRCLE}
          className={styles.arc}
          stroke={tokens.colorCompoundBrandBackground}
          strokeLinecap="round"
          strokeDasharray={CIRCUMFERENCE}
          strokeDashoffset={CIRCUMFERENCE * (1 - percent / 100)}
        />
      </svg>
      <span className={styles.percent}>{percent}%</span>
    </div>
  );
}
