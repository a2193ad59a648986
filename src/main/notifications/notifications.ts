/*
 * Lets the pages ask over the bridge whether notifications are supported, and show one through the
 * given `show`, whose answer returns as `shown`.
 */
import type { BridgeServer } from '#bridge/server';
import { isSupported, type Notification } from '#platform/notifications';

export function registerNotificationsIpc(
  bridge: BridgeServer,
  show: (notification: Notification) => Promise<boolean>,
): void {
  bridge.register('notifications', {
    isSupported,
    show: async (_caller, notification) => ({ shown: await show(notification) }),
  });
}
