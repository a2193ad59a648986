import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CHANNELS, areaOf } from '../bridge/channels';
import { BridgeServer } from '../bridge/server';
import { startHost } from './host';

const STILL_TO_COME = ['backup', 'sync', 'sharedUsers', 'customRoles'];

vi.mock('./door/pages', () => ({ servePages: async () => ({ pages: () => undefined }) }));

let folder: string;
let steps: (() => unknown)[];
const start = (): Promise<string> => startHost(folder, { onQuit: (step) => steps.unshift(step), quit: async () => undefined }, () => undefined);

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'host-'));
  steps = [];
  vi.stubEnv('API_BASE_URL', '');
  vi.stubEnv('CHROME_PATH', 'no browser');
  vi.spyOn(console, 'log').mockReturnValue();
});
afterEach(async () => {
  for (const step of steps) await step();
  await rm(folder, { recursive: true });
});

test('every channel that pages call has its handler, except in the areas still to come', async () => {
  const register = vi.spyOn(BridgeServer.prototype, 'register');
  await start();
  const called = Object.entries(CHANNELS).flatMap(([channel, { kind }]) => (kind === 'push' ? [] : [channel]));
  const bridge = register.mock.contexts.find((one) => one instanceof BridgeServer);
  expect(bridge?.unserved()).toEqual(called.filter((channel) => STILL_TO_COME.includes(areaOf(channel))));
});

test('the shop opens also when the accounts of this computer are damaged, and says what to do', async () => {
  await mkdir(join(folder, 'cloud'));
  await writeFile(join(folder, 'cloud', 'cloud.db'), 'damaged'.repeat(100));
  expect(await start()).toBe('running');
  expect(vi.mocked(console.log).mock.calls.join()).toContain(`put ${join(folder, 'cloud', 'cloud.db')} back`);
});
