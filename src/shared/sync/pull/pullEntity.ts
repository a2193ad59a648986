import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { num } from '../../records/values';
import { isSameName } from '../../rules/sameName';
import { localIdOf } from '../ids';
import type { SyncRun } from '../run';
import { valuesOf, type CloudRow, type Values } from './cloudRows';
import { pullList, type CloudList, type ListedRow, type Taking } from './pager';
import { remapFk, type Intake, type References } from './references';
import { commit, inStep, keyFor, localCopyOf, putRow, storedRows, type RowKey, type StoredRow } from './rowWriter';

/** A pulled row that is about to be stored. */
export interface Arrival {
  row: CloudRow;
  /** Its columns, with local keys. */
  values: Values;
  stored: StoredRow | undefined;
  key: RowKey;
}

/** A list of the cloud whose rows each become one row here. */
export interface PullEntityConfig extends CloudList {
  references?: References;
  /** A column that no two rows share, whatever its letter case. */
  naturalKey?: 'code' | 'name';
  /** Columns by which the cloud's copy of a new row is known when its answer was lost. */
  knownBy?: readonly string[];
  /** Edits are never sent, so such a row is in step at once. */
  sendsNoEdits?: true;
  /** Rows that an earlier version sent took the cloud's id as their own key. */
  matchByLocalId?: true;
  /** Columns that are stored otherwise than they come; null when the row has to wait. */
  overrides?(intake: Intake, arrival: Arrival): Promise<Values | null> | Values;
  /** Further statements for the transaction that stores the row. */
  along?(intake: Intake, arrival: Arrival): Promise<SqlStatement[]>;
  /** Runs after the row was stored, and also when it was left alone because of an unsent edit. */
  after?(intake: Intake, key: number, row: CloudRow): Promise<void>;
  /** Runs for each row once the whole list is here. */
  atEnd?(exec: ErpExecutor, listed: ListedRow): Promise<void>;
}

/** Brings what has changed in one list into its table, and answers how many rows that were. */
export const pullEntity = (run: SyncRun, config: PullEntityConfig): Promise<number> =>
  pullList(run, config, async (pass) => {
    const { atEnd } = config;
    const queue: ListedRow[][] = [];
    for await (const rows of pass.pages()) {
      await pass.take(rows, (exec, listed) => upsertPulledRow({ run, exec, provisional: false }, config, listed));
      if (atEnd && rows.length > 0) queue.push(rows);
    }
    for (const rows of queue) {
      await run.inTurn(async (exec) => {
        for (const listed of rows) await atEnd?.(exec, listed);
      });
    }
  });

/** Writes one row. It never changes a local key, nor a row with unsent work. */
async function upsertPulledRow(intake: Intake, config: PullEntityConfig, { id, row }: ListedRow): Promise<Taking> {
  const { exec } = intake;
  const { table } = config;
  const copy = await localCopyOf(exec, table, id);
  if (copy === 'deleted') return 'skipped';
  const keys = await remapFk(intake, row, config.references);
  if (!keys) return 'skipped';
  const pulled = { ...valuesOf(table, row), ...keys };
  if (!copy && (await linkUnanswered(exec, config, id, pulled))) return 'skipped';
  const stored = copy ?? (config.matchByLocalId && (await sentByEarlierVersion(exec, table, id)));

  if (!stored?.unsent) {
    const arrival = { row, values: pulled, stored, key: keyFor(table, stored, id) };
    const overrides = await config.overrides?.(intake, arrival);
    if (overrides === null) return 'skipped';
    const values = { ...pulled, ...overrides, ...(await keyMeanwhile(intake, config, stored, id, pulled)) };
    await commit(exec, [
      ...putRow(table, stored, { ...values, ...inStep(table, stored, values, id) }),
      ...((await config.along?.(intake, { ...arrival, values })) ?? []),
    ]);
  }
  await config.after?.(intake, stored?.key ?? num(await localIdOf(exec, table, id)), row);
  if (stored?.unsent) return 'skipped';
  return intake.provisional ? 'provisional' : 'taken';
}

/** An item that an earlier version sent took the cloud's id as its own key. */
export const sentByEarlierVersion = async (
  exec: ErpExecutor,
  table: TableName,
  id: number | null,
): Promise<StoredRow | undefined> =>
  (await storedRows(exec, table, 'id = ? AND +sync = 1 AND +remote_id IS NULL', id))[0];

/** Gives an unanswered new row the id of the pulled record that agrees with it. From now on it is due as an edit. */
async function linkUnanswered(
  exec: ErpExecutor,
  { table, knownBy = [], sendsNoEdits }: Pick<PullEntityConfig, 'table' | 'knownBy' | 'sendsNoEdits'>,
  id: number,
  pulled: Values,
): Promise<boolean> {
  const [first] = knownBy;
  if (!first || !pulled[first]) return false;
  const own = await storedRows(exec, table, `${first} = ? COLLATE NOCASE AND remote_id IS NULL`, pulled[first]);
  const same = own.find(({ values }) => knownBy.every((column) => isSameName(values[column], pulled[column])));
  if (same)
    await commit(exec, putRow(table, same, sendsNoEdits ? inStep(table, same, {}, id) : { remote_id: id, sync: 1 }));
  return same !== undefined;
}

/** Adds a suffix to a code or name while another row here still has it: two items may have swapped theirs. */
async function keyMeanwhile(
  intake: Intake,
  { table, naturalKey }: PullEntityConfig,
  stored: StoredRow | undefined,
  id: number,
  values: Values,
): Promise<Values> {
  const wanted = naturalKey && values[naturalKey];
  if (!wanted || wanted === stored?.values[naturalKey]) return {};
  const holders = await storedRows(intake.exec, table, `${naturalKey} = ? COLLATE NOCASE`, wanted);
  if (holders.every(({ key }) => key === stored?.key)) return {};
  intake.provisional = true;
  return { [naturalKey]: `${wanted}-R${id}` };
}
