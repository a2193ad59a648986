/*
 * Tests the storing, sending and dropping of usage events against a local cloud server, a test
 * database and a clock that the tests move by hand. Before each test a fetch wrapper is put in
 * place that passes requests on and notes the events of accepted ones in arrived, so the tests can
 * compare what was stored with what got through. The last group runs the parameter check by
 * itself.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { startCloud, type Cloud } from '#cloud/server';
import { createTestClock, type TestClock } from '../clock/testClock';
import { openTestDatabase, type TestDatabase } from '../db/testDatabase';
import { createLog } from '../log';
import { openSettings, type Settings } from '../settings/settings';
import { sanitizeAnalyticsParams } from './events';
import { openUsageEvents, type UsageEvents } from './usage';

let cloud: Cloud;
let database: TestDatabase;
let settings: Settings;
let clock: TestClock;
let usage: UsageEvents;

/** The events that the service has accepted. */
let arrived: unknown[];
/**
 * Values count up from 1, so an event's value tells its place in the order.
 */
const track = async (times: number): Promise<void> => {
  for (let number = 1; number <= times; number++) await usage.trackEvent('sale_completed', { value: number });
};

beforeEach(async () => {
  const log = createLog([]);
  cloud = await startCloud({ path: ':memory:', tellOwner: () => undefined });
  arrived = [];
  // Taken before the stub is set, or the wrapper would call itself.
  const send = fetch;
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const answer = await send(address, init);
    const { events } = JSON.parse(String(init.body)) as { events: unknown[] };
    if (answer.ok) arrived.push(...events);
    return answer;
  });
  database = openTestDatabase();
  settings = openSettings(await mkdtemp(`${tmpdir()}/usage-`), log);
  // Starts at the real time because the INSERT in trackEvent leaves created_at to the database,
  // and pruning compares that column with this clock.
  clock = createTestClock(Date.now());
  usage = openUsageEvents({
    exec: database.exec,
    settings,
    clock,
    collector: `${cloud.origin}/api/analytics/collect`,
    log,
  });
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await cloud.close();
  database.close();
});

test('go out in batches, oldest first, and wait while the service is down', async () => {
  await track(60);
  const stop = usage.startAnalyticsScheduler();
  cloud.trouble('/api/analytics/collect', { kind: 'refuse', status: 500, body: '' });
  // One interval, so one refused batch; all 60 stay pending because a failure just raises
  // attempt_count.
  await clock.advance(45_000);
  expect(usage.getAnalyticsStatus()).toMatchObject({
    pendingCount: 60,
    lastError: 'analytics collector responded 500',
  });
  cloud.trouble('/api/analytics/collect');
  await clock.advance(45_000);
  expect(arrived).toHaveLength(25);
  expect(arrived[0]).toMatchObject({ name: 'sale_completed', params: { value: 1 } });
  // Two more intervals bring the remaining 35, as 25 and then 10.
  await clock.advance(90_000);
  expect(arrived).toHaveLength(60);
  expect(usage.getAnalyticsStatus()).toMatchObject({ pendingCount: 0, lastError: null, running: false });
  stop();
});

test('stop at the opt-out and go on after it', async () => {
  await track(1);
  await settings.setSettings({ toggles: { gen_analyticsOptOut: true } });
  expect(await usage.trackEvent('app_open')).toEqual({ accepted: false, reason: 'opted-out' });
  expect(await usage.flushAnalytics()).toMatchObject({ skippedOptOut: true });
  expect(arrived).toEqual([]);
  // The event stored before the opt-out was kept, not deleted, and goes out now.
  await settings.setSettings({ toggles: { gen_analyticsOptOut: false } });
  await usage.flushAnalytics();
  expect(arrived).toHaveLength(1);
});

test('are given up after twenty failures and forgotten with time', async () => {
  await track(1);
  cloud.trouble('/api/analytics/collect', { kind: 'break' });
  // The twentieth failure lifts attempt_count to 20, and the row no longer counts as pending.
  for (let attempt = 0; attempt < 20; attempt++) await usage.flushAnalytics();
  expect(usage.getAnalyticsStatus().pendingCount).toBe(0);
  const count = (): unknown => database.db.prepare('SELECT count(*) FROM analytics_events').pluck().get();
  // Finds nothing to send and so prunes, but the row is younger than 7 days and stays.
  await usage.flushAnalytics();
  expect(count()).toBe(1);
  await clock.advance(8 * 86_400_000);
  await usage.flushAnalytics();
  expect(count()).toBe(0);
});

test('too long for any page to have sent them stay here', async () => {
  // hex writes two characters for each byte, so the text has over 20,000 where less than 10,000
  // bytes can be sent.
  database.db.exec(`INSERT INTO analytics_events (client_id, event_name, params, occurred_at)
    VALUES ('x', 'app_open', '{"long": "' || hex(zeroblob(10000)) || '"}', '')`);
  await track(1);
  expect(await usage.flushAnalytics()).toMatchObject({ attempted: 1, sent: 1 });
});

test('fill no disk, whoever sends them', async () => {
  await track(1);
  // The numbers 2 to 20,000 add 19,999 rows to the tracked one, which is exactly the limit.
  database.db.exec(`
    WITH RECURSIVE counted(n) AS (SELECT 2 UNION ALL SELECT n + 1 FROM counted WHERE n < 20000)
    INSERT INTO analytics_events (client_id, event_name, params, occurred_at) SELECT 'x', 'app_open', '{}', '' FROM counted`);
  expect(await usage.trackEvent('app_open')).toEqual({ accepted: false, reason: 'full' });
});

test('the last flush before the end holds nobody up', async () => {
  await track(1);
  // A service that never answers.
  vi.stubGlobal('fetch', () => new Promise(() => undefined));
  // Returns after a millisecond while the flush itself goes on waiting, hence running is still
  // true.
  await usage.flushAnalyticsBestEffort(1);
  expect(usage.getAnalyticsStatus()).toMatchObject({ running: true, pendingCount: 1 });
});

describe('their parameters', () => {
  test.each([
    ['sale_completed', { value: 5, currency: 'PKRS', item_count: 2 }, { value: 5, item_count: 2 }],
    ['sale_completed', { value: '5', customer: 'Ali' }, {}],
    ['screen_view', { screen_name: 'x'.repeat(61) }, {}],
    ['tax_authority_submit_result', { authority: 'XYZ', status: 'failed' }, { status: 'failed' }],
    ['sync_finished', { had_error: null }, {}],
  ])('%s keeps of %j only %j', (name, given, kept) =>
    expect(sanitizeAnalyticsParams(name, given)).toMatchObject({ ok: true, params: kept }),
  );

  // toString is a name that plain objects inherit, so a bare index into the table would find
  // something.
  test('belong to a known event', () =>
    expect(sanitizeAnalyticsParams('toString', { a: 1 })).toMatchObject({
      ok: false,
      reason: 'unknown event "toString"',
    }));
});
