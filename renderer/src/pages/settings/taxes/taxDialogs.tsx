import { Checkbox, Field, Input, makeStyles } from '@fluentui/react-components';
import { saveSettings, useSettings } from '#data/settings/settingsStore';
import { DecimalBox, FormDialog, OptionDropdown, useFreshForm, type DialogState } from '#kit';
import { Caption } from '#kit/page/cards';
import { TAX_TYPES, type TaxGroup, type TaxRate } from '#shared/settings/settings';
import { combinedRate, nameProblem, rateProblem, withEntry } from './taxLists';

// A new entry gets its id when its dialog opens, so that trying again after a failed save doesn't add it twice.

const useStyles = makeStyles({
  members: { display: 'grid', margin: 0, padding: 0, border: 'none', overflowWrap: 'anywhere' },
});

type RateForm = Omit<TaxRate, 'rate'> & { rate: string; nameError?: string; rateError?: string };

const rateForm = (editing: TaxRate | undefined): RateForm =>
  editing ? { ...editing, rate: String(editing.rate) } : { id: `rate_${Date.now()}`, name: '', rate: '', type: 'GST' };

export function TaxRateDialog({ editing, ...frame }: DialogState & { editing: TaxRate | undefined }) {
  const { taxRates } = useSettings();
  const [{ id, name, rate, type, nameError, rateError }, change] = useFreshForm(frame.open, () => rateForm(editing));
  const save = async (): Promise<boolean> => {
    const errors = { nameError: nameProblem(name), rateError: rateProblem(rate) };
    change(errors);
    if (errors.nameError || errors.rateError) return false;
    const entered = { id, name: name.trim(), rate: Number(rate), type };
    await saveSettings({ taxRates: withEntry(taxRates, entered, editing) });
    return true;
  };
  return (
    <FormDialog
      {...frame}
      title={editing ? 'Edit Tax Rate' : 'Add Tax Rate'}
      primaryLabel="Save"
      maxWidth={420}
      entered={[name, rate, type]}
      onSubmit={save}
    >
      <Field label="Name" required validationMessage={nameError}>
        <Input
          placeholder="e.g. GST @ 5%"
          value={name}
          onChange={(_, { value }) => change({ name: value, nameError: undefined })}
        />
      </Field>
      <Field label="Rate (%)" required validationMessage={rateError}>
        <DecimalBox isSigned value={rate} onType={(text) => change({ rate: text, rateError: undefined })} />
      </Field>
      <Field label="Type">
        <OptionDropdown options={TAX_TYPES} value={type} onChange={(value) => change({ type: value })} />
      </Field>
    </FormDialog>
  );
}

const groupForm = (editing: TaxGroup | undefined): TaxGroup & { nameError?: string } =>
  editing ?? { id: `grp_${Date.now()}`, name: '', rateIds: [] };

export function TaxGroupDialog({ editing, ...frame }: DialogState & { editing: TaxGroup | undefined }) {
  const styles = useStyles();
  const { taxRates, taxGroups } = useSettings();
  const [{ id, name, rateIds, nameError }, change] = useFreshForm(frame.open, () => groupForm(editing));
  const toggle = (rateId: string): void =>
    change({
      rateIds: rateIds.includes(rateId) ? rateIds.filter((member) => member !== rateId) : [...rateIds, rateId],
    });
  const save = async (): Promise<boolean> => {
    const problem = nameProblem(name);
    change({ nameError: problem });
    if (problem) return false;
    await saveSettings({ taxGroups: withEntry(taxGroups, { id, name: name.trim(), rateIds }, editing) });
    return true;
  };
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
        <legend>Included tax rates</legend>
        {taxRates.map((rate) => (
          <Checkbox
            key={rate.id}
            label={`${rate.name} (${rate.rate}%)`}
            checked={rateIds.includes(rate.id)}
            onChange={() => toggle(rate.id)}
          />
        ))}
      </fieldset>
      <Caption>Combined rate: {combinedRate(rateIds, taxRates)}%</Caption>
    </FormDialog>
  );
}
