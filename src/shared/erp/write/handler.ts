import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { ErpWriteKind, ErpWriteOp } from '../writeOp';

/** The books that a write may read while it is planned, and the user who makes it. */
export interface WriteContext {
  exec: ErpExecutor;
  /** The signed-in user's id. */
  createdBy: number;
  /** Whether they may not edit what they add. It is stored with what another till may have, too, until somebody edits it. */
  onlyAdds: 1 | null;
  /** Refuses a date (YYYY-MM-DD) that lies in a closed financial year; an empty one passes. `what` has that date. */
  assertOpen: (dateIso: string | null | undefined, what?: string) => void;
}

/** Plans one kind of write that `checkWrite` has let in: it only reads, and answers the transaction's statements. */
type WriteHandler<Kind extends ErpWriteKind> = (
  op: ErpWriteOp<Kind>,
  context: WriteContext,
) => SqlStatement[] | Promise<SqlStatement[]>;

export type WriteHandlers = { [Kind in ErpWriteKind]: WriteHandler<Kind> };

/** Those of one area. `applyWrite.ts` asks for a handler of each kind. */
export type SomeWrites = Partial<WriteHandlers>;
