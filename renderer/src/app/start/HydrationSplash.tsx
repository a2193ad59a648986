/*
 * Draws the start screen: a pulsing glow, the logo within two rings that turn against each other,
 * the name, a bar with a running light and a status line. All movement is CSS animation; there is
 * no state and no timer. The screen therefore shows no real progress and doesn't end by itself:
 * whoever renders it has to take it away.
 */
import { makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { BACKDROP } from './backdrop';
import logo from './logo.png?inline';

/**
 * Covers most of the way early and then settles slowly, which suits the logo's single entrance.
 */
const FAST_OUT = 'cubic-bezier(0.16, 1, 0.3, 1)';
const APPEAR = { from: { opacity: 0, transform: 'translateY(4px)' }, to: { opacity: 1, transform: 'translateY(0)' } };
const TURN = { from: { transform: 'rotate(0deg)' }, to: { transform: 'rotate(360deg)' } };
/**
 * With `both`, the first frame already holds during the delay. Without it the name would be
 * visible for 0.2 s, vanish and only then fade in. The delays stagger the parts; the last one
 * starts at 0.35 s and has fully appeared at 0.85 s.
 */
const appears = (delay: string) =>
  ({ animationName: APPEAR, animationDuration: '0.5s', animationDelay: delay, animationFillMode: 'both' }) as const;
/**
 * Sets only the pace, so each user has to give its own `animationName` beside it.
 */
const forever = (duration: string, timing: string) =>
  ({ animationDuration: duration, animationTimingFunction: timing, animationIterationCount: 'infinite' }) as const;

/**
 * The glow is positioned and comes first, so the parts after it are positioned too and are painted
 * over it. The outer ring reaches 16px past the 128px logo on each side and measures 160px. The
 * name's negative margin takes back the letter spacing after its last letter, which would push it
 * off centre. The running light is 64px wide, 40% of 160px, and travels from -160px to 160px; at
 * both ends it is outside the bar, which clips it, so its jump back isn't seen.
 */
const useStyles = makeStyles({
  root: { ...BACKDROP, zIndex: 100_000, gap: tokens.spacingHorizontalXXL },
  glow: {
    position: 'absolute',
    width: '620px',
    height: '620px',
    borderRadius: '50%',
    backgroundImage: `radial-gradient(circle, ${tokens.colorBrandBackground} 0%, transparent 65%)`,
    animationName: {
      '0%, 100%': { transform: 'scale(1)', opacity: 0.18 },
      '50%': { transform: 'scale(1.08)', opacity: 0.26 },
    },
    ...forever('3.2s', 'ease-in-out'),
  },
  logo: {
    position: 'relative',
    display: 'grid',
    placeItems: 'center',
    width: '128px',
    height: '128px',
    animationName: {
      '0%': { opacity: 0, transform: 'scale(0.75) rotate(-8deg)' },
      '60%': { opacity: 1, transform: 'scale(1.06) rotate(2deg)' },
      '100%': { opacity: 1, transform: 'scale(1) rotate(0deg)' },
    },
    animationDuration: '0.7s',
    animationTimingFunction: FAST_OUT,
    animationFillMode: 'both',
  },
  outerRing: {
    position: 'absolute',
    inset: '-16px',
    borderRadius: '50%',
    border: `1px dashed ${tokens.colorBrandStroke2}`,
    opacity: 0.5,
    animationName: TURN,
    animationDirection: 'reverse',
    ...forever('3s', 'linear'),
  },
  ring: {
    position: 'absolute',
    inset: 0,
    boxSizing: 'border-box',
    borderRadius: '50%',
    border: `3px solid ${tokens.colorNeutralStroke1}`,
    borderTopColor: tokens.colorBrandStroke1,
    animationName: TURN,
    ...forever('1.1s', 'linear'),
  },
  mark: {
    width: '84px',
    height: '84px',
    borderRadius: '50%',
    objectFit: 'cover',
    userSelect: 'none',
    boxShadow: tokens.shadow16,
    animationName: { '0%, 100%': { transform: 'translateY(0)' }, '50%': { transform: 'translateY(-4px)' } },
    ...forever('2.6s', 'ease-in-out'),
  },
  wordmark: {
    position: 'relative',
    fontSize: tokens.fontSizeHero700,
    lineHeight: '36px',
    fontWeight: tokens.fontWeightSemibold,
    letterSpacing: '0.14em',
    marginInlineEnd: '-0.14em',
    ...appears('0.2s'),
  },
  bar: {
    position: 'relative',
    width: '160px',
    height: '3px',
    borderRadius: tokens.borderRadiusMedium,
    overflow: 'hidden',
    backgroundColor: tokens.colorNeutralStroke1,
    ...appears('0.3s'),
  },
  highlight: {
    width: '40%',
    height: '100%',
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: tokens.colorBrandBackground,
    animationName: { from: { transform: 'translateX(-160px)' }, to: { transform: 'translateX(160px)' } },
    ...forever('1.3s', 'ease-in-out'),
  },
  status: {
    position: 'relative',
    ...typographyStyles.body1,
    color: tokens.colorNeutralForeground3,
    ...appears('0.35s'),
  },
});

/** Covers the window while the books load and the shell beneath it settles. */
export function HydrationSplash() {
  const styles = useStyles();
  // `decoding="sync"` asks the browser to paint the logo together with the rest instead of a
  // moment later.
  return (
    <div className={styles.root}>
      <div className={styles.glow} />
      <div className={styles.logo}>
        <div className={styles.outerRing} />
        <div className={styles.ring} />
        <img src={logo} alt="TAVO" decoding="sync" draggable={false} className={styles.mark} />
      </div>
      <div className={styles.wordmark}>TAVO</div>
      <div className={styles.bar}>
        <div className={styles.highlight} />
      </div>
      <div role="status" className={styles.status}>
        Starting up…
      </div>
    </div>
  );
}
