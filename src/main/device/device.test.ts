import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import { NO_OUTSIDE_ADDRESSES } from '#shared/deployment/deployment';
import { registerDeviceIpc } from './device';

test.each(['', '{"systemId": "a', '[]'])('a device whose file holds %j gets a new id and keeps it', async (content) => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'device-'));
  await writeFile(join(dataFolder, 'device.json'), content);
  const ids = async (): Promise<string[]> => {
    let handlers: AreaHandlers<'device', never> | undefined;
    registerDeviceIpc({ register: (_area: string, given: typeof handlers) => (handlers = given) } as never, {
      dataFolder,
      deployment: {
        apiBaseUrl: '',
        apiKey: '',
        googleWebClientId: '',
        hasOwnAccounts: false,
        outside: NO_OUTSIDE_ADDRESSES,
      },
    });
    const answers = await Promise.all([handlers?.describe(undefined as never), handlers?.describe(undefined as never)]);
    return answers.map((answer) => answer?.systemId ?? '');
  };
  const [first = '', second] = await ids();
  expect(first).toMatch(/^[0-9a-f-]{36}$/);
  expect([second, ...(await ids())]).toEqual([first, first, first]);
  await rm(dataFolder, { recursive: true });
});
