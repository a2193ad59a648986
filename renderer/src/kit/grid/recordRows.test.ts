/*
 * Checks the rows that a listing gives for a table of sales: their content, their search, how
 * little work they cause, and their order after changes. A listing starts empty, takes records
 * through `following` and gives rows for a search and a sort through `rows`. The last test
 * compares it, over random edits, with plain filtering and sorting.
 */
import fc from 'fast-check';
import { describe, expect, it, vi } from 'vitest';
import { sortRows, type GridSort } from './gridModel';
import { emptyListing, type ListTable } from './recordRows';

interface Sale {
  id: number;
  date: string;
  party: string;
  total: number;
}

const PARTIES = ['Noor', 'ahmed', 'Çelik', 'Zubair', 'عائشہ', 'Dawood'];
/**
 * Everything follows from the id, so a failure can be repeated. Sale 1 has the total 7919 % 400 =
 * 319. Totals come round again after 400 ids, so long lists hold many ties.
 */
const saleOf = (id: number): Sale => ({
  id,
  date: `${(id % 28) + 1}/${(id % 11) + 1}/2024`,
  party: `${PARTIES[id % PARTIES.length]} ${id % 50}`,
  total: (id * 7919) % 400,
});
const salesOf = (count: number): Sale[] => Array.from({ length: count }, (_, id) => saleOf(id));

const TABLE: ListTable<Sale> = {
  columns: [
    { key: 'date', label: 'Date', sortType: 'date', value: (sale) => sale.date },
    { key: 'party', label: 'Party', value: (sale) => sale.party, bold: (sale) => sale.total > 100 },
    {
      key: 'total',
      label: 'Total',
      sortType: 'num',
      value: (sale) => `Rs ${sale.total}`,
      sortBy: (sale) => sale.total,
      color: (sale) => (sale.total > 100 ? 'red' : undefined),
      bold: true,
    },
  ],
  id: (sale) => sale.id,
  searchText: (sale) => `${sale.party} ${sale.date}`,
};

describe('the rows of a list', () => {
  it('show, sort and colour each record as its columns say', () => {
    const table = { ...TABLE, strike: () => true, menu: (sale: Sale) => [{ label: `Open ${sale.id}` }] };
    const rows = emptyListing(table).following(salesOf(2)).rows('', undefined);
    // Sale 0 has a total of 0, so its party isn't bold, while the total column is bold for any
    // sale.
    expect(rows.at(0)?.boldKeys).toEqual(['total']);
    expect(rows.at(1)).toEqual({
      id: 1,
      cells: { date: '2/2/2024', party: 'ahmed 1', total: 'Rs 319' },
      sortVals: { total: 319 },
      colors: { total: 'red' },
      boldKeys: ['party', 'total'],
      strike: true,
      menuItems: [{ label: 'Open 1' }],
    });
  });

  it('know only the records that the search leaves, but total all', () => {
    const rows = emptyListing(TABLE).following(salesOf(8)).rows('AHMED', undefined);
    // Ids 1 and 7 both fall on 'ahmed', as 7 % 6 = 1, and the search ignores case.
    expect(rows.ids()).toEqual([1, 7]);
    expect([rows.recordOf(7)?.id, rows.recordOf(2)]).toEqual([7, undefined]);
    expect(rows.records).toHaveLength(8);
  });

  it('are worked out only where they are read, and once for each record', () => {
    const menu = vi.fn(() => []);
    const searchText = vi.fn((sale: Sale) => sale.party);
    const sortBy = vi.fn((sale: Sale) => sale.total);
    const columns: ListTable<Sale>['columns'] = [{ key: 'total', label: '', sortType: 'num', value: () => '', sortBy }];
    const sort: GridSort = { key: 'total', direction: 'ascending' };
    const sales = salesOf(20_000);
    const listing = emptyListing({ ...TABLE, columns, menu, searchText }).following(sales);
    const first = listing.rows('', sort).at(0);
    expect([menu.mock.calls.length, searchText.mock.calls.length]).toEqual([1, 0]);
    // Another array with the same records gives back the very same listing.
    expect(listing.following([...sales])).toBe(listing);

    // Searches once before the counters are cleared, so that the counts below are only of work
    // caused by the changes.
    listing.rows('n', sort).at(0);
    searchText.mockClear();
    sortBy.mockClear();
    sales.unshift({ ...saleOf(20_000), total: 5 });
    // After the `unshift`, sale 499 stands at index 500. It is replaced by an equal but new
    // object, so two records count as new, and `searchText` runs twice.
    sales[500] = saleOf(499);
    expect(listing.following(sales).rows('noor', sort).at(0)).toBe(first);
    expect(searchText).toHaveBeenCalledTimes(2);
    expect(sortBy.mock.calls.length).toBeLessThan(50);
  });

  it(
    'are what filtering and sorting all of them gives, after any changes and wherever they are read',
    { retry: 0 },
    () => {
      const sort = fc.record({
        key: fc.constantFrom('date', 'party', 'total'),
        direction: fc.constantFrom('ascending' as const, 'descending' as const),
      });
      // Edits range from nothing to blocks of 700 taken out or 400 put in. A position past the end
      // is clamped by `splice`.
      const edit = fc.record({
        at: fc.nat(3000),
        gone: fc.constantFrom(0, 1, 700),
        come: fc.constantFrom(0, 1, 2, 400),
      });
      // 'OO' finds Noor and Dawood, '7/1' finds dates, and 'nothing' leaves no rows. Reads fall
      // near the top or anywhere, even past the end.
      const step = fc.record({
        edits: fc.array(edit, { maxLength: 3 }),
        moved: fc.option(fc.tuple(fc.nat(3000), fc.nat(3000))),
        search: fc.constantFrom('', '', 'OO', '7/1', 'nothing'),
        read: fc.array(fc.oneof(fc.nat(40), fc.nat(3000)), { maxLength: 3 }),
      });
      fc.assert(
        fc.property(fc.option(sort, { nil: undefined }), fc.array(step, { maxLength: 6 }), (order, steps) => {
          const sales = salesOf(3000);
          // Ids aren't used twice, so a new sale can't be taken for one that was removed.
          let nextId = sales.length;
          let listing = emptyListing(TABLE);
          for (const [turn, { edits, moved, search, read }] of steps.entries()) {
            for (const { at, gone, come } of edits)
              sales.splice(at, gone, ...Array.from({ length: come }, () => saleOf(nextId++)));
            // The inner `splice` runs first, so the target is a position in the list without the
            // moved sale.
            if (moved) sales.splice(moved[0], 0, ...sales.splice(moved[1], 1));
            listing = listing.following(sales);
            const rows = listing.rows(search, order);

            const plain = sales
              .filter(({ party, date }) => `${party} ${date}`.toLowerCase().includes(search.toLowerCase()))
              .map(({ id, ...cells }) => ({ id, cells }));
            // `sortRows` keeps ties in list order, so the listing has to follow the order of
            // `sales` among equal keys, also after a move.
            const expected = sortRows(plain, TABLE.columns, order).map(({ id }) => id);
            expect(rows).toHaveLength(expected.length);
            for (const index of read) expect(rows.at(index)?.id).toBe(expected[index]);
            // All rows are read only at the end, so that earlier turns go on from a listing read
            // just in places.
            if (turn === steps.length - 1) expect(rows.all().map(({ id }) => id)).toEqual(expected);
          }
        }),
      );
    },
  );
});
