/*
 * Registers the bridge's calls for permissions, notifications and sharing, each of which ignores
 * its caller and passes its argument on to a platform function or to one of the two functions
 * handed in.
 */
import type { BridgeServer } from '#bridge/server';
import { checkPermission, requestPermission } from '#platform/mediaPermissions';
import { isSupported, type Notification } from '#platform/notifications';
import { revealInFolder } from '#platform/revealInFolder';

/** What the pages ask of the system itself: the camera and the microphone, notifications, the file manager and the browser. */
export function registerSystemIpc(
  bridge: BridgeServer,
  {
    showNotification,
    openLink,
  }: { showNotification(notification: Notification): Promise<boolean>; openLink(url: string): Promise<void> },
): void {
  bridge.register('permissions', {
    check: (_caller, kind) => checkPermission(kind),
    request: (_caller, kind) => requestPermission(kind),
  });
  bridge.register('notifications', {
    isSupported,
    show: async (_caller, notification) => ({ shown: await showNotification(notification) }),
  });
  bridge.register('share', {
    // The answer is fixed, so it says no more than that the call ended without an error; a failure
    // rejects instead. `show` above differs in passing on the result it was given.
    revealInFolder: async (_caller, path) => {
      await revealInFolder(path);
      return { revealed: true };
    },
    openExternal: async (_caller, url) => {
      await openLink(url);
      return { opened: true };
    },
  });
}
