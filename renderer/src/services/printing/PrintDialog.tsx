/*
 * Shows a document beside a choice of printer and copies, then hands all three to `printCopies`.
 * Printers arrive in up to two rounds from `readPrinters`, by way of `usePrinters`, which also
 * holds the chosen name. A chosen name of null means a PDF throughout: it sets the label of the
 * main button and the value of the printer field. Sharing goes its own way: the document is
 * prepared first, and a second dialog beside this one shows the result.
 */
import { useId, useMemo, useState } from 'react';
import { Button, Field, Select, makeStyles, tokens } from '@fluentui/react-components';
import { ShareRegular } from '@fluentui/react-icons';
import { getSettings } from '#data/settings/settingsStore';
import { FormDialog } from '#kit/dialogs/FormDialog';
import { useTarget } from '#kit/dialogs/useTarget';
import { SpinButton } from '#kit/fields/SpinButton';
import { genericDocToDoc, type GenericDoc } from '#shared/printing/toPrintDoc';
import { MOST_COPIES, SAVE_AS_PDF, copiesOf, printCopies, printerChoices } from './copies';
import { DocumentPreview } from './previews';
import { listPrinters, listSystemPrinters } from './printingService';
import { ShareDialog } from './ShareDialog';
import { documentToShare, type Shared } from './sharing';
import { usePrinters } from './usePrinters';
import type { DialogState } from '#kit';

const useStyles = makeStyles({
  options: { display: 'grid', gridTemplateColumns: '2fr 1fr', gap: tokens.spacingHorizontalM },
  preview: {
    // The total, at the end of most receipts, is in sight.
    maxHeight: 'max(46cqb, 100cqb - 280px)',
    overflow: 'auto',
    padding: tokens.spacingVerticalM,
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: tokens.colorNeutralBackground3,
  },
});

/**
 * Yields a first list from the registered printers alone when one of them is the default, and then
 * the full list. Without such a default there is only one round, after the system has answered.
 */
async function* readPrinters() {
  const choices = (...lists: Parameters<typeof printerChoices>) => {
    const printers = printerChoices(...lists);
    // With no default among the printers this is null, the same value that stands for saving as
    // PDF.
    return { printers, byDefault: printers.find(({ isDefault }) => isDefault)?.name ?? null };
  };
  const registered = await listPrinters();
  // The system may take long to list its printers, and the chosen receipt printer doesn't need them.
  const first = choices(registered, []);
  if (first.byDefault !== null) yield first;
  // When the system's list fails it counts as empty, so the registered printers can still be
  // chosen.
  yield choices(registered, await listSystemPrinters().catch(() => []));
}

interface PrintDialogProps extends DialogState {
  doc?: GenericDoc;
}

/** Prints a stored document, a statement or a report, and offers to send it to somebody. */
export function PrintDialog({ open, onOpenChange, doc }: PrintDialogProps) {
  const styles = useStyles();
  const printerId = useId();
  const { printers, deviceName, choose } = usePrinters(open, readPrinters);
  // The settings are read once, when the dialog is mounted. A number typed later stays for as long
  // as the dialog is mounted, even if the settings change.
  const [copies, setCopies] = useState(() => copiesOf(getSettings().vals.copies));
  const { target: shared, show: showSharing, dialog: sharing } = useTarget<Shared>();
  // Undefined when a PDF is chosen, or when no listed printer has the chosen name. The preview
  // then doesn't take the form for a receipt printer.
  const printer = printers.find(({ name }) => name === deviceName);
  // Kept between renders, so that a new number of copies or another printer doesn't convert the
  // document again. The preview and the printing share this one result.
  const printDoc = useMemo(() => genericDocToDoc(doc), [doc]);

  const share = async (): Promise<void> => {
    const prepared = await documentToShare(doc);
    // When nothing was prepared, the second dialog stays closed.
    if (prepared) showSharing(prepared);
  };

  return (
    <>
      <FormDialog
        open={open}
        onOpenChange={onOpenChange}
        title={`Print ${doc?.docLabel || 'Document'}`}
        maxWidth={460}
        primaryLabel={deviceName === null ? 'Export PDF' : 'Print'}
        extraActions={
          <Button icon={<ShareRegular />} onClick={() => void share()}>
            Share
          </Button>
        }
        entered={null}
        // Printing can take a while. The dialog doesn't wait for it, and a toast tells how it went.
        onSubmit={() => void printCopies(printDoc, printer, copies)}
      >
        <div className={styles.options}>
          <Field label={{ children: 'Printer', htmlFor: printerId }}>
            <Select
              id={printerId}
              value={deviceName ?? SAVE_AS_PDF}
              onChange={(_, { value }) => choose(value === SAVE_AS_PDF ? null : value)}
            >
              {printers.map(({ name, isDefault }) => (
                <option key={name} value={name}>
                  {isDefault ? `${name} (Default)` : name}
                </option>
              ))}
              <option value={SAVE_AS_PDF}>{SAVE_AS_PDF}</option>
            </Select>
          </Field>
          <Field label="Copies">
            <SpinButton
              min={1}
              max={MOST_COPIES}
              step={1}
              value={copies}
              onChange={(_, { value, displayValue }) => setCopies(copiesOf(value ?? displayValue))}
            />
          </Field>
        </div>
        <div className={styles.preview}>
          <DocumentPreview doc={printDoc} onReceiptPrinter={printer?.registryPrinter !== undefined} />
        </div>
      </FormDialog>
      <ShareDialog {...shared} {...sharing} />
    </>
  );
}
