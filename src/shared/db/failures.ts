/** The sentences for the user when the database refuses, by SQLite's own codes. */
export const DATABASE_FAILURES: Record<string, string> = {
  SQLITE_FULL: 'The disk is full, so nothing was saved. Free some space and try again.',
  SQLITE_BUSY: "Another program is using the shop's database. Close it and try again.",
  SQLITE_LOCKED: "Another program is using the shop's database. Close it and try again.",
  SQLITE_READONLY: "The shop's database can't be written, so nothing was saved. Check the permissions of its folder.",
  SQLITE_CORRUPT: "The shop's database is damaged, so nothing was saved. Restore the newest backup.",
  SQLITE_IOERR: "The disk doesn't answer as it should, so nothing was saved. Check it, and try again.",
  SQLITE_CONSTRAINT: 'This clashes with something that is stored already, so nothing was saved.',
};
