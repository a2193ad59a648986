/*
 * Lays out the navigation, the top bar and the current page, and sends every choice of a page
 * through one `select` function. On a phone the navigation is a drawer with a bar at the bottom;
 * otherwise it is a rail at the side. The current page belongs to the parent, while the open
 * drawer and the expanded rail are state kept here.
 */
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useCallback, useState, type ReactNode } from 'react';
import { useResponsiveLayout } from '../layout';
import type { NavKey } from '../navigation/nav';
import { pageFor, type Navigate } from '../routes';
import { useWindowShortcuts } from '../shortcuts/useShortcuts';
import { BottomNav } from './BottomNav';
import { findLabel } from './findLabel';
import { LeftNav } from './LeftNav';
import { MobileDrawer } from './MobileDrawer';
import { openPosWindow } from './openPosWindow';
import { TopBar } from './TopBar';

/** Opens a page; without a label, under the name that the navigation has for it. */
export type Select = (key: NavKey, label?: string) => void;

/**
 * The zero minimums let the flex items shrink below the size of their content, so a long page
 * scrolls inside `content` and doesn't stretch the frame.
 */
const useStyles = makeStyles({
  frame: { display: 'flex', height: '100%', overflow: 'auto hidden', backgroundColor: tokens.colorNeutralBackground2 },
  column: { display: 'flex', flexDirection: 'column', flex: 1, minWidth: 0, height: '100%' },
  content: { flex: 1, minHeight: 0, boxSizing: 'border-box', overflow: 'auto', padding: '16px' },
  phoneContent: { overflow: 'hidden auto', padding: '12px' },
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
  const [railExpanded, setRailExpanded] = useState(false);
  // Kept here because the top bar opens the drawer and the bottom bar has to know whether it is
  // open.
  const [drawerOpen, setDrawerOpen] = useState(false);

  const select = useCallback<Select>(
    (key, label) => {
      // When no window could be opened for it, `tavo` is shown in this one like any other page.
      if (key === 'tavo' && openPosWindow()) return;
      onNavigate(key, label || findLabel(key));
    },
    [onNavigate],
  );
  useWindowShortcuts(select);

  return (
    <div className={styles.frame}>
      {isPhone ? (
        <MobileDrawer open={drawerOpen} onOpenChange={setDrawerOpen} activeKey={pageFor(activeKey)} onSelect={select} />
      ) : (
        <LeftNav expanded={railExpanded} onExpandedChange={setRailExpanded} activeKey={pageFor(activeKey)} onSelect={select} />
      )}
      <div className={styles.column}>
        <TopBar activeKey={activeKey} onSelect={select} onOpenMenu={() => setDrawerOpen(true)} />
        <main className={mergeClasses(styles.content, isPhone && styles.phoneContent)}>{children}</main>
        {isPhone && <BottomNav activeKey={activeKey} drawerOpen={drawerOpen} onSelect={select} />}
      </div>
    </div>
  );
}
