/*
 * Writes to parties: a WhatsApp message, a payment reminder to one or to all who owe, and a
 * question for a missing phone number. Each dialog fills an `ActionDialog` with a suggested text
 * and awaits the sending or the write in its submit handler. The two reminder dialogs keep the
 * outcome in state and derive their closing texts from it, so a partial result isn't shown as a
 * full success.
 */
import { useState } from 'react';
import { ChatRegular, ClockAlarmRegular } from '@fluentui/react-icons';
import { PARTIES, updatePartyAction, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ActionDialog, notify, type DialogState, type FieldValues } from '#kit';
import { sendWhatsApp } from '#services/files';
import type { PartyRow } from '#shared/records/parties';
import {
  CHANNELS,
  amountDue,
  bulkTemplate,
  channelOf,
  channelOptions,
  hasDues,
  partiesWithDues,
  remindAll,
  reminderTemplate,
  sendViaChannel,
} from './reminders';

/**
 * The dash for a missing number is only for display; the sending gets `party.phone` itself. The
 * handler waits for the sending but returns nothing, so the dialog learns of a failure only if the
 * promise rejects.
 */
export function MessageDialog({ party, ...frame }: DialogState & { party: PartyRow }) {
  const greeting = `Hi ${party.name}, thank you for your business!`;
  return (
    <ActionDialog
      {...frame}
      title="Message on WhatsApp"
      subtitle={party.name}
      icon={<ChatRegular />}
      accent="green"
      fields={[
        { key: 'to', label: 'To', type: 'readonly', value: party.phone || '—' },
        { key: 'text', label: 'Message', type: 'message', rows: 4, value: greeting },
      ]}
      primaryLabel="Send"
      successTitle="Message sent"
      successMessage="Your WhatsApp message has been queued for delivery."
      onSubmit={async ({ text }) => void (await sendWhatsApp({ phone: party.phone, text }))}
    />
  );
}

/** Asks for the number of a party that is to get a message and has none. */
export function PhoneNumberDialog({
  party,
  onUpdated,
  ...frame
}: DialogState & { party: PartyRow; onUpdated: () => void }) {
  // Without this right the dialog still opens, but read-only and with a note on whom to ask.
  const mayEdit = usePermissions().can('parties', 'edit');

  // The write comes first. If it fails, the handler returns false before the notice and
  // `onUpdated`, so nothing goes on as if the party had a number.
  const handleUpdatePhoneNumber = async ({ phone = '' }: FieldValues): Promise<boolean> => {
    if (!(await updatePartyAction(party.id, { phone }))) return false;
    notify('Party number updated successfully');
    onUpdated();
    return true;
  };

  return (
    <ActionDialog
      {...frame}
      title="Update Party Number"
      maxWidth={380}
      readOnly={!mayEdit}
      note={mayEdit ? undefined : 'This party has no number. Ask someone who may edit parties to add it.'}
      fields={[
        {
          key: 'phone',
          label: 'Mobile Number',
          placeholder: 'Enter phone number',
          span: 2,
          // One digit anywhere is enough: "12-34" passes, "-" and an empty text don't. This also
          // makes the field mandatory without `required`.
          problem: (phone) => (/\d/.test(phone) ? undefined : 'Please enter a mobile number'),
        },
      ]}
      primaryLabel="Update"
      noSuccess
      onSubmit={handleUpdatePhoneNumber}
    />
  );
}

/**
 * `as const` keeps `amber` a literal type, where a plain object would widen it to `string`.
 */
const REMINDER_LOOK = { icon: <ClockAlarmRegular />, accent: 'amber' } as const;
/**
 * The value is a default: `BulkReminderDialog` keeps it, while `ReminderDialog` replaces it with
 * the first channel that the party has.
 */
const SEND_VIA = { key: 'channel', label: 'Send Via', type: 'chips', value: 'WhatsApp' } as const;

export function ReminderDialog({ party, viaGmail, ...frame }: DialogState & { party: PartyRow; viaGmail: boolean }) {
  const options = channelOptions(party);
  // Holds the reason why the reminder wasn't sent directly. It is undefined before the first
  // attempt and after a full success.
  const [refusal, setRefusal] = useState<string>();
  return (
    <ActionDialog
      {...frame}
      {...REMINDER_LOOK}
      title="Payment Reminder"
      subtitle={party.name}
      note={`Outstanding balance: ${amountDue(party)}`}
      noteIntent="warning"
      fields={[
        { ...SEND_VIA, options, value: options[0] },
        {
          key: 'text',
          label: 'Reminder Message',
          type: 'message',
          rows: 4,
          required: true,
          value: reminderTemplate(party),
        },
      ]}
      primaryLabel="Send Reminder"
      successTitle={refusal ? 'Reminder not sent yet' : 'Reminder sent'}
      successMessage={refusal && `${refusal} The reminder is open in your mail program. Send it there.`}
      isPartial={refusal !== undefined}
      onSubmit={async ({ channel, text = '' }) => {
        // The party may have paid while the dialog was open. Throwing here stops the handler
        // before anything is sent.
        if (!hasDues(party)) throw new Error(`${party.name} has paid in the meantime and owes nothing any more.`);
        // The result is stored even when it is undefined, which clears the refusal of an earlier
        // attempt.
        setRefusal(await sendViaChannel({ channel: channelOf(channel), viaGmail }, party, text));
      }}
    />
  );
}

export function BulkReminderDialog({ viaGmail, ...frame }: DialogState & { viaGmail: boolean }) {
  const [partly, setPartly] = useState<string>();
  // The count in the note, the sending and the outcome all use this one list, so their numbers
  // agree.
  const recipients = useFromBooks(() => partiesWithDues(PARTIES), [], 'parties');

  // Has three outcomes. Without a warning it returns true and reports full success. With a warning
  // and 3 of 5 sent it also returns true, but the closing text is the partial one. With a warning
  // and 0 sent it returns false, as nobody would get a reminder twice by another try.
  const send = async ({ channel, template = '' }: FieldValues): Promise<boolean> => {
    const { sent, warning, missed } = await remindAll({ channel: channelOf(channel), viaGmail }, recipients, template);
    const outcome = `${sent} of ${recipients.length} customers were reminded.`;
    // Without a warning this stores undefined, which selects the texts for full success. Otherwise
    // it reads "3 of 5 customers were reminded.", then the names that were missed and the reason.
    setPartly(warning && `${outcome} Not reminded: ${missed.join(', ')}. ${warning.body}`);
    if (warning) notify(warning);
    // The dialog closes if any reminder was sent, because trying again would send it twice.
    return sent > 0 || !warning;
  };

  return (
    <ActionDialog
      {...frame}
      {...REMINDER_LOOK}
      title="Bulk Payment Reminder"
      note={`${recipients.length} customers have an outstanding balance.`}
      fields={[
        { ...SEND_VIA, options: CHANNELS },
        {
          key: 'template',
          label: 'Message Template',
          type: 'message',
          rows: 3,
          required: true,
          value: bulkTemplate(),
        },
      ]}
      primaryLabel="Send to All"
      successTitle={partly ? 'Some reminders were not sent' : 'Reminders sent'}
      successMessage={partly ?? 'Payment reminders were sent to all customers with a due balance.'}
      isPartial={partly !== undefined}
      onSubmit={send}
    />
  );
}
