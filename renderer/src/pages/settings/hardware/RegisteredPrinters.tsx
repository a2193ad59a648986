/*
 * Lists the registered receipt printers with their state and holds the form that adds one. The
 * list and its `refresh` come from the parent; testing, removing and adding each end in a refresh,
 * so the rows show what is stored and not a local copy. The form keeps a draft, checks it on
 * submit and clears it only after the printer was added. For USB, a dropdown of plugged-in devices
 * takes the place of the address box.
 */
import { useState, type RefObject } from 'react';
import { Button, Field, Input, makeStyles, type BadgeProps, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { Dropdown, RemoveRowButton, showFaults, notifyWhenFailed, notifyFailure, useAction } from '#kit';
import { Caption } from '#kit/page/cards';
import { printingService } from '#services/printing';
import {
  typedAddress,
  type ConnectionType,
  type PluggedInPrinter,
  type PrinterInput,
  type RegistryPrinter,
} from '#shared/printing/printers';
import { Card } from '../parts/layout';
import { LOOK_AGAIN, PrinterRow, Status, TestButton } from './parts';
import {
  addRegistryPrinter,
  faultOf,
  removeRegistryPrinter,
  testRegistryPrinter,
  type PrinterFault,
} from './printerActions';
import { useReading, type Reading } from './useReading';

const CONNECTION_TYPES: readonly { value: ConnectionType; label: string }[] = [
  { value: 'network', label: 'Network (TCP)' },
  { value: 'usb', label: 'USB' },
  { value: 'serial', label: 'Serial (COM)' },
  { value: 'bluetooth', label: 'Bluetooth (paired)' },
];

/**
 * A status not named here falls back to 'informative' in the row.
 */
const STATUS_COLOR: Partial<Record<RegistryPrinter['status'], BadgeProps['color']>> = {
  online: 'success',
  offline: 'danger',
};

/**
 * The starting draft, and what the form returns to after a printer was added.
 */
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

/**
 * The list is read by the parent because the quick setup uses it too.
 */
interface RegisteredPrintersProps {
  list: Reading<RegistryPrinter[]>;
  /** Where the form for a new printer begins. */
  newName: RefObject<HTMLInputElement | null>;
}

export function RegisteredPrinters({ list, newName }: RegisteredPrintersProps) {
  // The value is undefined during the first reading. `isLoading` keeps the "none registered"
  // caption away until it has ended.
  const { value: printers = [], isLoading, refresh } = list;
  return (
    <Card
      title="Registered Receipt / Thermal Printers"
      note="Network, USB, serial, and paired-Bluetooth thermal printers. Print settings say what stands on a receipt."
    >
      {!isLoading && printers.length === 0 && <Caption>No receipt printers registered yet.</Caption>}
      {printers.map((printer) => (
        <PrinterRow
          key={printer.id}
          name={printer.name}
          badges={
            <>
              <Status text={printer.connectionType} color="informative" />
              <Status text={printer.status} color={STATUS_COLOR[printer.status] ?? 'informative'} />
              {/* Two printers may have one name. */}
              <Caption>{printer.address}</Caption>
            </>
          }
        >
          <TestButton
            label="Test connection"
            busyLabel="Testing…"
            test={() => testRegistryPrinter(printer).finally(refresh)}
          />
          <RemoveRowButton
            label="Remove"
            size="small"
            onRemove={() => void notifyWhenFailed(removeRegistryPrinter(printer)).then(refresh)}
          />
        </PrinterRow>
      ))}
      <AddPrinterForm name={newName} onChange={refresh} />
    </Card>
  );
}

/**
 * Holds the draft of one printer. Changing the connection empties the address, since a host and
 * port mean nothing as a device path or a USB address. The ref passed as `name` lands on the first
 * box so that the parent can focus it.
 */
function AddPrinterForm({ name, onChange }: { name: RegisteredPrintersProps['newName']; onChange: () => void }) {
  const styles = useStyles();
  const [printer, setPrinter] = useState(NEW_PRINTER);
  const { busy, run } = useAction();
  // One fault at a time, together with the field it belongs to.
  const [fault, setFault] = useState<PrinterFault>();
  // Any edit removes the message, even one about another field; the next submit checks again. The
  // patch is laid over the draft of the current render, so two calls in a row would lose the
  // first. A chosen USB printer therefore sets its address and name in a single patch.
  const change = (patch: Partial<PrinterInput>): void => {
    setPrinter({ ...printer, ...patch });
    setFault(undefined);
  };
  // Gives the message only to the field at fault, so the other boxes show none.
  const problemOf = (field: PrinterFault['field']) => (fault?.field === field ? fault.message : undefined);
  const isNetwork = printer.connectionType === 'network';

  // Runs inside `useAction`, which supplies `busy` for the button.
  const add = async (): Promise<void> => {
    // The address is converted by `typedAddress` before the check, so what is checked is also what
    // gets stored. The draft keeps what the user typed.
    const entered = { ...printer, address: typedAddress(printer) };
    const found = faultOf(entered);
    // Stops before anything is sent; the draft stays for correction.
    if (found) return showFaults(() => setFault(found));
    // A false result keeps the draft, so the user can try again without typing it anew.
    if (await addRegistryPrinter(entered, onChange)) setPrinter(NEW_PRINTER);
  };

  return (
    <form
      className={styles.form}
      autoComplete="off"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        void run(add);
      }}
    >
      <Field label="Name" validationMessage={problemOf('name')}>
        <Input
          ref={name}
          placeholder="Kitchen Printer"
          value={printer.name}
          onChange={(_, { value }) => change({ name: value })}
        />
      </Field>
      <Field label="Connection">
        <Dropdown
          options={CONNECTION_TYPES}
          value={printer.connectionType}
          onChange={(connectionType) => change({ connectionType, address: '' })}
        />
      </Field>
      {printer.connectionType === 'usb' ? (
        <UsbPrinterField
          address={printer.address}
          problem={problemOf('address')}
          onChoose={({ name, address }) => change({ address, name: printer.name.trim() ? printer.name : name })}
        />
      ) : (
        <Field label={isNetwork ? 'Host:Port' : 'Device path'} validationMessage={problemOf('address')}>
          <Input
            placeholder={isNetwork ? '192.168.1.50:9100' : 'COM3'}
            spellCheck={false}
            value={printer.address}
            onChange={(_, { value }) => change({ address: value })}
          />
        </Field>
      )}
      <Button type="submit" appearance="primary" className={styles.add} icon={<AddRegular />} disabledFocusable={busy}>
        {busy ? 'Adding…' : 'Add printer'}
      </Button>
    </form>
  );
}

