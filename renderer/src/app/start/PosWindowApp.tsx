/*
 * Builds a window around the checkout alone. Mounting it starts loading the books; the splash gate
 * then says when the content may mount beneath the splash and when the splash goes. The page's
 * rights decide between the checkout and a notice that it is locked. What belongs elsewhere is
 * passed on: shortcuts to other pages open in the main window, and signing out is only explained.
 */
import { makeStyles, tokens } from '@fluentui/react-components';
import { useEffect } from 'react';
import { ensureHydrated } from '#data/books';
import { notify } from '#kit';
import { CheckoutPage } from '#pages/checkout/CheckoutPage';
import { useKeyboardShortcut, useWindowShortcuts } from '#services/shortcuts/useShortcuts';
import { TourProvider } from '#services/tours';
import { analyticsService } from '#services/usage/analyticsService';
import { WindowCommands } from '../shell/WindowCommands';
import { PageBoundary, PageRights, PermissionLockedNotice } from '../routes';
import { HydrationSplash } from './HydrationSplash';
import { openInMainWindow } from './mainWindow';
import { useSplashGate } from './splashGate';
import { PosWindowTitleBar } from './PosWindowTitleBar';

/**
 * `minHeight: 0` lets the content become smaller than what it holds, so it scrolls by itself and
 * the title bar stays in place.
 */
const useStyles = makeStyles({
  window: {
    display: 'flex',
    flexDirection: 'column',
    height: '100%',
    overflow: 'hidden',
    backgroundColor: tokens.colorNeutralBackground2,
  },
  content: { flex: 1, minHeight: 0, boxSizing: 'border-box', overflowY: 'auto', padding: tokens.spacingHorizontalL },
});

/** A window that shows the checkout and nothing else. */
export function PosWindowApp() {
  const styles = useStyles();
  const { ready, done } = useSplashGate();
  // This window shows only the checkout, so shortcuts to other pages open them in the main window.
  useWindowShortcuts((key) => key !== 'tavo' && openInMainWindow(key));
  useKeyboardShortcut('system.logout', tellWhereToSignOut);
  // `void` matters here: React would take a returned promise for a cleanup function.
  useEffect(() => void ensureHydrated(), []);
  // Counts the view when the checkout mounts, not while only the splash is there.
  useEffect(() => {
    if (ready) analyticsService.track('screen_view', { screen_name: 'TAVO' });
  }, [ready]);

  // The title bar stands outside the rights check and the inner boundary, so the window keeps its
  // buttons when the checkout is locked.
  return (
    <>
      {ready && (
        <TourProvider activeKey="tavo" readyToLaunch={done}>
          <div className={styles.window}>
            <PosWindowTitleBar />
            <main className={styles.content}>
              <PageRights page="tavo">
                {({ canForNavKey, activeRole }) =>
                  canForNavKey('tavo') ? (
                    <PageBoundary>
                      <CheckoutPage />
                    </PageBoundary>
                  ) : (
                    <PermissionLockedNotice featureLabel="TAVO" roleName={activeRole.name} />
                  )
                }
              </PageRights>
            </main>
            <WindowCommands />
          </div>
        </TourProvider>
      )}
      {!done && <HydrationSplash />}
    </>
  );
}

/** The next person signs in for all windows at once, so the main one has the way out. */
const tellWhereToSignOut = (): void =>
  notify({
    title: 'Sign out in the main window',
    body: 'Press your letter at its top right, then "Sign out".',
    intent: 'warning',
  });
