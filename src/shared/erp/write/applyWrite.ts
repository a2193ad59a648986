import type { ErpExecutor } from '../../db/executor';
import type { ErpDomain } from '../snapshot';
import type { ErpWriteKind, ErpWriteOp } from '../writeOp';
import { assertNotClosed, closedYearWrites, latestFiscalYearClose, lockEndOf } from './closedYear';
import { documentWrites } from './documents';
import type { WriteContext, WriteHandlers, WritePlan } from './handler';

/** One table per area of the books. */
const HANDLERS: Partial<WriteHandlers<ErpWriteKind>> = { ...documentWrites, ...closedYearWrites };

/**
 * Carries out one business write as one transaction and names the domains to read again. It relies on no other write
 * running between its first read and its commit. A failure leaves the books as they were.
 */
export async function applyWrite(exec: ErpExecutor, op: ErpWriteOp, createdBy?: number | null): Promise<{ domains: readonly ErpDomain[] }> {
  const lockEnd = lockEndOf(await latestFiscalYearClose(exec));
  const { statements, domains } = await plan(op, {
    exec,
    createdBy: createdBy ?? 1,
    assertOpen: (dateIso) => assertNotClosed(lockEnd, dateIso),
  });
  await exec.writeTx(statements);
  return { domains };
}

function plan<Kind extends ErpWriteKind>(op: ErpWriteOp<Kind>, context: WriteContext): WritePlan | Promise<WritePlan> {
  const handler = Object.hasOwn(HANDLERS, op.kind) ? HANDLERS[op.kind] : undefined;
  if (!handler) throw new Error('This part of the books can’t be changed yet.');
  return handler(op, context);
}
