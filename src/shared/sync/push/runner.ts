/*
 * Carries one push task from the local database to the cloud and back. It lists the due keys page
 * by page, packs each row just before sending, makes the request, and lets each packed row settle
 * itself from the answer. Database work goes through `run.inTurn` while the request is made
 * outside it, so local writes can happen in between. Failures are reported to the run and not
 * thrown on, so the remaining rows still get their turn.
 */
import type { ErpExecutor } from '../../db/executor';
import { isPlainObject } from '../../settings/merge';
import { detailsOf, isUnimplementedBackendRoute, type SyncRun } from '../run';
import { foundLine, lineOf, refusedLine, type Facts } from './logLines';
import { Waiting } from './references';
import { failedChunkOf, keyColumnOf, type Answer, type Route, type RowRequest, type RowTask } from './task';

const PAGE = 100;

/** Goes once through the rows that are due, by key, a page at a time. */
export async function runTask(task: RowTask, run: SyncRun): Promise<void> {
  // The cursor moves past failed rows too, so a refused row is tried once per run and can't loop.
  // With 150 due rows the first page ends at its 100th key, and the second has 50, no 100th, and
  // ends the loop.
  let after = 0;
  let accepted = 0;
  for (;;) {
    const keys = await run.inTurn((exec) => dueKeys(exec, task, after));
    accepted += await sendPage(task, keys, run);
    const last = keys[PAGE - 1];
    if (last === undefined) break;
    after = last;
  }
  if (accepted > 0) run.log.info(`sync: ${task.name} synced successfully ${JSON.stringify({ count: accepted })}`);
}

/** Walks an index of what is due, so that it costs nothing where nothing is. */
export const dueKeysQuery = ({ table, due }: Pick<RowTask, 'table' | 'due'>): string => {
  const key = keyColumnOf(table);
  return `SELECT ${key} AS key FROM ${table} WHERE ${due} AND ${key} > ? ORDER BY ${key} LIMIT ${PAGE}`;
};

const dueKeys = async (exec: ErpExecutor, task: RowTask, after: number): Promise<number[]> =>
  (await exec.query<{ key: number }>(dueKeysQuery(task), [after])).map(({ key }) => key);

async function sendPage(task: RowTask, keys: number[], run: SyncRun): Promise<number> {
  if (keys.length === 0) return 0;
  const n = keys.length;
  tell(run, foundLine(task, keys));
  tell(run, lineOf(task, 'page', { n }, keys));
  // Either one request for the page or one for each row, so that a refusal then touches a single
  // row.
  const requests = task.wholePage ? [keys] : keys.map((key) => [key]);
  let accepted = 0;
  for (const some of requests) {
    const taken = await send(task, some, run);
    if (taken === 'notBuilt') {
      run.log.warn(`sync: ${task.logAs} — ${task.notBuilt}`);
      break;
    }
    accepted += taken;
  }
  tell(run, lineOf(task, 'pageDone', { n, accepted, others: n - accepted }));
  return accepted;
}

const tell = ({ log }: SyncRun, line: string | undefined): void => void (line && log.info(line));

/** Makes one request at most, and answers how many of the rows the cloud accepted. */
async function send(task: RowTask, keys: number[], run: SyncRun): Promise<number | 'notBuilt'> {
  const id = keys.join();
  let facts: Facts = { id };
  try {
    // A row is read just before it goes: it may have been edited or deleted since its page was listed.
    const rowRequests = await run.inTurn((exec) => pack(task, keys, run, exec));
    const [first] = rowRequests;
    // Nothing was packed: the rows are waiting, no longer due, or of a task that only prepares
    // others and returns null. No request is made.
    if (!first) return 0;
    facts = { id, 'remote id': first.row.remote_id };
    tell(run, lineOf(task, 'stored', facts, first.row));
    const answer = await request(task, rowRequests, first.route, facts, run);
    const accepted = await run.inTurn(async (exec) => {
      let count = 0;
      // The position counts packed rows, not keys. If the second of three keys was skipped, the
      // third is at position 1, as in the body that was sent.
      for (const [position, one] of rowRequests.entries()) if (await one.settle(exec, answer, position)) count += 1;
      return count;
    });
    // A partly accepted request is reported as a failure, but the accepted rows still count.
    if (accepted === rowRequests.length) tell(run, lineOf(task, 'accepted', facts));
    else run.failed(`${task.logAs} ${id}`, refusalIn(answer, task), refusedLine(task, facts, reasonIn(answer), answer));
    return accepted;
  } catch (error) {
    // Only a task with a `notBuilt` text treats a missing route as expected; for others it is a
    // failure.
    if (task.notBuilt && isUnimplementedBackendRoute(error)) return 'notBuilt';
    run.failed(`${task.logAs} ${id}`, error, lineOf(task, 'failed', facts, detailsOf(error)));
    return 0;
  }
}

async function request(
  task: RowTask,
  rowRequests: RowRequest[],
  { path, method = 'POST', envelope }: Route,
  facts: Facts,
  run: SyncRun,
): Promise<Answer> {
  const records = await Promise.all(rowRequests.map((one) => one.record()));
  // Without an envelope only the first record is sent, so a task that sends whole pages needs one.
  const body = method === 'GET' ? undefined : envelope ? { [envelope]: records } : records[0];
  if (body !== undefined) tell(run, lineOf(task, 'sent', facts, body));
  const reply = await run.request(path, { method, body });
  tell(run, lineOf(task, 'answered', facts, reply));
  // A reply that is no object, such as an empty string, becomes an empty answer, so the rows can
  // still look for their ids and find none.
  return isPlainObject(reply) ? reply : {};
}

async function pack(task: RowTask, keys: number[], run: SyncRun, exec: ErpExecutor): Promise<RowRequest[]> {
  const rowRequests: RowRequest[] = [];
  for (const key of keys) {
    try {
      const one = await task.pack(key, exec, run);
      if (one) rowRequests.push(one);
    } catch (error) {
      // Only waiting is a matter of one row. Another error leaves the loop and fails the whole
      // request.
      if (!(error instanceof Waiting)) throw error;
      run.log.warn(`sync: ${task.logAs} — ${task.noun ?? 'row'} ${key} SKIPPED, ${error.message}`);
    }
  }
  return rowRequests;
}

function refusalIn(answer: Answer, { name }: RowTask): Error {
  const reason = reasonIn(answer);
  // Drops a final full stop, as the sentence adds its own: 'No room.' becomes ': No room'.
  const said = reason ? `: ${reason.replace(/\.$/, '')}` : '';
  return new Error(
    `The cloud did not accept a record of “${name}”${said}. It is kept and goes again at the next sync.`,
  );
}

const reasonIn = (answer: Answer): string | undefined =>
  [failedChunkOf(answer)?.error, answer.message, answer.error].find(
    (text): text is string => typeof text === 'string' && text !== '',
  );
