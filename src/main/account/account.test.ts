import { expect, onTestFinished, test, vi } from 'vitest';
import type { BridgeServer } from '#bridge/server';
import { registerAccountIpc, type AccountOptions } from './account';

test('nothing that somebody of the shop before has begun keeps the next one out for ever', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const register = vi.fn();
  const relaunch = vi.fn();
  const options = {
    signedIn: { waitingShop: async () => ({ account: 2 }) },
    isSaleOpen: () => false,
    engine: { clearSession: () => undefined, finished: async () => undefined },
    backups: { replaceShop: (replace: () => unknown) => replace() },
    relaunch,
  } as unknown as AccountOptions;
  const holdCalls = () => ({ othersAreDone: new Promise(() => undefined), release: () => undefined });
  const bridge = { register, holdCalls } as unknown as BridgeServer;
  registerAccountIpc(bridge, options);
  const [, { takeOver }] = register.mock.calls[0] as [string, { takeOver(page: object): Promise<void> }];
  const refused = expect(takeOver({})).rejects.toThrow('so TAVO starts again');
  await vi.advanceTimersByTimeAsync(60_000);
  await refused;
  expect(relaunch).toHaveBeenCalledOnce();
});
