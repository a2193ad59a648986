import { dirname } from 'node:path';
import { codeOf, findByCode } from '#basics/errors';

const UNWRITABLE = (path: string) =>
  `The shop's database can't be opened for writing. Check the permissions of the folder ${dirname(path)}, then start again.`;
const FULL = () =>
  "The disk is full, so the shop's database can't be opened. Free some space, then start again. Nothing that was stored is lost.";

const BY_CODE: Record<string, (path: string) => string> = {
  SQLITE_NOTADB: (path) =>
    `The file ${path} is not a database. Move it to another folder and start again; then restore the newest backup.`,
  SQLITE_CORRUPT: (path) =>
    `The shop's database ${path} is damaged. Move it to another folder and start again; then restore the newest backup.`,
  SQLITE_BUSY: () => "Another program is using the shop's database. Close it, then start again.",
  SQLITE_IOERR: (path) =>
    `The disk doesn't answer as it should, so the shop's database ${path} can't be opened. Check the disk, then start again.`,
  SQLITE_CANTOPEN: UNWRITABLE,
  SQLITE_READONLY: UNWRITABLE,
  EACCES: UNWRITABLE,
  EPERM: UNWRITABLE,
  EROFS: UNWRITABLE,
  SQLITE_FULL: FULL,
  // There is no space for the small file through which several processes share a database.
  SQLITE_IOERR_SHMSIZE: FULL,
  ENOSPC: FULL,
};

/** Errors whose cause lies outside the file. It is whole, and opens again once that cause is gone. */
const OUTSIDE = {
  SQLITE_BUSY: true,
  SQLITE_CANTOPEN: true,
  SQLITE_READONLY: true,
  SQLITE_FULL: true,
  SQLITE_IOERR_SHMSIZE: true,
  EACCES: true,
  EPERM: true,
  EROFS: true,
  ENOSPC: true,
};

/** Whether only a backup helps against an error of `initDatabase`. */
export const needsBackup = (error: unknown): boolean =>
  !findByCode(OUTSIDE, codeOf(error instanceof Error && error.cause ? error.cause : error));

/** The sentence for whoever starts the program, if the fault lies with the file or the disk; else the error. */
export function explainRefusal(error: unknown, path: string): unknown {
  const sentence = findByCode(BY_CODE, codeOf(error));
  return sentence ? new Error(sentence(path), { cause: error }) : error;
}
