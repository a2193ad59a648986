import type { ErpExecutor, SqlStatement } from '#shared/db/executor';

const KEY = 'books.name';

/** The name by which pages know these books, in which a number stands for one record. */
export async function nameOfBooks(exec: ErpExecutor): Promise<string> {
  const read = () => exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [KEY]);
  if ((await read()).length === 0)
    await exec.writeTx([
      { sql: 'INSERT INTO app_kv (key, value) VALUES (?, lower(hex(randomblob(16))))', params: [KEY] },
    ]);
  return (await read())[0]?.value ?? '';
}

/** For books that come out of a backup. */
export const FORGET_NAME: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key = ?', params: [KEY] };
