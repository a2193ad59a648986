/*
 * Turns one business write into SQL statements and runs them together at the end. The handler for
 * the write's kind comes from a table merged from the areas, and it gets the checked write with a
 * context that says who writes and which dates are open. A refusal while planning leaves the
 * handler's statements unrun.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { checkWrite } from '../checks/checkWrite';
import { latestFiscalYearClose } from '../read/money';
import type { ErpWriteKind, ErpWriteOp } from '../writeOp';
import { bankAndCashWrites } from './bankAndCash';
import { chequeWrites } from './cheques';
import { assertNotClosed, assertOfToday, closedYearWrites, lockEndOf } from './closedYear';
import { documentWrites } from './documents';
import { expenseWrites } from './expenses';
import type { WriteContext, WriteHandlers } from './handler';
import { itemWrites } from './items';
import { loanWrites } from './loans';
import { masterDataWrites } from './masterData';
import { partyWrites } from './parties';
import { isStoredWrite, rememberWrite } from './storedWrites';

/** One table per area of the books. */
const HANDLERS: WriteHandlers = {
  ...documentWrites,
  ...closedYearWrites,
  ...partyWrites,
  ...itemWrites,
  ...masterDataWrites,
  ...bankAndCashWrites,
  ...chequeWrites,
  ...loanWrites,
  ...expenseWrites,
};

/**
 * Carries out one business write as one transaction, while no other write runs. One whose `writeId` is stored already
 * is a repeat, and does nothing more.
 */
export async function applyWrite(
  exec: ErpExecutor,
  op: ErpWriteOp,
  createdBy?: number | null,
  writeId?: string,
): Promise<void> {
  const writer = createdBy ?? 1;
  if (writeId && (await isStoredWrite(exec, writeId))) return;
  const lockEnd = lockEndOf(await latestFiscalYearClose(exec));
  // An `onlyToday` write is held to today's date instead of the lock of the last closed year.
  const statements = await plan(op, {
    exec,
    createdBy: writer,
    onlyAdds: op.onlyAdds ? 1 : null,
    assertOpen: op.onlyToday ? assertOfToday : (dateIso, what) => assertNotClosed(lockEnd, dateIso, what),
  });
  // The id is stored in the same transaction as the statements, so a write that failed is not
  // taken for a repeat when it is sent again.
  await exec.writeTx(writeId ? [...statements, ...rememberWrite(writeId, writer)] : statements);
}

/**
 * The handler gets what `checkWrite` returns, not the raw write.
 */
async function plan<Kind extends ErpWriteKind>(op: ErpWriteOp<Kind>, context: WriteContext): Promise<SqlStatement[]> {
  return HANDLERS[op.kind](await checkWrite(context.exec, op), context);
}
