import { afterEach, expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { UnansweredError } from '#bridge/client';
import type { KeptDraft } from '#shared/drafts/drafts';
import { takeDraft } from './drafts';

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
