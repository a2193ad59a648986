import { formatRs } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify, type ToastMessage } from '#kit/toasts/notify';
import { sendEmail, sendReminderEmail, sendSms, sendWhatsApp } from '#services/files';
import type { PartyRow } from '#shared/records/parties';
import { counted } from '#shared/rules/counted';
import { DEFAULTS } from '#shared/settings/defaults';

export const CHANNELS = ['WhatsApp', 'SMS', 'Email'] as const;
type Channel = (typeof CHANNELS)[number];

export const channelOf = (chosen: string | undefined): Channel => CHANNELS.find((one) => one === chosen) ?? 'WhatsApp';

/** Imported lists write a dash where a party has no number. */
export const hasPhone = ({ phone }: PartyRow): boolean => !['', '—'].includes(phone.trim());

const isReachable = (party: PartyRow, channel: Channel): boolean =>
  channel === 'Email' ? party.email.trim() !== '' : hasPhone(party);

export const channelOptions = (party: PartyRow): Channel[] =>
  CHANNELS.filter((channel) => channel !== 'Email' || isReachable(party, channel));

export const amountDue = ({ balance }: PartyRow): string => formatRs(Math.max(0, balance));

/** Fills in both placeholders in one pass, so that a party's name that holds "{balance}" stays as it is. */
export const fillTemplate = (template: string, party: PartyRow): string =>
  template.replace(/\{(party|balance)\}/g, (_, name) => (name === 'party' ? party.name : amountDue(party)));

/** The shop's reminder for one party. */
export const reminderTemplate = (party: PartyRow): string =>
  fillTemplate(getSettings().vals.reminderMessage || DEFAULTS.vals.reminderMessage, party);

/** The shop's reminder with its placeholders. */
export const bulkTemplate = (): string =>
  getSettings().vals.reminderMessage || 'Dear {party}, a payment of {balance} is due.';

export const partiesWithDues = (parties: readonly PartyRow[]): PartyRow[] =>
  parties.filter(({ balance, type }) => balance > 0 && type === 'customer');

/** How a reminder is sent. Without Gmail, or when that fails, an e-mail opens as a draft in the mail program. */
interface Route {
  channel: Channel;
  viaGmail: boolean;
}

const SUBJECT = 'Payment Reminder';

/** Sends one reminder. Fails when no program could take it. */
export async function sendViaChannel({ channel, viaGmail }: Route, party: PartyRow, text: string): Promise<void> {
  const { phone, email: to } = party;
  if (channel === 'WhatsApp') await sendWhatsApp({ phone, text });
  else if (channel === 'SMS') await sendSms({ phone, text });
  else if (!viaGmail || !(await sendByGmail(to, text))) await sendEmail({ to, subject: SUBJECT, body: text });
}

async function sendByGmail(to: string, text: string): Promise<boolean> {
  try {
    await sendReminderEmail({ to, subject: SUBJECT, text });
    notify({ title: 'Reminder emailed', body: to });
    return true;
  } catch (error) {
    notify({ title: 'Could not send via Gmail', body: reasonOf(error), intent: 'warning' });
    return false;
  }
}

interface BulkOutcome {
  sent: number;
  /** Says how many were not reminded and why, when there are any. */
  warning?: ToastMessage;
}

/** Reminds all parties at the same time, except those who have no number or address for the channel. */
export async function remindAll(route: Route, parties: readonly PartyRow[], template: string): Promise<BulkOutcome> {
  const reachable = parties.filter((party) => isReachable(party, route.channel));
  const results = await Promise.allSettled(
    reachable.map((party) => sendViaChannel(route, party, fillTemplate(template, party))),
  );
  const failures = results.flatMap((result) => (result.status === 'rejected' ? [reasonOf(result.reason)] : []));
  const sent = reachable.length - failures.length;
  if (sent === parties.length) return { sent };

  const skipped = parties.length - reachable.length;
  const contact = route.channel === 'Email' ? 'email address' : 'phone number';
  const reasons = [
    ...(skipped > 0 ? [`Skipped ${counted(skipped, 'party')} with no ${contact}.`] : []),
    ...new Set(failures),
  ];
  const title = `${counted(parties.length - sent, 'party')} not reminded`;
  return { sent, warning: { title, body: reasons.join(' '), intent: 'warning' } };
}
