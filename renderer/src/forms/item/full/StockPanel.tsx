/*
 * Draws the opening quantity of the item form, with buttons for the batches, serial numbers and
 * dates that the settings track. The form's state decides whether the quantity can be typed and
 * what hint stands with it. A click only passes the dialog's key to onOpen, and nothing is changed
 * here.
 */
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import type { ItemSetting } from '#data/settings/itemSettings';
import { useResponsiveLayout } from '#kit';
import { dbDateToDisplay } from '#shared/rules/dates';
import { FormBox, type OpenForm } from './FormBox';
import { lockOf, type ItemFormState } from './itemForm';

export type StockDialog = 'batches' | 'serials' | 'expiryDate' | 'mfgDate';

const BUTTONS: readonly { label: string; setting: ItemSetting; opens: StockDialog }[] = [
  { label: 'Batch', setting: 'mrpBatchTracking', opens: 'batches' },
  { label: 'Serial No', setting: 'serialTracking', opens: 'serials' },
  { label: 'Exp', setting: 'expiryTracking', opens: 'expiryDate' },
  { label: 'Mfg', setting: 'mfgTracking', opens: 'mfgDate' },
];

const useStyles = makeStyles({
  panel: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(min(210px, 100%), 1fr))',
    gap: tokens.spacingHorizontalM,
  },
  wide: { gridColumn: '1 / -1' },
  buttons: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalXS },
  button: { minWidth: 0 },
});

export function StockPanel({ of, onOpen }: { of: OpenForm; onOpen: (dialog: StockDialog) => void }) {
  const { form, settings } = of;
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  // The lock is both a flag and a text: undefined leaves the box open, and a reason closes it and
  // takes the place of the dates in the hint.
  const lock = lockOf(form, settings.mrpBatchTracking);
  const shown = BUTTONS.filter(({ setting }) => settings[setting]);
  // False when nothing is tracked. The box then keeps its normal width and gets no content after
  // it. On a phone the buttons stand below the box instead of inside it.
  const buttons = shown.length > 0 && (
    <div className={styles.buttons}>
      {shown.map(({ label, opens }) => (
        <Button key={opens} size={isPhone ? 'medium' : 'small'} className={styles.button} onClick={() => onOpen(opens)}>
          {label}
        </Button>
      ))}
    </div>
  );
  return (
    <div className={styles.panel}>
      <FormBox
        of={of}
        field="stock"
        isAmount
        isSigned
        label="Opening Quantity"
        required
        readOnly={lock !== undefined}
        hint={lock ?? (datesOf(form) || undefined)}
        className={buttons ? styles.wide : undefined}
        contentAfter={isPhone || !buttons ? undefined : buttons}
      />
      {isPhone && buttons}
    </div>
  );
}

/**
 * A missing date drops out with its separator. With neither date this gives an empty text, which
 * the caller turns into no hint.
 */
const datesOf = ({ expiryDate, mfgDate }: ItemFormState): string =>
  [expiryDate && `Exp ${dbDateToDisplay(expiryDate)}`, mfgDate && `Mfg ${dbDateToDisplay(mfgDate)}`]
    .filter(Boolean)
    .join(' · ');
