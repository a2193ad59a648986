import { useEffect } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { AskBeforeDiscarding, ToastHost, followBackButton, notify } from '#kit';
import { AuthProvider, request, tellFarewell } from '#services/account';
import type { UpdateReports } from '#services/account/auth';
import { keepScansOutOfForms } from '#services/scanning';
import { followProductCheckpoint } from '#services/sync/productCheckpoint';
import { isSaleOpen } from '#services/updates/activeSale';
import { clearDesktopUpdate, followInstalls, syncDesktopVersion } from '#services/updates/desktopUpdate';
import { FileDialogs } from '../standIns/FileDialog';
import { MenuBar } from '../standIns/MenuBar';
import { AppearanceProvider } from '../theme/AppearanceProvider';
import { ConnectionNotice } from './ConnectionNotice';
import { AuthGate } from './AuthGate';
import { tellWhyLoadedAnew } from './loadedAnew';
import { OtherTabNotice } from './OtherTabNotice';
import { UpdateInstallingOverlay } from './UpdateInstallingOverlay';
import './selection.css';

const UPDATES: UpdateReports = {
  syncDesktopVersion: () =>
    syncDesktopVersion((version) =>
      request({ name: 'desktop.version', path: '/api/desktop/version', requiresApiKey: true }, { json: version }),
    ),
  clearDesktopUpdate,
};

/** The parts that every window has, whichever app it shows. */
export function App() {
  const { gen_confirm: asks } = useSettings().toggles;
  useEffect(() => followProductCheckpoint(), []);
  useEffect(() => followInstalls(), []);
  useEffect(() => globalThis.api?.window.onOpenPage(openPage), []);
  useEffect(() => followBackButton(() => !isSaleOpen()), []);
  useEffect(keepScansOutOfForms, []);
  useEffect(keepBrowserOut, []);
  useEffect(tellWhyLoadedAnew, []);
  useEffect(tellFarewell, []);
  return (
    <AppearanceProvider>
      <AuthProvider updates={UPDATES}>
        <AskBeforeDiscarding isWanted={asks}>
          <AuthGate />
        </AskBeforeDiscarding>
        <UpdateInstallingOverlay />
      </AuthProvider>
      {/* Outside `AuthGate`, so that a toast about signing out stays on the screen. */}
      <ToastHost />
      <FileDialogs />
      <MenuBar />
      <ConnectionNotice />
      <OtherTabNotice />
    </AppearanceProvider>
  );
}

/**
 * Shift+Esc would open the browser's own task manager, where one click ends a till in the middle of a sale. The browser's menu
 * would save the page, over the shop's books if somebody names their file.
 */
function keepBrowserOut(): () => void {
  const hold = (event: KeyboardEvent): void => {
    if (event.key === 'Escape' && event.shiftKey) event.preventDefault();
  };
  const holdMenu = (event: MouseEvent): void => {
    const isText = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement;
    if (!isText && getSelection()?.isCollapsed) event.preventDefault();
  };
  addEventListener('keydown', hold, { capture: true });
  addEventListener('contextmenu', holdMenu);
  return () => {
    removeEventListener('keydown', hold, { capture: true });
    removeEventListener('contextmenu', holdMenu);
  };
}

/** Opens a page in a browser tab, for a host that can't open windows of its own. */
function openPage(url: string): void {
  if (window.open(url, '_blank')) return;
  notify({
    title: 'The window was not opened',
    body: 'This browser blocked it. Allow pop-up windows for this page and try again.',
    intent: 'warning',
  });
}
