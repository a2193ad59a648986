/*
 * Lays out the main window: navigation at the side, a top bar, and the page in an area that
 * scrolls by itself. On a phone a drawer and a bar of tabs take the place of the side navigation.
 * Menus, tabs and shortcuts all pass their choice to one `select` function, which asks the parent
 * to navigate; the new page then comes back through `activeKey` and `children`.
 */
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { findLabel, pageFor, type NavKey, type Navigate } from '#data/navigation/nav';
import { focusOn, useResponsiveLayout } from '#kit';
import { useWindowShortcuts } from '#services/shortcuts/useShortcuts';
import type { Select } from './select';
import { BottomNav } from './BottomNav';
import { LeftNav } from './LeftNav';
import { MobileDrawer } from './MobileDrawer';
import { openPosWindow } from './openPosWindow';
import { TopBar } from './TopBar';
import { WindowCommands } from './WindowCommands';

const useStyles = makeStyles({
  frame: { display: 'flex', height: '100%', overflow: 'auto hidden', backgroundColor: tokens.colorNeutralBackground2 },
  column: { display: 'flex', flexDirection: 'column', flex: 1, minWidth: 0, height: '100%' },
  content: {
    flex: 1,
    minHeight: 0,
    boxSizing: 'border-box',
    overflow: 'auto',
    padding: tokens.spacingHorizontalL,
    outlineStyle: 'none',
  },
  phoneContent: { overflow: 'hidden auto', padding: tokens.spacingHorizontalM },
});

interface AppShellProps {
  activeKey: NavKey;
  onNavigate: Navigate;
  children: ReactNode;
}

/** The frame around every page of the main window. */
export function AppShell({ activeKey, onNavigate, children }: AppShellProps) {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const isPhone = layout === 'phone';
  // Kept here rather than in `LeftNav`, which is unmounted while the layout is that of a phone.
  const [railExpanded, setRailExpanded] = useState(false);
  // Shared by three parts: the top bar opens the drawer, the drawer reports its own changes, and
  // the bottom tabs show none as active meanwhile.
  const [drawerOpen, setDrawerOpen] = useState(false);
  const page = pageFor(activeKey);
  const content = useRef<HTMLElement>(null);

  const select = useCallback<Select>(
    (key, label) => {
      // If the separate window opens, this one stays on its page. Otherwise the key is navigated
      // to like any other.
      if (key === 'tavo' && openPosWindow()) return;
      // An empty label falls back to the navigation's own too, which `??` would not do.
      onNavigate(key, label || findLabel(key));
    },
    [onNavigate],
  );
  useWindowShortcuts(select);
  // Starts as the first page, so nothing takes the focus when the shell first appears.
  const lastPage = useRef(page);
  // Runs after the new `main` element is in place, so the ref already points to it. Focus that
  // rests on some other element is left alone.
  useEffect(() => {
    // The menu entry that opened the page has often disappeared, and the focus with it. The page takes it, so that the
    // keyboard works there.
    if (lastPage.current !== page && document.activeElement === document.body) focusOn(content.current);
    // Updated even when the focus was not moved. Otherwise a return to the first page would look
    // like no change.
    lastPage.current = page;
  }, [page]);

  return (
    <div className={styles.frame}>
      {isPhone ? (
        <MobileDrawer open={drawerOpen} onOpenChange={setDrawerOpen} activeKey={page} onSelect={select} />
      ) : (
        <LeftNav expanded={railExpanded} onExpandedChange={setRailExpanded} activeKey={page} onSelect={select} />
      )}
      <div className={styles.column}>
        <TopBar activeKey={activeKey} onSelect={select} onOpenMenu={() => setDrawerOpen(true)} />
        {/* A new element for each page, so that each starts scrolled to its top. */}
        <main
          key={page}
          ref={content}
          tabIndex={-1}
          className={mergeClasses(styles.content, isPhone && styles.phoneContent)}
        >
          {children}
        </main>
        {isPhone && <BottomNav activeKey={activeKey} drawerOpen={drawerOpen} onSelect={select} />}
      </div>
      <WindowCommands />
    </div>
  );
}
