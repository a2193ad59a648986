import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fillShop } from '../../../tests/shops/fillShop';
import { tradeOf } from '../../../tests/shops/trade';
import { startComputer, type Computer } from './testComputer';

const KILLS = 24;
const AT_ONCE = 4;
const inSources = (name: string): string => fileURLToPath(new URL(name, import.meta.url));

let root: string;
let program: string;
let archive: string;
const SIZES = { old: 150, new: 400 };
const salesOf = new Map<string, unknown>();

const countSales = (shop: Computer): unknown => shop.db().prepare('SELECT count(*) FROM sales').pluck().get();

/** Each shop has as many pictures as letters in its name, and that name in its settings. */
async function openShop(name: keyof typeof SIZES): Promise<string> {
  const folder = join(root, name);
  mkdirSync(join(folder, 'images'), { recursive: true });
  for (const letter of name) writeFileSync(join(folder, 'images', `${letter}.png`), name);
  const shop = await startComputer(folder);
  await fillShop(shop.db(), tradeOf({ sales: SIZES[name], items: 20, parties: 20 }));
  const show = shop.db().prepare('UPDATE products SET image = ? WHERE id = ?');
  [...name].forEach((letter, place) => show.run(`/products/${letter}.png`, place + 1));
  await shop.settings.setSettings({ vals: { companyName: name } });
  salesOf.set(name, countSales(shop));
  const { path } = await shop.backups.createBackup('manual');
  shop.stop();
  return path;
}

beforeAll(async () => {
  // The program is built inside the project, because it has to find the installed packages.
  const cache = inSources('../../../.cache');
  mkdirSync(cache, { recursive: true });
  root = mkdtempSync(join(cache, 'killed-'));
  program = join(root, 'restore.js');
  buildSync({
    entryPoints: { restore: inSources('testRestore.child.ts'), backupWorker: inSources('worker.ts') },
    outdir: root,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  await openShop('old');
  archive = await openShop('new');
}, 60_000);
afterAll(() => rmSync(root, { recursive: true }));

/**
 * Starts a restore on a copy of the old shop, and answers its output up to its end or to the moment when it is killed.
 */
async function restoreOn(folder: string, killed: (start: number) => Promise<unknown>, limit = ''): Promise<string> {
  cpSync(join(root, 'old'), folder, { recursive: true });
  const child = spawn('sh', ['-c', `${limit} exec "$@"`, 'sh', process.execPath, program, folder, archive], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const end = once(child, 'close');
  let said = '';
  child.stdout.on('data', (text) => (said += text));
  await once(child.stdout, 'data');
  await Promise.race([killed(performance.now()), end]);
  child.kill('SIGKILL');
  await end;
  return said;
}

const never = () => new Promise(() => undefined);

/**
 * Starts the shop again, and answers whether it is the old or the new one. All its parts must belong to the same one.
 */
async function shopIn(folder: string): Promise<string> {
  const shop = await startComputer(folder);
  const name = shop.settings.getSettings().vals.companyName;
  expect(shop.db().pragma('integrity_check', { simple: true })).toBe('ok');
  expect(countSales(shop)).toBe(salesOf.get(name));
  const pictures = readdirSync(join(folder, 'images'));
  expect(pictures).toEqual([...name].sort().map((letter) => `${letter}.png`));
  for (const picture of pictures) expect(readFileSync(join(folder, 'images', picture), 'utf8')).toBe(name);
  expect(readdirSync(folder).filter((entry) => entry.startsWith('restor'))).toEqual([]);
  await shop.erp.executor.writeTx([{ sql: "INSERT INTO brands (name) VALUES ('New')" }]);
  shop.stop();
  return name;
}

test.skipIf(process.platform === 'win32')(
  'a restore that is killed at any moment leaves the old shop or the new one',
  async () => {
    const start = performance.now();
    expect(await restoreOn(join(root, 'whole'), never)).toBe('begins done');
    const took = performance.now() - start;
    expect(await shopIn(join(root, 'whole'))).toBe('new');

    const found = new Set<string>();
    for (let first = 0; first < KILLS; first += AT_ONCE) {
      const numbers = Array.from({ length: AT_ONCE }, (_, n) => first + n);
      const atAnyMoment = () => sleep(Math.random() * took);
      /**
       * Kills the restore while it replaces the old shop. That takes only a few milliseconds, which a random moment
       * would hardly ever hit.
       */
      const whileReplacing = (folder: string) => async () => {
        while (!existsSync(join(folder, 'restored'))) await nextTurn();
        await sleep(Math.random() * 15);
      };
      await Promise.all(
        numbers.map((number) => {
          const folder = join(root, `${number}`);
          return restoreOn(folder, number % 2 ? whileReplacing(folder) : atAnyMoment);
        }),
      );
      for (const number of numbers) {
        const name = await shopIn(join(root, `${number}`));
        if (number % 2) expect(name).toBe('new');
        found.add(name);
      }
    }
    expect([...found].sort()).toEqual(['new', 'old']);
  },
  180_000,
);

test.skipIf(process.platform === 'win32')(
  'a disk that takes no more leaves the old shop',
  async () => {
    // The largest file that may be written, in blocks of 512 bytes. The first limit is too small for the new shop's
    // database, the second for the backup of the old shop.
    for (const blocks of [300, 1500]) {
      const folder = join(root, `full ${blocks}`);
      expect(await restoreOn(folder, never, `ulimit -f ${blocks};`)).toMatch(/^begins failed: /);
      expect(await shopIn(folder)).toBe('old');
    }
  },
  60_000,
);
