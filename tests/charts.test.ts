/*
 * Opens the chart dialog of a list in a browser and checks what it draws: texts, heights and
 * colours of bars, the card under the pointer, and where the focus goes. The page is built and
 * served once for all tests, as that is the slow part. Each test then starts with `openList`,
 * which sets the shared `page` that the helpers read and `afterEach` closes. The query chooses how
 * many rows the list has and its language.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { servePage, type ServedPage } from './browser';

let gallery: ServedPage;
let page: Page;

beforeAll(async () => void (gallery = await servePage('renderer/kit.html')));
afterAll(() => gallery?.close());
afterEach(() => page.close());

async function openList(query = ''): Promise<void> {
  // The size is fixed because `pointAt` takes fractions of the width, and how many bars fit
  // depends on it too.
  page = await gallery.browser.newPage({ viewport: { width: 1366, height: 768 } });
  await page.goto(`${gallery.url}?page=charts&${query}`);
}
const dialog = (): Locator => page.getByRole('dialog', { name: 'Visualize Sale invoices' });
const button = (name: string): Locator => page.getByRole('button', { name, exact: true });
const chart = (name: string): Locator => page.getByRole('img', { name });
const part = (name: string): Locator => page.locator(`[data-chart=${name}]`);
/**
 * Returns the poll, not the texts: the matcher that follows reads them again until they agree, so
 * a chart may still be changing.
 */
const textsOf = (name: string) => expect.poll(() => part(name).allTextContents());

async function choose(choice: string, column: string): Promise<void> {
  await page.getByRole('combobox', { name: choice }).click();
  await page.getByRole('option', { name: column }).click();
}
/**
 * `across` is a fraction of the width, from 0 at the left edge to 1 at the right.
 */
async function pointAt(place: Locator, across: number): Promise<void> {
  const box = await place.boundingBox();
  if (!box) throw new Error('The chart is not on the screen.');
  await page.mouse.move(box.x + box.width * across, box.y + 30);
}
/** How high each bar stands, in percent of its plot. */
const barHeights = (): Promise<number[]> =>
  part('bar').evaluateAll((bars) =>
    bars.map((bar) => {
      // Measured from the bottom of the plot to the top of the bar, so a bar that fills the plot
      // gives 100.
      const plot = bar.closest('svg')!.getBoundingClientRect();
      return Math.round(((plot.bottom - bar.getBoundingClientRect().top) / plot.height) * 100);
    }),
  );
/**
 * Keeps just the colour's name out of the fill. A bar with none of the three makes this throw.
 */
const barColors = (): Promise<string[]> =>
  part('bar').evaluateAll((bars) => bars.map((bar) => /Red|Green|Brand/.exec(bar.getAttribute('fill')!)![0]));

it('shows 200 rows as bars, with their names as they are written', async () => {
  await openList();
  expect(await page.locator('[data-tour=summary]').innerText()).toBe(
    'Total Sales\nRs 1,026,000\nInvoices: 200\nBalance: -Rs 163,820',
  );
  await button('Visualize').click();
  await chart('Amount by Party').waitFor();
  expect(await dialog().innerText()).toMatch(/200 records.*Total Amount\nRs 1,026,000\n5 Parties/s);
  // A name of up to 16 characters is shown whole, as "Walk-in customer" is. A longer one keeps 15
  // and gets an ellipsis. Noor's tags have to appear as text and not turn into bold type.
  await textsOf('label').toEqual([
    'Ahmed Traders',
    'عائشہ بیکرز این…',
    '<b>Noor</b>',
    'Bismillah Gener…',
    'Walk-in customer',
  ]);
  await textsOf('tick').toEqual(['Rs 242K', 'Rs 121K', 'Rs 0']);
  await expect.poll(barHeights).toEqual([59, 94, 100, 85, 85]);
  expect(new Set(await barColors())).toEqual(new Set(['Brand']));
  // With five bars, each takes a fifth of the width, so 0.22 is just inside the second. Its card
  // gives the full name, and 227,800 of about 242,000 is the 94% above.
  await pointAt(part('scroller'), 0.22);
  await textsOf('card').toEqual(['عائشہ بیکرز اینڈ سویٹسRs 227,800']);

  await page.getByRole('combobox', { name: 'Measure (value)' }).click();
  expect(await page.getByRole('option').allTextContents()).toEqual(['Amount', 'Balance']);
  await page.getByRole('option', { name: 'Balance' }).click();
  await dialog().getByText('Rs -163,820').waitFor();
  // Bars show the size of a balance and the colour shows its sign: the highest one, in red, is
  // below zero.
  await expect.poll(barHeights).toEqual([6, 9, 100, 8, 9]);
  expect(await barColors()).toEqual(['Green', 'Green', 'Red', 'Green', 'Green']);
});

