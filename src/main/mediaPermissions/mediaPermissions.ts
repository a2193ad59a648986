import type { BridgeServer } from '#bridge/server';
import { checkPermission, requestPermission } from '#platform/mediaPermissions';

/** Whether the pages may use the camera and the microphone. */
export function registerPermissionsIpc(bridge: BridgeServer): void {
  bridge.register('permissions', {
    check: (_caller, kind) => checkPermission(kind),
    request: (_caller, kind) => requestPermission(kind),
  });
}
