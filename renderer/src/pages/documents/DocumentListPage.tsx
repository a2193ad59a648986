/*
 * Lists the stored documents of one `docKey`, with search, totals, adding, deleting and
 * conversion. Records and columns come from the books, `useListRows` joins them with the search,
 * and both the grid and the totals read the result. Row menus come from `useStoredDocuments`, to
 * which this page adds its conversions. One of those either runs at once or goes through `ask`
 * into the conversion dialog.
 */
import { useMemo, useState } from 'react';
import { DOC_CONFIG, isDocumentNumber, useFromBooks, type DocConfigEntry, type DocKey } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import { usePermissions } from '#data/rights/usePermissions';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { removeStoredDocument, useStoredDocuments } from '#forms/storedDocuments';
import {
  FAB_CLEARANCE,
  SummaryCard,
  SummaryListPage,
  notify,
  useListRows,
  useTarget,
  DeletableGrid,
  type RowId,
  type RowMenuItem,
} from '#kit';
import { isLedgerDoc, type StoredDoc } from '#shared/records/documents';
import { ConversionDialog } from './ConversionDialog';
import { CONVERSION_LABELS, conversionsOf, convert, questionsOf, shortItemsOf, type Conversion } from './conversions';
import { documentOf, documentTable, summaryOf, totalsOf } from './documentTable';

/** The documents of one kind under their totals. */
export function DocumentListPage({ docKey }: { docKey: DocKey }) {
  const config: DocConfigEntry = DOC_CONFIG[docKey];
  const { canForNavKey } = usePermissions();
  const mayAdd = canForNavKey(docKey, 'add');
  const mayDelete = canForNavKey(docKey, 'delete');
  const { actions, dialog: documentDialog } = useStoredDocuments();
  const [search, setSearch] = useState('');
  const { target: conversion, show: ask, dialog } = useTarget<Conversion>();
  // An intent names one document, whose number then becomes the search. The check of `docKey`
  // leaves intents for another kind alone.
  useNavIntent(
    'doc',
    ({ ref }) => setSearch(ref),
    (intent) => intent.docKey === docKey,
  );

  // The menus are closures over `ask`, `actions` and `mayAdd`, so these belong among the
  // dependencies. A conversion makes a new document, hence no such entries without the right to
  // add.
  const table = useFromBooks(
    () =>
      documentTable(
        config.columns,
        (doc) =>
          actions.menuOf(doc, {
            canShare: true,
            more: mayAdd ? conversionEntries(doc, ask) : [],
            deleteQuestion: {
              title: `Delete ${config.txnTitle}?`,
              message: `This will permanently remove ${doc.ref}.`,
            },
            onDeleted: () => notify({ title: 'Deleted', body: `${doc.ref} removed`, intent: 'warning' }),
          }),
        (ref) => isDocumentNumber(docKey, ref),
      ),
    [config, docKey, actions, mayAdd, ask],
    'partyNames',
    'itemNames',
    'roundOff',
  );
  // Kinds that touch the ledger change with another part of the books than the rest, so the name
  // to follow depends on the kind.
  const records = useFromBooks(() => config.records, [config], config.affectsLedger ? 'ledger' : 'nonLedgerDocs');
  const rows = useListRows(records, table, { search });
  const totals = useMemo(() => totalsOf(rows.records), [rows.records]);

  const deleteDocById = async (id: RowId): Promise<boolean> => {
    // A row whose record is already gone counts as deleted, so nothing is asked of the books for
    // it.
    const record = rows.recordOf(id);
    return !record || removeStoredDocument(documentOf(record));
  };

  const { addLabel } = config;
  // Without the right to add this is undefined, which also takes the offer to add out of the empty
  // list.
  const onAdd = mayAdd ? () => actions.add(docKey) : undefined;

  return (
    <>
      <SummaryListPage
        addTourAnchor="doc-add"
        addLabel={addLabel}
        onAdd={onAdd}
        summary={<SummaryCard {...summaryOf(docKey, totals)} />}
      >
        <ListToolbar
          search={search}
          onSearchChange={setSearch}
          list={{ title: config.title, columns: table.columns, rows: rows.all }}
        />
        <DeletableGrid
          name={config.title}
          columns={table.columns}
          rows={rows}
          emptyText="No transactions yet"
          first={onAdd && { label: addLabel, onAdd }}
          entityLabel={config.txnTitle}
          remove={mayDelete ? deleteDocById : undefined}
          listBottomSpace={FAB_CLEARANCE}
        />
      </SummaryListPage>
      {documentDialog}
      {conversion && <ConversionDialog {...dialog} conversion={conversion} />}
    </>
  );
}

function conversionEntries(doc: StoredDoc, ask: (conversion: Conversion) => void): RowMenuItem[] {
  if (isLedgerDoc(doc)) return [];
  const start = (conversion: Conversion): void => {
    // Checked at the click, not when the menu is built, so that stock sold or a party deleted
    // since then still leads to the dialog. One open question is enough for that.
    if (shortItemsOf(conversion).length > 0 || Object.values(questionsOf(doc)).includes(true)) ask(conversion);
    else void convert(conversion);
  };
  return conversionsOf(doc).map((one) => ({ label: CONVERSION_LABELS[one.target], onClick: () => start(one) }));
}
