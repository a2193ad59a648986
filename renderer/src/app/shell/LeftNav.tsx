import {
  Hamburger,
  NavDrawer,
  NavDrawerBody,
  NavDrawerFooter,
  NavDrawerHeader,
  NavItem,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react';
import { ChromeIcons } from '#data/navigation/icons';
import { MAIN_NAV, SETTINGS_NAV_ITEM, findParentCategoryKey, isNavKey, type NavKey } from '#data/navigation/nav';
import { filterNavTree } from '#data/rights/navRights';
import { usePermissions } from '#data/rights/usePermissions';
import { LINE, focusOn, SIDE_WIDTH_COLLAPSED, Tip } from '#kit';
import { SettingsSearch } from '../search';
import type { Select } from './select';
import { NavEntry } from './NavEntry';

const SIDE_WIDTH_EXPANDED = 272;
const SEARCH_ROW_HEIGHT = '32px';
/** The value of the search icon that stands for the search box while the navigation is collapsed. It opens no page. */
const SEARCH_ITEM_KEY = '__search__';

const useStyles = makeStyles({
  slot: { position: 'relative', flexShrink: 0, width: `${SIDE_WIDTH_COLLAPSED}px`, height: '100%' },
  rail: {
    position: 'absolute',
    top: 0,
    insetInlineStart: 0,
    zIndex: 10,
    boxSizing: 'border-box',
    width: `${SIDE_WIDTH_COLLAPSED}px`,
    minWidth: 0,
    height: '100%',
    overflowX: 'hidden',
    borderRight: LINE,
    backgroundColor: tokens.colorNeutralBackground1,
    transitionProperty: 'width',
    transitionDuration: '0.2s',
    transitionTimingFunction: 'cubic-bezier(.4,0,.2,1)',
  },
  expanded: { width: `${SIDE_WIDTH_EXPANDED}px`, zIndex: 600, boxShadow: tokens.shadow64 },
  header: {
    display: 'flex',
    margin: 0,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalSNudge}`,
    paddingInlineStart: tokens.spacingHorizontalSNudge,
  },
  toggle: { width: '36px', minWidth: '36px', height: '36px', margin: 0, padding: 0 },
  search: {
    position: 'relative',
    zIndex: 30,
    minHeight: SEARCH_ROW_HEIGHT,
    padding: `0 ${tokens.spacingHorizontalSNudge} ${tokens.spacingVerticalS}`,
  },
  searchItem: {
    width: '36px',
    minWidth: 0,
    height: SEARCH_ROW_HEIGHT,
    paddingBlock: 0,
    paddingInlineStart: tokens.spacingHorizontalS,
    backgroundColor: 'transparent',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
    '& svg': { pointerEvents: 'none' },
  },
  body: { padding: `0 ${tokens.spacingHorizontalSNudge}`, overflowX: 'hidden', overflowY: 'auto' },
  // The collapsed navigation is only as wide as its icons, so a scrollbar has no room.
  noScrollbar: { scrollbarWidth: 'none' },
  footer: { padding: tokens.spacingHorizontalSNudge, borderTop: LINE },
});

interface LeftNavProps {
  expanded: boolean;
  onExpandedChange: (expanded: boolean) => void;
  activeKey: NavKey;
  onSelect: Select;
}

/**
 * The navigation at the window's side: a column of icons. Expanded, it covers part of the page instead of moving it.
 */
export function LeftNav({ expanded, onExpandedChange, activeKey, onSelect }: LeftNavProps) {
  const styles = useStyles();
  const { can, canView } = usePermissions();
  const slot = useRef<HTMLDivElement>(null);
  const section = findParentCategoryKey(activeKey);
  const [openSections, setOpenSections] = useState<string[]>([]);
  // Expanding the navigation by its search icon puts the cursor into the search box.
  const [wantsSearch, setWantsSearch] = useState(false);
  const [query, setQuery] = useState('');
  const toggle = useRef<HTMLButtonElement>(null);
  const focusedFolding = () => slot.current?.querySelector<HTMLElement>(':is(input, .fui-NavSubItem):focus');
  useClosing(slot, expanded, () => {
    // An element that disappears with the collapse would take the focus with it.
    if (focusedFolding()) focusOn(toggle.current);
    onExpandedChange(false);
  });

  // Collapsing the navigation closes its sections. Expanding it opens the section of the current page.
  const shownFor = `${expanded} ${section}`;
  const [lastShownFor, setLastShownFor] = useState<string>();
  if (shownFor !== lastShownFor) {
    setLastShownFor(shownFor);
    if (!expanded) {
      setOpenSections([]);
      setWantsSearch(false);
    } else if (section && !openSections.includes(section)) setOpenSections([...openSections, section]);
  }

  const choose = (key: NavKey, label?: string): void => {
    // The new page takes the focus only when no other element has it.
    focusedFolding()?.blur();
    onSelect(key, label);
    onExpandedChange(false);
  };

  const showSettings = canView('settings');
  const entries = { activeKey, collapsed: !expanded, onSelect };
  return (
    <div ref={slot} className={styles.slot} data-tour="nav">
      <NavDrawer
        type="inline"
        open
        multiple={false}
        aria-label="Navigation"
        className={mergeClasses(styles.rail, expanded && styles.expanded)}
        selectedValue={activeKey}
        selectedCategoryValue={section ?? ''}
        openCategories={openSections}
        onNavCategoryItemToggle={(_event, { categoryValue = '' }) =>
          expanded && setOpenSections(openSections[0] === categoryValue ? [] : [categoryValue])
        }
        onNavItemSelect={(_event, { value }) => {
          if (value === SEARCH_ITEM_KEY) {
            setWantsSearch(true);
            onExpandedChange(true);
          } else if (isNavKey(value)) choose(value);
        }}
      >
        <NavDrawerHeader className={styles.header}>
          <Tip content={expanded ? 'Collapse' : 'Expand'} relationship="label" positioning="after">
            <Hamburger
              ref={toggle}
              className={styles.toggle}
              aria-expanded={expanded}
              onClick={() => onExpandedChange(!expanded)}
            />
          </Tip>
        </NavDrawerHeader>
        {/* For users who may view the settings; others would find nothing they can open. */}
        {showSettings && (
          <div className={styles.search}>
            {expanded ? (
              <SettingsSearch
                query={query}
                onQueryChange={setQuery}
                onPick={() => choose('settings', 'Settings')}
                autoFocus={wantsSearch}
              />
            ) : (
              <Tip content="Search settings" relationship="label" positioning="after">
                <NavItem value={SEARCH_ITEM_KEY} icon={<ChromeIcons.Search />} className={styles.searchItem} />
              </Tip>
            )}
          </div>
        )}
        <NavDrawerBody className={mergeClasses(styles.body, !expanded && styles.noScrollbar)}>
          {filterNavTree(MAIN_NAV, can).map((entry) => (
            <NavEntry key={entry.key} entry={entry} {...entries} />
          ))}
        </NavDrawerBody>
        {showSettings && (
          <NavDrawerFooter className={styles.footer} data-tour="nav-settings">
            <NavEntry entry={SETTINGS_NAV_ITEM} {...entries} />
          </NavDrawerFooter>
        )}
      </NavDrawer>
    </div>
  );
}

/** While `active`, calls `close` on Escape and when the user clicks or moves the focus outside. */
function useClosing(inside: RefObject<HTMLElement | null>, active: boolean, close: () => void): void {
  const run = useEffectEvent(close);
  useEffect(() => {
    if (!active) return undefined;
    const leave = (event: Event): void => {
      if (event.target instanceof Node && !inside.current?.contains(event.target)) run();
    };
    const key = (event: KeyboardEvent): void => void (event.key === 'Escape' && run());
    document.addEventListener('mousedown', leave, true);
    document.addEventListener('focusin', leave);
    document.addEventListener('keydown', key, true);
    return () => {
      document.removeEventListener('mousedown', leave, true);
      document.removeEventListener('focusin', leave);
      document.removeEventListener('keydown', key, true);
    };
  }, [active, inside]);
}
