import { createRoot } from 'react-dom/client';
import { ensureInit } from '#data/settings/settingsStore';
import { startAccount } from '#services/account';

/**
 * Draws the first screen. It waits for the session and the settings, because otherwise the sign-in or the default
 * colours would flash up first.
 */
export async function openScreens(): Promise<void> {
  const [{ App }] = await Promise.all([import('./App'), startAccount(), ensureInit()]);
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
}
