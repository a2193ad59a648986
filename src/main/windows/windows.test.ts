import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { BridgeServer } from '#bridge/server';
import type { AppWindow, AppWindows } from '#platform/windows';
import { createLog } from '../log';
import { registerWindowIpc } from './windows';

test('a page that asks before its window is in its place gets the true state', async () => {
  const state = { isMaximized: false, isFullScreen: true };
  const window: Partial<AppWindow> = { state: async () => state, onState() {}, onClosed() {} };
  let place = (): void => undefined;
  const desktop: Partial<AppWindows> = { open: () => new Promise((done) => (place = () => done(window as AppWindow))) };
  const bridge = new BridgeServer(String);
  const opening = registerWindowIpc({
    bridge,
    desktop: desktop as AppWindows,
    invite: String,
    log: createLog([]),
  }).comeForward();

  const socket = Object.assign(new EventEmitter(), { send: vi.fn(), close() {} });
  bridge.connect(socket, { session: 'one', windowId: '1', seen: 0 });
  socket.emit('message', JSON.stringify({ call: { number: 1, channel: 'window:getState', args: [] }, seen: 0 }));
  place();
  await opening;
  await vi.waitFor(() =>
    expect(socket.send).toHaveBeenLastCalledWith(JSON.stringify({ number: 1, answer: 1, result: state })),
  );
});
