/*
 * Tests the ticket endpoints by requests to a test service that is started anew for each test,
 * with Amna's shop in it. The tests cover the order and counts of the list, who may see which
 * ticket, and the limits on what can be written. Time moves by the service's clock, which a test
 * sets forward itself.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Caller, startTestService, type TestService } from './books/testShops';
import { record } from './endpoint';

let service: TestService;
let amna: Caller;

/**
 * Answers the path of the new ticket, not its id, so that a test can read it or append /reply.
 */
async function file(caller: Caller, subject: string): Promise<string> {
  const { data } = await caller.post('/api/tickets', { type: 'feature', subject, message: 'Please.' });
  return `/api/tickets/${String(record(data).id)}`;
}
const ticketsOf = (caller: Caller) => caller.list('/api/tickets', 'data');

beforeEach(async () => {
  service = await startTestService();
  amna = await service.newShop('amna');
});
afterEach(() => service.cloud.close());

test('a ticket gets one reply, which is new until it is read, and the one last written to comes first', async () => {
  const labels = await file(amna, 'Labels');
  await file(amna, 'Scales');
  // Scales has the higher id and would come first if both had the same updated_at. With the clock
  // moved on, the reply gives Labels the later time.
  service.clock.now += 1000;
  // A lone space counts as no message. Nothing is stored for it, which is why Labels has only two
  // replies below.
  expect((await amna.post(`${labels}/reply`, { message: ' ' })).status).toBe(422);
  await amna.post(`${labels}/reply`, { message: 'Anybody?' });

  expect((await amna.call('GET', labels)).data).toMatchObject({
    type: 'feature',
    message: 'Please.',
    replies: [
      { sender: 'admin', message: expect.stringContaining('nobody reads this ticket') },
      { sender: 'user', message: 'Anybody?' },
    ],
  });
  // The automatic reply counts too, so Scales has 1 without anybody having written. Labels was
  // opened by the GET above and Scales never was, which makes only the latter's reply new.
  expect(await ticketsOf(amna)).toMatchObject([
    { subject: 'Labels', reply_count: 2, has_new_reply: false },
    { subject: 'Scales', reply_count: 1, has_new_reply: true },
  ]);
});

test('nobody but who filed a ticket lists, reads or answers it', async () => {
  await amna.send('users', { name: 'Sara', username: 'sara', role: 'cashier', password: 'open sesame' });
  // Sara belongs to Amna's account and differs by her staff id alone, while Bilal has another
  // account. So both halves of the ticket filter are put to the test.
  const callers = [amna, await service.signIn('sara', 'open sesame'), await service.newShop('bilal')];
  const paths = await Promise.all(callers.map((caller, index) => file(caller, `Of ${index}`)));

  for (const [index, caller] of callers.entries()) {
    expect(await ticketsOf(caller)).toMatchObject([{ subject: `Of ${index}` }]);
    for (const path of paths) {
      // Somebody else's ticket answers just as one that doesn't exist. Of the nine pairs of caller
      // and path, three give 200.
      const status = path === paths[index] ? 200 : 404;
      expect((await caller.call('GET', path)).status).toBe(status);
      expect((await caller.post(`${path}/reply`, { message: 'Mine' })).status).toBe(status);
    }
  }
  expect((await new Caller(service.cloud).call('GET', '/api/tickets')).status).toBe(401);
});

test('nobody fills the disk with tickets', async () => {
  const ticket = await file(amna, 'Labels');
  // 30,000 characters are over the limit for a text, but still reach the ticket code. The
  // 2,000,000 further down are refused with 413 for the size of the request.
  const long = { subject: 'Labels', message: 'x'.repeat(30_000) };
  expect((await amna.post('/api/tickets', long)).status).toBe(422);
  expect((await amna.post(`${ticket}/reply`, long)).status).toBe(422);
  expect((await amna.post('/api/tickets', { ...long, message: 'x'.repeat(2_000_000) })).status).toBe(413);
  // Written straight into the table, as 500 requests would take long. The ticket filed above is
  // the first in a new store and so has id 1.
  const put = service.cloud.store.prepare(
    "INSERT INTO ticket_replies (ticket_id, message, created_at) VALUES (1, '', 0)",
  );
  for (let written = 0; written < 500; written++) put.run();
  expect((await amna.post(`${ticket}/reply`, { message: 'Anybody?' })).status).toBe(422);
});
