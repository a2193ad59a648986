/*
 * Shows the main pages as a row of tabs, leaving out those the user has no right to open. A tap
 * goes to `onSelect` with the key and the untranslated label; which tab is marked follows from the
 * props alone, so the mark moves only once the parent passes a new `activeKey`.
 */
import { useRef } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { NAV_ICONS } from '#data/navigation/icons';
import { BOTTOM_TABS, type NavKey } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { useT } from '#data/translations/useT';
import { BOTTOMNAV_HEIGHT, LINE, useToastsAbove } from '#kit';
import type { Select } from './select';

/**
 * Tabs start from a width of zero and grow equally, so however many are permitted, they share the
 * bar evenly: four get a quarter each. The focus outline is drawn inwards, within the tab's own
 * edges.
 */
const useStyles = makeStyles({
  bar: {
    display: 'flex',
    flexShrink: 0,
    boxSizing: 'border-box',
    minHeight: `${BOTTOMNAV_HEIGHT}px`,
    paddingBottom: 'env(safe-area-inset-bottom)',
    borderTop: LINE,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  tab: {
    display: 'flex',
    flexDirection: 'column',
    flex: '1 1 0',
    alignItems: 'center',
    justifyContent: 'center',
    gap: tokens.spacingHorizontalXXS,
    minWidth: 0,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalXXS}`,
    border: 'none',
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForeground3,
    fontFamily: 'inherit',
    fontSize: tokens.fontSizeBase100,
    fontWeight: tokens.fontWeightSemibold,
    cursor: 'pointer',
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '-3px' },
  },
  active: { color: tokens.colorBrandForeground1 },
});

interface BottomNavProps {
  activeKey: NavKey;
  /**
   * While true, no tab is marked, even the one whose page is still behind the drawer.
   */
  drawerOpen: boolean;
  onSelect: Select;
}

/** The tabs at the foot of a phone's screen. */
export function BottomNav({ activeKey, drawerOpen, onSelect }: BottomNavProps) {
  const styles = useStyles();
  const t = useT();
  const { canForNavKey } = usePermissions();
  const bar = useRef<HTMLElement>(null);
  // Needs the ref on the `nav` element below, which is how the hook gets at the bar.
  useToastsAbove(bar);
  return (
    <nav ref={bar} className={styles.bar} aria-label="Main pages" data-tour="bottom-nav">
      {BOTTOM_TABS.filter(({ key }) => canForNavKey(key)).map(({ key, label, iconKey }) => {
        // This one value decides the icon, the colour and `aria-current`, so what is seen and what
        // a screen reader announces agree.
        const isActive = !drawerOpen && key === activeKey;
        const Icon = NAV_ICONS[iconKey][isActive ? 'filled' : 'regular'];
        return (
          <button
            key={key}
            type="button"
            aria-current={isActive ? 'page' : undefined}
            className={mergeClasses(styles.tab, isActive && styles.active)}
            onClick={() => onSelect(key, label)}
          >
            <Icon />
            {t(label)}
          </button>
        );
      })}
    </nav>
  );
}
