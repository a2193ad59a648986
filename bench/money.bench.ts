import { byTurns, compare, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { inFreshOffice, timeToOpen } from './program/pages';
import { withSales } from '../tests/shops/trade';

const SIZES = { large: { ...withSales(50_000), parties: 2_000 }, small: { ...withSales(500), parties: 20 } };

const CASH_ENTRY = { selector: '[data-tour="data-grid"] [role=row]', text: '[+-]Rs ' };

/** It is the first page after a start, so that it pays for whatever has to be prepared. */
const openCash = (shop: InstalledShop): Promise<number> =>
  inFreshOffice(shop, (office) => timeToOpen(office, 'Cash & Bank', 'Cash In Hand', CASH_ENTRY));

export const benchmarks: Benchmark[] = [
  {
    name: 'money: opening cash in hand, 50,000 sales to 500',
    limit: 2,
    async measure() {
      const { large, small } = await withShops(SIZES, (shops) => byTurns(3, shops, openCash));
      return compare(large, small);
    },
  },
];
