/*
 * Edits the reminder text that goes to parties with a due payment. The draft lives in the form
 * state and reaches the settings store only on submit.
 */
import { Field, Textarea } from '@fluentui/react-components';
import { saveSettings, useSettings } from '#data/settings/settingsStore';
import { FormDialog, useFreshForm, type DialogState } from '#kit';

export function ReminderMessageDialog(frame: DialogState) {
  const stored = useSettings().vals.reminderMessage;
  // `of` is the stored text that the draft was based on. With both at "A", a stored change to "B"
  // shows "B"; after typing "A1" the draft differs from `of`, so "A1" stays.
  const [edit, change] = useFreshForm(frame.open, () => ({ of: stored, text: stored }));
  // What another window saves meanwhile shows only while nothing is typed here.
  const text = edit.text === edit.of ? stored : edit.text;
  const hint = (
    <>
      Placeholders: <b>{'{party}'}</b> and <b>{'{balance}'}</b> are replaced automatically.
    </>
  );
  return (
    <FormDialog
      {...frame}
      title="Reminder Message"
      primaryLabel="Save"
      entered={text === stored ? '' : text}
      onSubmit={() => saveSettings({ vals: { reminderMessage: text } })}
    >
      <Field label="Message sent to parties with a due payment" hint={{ children: hint }}>
        <Textarea
          aria-multiline
          rows={4}
          value={text}
          onChange={(_, { value }) => change({ of: stored, text: value })}
        />
      </Field>
    </FormDialog>
  );
}
