/*
 * Lets the user rename the transaction types. Typed names are kept as a draft and laid over the
 * stored names on each render, then saved together on submit.
 */
import { Field, Input, makeStyles, tokens } from '@fluentui/react-components';
import { saveSettings, useSettings } from '#data/settings/settingsStore';
import { FormDialog, useFreshForm, type DialogState } from '#kit';
import { changesOf } from '#shared/records/changes';
import type { TxnNameKey } from '#shared/settings/settings';

/**
 * The order here fills the two-column grid row by row, so Sale stands beside Purchase. The labels
 * stay fixed whatever the names are changed to.
 */
const FIELDS: readonly { key: TxnNameKey; label: string }[] = [
  { key: 'sale', label: 'Sale' },
  { key: 'purchase', label: 'Purchase' },
  { key: 'saleReturn', label: 'Sale Return' },
  { key: 'purchaseReturn', label: 'Purchase Return' },
  { key: 'paymentIn', label: 'Payment In' },
  { key: 'paymentOut', label: 'Payment Out' },
  { key: 'estimate', label: 'Estimate' },
  { key: 'proforma', label: 'Proforma Invoice' },
  { key: 'challan', label: 'Delivery Challan' },
];

const useStyles = makeStyles({
  grid: {
    display: 'grid',
    gridTemplateColumns: '1fr 1fr',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL}`,
    maxHeight: '360px',
    overflowY: 'auto',
    '& .fui-Input': { minWidth: 0 },
  },
});

export function ChangeTransactionNamesDialog(frame: DialogState) {
  const styles = useStyles();
  const stored = useSettings().txnNames;
  // `of` is the set of stored names that the draft started from, so comparing the two yields just
  // the names typed here. Each keystroke writes the merged names and the current stored set
  // together, which keeps that comparison valid.
  const [edit, change] = useFreshForm(frame.open, () => ({ of: stored, names: stored }));
  // What another window saves meanwhile stays, but for the names that are typed here.
  const names = { ...stored, ...changesOf(edit.of, edit.names) };
  // `entered` gets one item per field: false where the name equals the stored one, otherwise the
  // typed name. Typing a name back to its stored value therefore no longer counts as a change.
  return (
    <FormDialog
      {...frame}
      title="Change Transaction Names"
      primaryLabel="Save"
      entered={FIELDS.map(({ key }) => names[key] !== stored[key] && names[key])}
      onSubmit={() => saveSettings({ txnNames: names })}
    >
      <div className={styles.grid}>
        {FIELDS.map(({ key, label }) => (
          <Field key={key} label={label}>
            <Input
              value={names[key]}
              onChange={(_, { value }) => change({ of: stored, names: { ...names, [key]: value } })}
            />
          </Field>
        ))}
      </div>
    </FormDialog>
  );
}
