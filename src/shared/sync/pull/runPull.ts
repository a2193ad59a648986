import { messageOf } from '#basics/errors';
import type { SyncRun } from '../run';
import { DOCUMENT_LISTS } from './documentLists';
import { PAYMENTS_OUT, PULL_ENTITIES } from './entities';
import { pullDocsWithItems } from './pullDocsWithItems';
import { pullEntity } from './pullEntity';
import { pullSharedUsers } from './staff';

/** Each answers how many rows it stored. A failure is reported to the run, and the next step runs all the same. */
const PULL_STEPS: readonly { entity: string; pull(run: SyncRun): Promise<number> }[] = [
  ...PULL_ENTITIES.map((list) => ({ entity: list.table, pull: (run: SyncRun) => pullEntity(run, list) })),
  ...DOCUMENT_LISTS.map((list) => ({ entity: list.table, pull: (run: SyncRun) => pullDocsWithItems(run, list) })),
  { entity: PAYMENTS_OUT.table, pull: (run) => pullEntity(run, PAYMENTS_OUT) },
  { entity: 'shared_users', pull: pullSharedUsers },
];

/** Brings in everything that has changed in the cloud. Only the end of the cycle makes it fail. */
export async function runPull(run: SyncRun) {
  const outcome = { pulledByEntity: {} as Record<string, number>, totalPulled: 0 };
  const failedEntities = new Map<string, string>();
  for (const { entity, pull } of PULL_STEPS) {
    const pulled = await pull({
      ...run,
      failed(step, error, line) {
        run.failed(step, error, line);
        if (!failedEntities.has(entity)) failedEntities.set(entity, messageOf(error));
      },
    });
    outcome.pulledByEntity[entity] = (outcome.pulledByEntity[entity] ?? 0) + pulled;
    outcome.totalPulled += pulled;
  }
  if (failedEntities.size > 0) {
    const failures = JSON.stringify([...failedEntities].map(([entity, error]) => ({ entity, error })));
    const of = `${failedEntities.size} of ${PULL_STEPS.length}`;
    run.log.warn(`sync: runPullEntities — ${of} entities had an error this cycle ${failures}`);
  }
  run.log.info(`sync: runPullEntities complete ${JSON.stringify(outcome.pulledByEntity)}`);
  if (failedEntities.size > 0 && outcome.totalPulled > 0) {
    const despite = `despite ${failedEntities.size} entity error(s)`;
    run.log.info(`sync: pull mostly succeeded (${outcome.totalPulled} rows) ${despite}`);
  }
  return outcome;
}
