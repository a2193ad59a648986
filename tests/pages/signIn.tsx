// Everything before the main screens, on a page whose host keeps nothing. The address sets how it looks:
// `page.html?theme=dark&size=lg&language=ur&fullscreen&owner=bilal`.
import { createRoot } from 'react-dom/client';
import { AppearanceProvider } from '#app/theme/AppearanceProvider';
import { ensureInit } from '#data/settings/settingsStore';
import { ToastHost } from '#kit';
import { AuthFlow } from '#pages/signIn';
import { AuthProvider, startAccount, useAuth } from '#services/account';
import { setDeployment } from '#services/cloud/client';
import { DEVICE_OWNER_SECRET } from '#shared/permissions/signedIn';
import { playHost } from './host';

declare global {
  /** The test's stand-in for Google's sign-in. */
  var askGoogle: (() => Promise<{ idToken: string }>) | undefined;
}

const address = new URLSearchParams(location.search);
const nothing = (): void => undefined;
const appearance = {
  themeMode: address.get('theme') ?? 'light',
  fontSize: address.get('size') ?? 'md',
  language: address.get('language') ?? 'en',
  accent: address.get('accent') ?? 'teal',
};
/**
 * Asks only whether the parameter is there, so a bare `?fullscreen` is enough.
 */
const windowState = { isMaximized: true, isFullScreen: address.has('fullscreen') };
/**
 * Does nothing until a sign-in has begun. After that it rejects the latest one.
 */
let cancelGoogle = nothing;

const owner = address.get('owner');
const answers = {
  secrets: { load: async () => (owner ? { [DEVICE_OWNER_SECRET]: JSON.stringify({ username: owner }) } : {}) },
  settings: { get: async () => ({ appearance }) },
  window: { getState: async () => windowState },
  googleAuth: {
    // Whichever comes first settles the sign-in, the answer of askGoogle or the cancelling, and
    // the later one has no effect. Without an askGoogle it stays open until it is cancelled.
    signIn: () =>
      new Promise((resolve, reject) => {
        cancelGoogle = () => reject(new Error('Google sign-in was cancelled.'));
        globalThis.askGoogle?.().then(resolve, reject);
      }),
    cancel: async () => cancelGoogle(),
  },
};

/**
 * Swaps the sign-in pages for a plain heading as soon as somebody is signed in. The tests tell
 * from its name whose shop was opened.
 */
function Gate() {
  const { isAuthenticated, user, logout } = useAuth();
  if (!isAuthenticated) return <AuthFlow />;
  return (
    <>
      <h1>Shop of {user?.username}</h1>
      {/* As the program does. */}
      <button onClick={() => void logout().then(() => location.reload())}>Sign out</button>
    </>
  );
}

// The host comes before the settings and the account are started. With `?browser` it is left out,
// and the page has to manage as a website.
if (!address.has('browser')) playHost(answers);
await ensureInit();
await startAccount();
// The same id is compared in the test's replacement of Google's script, which answers no other.
if (address.has('browser')) setDeployment({ googleWebClientId: 'web-client' });
createRoot(document.getElementById('root')!).render(
  <AppearanceProvider>
    <AuthProvider updates={{ syncDesktopVersion: nothing, clearDesktopUpdate: nothing }}>
      <Gate />
      <ToastHost />
    </AuthProvider>
  </AppearanceProvider>,
);
