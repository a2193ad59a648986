/*
 * Opens the SQLite file of the service and brings its tables up to what the code expects. The
 * connection is set up first, then the tables are created or dropped, and last come the columns
 * that an existing table lacks. All of this runs on every open, so each step has to work on a new
 * file as well as on one already in use. The caller gets the open connection and works on it
 * directly.
 */
import Database from 'better-sqlite3';
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';

/**
 * CREATE TABLE IF NOT EXISTS leaves a table that is already there as it is, so a column added to
 * one of these statements reaches new files only. For existing files it must also go into
 * LATER_COLUMNS. The DELETE runs on each open too: an account row without verified_at doesn't
 * outlast the next start.
 */
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS accounts (
    id INTEGER PRIMARY KEY,
    username TEXT NOT NULL UNIQUE COLLATE NOCASE,
    email TEXT NOT NULL UNIQUE COLLATE NOCASE,
    phone TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    company TEXT NOT NULL,
    password TEXT NOT NULL,
    google_id TEXT UNIQUE,
    verified_at INTEGER,
    created_at INTEGER NOT NULL,
    last_login_at INTEGER
  );
  CREATE TABLE IF NOT EXISTS waiting_accounts (
    id INTEGER PRIMARY KEY,
    key_digest TEXT NOT NULL UNIQUE,
    code_digest TEXT NOT NULL,
    registration TEXT NOT NULL,
    wrong_codes INTEGER NOT NULL DEFAULT 0,
    expires_at INTEGER NOT NULL
  );
  -- Earlier versions kept what waits for its code in other tables.
  DROP TABLE IF EXISTS codes;
  DROP TABLE IF EXISTS registrations;
  DELETE FROM accounts WHERE verified_at IS NULL;
  CREATE TABLE IF NOT EXISTS tokens (
    digest TEXT PRIMARY KEY,
    account_id INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    created_at INTEGER NOT NULL
  );
  -- Of an owner who has a new password since. Their tills can tell these from such as the service has lost.
  CREATE TABLE IF NOT EXISTS ended_tokens (digest TEXT PRIMARY KEY);
  CREATE TABLE IF NOT EXISTS sign_in_tries (
    whose TEXT NOT NULL,
    id INTEGER NOT NULL,
    -- The digest of a till's key; empty for all who show none.
    till TEXT NOT NULL,
    tries INTEGER NOT NULL,
    last_at INTEGER NOT NULL,
    PRIMARY KEY (whose, id, till)
  );
  -- Earlier versions counted the tries of all places together.
  DROP TABLE IF EXISTS password_tries;
  DROP TABLE IF EXISTS staff_password_tries;
  CREATE TABLE IF NOT EXISTS tickets (
    id INTEGER PRIMARY KEY,
    account_id INTEGER REFERENCES accounts(id) ON DELETE CASCADE,
    type TEXT NOT NULL,
    subject TEXT NOT NULL,
    message TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'open',
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS ticket_replies (
    id INTEGER PRIMARY KEY,
    ticket_id INTEGER NOT NULL REFERENCES tickets(id) ON DELETE CASCADE,
    message TEXT NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS billers (
    account_id INTEGER PRIMARY KEY REFERENCES accounts(id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    address TEXT NOT NULL,
    phone TEXT NOT NULL,
    email TEXT NOT NULL,
    clock INTEGER NOT NULL
  );
  -- Earlier versions kept what anybody sent.
  DROP TABLE IF EXISTS usage_events;
`;

/** Columns that a file of an earlier version lacks. */
const LATER_COLUMNS = [
  ['tickets', 'staff_id', 'INTEGER'],
  ['tickets', 'is_read', 'INTEGER NOT NULL DEFAULT 0'],
  ['entries', 'came', 'INTEGER NOT NULL DEFAULT 0'],
  ['entries', 'former', 'TEXT'],
  ['entries', 'sent', 'INTEGER NOT NULL DEFAULT 0'],
  ['identity', 'port', 'INTEGER'],
] as const;

export type CloudStore = Database.Database;

/** `schema` has the tables of the service's parts. */
export function openCloudStore(path: string, schema = ''): CloudStore {
  // An in-memory database has no folder. The mode counts only for folders created here, and one
  // that exists keeps its own.
  if (path !== ':memory:') mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  const store = new Database(path);
  store.pragma('journal_mode = WAL');
  // Once a till has an answer, it doesn't send the record again. So every commit must be on the disk before.
  store.pragma('synchronous = FULL');
  // SQLite holds this setting for each connection, not in the file. It comes before the schema, as
  // deleting an account there must also take its tokens and tickets along by ON DELETE CASCADE.
  store.pragma('foreign_keys = ON');
  // The base tables come first, so that the tables in `schema` can refer to accounts.
  store.exec(SCHEMA + schema);
  for (const [table, column, type] of LATER_COLUMNS) {
    const columns = store.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table);
    // A table that doesn't exist yields no columns and is skipped, as entries is when `schema`
    // doesn't create it. A tickets table without staff_id gets that column, and on the next open
    // it is found and left alone.
    if (columns.length > 0 && !columns.includes(column))
      store.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`);
  }
  return store;
}
