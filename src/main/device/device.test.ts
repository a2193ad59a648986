/*
 * Checks when a data folder keeps its device id and when it gets another. The tests of ids use
 * real temporary folders, so what one call of `readOrMakeId` writes to `device.json` is what the
 * next one reads. Most pass in a made-up computer, which keeps the outcome independent of the
 * machine that runs them.
 */
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import { NO_OUTSIDE_ADDRESSES } from '#shared/deployment/deployment';
import { isOfCard } from './computer';
import { readOrMakeId, registerDeviceIpc } from './device';

test.each(['', '{"systemId": "a', '[]'])('a device whose file holds %j gets a new id and keeps it', async (content) => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'device-'));
  await writeFile(join(dataFolder, 'device.json'), content);
  // Registers anew, as a restart would. The promise of the registration before is out of reach, so
  // a repeated id can only come from the file.
  const ids = async (): Promise<string[]> => {
    let handlers: AreaHandlers<'device', never> | undefined;
    registerDeviceIpc({ register: (_area: string, given: typeof handlers) => (handlers = given) } as never, {
      dataFolder,
      deployment: {
        apiBaseUrl: '',
        googleWebClientId: '',
        hasOwnAccounts: false,
        outside: NO_OUTSIDE_ADDRESSES,
      },
    });
    // Both calls must share one promise: each on its own would find no usable id and could make a
    // different one.
    const answers = await Promise.all([handlers?.describe(undefined as never), handlers?.describe(undefined as never)]);
    return answers.map((answer) => answer?.systemId ?? '');
  };
  const [first = '', second] = await ids();
  expect(first).toMatch(/^[0-9a-f-]{36}$/);
  expect([second, ...(await ids())]).toEqual([first, first, first]);
  await rm(dataFolder, { recursive: true });
});

const CARD = '3c:52:82:00:00:01';
const WIRELESS = '3c:52:82:00:00:02';
const OTHER = 'a4:bb:6d:00:00:03';

// The folder was first used by `till` with CARD. One shared address is enough, whatever the name.
// The name decides only where a side has no address: `till` is then the same, `Counter` is new.
test.each([
  ['a new name', { name: 'Counter', addresses: [CARD] }, 'same'],
  ['one more network card', { name: 'till', addresses: [WIRELESS, CARD] }, 'same'],
  ['no network', { name: 'till', addresses: [] }, 'same'],
  ['the cards of another computer, on a copied disk', { name: 'till', addresses: [OTHER] }, 'new'],
  ['another name and no network', { name: 'Counter', addresses: [] }, 'new'],
])('a data folder on a computer with %s has the %3$s id', async (_computer, present, expected) => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'device-'));
  const first = await readOrMakeId(dataFolder, { name: 'till', addresses: [CARD] });
  const next = await readOrMakeId(dataFolder, present);
  expect(next === first ? 'same' : 'new').toBe(expected);
  expect(await readOrMakeId(dataFolder, present)).toBe(next);
  await rm(dataFolder, { recursive: true });
});

test('a laptop that uses one of its network cards at a time gets one new id at most', async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'device-'));
  const ids = new Set<string>();
  // CARD makes the first id. WIRELESS matches nothing noted and makes the second, but the note
  // then holds both addresses, so the last two calls keep that id. Without the merged note there
  // would be four.
  for (const address of [CARD, WIRELESS, CARD, WIRELESS])
    ids.add(await readOrMakeId(dataFolder, { name: 'till', addresses: [address] }));
  expect(ids.size).toBe(2);
  await rm(dataFolder, { recursive: true });
});

test('a copy of the data folder beside the first gets an id of its own', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'device-'));
  const [first, copy] = [join(parent, 'first'), join(parent, 'copy')];
  await mkdir(first);
  const id = await readOrMakeId(first);
  await cp(first, copy, { recursive: true });
  expect(await readOrMakeId(copy)).not.toBe(id);
  expect(await readOrMakeId(first)).toBe(id);
  await rm(parent, { recursive: true });
});

test('the id of an earlier version stays', async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'device-'));
  await writeFile(join(dataFolder, 'device.json'), '{"systemId": "a"}');
  // With no computer noted, the present one is taken as the noted one and written down. Only
  // because of that is OTHER a stranger in the next call.
  expect(await readOrMakeId(dataFolder, { name: 'till', addresses: [CARD] })).toBe('a');
  expect(await readOrMakeId(dataFolder, { name: 'till', addresses: [OTHER] })).not.toBe('a');
  await rm(dataFolder, { recursive: true });
});

// The bit of value 2 in the first byte marks a made-up address: clear in 3c, set in 0a and 02. The
// all-zero address and the last one pass that test, so each needs a check of its own.
test.each([
  [CARD, true],
  ['00:00:00:00:00:00', false],
  ['0a:00:27:00:00:00', false],
  ['02:42:ac:11:00:02', false],
  ['00:50:56:c0:00:08', false],
])('the address %s belongs to a network card: %s', (mac, expected) => {
  expect(isOfCard(mac)).toBe(expected);
});
