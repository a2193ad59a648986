import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openPages } from '#platform/pages';
import { sampleDoc } from '#shared/printing/document';
import { printPage } from '#shared/printing/printPage';
import { DEFAULTS } from '#shared/settings/defaults';
import { findBrowser } from '../tests/browser';
import { compare, type Benchmark, type Comparison } from './benchmark';

/** Printing a page once the browser runs, to printing the first one. */
async function nextToFirst(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-bench-'));
  const pages = openPages({ ...(await findBrowser()), folder });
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
  return compare(next, [first]);
}

export const benchmarks: Benchmark[] = [
  { name: 'receipt: next page to the first, which starts the browser', limit: 0.5, measure: nextToFirst },
];
