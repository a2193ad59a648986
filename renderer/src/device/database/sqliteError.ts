import { messageOf } from '#basics/errors';

/** SQLite's own words for the failures that a user can do something about, with their codes. */
const CODES: [words: RegExp, code: string][] = [
  [/disk is full/, 'SQLITE_FULL'],
  [/disk I\/O error/, 'SQLITE_IOERR'],
  [/malformed|not a database/, 'SQLITE_CORRUPT'],
  [/constraint failed/, 'SQLITE_CONSTRAINT'],
];

/**
 * Throws what an engine of a page or a phone has thrown, as the desktop's does: with a code. They give only SQLite's
 * words, which nobody at a till should have to read.
 */
export function failAsSqlite(cause: unknown): never {
  const message = messageOf(cause);
  const code = CODES.find(([words]) => words.test(message))?.[1] ?? 'SQLITE_ERROR';
  throw Object.assign(new Error(message, { cause }), { name: 'SqliteError', code });
}
