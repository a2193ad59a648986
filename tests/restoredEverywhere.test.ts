/*
 * Checks how a restore on one computer spreads to another through the service. beforeAll gives
 * both the same single item, tea at 250 with a stock of 10, and the tests then change the price,
 * sell packets and restore the same backup with either answer. Sales and price changes move only
 * through explicit syncs, so the order of syncNow calls decides which computer knows what. Results
 * are read from the database files by heldBy, not from the pages.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openListPage, syncNow } from './listPages';
import { OWNER, passWelcome, startProgram, type Program } from './program';
import { startService, type Service } from './service';
import { signIn, signInOwner } from './shop';
import { scan } from './till';

// Two computers of one shop, which share a service. All tests of this file use them, in this order.
let service: Service;
let first: Program;
let second: Program;
let office: Page;
let other: Page;
let backup: string;

/** Each test starts the program several times. */
const PATIENT = { timeout: 400_000 };

/**
 * A function, because the service has its address only after beforeAll has started it.
 */
const startTill = () => startProgram({ env: { API_BASE_URL: service.cloud.origin } });

beforeAll(async () => {
  service = await startService();
  [first, second] = await Promise.all([startTill(), startTill()]);
  office = await signInOwner({ openPage: first.openPage, said: service.said, output: service.output });
  // The host tells of a write to all pages but the one that sent it.
  const writer = await first.openPage('/?view=tavo');
  await writer.evaluate(async () => {
    // The host gives out the id of the unit, and the item needs it, so it is taken from the
    // changes that the first write returns.
    const { changes } = await api!.erp.write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
    const unitId = changes.units?.put?.[0]?.id;
    await api!.erp.write({
      kind: 'createItem',
      form: { name: 'Tea', itemCode: 'tea', unitId, salePrice: 250, stock: 10 },
    });
  });
  await writer.close();
  // The first computer has to send before the second signs in and fetches, or the second would
  // have no tea to sell.
  await syncNow(office);
  other = await second.openPage();
  await signIn(other, OWNER.email, OWNER.password);
  await syncNow(other);
});
afterAll(async () => {
  await Promise.all([first?.remove(), second?.remove()]);
  await service?.cloud.close();
});

async function startAgain(): Promise<void> {
  await first.stop();
  await first.start();
  // Pages of the stopped program are of no more use, so office is pointed at a new one.
  office = await first.openPage();
  await passWelcome(office);
}

async function raisePrice(price: number): Promise<void> {
  const window = await first.openPage('/?view=tavo');
  await window.evaluate(async (to) => {
    const { changes } = await api!.erp.hydrate();
    // Tea is the only item, so the first in the list is the right one.
    const itemId = changes.items?.put?.[0]?.id ?? 0;
    await api!.erp.write({ kind: 'setItemPrice', itemId, price: to });
  }, price);
  await window.close();
}

/** Sells one packet of tea, which stays unsent until the next sync. */
async function sellTea(program: Program): Promise<void> {
  const till = await program.openPage('/?view=tavo');
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  await till.getByText('Starting up…').waitFor({ state: 'detached' });
  await scan(till, 'tea');
  await till.keyboard.press('F2');
  await till.getByText('Sale completed').last().waitFor();
  await till.close();
}

/** What the file of a computer holds: the price and the stock of the tea, and what was paid for each packet. */
function heldBy({ dataFolder }: Program): unknown[] {
  const db = new Database(join(dataFolder, 'tavo.db'), { readonly: true });
  try {
    // One pair for each item, then the list of sales: after one sale at 900 this gives [[900, 9],
    // [900]].
    return [
      ...db
        .prepare(
          'SELECT price, stock.quantity FROM products JOIN warehouses_products AS stock ON product_id = products.id',
        )
        .raw()
        .all(),
      db.prepare('SELECT grand_total FROM sales ORDER BY grand_total').pluck().all(),
    ];
  } finally {
    db.close();
  }
}

async function restore(answer: string): Promise<void> {
  await openListPage(office, 'Sync, Share & Backup', 'Restore Backup');
  await office.getByRole('listitem').filter({ hasText: backup }).getByRole('button', { name: 'Restore' }).click();
  await office.getByRole('dialog').getByRole('button', { name: 'Restore', exact: true }).click();
  // The wait begins before the click, because the page may load again before a later wait could
  // catch it.
  const startedAgain = office.waitForEvent('load');
  await office.getByRole('button', { name: answer }).click();
  await startedAgain;
  await passWelcome(office);
}

it(
  'a restore takes a wrong price and a later sale back everywhere, and leaves a sale made offline',
  PATIENT,
  async () => {
    backup = (await office.evaluate(() => api!.backup.create())).fileName;
    await raisePrice(900);
    await sellTea(first);
    await syncNow(office);
    await syncNow(other);
    expect(heldBy(second)).toEqual([[900, 9], [900]]);
    // This sale isn't synced before the restore, so neither the service nor the first computer
    // knows of it.
    await sellTea(second);
    await startAgain();

    await restore('Go back to the backup');
    // Right after the restore, the first computer holds just what the backup held.
    expect(heldBy(first)).toEqual([[250, 10], []]);
    // Starting and syncing twice shows that the withdrawn changes don't creep back in later.
    for (let start = 0; start < 2; start++) {
      await startAgain();
      await syncNow(office);
      await syncNow(other);
    }
    // The second computer synced last, so the first fetches once more to get its sale.
    await syncNow(office);
    // The price is 250 again and the first computer's sale is gone. The offline sale keeps its 900
    // and takes one packet: 10 - 1 = 9.
    expect(heldBy(first)).toEqual([[250, 9], [900]]);
    expect(heldBy(second)).toEqual(heldBy(first));
  },
);

it('a restore that keeps later changes brings them all back', PATIENT, async () => {
  await raisePrice(300);
  await sellTea(first);
  await restore('Keep the later changes');
  await startAgain();
  await syncNow(office);
  await syncNow(other);
  // Both sales count, the earlier one at 900 and the new one at 300, so 10 - 2 = 8 packets are
  // left.
  expect(heldBy(first)).toEqual([
    [300, 8],
    [300, 900],
  ]);
  expect(heldBy(second)).toEqual(heldBy(first));
});
