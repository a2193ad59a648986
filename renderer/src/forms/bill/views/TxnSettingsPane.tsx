import {
  Button,
  DrawerBody,
  DrawerHeader,
  DrawerHeaderTitle,
  OverlayDrawer,
  Switch,
  Tooltip,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { DismissRegular, InfoRegular } from '@fluentui/react-icons';
import type { ScreenSettings } from '#shared/settings/settings';

type TxnEntry = ScreenSettings['txnEntry'];

interface TxnSettingsPaneProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  settings: TxnEntry;
  onChange: (settings: TxnEntry) => void;
  /** Among other kinds of document, the hints say which switches count for sale invoices alone. */
  amongOtherKinds: boolean;
}

const ROWS: readonly { key: keyof TxnEntry; label: string; hint?: string; forInvoices?: true }[] = [
  {
    key: 'smartBarcodeSearch',
    label: 'Smart Barcode / Item Search',
    hint: 'Type a name or scan a code in the top box — matches add to the table instantly',
  },
  {
    key: 'focusBarcodeAfterAdd',
    label: 'Auto Focus Barcode Box',
    hint: 'Keep the cursor ready for the next scan after an item is added',
  },
  { key: 'soundOnScan', label: 'Sound on Scan', hint: 'Play a beep when an item is matched' },
  { key: 'showItemImages', label: 'Show Item Images', hint: 'Show the image column in the item table' },
  { key: 'confirmBeforeDeleteRow', label: 'Confirm Before Deleting Row' },
  { key: 'autoPrintOnSave', label: 'Auto Print After Save', hint: 'Print the invoice automatically once it is saved' },
  {
    key: 'showLowStockDialog',
    label: 'Show Low Stock Dialog',
    hint: 'Warn when an item added to the sale is running low on stock',
  },
  {
    key: 'itemWiseTax',
    label: 'Item Wise Tax',
    hint: 'Add a separate tax rate to each item instead of one tax for the whole invoice',
    forInvoices: true,
  },
  {
    key: 'itemWiseDiscount',
    label: 'Item Wise Discount',
    hint: 'Add a separate discount % to each item instead of one discount for the whole invoice',
    forInvoices: true,
  },
];

const useStyles = makeStyles({
  drawer: { width: '340px', maxWidth: '100vw' },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    minHeight: '52px',
    borderBottom: `1px solid ${tokens.colorNeutralStroke2}`,
    ':last-child': { borderBottom: 'none' },
  },
  label: { cursor: 'pointer' },
  switch: { marginInlineStart: 'auto' },
  hint: { display: 'inline-flex', color: tokens.colorNeutralForeground3, fontSize: '16px' },
});

/** How bills are entered. Each switch counts at once. */
export function TxnSettingsPane({ open, onOpenChange, settings, onChange, amongOtherKinds }: TxnSettingsPaneProps) {
  const styles = useStyles();
  return (
    <OverlayDrawer
      position="end"
      className={styles.drawer}
      open={open}
      onOpenChange={(_, data) => onOpenChange(data.open)}
    >
      <DrawerHeader>
        <DrawerHeaderTitle
          action={
            <Button
              appearance="subtle"
              icon={<DismissRegular />}
              aria-label="Close"
              onClick={() => onOpenChange(false)}
            />
          }
        >
          Invoice Settings
        </DrawerHeaderTitle>
      </DrawerHeader>
      <DrawerBody>
        {ROWS.map(({ key, label, hint, forInvoices }) => (
          <div key={key} className={styles.row}>
            <label htmlFor={`txn-${key}`} className={styles.label}>
              {label}
            </label>
            {hint && (
              <Tooltip
                content={forInvoices && amongOtherKinds ? `${hint} (Sale Invoice only)` : hint}
                relationship="description"
              >
                <span className={styles.hint} tabIndex={0}>
                  <InfoRegular />
                </span>
              </Tooltip>
            )}
            <Switch
              className={styles.switch}
              id={`txn-${key}`}
              checked={settings[key] === true}
              onChange={(_, { checked }) => onChange({ ...settings, [key]: checked })}
            />
          </div>
        ))}
      </DrawerBody>
    </OverlayDrawer>
  );
}
