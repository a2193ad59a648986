import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openListPage } from './listPages';
import { startShop, type Shop } from './shop';
import { scan } from './till';

// What a window showed when Save was pressed is what the shop's file holds.

let shop: Shop;
let office: Page;
let till: Page;

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({
    kind: 'adjustStock',
    itemId: Number(shop.stored('SELECT id FROM products').flat()[0]),
    delta: 90,
  });
  await shop.write({ kind: 'createParty', form: { name: 'Asif', phone: '+923001234567' } });
  await office.evaluate(() => api?.settings.set({ toggles: { txn_backdate: true } }));
  till = await shop.openTill();
});
afterAll(() => shop?.program.remove());

const dateIn = (page: Page) => page.getByRole('textbox', { name: 'Date' });
const told = (page: Page, text: string) => page.getByText(text, { exact: true }).last().waitFor();
const stored = (sql: string) => shop.stored(sql).flat();
const lastDate = () => String(stored('SELECT date FROM sales ORDER BY id DESC LIMIT 1')[0]).slice(0, 10);
const today = () => office.evaluate(() => new Date().toLocaleDateString('en-GB'));
const WRONG_DATE = 'Date must be a valid date (dd/mm/yyyy)';

it('sells under the date that the till shows, and the next sale is for today again', async () => {
  const now = await today();
  const iso = now.split('/').reverse().join('-');
  let number = 0;
  for (const [typed, date] of [
    ['10/12/2025', '2025-12-10'],
    ['05-03-2026', '2026-03-05'],
    ['5/3/26', '2026-03-05'],
    ['2026-03-05', '2026-03-05'],
  ] as const) {
    await scan(till, 'Soap');
    await dateIn(till).fill(typed);
    await till.keyboard.press('F2');
    await told(till, `INV-${++number} · Rs 250`);
    expect(lastDate()).toBe(date);
    expect(await dateIn(till).inputValue()).toBe(now);
    await scan(till, 'Soap');
    await till.keyboard.press('F2');
    await told(till, `INV-${++number} · Rs 250`);
    expect(lastDate()).toBe(iso);
  }

  for (const typed of ['31/06/2026', 'abc']) {
    await scan(till, 'Soap');
    await dateIn(till).fill(typed);
    await till.keyboard.press('F2');
    await told(till, WRONG_DATE);
    expect([await dateIn(till).inputValue(), stored('SELECT count(*) FROM sales')]).toEqual([typed, [number]]);
    await till.keyboard.press('F3');
  }
});

it('stores a document under the date that the editor shows, and the next one is for today again', async () => {
  await office.bringToFront();
  await openListPage(office, 'Sale', 'Sale Invoices');
  await office.locator('[data-tour="doc-add"]').click();
  const editor = office.locator('[role=dialog]:has([data-tour="txn-save"])');
  const save = async (typed: string): Promise<void> => {
    await editor.getByRole('combobox', { name: 'Payment Method' }).click();
    await office.getByRole('option', { name: 'Cash' }).click();
    await editor.getByRole('combobox', { name: /^Scan or enter/ }).focus();
    await scan(office, 'Soap');
    await dateIn(office).fill(typed);
    await editor.getByRole('button', { name: 'Save & New' }).press('Enter');
  };
  await save('31/06/2026');
  await told(office, WRONG_DATE);
  await dateIn(office).fill('5-3-26');
  await editor.getByRole('button', { name: 'Save & New' }).press('Enter');
  await told(office, 'Sale Invoice saved');
  expect([lastDate(), await dateIn(office).inputValue()]).toEqual(['2026-03-05', await today()]);

  // Emptying the box is no date: the one from before holds, and shows once the box is left.
  await dateIn(office).fill('');
  await dateIn(office).blur();
  expect(await dateIn(office).inputValue()).toBe(await today());
  await editor.getByTitle('Close', { exact: true }).click();
});
