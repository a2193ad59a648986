import { createRoot } from 'react-dom/client';
import { startAccount } from './account';
import { connectToHost } from './host/connection';
import { answerPrintDialogs } from './printing';
import { ensureInit } from './settings/settingsStore';

connectToHost();
answerPrintDialogs();
// Who is signed in, and in which colours, must be known before the first screen is drawn, or another one would flash
// by.
const [{ App }] = await Promise.all([import('./start/App'), startAccount(), ensureInit()]);
const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
