// The whole program in a page with a simulated host. The address says who is signed in and how the page looks:
// `page.html?rights={"sale":{"view":true}}&theme=dark&language=ur`.
import { createRoot } from 'react-dom/client';
import { testParty } from '#data/books/testRows';
import { dismissOnboarding } from '#data/onboarding/onboarding';
import { startAccount } from '#services/account';
import type { ErpDelta } from '#shared/erp/delta';
import { DEFAULT_SHORTCUTS } from '#shared/shortcuts/shortcuts';
import { playHost } from './host';

const address = new URLSearchParams(location.search);
const rights = address.get('rights');

/**
 * The address value is parsed only when it is there and not empty. With
 * rights={"sale":{"view":true}} the user becomes a Helper of owner 1 with that grid, and without
 * it the user has just an id and a username.
 */
const user = {
  id: 7,
  username: 'Ayesha Khan',
  ...(rights && { tavo_owner_id: 1, tavo_role: 'Helper', tavo_permissions: JSON.parse(rights) as unknown }),
};
const parties = ['Noor Fabrics', 'Sale & Sons'].map((name, place) => testParty({ id: place + 1, name }));
const books: ErpDelta = { revision: 1, follows: null, changes: { parties: { put: parties } } };

/**
 * The defaults stand in for an absent parameter, so `?theme=` with nothing after it passes an
 * empty theme on.
 */
const appearance = { themeMode: address.get('theme') ?? 'light', language: address.get('language') ?? 'en' };
playHost({
  erp: { hydrate: async () => books, historyKeys: async () => ({}) },
  settings: { get: async () => ({ appearance, tour: { auto: false, seen: {} } }) },
  secrets: { load: async () => ({ 'account.session': JSON.stringify({ user, token: 'token', clientId: 1 }) }) },
  shortcuts: { getBindings: async () => DEFAULT_SHORTCUTS },
  menu: { get: async () => [] },
  backup: { takeNotice: async () => null },
  window: {
    getState: async () => ({ isMaximized: true, isFullScreen: address.get('view') === 'tavo' }),
    // Opens no window, but leaves a mark on the body from which a test can tell that the checkout
    // was asked for.
    openPosWindow: async () => void document.body.setAttribute('data-asked-for', 'checkout'),
  },
});

dismissOnboarding();
/**
 * App is imported here and not at the top, because static imports run before the playHost call
 * above. If either promise rejects, nothing is drawn.
 */
const [{ App }] = await Promise.all([import('#app/start/App'), startAccount()]);
const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
