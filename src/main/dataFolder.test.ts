/*
 * Checks which data folders are accepted at the start and which are refused, on real files with
 * real owners and rights. Each test gets a fresh folder with the files of a shop and its accounts,
 * then changes one owner or some rights. Tests that need a second user are skipped where none can
 * be used.
 */
import { chmodSync, chownSync, existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { canStartStranger } from '#platform/testStranger';
import { prepareDataFolder } from './dataFolder';

const usualMask = process.umask();
let root: string;
let folder: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'tavo-data-'));
  folder = join(root, 'tavo');
  // As an earlier version has left it.
  for (const name of ['cloud', 'images']) mkdirSync(join(folder, name), { recursive: true });
  for (const name of ['tavo.db', 'cloud/cloud.db', 'cloud/cloud.db-wal', 'notes.txt'])
    writeFileSync(join(folder, name), '');
  // mkdtemp makes the folder private. Now others can look in but change nothing, so a refusal
  // comes from what the test itself alters.
  chmodSync(root, 0o755);
});
afterEach(() => {
  // The mask belongs to the whole process and would otherwise carry over to later tests.
  process.umask(usualMask);
  rmSync(root, { recursive: true, force: true });
});

const lend = (name: string) => chownSync(join(folder, name), 65_534, 65_534);

test.skipIf(!canStartStranger).each(['', 'tavo.db', 'cloud', 'cloud/cloud.db', 'cloud/cloud.db-wal', 'images'])(
  'nothing starts on what another user has made: tavo/%s',
  async (name) => {
    lend(name);
    // The owner matters even when the folder above keeps everybody else out.
    for (const mode of [0o755, 0o700]) {
      chmodSync(root, mode);
      const refusal = `${join(folder, name)} belongs to another user of this computer. Start with a copy`;
      await expect(prepareDataFolder(folder)).rejects.toThrow(refusal);
    }
  },
);

test.skipIf(!canStartStranger)(
  'nothing starts where another user can exchange the folder, which is named',
  async () => {
    // Whoever can write in the folder above can rename this one and put another in its place.
    chmodSync(root, 0o777);
    await expect(prepareDataFolder(folder)).rejects.toThrow(
      new RegExp(`can change what is in ${root}\\. .* in TAVO_DATA_DIR\\.$`),
    );
  },
);

test.skipIf(!canStartStranger).each(['tavo.db', 'images'])(
  'nothing starts on what another user could change until now: %s',
  async (name) => {
    // The rights have to be looked at before they are tightened, or the sign that others could
    // write here would be gone.
    chmodSync(join(folder, name), 0o777);
    await expect(prepareDataFolder(folder)).rejects.toThrow(`can change what is in ${join(folder, name)}`);
  },
);

test.skipIf(process.platform === 'win32')(
  "a new folder and an earlier version's are taken, whoever's other files lie there",
  async () => {
    // This name isn't among the program's own entries, so its owner doesn't count.
    if (canStartStranger) lend('notes.txt');
    // As on a disk that Windows uses, too.
    for (const name of ['', 'images']) chmodSync(join(folder, name), 0o777);
    // Closed to others, the folder above makes the open rights below it harmless, unlike in the
    // test before.
    chmodSync(root, 0o700);
    await prepareDataFolder(folder);
    // 0o077 covers the rights of group and others, so 0o700 passes and 0o755 would leave 0o055.
    for (const name of ['', 'tavo.db', 'cloud/cloud.db']) expect(statSync(join(folder, name)).mode & 0o077).toBe(0);
    const fresh = join(dirname(folder), 'new', 'tavo');
    await prepareDataFolder(fresh);
    expect(existsSync(fresh)).toBe(true);
  },
);
