import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import packaged from '@sparticuz/chromium';
import {
  ensureHydrated,
  getItemById,
  getPartyById,
  getTxnByRef,
  postLedgerTxnAction,
  resetAndRehydrate,
} from '#data/books';
import { findBrowser } from '#platform/browser';
import { openPages } from '#platform/pages';
import { sampleDoc, type PrintDoc } from '#shared/printing/document';
import { buildReceiptEscPosBytes } from '#shared/printing/escpos/receipt';
import { printPage } from '#shared/printing/printPage';
import { DEFAULTS } from '#shared/settings/defaults';
import { median, type Benchmark } from './benchmark';
import { openShop } from './openShop';
import { LARGE, SMALL, type ShopSize } from './shop';

/** A saved sale as it prints again from its list. */
function docOf(ref: string): PrintDoc {
  const sale = getTxnByRef(ref);
  if (!sale) throw new Error(`${ref} was not saved`);
  const items = sale.items.map(({ itemId, qty, price }) => ({
    name: getItemById(itemId)?.name ?? '',
    hsn: '',
    qty,
    unit: '',
    mrp: price,
    price,
    discP: 0,
    taxP: 0,
    batch: '',
    exp: '',
    mfg: '',
    size: '',
    model: '',
    serial: '',
    descr: '',
  }));
  return { ...sampleDoc(), invNo: ref, partyName: getPartyById(sale.partyId)?.name ?? null, items, total: sale.total };
}

const nothingToDraw = (): Promise<never> => Promise.reject(new Error('There are no pictures'));

/** The median time from a saved sale to its receipt, as a page and as bytes. */
async function timeOfReceipt(size: ShopSize): Promise<number> {
  const { close } = openShop(size);
  await ensureHydrated();
  await resetAndRehydrate();

  const times: number[] = [];
  for (let sale = 1; sale <= 150; sale++) {
    const ref = `TILL-${sale}`;
    const items = [1, 2, 3].map((step) => ({
      itemId: ((sale * step * 7) % size.items) + 1,
      qty: 1,
      unitId: 0,
      price: 100,
    }));
    await postLedgerTxnAction({
      type: 'Sale Invoice',
      docKey: 'sale-invoices',
      ref,
      date: '01/07/2025',
      partyId: 1,
      items,
      total: 300,
      balance: 0,
      paymentMethod: 'cash',
    });
    const start = performance.now();
    const doc = docOf(ref);
    printPage(DEFAULTS, doc, {});
    await buildReceiptEscPosBytes(
      doc,
      {},
      { settings: DEFAULTS, images: {}, loadImage: nothingToDraw, drawReceipt: nothingToDraw },
    );
    times.push(performance.now() - start);
  }
  close();
  return median(times.slice(50));
}

/** Printing a page once the browser runs, to printing the first one. */
async function nextToFirst(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-bench-'));
  const { executablePath } = findBrowser('pages');
  const pages = openPages(
    executablePath
      ? { executablePath, folder }
      : { executablePath: await packaged.executablePath(), folder, args: packaged.args },
  );
  const { html } = printPage(DEFAULTS, sampleDoc(), {});
  const times: number[] = [];
  for (let turn = 0; turn < 10; turn++) {
    const start = performance.now();
    await pages.toPdf(html);
    times.push(performance.now() - start);
  }
  await pages.close();
  rmSync(folder, { recursive: true, force: true });
  const [first = NaN, ...next] = times;
  return median(next) / first;
}

export const benchmarks: Benchmark[] = [
  {
    name: 'receipt: after a sale, 50,000 stored to 500',
    limit: 2,
    async measure() {
      // The compiler works best for the first shop that it sees. That one doesn't count.
      await timeOfReceipt(SMALL);
      const large = await timeOfReceipt(LARGE);
      return large / (await timeOfReceipt(SMALL));
    },
  },
  { name: 'receipt: next page to the first, which starts the browser', limit: 0.5, measure: nextToFirst },
];