/**
 * `problem` is the form's message for the address, shown under the dropdown because there is no
 * box to type in.
 */
interface UsbPrinterFieldProps {
  address: string;
  problem: string | undefined;
  onChoose: (printer: PluggedInPrinter) => void;
}

/**
 * A failed search is notified, and the field then looks as if nothing was found.
 */
const readPluggedIn = () => printingService.listPluggedIn().catch((error: unknown) => notifyFailure(error));

/** Nobody knows the address of a USB printer, so it is chosen from those that are plugged in. */
function UsbPrinterField({ address, problem, onChoose }: UsbPrinterFieldProps) {
  // This component exists only while USB is the chosen connection, so other connections cause no
  // search for devices.
  const { value: found = [], isLoading, refresh } = useReading(readPluggedIn);
  // Appears only after a search that found nothing, not while one is running.
  const hint = 'Plug the printer in and switch it on.';
  return (
    <Field label="Plugged in" validationMessage={problem} hint={!isLoading && found.length === 0 ? hint : undefined}>
      <Dropdown
        aria-label="Plugged in"
        placeholder={isLoading ? 'Looking…' : found.length > 0 ? 'Choose' : 'None found'}
        options={[...found.map((printer) => ({ value: printer.address, label: printer.name })), LOOK_AGAIN]}
        value={address}
        onChange={(chosen) => {
          // "Look again" matches no address and so starts a new search. For a real printer the
          // form takes over its address, and its name only if the name box is blank: a typed
          // "Kitchen" stays.
          const printer = found.find((one) => one.address === chosen);
          if (printer) onChoose(printer);
          else refresh();
        }}
      />
    </Field>
  );
}
