/** Staff and roles are records of their shop's books. Here is only what lets a member of the staff in. */
export const STAFF_SCHEMA = `
  CREATE TABLE IF NOT EXISTS staff_logins (
    id INTEGER PRIMARY KEY,
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    username TEXT NOT NULL UNIQUE,
    password TEXT
  );
  -- Also of those who were removed. A till may know its shop by the name of whoever signed in there first, so nobody
  -- outside of the shop may ever have it.
  CREATE TABLE IF NOT EXISTS staff_names (
    username TEXT PRIMARY KEY,
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE
  );
  INSERT OR IGNORE INTO staff_names SELECT username, shop FROM staff_logins;
  CREATE TABLE IF NOT EXISTS staff_tokens (
    digest TEXT PRIMARY KEY,
    staff_id INTEGER NOT NULL REFERENCES staff_logins(id) ON DELETE CASCADE,
    created_at INTEGER NOT NULL
  );
`;
