/*
 * Draws the catalogue as a strip of tabs, a list and the detail of the selected row. One view
 * object holds the tab, the search and the selection. The list, the detail and the add dialog are
 * derived from it, and clicks, navigation intents and newly saved items write back to it. A write
 * either replaces the whole view, when another tab or a target record is chosen, or merges some
 * fields into it through `change`. An action that the role or the tab doesn't offer is passed on
 * as undefined.
 */
import { useState } from 'react';
import { BoxRegular, SettingsRegular } from '@fluentui/react-icons';
import { useNavIntent } from '#data/navigation/intent';
import { usePermissions } from '#data/rights/usePermissions';
import { RecordsPage } from '#forms/lists/RecordsPage';
import { useStoredDocuments } from '#forms/storedDocuments';
import { EmptyState, useListSort, useResponsiveLayout, useDialog, type DrawDialog } from '#kit';
import type { ItemRow } from '#shared/records/items';
import { useDetail } from './detail/useDetail';
import { formDialog, itemDialog } from './dialogs';
import { GROUP_KINDS } from './groups';
import { ItemSettingsPane } from './ItemSettingsPane';
import { groupForm, unitForm } from './masterData';
import { TABS, isItemTab, type TabKey } from './tabs';
import { TabStrip } from './TabStrip';
import { useTabList } from './useTabList';

/** The state of the page. Choosing another tab resets it. */
interface View {
  tab: TabKey;
  search: string;
  selectedId?: number;
  /** Whether a phone shows the selected record, which covers the list there. */
  detailOpen?: boolean;
  /** The row to bring into view. */
  reveal?: { id: number };
}

/**
 * Starts with an empty search, so that an old search text can't filter out the row to be revealed.
 * `detailOpen` is left out: a phone stays on its list unless the caller adds it.
 */
const viewOf = (tab: TabKey, id: number): View => ({ tab, search: '', selectedId: id, reveal: { id } });

/** The shop's catalogue: products, services, categories, units and brands, each a list beside a detail. */
export function ItemsPage() {
  const isPhone = useResponsiveLayout().layout === 'phone';
  const rights = usePermissions();
  const [{ tab, search, selectedId, detailOpen, reveal }, setView] = useState<View>({ tab: 'products', search: '' });
  // The updater form merges into the latest view, so two changes in quick succession don't undo
  // each other.
  const change = (part: Partial<View>): void => setView((view) => ({ ...view, ...part }));
  const { sort, sortButton } = useListSort();
  const [settingsOpen, setSettingsOpen] = useState(false);

  // An intent names one record, so a phone goes straight to its detail instead of stopping at the
  // list.
  useNavIntent('item', (intent) => setView({ ...viewOf(intent.tab, intent.id), detailOpen: true }));
  useNavIntent('item-category', ({ id }) => setView({ ...viewOf('category', id), detailOpen: true }));

  // The page holds the dialogs, so that an open document editor stays when the record it was opened from is closed.
  const { show, dialog } = useDialog();
  const { actions: documents, dialog: documentDialog } = useStoredDocuments();
  const { activeTable, shownAs } = useTabList(tab, search, sort);
  const detail = useDetail(tab, selectedId, { show, documents, onBack: () => change({ detailOpen: false }) });
  const { addLabel } = TABS[tab];
  // The tab is the one that was open when the dialog was shown. A saved item gets selected and
  // revealed, but a phone remains on the list.
  const onAdd = rights.can('items', 'add')
    ? () => show(addDialog(tab, ({ id }) => setView(viewOf(tab, id))))
    : undefined;
  const add = { addLabel, onAdd };
  const onSettings = isItemTab(tab) && rights.can('settings', 'edit') ? () => setSettingsOpen(true) : undefined;

  const settingsEntry = onSettings
    ? [{ key: 'settings', label: 'Item Settings', icon: <SettingsRegular />, onClick: onSettings }]
    : [];
  // Replacing the view, not merging into it, drops the selected id. Kept, the id 5 of a product
  // would select category 5 on the next tab.
  const tabs = <TabStrip tab={tab} isPhone={isPhone} onChange={(next) => setView({ tab: next, search: '' })} />;
  const items = shownAs((entry) => ({
    ...entry,
    selected: entry.id === selectedId,
    onClick: () => change({ selectedId: entry.id, detailOpen: true }),
  }));
  // A search without hits doesn't count as empty, so the hint stays in that case and disappears
  // only when the tab has no entries.
  const isEmpty = items.length === 0 && !search;

  return (
    <>
      <RecordsPage
        list={activeTable}
        bar={{ left: tabs, gearTitle: 'Item Settings', onGear: onSettings }}
        phoneMenu={settingsEntry}
        listKey={tab}
        pane={{
          search,
          onSearchChange: (text) => change({ search: text }),
          searchPlaceholder: TABS[tab].placeholder,
          leftSort: sortButton('name', 'Name'),
          rightSort: isItemTab(tab) ? sortButton('sale', 'Price') : undefined,
          variant: isItemTab(tab) ? 'amount' : 'pill',
          emptyText: 'Nothing found',
          first: onAdd && { label: addLabel, onAdd },
          reveal,
          items,
        }}
        phoneHeader={tabs}
        add={add}
        detail={detail}
        detailOpen={detailOpen}
        hint={!isEmpty && <EmptyState text="Select an entry to see details" icon={<BoxRegular />} />}
      />
      {dialog}
      {documentDialog}
      {settingsOpen && <ItemSettingsPane onClose={() => setSettingsOpen(false)} />}
    </>
  );
}

/**
 * Only the item form receives `onSaved`. After a new unit, category or brand, the view keeps its
 * selection.
 */
function addDialog(tab: TabKey, onSaved: (item: ItemRow) => void): DrawDialog {
  if (isItemTab(tab)) return itemDialog({ defaultKind: tab === 'services' ? 'service' : 'product', onSaved });
  return formDialog(() => (tab === 'units' ? unitForm() : groupForm(GROUP_KINDS[tab])));
}
