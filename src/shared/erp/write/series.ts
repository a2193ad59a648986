import { Computed } from './rowStatements';

/** The key in `app_kv` of the letter that stands in the numbers of this till's payments. A till that was used alone before may have none. */
export const SERIES_KEY = 'sync.series';

/** The key in `app_kv` that is there if other tills may have the same books. */
export const HAS_OTHER_TILLS_KEY = 'sync.hasOtherTills';

/** The number of a new payment, which it keeps on all tills. Without a series it goes by its id. */
export const newPaymentNumber = (): Computed =>
  new Computed(
    `SELECT 'DEP-' || value || (1 + max(
        coalesce((SELECT seq FROM sqlite_sequence WHERE name = 'deposits'), 0), coalesce((SELECT max(id) FROM deposits), 0)))
      FROM app_kv WHERE key = ? AND value <> ''`,
    [SERIES_KEY],
  );
