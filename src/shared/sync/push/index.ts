import type { ErpExecutor } from '../../db/executor';
import type { SyncRun } from '../run';
import { runTask } from './runner';
import { PUSH_TASKS } from './tasks';

/** Sends all that is due, each row once. What fails is noted and stays due for the next cycle. */
export async function runPush(run: SyncRun): Promise<void> {
  for (const task of PUSH_TASKS) {
    try {
      await ('push' in task ? task.push(run) : runTask(task, run));
    } catch (error) {
      run.failed(task.name, error);
    }
  }
}

/** How many rows the cloud has yet to hear of: new ones, edits and deletions. It fails rather than count too few. */
export async function countPending(exec: ErpExecutor): Promise<number> {
  let pending = 0;
  for (const { table, due } of PUSH_TASKS) {
    const [rows] = await exec.query<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE ${due}`);
    pending += rows?.count ?? 0;
  }
  return pending;
}
