import { useState } from 'react';
import { useBack } from '#kit';
import { useAuth } from '#services/account';
import { ForgotPasswordPage } from './ForgotPasswordPage';
import { initialScreen } from './initialScreen';
import { LoginPage } from './LoginPage';
import { OtpVerifyPage } from './OtpVerifyPage';
import { RegisterPage } from './RegisterPage';
import type { HandOver, OnNavigate, ScreenKey } from './screens';

/** All screens before the sign-in. The caller takes them away once somebody is signed in. */
export function AuthFlow() {
  const [{ screen, params }, setPlace] = useState<{ screen: ScreenKey; params: HandOver }>(() => ({
    screen: initialScreen(),
    params: {},
  }));
  const navigate: OnNavigate = (next, params = {}) => setPlace({ screen: next, params });

  useBack(() => navigate('login'), screen !== 'login');

  const { session } = useAuth();
  const [lastSession, setLastSession] = useState(session);
  if (session !== lastSession) {
    setLastSession(session);
    // A user who leaves the device to its owner is signed out, and starts again at the sign-in.
    if (!session) navigate('login');
  }

  switch (screen) {
    case 'register':
      return <RegisterPage onNavigate={navigate} googleData={params.googleData} />;
    case 'verify-otp':
      return <OtpVerifyPage onNavigate={navigate} params={params} />;
    case 'forgot-password':
      return <ForgotPasswordPage onNavigate={navigate} />;
    default:
      return <LoginPage onNavigate={navigate} />;
  }
}
