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
  expect(new Set(pages.flatMap(({ found }) => found))).toEqual(new Set(names));
  for (const query of ['', '?page=1', '?limit=0', '?page=-1&limit=500.5'])
    expect(await read(query)).toMatchObject({ found: { length: 3 }, total_pages: 1 });
  expect(await read('?page=1e300')).toEqual({ found: [], total_pages: 1, status: 200 });
});
