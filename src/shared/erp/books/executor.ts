import type { ErpExecutor, SqlParams } from '../../db/executor';
import type { PackedRows } from '../read/reading';

/** The database of the books. Each build has one. */
export interface BooksExecutor extends ErpExecutor {
  /** As `query`, for rows that are only passed on. */
  queryPacked(sql: string, params?: SqlParams): Promise<PackedRows>;
  /** Runs statements on tables and triggers that end with the connection. They store nothing. */
  execTemporary(sql: string): Promise<void>;
  /** Runs work whose writes share one commit. Each is still whole or not at all, and a failure undoes none before. */
  inOneCommit<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T>;
  /** Writes the database anew without the remains of deleted rows, which are stored in it until then. */
  compact(): Promise<void>;
  /** The open connection. A new one has lost what was temporary. */
  connection(): object;
}
