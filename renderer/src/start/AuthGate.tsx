import { useAuth } from '../account';
import { PosWindowApp } from '../pos/PosWindowApp';
import { AuthFlow } from '../signIn';
import { MainApp } from './MainApp';

/** Which kind of window this page is for. */
const initialView = new URLSearchParams(globalThis.location?.search).get('view');

/** Nobody comes past it without a session. */
export function AuthGate() {
  const { isAuthenticated } = useAuth();
  if (!isAuthenticated) return <AuthFlow />;
  return initialView === 'tavo' ? <PosWindowApp /> : <MainApp />;
}
