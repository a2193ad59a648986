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

interface ProgressRingProps {
  percent: number;
  /** In pixels. */
  size?: number;
  stroke?: number;
}

/** A circle that closes clockwise from twelve o'clock. */
export function ProgressRing({ percent, size = 110, stroke = 9 }: ProgressRingProps) {
  const styles = useStyles();
  const radius = (size - stroke) / 2;
  const circumference = 2 * Math.PI * radius;
  const circle = { cx: size / 2, cy: size / 2, r: radius, strokeWidth: stroke };
  return (
    <div className={styles.ring} style={{ width: size, height: size }}>
      <svg className={styles.circles} viewBox={`0 0 ${size} ${size}`} aria-hidden>
        <circle {...circle} stroke={tokens.colorNeutralBackground5} />
        <circle
          {...circle}
          className={styles.arc}
          stroke={tokens.colorCompoundBrandBackground}
          strokeLinecap="round"
          strokeDasharray={circumference}
          strokeDashoffset={circumference * (1 - percent / 100)}
        />
      </svg>
      <span className={styles.percent}>{percent}%</span>
    </div>
  );
}
