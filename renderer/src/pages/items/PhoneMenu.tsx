/*
 * Puts the chart, print and settings actions of a list into a phone's menu, and draws the two
 * dialogs that the first two open.
 */
import { useState } from 'react';
import { DataTrendingRegular, PrintRegular, SettingsRegular } from '@fluentui/react-icons';
import { DataVisualizerDialog, usePhoneMenu, type GridContent } from '#kit';
import { PrintOptionsDialog, printGridReport } from '#services/printing';

/** A phone has no page header: its actions stand in the top bar's menu. */
export function PhoneMenu({ table, onSettings }: { table: GridContent; onSettings?: () => void }) {
  // One value stands for both dialogs, so they can't be open together; undefined means that
  // neither is.
  const [shown, show] = useState<'chart' | 'print'>();
  usePhoneMenu([
    { key: 'visualize', label: 'Visualize', icon: <DataTrendingRegular />, onClick: () => show('chart') },
    { key: 'print', label: 'Print', icon: <PrintRegular />, onClick: () => show('print') },
    ...(onSettings
      ? [{ key: 'settings', label: 'Item Settings', icon: <SettingsRegular />, onClick: onSettings }]
      : []),
  ]);
  // Ignores the argument of `onOpenChange`: whatever a dialog reports, it ends up closed. Opening
  // happens through the menu entries alone.
  const close = (): void => show(undefined);
  return (
    <>
      <DataVisualizerDialog {...table} open={shown === 'chart'} onOpenChange={close} />
      <PrintOptionsDialog
        {...table}
        open={shown === 'print'}
        onOpenChange={close}
        onSubmit={(options) => printGridReport(table.title, table.columns, table.rows, options)}
      />
    </>
  );
}
