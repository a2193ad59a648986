/*
 * Shows made-up parties in a grid, and lets them be printed, exported and read back from a file.
 * One list object with the grid's own columns and rows goes to the toolbar, the CSV button and the
 * print button, so all of them work on the same data. Reading a file stands apart: it reports what
 * was found in a notice and leaves the grid as it is.
 */
import { useState } from 'react';
import { Button } from '@fluentui/react-components';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { Page, PageActionHeader, TavoDataGrid, notify, notifyFailure, type GridColumn, type GridRow } from '#kit';
import { pickFile } from '#services/files';
import { GridPrintButton } from '#services/printing';
import { exportGrid, parseWorkbookBase64 } from '#services/spreadsheets';

const TITLE = 'Parties / Balances';
/**
 * Text that printing and exporting can trip over: right-to-left script, markup, a letter outside
 * ASCII, and a leading equals sign that a spreadsheet may take for a formula.
 */
const NAMES = ['عائشہ بیکرز', '<b>Bold</b> & Sons', 'Çelik Traders', '=1+1', 'Bismillah General Store'];
const NOTES = ['', 'Pays on Fridays', '', 'Shop 12, behind the old post office on Railway Road; ask for the manager'];

const COLUMNS: GridColumn[] = [
  { key: 'code', label: 'Code', width: 70 },
  { key: 'name', label: 'Party name', width: 200 },
  { key: 'phone', label: 'Phone' },
  { key: 'note', label: 'Note', width: 300 },
  { key: 'bills', label: 'Bills', align: 'center', sortType: 'num', width: 60 },
  { key: 'balance', label: 'Balance', align: 'right' },
];

/**
 * Index 10 gives code 00011, the first name (10 % 5 = 0), an empty note (10 % 4 = 2), 1 bill (10 %
 * 9) and, since 10 % 7 is 3, the negative balance -Rs 79,190.00.
 */
const makeRows = (count: number): GridRow[] =>
  Array.from({ length: count }, (_, index) => ({
    id: index,
    cells: {
      code: String(index + 1).padStart(5, '0'),
      name: NAMES[index % NAMES.length],
      phone: `+92300${1_000_000 + index}`,
      note: NOTES[index % NOTES.length],
      bills: index % 9,
      balance: `${index % 7 === 3 ? '-' : ''}Rs ${(index * 7919).toLocaleString('en')}.00`,
    },
  }));

/** A list that prints and exports, and a button that reads such a file again. */
export function PrintAndExport({ count }: { count: number }) {
  // The rows are made on mounting and then kept, so a later change of the count doesn't alter
  // them.
  const [rows] = useState(() => makeRows(count));
  const list = { title: TITLE, columns: COLUMNS, rows: () => rows };
  return (
    <Page>
      <PageActionHeader
        title={TITLE}
        extraActions={
          <>
            <Button onClick={() => void readFile()}>Read a file</Button>
            <Button onClick={() => void exportGrid({ ...list, format: 'csv' })}>CSV</Button>
            <GridPrintButton {...list} />
          </>
        }
      />
      <ListToolbar title="Parties" list={list} />
      <TavoDataGrid name="Sales" columns={COLUMNS} rows={rows} />
    </Page>
  );
}

/**
 * The button drops the promise, so a failure has to be caught in here to reach the user.
 */
async function readFile(): Promise<void> {
  try {
    const file = await pickFile({ accept: '.xlsx,.csv' });
    if (!file) return;
    const { rows } = await parseWorkbookBase64(file.base64Data, file.path ?? '');
    // A file without rows gives a count of 0 and an empty body, because the missing first row is
    // replaced by an empty object.
    notify({ title: `Rows read: ${rows.length}`, body: Object.values(rows[0] ?? {}).join(' | ') });
  } catch (error) {
    notifyFailure(error);
  }
}
