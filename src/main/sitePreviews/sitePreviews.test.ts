/*
 * Checks the framing decision against a real local server, whose answers each test writes into the
 * query of the address it asks for. The server also records every request, which shows what was
 * fetched and not just what was decided.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { canShow } from './sitePreviews';

const SCREENS = 'http://127.0.0.1:4100';
const POLICY = 'content-security-policy';

let origin: string;
let asked: string[];
/** Answers with the headers that the query names. */
const site = createServer(({ url = '' }, response) => {
  asked.push(url);
  const headers = Object.fromEntries(new URL(url, origin).searchParams);
  response.writeHead('location' in headers ? 302 : 200, headers).end('A store');
});
const answering = (headers: Record<string, string>): string => `${origin}/?${String(new URLSearchParams(headers))}`;
/**
 * Names the address as its own only preview, so these checks get past the list and depend on the
 * answer alone.
 */
const check = (url: string) => canShow({ urls: [url], origin: SCREENS }, url, 'A browser');

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
});
beforeEach(() => void (asked = []));
afterAll(() => void site.close());

// A source without a port fails, since the screens are on 4100. A comma separates policies, and
// each must allow the frame. `/home` drops the query, so the second answer has no headers, while
// `#again` keeps it and redirects until the sixth request ends the loop.
test.each<[Record<string, string>, boolean]>([
  [{}, true],
  [{ 'x-frame-options': 'DENY' }, false],
  [{ 'x-frame-options': 'SameOrigin' }, false],
  [{ [POLICY]: "default-src 'none'" }, true],
  [{ [POLICY]: "img-src *; frame-ancestors 'self' https:" }, false],
  [{ [POLICY]: 'frame-ancestors http://127.0.0.1' }, false],
  [{ [POLICY]: 'frame-ancestors http://127.0.0.1:*' }, true],
  [{ [POLICY]: 'frame-ancestors *', 'x-frame-options': 'deny' }, true],
  [{ [POLICY]: "frame-ancestors *, frame-ancestors 'none'" }, false],
  [{ location: '/home' }, true],
  [{ location: '/home?x-frame-options=deny' }, false],
  [{ location: '#again' }, false],
])('a site that answers %j shows in a frame: %s', async (headers, shows) => {
  expect(await check(answering(headers))).toBe(shows);
});

test('a site that does not answer does not show', async () => {
  expect(await check('http://127.0.0.1:1/')).toBe(false);
});

test("neither a page nor a site makes the host fetch what the deployment doesn't name", async () => {
  const previews = { urls: [`${origin}/store`], origin: SCREENS };
  await expect(canShow(previews, `${origin}/router`, '')).rejects.toThrow('not one of the previews');
  // Another host name is another origin even on the same port, so the redirect is not followed.
  expect(await check(answering({ location: `${origin.replace('127.0.0.1', 'localhost')}/router` }))).toBe(false);
  expect(asked).not.toContain('/router');
});
