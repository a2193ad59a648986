import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';

/** A page repeats a write as soon as the host is back, so only the latest are worth remembering. */
const REMEMBERED_WRITES = 10_000;

/** With a `writer`, only what that person has stored counts. */
export const isStoredWrite = (exec: ErpExecutor, writeId: string, writer?: number): Promise<boolean> =>
  isAny(exec, 'stored_writes WHERE write_id = ? AND writer IS coalesce(?, writer)', [writeId, writer ?? null]);

/** Part of the write's own transaction, so that the id is there exactly when the write is. */
export const rememberWrite = (writeId: string, writer: number): SqlStatement[] => [
  { sql: 'INSERT INTO stored_writes (write_id, writer) VALUES (?, ?)', params: [writeId, writer] },
  { sql: `DELETE FROM stored_writes WHERE id <= (SELECT max(id) FROM stored_writes) - ${REMEMBERED_WRITES}` },
];
