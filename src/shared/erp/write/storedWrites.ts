import type { ErpExecutor, SqlStatement } from '../../db/executor';

/** A page repeats a write as soon as the host is back, so only the latest are worth remembering. */
const REMEMBERED_WRITES = 10_000;

export const isStoredWrite = async (exec: ErpExecutor, writeId: string): Promise<boolean> =>
  (await exec.query('SELECT 1 FROM stored_writes WHERE write_id = ?', [writeId])).length > 0;

/** Part of the write's own transaction, so that the id is there exactly when the write is. */
export const rememberWrite = (writeId: string): SqlStatement[] => [
  { sql: 'INSERT INTO stored_writes (write_id) VALUES (?)', params: [writeId] },
  { sql: `DELETE FROM stored_writes WHERE id <= (SELECT max(id) FROM stored_writes) - ${REMEMBERED_WRITES}` },
];
