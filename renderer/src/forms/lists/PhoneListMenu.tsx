import { useState } from 'react';
import { DataTrendingRegular, PrintRegular } from '@fluentui/react-icons';
import { DataVisualizerDialog, usePhoneMenu, type GridContent, type PageMenuItem } from '#kit';
import { PrintOptionsDialog } from '#services/printing';

/** On a phone a list has no header: it is charted and printed from the top bar's menu, which has the page's own entries too. */
export function PhoneListMenu({ list, more }: { list: GridContent; more: readonly PageMenuItem[] }) {
  const [shown, show] = useState<'chart' | 'print'>();
  usePhoneMenu([
    { key: 'visualize', label: 'Visualize', icon: <DataTrendingRegular />, onClick: () => show('chart') },
    { key: 'print', label: 'Print', icon: <PrintRegular />, onClick: () => show('print') },
    ...more,
  ]);
  const close = (): void => show(undefined);
  return (
    <>
      <DataVisualizerDialog {...list} open={shown === 'chart'} onOpenChange={close} />
      <PrintOptionsDialog {...list} open={shown === 'print'} onOpenChange={close} />
    </>
  );
}
