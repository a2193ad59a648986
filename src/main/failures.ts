/*
 * Turns the code of an error into a sentence for the user. `explain` hands the table of codes, the
 * error and a general sentence to `explainWith`, so a new code needs just a line in the table.
 */
import { explainWith } from '#basics/errors';
import { DATABASE_FAILURES } from '#shared/db/failures';

/**
 * The database's sentences are spread in first, so a code repeated below them takes the wording
 * given here. Most keys are the system's own error codes, such as ENOSPC for a full disk; NOT_OURS
 * is not one of those, and has to be set by the program. Codes with the same remedy repeat their
 * sentence, as ECONNRESET and EPIPE do.
 */
const BY_CODE: Record<string, string> = {
  ...DATABASE_FAILURES,
  ENOSPC: 'The disk is full. Free some space and try again.',
  EDQUOT: 'Your share of the disk is used up. Free some space and try again.',
  EACCES: "TAVO isn't allowed to use that file or folder. Choose another place, or change its permissions.",
  EPERM: "TAVO isn't allowed to use that file or folder. Choose another place, or change its permissions.",
  EROFS: 'That disk is read-only. Choose another place.',
  ENOENT: "That file or folder isn't there any more.",
  ENAMETOOLONG: 'That name is too long. Choose a shorter one.',
  EISDIR: 'That is a folder, not a file.',
  ENOTDIR: 'That is a file, not a folder.',
  EBUSY: 'Another program is using that file. Close it there and try again.',
  EMFILE: 'The computer has too many files open. Close some programs and try again.',
  EIO: "The disk doesn't answer as it should. Make a backup to another disk soon.",
  NOT_OURS: "Another user's program answers there, and got nothing. Have it closed, then try again.",
  ECONNREFUSED: 'Nothing answers there. Check that the device or service is switched on, and try again.',
  ECONNRESET: 'The connection broke off. Try again.',
  EPIPE: 'The connection broke off. Try again.',
  ETIMEDOUT: "There's no answer. Check the connection and try again.",
  EHOSTUNREACH: "That device can't be reached. Check its address and the network.",
  ENETUNREACH: 'There is no network. Check the connection and try again.',
  ENOTFOUND: "That address can't be found. Check it, and the internet connection.",
  EAI_AGAIN: 'There is no internet connection. Check it and try again.',
};

/**
 * Names no cause, and sends the user to the log for details.
 */
const INTERNAL =
  'Something went wrong inside TAVO. Try again; if it happens again, the log in the data folder says more.';

/** The sentence that the user reads when something failed. Services word their own refusals. */
export const explain = (error: unknown): string => explainWith(BY_CODE, error, INTERNAL);
