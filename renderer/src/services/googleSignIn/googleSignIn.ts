import { isNativeMobile } from '#device/build';
import { getPhonePlugins } from '#device/phonePlugins';
import { GOOGLE_WEB_CLIENT_ID } from '../cloud/client';
import { signInWeb } from './googleButton';

/** Asks Google who the user is: on the desktop in their own browser. Fails with a sentence for the user. */
export async function signInWithGoogle(): Promise<{ idToken: string }> {
  if (globalThis.api) return globalThis.api.googleAuth.signIn();
  return (isNativeMobile() ? signInNative : signInWeb)(GOOGLE_WEB_CLIENT_ID);
}

/** Makes a pending `signInWithGoogle` fail at once. */
export async function cancelSignInWithGoogle(): Promise<void> {
  await globalThis.api?.googleAuth.cancel();
}

/** Signs in with one of the phone's own Google accounts. */
async function signInNative(webClientId: string | undefined): Promise<{ idToken: string }> {
  const plugin = getPhonePlugins().SocialLogin;
  if (!plugin || !webClientId)
    throw new Error("Google sign-in isn't set up on this phone. Sign in with your password instead.");
  await plugin.initialize({ google: { webClientId } });
  const { result } = await plugin.login({ provider: 'google', options: { scopes: ['email', 'profile'] } });
  if (!result?.idToken) throw new Error('Google sign-in did not return a credential.');
  return { idToken: result.idToken };
}