it.each(['en', 'ur'])('shows days as a line in their order, and scrolls through many bars (%s)', async (language) => {
  await openList(`language=${language}`);
  await button('Visualize').click();
  await choose('Group by', 'Date');
  // The 200 rows lie on 200 days in a row, of which the first, the 101st and the last are
  // labelled.
  await textsOf('label').toEqual(['15/06/2025', '23/09/2025', '31/12/2025']);
  await pointAt(chart('Amount by Date').locator('svg'), 0.999);
  await textsOf('card').toEqual(['31/12/2025Rs 1,000']);

  await choose('Group by', 'Invoice');
  await chart('Amount by Invoice').waitFor();
  // Each bar is 96 pixels wide, so this puts the 101st at the left edge. The plot has to run from
  // left to right in Urdu too, since a right-to-left box doesn't scroll to positive offsets.
  await part('scroller').evaluate((plot) => (plot.scrollLeft = 100 * 96));
  await part('label').getByText('INV-101').waitFor();
  // Of the 200 bars, only those near the view may be in the page.
  expect(await part('bar').count()).toBeLessThan(25);
  await pointAt(part('scroller'), 0.02);
  await textsOf('card').toEqual(['INV-101Rs 2,000']);

  await choose('Group by', 'Party');
  await expect.poll(barHeights).toEqual([59, 94, 100, 85, 85]);
});

it('charts the rows that the search found, resets its choices each time, and returns the focus', async () => {
  await openList('rows=3');
  await button('Search').click();
  await page.keyboard.type('noor');
  await button('Visualize').click();
  await choose('Group by', 'Date');
  // With a single day the chart has a bar, not a line.
  await expect.poll(barHeights).toEqual([100]);
  expect(await dialog().innerText()).toMatch(/1 record\n.*Rs 2,480\n1 Date\n/s);
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator(':focus').getAttribute('aria-label')).toBe('Visualize');
  // Enter opens the dialog only because the focus is back on its button. It has to group by party
  // again, not by the date chosen before.
  await page.keyboard.press('Enter');
  await chart('Amount by Party').waitFor();
  await button('Close').click();

  await page.getByRole('textbox').fill('nobody');
  await button('Visualize').click();
  await dialog().getByText('No values to chart for this selection.').waitFor();
});

it('has nothing to draw of a list whose only numbers are phones', async () => {
  await openList();
  await button('Chart without amounts').click();
  await page.getByRole('dialog', { name: 'Visualize Data' }).getByText('Nothing to visualize').waitFor();
  expect(await page.getByRole('combobox').count()).toBe(0);
});

it('loads the charts when the first one is asked for', async () => {
  await openList();
  const hasCharts = (): Promise<boolean> =>
    page.evaluate(async () => {
      // The browser also lists scripts that were loaded later on. Their text is searched for a
      // canvas method, whose name survives minifying.
      const scripts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'));
      const texts = await Promise.all(scripts.map(async ({ name }) => (await fetch(name)).text()));
      return texts.some((text) => text.includes('bezierCurveTo'));
    });
  // Waits until the list is drawn, so that its own scripts are loaded and the first answer means
  // something.
  await button('Visualize').waitFor();
  expect(await hasCharts()).toBe(false);
  await button('Visualize').click();
  await chart('Amount by Party').waitFor();
  expect(await hasCharts()).toBe(true);
});
