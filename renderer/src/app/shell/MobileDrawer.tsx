/*
 * Draws the phone's navigation as an overlay drawer whose open state belongs to the caller. The
 * entries are trimmed once when the module loads and then filtered by the user's rights on each
 * render, while the settings entry in the footer has its own check. A tap on a page reaches the
 * drawer's select handler, not the `onSelect` handed to the entries: they use that one only for
 * the menu of a collapsed section, and nothing is collapsed here.
 */
import {
  NavDrawer,
  NavDrawerBody,
  NavDrawerFooter,
  NavDrawerHeader,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { useState } from 'react';
import {
  MAIN_NAV,
  SETTINGS_NAV_ITEM,
  findParentCategoryKey,
  isNavKey,
  type NavItem,
  type NavKey,
} from '#data/navigation/nav';
import { filterNavTree } from '#data/rights/navRights';
import { usePermissions } from '#data/rights/usePermissions';
import { ReturnFocus, useBack, useOpener, type DialogState } from '#kit';
import type { Select } from './select';
import { NavEntry } from './NavEntry';

const useStyles = makeStyles({
  drawer: {
    width: '84%',
    maxWidth: '300px',
    overflowX: 'hidden',
    paddingTop: `calc(env(safe-area-inset-top) + ${tokens.spacingVerticalM})`,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  header: { margin: 0, padding: 0 },
  entries: { padding: tokens.spacingHorizontalSNudge },
});

/** A phone's navigation leaves the checkout out. */
const PHONE_NAV: readonly NavItem[] = MAIN_NAV.map((entry) =>
  entry.submenu ? { ...entry, submenu: entry.submenu.filter(({ key }) => key !== 'tavo') } : entry,
);

interface MobileDrawerProps extends DialogState {
  activeKey: NavKey;
  onSelect: Select;
}

/** The navigation on a phone. */
export function MobileDrawer({ open, onOpenChange, activeKey, onSelect }: MobileDrawerProps) {
  const styles = useStyles();
  const { can, canView } = usePermissions();
  const section = findParentCategoryKey(activeKey);
  const opener = useOpener(open);
  useBack(() => onOpenChange(false), open);
  // Opening the drawer opens the section of the current page.
  const [{ openSection, wasOpen }, setShown] = useState<{ openSection: string | undefined; wasOpen: boolean }>({
    openSection: section,
    wasOpen: open,
  });
  // Setting state while rendering makes React render again at once, before the drawer is drawn
  // with the wrong section. Storing `open` as `wasOpen` makes the next comparison equal and so
  // ends the loop. On closing, the section stays as it is.
  if (open !== wasOpen) setShown({ openSection: open ? section : openSection, wasOpen: open });
  // The drawer reports plain strings, so a value that is no page key is dropped and the drawer
  // stays open. A real key changes the page first and then closes the drawer.
  const choose = (key: string): void => {
    if (!isNavKey(key)) return;
    onSelect(key);
    onOpenChange(false);
  };
  return (
    <NavDrawer
      type="overlay"
      open={open}
      onOpenChange={(_event, data) => onOpenChange(data.open)}
      multiple={false}
      aria-label="Navigation"
      className={styles.drawer}
      selectedValue={activeKey}
      selectedCategoryValue={section ?? ''}
      openCategories={openSection ? [openSection] : []}
      onNavCategoryItemToggle={(_event, { categoryValue }) =>
        setShown({ openSection: categoryValue === openSection ? undefined : categoryValue, wasOpen })
      }
      onNavItemSelect={(_event, { value }) => choose(value)}
    >
      <NavDrawerHeader className={styles.header} />
      <NavDrawerBody className={styles.entries}>
        {filterNavTree(PHONE_NAV, can).map((entry) => (
          <NavEntry key={entry.key} entry={entry} activeKey={activeKey} onSelect={onSelect} />
        ))}
      </NavDrawerBody>
      {canView('settings') && (
        <NavDrawerFooter className={styles.entries}>
          <NavEntry entry={SETTINGS_NAV_ITEM} activeKey={activeKey} onSelect={onSelect} />
        </NavDrawerFooter>
      )}
      <ReturnFocus to={opener} />
    </NavDrawer>
  );
}
