import { messageOf } from '#basics/errors';

/** The error codes for SQLite's messages about failures that a user can do something about. */
const CODES: [words: RegExp, code: string][] = [
  [/disk is full/, 'SQLITE_FULL'],
  [/disk I\/O error/, 'SQLITE_IOERR'],
  [/malformed|not a database/, 'SQLITE_CORRUPT'],
  [/constraint failed/, 'SQLITE_CONSTRAINT'],
];

/**
 * Throws an error of the page's or the phone's SQLite again, with an error code like that of the desktop's. These
 * engines give only SQLite's message, but the sentences for the user are chosen by code.
 */
export function failAsSqlite(cause: unknown): never {
  const message = messageOf(cause);
  const code = CODES.find(([words]) => words.test(message))?.[1] ?? 'SQLITE_ERROR';
  throw Object.assign(new Error(message, { cause }), { name: 'SqliteError', code });
}
