// Opens a database file and runs the given queries, and does nothing with what they answer.
import Database from 'better-sqlite3';

const [file, ...queries] = process.argv.slice(2);
const db = new Database(file, { readonly: true });
for (const sql of queries) db.prepare(sql).all();
