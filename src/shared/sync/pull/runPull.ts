import { messageOf } from '#basics/errors';
import type { SyncRun } from '../run';
import { ADJUSTMENTS, DOC_PULL_CONFIGS, TXN_PULL_CONFIGS, type DocumentList } from './documentLists';
import { PAYMENTS_OUT, PULL_ENTITIES } from './entities';
import { pullDocsWithItems } from './pullDocsWithItems';
import { pullEntity, type PullEntityConfig } from './pullEntity';
import { pullSharedUsers } from './staff';

interface PullStep {
  /** The name under which its rows are counted. */
  entity: string;
  /** Answers how many rows it stored. A failure is reported to the run, and the next step runs all the same. */
  pull(run: SyncRun): Promise<number>;
}

const entityStep = (config: PullEntityConfig): PullStep => ({
  entity: config.table,
  pull: (run) => pullEntity(run, config),
});

const documentStep = (list: DocumentList): PullStep => ({
  entity: list.table,
  pull: (run) => pullDocsWithItems(run, list),
});

const PULL_STEPS: readonly PullStep[] = [
  ...PULL_ENTITIES.map(entityStep),
  ...TXN_PULL_CONFIGS.map(documentStep),
  entityStep(PAYMENTS_OUT),
  documentStep(ADJUSTMENTS),
  ...DOC_PULL_CONFIGS.map(documentStep),
  { entity: 'shared_users', pull: pullSharedUsers },
];

interface PullOutcome {
  pulledByEntity: Record<string, number>;
  totalPulled: number;
}

/** Brings in everything that has changed in the cloud. Only the end of the cycle makes it fail. */
export async function runPull(run: SyncRun): Promise<PullOutcome> {
  const outcome: PullOutcome = { pulledByEntity: {}, totalPulled: 0 };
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
