/*
 * Collects a label and a type for a custom field and, on submit, appends the field to the list of
 * the given scope in the settings store. The form state lives here rather than in the dialog
 * frame, and submitting either clears it or adds an error. Typing in the label drops the error
 * again.
 */
import { useState } from 'react';
import { Field, Input } from '@fluentui/react-components';
import { getSettings, setSettings } from '#data/settings/settingsStore';
import { FormDialog, Dropdown, type DialogState } from '#kit';
import { CUSTOM_FIELD_TYPES, type CustomField, type ScreenSettings } from '#shared/settings/settings';

const EMPTY: Omit<CustomField, 'id'> & { error?: string } = { label: '', type: 'Text' };

/** Closing the dialog keeps what was typed; adding the field clears it. */
export function AddCustomFieldDialog({
  scope,
  ...frame
}: DialogState & { scope: keyof ScreenSettings['customFields'] }) {
  const [form, setForm] = useState(EMPTY);
  // Answers whether a field was added. A label of only spaces trims to nothing, so it gives the
  // error and false.
  const add = (): boolean => {
    const label = form.label.trim();
    setForm(label ? EMPTY : { ...form, error: 'Field label is required' });
    if (!label) return false;
    const field = { id: `cf_${Date.now()}`, label, type: form.type };
    // Reads the list at the moment of saving and puts the new field last.
    setSettings({ customFields: { [scope]: [...getSettings().customFields[scope], field] } });
    return true;
  };
  return (
    <FormDialog
      {...frame}
      title="Add Custom Field"
      primaryLabel="Add Field"
      maxWidth={420}
      entered={null}
      onSubmit={add}
    >
      <Field label="Field label" required validationMessage={form.error}>
        <Input
          placeholder="e.g. Warranty Period"
          value={form.label}
          onChange={(_, { value }) => setForm({ label: value, type: form.type })}
        />
      </Field>
      <Field label="Field type">
        <Dropdown options={CUSTOM_FIELD_TYPES} value={form.type} onChange={(type) => setForm({ ...form, type })} />
      </Field>
    </FormDialog>
  );
}
