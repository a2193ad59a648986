import { createRoot } from 'react-dom/client';
import { startAccount } from './account';
import { connectToHost } from './host/connection';
import { answerPrintDialogs } from './printing';

connectToHost();
answerPrintDialogs();
// Who is signed in must be known before the first screen is drawn, or it would flash by.
const [{ App }] = await Promise.all([import('./start/App'), startAccount()]);
const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
