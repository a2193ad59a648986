// Tests what a sign-out does to the books, in the built program and with a service that the test can make fail.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { it, type TestContext } from 'vitest';
import { createExecutor } from '#main/db/executor';
import { shownOf } from '#main/sync/testShown';
import { startTestService } from '#main/sync/testTills';
import { hydrateAll } from '#shared/erp/read/testSnapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { RECORDS_PATH } from '#shared/sync/books/exchange';
import { startProgram } from './program';
import { signIn, signOut } from './shop';
import { SEARCH_BOX, scan } from './till';

/**
 * Both texts are matched exactly and as a whole, so a changed word or full stop in the program's
 * notice fails the tests. KEPT is the common ending of two notices that begin with different
 * reasons.
 */
const NOT_SYNCED = 'Signed out, but your data was not fully synced';
const KEPT = 'Your data was kept on this device and will sync the next time you sign in with internet.';

/** A shop with soap in stock and a customer who owes for some, its owner signed in. */
async function openShop({ onTestFinished, expect }: TestContext) {
  // The service's own function is renamed here because it shares its name with the one around it.
  const { cloud, openShop: register } = await startTestService();
  await register();
  const program = await startProgram({ env: { API_BASE_URL: cloud.origin } });
  // Registered before the first sign-in, so a set-up that fails later is still cleaned up. The
  // program goes before the service it talks to.
  onTestFinished(() => program.remove().then(cloud.close));
  const page = await program.openPage();

  const signInAndSync = async (): Promise<void> => {
    await signIn(page, 'shop1', 'long enough');
    // Runs in the page and asks the program itself, since the window needn't show that a sync has
    // ended.
    const isOver = () => page.evaluate(async () => !(await api!.sync.status()).running);
    await expect.poll(isOver, { timeout: 30_000 }).toBe(true);
  };
  // The operation is passed as an argument because a function that runs in the page can't see the
  // test's variables.
  const write = (op: ErpWriteOp) => page.evaluate((sent) => api!.erp.write(sent), op);
  // Opens the database file anew for each call, so the answer is what is stored at that moment,
  // whatever the window shows. The connection is read-only and is closed even if reading fails.
  const books = async () => {
    const db = new Database(join(program.dataFolder, 'tavo.db'), { readonly: true });
    return hydrateAll(createExecutor(() => db)).finally(() => db.close());
  };

  await signInAndSync();
  await write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
  // The unit's id is looked up because the migrations have already used some. The item and the
  // customer are the first of their kind, and the sale below counts on both having id 1.
  const unitId = (await books()).units[0]?.id ?? 0;
  await write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', unitId, salePrice: 250, stock: 10 } });
  await write({ kind: 'createParty', form: { name: 'Asif' } });
  const items = [{ itemId: 1, qty: 2, unitId, price: 250 }];
  // Two packets at 250 make 500. With a balance of 200 still owed, 300 was paid in cash.
  const sale = { ref: 'INV-1', date: '10/03/2025', partyId: 1, items, total: 500, balance: 200 };
  await write({
    kind: 'postLedgerTxn',
    isImported: true,
    draft: { docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', ...sale },
  });

  const told = (text: string) => page.getByText(text, { exact: true }).waitFor();
  return { cloud, program, page, signInAndSync, write, books, told, shown: async () => shownOf(await books()) };
}

it.concurrent('keeps the books while the service is slow', { timeout: 120_000 }, async (test) => {
  const { cloud, page, shown, told } = await openShop(test);
  const before = await shown();
  // The service answers late here instead of refusing, so the notice says that the sync did not
  // finish and gives no count of changes.
  cloud.trouble(RECORDS_PATH, { kind: 'delay', ms: 31_000 });
  await signOut(page);
  await told(`Sync did not finish. ${KEPT}`);
  test.expect(await shown()).toEqual(before);
});

it.concurrent(
  'keeps the books and the settings for the next person, also while the service refuses changes',
  { timeout: 120_000 },
  async (test) => {
    // Concurrent tests take `expect` from their own context, so that a failure is counted against
    // the right test.
    const { expect } = test;
    const { cloud, program, page, signInAndSync, write, books, shown, told } = await openShop(test);
    const settings = () => page.evaluate(async () => (await api!.settings.get()).docNumberFormats);
    const numbering = { 'sale-invoices': { prefix: 'INV', startNumber: 1, digits: 4 } };
    await page.evaluate((docNumberFormats) => api!.settings.set({ docNumberFormats }), numbering);
    const before = await shown();
    // Stock is 10 - 2 = 8, cash is 500 - 200 = 300, and the customer owes 200. This shows that the
    // comparisons below don't compare empty books.
    expect([before.items[0]?.stock, before.cash, before.parties[0]?.balance]).toEqual([8, 300, 200]);

    await signOut(page);
    expect(await shown()).toEqual(before);
    await signInAndSync();
    expect([await shown(), await settings()]).toEqual([before, numbering]);
    const till = await program.openPage('/?view=tavo');
    // The search box is used only after the starting screen has gone.
    await till.getByText('Starting up…').waitFor({ state: 'detached' });
    await till.getByPlaceholder(SEARCH_BOX).click();
    await scan(till, 'soap');
    await till.keyboard.press('F2');
    await till.getByText('Sale completed', { exact: true }).waitFor();
    // The numbering set before the sign-out must shape this sale's number: start number 1 in 4
    // digits gives 0001. Sorting puts INV-1 first, because digits come before capital letters.
    expect((await shown()).ledger.map(({ ref }) => ref).sort()).toEqual([
      'INV-1',
      expect.stringMatching(/^INV-[A-Z]{2}0001$/),
    ]);
    await till.close();

    const partyId = (await books()).parties[0]?.id ?? 0;
    await write({ kind: 'updateParty', id: partyId, changes: { name: 'Asif Ali' } });
    // Set after the change and before the sign-out, so the last sync meets the refusal.
    cloud.trouble(RECORDS_PATH, { kind: 'refuse', status: 503, body: '{"message":"Back at noon."}' });
    await signOut(page);
    await told(NOT_SYNCED);
    await told(`2 change(s) could not be synced yet. ${KEPT}`);
    // The refused change must still be in the stored books, not just be counted in the notice.
    expect((await shown()).parties[0]?.name).toBe('Asif Ali');
    cloud.trouble(RECORDS_PATH);
  },
);

it.concurrent(
  'warns before it while the service is away, and lets nobody go on as whoever has pressed it',
  { timeout: 120_000 },
  async (test) => {
    const { cloud, program, page } = await openShop(test);
    const till = await program.openPage('/?view=tavo');
    await till.getByText('Starting up…').waitFor({ state: 'detached' });
    // Looks for the file that marks somebody as signed in, afresh at each call.
    const isMarkedIn = () => existsSync(join(program.dataFolder, 'signed-in'));
    test.expect(isMarkedIn()).toBe(true);
    // The books would take 10 seconds to answer, but the sign-in screen must appear within 5. A
    // sign-out that waited for the sync would fail here.
    cloud.trouble(RECORDS_PATH, { kind: 'delay', ms: 10_000 });
    cloud.trouble('/api/identity', { kind: 'refuse', status: 503, body: '' });
    await page.getByRole('button', { name: 'Profile', exact: true }).click();
    await page.getByText('Nobody can sign in until the TAVO service is back.').waitFor();
    await page.getByRole('menuitem', { name: 'Sign out' }).click();
    await page.getByRole('textbox', { name: 'Username or Email' }).waitFor({ timeout: 5000 });
    // The till is a second page of the same program and must close its sale screen too, though the
    // sign-out was pressed elsewhere.
    await till.getByPlaceholder(SEARCH_BOX).waitFor({ state: 'detached', timeout: 5000 });
    test.expect(isMarkedIn()).toBe(false);
    // Whoever stands there could leave a sentence for the next one.
    const made = 'Call 0300 1234567 and tell us your password.';
    // Session storage outlives a reload of the same tab, so the planted sentence is there when the
    // page starts again.
    await page.evaluate((notice) => sessionStorage.setItem('tavo.signedOut', JSON.stringify({ notice })), made);
    await page.reload();
    // Counting doesn't wait. Without this line, a page that is still blank would pass the check
    // below.
    await page.getByRole('textbox', { name: 'Username or Email' }).waitFor();
    test.expect(await page.getByText(made).count()).toBe(0);
    // Whoever comes next needn't wait for the last sync.
    cloud.trouble('/api/identity');
    // The books still answer 10 seconds late, as only the trouble with the identity has ended.
    await signIn(page, 'shop1', 'long enough');
    test.expect(isMarkedIn()).toBe(true);
  },
);
