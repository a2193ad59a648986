/*
 * Kills the start of the host's database at random moments, in processes of their own, and checks
 * that the next start completes it. One start that is left alone measures how long the whole
 * takes. The others are killed within that time, four at once, half of them on an empty folder and
 * half on a filled old database. This process then opens the shops one after another, as the
 * database module holds a single connection.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';
import { expect, test } from 'vitest';
import { loadMigrations } from '#shared/db/migrations/migrations';
import { closeDatabase, databasePath, initDatabase } from './database';
import { afterUpdate, fillTables, openEarlierDatabase } from './testEarlierDatabase';

const KILLS = 24;
const AT_ONCE = 4;
const PACKAGES = fileURLToPath(new URL('../../../node_modules', import.meta.url));

/**
 * Starts the host's database in a process of its own, kills that after a while, and answers whether it was done by
 * then.
 */
async function startAndKill(program: string, folder: string, after: number): Promise<{ done: boolean; took: number }> {
  const child = spawn(process.execPath, [program, folder], {
    env: { ...process.env, NODE_PATH: PACKAGES },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // This event comes after the output has ended, so `said` is complete when it is read.
  const end = once(child, 'close');
  let said = '';
  child.stdout.on('data', (text) => (said += text));
  // The clock starts with the first output, so the time that Node needs to start is not part of
  // it.
  await once(child.stdout, 'data');
  const start = performance.now();
  await Promise.race([sleep(after), end]);
  child.kill('SIGKILL');
  await end;
  return { done: said.endsWith('done'), took: performance.now() - start };
}

test('a start that is killed at any moment is completed by the next one', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tavo-killed-'));
  // Bundled into one file, the program starts several times faster.
  const program = join(root, 'start.cjs');
  buildSync({
    entryPoints: [fileURLToPath(new URL('testKilled.child.ts', import.meta.url))],
    outfile: program,
    bundle: true,
    platform: 'node',
    external: ['better-sqlite3'],
  });
  const template = join(root, 'template.db');
  const old = openEarlierDatabase(template, '0002_erp_schema.sqm');
  const rows = fillTables(old);
  // The template is copied as a single file, so it must be closed first: that moves its
  // write-ahead log into it.
  old.close();
  /** Even numbers get a new shop, odd ones a shop with an old database. */
  const openShop = (number: number) => {
    const folder = join(root, `${number}`);
    mkdirSync(folder);
    if (number % 2 === 1) copyFileSync(template, databasePath(folder));
    return folder;
  };
  const all = loadMigrations().length;
  const leftToDo = new Set<number>();
  // A line that begins with 'db: 44 pending' gives the number 44.
  const log = { info: (line: string) => leftToDo.add(parseInt(line.replace('db: ', ''))), warn: console.warn };

  try {
    // Number 25 is odd, so the measured run has an old database to update.
    const { done, took } = await startAndKill(program, openShop(KILLS + 1), 20_000);
    expect(done).toBe(true);
    for (let first = 0; first < KILLS; first += AT_ONCE) {
      const numbers = Array.from({ length: AT_ONCE }, (_, n) => first + n);
      await Promise.all(numbers.map((number) => startAndKill(program, openShop(number), Math.random() * took)));
      for (const number of numbers) {
        const db = initDatabase(join(root, `${number}`), log);
        // Two equal counts show that no migration is missing and none is noted twice.
        expect(db.prepare('SELECT count(*), count(DISTINCT name) FROM _migrations').raw().get()).toEqual([all, all]);
        expect(db.pragma('integrity_check', { simple: true })).toBe('ok');
        for (const [table, stored] of number % 2 === 1 ? rows : []) {
          expect(db.prepare(`SELECT * FROM "${table}"`).all(), table).toMatchObject(afterUpdate(table, stored));
        }
        // Without this, the next initDatabase would answer with the connection of this shop,
        // whatever folder it is given.
        closeDatabase();
      }
    }
    // If no start was killed between the first and the last migration, the test has shown nothing.
    expect([...leftToDo].filter((count) => count < 43)).not.toEqual([]);
  } finally {
    closeDatabase();
    rmSync(root, { recursive: true });
  }
}, 60_000);
