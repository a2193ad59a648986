import type { TableName } from '../../db/rows';
import type { SyncRun } from '../run';
import { PULL_ENTITIES } from './entities';
import { pullEntity, type PullEntityConfig } from './pullEntity';
import { names } from './references';

/** The lists that a build without a host pulls. It gets no documents, so stock and balances come from the cloud. */
const MASTER_DATA: Readonly<Record<string, Partial<PullEntityConfig>>> = {
  companies: {},
  categories: {},
  brands: {},
  // The list of billers isn't asked for, and an account would wait for its biller for ever.
  accounts: { overrides: undefined, references: { biller_id: names('billers') } },
  units: {},
  products: { after: undefined },
};

/** Tables that have another name in the shop's words. */
const CALLED: Partial<Record<TableName, string>> = { companies: 'parties', products: 'items' };

/** Brings in the master data that has changed in the cloud. */
export async function pullMasterData(run: SyncRun): Promise<void> {
  for (const config of PULL_ENTITIES) {
    const changed = MASTER_DATA[config.table];
    if (changed) await pullEntity(run, { ...config, ...changed, sendsNoEdits: true });
  }
  for (const table of run.unlisted)
    run.failed(table, new Error(`The TAVO service doesn't list your ${CALLED[table] ?? table} yet.`));
}
