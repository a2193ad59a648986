import type { Database } from 'better-sqlite3';
import type { BridgeServer } from '#bridge/server';
import { keepCopy } from './keepCopy';

interface AccountOptions {
  dataFolder: string;
  getDb: () => Database;
  /** Whether any window has a sale that isn't stored yet. */
  isSaleOpen: () => boolean;
}

/** Keeps the data of a shop that another one is about to replace on this computer. */
export function registerAccountIpc(bridge: BridgeServer, { dataFolder, getDb, isSaleOpen }: AccountOptions): void {
  bridge.register('account', {
    keepCopy: async (_caller, owner) => {
      if (isSaleOpen())
        throw new Error('A sale is still open in another window. Save or cancel it there, then try again.');
      return { path: await keepCopy(getDb(), dataFolder, owner) };
    },
  });
}
