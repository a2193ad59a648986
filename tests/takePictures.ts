/*
 * Fills a shop with sample data and a month of sales, then saves three pictures of it: the
 * dashboard, the checkout and a receipt. The steps share one shop and depend on their order. The
 * sample data brings the item and the customers that the daily sales look up, the dashboard is
 * taken before the checkout adds its own sale, and the receipt is that of the sale which the
 * checkout has just saved. The shop is removed at the end even if a step fails.
 */
import { mkdir } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { formatDMY } from '#shared/rules/dates';
import { insertSampleData, openStop, settle } from './everyStop';
import { startShop, type Shop } from './shop';
import { chooseForRow, openListPage } from './listPages';
import { scan } from './till';

const FOLDER = 'pictures';
const SCREEN = { width: 1366, height: 768 };
/** What the shop has taken on each of the last days. */
const DAILY_SALES = [
  16_900, 19_350, 18_200, 21_450, 19_800, 24_300, 30_150, 33_900, 17_600, 20_350, 22_900, 21_100, 26_750, 31_400,
  35_250, 19_900, 23_150, 24_800, 22_300, 28_600, 33_050, 37_400, 21_700, 25_900, 24_100, 27_350, 30_800, 36_200,
  39_500, 23_600,
];
const CUSTOMERS = ['Ali Traders', 'Bilal Superstore', 'Green Valley Mart'];
/**
 * Counts back in steps of 24 hours from now, so the pictures always show recent days.
 */
const daysAgo = (days: number): string => formatDMY(new Date(Date.now() - days * 24 * 60 * 60 * 1000));

await mkdir(FOLDER, { recursive: true });
const shop = await startShop();
try {
  const { office } = shop;
  await office.emulateMedia({ reducedMotion: 'reduce' });
  await office.setViewportSize(SCREEN);
  await insertSampleData(office);
  await sellEachDay(shop);
  await pictureOfDashboard(office);
  await pictureOfCheckout(shop);
  await pictureOfReceipt(shop);
} finally {
  await shop.program.remove();
}

async function sellEachDay({ stored, write }: Shop): Promise<void> {
  // The rows come as arrays, so this takes the first cell of the first row. It throws if the item
  // doesn't exist, which is why the sample data has to be in already.
  const [[itemId]] = stored("SELECT id FROM products WHERE name = 'Cooking Oil 5L'") as [[number]];
  // The 30 totals run from the oldest day to today: index 0 is dated 29 days ago and becomes
  // INV-2, index 29 is dated today and becomes INV-31. The customers take turns, so index 4 goes
  // to the second one.
  for (const [index, total] of DAILY_SALES.entries()) {
    const name = CUSTOMERS[index % CUSTOMERS.length]!;
    const [[partyId]] = stored(`SELECT id FROM companies WHERE name = '${name}'`) as [[number]];
    await write({
      kind: 'postLedgerTxn',
      draft: {
        docKey: 'sale-invoices',
        type: 'Sale',
        ref: `INV-${index + 2}`,
        date: daysAgo(DAILY_SALES.length - 1 - index),
        partyId,
        items: [{ itemId, qty: 1, unitId: 0, price: total }],
        total,
        balance: 0,
        paymentMethod: 'cash',
      },
    });
  }
}

async function pictureOfDashboard(office: Page): Promise<void> {
  await office.bringToFront();
  await openStop(office, { label: 'Home' });
  await office.getByRole('img', { name: /^Total sale trend/ }).waitFor();
  // Away from the entry that was clicked, whose name would lie over the page.
  await office.mouse.move(700, 690);
  await office.getByRole('tooltip').waitFor({ state: 'detached' });
  await settle(office);
  await office.screenshot({ path: `${FOLDER}/dashboard.png` });
}

async function pictureOfCheckout(shop: Shop): Promise<void> {
  const till = await shop.openTill();
  await till.emulateMedia({ reducedMotion: 'reduce' });
  await till.setViewportSize(SCREEN);
  for (const item of ['Sugar 1kg', 'Sugar 1kg', 'Cooking Oil 5L', 'A4 Paper Ream', 'USB Cable Type-C'])
    await scan(till, item);
  await settle(till);
  await till.screenshot({ path: `${FOLDER}/checkout.png` });
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  await till.getByText('Sale completed', { exact: true }).waitFor();
  await till.close();
}

/** The receipt of the newest sale, as its print preview shows it. */
async function pictureOfReceipt({ office, stored }: Shop): Promise<void> {
  // The highest id is the sale that `pictureOfCheckout` has saved, so that function must run
  // first.
  const [[ref]] = stored('SELECT reference_no FROM sales ORDER BY id DESC LIMIT 1') as [[string]];
  await office.bringToFront();
  await openListPage(office, 'Sale', 'Sale Invoices');
  await office.getByRole('button', { name: 'Search', exact: true }).click();
  await office.keyboard.type(ref);
  await chooseForRow(office, ref, 'Print');

  // The paper is the element right after its own style element. Their common parent is copied
  // below, so that the styles come along.
  const paper = office.getByRole('dialog').locator('style + div');
  await paper.getByText(`No: ${ref}`).waitFor();
  // A height of 1 lets the full-page picture end where the receipt ends, with no empty space
  // below. The scale of 2 makes it 604 pixels wide.
  const sheet = await office
    .context()
    .browser()!
    .newPage({ viewport: { width: 302, height: 1 }, deviceScaleFactor: 2 });
  await sheet.setContent(
    await paper.evaluate((element) => `<body style="margin: 0">${element.parentElement!.innerHTML}`),
  );
  await sheet.screenshot({ path: `${FOLDER}/receipt.png`, fullPage: true });
}
