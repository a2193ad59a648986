import { afterEach, expect, it, vi } from 'vitest';
import type { PhoneLogin } from '#device/phonePlugins';
import { signInWithGoogle } from './googleSignIn';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

it("asks the phone's own plugin, and says so when that is missing or names nobody", async () => {
  vi.stubGlobal('isPhoneShell', true);
  vi.stubEnv('VITE_GOOGLE_WEB_CLIENT_ID', 'web-client');
  await expect(signInWithGoogle()).rejects.toThrow("isn't set up on this phone");

  const SocialLogin = { initialize: vi.fn<PhoneLogin['initialize']>(), login: vi.fn<PhoneLogin['login']>() };
  SocialLogin.login.mockResolvedValueOnce({ result: { idToken: 'amna' } }).mockResolvedValueOnce({ result: {} });
  vi.stubGlobal('phonePlugins', { SocialLogin });
  expect(await signInWithGoogle()).toEqual({ idToken: 'amna' });
  expect(SocialLogin.initialize).toHaveBeenCalledWith({ google: { webClientId: 'web-client' } });
  await expect(signInWithGoogle()).rejects.toThrow('Google sign-in did not return a credential.');
});
