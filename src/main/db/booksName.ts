import { randomBytes } from 'node:crypto';
import type { ErpExecutor } from '#shared/db/executor';
import { note, notedOnce } from '#shared/db/noted';

const KEY = 'books.name';

/** The name by which pages know these books, in which a number stands for one record. */
export const nameOfBooks = (exec: ErpExecutor): Promise<string> =>
  notedOnce(exec, KEY, () => randomBytes(16).toString('hex'));

/** For books that come out of a backup. */
export const FORGET_NAME = note(KEY, null);
