import Database from 'better-sqlite3';
import type { Page } from 'puppeteer-core';
import { REPORT_GROUPS } from '#data/navigation/reportGroups';
import { createExecutor } from '#main/db/executor';
import { applyWrite } from '#shared/erp/write/applyWrite';
import { todayStr } from '#shared/rules/dates';
import { byTurns, compare, compareBy, shared, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { inFreshOffice, timeOfClick } from './program/pages';
import { rawRead } from './program/rawRead';
import { LARGE_AND_SMALL, LARGE_SALES } from '../tests/shops/sizes';

/** What the owner waits for among the reports, in milliseconds. */
interface Visit {
  rawRead: number;
  /** From the click in the navigation to the sales of this month. Whatever the first report has to prepare is in it. */
  open: number;
  /** From the click on a report to its rows of today. */
  today: number;
  /** The longest such wait of all reports, over all dates. */
  slowest: number;
}

// A report without rows says so in the grid's place, beneath an icon.
const GRID = {
  selector: '[data-tour="data-grid"] [data-index], [data-tour="data-grid"]:has(> [aria-hidden])',
  text: '.',
};
const reportNamed = (label: string): string => `[data-tour="reports-list"] button ::-p-text(${label})`;

async function choosePeriod(office: Page, name: string): Promise<void> {
  await office.locator('[data-tour="reports-range"] button').click();
  await office.locator(`[role=option] ::-p-text(${name})`).click();
}

async function visit(shop: InstalledShop): Promise<Visit> {
  const read = await rawRead(shop.databaseFile);
  return inFreshOffice(shop, async (office) => {
    const timeReport = (label: string) => timeOfClick(office, reportNamed(label), GRID);
    const open = await timeOfClick(office, '[data-tour="nav"] button[aria-label="Reports"]', GRID);
    await choosePeriod(office, 'Today');
    const today = await timeReport('Daybook');

    // Changes the period on a small report, so that each of the others is opened over all dates for the first time.
    await timeReport('Expense Report');
    await choosePeriod(office, 'Custom');
    const waits: number[] = [];
    for (const { label } of REPORT_GROUPS.flatMap(({ reports }) => reports)) {
      waits.push(await timeReport(label));
    }
    return { rawRead: read, open, today, slowest: Math.max(...waits) };
  });
}

/** Adds sales of today to a shop. Otherwise the small shop may have none today. */
async function sellToday({ databaseFile }: InstalledShop): Promise<void> {
  const db = new Database(databaseFile);
  const exec = createExecutor(() => db);
  const sale = { docKey: 'sale-invoices', type: 'Sale Invoice', date: todayStr(), paymentMethod: 'cash' } as const;
  const items = [{ itemId: 1, qty: 1, unitId: 0, price: 100 }];
  for (let n = 1; n <= 50; n++)
    await applyWrite(exec, {
      kind: 'postLedgerTxn',
      draft: { ...sale, ref: `TODAY-${n}`, partyId: 1, items, total: 100 },
    });
  db.close();
}

const visits = shared(() =>
  withShops(LARGE_AND_SMALL, async (shops) => {
    for (const shop of Object.values(shops)) await sellToday(shop);
    return byTurns(3, shops, visit);
  }),
);

export const benchmarks: Benchmark[] = [
  {
    name: `reports: opening the page, ${LARGE_SALES} to 500`,
    limit: 2,
    measure: async () => compareBy(await visits(), 'open'),
  },
  {
    name: `reports: a report of today, ${LARGE_SALES} to 500`,
    limit: 2,
    measure: async () => compareBy(await visits(), 'today'),
  },
  {
    name: `reports: the slowest report over all dates of ${LARGE_SALES}, to a raw read`,
    limit: 0.2,
    async measure() {
      const { large } = await visits();
      return compare(
        large.map(({ slowest }) => slowest),
        large.map((one) => one.rawRead),
      );
    },
  },
];
