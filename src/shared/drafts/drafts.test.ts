/*
 * Exercises a store of unfinished checkout drafts that several pages share, using plain objects as
 * pages and a mock in place of real saving. Each test builds its own store, keeps or takes drafts
 * in a set order, and compares the ids handed out. A take also claims the draft for the page, so
 * the order of calls, even inside one array literal, is part of what is checked.
 */
import { expect, test, vi } from 'vitest';
import { createDrafts, readDrafts, type KeptDraft } from './drafts';

interface Page {
  windowId?: string;
  /**
   * Changed by a test to close a page; the store asks for it again through the callback, so the
   * same object must stay in use.
   */
  isOpen: boolean;
}

const draft = (id: string, authorId: string, changedAt = 0): KeptDraft => ({
  id,
  place: 'checkout',
  author: { id: authorId, name: authorId },
  changedAt,
  content: { rows: [id] },
});

/**
 * `most` is passed on only when given, so the other tests run with the store's own limits.
 */
function open(stored: KeptDraft[] = [], most?: Parameters<typeof createDrafts>[1]['most']) {
  const save = vi.fn();
  const drafts = createDrafts<Page>(stored, { isOpen: (page) => page.isOpen, save, ...(most && { most }) });
  const take = (page: Page, authorId = 'amna') => drafts.take(page, { place: 'checkout', authorId })?.id;
  // `saved` reads the latest call of the mock, so it gives undefined until something has been
  // saved.
  return { ...drafts, takeId: take, saved: () => save.mock.lastCall?.[0] as KeptDraft[] };
}

test('no page gets a draft that another one shows', () => {
  const drafts = open();
  const [first, second]: Page[] = [
    { windowId: '1', isOpen: true },
    { windowId: '2', isOpen: true },
  ];
  drafts.keep(first!, draft('sale', 'amna'));
  expect([drafts.takeId(second!), drafts.waiting()]).toEqual([undefined, []]);
  first!.isOpen = false;
  expect(drafts.waiting()).toHaveLength(1);
  expect([drafts.takeId(second!), drafts.takeId(second!)]).toEqual(['sale', undefined]);

  // After a change of user all tills look for a sale at once, and this one stays where it was.
  drafts.release('sale');
  // The count comes first, since the last take claims the draft again.
  expect([drafts.waiting().length, drafts.takeId({ isOpen: true }), drafts.takeId(second!)]).toEqual([
    1,
    undefined,
    'sale',
  ]);
});

test('after a crash each window gets back what it had, whichever asks first', () => {
  const drafts = open();
  // All three have the same `changedAt`, and other page objects ask later, so only `windowId` can
  // match them.
  for (const windowId of ['1', '2', '3']) drafts.keep({ windowId, isOpen: false }, draft(windowId, 'amna'));
  const taken = ['3', '1', '2'].map((windowId) => drafts.takeId({ windowId, isOpen: true }));
  expect(taken).toEqual(['3', '1', '2']);
});

test("a person's own sale comes before those of others, and the newest before older ones", () => {
  const drafts = open([draft('old', 'amna', 1), draft('new', 'amna', 2), draft('other', 'ali', 3)]);
  const page = { isOpen: true };
  // The draft of "ali" is the newest at 3, yet comes after both of "amna" at 2 and 1: the author
  // counts before the time.
  const taken = Array.from({ length: 4 }, () => drafts.takeId(page, 'amna'));
  expect(taken).toEqual(['new', 'old', 'other', undefined]);
  drafts.release('other', 'amna');
  expect(drafts.saved().map(({ id, leftBy }) => [id, leftBy])).toContainEqual(['other', ['amna']]);
  expect([drafts.takeId(page, 'amna'), drafts.takeId(page, 'sana')]).toEqual([undefined, 'other']);
});

test('whoever leaves one sale to its author is asked about no other one of theirs', () => {
  const drafts = open([draft('first', 'ali', 1), draft('second', 'ali', 2), draft('other', 'sana', 0)]);
  const page = { isOpen: true };
  expect(drafts.takeId(page, 'amna')).toBe('second');
  drafts.release('second', 'amna');
  // "first" is skipped too, though only "second" was released; their author still gets "second".
  expect([drafts.takeId(page, 'amna'), drafts.takeId(page, 'ali')]).toEqual(['other', 'second']);
});

test('a stored or cleared draft is gone, and so are all when the books are emptied', () => {
  const drafts = open([draft('a', 'amna'), draft('b', 'amna')]);
  drafts.drop('a');
  expect([drafts.saved().map(({ id }) => id), drafts.hasAny()]).toEqual([['b'], true]);
  drafts.clear();
  expect([drafts.saved(), drafts.hasAny(), drafts.takeId({ isOpen: true })]).toEqual([[], false, undefined]);
});

test('unreadable drafts leave one without content, from which the checkout tells that a sale is lost', () => {
  expect(readDrafts(undefined)).toEqual([]);
  expect(readDrafts([draft('a', 'amna')])).toEqual([draft('a', 'amna')]);
  // Damaged data must not look like an empty store, which gives an empty list.
  for (const damaged of ['text', [{ id: 1 }]])
    expect(readDrafts(damaged)).toMatchObject([{ place: 'checkout', content: null }]);
});

test('nobody stops the tills with drafts: a huge one is not kept, and of too many of one person the latest are', () => {
  const drafts = open([draft('old', 'amna')], { drafts: 40, lettersOfOne: 2000, letters: 20_000 });
  const page = { isOpen: true };
  drafts.keep(page, { ...draft('huge', 'bilal'), content: 'x'.repeat(3000) });
  expect([drafts.find('huge'), drafts.find('old')?.id]).toEqual([undefined, 'old']);
  drafts.keep(page, draft('left', 'amna'));
  // The 50 drafts hold over 50,000 letters against a limit of 20,000, so "0" goes, while the small
  // "left" of another person stays.
  for (let place = 0; place < 50; place++) {
    drafts.keep(page, { ...draft(`${place}`, 'bilal'), content: 'x'.repeat(1000) });
    drafts.keep(page, draft('open', 'amna'));
  }
  expect([drafts.find('left')?.id, drafts.find('0'), drafts.find('49')?.id, drafts.find('open')?.id]).toEqual([
    ...['left', undefined, '49', 'open'],
  ]);
  expect(JSON.stringify(drafts.saved()).length).toBeLessThan(21_000);
  for (let place = 50; place < 100; place++) drafts.keep(page, draft(`${place}`, 'bilal'));
  // The limit of 40 counts for each person: 60 to 99 remain of "bilal", and "old", "left" and
  // "open" of "amna" make 43.
  expect([drafts.saved().length, drafts.find('open')?.id, drafts.find('60')?.id]).toEqual([43, 'open', '60']);
});
