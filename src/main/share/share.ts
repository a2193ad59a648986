import type { BridgeServer } from '#bridge/server';
import { openExternal } from '#platform/openExternal';
import { revealInFolder } from '#platform/revealInFolder';

/** Shows files in the system's file manager and opens links in the browser. */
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
