/*
 * Lets the user enter an item's batches, its serial numbers or one of its dates in dialogs.
 * Batches and serial numbers share one row editor, and a constant for each sets its wording and
 * whether rows have a quantity. The rows being typed stay in the dialog's own form state, and the
 * caller gets them through onSave only when the form is submitted. Rules about the rows
 * themselves, such as splitting a pasted list or adding up quantities, come from stockRows.
 */
import type { KeyboardEvent } from 'react';
import { Button, Field, Input, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { formatNum, getItemById, useFromBooks } from '#data/books';
import {
  ActionDialog,
  DecimalBox,
  FormDialog,
  RemoveRowButton,
  passesFocusOn,
  useFreshForm,
  useResponsiveLayout,
  type DialogState,
} from '#kit';
import { TAKES_SCANS } from '#services/scanning';
import { dbDateToDisplay, displayDateToDb, type DayOfMonth } from '#shared/rules/dates';
import { EMPTY_STOCK_ROW, numbered, totalQty, withPastedList, type StockRow } from './stockRows';

interface RowsDialogProps extends DialogState {
  rows: readonly StockRow[];
  onSave: (rows: StockRow[]) => void;
  /** The stored item whose batches they are. */
  itemId?: number;
}

const BATCHES = {
  title: 'Add Stock - Batches',
  caption: 'Batch Number',
  placeholder: 'e.g. B-2231',
  remove: 'Remove batch',
  hasQty: true,
};
/**
 * Without quantities the second column, the total and the notice go, and Enter moves on to a new
 * row instead.
 */
const SERIALS: typeof BATCHES = {
  title: 'Add Stock - Serial Numbers',
  caption: 'Serial Number',
  placeholder: 'e.g. SN-000123',
  remove: 'Remove serial number',
  hasQty: false,
};
const QTY_CAPTION = 'Opening Qty';

export const ItemBatchesDialog = (props: RowsDialogProps) => <RowsDialog {...props} kind={BATCHES} />;
export const ItemSerialsDialog = (props: RowsDialogProps) => <RowsDialog {...props} kind={SERIALS} />;

const useStyles = makeStyles({
  rows: { display: 'grid', gap: tokens.spacingHorizontalS },
  row: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 1fr) 32px',
    gap: tokens.spacingHorizontalS,
    alignItems: 'start',
  },
  withQty: { gridTemplateColumns: 'minmax(0, 1fr) 130px 32px' },
  underLabel: { gridColumn: 1 },
  removeBesideLabel: { gridColumn: 2, gridRow: 1, marginTop: tokens.spacingVerticalXXL },
  captions: { color: tokens.colorNeutralForeground2, fontWeight: tokens.fontWeightSemibold },
  box: { minWidth: 0 },
  notice: { textAlign: 'end', color: tokens.colorNeutralForeground2 },
  foot: { display: 'flex', justifyContent: 'space-between', alignItems: 'center' },
});

