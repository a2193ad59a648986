/*
 * Syncs a second till from a test service, breaks the sync off halfway, and checks when
 * areBooksHere counts what has come as books worth a backup.
 */
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { RECORDS_PATH } from '#shared/sync/books/exchange';
import { TestTill, startTestService, type TestService } from '../sync/testTills';
import { areBooksHere } from './copies';

let service: TestService;
beforeAll(async () => (service = await startTestService()));
afterAll(() => service.close());

it('waits with a backup for books of which a broken-off sync has brought a part, but not for ever', async () => {
  onTestFinished(() => void vi.useRealTimers());
  const session = await service.openShop();
  const [office, till] = [new TestTill(session), new TestTill(session)];
  for (let party = 0; party < 250; party++)
    await office.write({ kind: 'createParty', form: { name: `Party ${party}` } });
  await office.sync();
  const isWhole = () => areBooksHere(() => till.db);

  let asked = 0;
  const seen = new Set<boolean>();
  const look = setInterval(() => seen.add(isWhole()));
  await till.sync((call, deliver) => {
    if (call.method === 'GET' && call.path.startsWith(RECORDS_PATH) && ++asked === 2) throw new Error('No network');
    return deliver();
  });
  clearInterval(look);
  // An empty set would fail here too, so the interval must have looked at least once during the
  // sync.
  expect([...seen]).toEqual([false]);
  const { parties } = await till.books();
  expect([parties.length > 100 && parties.length < 250, isWhole()]).toEqual([true, false]);
  // Two hours go past the one hour of LONGEST_WAIT_MS, so even a part counts. Only Date is faked,
  // so real timers go on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 60 * 60_000 });
  expect(isWhole()).toBe(true);
  vi.useRealTimers();
  await till.sync();
  expect([(await till.books()).parties.length >= 250, isWhole()]).toEqual([true, true]);
});
