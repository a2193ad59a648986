import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { CHANNELS, areaOf } from '../bridge/channels';
import { BridgeServer } from '../bridge/server';
import { startHost } from './host';

const STILL_TO_COME = ['backup', 'sync', 'sharedUsers', 'customRoles'];

vi.mock('./door/pages', () => ({ servePages: async () => ({ pages: () => undefined }) }));

test('every channel that pages call has its handler, except in the areas still to come', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'host-'));
  vi.stubEnv('API_BASE_URL', '');
  vi.stubEnv('CHROME_PATH', 'no browser');
  vi.spyOn(console, 'log').mockReturnValue();
  const register = vi.spyOn(BridgeServer.prototype, 'register');
  const steps: (() => unknown)[] = [];
  try {
    expect(await startHost(folder, { onQuit: (step) => steps.unshift(step), quit: async () => undefined }, () => undefined)).toBe('running');
    const called = Object.entries(CHANNELS).filter(([, { kind }]) => kind !== 'push');
    expect(register.mock.contexts.find((one) => one instanceof BridgeServer)?.unserved()).toEqual(called.map(([channel]) => channel).filter((channel) => STILL_TO_COME.includes(areaOf(channel))));
  } finally {
    for (const step of steps) await step();
    await rm(folder, { recursive: true });
  }
});
