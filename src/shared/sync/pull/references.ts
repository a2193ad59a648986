import type { ErpExecutor } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { cloudId, localIdOf } from '../ids';
import type { SyncRun } from '../run';
import type { CloudRow, Values } from './cloudRows';

/** One pulled row while it is stored, with all that belongs to it. */
export interface Intake {
  run: SyncRun;
  exec: ErpExecutor;
  /** Set when something is stored otherwise than the cloud has it, so that the row is pulled again. */
  provisional: boolean;
}

/** A column that names another row. */
export interface Reference {
  table: TableName;
  /** While that row isn't here, the one that names it waits, is stored without it, or keeps the cloud's id. */
  missing: 'wait' | 'none' | 'asSent';
  /** Stored where a record names no row, unless null is stored there. */
  none?: 0;
}

export type References = Readonly<Record<string, Reference>>;

export const needs = (table: TableName, none?: 0): Reference => ({ table, missing: 'wait', none });
export const names = (table: TableName): Reference => ({ table, missing: 'none' });

/** The local keys for the cloud's ids in a row, or null when the row has to wait for another. */
export async function remapFk(intake: Intake, row: CloudRow, references: References = {}): Promise<Values | null> {
  const keys: Values = {};
  for (const [column, { table, missing, none = null }] of Object.entries(references)) {
    const id = cloudId(row[column]);
    const key = await localIdOf(intake.exec, table, id);
    if (id !== null && key === null) {
      if (missing === 'wait') return null;
      if (missing !== 'asSent') intake.provisional = true;
    }
    keys[column] = key ?? (missing === 'asSent' ? id : null) ?? none;
  }
  return keys;
}
