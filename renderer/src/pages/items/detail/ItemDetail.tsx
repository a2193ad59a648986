/*
 * Shows a product or service with its price, and below it the documents that contain it.
 * `ItemDetail` builds the header and its actions, and `Transactions` reads the ledger for the item
 * and feeds the grid. Rights work on two levels here: each document is filtered by the right to
 * view its kind, and deleting several at once needs the right for both sales and purchases.
 * Amounts are those of the item within a document, not the document's total.
 */
import { makeStyles, tokens } from '@fluentui/react-components';
import { ArrowSortRegular, DeleteRegular, EditRegular } from '@fluentui/react-icons';
import { formatNum, formatRs, listedName, partyNameOf, priceRs, rowIdOf, txnsForItem, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { removeStoredDocument, type DocumentActions } from '#forms/storedDocuments';
import { TONES, notifyWhenFailed, useListRows, DeletableGrid, type ListTable, type RowId } from '#kit';
import { useStoredImage } from '#services/files/storedImages';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { deletionDialog, formDialog, itemDialog } from '../dialogs';
import { itemLineForTxn, itemReportOf } from '../itemTransactions';
import { adjustStockForm, deleteItemQuestion } from '../masterData';
import { DetailFrame, type DetailAction } from './DetailFrame';
import type { DetailProps } from './detailProps';

/**
 * Used when a single document is deleted from its row menu. The deletion of ticked rows goes
 * through `remove` and doesn't carry this text.
 */
const DELETE_QUESTION = {
  title: 'Delete transaction?',
  message:
    'This will delete the transaction and reverse its stock, party and cash/bank effects. This cannot be undone.',
};

const useStyles = makeStyles({
  figure: { color: tokens.colorNeutralForeground3, whiteSpace: 'nowrap' },
  value: { color: tokens.colorNeutralForeground1, fontWeight: tokens.fontWeightSemibold },
});

/** A product or service, over the documents that it occurs in. */
export function ItemDetail({ item, show, documents, onBack, list }: DetailProps & { item: ItemRow }) {
  const styles = useStyles();
  const image = useStoredImage(item.image);
  const isProduct = item.kind === 'product';
  // The stock text is worked out for services too, but shown only for a product.
  const [price, stock] = [priceRs(item.salePrice), formatNum(item.stock)];
  const adjust: DetailAction = {
    label: 'Adjust',
    menuLabel: 'Adjust Stock',
    icon: <ArrowSortRegular />,
    right: 'edit',
    isPrimary: true,
    run: () => show(formDialog(() => adjustStockForm(item))),
  };
  return (
    <DetailFrame
      title={listedName(item)}
      image={image}
      subtitle={`Sale ${price}${isProduct ? ` · Stock ${stock}` : ''}`}
      meta={
        <>
          <span className={styles.figure}>
            Sale:{' '}
            <span className={styles.value} style={{ color: TONES.green }}>
              {price}
            </span>
          </span>
          {isProduct && (
            <span className={styles.figure}>
              Stock: <span className={styles.value}>{stock}</span>
            </span>
          )}
        </>
      }
      actions={[
        ...(isProduct ? [adjust] : []),
        { label: 'Edit', icon: <EditRegular />, right: 'edit', run: () => show(itemDialog({ editing: item })) },
        {
          label: 'Delete',
          icon: <DeleteRegular />,
          right: 'delete',
          // The question arrives asynchronously, so the dialog opens only after it has resolved.
          // If that fails, `notifyWhenFailed` handles it and no dialog appears.
          run: () =>
            void notifyWhenFailed(deleteItemQuestion(item).then((question) => show(deletionDialog(question, onBack)))),
        },
      ]}
      onBack={onBack}
    >
      <Transactions item={item} documents={documents} list={list} />
    </DetailFrame>
  );
}

function Transactions({ item, documents, list }: Pick<DetailProps, 'documents' | 'list'> & { item: ItemRow }) {
  const { id } = item;
  const title = `${listedName(item)} — Transactions`;
  const rights = usePermissions();
  // Filters by each document's own kind, so one item can show its sales to a role that may not see
  // its purchases.
  const txns = useFromBooks(
    () => txnsForItem(id).filter(({ docKey }) => rights.canForNavKey(docKey, 'view')),
    [id, rights],
    'ledger',
  );
  // The party's name is part of the cells and of the search text, and the amounts depend on
  // rounding. Both are therefore named as sources, beside the item's id.
  const table = useFromBooks(() => transactionTable(id, documents), [id, documents], 'partyNames', 'roundOff');
  const rows = useListRows(txns, table, { search: list.search });
  // Chooses the text of an empty grid. A role that lacks one of these rights may have had
  // documents filtered out, so "No transactions yet" could be untrue for it.
  const seesAll = rights.can('sale', 'view') && rights.can('purchase', 'view');
  // A mixed selection would be deleted in part only. Each document can still be deleted by its own menu.
  const mayDeleteAny = rights.can('sale', 'delete') && rights.can('purchase', 'delete');

  // The grid passes a row's key, while the deletion needs the record. A key whose row is no longer
  // there gives false, so it is not reported as deleted.
  const remove = async (key: RowId): Promise<boolean> => {
    const txn = rows.recordOf(key);
    return txn !== undefined && removeStoredDocument(txn);
  };

  return (
    <>
      <ListToolbar
        search={list.search}
        onSearchChange={list.setSearch}
        list={{ title, columns: table.columns, rows: rows.all }}
      />
      <DeletableGrid
        name={title}
        columns={table.columns}
        rows={rows}
        emptyText={seesAll ? 'No transactions yet' : 'No transactions that your role lets you see'}
        entityLabel="transaction"
        remove={mayDeleteAny ? remove : undefined}
        ticks={list.ticks}
      />
    </>
  );
}

function transactionTable(itemId: number, actions: DocumentActions): ListTable<LedgerTxnRow> {
  // Used for both the cell and the sorting, so the order follows the unformatted number. For an
  // item on two lines of a sale it is the sum of both, after discount and tax.
  const amountOf = (txn: LedgerTxnRow): number => itemLineForTxn(txn, itemId).amount;
  return {
    columns: [
      { key: 'date', label: 'Date', sortType: 'date', width: 110, value: (txn) => txn.date },
      { key: 'type', label: 'Type', width: 120, value: (txn) => txn.type },
      { key: 'party', label: 'Party', sortType: 'text', width: 160, value: partyNameOf },
      {
        key: 'total',
        label: 'Amount',
        align: 'right',
        sortType: 'num',
        width: 120,
        bold: true,
        value: (txn) => formatRs(amountOf(txn)),
        sortBy: amountOf,
      },
    ],
    id: rowIdOf,
    // The line break keeps the type and the party's name from running together into one word.
    searchText: (txn) => `${txn.type}\n${partyNameOf(txn)}`,
    // `printed` is a function, so the item's report is put together only when it is asked for.
    menu: (txn) => actions.menuOf(txn, { printed: () => itemReportOf(txn, itemId), deleteQuestion: DELETE_QUESTION }),
  };
}
