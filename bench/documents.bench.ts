import type { Page } from 'puppeteer-core';
import { byTurns, compare, type Benchmark } from './benchmark';
import { timeUntilShown } from './inPage';
import { withShops, type InstalledShop } from './program/installShop';
import { timeToOpen } from './program/pages';
import { scanItem, wholeHistory } from './program/screens';
import { withSales } from './shops/trade';

const LONG_BILL = 100;
const SIZES = { large: withSales(50_000), small: withSales(500) };

const ADD = '[data-tour="doc-add"]';
const BARCODE_BOX = '[data-tour="txn-barcode"] input';
const QTY = 'tbody input[aria-label="Qty"]';

/** A new invoice of so many rows, with the caret behind the quantity of the last one. */
async function billOf(rows: number, { start }: InstalledShop): Promise<Page> {
  const { office } = await start();
  await wholeHistory(office);
  await timeToOpen(office, 'Sale', 'Sale Invoices', { selector: ADD, text: 'Add Sale' });
  await office.locator(ADD).click();
  await office.locator(BARCODE_BOX).click();
  for (let item = 1; item <= rows; item++) await scanItem(office, item);
  await office.keyboard.press('ArrowUp');
  await office.waitForSelector(`${QTY}:focus`);
  await office.keyboard.press('End');
  return office;
}

/** Adds a digit to the quantity, or takes it away again, and waits for the bill's new total. */
async function keystroke(office: Page, round: number): Promise<number> {
  const selector = 'footer b';
  const total = await office.$eval(selector, ({ textContent }) => textContent);
  const newTotal = { selector, text: `^(?!${total}$)` };
  return timeUntilShown(office, newTotal, () => office.keyboard.press(round % 2 === 0 ? '2' : 'Backspace'));
}

export const benchmarks: Benchmark[] = [
  {
    name: `editor: from a key to the painted total, ${LONG_BILL} rows in a shop of 50,000 sales to one row in one of 500`,
    limit: 2,
    measure: () =>
      withShops(SIZES, async (shops) => {
        const bills = { large: await billOf(LONG_BILL, shops.large), small: await billOf(1, shops.small) };
        const { large, small } = await byTurns(25, bills, keystroke);
        return compare(large, small);
      }),
  },
];
