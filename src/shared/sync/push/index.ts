import type { ErpExecutor } from '../../db/executor';
import { detailsOf, type SyncRun } from '../run';
import { checkedAs } from './logLines';
import { runTask } from './runner';
export { PLAIN_CREATES } from './plainCreates';
export { STAFF_TASKS } from './staff';
import type { PushTask } from './task';
import { PUSH_TASKS } from './tasks';

/** Sends all that is due, each row once. What fails is noted and stays due for the next cycle. */
export async function runPush(run: SyncRun, tasks: readonly PushTask[] = PUSH_TASKS): Promise<void> {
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

/** How many rows are pending. It fails rather than count too few, since the books may be emptied at 0. */
export async function countPending(exec: ErpExecutor, tasks: readonly PushTask[] = PUSH_TASKS): Promise<number> {
  let pending = 0;
  for (const task of tasks) pending += await countDue(task, exec);
  return pending;
}

async function countDue({ table, due }: PushTask, exec: ErpExecutor): Promise<number> {
  const [rows] = await exec.query<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE ${due}`);
  return rows?.count ?? 0;
}
