// A salesman who knows the browser's console, and calls the host there as the pages do.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { resolveRole } from '#shared/permissions/roles';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, scan } from './till';

let shop: Shop;
let page: Page;

beforeAll(async () => {
  shop = await startShop();
  page = shop.office;
  await shop.addItems(['Soap']);
  const [[itemId] = []] = shop.stored('SELECT id FROM products') as number[][];
  await shop.write({
    kind: 'postLedgerTxn',
    draft: {
      ...{ docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', ref: 'INV-1', date: '10/03/2025' },
      ...{ partyId: null, items: [{ itemId: Number(itemId), qty: 2, unitId: 0, price: 250 }], total: 500, balance: 0 },
    },
  });
  const { permissions } = resolveRole('salesman');
  await page.evaluate(async (rights) => {
    const user = { localId: 'u_1', name: 'Bilal', phone: '', role: 'salesman', username: 'bilal' };
    await api!.sharedUsers.upsert({ ...user, password: 'salesman1', permissions: rights });
    await api!.backup.create();
  }, JSON.stringify(permissions));
  // The last sync before the sign-out also gives the new user their login.
  await page.getByRole('button', { name: 'Profile', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('textbox', { name: 'Username or Email' }).fill('bilal');
  await page.getByRole('textbox', { name: 'Password' }).fill('salesman1');
  await page.keyboard.press('Enter');
  await passWelcome(page);
}, 180_000);
afterAll(() => shop?.program.remove());

/** What the console shows after each of these. */
const tryAll = (backupId: string): Promise<Record<string, string>> =>
  page.evaluate(
    async ({ id, rights }) => {
      const boss = { localId: 'u_1', name: 'Bilal', phone: '', role: 'admin', username: 'bilal', password: '' };
      const role = { localId: 'role_1', name: 'Boss', description: '', permissions: rights };
      const tries = {
        'become an admin': () => api!.sharedUsers.upsert({ ...boss, permissions: rights }),
        'make a role': () => api!.customRoles.upsert(role),
        'delete a sale': () => api!.erp.write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk: 1 } }),
        'restore a backup': () => api!.backup.restore({ id }),
        'empty the books': () => api!.erp.reset(),
        'sell what is not there': () => api!.settings.set({ toggles: { txn_negative_stock: true } }),
      };
      const answers = Object.entries(tries).map(async ([name, run]) => [
        name,
        await run().then(
          () => 'done',
          (error: Error) => error.message,
        ),
      ]);
      return Object.fromEntries(await Promise.all(answers)) as Record<string, string>;
    },
    { id: backupId, rights: JSON.stringify(resolveRole('admin').permissions) },
  );

it('gives a salesman at the console no more than the screens do, and lets them sell', async () => {
  await expect.poll(() => shop.stored('SELECT count(*) FROM sales'), { timeout: 60_000 }).toEqual([[1]]);
  const session = await page.evaluate(async () => (await api!.secrets.load())['account.session'] ?? '');
  const asOwner = JSON.stringify({ ...JSON.parse(session), user: { id: 1, username: 'amna' } });
  for (const stored of [session, asOwner]) {
    await page.evaluate((text) => api!.secrets.set('account.session', text), stored);
    const answers = Object.entries(await tryAll('any'));
    expect(answers.filter(([, answer]) => !/Ask the (shop's )?owner/.test(answer))).toEqual([]);
  }
  await page.evaluate((text) => api!.secrets.set('account.session', text), session);
  expect(shop.stored('SELECT count(*) FROM sales')).toEqual([[1]]);

  const till = await shop.openTill();
  await till.getByPlaceholder(SEARCH_BOX).click();
  await scan(till, 'Soap');
  await till.keyboard.press('F2');
  await till.getByText('Sale completed', { exact: true }).waitFor();
  expect(shop.stored('SELECT count(*) FROM sales')).toEqual([[2]]);
}, 120_000);
