/*
 * Lists made-up sales that can be searched, ticked and deleted, with the deletions held in this
 * component's state alone. A row can go in two ways, through the grid's own remove or through its
 * menu, which sets the sale to confirm in a dialog. Both end in the same local remove.
 */
import { useMemo, useState } from 'react';
import { tokens } from '@fluentui/react-components';
import {
  ConfirmDialog,
  Page,
  TxnListToolbar,
  notify,
  useListRows,
  type ListTable,
  type RowId,
  DeletableGrid,
} from '#kit';
import { MADE_UP_SALES, SALE_COLUMNS, SALE_TABLE, later, type Sale } from './madeUpSales';

/** A grid with a search, ticks and row menus. */
export function GridPage() {
  const [sales, setSales] = useState(MADE_UP_SALES);
  const [search, setSearch] = useState('');
  const [deleting, setDeleting] = useState<Sale>();
  // Works from the latest list rather than the one last drawn, so several removals in a row don't
  // undo each other. MADE_UP_SALES itself is left as it was.
  const remove = (id: RowId): void => setSales((all) => all.filter((sale) => sale.id !== id));

  // Built once. The menu uses only notify and a state setter, which React keeps the same, so
  // nothing in it can go stale.
  const table = useMemo(
    (): ListTable<Sale> => ({
      ...SALE_TABLE,
      strike: (sale) => sale.cancelled,
      menu: (sale) => [
        { label: 'Open', onClick: () => notify({ title: `${sale.invoice} opened`, intent: 'info' }) },
        { label: 'Delete', color: tokens.colorStatusDangerForeground1, onClick: () => setDeleting(sale) },
      ],
    }),
    [],
  );
  const rows = useListRows(sales, table, { search });

  return (
    <Page>
      <TxnListToolbar
        title="Sale invoices"
        search={search}
        onSearchChange={setSearch}
        onPrint={() => notify('Printed')}
        onExport={() => notify('Exported')}
      />
      <DeletableGrid
        name="Sales"
        columns={SALE_COLUMNS}
        rows={rows}
        entityLabel="sale"
        remove={async (id) => {
          await later();
          // Sale 2 always refuses, before the state is touched, so its row stays.
          if (id === 2) throw new Error('INV-2 is used by a sale return. Delete that one first.');
          remove(id);
        }}
        onRowClick={(row) => notify(`Row ${row.id}`)}
      />
      <ConfirmDialog
        open={deleting !== undefined}
        onOpenChange={() => setDeleting(undefined)}
        icon="trash"
        title={`Delete ${deleting?.invoice ?? 'this sale'}?`}
        message="Its stock and its payment are taken back."
        confirmLabel="Delete"
        onConfirm={async () => {
          await later();
          if (deleting) remove(deleting.id);
        }}
      />
    </Page>
  );
}
