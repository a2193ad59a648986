/*
 * Draws the decorative half of the two-column frame: a mark, one headline and a short list of
 * selling points over a gradient. It takes no props and keeps no state, so it renders the same
 * content each time. Only the window's width changes its looks, through the keys that windowUpTo
 * gives: it first gets tighter, then disappears altogether.
 */
import { makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import {
  ArrowSyncRegular,
  BuildingShopFilled,
  DataTrendingRegular,
  ShieldCheckmarkRegular,
} from '@fluentui/react-icons';
import { windowUpTo } from '#kit';

/**
 * The text doubles as the React key of its row, so two entries must not share the same one.
 */
const FEATURES = [
  { icon: <ShieldCheckmarkRegular />, text: 'Bank-grade encrypted sessions over HTTPS' },
  { icon: <ArrowSyncRegular />, text: 'Real-time sync across POS, mobile and web' },
  { icon: <DataTrendingRegular />, text: 'Live sales, inventory & cash-flow insights' },
];

/**
 * Padding and headline size both hang on this one value, so they change at the same width.
 */
const NARROWER = windowUpTo(1179);

/**
 * The 899 below also stands in AuthLayout, where the grid drops to one column, and the two must
 * stay equal: a panel still visible would push the form into a second row, and one hidden too
 * early would leave the form in the narrow first column. The circle of 440px is shifted by half
 * its size, so its centre sits on the corner and a quarter shows. It is positioned, hence brand,
 * headline and features are too, or it would paint over them.
 */
const useStyles = makeStyles({
  panel: {
    position: 'relative',
    display: 'flex',
    flexDirection: 'column',
    justifyContent: 'space-between',
    gap: tokens.spacingHorizontalXXXL,
    minWidth: 0,
    overflow: 'hidden',
    padding: `calc(2 * ${tokens.spacingHorizontalXXL})`,
    color: tokens.colorNeutralForegroundOnBrand,
    backgroundImage: `linear-gradient(160deg, ${tokens.colorBrandBackgroundStatic}, ${tokens.colorBrandBackground3Static} 60%, color-mix(in srgb, ${tokens.colorBrandBackground3Static} 60%, ${tokens.colorBrandBackground4Static}))`,
    [NARROWER]: { padding: tokens.spacingHorizontalXXXL },
    [windowUpTo(899)]: { display: 'none' },
    // Rings that widen from a corner, like ripples.
    '::before': {
      content: '""',
      position: 'absolute',
      insetInlineEnd: '-220px',
      top: '-220px',
      width: '440px',
      height: '440px',
      borderRadius: '50%',
      backgroundColor: 'rgb(255 255 255 / 0.05)',
      boxShadow:
        '0 0 0 90px rgb(255 255 255 / 0.035), 0 0 0 190px rgb(255 255 255 / 0.025), 0 0 0 300px rgb(255 255 255 / 0.02)',
    },
  },
  brand: {
    position: 'relative',
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalM,
    fontSize: tokens.fontSizeBase600,
    fontWeight: tokens.fontWeightSemibold,
    letterSpacing: '0.08em',
  },
  mark: {
    display: 'grid',
    placeItems: 'center',
    width: '40px',
    height: '40px',
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralForegroundOnBrand,
    color: tokens.colorBrandBackground3Static,
    fontSize: tokens.fontSizeBase600,
  },
  headline: {
    position: 'relative',
    maxWidth: '11em',
    margin: 0,
    fontSize: tokens.fontSizeHero900,
    lineHeight: 1.12,
    fontWeight: tokens.fontWeightSemibold,
    letterSpacing: '-0.02em',
    textAlign: 'left',
    textWrap: 'balance',
    [NARROWER]: { fontSize: tokens.fontSizeHero800 },
  },
  features: {
    position: 'relative',
    display: 'grid',
    gap: tokens.spacingHorizontalL,
    margin: 0,
    padding: 0,
    listStyleType: 'none',
  },
  feature: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalM,
    ...typographyStyles.body2,
  },
  icon: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '40px',
    height: '40px',
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: 'rgb(255 255 255 / 0.14)',
    fontSize: tokens.fontSizeBase500,
  },
});

/** A few words on the product, beside the form. */
export function BrandPanel() {
  const styles = useStyles();
  // Once hidden with display none, the panel is gone for screen readers as well, so nothing that a
  // user needs for signing in may live here.
  return (
    <aside className={styles.panel}>
      <div className={styles.brand}>
        <span className={styles.mark}>
          <BuildingShopFilled />
        </span>
        TAVO
      </div>
      <p className={styles.headline}>Sales, stock and books in one place.</p>
      <ul className={styles.features}>
        {FEATURES.map(({ icon, text }) => (
          <li key={text} className={styles.feature}>
            <span className={styles.icon}>{icon}</span>
            {text}
          </li>
        ))}
      </ul>
    </aside>
  );
}
