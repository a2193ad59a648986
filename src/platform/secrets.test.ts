/*
 * Checks `openSecrets` on real files in a temporary folder, with fake keyrings that work, throw,
 * forget or hang. The tests look at the answers and at the files left in the folder. Opening a
 * second store on the same folder plays a restarted program: it has no cached key, so it must find
 * everything through the files and the keyring it is given.
 */
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openSecrets, type Keyring } from './secrets';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'secrets-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * A first `set` with this one falls back to a key in secrets.key. The failing read matters only
 * where the key already lies in a keyring.
 */
const NONE: Keyring = {
  read: () => Promise.reject(new Error('no keyring')),
  // The library answers no promise where there is no keyring.
  write() {
    throw new Error('no keyring');
  },
};
/**
 * It accepts the key, but reading it back gives undefined, so the key goes into a file here, too.
 */
const FORGETFUL: Keyring = { read: () => Promise.resolve(undefined), write: () => Promise.resolve() };
const working = (): Keyring => {
  const kept = new Map<string, string>();
  return {
    read: (id) => Promise.resolve(kept.get(id)),
    write: (id, secret) => Promise.resolve(void kept.set(id, secret)),
  };
};
const open = (keyring: Keyring) => openSecrets({ folder, service: 'test', keyring });
const contents = (): string =>
  readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), 'latin1'))
    .join('\n');

describe.each([
  ['a keyring', working(), ['secrets.json']],
  ['no keyring', NONE, ['secrets.json', 'secrets.key']],
  ['a keyring that forgets', FORGETFUL, ['secrets.json', 'secrets.key']],
])('with %s', (_name, keyring, files) => {
  test('secrets outlast the program and never lie open', async () => {
    const secrets = open(keyring);
    expect(await secrets.get('mail')).toBeUndefined();
    // The name `__proto__` has to pass through `Object.fromEntries`, JSON and `Object.entries` as
    // an ordinary entry. Assigning it to a plain object would set the prototype instead and lose
    // it.
    await Promise.all([
      secrets.set('mail', 'pass wörd'),
      secrets.set('__proto__', 'x'),
      secrets.set('tax', 'k'.repeat(5000)),
    ]);
    await secrets.set('mail', 'newer wörd');
    await secrets.delete('tax');
    await secrets.delete('never there');

    const later = open(keyring);
    expect(await later.get('mail')).toBe('newer wörd');
    expect([...(await later.all()).keys()]).toEqual(expect.arrayContaining(['mail', '__proto__']));
    expect(await later.get('tax')).toBeUndefined();
    expect(await later.get('constructor')).toBeUndefined();
    expect(readdirSync(folder).sort()).toEqual(files);
    expect(contents()).not.toMatch(/wörd|wÃ¶rd|mail/);
    if (process.platform !== 'win32' && files.length === 2)
      expect(statSync(join(folder, 'secrets.key')).mode & 0o777).toBe(0o600);
  });
});

test('changes land in the order in which they were asked for', async () => {
  const secrets = open(NONE);
  await secrets.delete('session');
  expect(readdirSync(folder)).toEqual([]);
  await Promise.all([secrets.set('session', 'first'), secrets.delete('session')]);
  expect([...(await secrets.all()).keys()]).toEqual([]);
  await secrets.set('session', 'second');
  await Promise.all([secrets.delete('session'), secrets.set('session', 'third')]);
  expect(await secrets.get('session')).toBe('third');
});

// Each row reaches the same error another way: text that doesn't parse, a value the schema
// refuses, changed first bytes that fail the AES-GCM check, and an empty key instead of one of 32
// bytes.
test.each([
  ['half a file', () => writeFileSync(join(folder, 'secrets.json'), '{"sealed": "ab')],
  ['a file of something else', () => writeFileSync(join(folder, 'secrets.json'), '[]')],
  [
    'changed content',
    () =>
      writeFileSync(
        join(folder, 'secrets.json'),
        readFileSync(join(folder, 'secrets.json'), 'utf8').replace(/"sealed": "..../, '"sealed": "AAAA'),
      ),
  ],
  ['a missing key', () => rmSync(join(folder, 'secrets.key'))],
])('%s ends in a sentence, and is kept beside those that are stored next', async (_name, damage) => {
  await open(NONE).set('mail', 'word');
  damage();
  copyFileSync(join(folder, 'secrets.json'), join(folder, 'before'));
  await expect(open(NONE).get('mail')).rejects.toThrow("stored passwords can't be read");
  await expect(open(NONE).all()).rejects.toThrow("stored passwords can't be read");
  const secrets = open(NONE);
  // The damage makes the first writing put key and file aside and repeat its edits on an empty
  // store, so `mail` is gone afterwards.
  await Promise.all([secrets.set('session', 'new'), secrets.set('tax', 'key')]);
  expect([...(await open(NONE).all())]).toEqual([
    ['session', 'new'],
    ['tax', 'key'],
  ]);
  expect(readFileSync(join(folder, 'secrets.json.damaged'))).toEqual(readFileSync(join(folder, 'before')));
});

test('a keyring that stays locked loses nothing', async () => {
  const keyring = working();
  await open(keyring).set('mail', 'word');
  // The file names a key in the keyring, so the failed read gives an ordinary error. Only the
  // error for damage puts files aside, which is why the right keyring still finds `word`.
  await expect(open(NONE).set('mail', 'other')).rejects.toThrow('Unlock it');
  expect(await open(keyring).get('mail')).toBe('word');
});

test('a keyring that hangs is given up, and has one question at a time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const never = vi.fn(() => new Promise<never>(() => undefined));
    const hanging: Keyring = { read: never, write: never };
    const fresh = open(hanging).set('mail', 'word');
    // The limit starts when the keyring is asked, after real file work. Moving the clock sooner
    // would run ahead of a timer that doesn't exist yet.
    await vi.waitFor(() => expect(never).toHaveBeenCalled());
    await vi.advanceTimersByTimeAsync(60_000);
    await fresh;
    expect(await open(NONE).get('mail')).toBe('word');

    rmSync(join(folder, 'secrets.json'));
    await open(working()).set('mail', 'other');
    never.mockClear();
    const secrets = open(hanging);
    // Each `get` has its own limit, but the second question waits in the queue behind the first,
    // which never ends. So both time out, and the keyring is called once.
    const answers = Promise.allSettled([secrets.get('mail'), secrets.get('mail')]);
    await vi.waitFor(() => expect(never).toHaveBeenCalled());
    await vi.advanceTimersByTimeAsync(61_000);
    expect(await answers).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
    expect(never).toHaveBeenCalledOnce();
  } finally {
    vi.useRealTimers();
  }
});

test('thousands of changes keep nobody waiting, and each counts', async () => {
  const secrets = open(working());
  await secrets.set('mail', 'word');
  const began = performance.now();
  await Promise.all(Array.from({ length: 20_000 }, (_, n) => secrets.set(`note ${n % 7}`, String(n))));
  await secrets.delete('mail');
  expect(performance.now() - began).toBeLessThan(2000);
  // The last seven changes, 19,993 to 19,999, hit each remainder by 7 once, so exactly their
  // values must remain.
  expect([...(await secrets.all()).values()].toSorted()).toEqual(
    Array.from({ length: 7 }, (_, n) => String(19_993 + n)),
  );
});
