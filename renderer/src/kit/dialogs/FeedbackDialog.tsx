import { ChatRegular } from '@fluentui/react-icons';
import { notify } from '../toasts/notify';
import { ActionDialog } from './ActionDialog';
import type { ActionDialogField, FieldValues } from './actionFields';
import type { DialogState } from './useTarget';

const FEEDBACK_TYPES = [
  { value: 'suggestion', label: 'Suggestion' },
  { value: 'bug', label: 'Bug report' },
  { value: 'general', label: 'General feedback' },
];

/** Feedback as the support desk files it. */
interface FeedbackTicket {
  type: 'issue' | 'feature';
  subject: string;
  message: string;
}

interface FeedbackDialogProps extends DialogState {
  /** Files the ticket. The dialog waits for it, and stays open with the reason when it throws. */
  send: (ticket: FeedbackTicket) => Promise<unknown>;
}

const FIELDS: ActionDialogField[] = [
  { key: 'type', label: 'Type', type: 'select', options: FEEDBACK_TYPES, value: 'suggestion', required: true },
  {
    key: 'message',
    label: 'Your feedback',
    type: 'message',
    rows: 5,
    placeholder: "What's on your mind?",
    required: true,
    span: 2,
  },
  {
    key: 'email',
    label: 'Email (optional)',
    placeholder: 'you@example.com',
    hint: "If you'd like us to follow up",
    span: 2,
  },
];

const SUBJECT_LENGTH = 200;

/** The user's message as a ticket: its first line is the subject, and the address to answer to ends the message. */
export function toTicket({ type = '', message = '', email = '' }: FieldValues): FeedbackTicket {
  const text = message.trim();
  const label = FEEDBACK_TYPES.find(({ value }) => value === type)?.label ?? 'Feedback';
  return {
    type: type === 'bug' ? 'issue' : 'feature',
    subject: `${label}: ${text.split('\n', 1)[0] ?? ''}`.slice(0, SUBJECT_LENGTH).trim(),
    message: email.trim() ? `${text}\n\nAnswer to: ${email.trim()}` : text,
  };
}

/** Lets the user tell the makers what they think. */
export function FeedbackDialog({ open, onOpenChange, send }: FeedbackDialogProps) {
  return (
    <ActionDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Send feedback"
      subtitle="Tell us what's working and what isn't."
      icon={<ChatRegular />}
      fields={FIELDS}
      primaryLabel="Send"
      successTitle="Thanks for your feedback!"
      successMessage="We read every submission and use it to improve TAVO."
      onSubmit={async (values) => {
        await send(toTicket(values));
        notify({ title: 'Feedback sent', body: 'Thanks for helping us improve TAVO.' });
      }}
    />
  );
}
