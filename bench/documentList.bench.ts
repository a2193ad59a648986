/*
 * Compares the first opening of the sale invoices in a large and a small shop, by the medians of
 * three rounds taken in turns.
 */
import { byTurns, compare, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { inFreshOffice, timeToOpen } from './program/pages';
import { withSales } from '../tests/shops/trade';

const SIZES = { large: withSales(50_000), small: withSales(500) };

/**
 * The text is a pattern: a row counts once it holds INV- and a digit, as in INV-7.
 */
const AN_INVOICE = { selector: '[data-tour="data-grid"] [role=row]', text: 'INV-\\d' };

const firstOpening = (shop: InstalledShop): Promise<number> =>
  inFreshOffice(shop, (office) => timeToOpen(office, 'Sale', 'Sale Invoices', AN_INVOICE));

export const benchmarks: Benchmark[] = [
  {
    name: 'document list: the first opening of the sale invoices, 50,000 sales to 500',
    limit: 2,
    async measure() {
      const { large, small } = await withShops(SIZES, (shops) => byTurns(3, shops, firstOpening));
      return compare(large, small);
    },
  },
];
