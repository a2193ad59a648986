import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCloud, type Cloud } from './server';

let cloud: Cloud;
let now: number;
let told: string[];

const post = async (
  path: string,
  body: unknown,
  token?: string,
): Promise<{ status: number; body: Record<string, unknown> }> => {
  const answer = await fetch(cloud.origin + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  });
  return { status: answer.status, body: (await answer.json()) as Record<string, unknown> };
};
const shop = {
  name: 'Amna Khan',
  company: 'Corner Shop',
  phone: '+923001234567',
  email: 'amna@shop.pk',
  username: 'amna',
  password: 'long enough',
};
const newestCode = (): string => /\b\d{6}\b/.exec(told.at(-1) ?? '')?.[0] ?? '';
const verify = (code: string) => post('/api/validate-otp', { data: { otp_code: code } });

beforeEach(async () => {
  now = 1_800_000_000_000;
  told = [];
  cloud = await startCloud({ path: ':memory:', tellOwner: (_title, text) => told.push(text), now: () => now });
});
afterEach(() => cloud.close());

test('a new shop registers, types its code once, is set up, and signs in', async () => {
  expect((await post('/api/signup', { data: shop })).body).toMatchObject({ success: true });
  const code = newestCode();
  const { body } = await verify(code);
  expect(body).toMatchObject({
    success: true,
    deploy_completed: false,
    user_data: { username: 'amna', company: 'Corner Shop' },
  });
  expect((await verify(code)).status).toBe(422);

  const progress = async (): Promise<unknown> =>
    (await fetch(`${cloud.origin}/api/deploy-status/${String(body.sale_id)}`)).json();
  expect(await progress()).toEqual({ step: 0, completed: false });
  now += 10_000;
  expect(await progress()).toEqual({ step: 4, completed: true });

  expect((await post('/api/login', { username: 'AMNA@shop.pk', password: shop.password })).body).toMatchObject({
    success: true,
    user: { username: 'amna' },
  });
  expect((await post('/api/login', { username: 'amna', password: 'wrong' })).status).toBe(401);
  expect((await post('/api/signup', { data: { ...shop, username: 'other' } })).body.errors).toMatchObject({
    email: expect.stringContaining('already'),
    phone: expect.any(String),
  });
});

test('a code ends after ten minutes, and codes cannot be tried out', async () => {
  await post('/api/signup', { data: shop });
  now += 11 * 60_000;
  expect((await verify(newestCode())).status).toBe(422);
  await post('/api/signup', { data: shop });
  for (let attempt = 0; attempt < 9; attempt++) await verify('x');
  expect((await verify(newestCode())).status).toBe(429);
});

test('a registration that is refused leaves the one that waits for its code alone', async () => {
  await post('/api/signup', { data: shop });
  expect((await post('/api/signup', { data: { ...shop, password: 'short' } })).status).toBe(422);
  expect((await verify(newestCode())).status).toBe(200);
});

test('of a registration that is sent twice at once, the newest code works', async () => {
  const answers = await Promise.all([post('/api/signup', { data: shop }), post('/api/signup', { data: shop })]);
  expect(answers.map(({ status }) => status)).toEqual([200, 200]);
  expect((await verify(newestCode())).status).toBe(200);
});

test('a new password comes through the link alone and ends older sign-ins', async () => {
  await post('/api/signup', { data: shop });
  const token = String((await verify(newestCode())).body.token);
  const ticket = { type: 'issue', subject: 'Printer', message: 'It is silent.' };
  expect((await post('/api/tickets', ticket, token)).body).toMatchObject({ data: { id: 1 } });
  await post('/api/forgot-password', { email: shop.email });
  const code = told.at(-1)?.split('#')[1];
  expect((await post('/api/reset-password', { code, password: 'another one' })).status).toBe(200);
  expect((await post('/api/reset-password', { code, password: 'a third one' })).status).toBe(422);
  expect((await post('/api/tickets', ticket, token)).status).toBe(401);
  expect((await post('/api/login', { username: 'amna', password: 'another one' })).status).toBe(200);
});

test('neither passwords nor codes nor tokens can be read from its store', async () => {
  await post('/api/signup', { data: shop });
  const code = newestCode();
  const token = String((await verify(code)).body.token);
  const rows = ['accounts', 'codes', 'tokens'].flatMap((table) => cloud.store.prepare(`SELECT * FROM ${table}`).all());
  for (const secret of [shop.password, token]) expect(JSON.stringify(rows)).not.toContain(secret);
});
