/*
 * Runs `connectToHost` and then `loadForNextPerson` against stubbed globals, and checks that the
 * page is emptied at once and reloaded afterwards.
 */
import { expect, test, vi } from 'vitest';
import { connectToHost, loadForNextPerson } from './connection';

vi.mock('#bridge/client', () => ({
  connectBridge: () => ({ api: {}, onState: vi.fn(), onOver: vi.fn() }),
}));
vi.mock('./pageKey', () => ({
  takePageKey: () => 'key',
  isHostThere: async () => true,
  tidyAddress: vi.fn(),
  readLoadedFor: vi.fn(),
  readArrival: () => '',
}));

test('a page empties itself for the next person', async () => {
  vi.useFakeTimers();
  const body = { replaceChildren: vi.fn() };
  // With the `window` parameter `connectToHost` skips `api.window.onEnded`, which the empty `api`
  // above lacks.
  const location = { href: 'https://tavo.localhost/?window=2', search: '?window=2', reload: vi.fn() };
  const page = { location, document: { body }, navigator: {} };
  for (const [name, value] of Object.entries({ ...page, addEventListener: vi.fn() })) vi.stubGlobal(name, value);
  connectToHost();
  loadForNextPerson(true);
  expect(body.replaceChildren).toHaveBeenCalledOnce();
  // The reload comes only after `isHostThere` has answered, so it has to be waited for.
  await vi.waitFor(() => expect(location.reload).toHaveBeenCalledOnce());
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
