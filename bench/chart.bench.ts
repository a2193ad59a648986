import type { Page } from 'playwright-core';
import { servePage } from '../tests/browser';
import { medianRatio, type Benchmark } from './benchmark';
import { acceptFunctions } from './inPage';

/** Each row of the gallery's list has an invoice and a date of its own. */
const KINDS = [
  { kind: 'bars', groupBy: 'Invoice' },
  { kind: 'line', groupBy: 'Date' },
];

type Compare = (many: Page, few: Page) => Promise<number>;

export const benchmarks: Benchmark[] = KINDS.flatMap(({ kind, groupBy }) => [
  {
    name: `chart: what is drawn of 50,000 groups against 1,000, as ${kind}`,
    limit: 1.2,
    measure: () => withCharts(groupBy, async (many, few) => (await drawnSize(many)) / (await drawnSize(few))),
  },
  {
    name: `chart: moving through 50,000 groups against 1,000, as ${kind}`,
    limit: 2,
    measure: () =>
      withCharts(groupBy, (many, few) =>
        medianRatio(
          () => timeMove(many),
          () => timeMove(few),
        ),
      ),
  },
]);

async function withCharts(groupBy: string, compare: Compare): Promise<number> {
  const { browser, url, close } = await servePage('renderer/kit.html');
  const openChart = async (groups: number): Promise<Page> => {
    const page = await browser.newPage({ viewport: { width: 1366, height: 768 } });
    await page.goto(`${url}?page=charts&rows=${groups}`);
    await acceptFunctions(page);
    await page.getByRole('button', { name: 'Visualize' }).click();
    await page.getByRole('combobox', { name: 'Group by' }).click();
    await page.getByRole('option', { name: groupBy }).click();
    await page.getByText(`${groups} ${groupBy}s`).waitFor();
    return page;
  };
  try {
    return await compare(await openChart(50_000), await openChart(1000));
  } finally {
    await close();
  }
}

const chartOf = (page: Page) => page.getByRole('img', { name: 'Amount by' });

/** The length of a chart's markup away from its ends, which counts the bars as well as the bends of a line. */
async function drawnSize(page: Page): Promise<number> {
  await timeMove(page);
  return (await chartOf(page).innerHTML()).length;
}

/** The milliseconds from scrolling the bars, or moving the pointer over the line, to the paint that shows the new place. */
function timeMove(page: Page): Promise<number> {
  return chartOf(page).evaluate(async (chart) => {
    const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const plot = chart.querySelector('[data-chart=scroller]') ?? chart.querySelector('svg');
    if (!plot) throw new Error('The chart shows no plot.');
    const { left, width } = plot.getBoundingClientRect();
    // Moves to and fro, so that each move shows groups that weren't in view.
    const place = chart.toggleAttribute('data-moved') ? 0.3 : 0.7;
    await painted();

    const before = chart.textContent;
    const start = performance.now();
    plot.scrollLeft = plot.scrollWidth * place;
    plot.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, clientX: left + width * place }));
    while (chart.textContent === before) {
      if (performance.now() - start > 10_000) throw new Error('The chart stays where it was.');
      await painted();
    }
    await painted();
    return performance.now() - start;
  });
}
