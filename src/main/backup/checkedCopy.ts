import Database from 'better-sqlite3';
import { flush } from '#platform/files';

/**
 * Copies a database as it is at this moment, and resolves once the copy is one whole file on the disk. Others can go on
 * writing meanwhile. Without `checked` a damaged database is copied with its damage.
 */
export async function copyDatabase({ from, to, checked }: { from: string; to: string; checked: boolean }) {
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
  await flush(to);
}

const PAGES_AT_ONCE = 1000;

function assertSound(copy: Database.Database): void {
  if (isSound(copy)) return;
  throw new Error("The shop's database is damaged, so no copy was kept. Restore the newest backup, or try again.");
}

export const isSound = (db: Database.Database): boolean => db.pragma('quick_check', { simple: true }) === 'ok';
