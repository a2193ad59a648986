/*
 * Checks that the plugin and the client id are both there, initializes the plugin with the id, and
 * only then logs in.
 */
import { getPhonePlugins } from '#device/phonePlugins';

/** Signs in with one of the phone's own Google accounts. */
export async function signInNative(webClientId: string | undefined): Promise<{ idToken: string }> {
  const plugin = getPhonePlugins().SocialLogin;
  if (!plugin || !webClientId)
    throw new Error("Google sign-in isn't set up on this phone. Sign in with your password instead.");
  await plugin.initialize({ google: { webClientId } });
  const { result } = await plugin.login({ provider: 'google', options: { scopes: ['email', 'profile'] } });
  // An empty token counts as none, so a caller that gets an answer has a token.
  if (!result?.idToken) throw new Error('Google sign-in did not return a credential.');
  return { idToken: result.idToken };
}
