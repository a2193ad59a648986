import { createRoot } from 'react-dom/client';
import { ensureInit } from '#data/settings/settingsStore';
import { startAccount } from '#services/account';

/**
 * Draws the first screen. Who is signed in, and in which colours, must be known before, or another one would flash by.
 */
export async function openScreens(): Promise<void> {
  const [{ App }] = await Promise.all([import('./App'), startAccount(), ensureInit()]);
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
}
