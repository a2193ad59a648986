/*
 * Imitates the plugin with better-sqlite3, whose synchronous calls are wrapped in promises.
 * Connections are kept by name, so a lookup finds what was created before, while the list of
 * databases lets a test count the openings.
 */
import Database from 'better-sqlite3';
import type { PhoneSqlite, PhoneSqliteConnection } from '../phonePlugins';

/** Plays the part of the phone's SQLite plugin, with real databases behind it. */
export function createTestPhone(open = (): Database.Database => new Database(':memory:')) {
  const connections = new Map<string, PhoneSqliteConnection>();
  const databases: Database.Database[] = [];
  const plugin: PhoneSqlite = {
    findConnection: async ({ database }) => connections.get(database),
    async createConnection({ database }) {
      const db = open();
      databases.push(db);
      const connection = connectionTo(db);
      connections.set(database, connection);
      return connection;
    },
  };
  return { plugin, databases };
}

export const connectionTo = (db: Database.Database): PhoneSqliteConnection => ({
  open: async () => undefined,
  query: async (statement, values) => {
    const rows = db.prepare<unknown[], Record<string, string | number | null>>(statement).all(...values);
    // An empty result leaves `values` out, as the plugin's type allows, so callers have to cope
    // without it.
    return rows.length > 0 ? { values: rows } : {};
  },
  async execute(statements, { transaction }) {
    const run = () => void db.exec(statements);
    // better-sqlite3 rolls back when `run` throws, so a failing statement also undoes those before
    // it.
    if (transaction) db.transaction(run)();
    else run();
  },
  async executeSet(set, { transaction }) {
    const run = () => set.forEach(({ statement, values }) => db.prepare(statement).run(...values));
    if (transaction) db.transaction(run)();
    else run();
  },
});
