import type { ErpExecutor } from '../../db/executor';
import { isPlainObject } from '../../settings/merge';
import { isUnimplementedBackendRoute, type SyncRun } from '../run';
import { Waiting } from './references';
import { failedChunkOf, keyColumnOf, type Answer, type RowRequest, type RowTask } from './task';

const PAGE = 100;

/** Goes once through the rows that are due, by key, a page at a time. */
export async function runTask(task: RowTask, run: SyncRun): Promise<void> {
  let after = 0;
  let accepted = 0;
  for (;;) {
    const keys = await run.inTurn((exec) => dueKeys(exec, task, after));
    accepted += await sendPage(task, keys, run);
    const last = keys[PAGE - 1];
    if (last === undefined) break;
    after = last;
  }
  if (accepted > 0) run.log.info(`sync: ${task.name} synced successfully (${accepted})`);
}

/** Walks an index of what is due, so that it costs nothing where nothing is. */
export const dueKeysQuery = ({ table, due }: Pick<RowTask, 'table' | 'due'>): string => {
  const key = keyColumnOf(table);
  return `SELECT ${key} AS key FROM ${table} WHERE ${due} AND ${key} > ? ORDER BY ${key} LIMIT ${PAGE}`;
};

const dueKeys = async (exec: ErpExecutor, task: RowTask, after: number): Promise<number[]> =>
  (await exec.query<{ key: number }>(dueKeysQuery(task), [after])).map(({ key }) => key);

async function sendPage(task: RowTask, keys: number[], run: SyncRun): Promise<number> {
  const requests = task.wholePage && keys.length > 0 ? [keys] : keys.map((key) => [key]);
  let accepted = 0;
  for (const some of requests) {
    try {
      accepted += await send(task, some, run);
    } catch (error) {
      if (task.notBuilt && isUnimplementedBackendRoute(error)) {
        run.log.warn(`sync: ${task.logAs} — ${task.notBuilt}`);
        break;
      }
      run.failed(`${task.logAs} ${task.wholePage ? 'chunk' : `row ${some.join()}`}`, error);
    }
  }
  return accepted;
}

/** Makes one request at most, and answers how many of the rows the cloud accepted. */
async function send(task: RowTask, keys: number[], run: SyncRun): Promise<number> {
  // A row is read just before it goes: it may have been edited or deleted since its page was listed.
  const rowRequests = await run.inTurn((exec) => pack(task, keys, run, exec));
  const [first] = rowRequests;
  if (!first) return 0;
  const records = await Promise.all(rowRequests.map((one) => one.record()));
  const { path, method = 'POST', envelope } = first.route;
  const body = method === 'GET' ? undefined : envelope ? { [envelope]: records } : records[0];
  const reply = await run.request(path, { method, body });
  const answer = isPlainObject(reply) ? reply : {};

  const accepted = await run.inTurn(async (exec) => {
    let count = 0;
    for (const [position, one] of rowRequests.entries()) if (await one.settle(exec, answer, position)) count += 1;
    return count;
  });
  if (accepted < rowRequests.length) run.failed(`${task.logAs} row ${keys.join()}`, refusalIn(answer, task));
  return accepted;
}

async function pack(task: RowTask, keys: number[], run: SyncRun, exec: ErpExecutor): Promise<RowRequest[]> {
  const rowRequests: RowRequest[] = [];
  for (const key of keys) {
    try {
      const one = await task.pack(key, exec, run);
      if (one) rowRequests.push(one);
    } catch (error) {
      if (!(error instanceof Waiting)) throw error;
      run.log.warn(`sync: ${task.logAs} — ${task.noun ?? 'row'} ${key} SKIPPED, ${error.message}`);
    }
  }
  return rowRequests;
}

function refusalIn(answer: Answer, { name }: RowTask): Error {
  const reason = [failedChunkOf(answer)?.error, answer.message, answer.error].find(
    (text) => typeof text === 'string' && text !== '',
  );
  const said = typeof reason === 'string' ? `: ${reason.replace(/\.$/, '')}` : '';
  return new Error(
    `The cloud did not accept a record of “${name}”${said}. It is kept and goes again at the next sync.`,
  );
}
