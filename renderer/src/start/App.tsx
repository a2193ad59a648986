import { useEffect } from 'react';
import { AuthProvider, request } from '../account';
import type { UpdateReports } from '../account/auth';
import { ConnectionNotice } from '../host/ConnectionNotice';
import { FileDialogs } from '../host/FileDialog';
import { MenuBar } from '../host/MenuBar';
import { ToastHost, notify } from '../kit';
import { AppearanceProvider } from '../theme/AppearanceProvider';
import { clearDesktopUpdate, followInstalls, syncDesktopVersion } from '../updates/desktopUpdate';
import { AuthGate } from './AuthGate';
import { followProductCheckpoint } from './productCheckpoint';
import { UpdateInstallingOverlay } from './UpdateInstallingOverlay';
import './selection.css';

const UPDATES: UpdateReports = {
  syncDesktopVersion: () =>
    syncDesktopVersion((version) =>
      request({ name: 'desktop.version', path: '/api/desktop/version', requiresApiKey: true }, { json: version }),
    ),
  clearDesktopUpdate,
};

/** What every window shows, whatever it is for. */
export function App() {
  useEffect(() => followProductCheckpoint(), []);
  useEffect(() => followInstalls(), []);
  useEffect(() => globalThis.api?.window.onOpenPage(openPage), []);
  return (
    <AppearanceProvider>
      <AuthProvider updates={UPDATES}>
        <AuthGate />
        <UpdateInstallingOverlay />
      </AuthProvider>
      {/* Outside the gate, so that what a sign-out has to say stays on the screen. */}
      <ToastHost />
      <FileDialogs />
      <MenuBar />
      <ConnectionNotice />
    </AppearanceProvider>
  );
}

/** Where the host has no windows of its own, the browser opens its pages. */
function openPage(url: string): void {
  if (window.open(url, '_blank')) return;
  notify({
    title: 'The window was not opened',
    body: 'This browser blocked it. Allow pop-up windows for this page and try again.',
    intent: 'warning',
  });
}
