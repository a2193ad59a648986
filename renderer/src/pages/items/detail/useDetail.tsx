/*
 * Looks up the selected id and picks the detail that fits the tab. All hooks run on every render,
 * before the first return, because React needs the same hooks in the same order whichever tab is
 * open.
 */
import type { ReactElement } from 'react';
import { getItemById, getUnitById, useFromBooks } from '#data/books';
import { GROUP_KINDS } from '../groups';
import { isItemTab, type TabKey } from '../tabs';
import { useDetailList, type DetailProps } from './detailProps';
import { GroupDetail } from './GroupDetail';
import { ItemDetail } from './ItemDetail';
import { UnitDetail } from './UnitDetail';

/** The detail of a tab's selected record; undefined when none is selected or the record was deleted. */
export function useDetail(
  tab: TabKey,
  id: number | undefined,
  props: Omit<DetailProps, 'list'>,
): ReactElement | undefined {
  // The id is looked up among items and units whatever the tab, so a chance match is possible;
  // only the result that belongs to the tab is used below.
  const item = useFromBooks(() => getItemById(id), [id], 'items');
  const unit = useFromBooks(() => getUnitById(id), [id], 'units');
  const kind = tab === 'category' || tab === 'brands' ? GROUP_KINDS[tab] : undefined;
  const group = useFromBooks(() => kind?.byId(id), [kind, id], 'categories', 'brands');
  // Products and services share one search and one set of ticks.
  const lists = { items: useDetailList(), category: useDetailList(), brands: useDetailList(), units: useDetailList() };
  if (isItemTab(tab)) return item && <ItemDetail {...props} item={item} list={lists.items} />;
  if (tab === 'units') return unit && <UnitDetail {...props} unit={unit} list={lists.units} />;
  return kind && group && <GroupDetail {...props} kind={kind} group={group} list={lists[tab]} />;
}
