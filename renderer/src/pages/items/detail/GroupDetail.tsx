/*
 * Shows one category or brand with a searchable grid of the items filed under it. `kind` supplies
 * whatever differs between the two, so the component has no branches for them. The header's
 * actions are filtered by right in `DetailFrame`, while the row menu and the empty grid's button
 * are checked here. Changes go through dialogs or `masterData`, and the grid follows because its
 * rows are read from the books.
 */
import { ArrowEnterRegular, DeleteRegular, EditRegular } from '@fluentui/react-icons';
import { ITEMS, listedName, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { TONES, TavoDataGrid, useListRows, type ListTable } from '#kit';
import type { ItemRow } from '#shared/records/items';
import { GROUP_ITEM_COLUMNS } from '../columns';
import { deletionDialog, formDialog, itemDialog } from '../dialogs';
import { itemsOf, type Group, type GroupKind } from '../groups';
import { deleteGroupQuestion, groupForm, moveItemForm, removeFromGroup } from '../masterData';
import { DetailFrame } from './DetailFrame';
import type { DetailProps } from './detailProps';

/** A category or brand, over its items. */
export function GroupDetail({ kind, group, show, onBack, list }: DetailProps & { kind: GroupKind; group: Group }) {
  const { noun } = kind;
  const mayEdit = usePermissions().can('items', 'edit');
  // The entries of `GROUP_KINDS` are constant objects, so `kind` works as a dependency; an object
  // built on each render would defeat it.
  const items = useFromBooks(() => itemsOf(kind, group.id), [kind, group.id], 'items');
  // Depends on 'roundOff' because the sale price column formats its text by that setting, although
  // the columns themselves are constant.
  const table = useFromBooks(
    (): ListTable<ItemRow> => {
      const menu = (item: ItemRow) => [
        { label: 'Edit', onClick: () => show(itemDialog({ editing: item })) },
        { label: `Remove from ${kind.noun}`, color: TONES.red, onClick: () => void removeFromGroup(kind, item.id) },
      ];
      return {
        columns: GROUP_ITEM_COLUMNS,
        id: (item) => item.id,
        searchText: listedName,
        menu: mayEdit ? menu : undefined,
      };
    },
    [kind, mayEdit, show],
    'roundOff',
  );
  const rows = useListRows(items, table, { search: list.search });
  // Looks at the whole catalogue, not at this group: without a single item there is nothing to
  // move here, so the empty grid offers no button.
  const hasItems = useFromBooks(() => ITEMS.length > 0, [], 'items');
  // Shared by the header's button and the empty grid, so that both open the same form.
  const moveHere = { label: `Move To This ${noun}`, onAdd: () => show(formDialog(() => moveItemForm(kind, group))) };

  return (
    <DetailFrame
      title={group.name}
      actions={[
        {
          label: moveHere.label,
          menuLabel: 'Move Item Here',
          icon: <ArrowEnterRegular />,
          right: 'edit',
          isPrimary: true,
          run: moveHere.onAdd,
        },
        {
          label: `Edit ${noun.toLowerCase()}`,
          menuLabel: `Edit ${noun}`,
          icon: <EditRegular />,
          right: 'edit',
          run: () => show(formDialog(() => groupForm(kind, group))),
        },
        {
          label: `Delete ${noun.toLowerCase()}`,
          menuLabel: `Delete ${noun}`,
          icon: <DeleteRegular />,
          right: 'delete',
          // `onBack` runs only once the deletion has succeeded. After a cancelled or failed one, a
          // phone stays on this detail.
          run: () => show(deletionDialog(deleteGroupQuestion(kind, group), onBack)),
        },
      ]}
      onBack={onBack}
    >
      <ListToolbar
        title="Items"
        searchPlaceholder="Search items…"
        search={list.search}
        onSearchChange={list.setSearch}
        list={{ title: `${group.name} — Items`, columns: table.columns, rows: rows.all }}
      />
      <TavoDataGrid
        name={`${group.name} — Items`}
        columns={table.columns}
        rows={rows}
        emptyText={kind.emptyText}
        first={mayEdit && hasItems ? moveHere : undefined}
      />
    </DetailFrame>
  );
}
