/*
 * Drives request against a stubbed fetch that takes its replies from the `answers` queue and notes
 * the time of each call in `times`. Timers and Date are faked, so pauses between repeats can be
 * measured without waiting for them. A test fills the queue first, then calls request directly, or
 * through run when repeats are expected.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  DEFAULT_RETRIES,
  NONSENSE,
  RETRY_BASE_DELAY_MS,
  addUnauthorizedHandler,
  request,
  responseInterceptors,
  setDeployment,
  type ApiEndpoint,
  type RequestOptions,
} from './client';

const READ: ApiEndpoint = { name: 'tickets.list', path: '/api/tickets', method: 'GET', requiresApiKey: true };
/**
 * Names no method, and is sent as a POST.
 */
const SEND: ApiEndpoint = { name: 'tickets.create', path: '/api/tickets', requiresApiKey: false };

let answers: (Response | Error)[];
let times: number[];
const sent = vi.fn(async (_url: string, _init: RequestInit): Promise<Response> => {
  times.push(Date.now());
  // An empty queue means success, so tests need to queue only what differs.
  const answer = answers.shift() ?? new Response('{"done":true}');
  // An Error in the queue acts as a fetch that got no reply at all.
  if (answer instanceof Error) throw answer;
  return answer;
});

beforeEach(() => {
  answers = [];
  times = [];
  // Forgets the calls but keeps the implementation.
  sent.mockClear();
  vi.stubGlobal('fetch', sent);
  vi.useFakeTimers();
  setDeployment({ apiBaseUrl: 'https://cloud.test', apiKey: 'k1' });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // Emptied in place, since the client reads this same array.
  responseInterceptors.length = 0;
});

/** The outcome of a call and the pauses before its repeats. */
async function run(endpoint: ApiEndpoint, options?: RequestOptions) {
  // The failure is turned into a value at once, as a rejection while the timers run would count as
  // unhandled.
  const outcome = request(endpoint, options).catch((error: unknown) => error);
  // The faked clock moves only here. Awaiting the outcome first would hang at the first pause.
  await vi.runAllTimersAsync();
  // Calls at 0, 50 and 160 ms give pauses of 50 and 110.
  return { outcome: await outcome, pauses: times.slice(1).map((time, index) => time - (times[index] ?? 0)) };
}

/**
 * Makes a new Response each time, because a body can be read only once.
 */
const busy = () => new Response('', { status: 503 });

describe('repeating a call', () => {
  it.each<[string, ApiEndpoint, RequestOptions, () => Response | Error, number]>([
    ['a read without a network', READ, {}, () => new TypeError('fetch failed'), 1 + DEFAULT_RETRIES],
    ['a read of a busy service', READ, {}, busy, 1 + DEFAULT_RETRIES],
    ['a read that is refused', READ, {}, () => new Response('{}', { status: 404 }), 1],
    ['a read of nonsense', READ, {}, () => new Response('<html>'), 1],
    ['a read that may not be repeated', READ, { retries: 0 }, busy, 1],
    ['a change', SEND, {}, busy, 1],
    ['a change that may be repeated', { ...SEND, idempotent: true }, {}, busy, 1 + DEFAULT_RETRIES],
    ['a change with a number of its own', SEND, { retries: 1 }, busy, 2],
  ])('%s', async (_, endpoint, options, answer, attempts) => {
    // More failures than any row has attempts, so the client's own limit ends the calls. With
    // DEFAULT_RETRIES at nine or more, the default success would be reached.
    answers = Array.from({ length: 9 }, answer);
    const { outcome } = await run(endpoint, options);
    expect(outcome).toBeInstanceOf(Error);
    expect(sent).toHaveBeenCalledTimes(attempts);
  });

  it('waits twice as long each time, and ends with the first success', async () => {
    // The third call finds the queue empty and succeeds, so three of the six permitted calls are
    // made.
    answers = [busy(), busy()];
    const { outcome, pauses } = await run(READ, { retries: 5 });
    expect(outcome).toEqual({ done: true });
    pauses.forEach((pause, index) => {
      // The first pause is at least the base delay and the second at least twice that, each with
      // up to 100 ms on top.
      expect(pause).toBeGreaterThanOrEqual(RETRY_BASE_DELAY_MS * 2 ** index);
      expect(pause).toBeLessThanOrEqual(RETRY_BASE_DELAY_MS * 2 ** index + 100);
    });
    // Needed because the loop above checks nothing when there are no pauses.
    expect(pauses).toHaveLength(2);
  });

  it('ends when the caller gives up', async () => {
    const giveUp = new AbortController();
    sent.mockImplementationOnce(async () => {
      giveUp.abort();
      throw new DOMException('aborted', 'AbortError');
    });
    // Called without run, so a wrong repeat would wait on the halted clock and the test would time
    // out.
    await expect(request(READ, { signal: giveUp.signal })).rejects.toMatchObject({ name: 'AbortError' });
    expect(sent).toHaveBeenCalledTimes(1);
  });
});

