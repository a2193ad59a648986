import { isNativeMobile } from '#device/build';
import { GOOGLE_WEB_CLIENT_ID } from '../cloud/client';
import { signInWeb } from './googleButton';
import { signInNative } from './phoneLogin';

/**
 * Asks Google who the user is. On the desktop this happens in the user's own browser, and lasts until they are done
 * there. Fails with a sentence for the user.
 */
export async function signInWithGoogle(): Promise<{ idToken: string }> {
  if (globalThis.api) return globalThis.api.googleAuth.signIn();
  return (isNativeMobile() ? signInNative : signInWeb)(GOOGLE_WEB_CLIENT_ID);
}

/** Makes a pending `signInWithGoogle` fail at once. */
export async function cancelSignInWithGoogle(): Promise<void> {
  await globalThis.api?.googleAuth.cancel();
}
