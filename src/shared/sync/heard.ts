// How much of the cloud's books these have heard of. The note stands in the books and comes along with a backup, as the
// cursors don't. Nor does it go back where a list is pulled once more from its beginning.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import type { SyncRun } from './run';
import { SYNCED } from './sharing';

/** In `app_kv`. */
const HEARD = 'sync.heard';
/** In `app_kv`: the latest loss of the cloud service that these books have made good. */
const KNOWN_LOSS = 'sync.knownLoss';

/** The latest stamp of each list, by the name of its cursor, and under `sent` one from before something was last sent. */
type Heard = Partial<Record<string, string>>;

const CURSORS = [...Object.keys(SYNCED), 'payments_out', 'deleted_tavo'];

export async function heardOf(run: SyncRun): Promise<Heard> {
  const heard: Heard = JSON.parse((await run.inTurn((exec) => valueOf(exec, HEARD))) || '{}');
  for (const name of CURSORS) {
    const cursor = run.getCursor(name) ?? '';
    if (cursor > (heard[name] ?? '')) heard[name] = cursor;
  }
  return heard;
}

/** Empty when these books have heard of nothing. */
export const latestOf = (heard: Heard): string =>
  Object.values(heard).reduce<string>((latest, stamp = '') => (stamp > latest ? stamp : latest), '');

/** Runs after every pull, and before something is sent: the line may drop until the pull. */
export async function noteHeard(run: SyncRun, sent: { sent?: string } = {}): Promise<void> {
  if (!run.knowsExtensions) return;
  const value = JSON.stringify({ ...(await heardOf(run)), ...sent });
  await run.inTurn(async (exec) => {
    if (value !== ((await valueOf(exec, HEARD)) || '{}')) await exec.writeTx([put(HEARD, value)]);
  });
}

export const isKnownLoss = (run: SyncRun, name: string): Promise<boolean> =>
  run.inTurn(async (exec) => (await valueOf(exec, KNOWN_LOSS)) === name);

export const noteLoss = (name: string): SqlStatement => put(KNOWN_LOSS, name);

/** For books that are emptied or taken to another service. */
export const FORGET_HEARD: SqlStatement = {
  sql: 'DELETE FROM app_kv WHERE key IN (?, ?)',
  params: [HEARD, KNOWN_LOSS],
};

/** For a restored backup that gets the cloud's ids of the books that it replaces, attached as `cloud`. */
export const TAKE_OVER_HEARD: SqlStatement = {
  sql: 'INSERT OR REPLACE INTO main.app_kv (key, value) SELECT key, value FROM cloud.app_kv WHERE key IN (?, ?)',
  params: [HEARD, KNOWN_LOSS],
};

const put = (key: string, value: string): SqlStatement => ({
  sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)',
  params: [key, value],
});

const valueOf = async (exec: ErpExecutor, key: string): Promise<string> =>
  (await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [key]))[0]?.value ?? '';
