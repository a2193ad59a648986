/*
 * Draws the drawer of switches for entering bills from one table, ROWS, which holds the label and
 * hint of each setting. The state of a switch comes from the shared settings store, and a change
 * goes straight back there, so the drawer keeps nothing of its own and has nothing to save when it
 * closes.
 */
import { setSettings, useSettings } from '#data/settings/settingsStore';
import { DrawerSwitch, SwitchDrawer, type DialogState } from '#kit';
import type { ScreenSettings } from '#shared/settings/settings';

/**
 * Taken from the settings themselves. Since ROWS is a record over its keys, a setting that is
 * added there doesn't compile until it has a row here.
 */
type TxnEntry = ScreenSettings['txnEntry'];

interface TxnSettingsPaneProps extends DialogState {
  /** Whether the screen enters other documents too. The hints then say which switches are for sale invoices only. */
  amongOtherKinds: boolean;
}

/**
 * A row that is marked forInvoices needs a hint, because the note about sale invoices is put after
 * it. Without one the tip would begin with "undefined".
 */
interface SwitchRow {
  label: string;
  hint?: string;
  forInvoices?: true;
}

/** In the order of the drawer. */
const ROWS: Readonly<Record<keyof TxnEntry, SwitchRow>> = {
  smartBarcodeSearch: {
    label: 'Smart Barcode / Item Search',
    hint: 'Type a name or scan a code in the top box — matches add to the table instantly',
  },
  focusBarcodeAfterAdd: {
    label: 'Auto Focus Barcode Box',
    hint: 'Keep the cursor ready for the next scan after an item is added',
  },
  quantityFirst: {
    label: 'Quantity Before Item',
    hint: '3 and Enter count the next item. If off, they count the item before it. Asked when it first matters',
  },
  shortCodes: {
    label: 'Short Item Codes',
    hint: '3 and Enter always mean the item with the code 3. If off, they are a quantity. Asked when it first matters',
  },
  moneyFirst: {
    label: 'Money Before Its Key',
    hint: '500 and the key for the payment are money. If off, they are a quantity. Asked when it first matters',
  },
  soundOnScan: { label: 'Sound on Scan', hint: 'Play a beep when an item is matched' },
  showItemImages: { label: 'Show Item Images', hint: 'Show the image column in the item table' },
  confirmBeforeDeleteRow: { label: 'Confirm Before Deleting Row' },
  autoPrintOnSave: { label: 'Auto Print After Save', hint: 'Print the invoice automatically once it is saved' },
  showLowStockDialog: {
    label: 'Show Low Stock Dialog',
    hint: 'Warn when an item added to the sale is running low on stock',
  },
  itemWiseTax: {
    label: 'Item Wise Tax',
    hint: 'Add a separate tax rate to each item instead of one tax for the whole invoice',
    forInvoices: true,
  },
  itemWiseDiscount: {
    label: 'Item Wise Discount',
    hint: 'Add a separate discount % to each item instead of one discount for the whole invoice',
    forInvoices: true,
  },
};

/**
 * Object.keys gives plain strings in the order of writing, so moving a row in ROWS moves its
 * switch.
 */
const KEYS = Object.keys(ROWS) as (keyof TxnEntry)[];

/** The switches that say how bills are entered. Each takes effect at once. */
export function TxnSettingsPane({ onOpenChange, amongOtherKinds }: TxnSettingsPaneProps) {
  const { txnEntry } = useSettings();
  return (
    <SwitchDrawer onClose={() => onOpenChange(false)} title="Invoice Settings">
      {KEYS.map((key) => {
        // A setting that is missing counts as off, since the switch compares with true. A change
        // hands over just the one key that was switched, under txnEntry.
        const { label, hint, forInvoices } = ROWS[key];
        return (
          <DrawerSwitch
            key={key}
            label={label}
            tip={forInvoices && amongOtherKinds ? `${hint} (Sale Invoice only)` : hint}
            checked={txnEntry[key] === true}
            onChange={(isOn) => setSettings({ txnEntry: { [key]: isOn } })}
          />
        );
      })}
    </SwitchDrawer>
  );
}
