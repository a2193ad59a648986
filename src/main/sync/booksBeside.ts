import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Books } from '#shared/erp/books/books';
import type { BooksBeside } from '#shared/sync/restored/comparison';
import { openConnection } from '../db/connection';
import { bringUpToDate } from '../db/database';
import { createExecutor } from '../db/executor';
import type { Log } from '../log';

/** Opens empty books in a temporary file, to which those of the shop can be compared. */
export async function openBooksBeside(
  erp: Pick<Books, 'executor' | 'changeInBackground'>,
  log: Pick<Log, 'info' | 'warn'>,
): Promise<BooksBeside> {
  const folder = await mkdtemp(join(tmpdir(), 'tavo-cloud-'));
  const path = join(folder, 'cloud.db');
  const db = openConnection(path);
  bringUpToDate(db, log);
  return {
    exec: createExecutor(() => db),
    async compare(work) {
      db.close();
      try {
        await erp.changeInBackground(async (exec) => {
          await erp.executor.execTemporary(`ATTACH '${path.replaceAll("'", "''")}' AS cloud`);
          await work(exec);
        });
      } finally {
        // No database can be detached before the work is committed.
        await erp.changeInBackground(() => erp.executor.execTemporary('DETACH cloud'));
      }
    },
    async remove() {
      db.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
