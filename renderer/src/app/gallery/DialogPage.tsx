/*
 * Opens each kind of dialog and toast from a button, including dialogs whose action fails. One
 * piece of state holds the name of the open dialog, so two can't be open at once. What a form or
 * the feedback dialog sends is kept in a second state and printed as JSON, where it can be read
 * back. Every action first waits for later, which leaves time for a dialog to be seen at work.
 */
import { useState } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { DeleteRegular, MoneyRegular } from '@fluentui/react-icons';
import { ActionDialog, ConfirmDialog, FeedbackDialog, notify, type ActionDialogField, type ToastIntent } from '#kit';

/**
 * Used by both the form that can be filled in and the locked one. An option is either a plain text
 * or a value with its own label, and the account starts at the value 'hbl', not at the label.
 */
const FIELDS: ActionDialogField[] = [
  { key: 'party', label: 'Party', type: 'readonly', value: 'Ahmed Traders' },
  { key: 'amount', label: 'Amount', type: 'number', prefix: 'Rs', noNegative: true, required: true },
  { key: 'date', label: 'Date', type: 'date', value: '05/01/2025', required: true },
  {
    key: 'account',
    label: 'Account',
    type: 'select',
    options: ['Cash in hand', { value: 'hbl', label: 'Habib Bank' }],
    value: 'hbl',
  },
  { key: 'reference', label: 'Reference', maxLength: 20, hint: 'Cheque or slip number' },
  { key: 'mode', label: 'Mode', type: 'chips', options: ['Received', 'Paid', 'Transferred'], value: 'Received' },
  { key: 'note', label: 'Note', type: 'textarea', placeholder: 'Anything worth keeping' },
];

/** Waits about as long as the host takes to store something. */
export const later = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 150));

/**
 * Reports the failure itself and answers false, unlike refuse, which throws. Together they cover
 * both ways in which an action can turn down a request.
 */
const refuseByToast = async (): Promise<boolean> => {
  await later();
  notify({
    title: 'Could not close the year',
    body: 'This date falls within a closed financial year and cannot be modified',
    intent: 'error',
  });
  // Without this answer the caller couldn't tell that the action failed, because nothing is
  // thrown.
  return false;
};
/**
 * Shows no toast of its own; the sentence travels in the error to whoever called.
 */
const refuse = async (): Promise<void> => {
  await later();
  throw new Error('This date falls within a closed financial year and cannot be modified');
};

const useStyles = makeStyles({
  buttons: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalM },
});

/** A button for each kind of dialog and toast. */
export function DialogPage() {
  const styles = useStyles();
  // Undefined means that no dialog is open.
  const [open, setOpen] = useState<string>();
  // Stays undefined until something is sent, and the output is empty until then.
  const [sent, setSent] = useState<unknown>();
  // The name must match a button's label exactly, since the button stores that label as the open
  // dialog.
  const shownBy = (name: string) => ({
    open: open === name,
    // Closing clears the name whichever dialog asks for it.
    onOpenChange: (next: boolean) => setOpen(next ? name : undefined),
  });
  const toast = (intent: ToastIntent): void =>
    notify({ title: `A toast of ${intent}`, body: 'With a sentence that says more.', intent });
  return (
    <div className={styles.buttons}>
      {['Form', 'Refused', 'Confirm', 'Feedback', 'Locked'].map((name) => (
        <Button key={name} onClick={() => setOpen(name)}>
          {name}
        </Button>
      ))}
      {(['success', 'error', 'warning', 'info'] as const).map((intent) => (
        <Button key={intent} onClick={() => toast(intent)}>
          Toast: {intent}
        </Button>
      ))}
      <output>{JSON.stringify(sent)}</output>

      <ActionDialog
        {...shownBy('Form')}
        title="Record a payment"
        subtitle="It is added to the party's account."
        icon={<MoneyRegular />}
        accent="green"
        note="The party owes Rs 4,500.00."
        fields={FIELDS}
        primaryLabel="Save"
        successTitle="Payment recorded"
        successMessage="The balance is up to date."
        onSubmit={async (values) => {
          await later();
          // Typing "twice" as the reference brings up the failing case. It throws before setSent,
          // so the output keeps what was sent before.
          if (values.reference === 'twice') throw new Error('A payment with this reference is there already.');
          setSent(values);
        }}
      />
      <ActionDialog
        {...shownBy('Refused')}
        title="Delete 3 items?"
        subtitle="This cannot be undone."
        icon={<DeleteRegular />}
        accent="red"
        danger
        primaryLabel="Delete"
        onSubmit={refuse}
      />
      <ConfirmDialog
        {...shownBy('Confirm')}
        title="Close the year 2024?"
        message="Its documents can't be changed afterwards."
        confirmLabel="Close year"
        onConfirm={refuseByToast}
      />
      <FeedbackDialog
        {...shownBy('Feedback')}
        send={async (ticket) => {
          await later();
          setSent(ticket);
        }}
      />
      <ActionDialog {...shownBy('Locked')} readOnly title="Payment" fields={FIELDS} />
    </div>
  );
}
