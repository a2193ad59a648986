import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';

/** A page repeats a write as soon as the host is back, so only the latest are worth remembering. */
const REMEMBERED_WRITES = 10_000;

export const isStoredWrite = (exec: ErpExecutor, writeId: string): Promise<boolean> =>
  isAny(exec, 'stored_writes WHERE write_id = ?', [writeId]);

/** Part of the write's own transaction, so that the id is there exactly when the write is. */
export const rememberWrite = (writeId: string): SqlStatement[] => [
  { sql: 'INSERT INTO stored_writes (write_id) VALUES (?)', params: [writeId] },
  { sql: `DELETE FROM stored_writes WHERE id <= (SELECT max(id) FROM stored_writes) - ${REMEMBERED_WRITES}` },
];
