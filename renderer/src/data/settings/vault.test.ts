/*
 * Checks that callers of the vault share a read only while it is running.
 */
import { expect, it, vi } from 'vitest';
import { openVault } from './vault';

it('is read once for all who ask at the same time, and anew for who asks later', async () => {
  const load = vi.fn(async () => ({ 'account.session': 'x' }));
  vi.stubGlobal('api', { secrets: { load } });
  const [first, second] = await Promise.all([openVault().load(), openVault().load()]);
  expect([first, second, load.mock.calls.length]).toEqual([{ 'account.session': 'x' }, { 'account.session': 'x' }, 1]);
  // The earlier read has settled and been forgotten, so this one reaches the host again.
  await openVault().load();
  expect(load).toHaveBeenCalledTimes(2);
  vi.unstubAllGlobals();
});
