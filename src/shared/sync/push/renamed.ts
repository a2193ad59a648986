import type { SqlStatement } from '../../db/executor';
import type { SyncRun } from '../run';
import { nth, type Answer } from './task';

/** Takes over the number that the cloud gave a document whose own was taken by another till. */
export const takeRenamed =
  (table: 'sales' | 'purchases' | 'quotes', logAs: string) =>
  ({ id, reference_no }: { id: number; reference_no: string }, answer: Answer, run: SyncRun): SqlStatement[] => {
    const renamed = nth(answer.renamed_reference_nos, 0);
    if (typeof renamed !== 'string' || renamed === '') return [];
    run.log.info(`sync: ${logAs} row ${id} reference_no collided server-side, renamed to ${renamed}`);
    // If another document here has that number, this one keeps its own. It gets its cloud id all the same.
    const sql = `UPDATE OR IGNORE ${table} SET reference_no = ? WHERE id = ? AND reference_no = ?`;
    return [{ sql, params: [renamed, id, reference_no] }];
  };
