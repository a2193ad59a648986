import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { num } from '../../records/values';
import { formerKeyOf } from '../formerKeys';
import { localIdOf } from '../ids';
import type { SyncRun } from '../run';
import { valuesOf, type CloudRow, type Values } from './cloudRows';
import { knownBefore } from './knownOnlyHere';
import { isAccountToCome } from './legs';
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
  table: TableName;
  references?: References;
  /** A column that no two rows share. */
  naturalKey?: { column: string; inAnyCase?: true };
  /**
   * Finds the row that this till has made of the same thing, and that the cloud will join with this one once it is sent.
   */
  twin?(exec: ErpExecutor, pulled: Values, row: CloudRow): Promise<StoredRow | undefined>;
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
async function upsertPulledRow(intake: Intake, config: PullEntityConfig, listed: ListedRow): Promise<Taking> {
  const { exec } = intake;
  const { table } = config;
  const { id, row } = listed;
  const copy = await localCopyOf(exec, table, listed);
  if (copy === 'deleted') return 'skipped';
  const keys = await remapFk(intake, row, config.references);
  if (!keys || (await isAccountToCome(intake, [row]))) return 'skipped';
  const pulled = { ...valuesOf(table, row), ...keys };
  const stored = copy ?? (await unlinkedTwin(exec, config, listed, pulled));
  // What this till has counted of it goes up first. The cloud's total would take its place.
  if (!copy && stored?.unsent) return 'skipped';

  if (!stored?.unsent) {
    const arrival = { row, values: pulled, stored, key: keyFor(table, stored, id) };
    const overrides = await config.overrides?.(intake, arrival);
    if (overrides === null) return 'skipped';
    const values = { ...pulled, ...overrides, ...(await keyMeanwhile(intake, config, stored, id, pulled)) };
    const formerKey = stored ? undefined : await formerKeyOf(exec, table, id);
    await commit(exec, [
      ...putRow(table, stored, { ...formerKey, ...values, ...inStep(table, stored, values, id) }),
      ...((await config.along?.(intake, { ...arrival, values })) ?? []),
      ...(await knownBefore(exec, table, values, arrival.key)),
    ]);
  }
  await config.after?.(intake, stored?.key ?? num(await localIdOf(exec, table, id)), row);
  if (stored?.unsent) return 'skipped';
  return intake.provisional ? 'provisional' : 'taken';
}

/** Finds the row here that stands for the pulled record but doesn't have its cloud id yet. */
async function unlinkedTwin(
  exec: ErpExecutor,
  { table, twin, matchByLocalId }: PullEntityConfig,
  { id, row }: ListedRow,
  values: Values,
): Promise<StoredRow | undefined> {
  const [sameKey] = matchByLocalId
    ? await storedRows(exec, table, 'id = ? AND +sync = 1 AND +remote_id IS NULL', id)
    : [];
  return sameKey ?? twin?.(exec, values, row);
}

/**
 * While another row here still has the record's code or name, a suffix is added to it. So two items that swapped their
 * codes can both be stored, one after the other, and none is missing that another till gave the code of one from here.
 */
async function keyMeanwhile(
  intake: Intake,
  { table, naturalKey }: PullEntityConfig,
  stored: StoredRow | undefined,
  id: number,
  values: Values,
): Promise<Values> {
  if (!naturalKey) return {};
  const { column, inAnyCase } = naturalKey;
  const wanted = values[column];
  if (!wanted || wanted === stored?.values[column]) return {};
  const holders = await storedRows(intake.exec, table, `${column} = ?${inAnyCase ? ' COLLATE NOCASE' : ''}`, wanted);
  if (holders.every(({ key }) => key === stored?.key)) return {};
  intake.provisional = true;
  return { [column]: `${wanted}-R${id}` };
}
