/*
 * Drives the biller endpoints through a running test service, as signed-in callers would. Each
 * test starts with a new service and one new shop, so no saved profile or moved clock carries
 * over. Changes go in through a PUT and are read back through the list that tills pull, or through
 * the answer to a sign-in.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { OWNER_PASSWORD, startTestService, type Caller, type TestService } from './books/testShops';

const PROFILE = { name: 'Corner Shop', phone: '042 111', email: 'till@corner.pk', address: 'Shop 12\nLahore' };

let service: TestService;
let amna: Caller;

const save = (caller: Caller, fields: object) =>
  caller.call('PUT', `/api/billers/${String(amna.welcome.client_id)}`, fields);
/**
 * An empty `since` sorts before every stamp, so the shop's biller is listed even if it was never
 * saved.
 */
const pulled = (since: unknown = '') => amna.list(`/api/billers?since=${encodeURIComponent(String(since))}`, 'billers');

beforeEach(async () => {
  service = await startTestService();
  amna = await service.newShop('amna');
});
afterEach(() => service.cloud.close());

test("a sign-in tells the saved profile, whose e-mail is not the sign-in's", async () => {
  expect(await save(amna, PROFILE)).toMatchObject({ success: true });
  const { welcome } = await service.signIn('amna@shop.pk', OWNER_PASSWORD);
  expect(welcome).toMatchObject({ biller: PROFILE, user: { email: 'amna@shop.pk', phone: 'amna' } });
  // Sign-in looks names up among accounts and staff, not in the saved profile.
  expect((await service.signIn(PROFILE.email, OWNER_PASSWORD)).welcome.status).toBe(401);
});

test('a till fetches each change once, whatever the clock does', async () => {
  let [known] = await pulled();
  // The moves add up: the last save happens 55 seconds before the first, so its stamp is the
  // previous one plus a microsecond.
  for (const moved of [0, 5000, -60_000]) {
    service.clock.now += moved;
    await save(amna, { address: `Moved ${moved}` });
    [known] = await pulled(known?.last_updated);
    expect(known).toMatchObject({ name: "amna's shop", address: `Moved ${moved}` });
    // The filter wants a strictly later stamp, so a till's own last stamp brings nothing.
    expect(await pulled(known?.last_updated)).toEqual([]);
  }
});

test('only the shop changes it, and of its staff only who may open the profile', async () => {
  const staff = async (username: string, permissions: object) => {
    await amna.send('users', { name: username, username, role: 'cashier', permissions, password: 'open sesame' });
    return service.signIn(username, 'open sesame');
  };
  // The path holds amna's id, which isn't that of bilal's account.
  expect((await save(await service.newShop('bilal'), PROFILE)).status).toBe(404);
  expect((await save(await staff('sara', { sale: { view: true } }), PROFILE)).status).toBe(403);
  expect(await pulled()).toMatchObject([{ name: "amna's shop" }]);

  const zara = await staff('zara', { grow: { view: true } });
  // Each session has these details, and no page could store one as long.
  expect((await save(zara, { address: 'a'.repeat(100_000) })).status).toBe(422);
  await save(zara, PROFILE);
  expect(await pulled()).toMatchObject([PROFILE]);
});
