import { open } from 'node:fs/promises';
import Database from 'better-sqlite3';
import { codeOf, findByCode } from '#basics/errors';
import { flush } from '#platform/files';

interface Copying {
  from: string;
  to: string;
  checked: boolean;
}

/** Copies a database as it is now to one whole file on the disk. Without `checked` its damage is copied too. */
export async function copyDatabase(order: Copying): Promise<void> {
  try {
    await copyThroughSqlite(order);
  } catch (error) {
    if (order.checked || !findByCode(DAMAGED, codeOf(error))) throw error;
    await copyReadable(order);
  }
  await flush(order.to);
}

/** SQLite's codes for a file that it can't read as a database. */
const DAMAGED = { SQLITE_NOTADB: true, SQLITE_CORRUPT: true, SQLITE_IOERR: true, SQLITE_ERROR: true };

const BLOCK = 64 * 1024;

/** Copies the bytes of a file as they are. A part that the disk no longer gives is left empty. */
async function copyReadable({ from, to }: Copying): Promise<void> {
  const [source, copy] = [await open(from, 'r'), await open(to, 'w')];
  try {
    const { size } = await source.stat();
    for (let at = 0; at < size; at += BLOCK) {
      const block = Buffer.alloc(Math.min(BLOCK, size - at));
      await source.read(block, 0, block.length, at).catch(() => undefined);
      await copy.write(block, 0, block.length, at);
    }
  } finally {
    await Promise.all([source.close(), copy.close()]);
  }
}

async function copyThroughSqlite({ from, to, checked }: Copying): Promise<void> {
  const source = new Database(from, { fileMustExist: true, timeout: 5000 });
  try {
    // This read transaction stays open until the copy is done. Without it every sale would make the copy start again.
    source.exec('BEGIN');
    source.prepare('SELECT count(*) FROM sqlite_master').get();
    await source.backup(to, { progress: () => PAGES_AT_ONCE });
  } finally {
    source.close();
  }
  const copy = new Database(to);
  try {
    // Without a write-ahead log, the copy is a single file.
    copy.pragma('journal_mode = DELETE');
    if (checked) assertSound(copy);
  } finally {
    copy.close();
  }
}

const PAGES_AT_ONCE = 1000;

function assertSound(copy: Database.Database): void {
  if (isSound(copy)) return;
  throw new Error("The shop's database is damaged, so no copy was kept. Restore the newest backup, or try again.");
}

export const isSound = (db: Database.Database): boolean => db.pragma('quick_check', { simple: true }) === 'ok';
