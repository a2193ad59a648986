/*
 * Runs the draft keeper and `takeDraft` against a stubbed `api`, with the host's restart played by
 * hand. Each test puts its own `api` on the global object, which the code looks up anew for every
 * message.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { UnansweredError } from '#bridge/client';
import type { KeptDraft } from '#shared/drafts/drafts';
import { createDraftKeeper, takeDraft } from './drafts';

/**
 * Hoisted with the mock below, which runs before the imports and needs this object to exist. It
 * holds the keeper's restart listener.
 */
const host = vi.hoisted(() => ({ restart: () => undefined as void }));
vi.mock('#device/connection', () => ({ onHostRestarted: (listener: () => void) => (host.restart = listener) }));

afterEach(() => vi.unstubAllGlobals());

const SALE: KeptDraft = { id: 'sale', place: 'checkout', author: { id: '1', name: 'Amna' }, changedAt: 0, content: {} };

it('gets back what was open from a host that ended while the screen opened, and none from one that stays away', async () => {
  const take = vi.fn<HostApi['drafts']['take']>();
  vi.stubGlobal('api', { drafts: { take } });
  take.mockRejectedValueOnce(new UnansweredError()).mockResolvedValueOnce(SALE);
  expect(await takeDraft({ place: 'checkout', authorId: '1' })).toEqual(SALE);
  take.mockRejectedValue(new Error('TAVO is not answering.'));
  expect(await takeDraft({ place: 'checkout', authorId: '1' })).toBeNull();
});

// The restart sends the sale at once, without the 150 ms wait, so the empty list then finds it
// kept and drops it. The second restart repeats that drop from `lastDropped`, as nothing else
// remembers the id.
it('leaves no stored sale with a host that ended before it had noted that', async () => {
  const drop = vi.fn<HostApi['drafts']['drop']>();
  vi.stubGlobal('api', { drafts: { keep() {}, drop } });
  const keeper = createDraftKeeper('checkout', SALE.author);
  keeper.follow([SALE]);
  host.restart();
  keeper.follow([]);
  await vi.waitFor(() => expect(drop).toHaveBeenCalledTimes(1));
  host.restart();
  await vi.waitFor(() => expect(drop.mock.calls).toEqual([['sale'], ['sale']]));
});