it('sends the key where it is asked for, and one body', async () => {
  await request(READ);
  // When both are given, the JSON goes out and the form is ignored.
  await request(SEND, { json: { a: 1 }, form: { b: 2 } });
  // A null field is left out of the form, not sent as empty.
  await request(SEND, { form: { b: 'x & y', c: null } });
  expect(sent.mock.calls.map(([url, { method, headers, body }]) => [url, method, headers, body])).toEqual([
    ['https://cloud.test/api/tickets', 'GET', { 'x-api-key': 'k1' }, undefined],
    ['https://cloud.test/api/tickets', 'POST', { 'Content-Type': 'application/json' }, '{"a":1}'],
    ['https://cloud.test/api/tickets', 'POST', { 'Content-Type': 'application/x-www-form-urlencoded' }, 'b=x+%26+y'],
  ]);
});

it('answers the text as it came when asked to, else what the interceptors and the schema make of it', async () => {
  // The second interceptor answers undefined, which leaves the first one's result standing. The
  // schema comes last.
  responseInterceptors.push(
    (answer) => ({ seen: answer }),
    () => undefined,
  );
  const schema = { parse: (answer: unknown) => ['checked', answer] };
  expect(await request(READ, { schema })).toEqual(['checked', { seen: { done: true } }]);
  // Text passes by both the interceptors and the schema.
  expect(await request(READ, { schema, responseType: 'text' })).toBe('{"done":true}');
});

// The service's own message is preferred, and a general sentence stands in when the body has none.
// A page or an empty body with a good status counts as nonsense, and a call without any reply has
// status 0.
it.each([
  [
    new Response('{"message":"Choose another name.","errors":{"email":"taken"}}', { status: 422 }),
    422,
    'Choose another name.',
  ],
  [
    new Response('<h1>Bad gateway</h1>', { status: 500 }),
    500,
    'The TAVO service has a problem. Try again in a few minutes.',
  ],
  [new Response('<h1>Welcome to the hotel</h1>'), 200, NONSENSE],
  [new Response(''), 200, NONSENSE],
  [new TypeError('fetch failed'), 0, "The TAVO service can't be reached. Check the internet connection and try again."],
])('says in a sentence what went wrong: %#', async (answer, status, message) => {
  // One answer is enough, as SEND isn't repeated.
  answers = [answer];
  await expect(request(SEND)).rejects.toMatchObject({ status, message });
});

// Of the three refusals only the first is told: 403 doesn't mean signed out, and the last 401
// comes after the handler was removed.
it('tells who wants to know that the caller is not signed in', async () => {
  const told = vi.fn();
  const end = addUnauthorizedHandler(told);
  answers = [
    new Response('{}', { status: 401 }),
    new Response('{}', { status: 403 }),
    new Response('{}', { status: 401 }),
  ];
  await request(SEND).catch(() => undefined);
  await request(SEND).catch(() => undefined);
  end();
  await request(SEND).catch(() => undefined);
  expect(told).toHaveBeenCalledTimes(1);
});
