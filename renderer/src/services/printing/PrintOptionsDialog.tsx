/*
 * Lets the user set paper, orientation and printer for a list, with a live first page beside the
 * fields. Opening the dialog takes the rows from the source; from these come the fitting
 * orientation, the preview and the count of records. The page size and the orientation each have a
 * default that holds until the user picks something, and a change to either builds the preview
 * again. Submitting passes the source itself to `printGridReport`, together with the options. A
 * null `deviceName` stands for saving as PDF, as it does in the printer field.
 */
import { useEffect, useMemo, useState } from 'react';
import { Field, Select, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useSettings } from '#data/settings/settingsStore';
import { FormDialog } from '#kit/dialogs/FormDialog';
import { rowsOf } from '#kit/grid/gridModel';
import type { GridContent } from '#kit/lists/TxnListToolbar';
import { ORIENTATIONS, PAGE_SIZE_GROUPS, getPageSize, paperOf, type Orientation } from '#shared/printing/pageSizes';
import type { SystemPrinter } from '#shared/printing/printers';
import { counted } from '#shared/rules/counted';
import { SAVE_AS_PDF } from './copies';
import { buildFirstPageHtml, orientationOf, printGridReport } from './gridReport';
import { getEffectiveDefaultPrinter, listSystemPrinters } from './printingService';
import { SheetPreview } from './SheetPreview';
import { usePrinters } from './usePrinters';
import type { DialogState } from '#kit';

const useStyles = makeStyles({
  columns: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalXL },
  column: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  fields: { flex: '1 1 240px', gap: tokens.spacingVerticalM, '& select': { minWidth: 0, textOverflow: 'ellipsis' } },
  preview: { flex: '2 1 380px', gap: tokens.spacingVerticalXS },
  quiet: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
});

/** Prints a list: asks for the paper and the printer, and shows the first page. The paper stays chosen between openings. */
export function PrintOptionsDialog(props: GridContent & DialogState) {
  const { title, columns, rows: source, figures, open, onOpenChange } = props;
  const styles = useStyles();
  // Undefined until the user picks a size, so the size from the settings applies and follows a
  // change there. A pick outranks the settings until the dialog is unmounted.
  const [chosenSize, setPageSize] = useState<string>();
  const { regPageSize } = useSettings().print;
  const { value: pageSize, label: paperName } = getPageSize(chosenSize ?? regPageSize);
  const { printers, deviceName, choose } = usePrinters(open, readPrinters);
  // A closed dialog takes no rows, which spares the work on a long list. Undefined means closed,
  // while an empty array is an open dialog with nothing to print.
  const rows = useMemo(() => (open ? rowsOf(source) : undefined), [open, source]);
  const [chosenOrientation, setOrientation] = useState<Orientation>();
  // Worked out again for each page size, since a list that needs landscape on narrow paper may fit
  // upright on wider paper.
  const fitting = useMemo(
    () => (rows ? orientationOf({ title, columns, rows }, pageSize) : 'portrait'),
    [title, columns, rows, pageSize],
  );
  // The user's pick wins, even after the page size changes. If the rows fit landscape and the user
  // picked portrait, it stays portrait.
  const orientation = chosenOrientation ?? fitting;
  const [firstPage, setFirstPage] = useState('');

  // Builds the first page anew whenever the list or the paper changes, and empties the preview
  // once the dialog closes. Until a new page is ready, the former one stays in sight.
  useEffect(() => {
    if (!rows) return setFirstPage('');
    // Each run has its own flag. If the user goes from one size to another quickly, the slower
    // build of the first may end last, and without the flag it would replace the newer page.
    let isCurrent = true;
    void buildFirstPageHtml({ title, columns, rows, figures }, orientation, pageSize).then(
      (html) => isCurrent && setFirstPage(html),
    );
    // Runs before the next build starts and when the dialog is unmounted, so a late page is
    // dropped.
    return () => {
      isCurrent = false;
    };
  }, [title, columns, rows, figures, orientation, pageSize]);

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Print — ${title}`}
      maxWidth={900}
      primaryLabel="Print"
      entered={null}
      // Printing can take a while. The list can be used meanwhile, so the dialog doesn't wait for it.
      onSubmit={() => void printGridReport(title, columns, source, { orientation, pageSize, deviceName }, figures)}
    >
      <div className={styles.columns}>
        <div className={mergeClasses(styles.column, styles.fields)}>
          <Field label="Orientation">
            <Select
              value={orientation}
              onChange={(_, { value }) => setOrientation(value === 'landscape' ? value : 'portrait')}
            >
              {ORIENTATIONS.map(optionOf)}
            </Select>
          </Field>
          <Field label="Page size">
            <Select value={pageSize} onChange={(_, { value }) => setPageSize(value)}>
              {PAGE_SIZE_GROUPS.map(({ group, sizes }) => (
                <optgroup key={group} label={group}>
                  {sizes.map(optionOf)}
                </optgroup>
              ))}
            </Select>
          </Field>
          {printers.length > 0 && (
            <Field label="Printer">
              <Select
                value={deviceName ?? SAVE_AS_PDF}
                onChange={(_, { value }) => choose(value === SAVE_AS_PDF ? null : value)}
              >
                {printerOptions(printers, deviceName).map(optionOf)}
                <option value={SAVE_AS_PDF}>{SAVE_AS_PDF}</option>
              </Select>
            </Field>
          )}
          {rows && (
            <span className={styles.quiet}>
              {counted(rows.length, 'record')} will be printed in a tabular layout on {paperName} ({orientation}),
              exactly as shown in the preview.
            </span>
          )}
        </div>
        <div className={mergeClasses(styles.column, styles.preview)}>
          <span className={styles.quiet}>
            Preview — first page ({paperName}, {orientation})
          </span>
          <SheetPreview html={firstPage} paper={paperOf(pageSize, orientation)} />
        </div>
      </div>
    </FormDialog>
  );
}

interface Choice {
  value: string;
  label: string;
}

/**
 * Serves orientations, page sizes and printers alike. The value is also the key, so it must be
 * unique within its list.
 */
const optionOf = ({ value, label }: Choice) => (
  <option key={value} value={value}>
    {label}
  </option>
);

/** The settings may name a printer that the system doesn't list. It shows as chosen all the same. */
function printerOptions(printers: readonly SystemPrinter[], chosen: string | null): Choice[] {
  // The value is the name that printing needs; the label prefers the display name, and falls back
  // to the name when that is empty.
  const listed = printers.map(({ name, displayName, isDefault }) => ({
    value: name,
    label: `${displayName || name}${isDefault ? ' (Default)' : ''}`,
  }));
  // Null needs no entry here, because the field adds the PDF option itself. With A and B listed
  // and C chosen, the result is C, A, B; without C the field would have no option for its value.
  if (chosen === null || listed.some(({ value }) => value === chosen)) return listed;
  return [{ value: chosen, label: chosen }, ...listed];
}

async function* readPrinters() {
  // Both are asked at once, and the list appears when both have answered. With printers A and B
  // and no default, A is chosen; a default of C is kept though it isn't listed; with no printers
  // the choice is null, a PDF.
  const [printers, byDefault] = await Promise.all([listSystemPrinters(), getEffectiveDefaultPrinter()]);
  // Without any printers the field is hidden, and the user couldn't replace a printer that no longer exists.
  yield { printers, byDefault: printers[0] ? (byDefault ?? printers[0].name) : null };
}
