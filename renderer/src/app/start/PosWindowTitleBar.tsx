/*
 * Draws the checkout window's title bar, with the name on the left, the clock and the window's
 * buttons on the right. It holds no state of its own: one hook supplies the controls for the
 * buttons, another the time and date.
 */
import { makeStyles, tokens } from '@fluentui/react-components';
import { BuildingShopFilled } from '@fluentui/react-icons';
import { CaptionButtons, ONE_LINE, useWindowControls, windowUpTo } from '#kit';
import { WINDOW_BAR } from '../shell/windowBar';
import { useLiveClock } from './clock';

/**
 * When the window narrows, the empty space gives way first, down to 12px, and the names may shrink
 * to 52px, while icon and clock keep their size. The date disappears under the `windowUpTo(480)`
 * rule. Tabular figures are equally wide, so the time doesn't shift as its digits change.
 */
const useStyles = makeStyles({
  bar: { ...WINDOW_BAR, paddingInlineStart: tokens.spacingHorizontalL },
  icon: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '30px',
    height: '30px',
    borderRadius: tokens.borderRadiusXLarge,
    fontSize: tokens.fontSizeBase400,
    color: tokens.colorNeutralForegroundOnBrand,
    backgroundColor: tokens.colorBrandBackground,
  },
  names: { minWidth: '52px' },
  title: {
    ...ONE_LINE,
    fontSize: tokens.fontSizeBase300,
    lineHeight: '20px',
    fontWeight: tokens.fontWeightSemibold,
    letterSpacing: '0.04em',
  },
  subtitle: {
    ...ONE_LINE,
    fontSize: tokens.fontSizeBase200,
    lineHeight: '16px',
    color: tokens.colorNeutralForeground3,
  },
  space: { flex: 1, minWidth: '12px' },
  clock: {
    display: 'flex',
    alignItems: 'baseline',
    gap: tokens.spacingHorizontalS,
    flexShrink: 0,
    whiteSpace: 'nowrap',
    marginInlineEnd: tokens.spacingHorizontalL,
  },
  time: { fontSize: tokens.fontSizeBase400, fontWeight: tokens.fontWeightSemibold, fontVariantNumeric: 'tabular-nums' },
  date: {
    fontSize: tokens.fontSizeBase200,
    color: tokens.colorNeutralForeground3,
    [windowUpTo(480)]: { display: 'none' },
  },
});

/**
 * Each new time from the clock hook renders only this bar again, not the checkout beside it. The
 * clock's `dir="ltr"` keeps the time before the date in a right-to-left layout too.
 */
export function PosWindowTitleBar() {
  const styles = useStyles();
  const controls = useWindowControls();
  const { time, date } = useLiveClock();
  return (
    <header className={styles.bar}>
      <div className={styles.icon}>
        <BuildingShopFilled />
      </div>
      <div className={styles.names}>
        <div className={styles.title}>TAVO</div>
        <div className={styles.subtitle}>Fast checkout · scan or search to add items</div>
      </div>
      <div className={styles.space} />
      <div className={styles.clock} dir="ltr">
        <span className={styles.time}>{time}</span>
        <span className={styles.date}>{date}</span>
      </div>
      <CaptionButtons controls={controls} />
    </header>
  );
}
