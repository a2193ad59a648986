import type { BridgeServer } from '../../bridge/server';
import { checkMediaAccess, requestMediaAccess } from '../../platform/mediaPermissions';

/** Whether the pages may use the camera and the microphone. */
export function registerPermissionsIpc(bridge: BridgeServer): void {
  bridge.register('permissions', {
    check: (_caller, kind) => checkMediaAccess(kind),
    request: (_caller, kind) => requestMediaAccess(kind),
  });
}
