import { createRoot } from 'react-dom/client';
import { ensureInit } from '#data/settings/settingsStore';
import { connectToHost } from '#device/connection';
import { startAccount } from '#services/account';
import { answerPrintDialogs } from '#services/printing';

connectToHost();
answerPrintDialogs();
// Who is signed in, and in which colours, must be known before the first screen is drawn, or another one would flash
// by.
const [{ App }] = await Promise.all([import('#app/start/App'), startAccount(), ensureInit()]);
const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
