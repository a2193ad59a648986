import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { ErpDomain } from '../snapshot';
import type { ErpWriteKind, ErpWriteOp } from '../writeOp';

/** What a write may read before it decides, and who makes it. */
export interface WriteContext {
  exec: ErpExecutor;
  /** The signed-in user's id. */
  createdBy: number;
  /** Refuses a date (YYYY-MM-DD) that lies in a closed financial year; an empty one passes. */
  assertOpen: (dateIso: string | null | undefined) => void;
}

/** What a write will do: its statements, run in this order in one transaction, and the domains they touch. */
export interface WritePlan {
  statements: SqlStatement[];
  domains: readonly ErpDomain[];
}

/** Plans one kind of write that `checkWrite` has let in: first its own refusals, then its reads. It changes nothing. */
export type WriteHandler<Kind extends ErpWriteKind> = (
  op: ErpWriteOp<Kind>,
  context: WriteContext,
) => WritePlan | Promise<WritePlan>;

/** The handlers of one area, by kind. */
export type WriteHandlers<Kind extends ErpWriteKind> = { [K in Kind]: WriteHandler<K> };

export const MONEY_DOMAINS = ['bankAccounts', 'bankTxns', 'cashTxns'] as const satisfies readonly ErpDomain[];
