import { withSales } from './trade';

/** A long history and a short one. `BENCH_SALES` sets the long one, for a quick try. */
export const LARGE_AND_SMALL = { large: withSales(Number(process.env.BENCH_SALES) || 333_000), small: withSales(500) };

/** The large shop as the name of a benchmark says it. */
export const LARGE_SALES = `${LARGE_AND_SMALL.large.sales.toLocaleString('en')} sales`;
