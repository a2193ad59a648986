import type { ReactElement } from 'react';
import { getItemById, getUnitById, useBooks } from '#data/books';
import { GROUP_KINDS } from '../groups';
import { isItemTab, type TabKey } from '../tabs';
import { useDetailList, type DetailProps } from './detailProps';
import { GroupDetail } from './GroupDetail';
import { ItemDetail } from './ItemDetail';
import { UnitDetail } from './UnitDetail';

/** The detail of a tab's selected record; nothing without one, or when it is gone. */
export function useDetail(
  tab: TabKey,
  id: number | undefined,
  props: Omit<DetailProps, 'list'>,
): ReactElement | undefined {
  useBooks('items', 'categories', 'units', 'brands');
  const lists = { items: useDetailList(), category: useDetailList(), brands: useDetailList(), units: useDetailList() };
  if (isItemTab(tab)) {
    const item = getItemById(id);
    return item && <ItemDetail {...props} item={item} list={lists.items} />;
  }
  if (tab === 'units') {
    const unit = getUnitById(id);
    return unit && <UnitDetail {...props} unit={unit} list={lists.units} />;
  }
  const group = GROUP_KINDS[tab].byId(id);
  return group && <GroupDetail {...props} kind={GROUP_KINDS[tab]} group={group} list={lists[tab]} />;
}
