/*
 * Runs a cloud service for each test and calls its API as the tills do, checking list paging and
 * the limits on a user who may only add. Each test starts its own service and shop, so records
 * don't carry over. In the second, the owner must create the salesman before he can sign in, and
 * the owner's perfume must exist before the salesman's codes can clash with it.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startTestService } from './testShops';

test('a list comes page by page, each row once, whatever page is asked for', async () => {
  const service = await startTestService();
  onTestFinished(() => service.cloud.close());
  const owner = await service.newShop('amna');
  const names = ['Tea', 'Soap', 'Rice'];
  for (const name of names) await owner.post('/api/products', { name, code: name });
  const read = async (query: string) => {
    const { products, total_pages, status } = await owner.call('GET', `/api/products${query}`);
    return { found: (products as { name: string }[]).map(({ name }) => name), total_pages, status };
  };
  const pages = [await read('?page=1&limit=2'), await read('?page=2&limit=2')];
  expect(pages.map(({ found, total_pages }) => [found.length, total_pages])).toEqual([
    [2, 2],
    [1, 2],
  ]);
  // Pages of two and one rows that together hold three names leave no room for a repeated or
  // missing row, in whatever order they come.
  expect(new Set(pages.flatMap(({ found }) => found))).toEqual(new Set(names));
  for (const query of ['', '?page=1', '?limit=0', '?page=-1&limit=500.5'])
    expect(await read(query)).toMatchObject({ found: { length: 3 }, total_pages: 1 });
  // A page far beyond the last is empty, not an error.
  expect(await read('?page=1e300')).toEqual({ found: [], total_pages: 1, status: 200 });
});

test('whoever may only add says nothing of money, and a new thing takes nothing from one that is there', async () => {
  const service = await startTestService();
  onTestFinished(() => service.cloud.close());
  const owner = await service.newShop('amna');
  const permissions = { parties: { add: true }, cashbank: { add: true }, items: { add: true } };
  const sana = { name: 'Sana', username: 'sana', client_uid: 'sana', password: 'open sesame', permissions };
  await owner.post('/api/sync/users-bulk', { users: [sana] });
  const salesman = await service.signIn('sana', 'open sesame');
  const add = async (who: typeof owner, table: string, row: object) => (await who.post(`/api/${table}`, row)).status;

  const owed = { name: 'Bilal', opening_balance: -5000 };
  expect([await add(salesman, 'companies', owed), await add(owner, 'companies', owed)]).toEqual([403, 200]);
  const short = { a_title: 'Bank', a_balance: -5000 };
  expect([await add(salesman, 'accounts', short), await add(owner, 'accounts', short)]).toEqual([403, 200]);
  // Without a balance the same user's party is accepted, so the 403 above comes from the amount.
  expect(await add(salesman, 'companies', { name: 'Hina' })).toBe(200);

  await add(owner, 'products', { name: 'Perfume', code: '9789690102345', barcodes: ['Ab"1', 'CAFÉ'] });
  // Each clashes with the perfume: its code with hyphens, its barcode in other case, and its code
  // sent as a box's.
  for (const codes of [
    { code: '978-969-0-10234-5' },
    { code: 'x', barcodes: ['aB"1'] },
    { box_barcode: '9789690102345' },
  ])
    expect(await add(salesman, 'products', { name: 'Soap', ...codes })).toBe(422);
  expect(await add(salesman, 'products', { name: 'Soap', code: ' 1', created_at: 'xZ' })).toBe(200);
  expect(await add(salesman, 'products', { name: 'Salt', code: ' 1' })).toBe(422);
  const soap = (await owner.list('/api/products', 'products')).find(({ name }) => name === 'Soap');
  // The code has lost its space, and the unreadable date has given way to the present, within 50
  // seconds.
  expect([soap?.code, Date.parse(String(soap?.created_at))]).toEqual(['1', expect.closeTo(Date.now(), -5)]);

  await add(owner, 'brands', { name: 'Lux' });
  await add(salesman, 'brands', { name: 'lux', code: 'L' });
  expect(await owner.list('/api/brands', 'brands')).toHaveLength(1);
});
