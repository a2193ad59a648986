import Database from 'better-sqlite3';

/** Opens a database file as the host works with it, and creates it if it is missing. */
export function openConnection(path: string): Database.Database {
  const db = new Database(path, { timeout: 5000 });
  try {
    db.pragma('journal_mode = WAL');
    // With a weaker setting, a power cut would undo the sales of the last seconds, whose receipts are already printed.
    db.pragma('synchronous = FULL');
    db.pragma('foreign_keys = ON');
    // Triggers note how to undo their statement. In a file, thousands of rows would take several times as long.
    db.pragma('temp_store = MEMORY');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}
