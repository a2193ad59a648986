import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { byTurns, compare, type Benchmark } from './benchmark';
import { timeUntilShown } from './inPage';
import { withShops } from './program/installShop';
import { inFreshOffice, timeToOpen } from './program/pages';
import { withSales } from '../tests/shops/trade';

const ROWS = { large: 20_000, small: 2_000 };
/** A row takes a few milliseconds, most of which the disk needs for its write. */
const PATIENCE_MS = 20 * 60_000;

/** The time from the press on "Import" until the page tells what became of the rows. */
async function timeImports() {
  const folder = await mkdtemp(join(tmpdir(), 'import-'));
  try {
    // Each import has a shop of its own. Otherwise the next start would send the first import to the cloud while the
    // second one is measured.
    return await withShops({ large: withSales(500), small: withSales(500) }, ({ large, small }) =>
      byTurns(
        1,
        { large: { shop: large, rows: ROWS.large }, small: { shop: small, rows: ROWS.small } },
        async ({ shop, rows }) => {
          const file = join(folder, `${rows}.csv`);
          const lines = Array.from({ length: rows }, (_, n) => {
            const price = `"Rs 1,${String(n % 1000).padStart(3, '0')}"`;
            return `${rows} ${n},Category 1,Pc,${price},5,${rows}-${n}`;
          });
          await writeFile(file, ['Item Name,Category,Unit,Sale Price,Stock,Barcode', ...lines].join('\n'));
          return inFreshOffice(shop, async (office) => {
            await timeToOpen(office, 'Utilities', 'Import Data', { selector: 'button', text: 'Upload File' });
            const [chooser] = await Promise.all([
              office.waitForFileChooser(),
              office.locator('::-p-text(or browse from your computer)').click(),
            ]);
            await chooser.accept([file]);
            const start = office.locator(`button ::-p-text(Import ${rows} rows)`);
            const outcome = { selector: '.fui-Badge', text: `^${rows} created · 0 updated$` };
            return timeUntilShown(office, outcome, () => start.click(), PATIENCE_MS);
          });
        },
      ),
    );
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

export const benchmarks: Benchmark[] = [
  {
    name: 'import: 20,000 products to 2,000',
    limit: 12,
    async measure() {
      const { large, small } = await timeImports();
      return compare(large, small);
    },
  },
];
