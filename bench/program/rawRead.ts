import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { BOOK_COLUMNS } from '#shared/erp/read/columns';

const READER = fileURLToPath(new URL('rawRead.child.mjs', import.meta.url));

/** The time in milliseconds that a fresh process takes to read all columns that the books are made of. */
export async function rawRead(databaseFile: string): Promise<number> {
  const queries = Object.entries(BOOK_COLUMNS).map(([table, columns]) => `SELECT ${columns.join(', ')} FROM ${table}`);
  const start = performance.now();
  await promisify(execFile)(process.execPath, [READER, databaseFile, ...queries]);
  return performance.now() - start;
}
