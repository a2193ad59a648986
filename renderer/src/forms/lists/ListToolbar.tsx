import { useState, type ComponentProps } from 'react';
import { TxnListToolbar, type GridContent } from '#kit';
import { PrintOptionsDialog } from '#services/printing';
import { exportGrid } from '#services/spreadsheets';

interface ListToolbarProps extends Omit<ComponentProps<typeof TxnListToolbar>, 'visualize' | 'onPrint' | 'onExport'> {
  /** With `all` of `useListRows` as its rows, none is made before a button is pressed. */
  list: GridContent;
  /** The heading of the printed list, where that is not the list's title. */
  printTitle?: string;
}

/** The bar above a list, whose buttons chart, print and export that list. */
export function ListToolbar({ list, printTitle = list.title, ...toolbar }: ListToolbarProps) {
  const [printing, setPrinting] = useState(false);
  // The rows that a search leaves must not read like the whole list on paper.
  const heading = [printTitle, toolbar.search?.trim()].filter(Boolean).join(' — ');
  return (
    <>
      <TxnListToolbar
        {...toolbar}
        visualize={list}
        onPrint={() => setPrinting(true)}
        onExport={() => void exportGrid(list)}
      />
      <PrintOptionsDialog {...list} title={heading} open={printing} onOpenChange={setPrinting} />
    </>
  );
}
