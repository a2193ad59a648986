/*
 * Collects the type, subject and message of a new support ticket and sends them to the service.
 * What was typed and the faults shown under the fields are two separate forms, both tied to the
 * dialog's `open` flag. Submitting trims and checks the text, creates the ticket and hands its id
 * to the parent, and the boolean it returns tells FormDialog how it went.
 */
import { useState } from 'react';
import { Field, Input, Textarea } from '@fluentui/react-components';
import { Dropdown, FormDialog, notify, useFreshForm, notifyFailure, type DialogState } from '#kit';
import type { TicketId } from '#services/support/conversations';
import { createTicket, type NewTicket } from '#services/support/tickets';
import { TYPE_LABEL } from './labels';

const TYPES: { value: NewTicket['type']; label: string }[] = [
  { value: 'issue', label: 'Issue / something is not working' },
  { value: 'feature', label: 'Feature request' },
];

/**
 * Keyed by the ticket type, so a type added to NewTicket does not compile until it has an example
 * here.
 */
const EXAMPLES: Record<NewTicket['type'], string> = {
  issue: 'e.g. Sale does not save',
  feature: 'e.g. Add barcode label printing',
};

interface NewTicketDialogProps extends DialogState {
  /** Without an id when the service tells none. */
  onCreated: (id: TicketId | undefined) => void;
}

export function NewTicketDialog({ onCreated, ...frame }: NewTicketDialogProps) {
  const [typed, change] = useFreshForm<NewTicket>(frame.open, () => ({ type: 'issue', subject: '', message: '' }));
  const [faults, mark] = useFreshForm<{ subject?: string; message?: string }>(frame.open, () => ({}));
  const [isSubmitting, setSubmitting] = useState(false);

  const submit = async (): Promise<boolean> => {
    // Text of spaces alone becomes '' and counts as missing. The trimmed copy is what gets sent,
    // while the fields keep what was typed.
    const ticket = { type: typed.type, subject: typed.subject.trim(), message: typed.message.trim() };
    // Sets both faults in one go, so two empty fields are marked together and a field that has
    // been put right loses its mark.
    mark({
      subject: ticket.subject ? undefined : 'Please enter a subject',
      message: ticket.message ? undefined : 'Please describe your request',
    });
    if (!ticket.subject || !ticket.message) return false;
    setSubmitting(true);
    try {
      const id = await createTicket(ticket);
      notify({ title: 'Ticket submitted', body: 'We will reply here as soon as possible.' });
      onCreated(id);
      return true;
    } catch (thrown) {
      notifyFailure(thrown, 'Could not submit the ticket');
      // The typed text is not touched, so the user can submit it again.
      return false;
    } finally {
      // Runs after either `return` above, so the button label goes back to "Submit" on failure
      // too.
      setSubmitting(false);
    }
  };

  return (
    <FormDialog
      {...frame}
      title="New ticket"
      primaryLabel={isSubmitting ? 'Submitting…' : 'Submit'}
      entered={typed}
      onSubmit={submit}
    >
      <Field label="What is this about?">
        <Dropdown
          options={TYPES}
          text={TYPE_LABEL[typed.type]}
          value={typed.type}
          onChange={(type) => change({ type })}
        />
      </Field>
      <Field label="Subject" required validationMessage={faults.subject}>
        <Input
          value={typed.subject}
          maxLength={200}
          placeholder={EXAMPLES[typed.type]}
          onChange={(_, { value }) => {
            change({ subject: value });
            // Typing takes away the fault of this field alone; the next submit checks it again.
            mark({ subject: undefined });
          }}
        />
      </Field>
      <Field
        label="Details"
        required
        hint="Tell us what you expected and what happened, or what you would like added."
        validationMessage={faults.message}
      >
        <Textarea
          value={typed.message}
          rows={6}
          aria-multiline
          resize="vertical"
          onChange={(_, { value }) => {
            change({ message: value });
            mark({ message: undefined });
          }}
        />
      </Field>
    </FormDialog>
  );
}
