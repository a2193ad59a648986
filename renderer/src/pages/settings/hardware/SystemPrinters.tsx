/*
 * Turns one reading of the computer's printers into a card that shows a spinner, a row for each
 * printer, a failure text or a hint that none were found. The reading is owned by the caller, so
 * the refresh button only asks it to read again. Each row hands its printer to runTestPage, which
 * reports the outcome as a toast.
 */
import { PrintRegular } from '@fluentui/react-icons';
import { isDesktopBuild } from '#device/build';
import { EmptyState } from '#kit';
import type { SystemPrinter } from '#shared/printing/printers';
import { Card } from '../parts/layout';
import { PrinterRow, RefreshButton, Status, Waiting, TestButton } from './parts';
import { runTestPage } from './printerActions';
import type { Reading } from './useReading';

/** The printers of the system, or why it doesn't list them. */
export type SystemPrinterList = readonly SystemPrinter[] | { failure: string };

export function SystemPrinters({ list }: { list: Reading<SystemPrinterList> }) {
  // Before the first answer the value is undefined, and `in` would throw on that, so an empty list
  // stands in.
  const { value = [], isLoading, refresh } = list;
  const failure = 'failure' in value ? value.failure : undefined;
  const printers = 'failure' in value ? [] : value;

  // The system's name is the key and goes to the test page, while the user sees displayName unless
  // it is empty.
  const rows = printers.map(({ name, displayName, status }) => (
    <PrinterRow
      key={name}
      name={displayName || name}
      badges={
        status === 0 ? <Status text="Ready" color="success" /> : <Status text="Unknown status" color="informative" />
      }
    >
      <TestButton label="Test page" busyLabel="Printing…" test={() => runTestPage(name)} />
    </PrinterRow>
  ));
  return (
    <Card
      title="Printers"
      note="Every printer installed on this computer, detected live."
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
