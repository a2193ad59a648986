import { useSyncExternalStore } from 'react';
import { connectBridge, type BridgeConnection, type ConnectionState } from '#bridge/client';
import { PAGE_KEY } from '#bridge/pageKey';
import { fetchWithKey, takePageKey } from './pageKey';

let connection: BridgeConnection | undefined;

/** Puts the host's `api` where every screen finds it. Calls made before the host answers wait for it. */
export function connectToHost(): BridgeConnection {
  if (connection) return connection;
  const url = new URL('/bridge', location.href.replace(/^http/, 'ws'));
  const windowId = new URLSearchParams(location.search).get('window');
  if (windowId) url.searchParams.set('window', windowId);
  url.searchParams.set(PAGE_KEY.parameter, takePageKey());
  void leaveIfNotLetIn();
  connection = connectBridge({ url: url.href });
  globalThis.api = connection.api;
  // A page that is only hidden, to come back later, keeps its connection.
  addEventListener('pagehide', (event) => !event.persisted && connection?.close());
  return connection;
}

/** A WebSocket doesn't tell a refusal from a host that is away, so the page would wait for ever. */
async function leaveIfNotLetIn(): Promise<void> {
  const answer = await fetchWithKey(PAGE_KEY.checkPath).catch(() => undefined);
  if (answer?.status === 403) location.replace(PAGE_KEY.outsidePath);
}

/** Runs when the host was started anew behind this page, so that whatever the page keeps of it is read again. */
export const onHostRestarted = (listener: () => void): (() => void) =>
  connection?.onHostRestarted(listener) ?? (() => undefined);

const nothing = (): void => undefined;

export const connectionState = (): ConnectionState => connection?.state() ?? 'connected';

export const useConnectionState = (): ConnectionState =>
  useSyncExternalStore((listener) => connection?.onState(listener) ?? nothing, connectionState);
