/*
 * Compares how long the pages about parties take to open in a large and in a small shop. A visit
 * starts the program twice and yields three times, and each benchmark picks one of them from the
 * visits that all three share.
 */
import { byTurns, compareBy, shared, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { inFreshOffice, timeOfClick, timeToOpen } from './program/pages';
import { withSales } from '../tests/shops/trade';

const SIZES = { large: { ...withSales(50_000), parties: 2_000 }, small: { ...withSales(500), parties: 20 } };

const LISTED_PARTY = '[data-tour="list-items"] button';
const GRID_ROW = '[data-tour="data-grid"] [role=row]';

/** Each page is the first after a start, so that it pays for whatever has to be prepared. */
async function visit(shop: InstalledShop) {
  // The order matters: the statement is opened by a click in the list that the line before has
  // just brought up. `\\D` keeps "Party 10" from passing for "Party 1".
  const parties = await inFreshOffice(shop, async (office) => ({
    list: await timeToOpen(office, 'Parties', 'Party Details', { selector: LISTED_PARTY, text: '^Party 1\\D' }),
    statement: await timeOfClick(office, `${LISTED_PARTY}[data-index="1"]`, { selector: GRID_ROW, text: 'Rs ' }),
  }));
  const loyalty = await inFreshOffice(shop, (office) =>
    timeToOpen(office, 'Parties', 'Loyalty Points', { selector: GRID_ROW, text: '^Party 1' }),
  );
  return { ...parties, loyalty };
}

const visits = shared(() => withShops(SIZES, (shops) => byTurns(3, shops, visit)));

const OPENED = { list: 'the list', statement: 'a statement', loyalty: 'loyalty' } as const;

/**
 * These names must be keys of what `visit` returns, as `compareBy` picks the times by them.
 */
export const benchmarks: Benchmark[] = (['list', 'statement', 'loyalty'] as const).map((figure) => ({
  name: `parties: opening ${OPENED[figure]}, 50,000 sales and 2,000 parties to 500 and 20`,
  limit: 2,
  measure: async () => compareBy(await visits(), figure),
}));
