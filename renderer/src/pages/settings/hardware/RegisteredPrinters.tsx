import { useState, type FormEvent } from 'react';
import { Button, Field, Input, makeStyles, type BadgeProps, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { OptionDropdown, showFaults } from '#kit';
import { Caption } from '#kit/page/cards';
import { printingService } from '#services/printing';
import type { ConnectionType, PrinterInput, RegistryPrinter } from '#shared/printing/printers';
import { DeleteButton } from '../parts/fields';
import { Card } from '../parts/layout';
import { PrinterRow, Status, type BusyMarker } from './parts';
import {
  addRegistryPrinter,
  faultOf,
  removeRegistryPrinter,
  sayFailure,
  testRegistryPrinter,
  sendReceiptsTo,
  type PrinterFault,
} from './printerActions';
import { useReading } from './useReading';

const CONNECTION_TYPES: readonly { value: ConnectionType; label: string }[] = [
  { value: 'network', label: 'Network (TCP)' },
  { value: 'usb', label: 'USB' },
  { value: 'serial', label: 'Serial (COM)' },
  { value: 'bluetooth', label: 'Bluetooth (paired)' },
];

const STATUS_COLOR: Partial<Record<RegistryPrinter['status'], BadgeProps['color']>> = {
  online: 'success',
  offline: 'danger',
};

const NEW_PRINTER: PrinterInput = { name: '', connectionType: 'network', address: '' };

const useStyles = makeStyles({
  form: {
    display: 'flex',
    alignItems: 'flex-start',
    flexWrap: 'wrap',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    '& .fui-Field': { flex: '1 1 170px', minWidth: 0 },
    '& .fui-Input': { minWidth: 0 },
  },
  // Beside the boxes, which stand under their labels.
  add: { marginTop: `calc(${tokens.lineHeightBase300} + 3 * ${tokens.spacingVerticalXXS})` },
});

const readPrinters = () =>
  printingService.listPrinters().catch((error: unknown) => sayFailure(error, 'Could not list registered printers'));

export function RegisteredPrinters({ busy }: { busy: BusyMarker }) {
  const { value: printers = [], isLoading, refresh } = useReading(readPrinters);
  return (
    <Card
      title="Registered Receipt / Thermal Printers"
      note="Network, USB, serial, and paired-Bluetooth thermal printers used for POS and transaction receipts (configured further in Print settings)."
    >
      {!isLoading && printers.length === 0 && <Caption>No receipt printers registered yet.</Caption>}
      {printers.map((printer) => (
        <PrinterRow
          key={printer.id}
          name={printer.name}
          badges={
            <>
              {printer.isDefault && <Status text="Gets the receipts" color="brand" />}
              <Status text={printer.connectionType} color="informative" />
              <Status text={printer.status} color={STATUS_COLOR[printer.status] ?? 'informative'} />
              {/* Two printers may have one name. */}
              <Caption>{printer.address}</Caption>
            </>
          }
        >
          <Button
            size="small"
            disabledFocusable={printer.isDefault}
            onClick={() => void sendReceiptsTo(printer).then(refresh)}
          >
            Use for receipts
          </Button>
          <Button
            size="small"
            disabledFocusable={busy.on === printer.id}
            onClick={() => void busy.during(printer.id, testRegistryPrinter(printer)).then(refresh)}
          >
            {busy.on === printer.id ? 'Testing…' : 'Test connection'}
          </Button>
          <DeleteButton
            label="Remove"
            // Ignores the second click of a double click, which would remove the next printer in the list.
            onClick={({ detail }) => detail < 2 && void removeRegistryPrinter(printer).then(refresh)}
          />
        </PrinterRow>
      ))}
      <AddPrinterForm onAdded={refresh} />
    </Card>
  );
}

function AddPrinterForm({ onAdded }: { onAdded: () => void }) {
  const styles = useStyles();
  const [printer, setPrinter] = useState(NEW_PRINTER);
  const [isAdding, setAdding] = useState(false);
  const [fault, setFault] = useState<PrinterFault>();
  const change = (patch: Partial<PrinterInput>): void => {
    setPrinter({ ...printer, ...patch });
    setFault(undefined);
  };
  const problemOf = (field: PrinterFault['field']) => (fault?.field === field ? fault.message : undefined);
  const isNetwork = printer.connectionType === 'network';

  const add = async (event: FormEvent): Promise<void> => {
    event.preventDefault();
    if (isAdding) return;
    const found = faultOf(printer);
    if (found) return showFaults(() => setFault(found));
    setAdding(true);
    if (await addRegistryPrinter(printer)) {
      setPrinter(NEW_PRINTER);
      onAdded();
    }
    setAdding(false);
  };

  return (
    <form className={styles.form} autoComplete="off" onSubmit={(event) => void add(event)}>
      <Field label="Name" validationMessage={problemOf('name')}>
        <Input
          placeholder="Kitchen Printer"
          value={printer.name}
          onChange={(_, { value }) => change({ name: value })}
        />
      </Field>
      <Field label="Connection">
        <OptionDropdown
          options={CONNECTION_TYPES}
          value={printer.connectionType}
          onChange={(connectionType) => change({ connectionType })}
        />
      </Field>
      <Field label={isNetwork ? 'Host:Port' : 'Device path'} validationMessage={problemOf('address')}>
        <Input
          placeholder={isNetwork ? '192.168.1.50:9100' : 'COM3'}
          spellCheck={false}
          value={printer.address}
          onChange={(_, { value }) => change({ address: value })}
        />
      </Field>
      <Button
        type="submit"
        appearance="primary"
        className={styles.add}
        icon={<AddRegular />}
        disabledFocusable={isAdding}
      >
        {isAdding ? 'Adding…' : 'Add printer'}
      </Button>
    </form>
  );
}
