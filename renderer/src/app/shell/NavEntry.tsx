import {
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  NavCategory,
  NavCategoryItem,
  NavItem,
  NavSubItem,
  NavSubItemGroup,
  makeStyles,
  mergeClasses,
  tokens,
  type NavCategoryItemProps,
} from '@fluentui/react-components';
import { useState, type ReactElement } from 'react';
import { ChromeIcons, NAV_ICONS } from '#data/navigation/icons';
import type { NavItem as Entry, NavKey } from '#data/navigation/nav';
import { useT } from '#data/translations/useT';
import { Tip, ONE_LINE } from '#kit';
import type { Select } from './select';

const CURVE = 'cubic-bezier(.4,0,.2,1)';

const useStyles = makeStyles({
  label: {
    display: 'flex',
    flex: 1,
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    minWidth: 0,
    overflow: 'hidden',
    transitionProperty: 'opacity',
    transitionDuration: '0.16s',
    transitionTimingFunction: CURVE,
  },
  text: { flex: 1, minWidth: 0, ...ONE_LINE, textAlign: 'left' },
  plus: { flexShrink: 0, color: tokens.colorNeutralForeground3, pointerEvents: 'none' },
  hidden: { opacity: 0, pointerEvents: 'none' },
  item: {
    width: '100%',
    minWidth: 0,
    paddingInlineStart: tokens.spacingHorizontalS,
    backgroundColor: 'transparent',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
    ':active': { backgroundColor: tokens.colorNeutralBackground1Pressed },
    // Fluent UI's entries ignore a click whose target is an SVG, so the icon lets it through to the entry.
    '& svg': { pointerEvents: 'none' },
  },
  current: { backgroundColor: tokens.colorNeutralBackground1Selected },
  // Indented to line up with the sections' labels instead of their icons.
  subItem: {
    paddingInlineStart: `calc(${tokens.spacingHorizontalXXXL} + ${tokens.spacingHorizontalM} + ${tokens.spacingHorizontalXXS})`,
  },
  // A collapsed section is only as wide as its icon, which leaves no room for its arrow.
  collapsedSection: { '& .fui-NavCategoryItem__expandIcon': { display: 'none' } },
});

function iconFor({ iconKey }: Entry, active: boolean): ReactElement | undefined {
  const Icon = iconKey && NAV_ICONS[iconKey][active ? 'filled' : 'regular'];
  return Icon && <Icon />;
}

/** An entry's name in the user's language, with a "+" where records can be added. */
function NavLabel({ entry, hidden = false }: { entry: Entry; hidden?: boolean }) {
  const styles = useStyles();
  const t = useT();
  return (
    <span className={mergeClasses(styles.label, hidden && styles.hidden)}>
      <span className={styles.text}>{t(entry.label)}</span>
      {entry.hasPlus && <ChromeIcons.Add className={styles.plus} />}
      {entry.plus && <ChromeIcons.AddSmall className={styles.plus} />}
    </span>
  );
}

interface NavEntryProps {
  entry: Entry;
  activeKey: NavKey;
  /** Only the icon shows, and a section lists its pages in a menu beside it. */
  collapsed?: boolean;
  /** Called for the pages in that menu. All other entries report to the `NavDrawer` around them. */
  onSelect: Select;
}

/** A page or a section of the navigation. */
export function NavEntry(props: NavEntryProps) {
  return props.entry.submenu?.length ? <Section {...props} /> : <PageEntry {...props} />;
}

function PageEntry({ entry, activeKey, collapsed = false }: NavEntryProps) {
  const styles = useStyles();
  return (
    <CollapsedTip entry={entry} collapsed={collapsed}>
      <NavItem
        value={entry.key}
        icon={iconFor(entry, entry.key === activeKey)}
        className={mergeClasses(styles.item, entry.key === activeKey && styles.current)}
      >
        <NavLabel entry={entry} hidden={collapsed} />
      </NavItem>
    </CollapsedTip>
  );
}

function Section({ entry, activeKey, collapsed = false, onSelect }: NavEntryProps) {
  const styles = useStyles();
  const t = useT();
  const [menuOpen, setMenuOpen] = useState(false);
  const pages = entry.submenu ?? [];
  const isActive = pages.some(({ key }) => key === activeKey);
  return (
    <NavCategory value={entry.key}>
      <Menu
        open={collapsed && menuOpen}
        onOpenChange={(_event, { open }) => setMenuOpen(collapsed && open)}
        positioning={{ position: 'after', align: 'top', offset: 8 }}
      >
        <CollapsedTip entry={entry} collapsed={collapsed && !menuOpen}>
          <MenuTrigger disableButtonEnhancement>
            <SectionButton
              collapsed={collapsed}
              icon={iconFor(entry, isActive)}
              className={mergeClasses(
                styles.item,
                collapsed && styles.collapsedSection,
                collapsed && isActive && styles.current,
              )}
            >
              <NavLabel entry={entry} hidden={collapsed} />
            </SectionButton>
          </MenuTrigger>
        </CollapsedTip>
        <MenuPopover>
          <MenuList>
            {pages.map((page) => (
              <MenuItem
                key={page.key}
                secondaryContent={page.plus && <ChromeIcons.AddSmall />}
                onClick={() => onSelect(page.key)}
              >
                {t(page.label)}
              </MenuItem>
            ))}
          </MenuList>
        </MenuPopover>
      </Menu>
      <NavSubItemGroup>
        {pages.map((page) => (
          <NavSubItem
            key={page.key}
            value={page.key}
            className={mergeClasses(styles.item, styles.subItem, page.key === activeKey && styles.current)}
          >
            <NavLabel entry={page} />
          </NavSubItem>
        ))}
      </NavSubItemGroup>
    </NavCategory>
  );
}

/** A section of the expanded navigation opens in its place. It leaves out what its button says of a menu. */
function SectionButton({ collapsed, ...props }: NavCategoryItemProps & { collapsed: boolean }) {
  if (collapsed) return <NavCategoryItem {...props} aria-expanded={props['aria-expanded'] ?? false} />;
  const { 'aria-expanded': _isMenuOpen, 'aria-haspopup': _menu, ...section } = props;
  return <NavCategoryItem {...section} />;
}

/** Shows an entry's name as a tooltip while only its icon is visible. */
function CollapsedTip({ entry, collapsed, children }: { entry: Entry; collapsed: boolean; children: ReactElement }) {
  const t = useT();
  return (
    <Tip content={t(entry.label)} relationship="label" positioning="after" off={!collapsed}>
      {children}
    </Tip>
  );
}
