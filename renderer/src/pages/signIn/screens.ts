import type { GoogleData } from './googleIdentity';

export type ScreenKey = 'login' | 'register' | 'verify-otp' | 'forgot-password';

/** What one screen hands to the next. */
export interface HandOver {
  googleData?: GoogleData;
  /** Who the one-time code is for. */
  userId?: string | number | null | undefined;
  email?: string;
  /** What the service says of the code's way. */
  message?: string | null | undefined;
}
export type OnNavigate = (screen: ScreenKey, params?: HandOver) => void;
