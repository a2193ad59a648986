import { createRoot } from 'react-dom/client';
import { ensureInit } from '#data/settings/settingsStore';
import { isDesktopBuild } from '#device/build';
import { fetchAhead } from '#kit/page/onFirstUse';
import { startAccount } from '#services/account';

/** Until then the line belongs to what is shown first. */
const SHOWN_AFTER_MS = 5000;

/** Draws the first screen once the session and the settings are there. Otherwise the sign-in would flash up. */
export async function openScreens(): Promise<void> {
  // The browser would open a dropped file in place of the program, and a link in a window with an address bar.
  for (const type of ['dragover', 'drop']) addEventListener(type, (event) => event.preventDefault());
  const [{ App }] = await Promise.all([import('./App'), startAccount(), ensureInit()]);
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
  if (!isDesktopBuild()) setTimeout(() => void fetchAhead(), SHOWN_AFTER_MS);
}
