import { mkdir, mkdtemp, readFile, readdir, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, test } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import { BridgeServer, type Caller } from '#bridge/server';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import type { FileDialogs } from './fileDialogs';
import { registerFilesIpc } from './files';

const caller: Caller = { id: 'page', windowId: undefined, push: () => undefined, onGone: () => undefined };
let folder: string;
let chosen: string;
let files: AreaHandlers<'files', Caller>;

beforeEach(async () => {
  folder = await mkdtemp(`${tmpdir()}/files-`);
  chosen = join(folder, 'chosen.txt');
  await writeFile(chosen, 'hello');
  await writeFile(join(folder, 'settings.json'), '{}');
  const dialogs: FileDialogs = { open: async () => [chosen], save: async () => chosen, folder: async () => folder };
  const bridge = new BridgeServer(String);
  bridge.register = (_area, handlers) => void (files = handlers as unknown as typeof files);
  registerFilesIpc(bridge, {
    dataFolder: folder,
    dialogs,
    clock: createTestClock(1_800_000_000_000),
    log: createLog([]),
  });
});

test('only what a dialog returned is read or written', async () => {
  await expect(files.readAsBase64(caller, chosen)).rejects.toThrow('Choose the file');
  await files.pick(caller);
  expect(await files.readAsBase64(caller, chosen)).toBe(btoa('hello'));
  await expect(files.writeBase64(caller, chosen, btoa('new'))).rejects.toThrow('Choose where');
  await files.pickSaveLocation(caller);
  await files.writeBase64(caller, chosen, btoa('new'));
  expect(await readFile(chosen, 'utf8')).toBe('new');
  await expect(files.readAsBase64(caller, join(folder, 'settings.json'))).rejects.toThrow('Choose the file');
});

describe.skipIf(process.platform !== 'linux')("the program's own files", () => {
  const OWN = ['secrets.key', 'secrets.json', 'door.json', 'cloud/cloud.db', 'browser/storage', 'tavo.db'];
  const choose = async (name: string): Promise<void> => {
    chosen = name.startsWith('/proc') ? name.replace('DATA', folder) : `${folder}/${name}`;
    await Promise.all([files.pick(caller), files.pickSaveLocation(caller)]);
  };
  beforeEach(async () => {
    for (const name of ['cloud', 'browser']) await mkdir(join(folder, name));
    for (const name of OWN) await writeFile(join(folder, name), 'own');
    await symlink(join(folder, 'secrets.key'), join(folder, 'link.png'));
    await symlink(folder, join(folder, 'same'));
  });
  const WAYS_ROUND = ['link.png', 'same/secrets.key', 'cloud/../secrets.key', '/proc/self/rootDATA/secrets.key'];

  test.each([...OWN, ...WAYS_ROUND, 'tavo.db-wal', '/proc/self/environ'])('%s is not handed out', async (name) => {
    await choose(name);
    await expect(files.readAsBase64(caller, chosen)).rejects.toThrow('belongs to TAVO itself');
  });

  test.each([...OWN, ...WAYS_ROUND, 'tavo.db-wal', 'same/instance.json', 'browser/new/file'])(
    '%s is not written',
    async (name) => {
      await choose(name);
      await expect(files.writeBase64(caller, chosen, btoa('new'))).rejects.toThrow('keeps its own data there');
      for (const own of OWN) expect(await readFile(join(folder, own), 'utf8')).toBe('own');
    },
  );
});

test('pictures stored in one moment keep names of their own', async () => {
  const stored = await Promise.all(
    ['a', 'b', 'c'].map((text) => files.saveStoredImage(caller, btoa(text), 'C:\\Logo.JPG', 'product')),
  );
  const shown = await Promise.all(stored.map(({ fileName }) => files.readStoredImageAsDataUrl(caller, fileName)));
  expect(shown).toEqual(['a', 'b', 'c'].map((text) => `data:image/jpeg;base64,${btoa(text)}`));
  expect(stored.map(({ fileName }) => fileName).sort()).toEqual(
    [0, 1, 2].map((one) => `/products/product-180000000000${one}.jpg`),
  );
  expect(await readdir(join(folder, 'images'))).toHaveLength(3);
});

test.each(['../settings.json', '..', '', 'missing.png', 'C:\\images\\missing.png'])(
  'the reference %j leads to no picture',
  async (reference) => {
    expect(await files.readStoredImageAsDataUrl(caller, reference)).toBeNull();
  },
);

test('a category may only have letters and digits', async () => {
  await expect(files.saveStoredImage(caller, btoa('x'), 'a.png', '../x')).rejects.toThrow('letters and digits');
  expect((await files.saveStoredImage(caller, btoa('x'), '', 'logo')).fileName).toMatch(/^logo-\d+\.png$/);
});
