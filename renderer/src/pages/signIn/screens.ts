import type { PendingAccount } from '#services/account';
import type { GoogleData } from './googleIdentity';

export type ScreenKey = 'login' | 'register' | 'verify-otp' | 'forgot-password';

/** The values that one screen hands to the next. */
export interface HandOver {
  googleData?: GoogleData;
  /** The account that the one-time code confirms. */
  account?: PendingAccount;
  /** The service's sentence on where it sent the code. */
  message?: string | null | undefined;
}
export type OnNavigate = (screen: ScreenKey, params?: HandOver) => void;
