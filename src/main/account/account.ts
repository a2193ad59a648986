import type { Database } from 'better-sqlite3';
import type { BridgeServer } from '../../bridge/server';
import { keepCopy } from './keepCopy';

/** Keeps the data of a shop that another one is about to replace on this computer. */
export function registerAccountIpc(bridge: BridgeServer, { dataFolder, getDb }: { dataFolder: string; getDb: () => Database }): void {
  bridge.register('account', {
    keepCopy: async (_caller, owner) => ({ path: await keepCopy(getDb(), dataFolder, owner) }),
  });
}
