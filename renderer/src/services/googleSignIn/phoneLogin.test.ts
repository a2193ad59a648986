/*
 * Drives the phone's path of `signInWithGoogle` with stubbed globals, from a missing plugin to a
 * good answer and an empty one.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { PhoneLogin } from '#device/phonePlugins';
import { setDeployment } from '../cloud/client';
import { signInWithGoogle } from './googleSignIn';

afterEach(() => void vi.unstubAllGlobals());

it("asks the phone's own plugin, and says so when that is missing or names nobody", async () => {
  vi.stubGlobal('isPhoneShell', true);
  setDeployment({ googleWebClientId: 'web-client' });
  // The client id is set by now, so it is the missing plugin that makes this fail.
  await expect(signInWithGoogle()).rejects.toThrow("isn't set up on this phone");

  const SocialLogin = { initialize: vi.fn<PhoneLogin['initialize']>(), login: vi.fn<PhoneLogin['login']>() };
  // Two answers wait in order: the first call gets a token, the second a result without one.
  SocialLogin.login.mockResolvedValueOnce({ result: { idToken: 'amna' } }).mockResolvedValueOnce({ result: {} });
  vi.stubGlobal('phonePlugins', { SocialLogin });
  expect(await signInWithGoogle()).toEqual({ idToken: 'amna' });
  expect(SocialLogin.initialize).toHaveBeenCalledWith({ google: { webClientId: 'web-client' } });
  await expect(signInWithGoogle()).rejects.toThrow('Google sign-in did not return a credential.');
});
