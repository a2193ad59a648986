// Everything before the main screens, on a page whose host keeps nothing. The address sets how it looks:
// `signIn.html?theme=dark&size=lg&language=ur&fullscreen`.
import { createRoot } from 'react-dom/client';
import { AuthProvider, startAccount, useAuth } from '../../renderer/src/account';
import { ToastHost } from '../../renderer/src/kit';
import { ensureInit } from '../../renderer/src/settings/settingsStore';
import { AuthFlow } from '../../renderer/src/signIn';
import { AppearanceProvider } from '../../renderer/src/theme/AppearanceProvider';
import type { HostApi } from '../../src/bridge/channels';

declare global {
  /** The test's own Google. */
  var askGoogle: (() => Promise<{ idToken: string }>) | undefined;
}

const address = new URLSearchParams(location.search);
const nothing = (): void => undefined;
const done = async (): Promise<void> => undefined;
const appearance = { themeMode: address.get('theme') ?? 'light', fontSize: address.get('size') ?? 'md', language: address.get('language') ?? 'en', accent: address.get('accent') ?? 'teal' };
const settings = async () => ({ appearance });
const windowState = { isMaximized: true, isFullScreen: address.has('fullscreen') };
let cancelGoogle = nothing;

const areas = {
  device: { describe: async () => ({ systemId: 'till', macAddress: '', deployment: { apiBaseUrl: '', apiKey: '', googleWebClientId: '' } }) },
  secrets: { load: async () => ({}), set: done, onChanged: () => nothing },
  settings: { get: settings, set: settings, reset: settings, onChanged: () => nothing },
  window: { getState: async () => windowState, onState: () => nothing, minimize: done, toggleMaximize: done, close: done, toggleFullscreen: done },
  sync: { start: done, clearSession: done },
  googleAuth: {
    signIn: () =>
      new Promise((resolve, reject) => {
        cancelGoogle = () => reject(new Error('Google sign-in was cancelled.'));
        globalThis.askGoogle?.().then(resolve, reject);
      }),
    cancel: async () => cancelGoogle(),
  },
};

function Gate() {
  const { isAuthenticated, user, logout } = useAuth();
  if (!isAuthenticated) return <AuthFlow />;
  return (
    <>
      <h1>Shop of {user?.username}</h1>
      <button onClick={() => void logout()}>Sign out</button>
    </>
  );
}

// Only what signing in asks of the host.
if (!address.has('browser')) globalThis.api = areas as unknown as HostApi;
await ensureInit();
await startAccount();
createRoot(document.getElementById('root')!).render(
  <AppearanceProvider>
    <AuthProvider updates={{ syncDesktopVersion: nothing, clearDesktopUpdate: nothing }}>
      <Gate />
      <ToastHost />
    </AuthProvider>
  </AppearanceProvider>,
);
