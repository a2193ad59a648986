// A till that was used alone joins a shop whose books are at a service that the tills share.
import { expect, it } from 'vitest';
import { TestTill, startTestService } from '#main/sync/testTills';
import { openListPage, syncNow } from './listPages';
import { OWNER, startProgram } from './program';
import { signIn, signInOwner, signOut } from './shop';
import { cartOf, scan } from './till';

it('a till that was used alone brings its books along, and says what differed', { timeout: 240_000 }, async (test) => {
  const { cloud, openShop } = await startTestService();
  const first = new TestTill(await openShop(OWNER.email));
  await first.write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
  const unitId = (await first.books()).units[0]?.id ?? 0;
  const item = { name: 'Tea', itemCode: '101', altBarcodes: ['8964000111222'], salePrice: 250, stock: 100, unitId };
  await first.write({ kind: 'createItem', form: item });
  const [tea] = (await first.books()).items;
  // One packet for 250, paid in full, takes the stock of Tea from 100 to 99, the figure expected
  // at the end.
  const sale = { type: 'Sale', ref: 'INV-33', date: '10/03/2025', partyId: null, total: 250, balance: 0 };
  const items = [{ itemId: tea?.id ?? 0, qty: 1, unitId, price: 250 }];
  await first.write({
    kind: 'postLedgerTxn',
    draft: { docKey: 'sale-invoices', paymentMethod: 'cash', ...sale, items },
  });
  await first.sync();

  // Stays empty for now, so the till works alone. API_BASE_URL is put into this same object later
  // and counts from the next start.
  const env: Record<string, string> = {};
  const program = await startProgram({ env });
  // Registered before the first sign-in, so that a failure further down still cleans up. The
  // program goes first, then the service that it talks to.
  test.onTestFinished(() => program.remove().then(cloud.close));
  const alone = await signInOwner(program);
  await alone.evaluate(async () => {
    // Differs from the other till's unit by letter case alone. Tea below has another item code and
    // price but shares the alternative barcode, and the books must still end with one Tea.
    const { changes } = await api!.erp.write({ kind: 'createUnit', full: 'packet', short: 'pkt' });
    const packet = changes.units?.put?.[0]?.id;
    for (const form of [
      { name: 'Tea', itemCode: '4711', altBarcodes: ['8964000111222'], salePrice: 260 },
      { name: 'Honey', itemCode: '205', salePrice: 900, stock: 20 },
    ])
      await api!.erp.write({ kind: 'createItem', form: { ...form, unitId: packet } });
  });
  const sell = async (code: string): Promise<void> => {
    const till = await program.openPage('/?view=tavo');
    await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
    await till.getByText('Starting up…').waitFor({ state: 'detached' });
    await scan(till, code);
    await till.keyboard.press('F2');
    await till.getByText('Sale completed').last().waitFor();
    await till.close();
  };
  await sell('205');

  // Whoever signs out before the address is set must find the books too.
  await signOut(alone);
  await program.closeAll();
  env.API_BASE_URL = cloud.origin;
  await program.start();
  const page = await program.openPage();
  await signIn(page, 'shop1', 'long enough');
  // Honey is sold once before and once after the till has joined, so its stock must come to 20 - 2
  // = 18.
  await sell('205');

  await openListPage(page, 'Sync, Share & Backup', 'Sync & Share');
  await page.getByText('“Tea”: its sale price is now 250, and was 260 on one till').last().waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  // Its notice may still be there.
  await page.getByRole('listitem').filter({ hasText: '“Tea”: its sale price' }).waitFor({ state: 'detached' });
  await syncNow(page);

  await first.sync();
  const books = await first.books();
  expect(books.items.map(({ name, stock, salePrice }) => [name, stock, salePrice]).sort()).toEqual([
    ['Honey', 18, 900],
    ['Tea', 99, 250],
  ]);
  // Both sales of Honey must arrive, at 900 each: one as INV-1, the other with two letters before
  // its number. sort() compares the rows as text, where digits come before capital letters.
  expect(books.ledger.map(({ ref, total }) => [ref, total]).sort()).toEqual([
    ['INV-1', 900],
    ['INV-33', 250],
    [expect.stringMatching(/^INV-[A-Z]{2}1$/), 900],
  ]);

  // This till is open all day, while the other one takes in a delivery and a new item.
  const till = await program.openPage('/?view=tavo');
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  const syncs = () => till.evaluate(() => api!.sync.status());
  // Waits for a sync that nobody asks for on its page. The till must first be idle with a known
  // lastRunAt, and is done when it is idle again with another one. Without an earlier time the
  // comparison would be with an empty string, which every text contains, and the second wait could
  // not end.
  const bringsSync = async (deed: () => Promise<void>): Promise<void> => {
    await expect.poll(syncs).toMatchObject({ running: false, lastRunAt: expect.any(String) });
    const { lastRunAt } = await syncs();
    await deed();
    await expect.poll(syncs).toMatchObject({ running: false, lastRunAt: expect.not.stringContaining(lastRunAt ?? '') });
  };
  await bringsSync(async () => {
    const honeyId = (await first.books()).items.find(({ name }) => name === 'Honey')?.id ?? 0;
    // The open till still counts 18, so 20 are refused at first. Once the sync has brought these 5
    // there are 23, and the same sale goes through.
    await first.write({ kind: 'adjustStock', itemId: honeyId, delta: 5 });
    await first.sync();
    await scan(till, '205');
    await till.getByLabel('Qty').first().fill('20');
    await till.keyboard.press('F2');
    await till.getByText(/^Only 18 .* in stock$/).waitFor();
  });
  await till.keyboard.press('Enter');
  await till.keyboard.press('F2');
  await till.getByText('Sale completed').last().waitFor();
  await bringsSync(async () => {
    await first.write({
      kind: 'createItem',
      form: { name: 'Dates', itemCode: '309', salePrice: 40, stock: 3, unitId },
    });
    await first.sync();
    // This till does not know the code until the sync is through, so the scan first offers to add
    // the item. Scanned again, it lands in the cart.
    await scan(till, '309');
    await till.getByRole('dialog', { name: 'Add Item' }).waitFor();
  });
  await till.keyboard.press('Escape');
  await till.getByRole('dialog', { name: 'Add Item' }).waitFor({ state: 'detached' });
  await scan(till, '309');
  await expect.poll(() => cartOf(till)).toEqual(['1 Dates 40']);
});
