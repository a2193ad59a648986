/*
 * Runs a till's usual requests against a started service and records the SQL text of each
 * statement prepared meanwhile. SQLite then explains how it would run every one, and the test
 * fails on plans that read more as a shop's books grow. A new kind of request is covered only once
 * it is sent here.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { DELETED_TAVO_TYPE as TYPE } from '#shared/erp/write/deletions';
import { startTestService } from './testShops';

// The service shares the till's thread, so what a request costs must not grow with the books.
test('no request walks through the records of a shop', async () => {
  const service = await startTestService();
  onTestFinished(() => service.cloud.close());
  const { store } = service.cloud;
  const till = await service.newShop('amna');
  // Set after the shop is made, so the statements of that set-up aren't judged.
  const prepare = vi.spyOn(store, 'prepare');

  const a_id = await till.send('accounts', { a_title: 'Cash', a_type: 'cash', client_uid: 'a-1' });
  const product_id = await till.send('products', { code: 'TEA', name: 'Tea', price: 1, quantity: 0 });
  const company_id = await till.send('companies', { name: 'Ali', company: 'Ali', group_name: 'Combined' });
  const bill = { reference_no: 'B', supplier: '', warehouse_id: 1, note: '', grand_total: 5 };
  const id = await till.send('purchases', { ...bill, purchase_items: [{ product_id, quantity: 1 }] });
  const paid = { amount: 1, type: 1, paid_by: 'cash', reference_no: 'B', created_by: 1, updated_by: 1, company_id: 0 };
  await till.send('payments', { ...paid, purchase_id: id });
  const first = await till.send('deposits', { ...paid, note: JSON.stringify({ alloc: [{ id, amt: 1 }] }) });
  await till.list('/api/payments?page=1&limit=100&since=2020', 'data');
  await till.send('deposits', { ...paid, replaces: first });
  await till.document('purchases', id);
  const sale = { customer: '', biller_id: 1, biller: '', total: 1, grand_total: 1, paymentmethod: 'cash' };
  await till.send('sales', { ...sale, reference_no: 'INV-1' });
  await till.send('sales', { ...sale, reference_no: 'INV-2', made_as: 'books INV-2', known_at: '' });
  await till.call('GET', '/api/sync/sale-numbers');
  await till.remove(TYPE.party, company_id);
  await till.remove(TYPE.purchase, id);
  await till.remove(TYPE.product, product_id);
  await till.remove(TYPE.bankAccount, a_id);

  const statements = new Set(prepare.mock.calls.map(([sql]) => sql));
  const steps = [...statements].flatMap((sql) => {
    // Each placeholder needs a bound value before the plan can be read.
    const values = Array.from(sql.matchAll(/\?/g), () => 1);
    const plan = store.prepare<number[], { detail: string }>(`EXPLAIN QUERY PLAN ${sql}`).all(...values);
    return plan.map(({ detail }) => `${detail}: ${sql}`);
  });
  // Without this, the next check would also pass if no statement had been recorded.
  expect(steps.filter((step) => step.startsWith('SEARCH records')).length).toBeGreaterThan(8);
  // An index search by `(shop=? AND kind=?)` alone still reads all of a shop's rows of that kind,
  // so it fails like a full scan. With `AND name=?` inside the brackets it passes.
  expect(steps.filter((step) => /^SCAN|\(shop=\?( AND kind=\?)?\):|TEMP B-TREE.*stamp/.test(step))).toEqual([]);
});
