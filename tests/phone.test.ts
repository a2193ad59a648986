/*
 * Sells in a browser page whose web shop runs on an in-memory SQLite database that the test holds
 * as well. The unit and the item go in through applyWrite without the page, the sale is made in
 * the page, and the result is read straight from the tables. The page is then loaded anew, so that
 * it has to find the sale again.
 */
import Database from 'better-sqlite3';
import { expect, it, onTestFinished } from 'vitest';
import { createExecutor } from '#main/db/executor';
import { applyWrite } from '#shared/erp/write/applyWrite';
import { passWelcome, registerShop } from './program';
import { SEARCH_BOX } from './till';
import { startWebShop } from './webShop';

it("a phone sells on its own database, and has the sale again when it's opened anew", async () => {
  const db = new Database(':memory:');
  const shop = await startWebShop({ phone: db });
  onTestFinished(() => shop.close());
  const page = await shop.openPage();
  await registerShop(shop, page);
  const exec = createExecutor(() => db);
  await applyWrite(exec, { kind: 'createUnit', full: 'Packet', short: 'Pkt' });
  // Nothing else adds units between the two writes, so the highest id is that of the new packet.
  const unitId = Number(db.prepare('SELECT max(id) FROM units').pluck().get());
  await applyWrite(exec, { kind: 'createItem', form: { name: 'Green tea', unitId, salePrice: 250, stock: 10 } });

  await page.goto(`${shop.origin}/?view=tavo`);
  await page.getByLabel(SEARCH_BOX).fill('Green tea');
  await page.getByLabel(SEARCH_BOX).press('Enter');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.getByText('INV-1').first().waitFor();
  expect(db.prepare('SELECT reference_no, grand_total FROM sales').raw().all()).toEqual([['INV-1', 250]]);

  await page.goto(shop.origin);
  await passWelcome(page);
  await page.getByRole('button', { name: 'Sale', exact: true }).click();
  await page.getByText('INV-1').waitFor();
});
