/*
 * Times a key press in the invoice editor until the new total is painted, for a long bill in a
 * large shop and a single row in a small one. Both bills are opened once and typed into by turns,
 * first in the quantity and then in the discount. The two benchmarks read their figures from that
 * shared run.
 */
import type { Page } from 'puppeteer-core';
import { byTurns, compare, shared, type Benchmark, type Comparison } from './benchmark';
import { timeUntilShown } from './inPage';
import { withShops, type InstalledShop } from './program/installShop';
import { timeToOpen } from './program/pages';
import { scanItem, wholeHistory } from './program/screens';
import { withSales } from '../tests/shops/trade';

const LONG_BILL = 100;
const SIZES = { large: withSales(50_000), small: withSales(500) };

const ADD = '[data-tour="doc-add"]';
const BARCODE_BOX = '[data-tour="txn-barcode"] input';
/** The boxes that are typed into: one changes a single row, the other what is charged for all of them. */
const BOXES = {
  quantity: 'tbody tr:nth-last-child(2) input[aria-label="Qty"]',
  discount: 'input[aria-label="Discount %"]',
};
type Box = keyof typeof BOXES;

/** A new invoice of so many rows. */
async function billOf(rows: number, { start }: InstalledShop): Promise<Page> {
  const { office } = await start();
  await wholeHistory(office);
  await timeToOpen(office, 'Sale', 'Sale Invoices', { selector: ADD, text: 'Add Sale' });
  await office.locator(ADD).click();
  await office.locator(BARCODE_BOX).click();
  for (let item = 1; item <= rows; item++) await scanItem(office, item);
  return office;
}

/** Adds a digit to the box with the focus, or takes it away again, and waits for the bill's new total. */
async function keystroke(office: Page, round: number): Promise<number> {
  const selector = 'footer b';
  const total = await office.$eval(selector, ({ textContent }) => textContent);
  // Matches any text but the present total: after 100, both 1000 and 90 count. The old total must
  // not match, as timeUntilShown passes over elements that matched before the key.
  const newTotal = { selector, text: `^(?!${total}$)` };
  // Even rounds type and odd ones delete, so a box with 1 goes to 12 and back.
  return timeUntilShown(office, newTotal, () => office.keyboard.press(round % 2 === 0 ? '2' : 'Backspace'));
}

async function typeInto(box: Box, bills: Record<'large' | 'small', Page>): Promise<Comparison> {
  // A keystroke goes to whatever has the focus, so both boxes get it before the first round. End
  // puts the caret last, where Backspace removes the digit just typed.
  for (const office of Object.values(bills)) {
    await office.locator(BOXES[box]).click();
    await office.keyboard.press('End');
  }
  const { large, small } = await byTurns(25, bills, keystroke);
  return compare(large, small);
}

const typing = shared(() =>
  withShops(SIZES, async (shops) => {
    const bills = { large: await billOf(LONG_BILL, shops.large), small: await billOf(1, shops.small) };
    return { quantity: await typeInto('quantity', bills), discount: await typeInto('discount', bills) };
  }),
);

export const benchmarks: Benchmark[] = (['quantity', 'discount'] as const).map((box) => ({
  name: `editor: from a key in the ${box} to the painted total, ${LONG_BILL} rows in a shop of 50,000 sales to one row in one of 500`,
  limit: 2,
  measure: async () => (await typing())[box],
}));
