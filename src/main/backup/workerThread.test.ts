/*
 * Starts a second program whose packing job keeps SQLite busy in a worker thread, closes it, and
 * checks how both end. The job's promise must fail with the closing message, and the process must
 * die by SIGTERM instead of waiting for the thread.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';

const MODULE = JSON.stringify(new URL('./workerThread.ts', import.meta.url).href);

test.skipIf(process.platform === 'win32')(
  'the program ends although SQLite never answers a job',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tavo-worker-'));
    const path = join(folder, 'endless.db');
    const db = new Database(path);
    // Inserting is quick because this connection ignores the constraint. A later integrity check
    // on another connection evaluates it for all 10,000 rows: 20,000,000 zero bytes become
    // 40,000,000 digits, each replaced by two characters.
    const slow = "length(replace(hex(zeroblob(20000000)), '0', n || 'a')) > 0";
    db.exec(`CREATE TABLE endless (n CHECK (${slow})); PRAGMA ignore_check_constraints = ON;
    INSERT INTO endless WITH RECURSIVE c (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM c LIMIT 10000) SELECT n % 9 FROM c`);
    db.close();
    const order = { database: path, dataFolder: folder, workFolder: folder, backupFolder: folder, kind: 'manual' };
    // With a SIGTERM listener of its own, the program survives that signal unless the exit handler
    // removes the listeners first.
    const script = `
    import { existsSync } from 'node:fs';
    import { setTimeout as sleep } from 'node:timers/promises';
    const { endJobs, runInWorker } = await import(${MODULE});
    runInWorker('packShop', ${JSON.stringify(order)}).catch((error) => console.log(error.message));
    process.on('SIGTERM', () => undefined);
    // The job checks the copy as soon as it is made.
    while (!existsSync(${JSON.stringify(join(folder, 'tavo.db'))})) await sleep(50);
    await sleep(1000);
    await endJobs();
    process.exit();`;
    const program = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    let said = '';
    program.stdout.on('data', (text) => (said += text));
    // Fires before the test's limit of 30 seconds, so a hanging program shows up as SIGKILL below.
    const killing = setTimeout(() => program.kill('SIGKILL'), 20_000);
    const [, signal] = (await once(program, 'close')) as [null, NodeJS.Signals];
    clearTimeout(killing);
    rmSync(folder, { recursive: true });
    expect(said).toContain('TAVO was closed before this was done');
    expect(signal).toBe('SIGTERM');
  },
  30_000,
);
