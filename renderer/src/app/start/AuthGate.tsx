import { AuthFlow } from '#pages/signIn';
import { useAuth } from '#services/account';
import { PosWindowApp } from './PosWindowApp';
import { MainApp } from './MainApp';

/** The purpose of this window: "tavo" for a checkout window, nothing for the main window. */
const initialView = new URLSearchParams(globalThis.location?.search).get('view');

/** Shows the sign-in until somebody is signed in. */
export function AuthGate() {
  const { isAuthenticated, user } = useAuth();
  if (!isAuthenticated) return <AuthFlow />;
  // A new key builds the whole app anew, so that the next user sees nothing that the one before had open.
  const key = String(user?.id);
  return initialView === 'tavo' ? <PosWindowApp key={key} /> : <MainApp key={key} />;
}
