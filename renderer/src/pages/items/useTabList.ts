/*
 * Supplies the open tab's records in two shapes: a table for printing or charting, and short
 * entries for the list on the screen. Items, groups and units each pass through their own list,
 * table and search, and the tab decides which result is returned. The lists are refilled when the
 * parts of the books they name change.
 */
import { ITEMS, UNITS, itemFinder, listedName, priceRs, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import {
  TONES,
  useListRows,
  type GridContent,
  type GridSort,
  type ListColumn,
  type ListRows,
  type ListTable,
  type MasterListItem,
} from '#kit';
import type { ItemRow, UnitRow } from '#shared/records/items';
import { isLow } from '#shared/rules/stock';
import { BRAND_COLUMNS, CATEGORY_COLUMNS, SERVICE_COLUMNS, UNIT_COLUMNS, productColumnsFor } from './columns';
import { GROUP_KINDS, countedGroups } from './groups';
import { TABS, isItemTab, type TabKey } from './tabs';

/**
 * Makes a table for rows with an id and a name. They are searched by name unless another text is
 * given, as it is for items.
 */
const named = <Row extends { id: number; name: string }>(
  columns: readonly ListColumn<Row>[],
  searchText = (row: Row): string => row.name,
): ListTable<Row> => ({ columns, id: (row) => row.id, searchText });
const CATEGORIES = named(CATEGORY_COLUMNS);
const BRANDS = named(BRAND_COLUMNS);
const UNIT_TABLE: ListTable<UnitRow> = {
  columns: UNIT_COLUMNS,
  id: (unit) => unit.id,
  searchText: (unit) => unit.full,
};

type Entry = Pick<MasterListItem, 'name' | 'right' | 'rightColor'> & { id: number };

/** The records of the open tab, searched and sorted. */
interface TabList {
  /** The list as it is printed or charted. */
  activeTable: GridContent;
  /** The entries of the list on the screen. Only those in view are made. */
  shownAs: ListRows<Entry>['shownAs'];
}

export function useTabList(tab: TabKey, search: string, sort: GridSort): TabList {
  const isServices = tab === 'services';
  const { permissions } = usePermissions().activeRole;
  const itemTable = useFromBooks(
    () => ({
      ...named(isServices ? SERVICE_COLUMNS : productColumnsFor(permissions), listedName),
      finder: itemFinder,
    }),
    [isServices, permissions],
    'categories',
    'brands',
    'units',
    'itemNames',
    'roundOff',
  );
  // Only the open tab's list is filled, so the others cost nothing.
  const items = useFromBooks(
    () => (isItemTab(tab) ? ITEMS.filter(({ kind }) => kind === (isServices ? 'service' : 'product')) : []),
    [tab, isServices],
    'items',
  );
  // Items are among the parts watched because each group carries a count of its items, which
  // changes when an item is moved.
  const groups = useFromBooks(
    () => (tab === 'category' || tab === 'brands' ? countedGroups(GROUP_KINDS[tab]) : []),
    [tab],
    'categories',
    'brands',
    'items',
  );
  // The spread makes a new array at each refill, so a comparison by identity notices the change.
  const units = useFromBooks(() => (tab === 'units' ? [...UNITS] : []), [tab], 'units');
  const groupTable = tab === 'brands' ? BRANDS : CATEGORIES;
  // All three hooks run on every render, whatever the tab, because React needs the same hooks in
  // the same order.
  const itemRows = useListRows(items, itemTable, { search, sort });
  const groupRows = useListRows(groups, groupTable, { search, sort });
  // A unit keeps its name under "full", so a sort by "name" is translated. Any other key leaves
  // the units without a requested sort.
  const unitSort = sort.key === 'name' ? { ...sort, key: 'full' } : undefined;
  const unitRows = useListRows(units, UNIT_TABLE, { search, sort: unitSort });

  const listOf = <Row>(rows: ListRows<Row>, { columns }: ListTable<Row>, entryOf: (row: Row) => Entry): TabList => ({
    activeTable: { title: TABS[tab].label, columns, rows: rows.all },
    // The entry is built inside the callback, so a row that is not asked for costs nothing.
    shownAs: (make) => rows.shownAs((row) => make(entryOf(row))),
  });
  if (isItemTab(tab)) return listOf(itemRows, itemTable, itemEntry);
  if (tab === 'units') return listOf(unitRows, UNIT_TABLE, ({ id, full, short }) => ({ id, name: full, right: short }));
  // Only categories and brands are left at this point. Both show their item count on the right.
  return listOf(groupRows, groupTable, ({ id, name, count }) => ({ id, name, right: count }));
}

/**
 * Defined below the hook that uses it, which works because the hook runs only after the module has
 * loaded. The price turns red when the item's stock is low.
 */
const itemEntry = (item: ItemRow): Entry => ({
  id: item.id,
  name: listedName(item),
  right: priceRs(item.salePrice),
  rightColor: isLow(item) ? TONES.red : TONES.neutral,
});
