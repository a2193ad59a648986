import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { CARD, LINE } from '../theme/card';

interface HoverCardProps {
  label: string;
  value: string;
  color: string;
  /** The point that the card tells of, in percent of the box around it. */
  across: number;
  down: number;
  /** Pixels between the card and a point below it. */
  lift: number;
}

/** A point this near the top, in percent, has no room for the card above it. */
const TOP_BAND_PCT = 22;
const DROP_PX = 16;

const GLIDE = {
  transitionDuration: '0.12s',
  '@media (prefers-reduced-motion: reduce)': { transitionProperty: 'none' },
} as const;

const useStyles = makeStyles({
  place: { ...GLIDE, position: 'absolute', transitionProperty: 'inset', pointerEvents: 'none' },
  card: {
    ...GLIDE,
    position: 'absolute',
    boxSizing: 'border-box',
    width: 'max-content',
    minWidth: '108px',
    maxWidth: 'min(280px, 100cqw)',
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalM}`,
    ...CARD,
    boxShadow: tokens.shadow8,
    fontSize: tokens.fontSizeBase200,
    overflowWrap: 'anywhere',
    transitionProperty: 'transform',
  },
  // The corner of a square that stands half out of the card's edge.
  arrow: {
    position: 'absolute',
    boxSizing: 'border-box',
    width: '9px',
    height: '9px',
    translate: '-50% -50%',
    rotate: '45deg',
    backgroundColor: tokens.colorNeutralBackground1,
  },
  up: { borderTop: LINE, borderLeft: LINE },
  down: { borderBottom: LINE, borderRight: LINE },
  value: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalSNudge,
    color: tokens.colorNeutralForeground1,
    fontSize: tokens.fontSizeBase300,
    fontWeight: tokens.fontWeightSemibold,
  },
  dot: { flexShrink: 0, width: '8px', height: '8px', borderRadius: tokens.borderRadiusCircular },
});

/** Names the point under the pointer. It is centred on the point, as far as the sides of the plot allow. */
export function HoverCard({ label, value, color, across, down, lift }: HoverCardProps) {
  const styles = useStyles();
  const [toStart, toEnd] = [`${-across}cqw`, `${100 - across}cqw`];
  const hangs = down < TOP_BAND_PCT;
  const drop = hangs ? `${DROP_PX}px` : `calc(-100% - ${lift}px)`;
  return (
    <div className={styles.place} style={{ left: `${across}%`, top: `${down}%` }}>
      <div
        className={styles.card}
        style={{ transform: `translate(clamp(${toStart}, -50%, ${toEnd} - 100%), ${drop})` }}
        data-chart="card"
      >
        <div dir="auto">{label}</div>
        <div className={styles.value}>
          <span className={styles.dot} style={{ backgroundColor: color }} />
          {value}
        </div>
      </div>
      <span
        className={mergeClasses(styles.arrow, hangs ? styles.up : styles.down)}
        style={{ left: `clamp(${toStart} + 10px, 0px, ${toEnd} - 10px)`, top: hangs ? DROP_PX : -lift }}
      />
    </div>
  );
}
