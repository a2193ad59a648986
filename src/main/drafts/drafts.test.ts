import { expect, test } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { createDrafts, type DraftAuthor, type DraftPlace, type KeptDraft } from '#shared/drafts/drafts';
import { resolveRole } from '#shared/permissions/roles';
import { registerDraftsIpc } from './drafts';

const draft = (id: string, place: DraftPlace): KeptDraft => ({
  id,
  place,
  author: { id: '1', name: 'Amna' },
  changedAt: 0,
  content: id,
});

test('a salesman goes on with an open sale, and neither sees nor changes an open purchase bill', async () => {
  const [amna, bilal] = [
    { id: '1', name: 'Amna' },
    { id: '2', name: 'Bilal' },
  ];
  let here = bilal;
  const page: Caller = { id: 'page', windowId: 'till', push() {}, onGone() {} };
  const drafts = createDrafts<Caller>([draft('sale', 'checkout'), draft('bill', 'purchase-bills')], {
    isOpen: () => true,
    save: () => undefined,
  });
  let handlers!: AreaHandlers<'drafts', Caller>;
  registerDraftsIpc({ register: (_area, served) => void (handlers = served as never) }, drafts, {
    rights: async () => ({ kind: 'limited', grid: resolveRole('salesman').permissions, why: '' }),
    author: async () => here,
  });

  expect((await handlers.waiting(page)).map(({ id }) => id)).toEqual(['sale']);
  expect(await handlers.take(page, { place: 'purchase-bills', authorId: '1' })).toBeNull();
  await handlers.drop(page, 'bill');
  // Names a place the salesman may use, but with the id of the bill. The stored draft's place has
  // to count, or this would overwrite the bill.
  await handlers.keep(page, draft('bill', 'checkout'));
  expect(drafts.find('bill')).toEqual(draft('bill', 'purchase-bills'));
  expect(drafts.waiting()).toHaveLength(2);
  expect(await handlers.take(page, { place: 'checkout', authorId: '2' })).toMatchObject({ id: 'sale' });
  // It is of who is there, whoever the page names, but for the last changes of the one before.
  const keep = async (author: DraftAuthor): Promise<DraftAuthor | undefined> => {
    await handlers.keep(page, { ...draft('sale', 'checkout'), author });
    return drafts.find('sale')?.author;
  };
  expect(await keep(amna)).toEqual(bilal);
  here = amna;
  // The calls run in order. Bilal is still the draft's author, so his late changes stay his.
  // Amna's own then make it hers, and after that a page naming Bilal no longer changes the author.
  expect([await keep(bilal), await keep(amna), await keep(bilal)]).toEqual([bilal, amna, amna]);
  await handlers.drop(page, 'sale');
  expect(drafts.find('sale')).toBeUndefined();
});
