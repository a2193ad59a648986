/*
 * Two dialogs, one for a tax rate and one for a tax group, that add an entry or change an existing
 * one. An entry given as editing fills the form and lends its id; without one, a new id is made
 * from the clock. On submit, withEntry puts the result into the current list, and that list is
 * stored as a whole. The rate dialog leaves its fields to ActionDialog, while the group dialog
 * keeps its own form state and draws its inputs itself.
 */
import { Checkbox, Field, Input, makeStyles } from '@fluentui/react-components';
import { toggled } from '#basics/toggled';
import { saveSettings, useSettings } from '#data/settings/settingsStore';
import {
  ActionDialog,
  FormDialog,
  type ActionDialogField,
  type FieldValues,
  useFreshForm,
  type DialogState,
} from '#kit';
import { Caption } from '#kit/page/cards';
import { TAX_TYPES, type TaxGroup, type TaxRate } from '#shared/settings/settings';
import { withEntry } from '#shared/records/changes';
import { combinedRate } from './taxLists';

// A new entry gets its id when its dialog opens, so that trying again after a failed save doesn't add it twice.

const useStyles = makeStyles({
  members: { display: 'grid', margin: 0, padding: 0, border: 'none', overflowWrap: 'anywhere' },
  heading: { padding: 0 },
});

export function TaxRateDialog({ editing, ...frame }: DialogState & { editing: TaxRate | undefined }) {
  const { taxRates } = useSettings();
  // Only the id is held here. The values of the fields arrive in save when the form is submitted.
  const [{ id }] = useFreshForm(frame.open, () => ({ id: editing?.id ?? `rate_${Date.now()}` }));
  const save = ({ name = '', rate, type: chosen }: FieldValues): Promise<void> => {
    // Looking the value up in TAX_TYPES narrows it to a type that a rate may have. Anything that
    // isn't in the list becomes 'GST'.
    const type = TAX_TYPES.find((one) => one === chosen) ?? 'GST';
    // withEntry also gets the rate as it was when opened, so that only the fields changed here
    // replace those in the list. If another window renames the rate meanwhile and only the
    // percentage is changed here, the new name stays.
    return saveSettings({
      taxRates: withEntry(taxRates, { id, name: name.trim(), rate: Number(rate), type }, editing),
    });
  };
  return (
    <ActionDialog
      {...frame}
      noSuccess
      title={editing ? 'Edit Tax Rate' : 'Add Tax Rate'}
      primaryLabel="Save"
      maxWidth={420}
      fields={rateFields(editing)}
      onSubmit={save}
    />
  );
}

/**
 * The rate goes in as text and is turned back into a number in save. A stored 0 becomes '0', so it
 * fills the required field rather than leaving it empty.
 */
const rateFields = (editing: TaxRate | undefined): ActionDialogField[] => [
  { key: 'name', label: 'Name', required: true, span: 2, placeholder: 'e.g. GST @ 5%', value: editing?.name },
  {
    key: 'rate',
    label: 'Rate (%)',
    type: 'number',
    sign: '%',
    required: true,
    missing: 'Rate is required',
    invalid: 'Enter a valid rate',
    span: 2,
    value: editing?.rate.toString(),
  },
  { key: 'type', label: 'Type', type: 'select', options: TAX_TYPES, span: 2, value: editing?.type ?? 'GST' },
];

/**
 * Start values of the group form. They carry no nameError, so the dialog opens without a fault
 * even though a new group's name is empty.
 */
const groupForm = (editing: TaxGroup | undefined): TaxGroup & { nameError?: string } =>
  editing ?? { id: `grp_${Date.now()}`, name: '', rateIds: [] };

export function TaxGroupDialog({ editing, ...frame }: DialogState & { editing: TaxGroup | undefined }) {
  const styles = useStyles();
  const { taxRates, taxGroups } = useSettings();
  const [{ id, name, rateIds, nameError }, change] = useFreshForm(frame.open, () => groupForm(editing));
  // Gives false if the name is blank and nothing was stored, and true after a save. A failed save
  // rejects instead.
  const save = async (): Promise<boolean> => {
    const problem = name.trim() ? undefined : 'Name is required';
    // Runs on every attempt, so it also takes away the message of an earlier one once the name is
    // filled in.
    change({ nameError: problem });
    if (problem) return false;
    await saveSettings({ taxGroups: withEntry(taxGroups, { id, name: name.trim(), rateIds }, editing) });
    return true;
  };
  // The ids are sorted for "entered", so that unticking a rate and ticking it again reads the same
  // as before. The copy is needed because sort works in place and would otherwise change the order
  // of the members in the form.
  return (
    <FormDialog
      {...frame}
      title={editing ? 'Edit Tax Group' : 'Add Tax Group'}
      primaryLabel="Save"
      maxWidth={420}
      entered={[name, [...rateIds].sort()]}
      onSubmit={save}
    >
      <Field label="Name" required validationMessage={nameError}>
        <Input
          placeholder="e.g. GST 5% + 17%"
          value={name}
          onChange={(_, { value }) => change({ name: value, nameError: undefined })}
        />
      </Field>
      <fieldset className={styles.members}>
        <legend className={styles.heading}>Included tax rates</legend>
        {taxRates.map((rate) => (
          <Checkbox
            key={rate.id}
            label={`${rate.name} (${rate.rate}%)`}
            checked={rateIds.includes(rate.id)}
            onChange={() => change({ rateIds: toggled(rateIds, rate.id) })}
          />
        ))}
      </fieldset>
      <Caption>Combined rate: {combinedRate(rateIds, taxRates)}%</Caption>
    </FormDialog>
  );
}
