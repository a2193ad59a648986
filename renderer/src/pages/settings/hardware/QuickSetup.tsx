/*
 * Shows, for receipts, invoices and reports, which printer is in use, and turns each choice into a
 * change of settings. Two sources are combined: registered receipt printers, one of which may be
 * the default, and the system's printers, of which one serves for pages. With no receipt printer
 * registered, receipts are offered the system's printers instead. Invoices either follow the
 * receipts or go onto pages, and then they share their printer with the reports.
 */
import { makeStyles } from '@fluentui/react-components';
import { setDefaultTemplate, useSettings } from '#data/settings/settingsStore';
import { isDesktopBuild } from '#device/build';
import { Dropdown } from '#kit';
import { pagePrinterOf } from '#services/printing';
import type { RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import { Card, Entries, Entry } from '../parts/layout';
import { LOOK_AGAIN } from './parts';
import { sendReceiptsTo, setAsDefault } from './printerActions';

/**
 * Both lists and the refreshing belong to the parent; only the settings are read here.
 */
interface QuickSetupProps {
  receiptPrinters: readonly RegistryPrinter[];
  /** Undefined until the system has listed them. */
  systemPrinters: readonly SystemPrinter[] | undefined;
  onChange: () => void;
  /** Leads to the form for a new receipt printer. */
  onAdd: () => void;
  /** Lists the system's printers anew. */
  onLookAgain: () => void;
}

/** What prints where at the moment, and the one place to change it. */
export function QuickSetup({ receiptPrinters, systemPrinters, onChange, onAdd, onLookAgain }: QuickSetupProps) {
  const { checks, print } = useSettings();
  const forReceipts = receiptPrinters.find(({ isDefault }) => isDefault);
  const forPages = pagePrinterOf(systemPrinters);
  // Null means no page printer is chosen, and the label then depends on the build.
  const pages = forPages === null ? NO_PRINTER : nameOf(forPages, systemPrinters);
  const onPage = `on ${print.regPageSize}`;
  const layout = checks.pr_regDefault ? onPage : AS_RECEIPT;
  // Serves as both value and label when there are no system printers to list for invoices on
  // pages.
  const nowhere = `${pages} · ${onPage}`;
  // The value is the system's own name, and the display name is only for reading.
  const ofSystem = (systemPrinters ?? []).map(({ name, displayName }) => ({ value: name, label: displayName || name }));
  // The chosen printer may be missing from the list, or the list may not be there yet. It is added
  // so that the dropdowns have an option for their current value.
  if (forPages !== null && !ofSystem.some(({ value }) => value === forPages))
    ofSystem.push({ value: forPages, label: pages });

  // The value is either the id of a registered printer or, if there are none, the name of a system
  // printer. The default flag comes from the list, so the list is read again after a registered
  // one is chosen.
  const chooseReceiptPrinter = (id: string): void => {
    // Opens the way to the form and changes no setting, so the dropdown keeps its value.
    if (id === ADD_PRINTER.value) return onAdd();
    const chosen = receiptPrinters.find((printer) => printer.id === id);
    if (chosen) void sendReceiptsTo(chosen).then(onChange);
    else void setAsDefault(id);
  };
  // The template decides between receipt and page. Choosing a page printer here changes it for the
  // reports too, as both call `setAsDefault`.
  const chooseInvoicePrinter = (chosen: string): void => {
    setDefaultTemplate(chosen === AS_RECEIPT ? 'thermal' : 'regular');
    // Skips the write if the printer stays the same, and for the two values that name no printer,
    // `AS_RECEIPT` and `nowhere`.
    if (chosen !== forPages && ofSystem.some(({ value }) => value === chosen)) void setAsDefault(chosen);
  };
  return (
    <Card title="Printer Quick Setup" note="What prints where now. To change it, choose another printer.">
      <Entries>
        <Printed
          what="Receipts"
          when="After each sale at the checkout"
          // Two receipt printers may have one name.
          choices={[
            ...(receiptPrinters.length > 0
              ? receiptPrinters.map(({ id, name, address }) => ({ value: id, label: `${name} · ${address}` }))
              : ofSystem.map(({ value, label }) => ({ value, label: `${label} · ${layout}` }))),
            ADD_PRINTER,
          ]}
          value={forReceipts?.id ?? forPages ?? pages}
          onChoose={chooseReceiptPrinter}
        />
        <Printed
          what="Invoices"
          when="What you save or print in the office"
          choices={[
            { value: AS_RECEIPT, label: `${forReceipts?.name ?? pages} · ${AS_RECEIPT}` },
            ...(ofSystem.length > 0
              ? ofSystem.map(({ value, label }) => ({ value, label: `${label} · ${onPage}` }))
              : [{ value: nowhere, label: nowhere }]),
          ]}
          value={checks.pr_regDefault ? (forPages ?? nowhere) : AS_RECEIPT}
          onChoose={chooseInvoicePrinter}
        />
        <Printed
          what="Reports"
          when="With lists, labels, and invoices that print on pages"
          choices={[...ofSystem, LOOK_AGAIN]}
          value={forPages ?? pages}
          onChoose={(name) => (name === LOOK_AGAIN.value ? onLookAgain() : void setAsDefault(name))}
        />
      </Entries>
    </Card>
  );
}

/**
 * Both the value of the option and part of its label.
 */
const AS_RECEIPT = 'as a receipt';
const ADD_PRINTER = { value: 'add', label: 'Add a receipt printer…' };
const NO_PRINTER = isDesktopBuild() ? 'No printer chosen' : 'Print dialog';

/**
 * "Not found" is said only once the list is there. A printer 'Office' that is missing from it
 * shows as "Office (not found)", but as plain "Office" while the list is undefined.
 */
function nameOf(printer: string, listed: readonly SystemPrinter[] | undefined): string {
  const found = listed?.find(({ name }) => name === printer);
  return found || !listed ? found?.displayName || printer : `${printer} (not found)`;
}

const useStyles = makeStyles({ choice: { width: '300px', maxWidth: '100%' } });

/**
 * `value` is matched against the values in `choices`, not their labels.
 */
interface PrintedProps {
  what: string;
  when: string;
  choices: { value: string; label: string }[];
  value: string;
  onChoose: (value: string) => void;
}

const Printed = ({ what, when, choices, value, onChoose }: PrintedProps) => (
  <Entry name={what} sub={when}>
    <Dropdown aria-label={what} className={useStyles().choice} options={choices} value={value} onChange={onChoose} />
  </Entry>
);
