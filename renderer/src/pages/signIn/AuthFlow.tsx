import { useEffect, useState } from 'react';
import { Button } from '@fluentui/react-components';
import { isLoadedInUse } from '#device/pageKey';
import { useBack } from '#kit';
import { hasServed, signOutAnew, useAuth } from '#services/account';
import { AuthHeader, AuthLayout } from './AuthLayout';
import { ForgotPasswordPage } from './ForgotPasswordPage';
import { initialScreen } from './initialScreen';
import { LoginPage } from './LoginPage';
import { OtpVerifyPage } from './OtpVerifyPage';
import { RegisterPage } from './RegisterPage';
import type { HandOver, OnNavigate, ScreenKey } from './screens';

/**
 * All screens before the sign-in. The caller takes them away once somebody is signed in. Where somebody has been in, none asks
 * for a password: a script of theirs could still be there, and read what the next one types.
 */
export function AuthFlow() {
  const [{ screen, params }, setPlace] = useState<{ screen: ScreenKey; params: HandOver }>(() => ({
    screen: initialScreen(),
    params: {},
  }));
  const navigate: OnNavigate = (next, params = {}) =>
    hasServed() ? void signOutAnew() : setPlace({ screen: next, params });

  useBack(() => navigate('login'), screen !== 'login');
  useEffect(holdUndo, []);

  const { session } = useAuth();
  const [lastSession, setLastSession] = useState(session);
  if (session !== lastSession) {
    setLastSession(session);
    // A user who leaves the device to its owner is signed out, and starts again at the sign-in.
    if (!session) setPlace({ screen: 'login', params: {} });
  }

  if (session || isLoadedInUse) return <StillSignedIn />;
  // These go on until a new shop is set up, with its owner in.
  if (screen === 'register') return <RegisterPage onNavigate={navigate} googleData={params.googleData} />;
  if (screen === 'verify-otp') return <OtpVerifyPage onNavigate={navigate} params={params} />;
  if (hasServed()) return <StillSignedIn />;
  return screen === 'forgot-password' ? (
    <ForgotPasswordPage onNavigate={navigate} />
  ) : (
    <LoginPage onNavigate={navigate} />
  );
}

/** Ctrl+Z would bring a password back that somebody has taken out of its box again. */
function holdUndo(): () => void {
  const hold = (event: InputEvent): void => void (event.inputType.startsWith('history') && event.preventDefault());
  addEventListener('beforeinput', hold);
  return () => removeEventListener('beforeinput', hold);
}

function StillSignedIn() {
  return (
    <AuthLayout>
      <AuthHeader
        title="Somebody is still signed in"
        subtitle="Go on in the window where they signed in, or sign out and begin anew."
      />
      <Button appearance="primary" size="large" autoFocus onClick={() => void signOutAnew()}>
        Sign out
      </Button>
    </AuthLayout>
  );
}
