import type { ErpExecutor } from '../../db/executor';
import type { SyncRun } from '../run';
import { runTask } from './runner';
import { PLAIN_CREATES } from './plainCreates';
import type { PushTask } from './task';
import { PUSH_TASKS } from './tasks';

/** Sends all that is due, each row once. What fails is noted and stays due for the next cycle. */
export const runPush = (run: SyncRun): Promise<void> => runTasks(PUSH_TASKS, run);

/** The same for a build without a host, which sends new master data and nothing else. */
export const runPlainPush = (run: SyncRun): Promise<void> => runTasks(PLAIN_CREATES, run);

async function runTasks(tasks: readonly PushTask[], run: SyncRun): Promise<void> {
  for (const task of tasks) {
    try {
      await ('push' in task ? task.push(run) : runTask(task, run));
    } catch (error) {
      run.failed(task.name, error);
    }
  }
}

/**
 * How many rows are pending: new ones, edits and deletions. It fails rather than count too few, since the books may be
 * emptied when it answers 0.
 */
export const countPending = (exec: ErpExecutor): Promise<number> => countDue(PUSH_TASKS, exec);

/** How many pending rows a build without a host would send. */
export const countWebPendingSync = (exec: ErpExecutor): Promise<number> => countDue(PLAIN_CREATES, exec);

async function countDue(tasks: readonly PushTask[], exec: ErpExecutor): Promise<number> {
  let pending = 0;
  for (const { table, due } of tasks) {
    const [rows] = await exec.query<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE ${due}`);
    pending += rows?.count ?? 0;
  }
  return pending;
}
