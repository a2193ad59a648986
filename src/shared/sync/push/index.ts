import type { ErpExecutor } from '../../db/executor';
import { detailsOf, type SyncRun } from '../run';
import { checkedAs } from './logLines';
import { runTask } from './runner';
import { PLAIN_CREATES } from './plainCreates';
import { STAFF_TASKS } from './staff';
import type { PushTask } from './task';
import { PUSH_TASKS } from './tasks';

/** Sends all that is due, each row once. What fails is noted and stays due for the next cycle. */
export const runPush = (run: SyncRun): Promise<void> => runTasks(PUSH_TASKS, run);

/** The same for the staff and their roles alone. */
export const pushStaff = (run: SyncRun): Promise<void> => runTasks(STAFF_TASKS, run);

/** The same for a build without a host, which sends new master data and nothing else. */
export const runPlainPush = (run: SyncRun): Promise<void> => runTasks(PLAIN_CREATES, run);

async function runTasks(tasks: readonly PushTask[], run: SyncRun): Promise<void> {
  const due = await run.inTurn((exec) => checkTasks(tasks, exec, run));
  run.log.info(`sync: startSyncMetas returned ${due} tasks`);
  if (due === 0) run.log.info('sync: no data for syncing');
  // Those without a row run too: one task may make rows due for a later one.
  for (const task of tasks) {
    try {
      await ('push' in task ? task.push(run) : runTask(task, run));
    } catch (error) {
      run.failed(task.name, error, `sync: meta(${task.name}) failed ${detailsOf(error)}`);
    }
  }
}

/** Answers how many tasks have rows to send. One whose check fails is tried all the same. */
async function checkTasks(tasks: readonly PushTask[], exec: ErpExecutor, run: SyncRun): Promise<number> {
  let due = 0;
  for (const task of tasks) {
    const check = `sync: startSyncMetas ${checkedAs(task)} check`;
    try {
      const rows = await countDue(task, exec);
      run.log.info(`${check} ${rows} pending`);
      if (rows > 0) due += 1;
    } catch (error) {
      run.log.warn(`${check} failed ${detailsOf(error)}`);
      due += 1;
    }
  }
  return due;
}

/**
 * How many rows are pending: new ones, edits and deletions. It fails rather than count too few, since the books may be
 * emptied when it answers 0.
 */
export const countPending = (exec: ErpExecutor): Promise<number> => countAllDue(PUSH_TASKS, exec);

/** The same for the staff and their roles alone. */
export const countPendingStaff = (exec: ErpExecutor): Promise<number> => countAllDue(STAFF_TASKS, exec);

/** How many pending rows a build without a host would send. */
export const countWebPendingSync = (exec: ErpExecutor): Promise<number> => countAllDue(PLAIN_CREATES, exec);

async function countAllDue(tasks: readonly PushTask[], exec: ErpExecutor): Promise<number> {
  let pending = 0;
  for (const task of tasks) pending += await countDue(task, exec);
  return pending;
}

async function countDue({ table, due }: PushTask, exec: ErpExecutor): Promise<number> {
  const [rows] = await exec.query<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE ${due}`);
  return rows?.count ?? 0;
}
