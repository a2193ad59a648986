/*
 * Exercises the page's key handling with a stubbed address, `fetch` and two storages, one map for
 * the storage that tabs share and one for the tab's own. Before each test the key is put into the
 * shared map and taken from there. The tests then follow it into calls, the proof of the host, and
 * the clearing of storage.
 */
import { createHmac } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PAGE_KEY } from '#bridge/pageKey';
import { clearPageStorage, fetchWithKey, holdCalls, isHostThere, namePage, takePageKey } from './pageKey';

const stored = new Map<string, string>();
const ofTab = new Map<string, string>();
const storageOf = (entries: Map<string, string>) => ({
  getItem: (name: string) => entries.get(name) ?? null,
  setItem: (name: string, value: string) => entries.set(name, value),
  clear: () => entries.clear(),
});

beforeEach(() => {
  ofTab.clear();
  stored.set(PAGE_KEY.storedAs, 'the key').set('tavo.dataOwnerUsername', 'amna');
  vi.stubGlobal('location', new URL('http://127.0.0.1:4100/?view=tavo'));
  vi.stubGlobal('sessionStorage', storageOf(ofTab));
  vi.stubGlobal('localStorage', storageOf(stored));
  // Needs the stubs above. As the tab's map is empty, the key comes from the shared one and is
  // copied into the tab's.
  takePageKey();
  // Calls that carry the key wait for this name and would hang without it. Only the first naming
  // counts, as a promise settles once.
  namePage('this page');
});
afterEach(() => vi.unstubAllGlobals());

it.each([
  ['/service/cloud/api/login', 'the key'],
  ['http://127.0.0.1:8524/api', null],
  ['//127.0.0.1:8524/api', null],
  ['https://cloud.test/api/login', null],
])('a call to %s carries %s', async (address, key) => {
  const fetched = vi.fn<typeof fetch>();
  vi.stubGlobal('fetch', fetched);
  await fetchWithKey(address, { headers: { accept: 'text/plain' } });
  const headers = new Headers(fetched.mock.calls[0]?.[1]?.headers);
  expect([headers.get(PAGE_KEY.header), headers.get('accept')]).toEqual([key, 'text/plain']);
});

it('sends the host no call while it is lost, since another program may have its port', async () => {
  const fetched = vi.fn<typeof fetch>();
  vi.stubGlobal('fetch', fetched);
  const signIn = () => fetchWithKey('/service/cloud/api/login', { method: 'POST', body: 'password' });
  holdCalls(true);
  await expect(signIn()).rejects.toThrow('lost');
  expect(fetched).not.toHaveBeenCalled();
  holdCalls(false);
  await signIn();
  expect(fetched).toHaveBeenCalledOnce();
});

// Only the HMAC-SHA256 of the question under the page's own key passes. Other bytes, even a page
// of HTML, give false instead of an error.
it.each([
  ['the host', (question: string) => createHmac('sha256', 'the key').update(question).digest(), true],
  [
    'a program with another key',
    (question: string) => createHmac('sha256', 'a guess').update(question).digest(),
    false,
  ],
  ['a program that answers anything', () => '<!doctype html>', false],
])('recognises %s without telling it the key', async (_who, answer, isHost) => {
  const fetched = vi.fn(async (path: string, _init?: RequestInit) => {
    // The path is relative, so it needs the page's address to be parsed.
    const { searchParams } = new URL(path, location.href);
    return new Response(answer(searchParams.get('question') ?? ''));
  });
  vi.stubGlobal('fetch', fetched);
  expect(await isHostThere()).toBe(isHost);
  expect(JSON.stringify(fetched.mock.calls)).not.toContain('the key');
});

it('keeps the key in its tab, where no other one can take it away', () => {
  // Does what another tab could do to the shared storage. The copy that was made before the test
  // remains.
  stored.clear();
  expect(takePageKey()).toBe('the key');
});

it('only the key outlasts the clearing of the storage', () => {
  clearPageStorage();
  expect([...stored]).toEqual([[PAGE_KEY.storedAs, 'the key']]);
});
