import type { BridgeServer } from '#bridge/server';
import { openExternal } from '#platform/openExternal';
import { revealInFolder } from '#platform/revealInFolder';

/** Hands files and links to the system. */
export function registerShareIpc(bridge: BridgeServer): void {
  bridge.register('share', {
    revealInFolder: async (_caller, path) => {
      await revealInFolder(path);
      return { revealed: true };
    },
    openExternal: async (_caller, url) => {
      await openExternal(url);
      return { opened: true };
    },
  });
}
