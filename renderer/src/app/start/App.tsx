import { Button } from '@fluentui/react-components';
import { useEffect } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { AskBeforeDiscarding, ToastHost, followBackButton, notify } from '#kit';
import { AuthProvider, request, signOutAnew } from '#services/account';
import type { UpdateReports } from '#services/account/auth';
import { keepScansOutOfForms } from '#services/scanning';
import { tellFarewell } from '#services/sync';
import { followProductCheckpoint } from '#services/sync/productCheckpoint';
import { isSaleOpen } from '#services/updates/activeSale';
import { clearDesktopUpdate, followInstalls, syncDesktopVersion } from '#services/updates/desktopUpdate';
import { PageBoundary } from '../routes';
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
  useEffect(tellWhyLoadedAnew, []);
  useEffect(tellFarewell, []);
  return (
    <AppearanceProvider>
      {/* What is stored of whoever is signed in may be what stops it. */}
      <PageBoundary wayOut={<Button onClick={() => void signOutAnew()}>Sign out</Button>}>
        <AuthProvider updates={UPDATES}>
          <AskBeforeDiscarding isWanted={asks}>
            <AuthGate />
          </AskBeforeDiscarding>
          <UpdateInstallingOverlay />
        </AuthProvider>
      </PageBoundary>
      {/* Outside `AuthGate`, so that a toast about signing out stays on the screen. */}
      <ToastHost />
      <FileDialogs />
      <MenuBar />
      <ConnectionNotice />
      <OtherTabNotice />
    </AppearanceProvider>
  );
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
