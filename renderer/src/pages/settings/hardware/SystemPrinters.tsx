import { useCallback, useState } from 'react';
import { Button } from '@fluentui/react-components';
import { PrintRegular } from '@fluentui/react-icons';
import { useSettings } from '#data/settings/settingsStore';
import { isDesktopBuild } from '#device/build';
import { EmptyState, reasonOf } from '#kit';
import { printingService } from '#services/printing';
import { Card } from '../parts/layout';
import { PrinterRow, RefreshButton, Status, Waiting, type BusyMarker } from './parts';
import { runTestPage, sayFailure, setAsDefault } from './printerActions';
import { useReading } from './useReading';

const NOT_LISTED = 'Could not list printers';

export function SystemPrinters({ busy }: { busy: BusyMarker }) {
  const [failure, setFailure] = useState<string>();
  const readPrinters = useCallback(
    () =>
      printingService.listSystemPrinters().then(
        (found) => {
          setFailure(undefined);
          return found;
        },
        (error: unknown) => {
          setFailure(reasonOf(error, NOT_LISTED));
          sayFailure(error, NOT_LISTED);
        },
      ),
    [],
  );
  const { value: printers = [], isLoading, refresh } = useReading(readPrinters);
  const byDefault = useSettings().hardware.defaultPrinterName || printers.find(({ isDefault }) => isDefault)?.name;

  const rows = printers.map(({ name, displayName, status }) => (
    <PrinterRow
      key={name}
      name={displayName || name}
      badges={
        <>
          {name === byDefault && <Status text="Default" color="brand" />}
          {status === 0 ? (
            <Status text="Ready" color="success" />
          ) : (
            <Status text="Unknown status" color="informative" />
          )}
        </>
      }
    >
      <Button size="small" disabledFocusable={name === byDefault} onClick={() => void setAsDefault(name)}>
        Set as default
      </Button>
      <Button
        size="small"
        disabledFocusable={busy.on === name}
        onClick={() => void busy.during(name, runTestPage(name))}
      >
        {busy.on === name ? 'Printing…' : 'Test page'}
      </Button>
    </PrinterRow>
  ));
  return (
    <Card
      title="Printers"
      note="Every printer installed on this computer, detected live. This default printer is used for reports, lists, and labels. Sales and Purchase invoice printing use the printer configured in Print settings instead."
      action={<RefreshButton onClick={refresh} />}
    >
      {isLoading ? <Waiting label="Detecting printers…" /> : rows}
      {!isLoading && failure && (
        <EmptyState
          icon={<PrintRegular />}
          text={`${failure} The receipt printers registered below work without it.`}
        />
      )}
      {!isLoading && !failure && rows.length === 0 && (
        <EmptyState
          icon={<PrintRegular />}
          text={
            isDesktopBuild()
              ? 'No printers found. Install a printer driver in your operating system, then click Refresh.'
              : 'Only the desktop app can list them. Here you choose a printer in the print dialog.'
          }
        />
      )}
    </Card>
  );
}
