import { AuthFlow } from '#pages/signIn';
import { useAuth } from '#services/account';
import { PosWindowApp } from './PosWindowApp';
import { MainApp } from './MainApp';

/** Which kind of window this page is for. */
const initialView = new URLSearchParams(globalThis.location?.search).get('view');

/** Nobody comes past it without a session. */
export function AuthGate() {
  const { isAuthenticated, user } = useAuth();
  if (!isAuthenticated) return <AuthFlow />;
  // What one user has open is gone when another one comes.
  const key = String(user?.id);
  return initialView === 'tavo' ? <PosWindowApp key={key} /> : <MainApp key={key} />;
}