function RowsDialog(props: RowsDialogProps & { kind: typeof BATCHES }) {
  const { kind, rows: given, onSave, itemId, ...frame } = props;
  const styles = useStyles();
  // Only rows with a quantity are stacked on a phone. A serial number has one box and its button,
  // which fit side by side.
  const isStacked = useResponsiveLayout().layout === 'phone' && kind.hasQty;
  // An empty list opens with one blank row, so that there is a box to type in. No row has the
  // index -1, so none asks for the focus at first.
  const [{ rows, added }, change] = useFreshForm(frame.open, () => ({
    rows: given.length > 0 ? given : [EMPTY_STOCK_ROW],
    /** The row that was added last, which takes the focus. */
    added: -1,
  }));
  // Undefined when no stored item is found. The notice then speaks of an opening quantity instead
  // of saying that batches are labels.
  const stock = useFromBooks(() => getItemById(itemId)?.stock, [itemId], 'items');
  // The three columns of withQty come last and so replace the two of row. A stacked row keeps two,
  // with the quantity under the number and the button beside it.
  const rowStyle = mergeClasses(styles.row, kind.hasQty && !isStacked && styles.withQty);

  // Answers a new array and leaves the old rows as they are. The caller still has to hand it to
  // change.
  const edit = (place: number, part: Partial<StockRow>) =>
    rows.map((row, index) => (index === place ? { ...row, ...part } : row));
  // Takes the rows as an argument because a pasted list isn't in the state yet. The blank row's
  // index equals the old length: after three rows it is 3, and that row takes the focus.
  const addAfter = (before: readonly StockRow[]): void =>
    change({ rows: [...before, EMPTY_STOCK_ROW], added: before.length });
  const add = (): void => addAfter(rows);
  // The last remaining row stays, so the dialog never runs out of boxes.
  const remove = (place: number): void =>
    change({ rows: rows.length > 1 ? rows.filter((_, index) => index !== place) : rows });
  // Serial numbers are scanned one after another, and each scan ends in Enter.
  const goOnScanning = (event: KeyboardEvent, place: number): void => {
    // In a batch row Enter is left to the dialog, since a quantity is still to be typed.
    if (event.key !== 'Enter' || kind.hasQty) return;
    // Stops every Enter in a serial number, also one that adds no row, so that handlers further up
    // don't act on a scan.
    event.stopPropagation();
    // Only a filled last row gets a successor. With two rows, Enter in the first adds nothing, and
    // Enter in a blank second one doesn't pile up blanks.
    if (place === rows.length - 1 && rows[place]?.number.trim()) add();
  };
  const save = (): boolean => {
    // Drops the blank row that scanning or pasting leaves at the end.
    onSave(numbered(rows));
    return true;
  };

  return (
    <FormDialog
      {...frame}
      title={kind.title}
      maxWidth={480}
      primaryLabel="Save"
      entered={rows.filter(({ number, qty }) => number || qty)}
      onSubmit={save}
    >
      <div className={styles.rows}>
        {!isStacked && (
          <div className={mergeClasses(rowStyle, styles.captions)}>
            <span>{kind.caption}</span>
            {kind.hasQty && <span>{QTY_CAPTION}</span>}
          </div>
        )}
        {rows.map((row, place) => (
          <div key={place} ref={passesFocusOn} className={rowStyle}>
            <Field label={isStacked ? kind.caption : undefined}>
              <Input
                {...TAKES_SCANS}
                className={styles.box}
                aria-label={kind.caption}
                autoComplete="off"
                autoFocus={place === added}
                placeholder={kind.placeholder}
                value={row.number}
                onChange={(_, { value }) => change({ rows: edit(place, { number: value }) })}
                onKeyDown={(event) => goOnScanning(event, place)}
                onPaste={(event) => {
                  // Pasting the lines A and B into a single blank row gives the rows A and B, as
                  // the blank one is dropped. A row that already has a number stays, with the list
                  // after it.
                  const listed = withPastedList(rows, place, event.clipboardData.getData('text'));
                  if (!listed) return;
                  // Otherwise the browser would also put the whole text into this box.
                  event.preventDefault();
                  addAfter(listed);
                }}
              />
            </Field>
            {kind.hasQty && (
              <Field label={isStacked ? QTY_CAPTION : undefined} className={isStacked ? styles.underLabel : undefined}>
                <DecimalBox
                  aria-label={QTY_CAPTION}
                  value={row.qty}
                  onType={(qty) => change({ rows: edit(place, { qty }) })}
                />
              </Field>
            )}
            <RemoveRowButton
              label={kind.remove}
              className={isStacked ? styles.removeBesideLabel : undefined}
              onRemove={() => remove(place)}
            />
          </div>
        ))}
      </div>
      <div className={styles.foot}>
        <Button appearance="subtle" icon={<AddRegular />} onClick={add}>
          Add Row
        </Button>
        {kind.hasQty && (
          <strong>
            Total {totalQty(rows)}
            {stock !== undefined && ` · In stock ${formatNum(stock)}`}
          </strong>
        )}
      </div>
      {kind.hasQty && (
        <span className={styles.notice}>
          {stock === undefined
            ? 'The total becomes the opening quantity.'
            : 'Batches are labels. Only bills, sales and "Adjust Stock" change the stock.'}
        </span>
      )}
    </FormDialog>
  );
}

interface ItemDateDialogProps extends DialogState {
  label: string;
  /** The day that a month on the packet stands for. */
  dayOfMonth: DayOfMonth;
  /** An ISO date, or empty. */
  value: string;
  onSave: (date: string) => void;
}

/**
 * The date comes and goes in its stored form and is shown in the display form between. A missing
 * date is converted as an empty text.
 */
export const ItemDateDialog = ({ label, dayOfMonth, value, onSave, ...frame }: ItemDateDialogProps) => (
  <ActionDialog
    {...frame}
    title={`Add Stock - ${label}`}
    maxWidth={420}
    primaryLabel="Save"
    noSuccess
    fields={[{ key: 'date', label, type: 'date', dayOfMonth, span: 2, value: dbDateToDisplay(value) }]}
    onSubmit={({ date = '' }) => onSave(displayDateToDb(date))}
  />
);
