import { makeStyles, tokens } from '@fluentui/react-components';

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

const useStyles = makeStyles({
  card: {
    position: 'absolute',
    boxSizing: 'border-box',
    width: 'max-content',
    minWidth: '108px',
    maxWidth: 'min(280px, 100%)',
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalMNudge}`,
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`,
    borderRadius: tokens.borderRadiusLarge,
    backgroundColor: tokens.colorNeutralBackground1,
    boxShadow: tokens.shadow8,
    fontSize: tokens.fontSizeBase200,
    overflowWrap: 'anywhere',
    pointerEvents: 'none',
    transitionProperty: 'inset, transform',
    transitionDuration: '0.12s',
    '@media (prefers-reduced-motion: reduce)': { transitionProperty: 'none' },
  },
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
  const sideways = `clamp(${-across}cqw, -50%, ${100 - across}cqw - 100%)`;
  const away = down < TOP_BAND_PCT ? `${DROP_PX}px` : `calc(-100% - ${lift}px)`;
  return (
    <div
      className={styles.card}
      style={{ left: `${across}%`, top: `${down}%`, transform: `translate(${sideways}, ${away})` }}
      data-chart="card"
    >
      <div dir="auto">{label}</div>
      <div className={styles.value}>
        <span className={styles.dot} style={{ backgroundColor: color }} />
        {value}
      </div>
    </div>
  );
}
