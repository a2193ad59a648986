import { useState, type ComponentProps } from 'react';
import { DataTrendingRegular, PrintRegular } from '@fluentui/react-icons';
import {
  DataVisualizerDialog,
  GridVisualizeButton,
  PageActionHeader,
  usePhoneMenu,
  type GridContent,
  type PageMenuItem,
} from '#kit';
import { GridPrintButton, PrintOptionsDialog } from '#services/printing';
import { MasterDetail } from './MasterDetail';

interface RecordsPageProps extends Omit<ComponentProps<typeof MasterDetail>, 'header' | 'attachedTop'> {
  /** The records as they are charted and printed. */
  list: GridContent;
  /** Over the list, without its buttons to add, chart and print. */
  bar: Omit<ComponentProps<typeof PageActionHeader>, 'addLabel' | 'onAdd' | 'extraActions'>;
  /** The page's own entries in the menu of a phone, which has no bar. */
  phoneMenu: readonly PageMenuItem[];
}

/** The page of all records of a kind: their list under its bar, and the selected one beside it. */
export function RecordsPage({ list, bar, phoneMenu, ...page }: RecordsPageProps) {
  const [shown, show] = useState<'chart' | 'print'>();
  usePhoneMenu([
    { key: 'visualize', label: 'Visualize', icon: <DataTrendingRegular />, onClick: () => show('chart') },
    { key: 'print', label: 'Print', icon: <PrintRegular />, onClick: () => show('print') },
    ...phoneMenu,
  ]);
  const close = (): void => show(undefined);
  const tools = (
    <>
      <GridVisualizeButton {...list} size="medium" />
      <GridPrintButton {...list} />
    </>
  );
  return (
    <>
      <MasterDetail {...page} header={<PageActionHeader {...bar} {...page.add} extraActions={tools} />} />
      <DataVisualizerDialog {...list} open={shown === 'chart'} onOpenChange={close} />
      <PrintOptionsDialog {...list} open={shown === 'print'} onOpenChange={close} />
    </>
  );
}
