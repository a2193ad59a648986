import { formatRs } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify, type ToastMessage } from '#kit/toasts/notify';
import {
  getGmailAccount,
  sendEmail,
  sendReminderEmail,
  sendReminderEmails,
  sendSms,
  sendWhatsApp,
} from '#services/files';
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

export const channelOptions = (party: PartyRow): Channel[] => CHANNELS.filter((channel) => isReachable(party, channel));

export const amountDue = ({ balance }: PartyRow): string => formatRs(Math.max(0, balance));

/** Whether a reminder would name an amount. What the shop's round-off leaves of a debt, nobody is asked for. */
export const hasDues = (party: PartyRow): boolean => amountDue(party) !== formatRs(0);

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
  parties.filter((party) => hasDues(party) && party.type === 'customer');

/** How a reminder is sent. Without Gmail, or when that fails, an e-mail opens as a draft in the mail program. */
interface Route {
  channel: Channel;
  viaGmail: boolean;
}

const SUBJECT = 'Payment Reminder';

/**
 * Sends one reminder, and answers why Gmail left it to the mail program, if it did. Fails when no program could take it.
 */
export async function sendViaChannel(
  { channel, viaGmail }: Route,
  party: PartyRow,
  text: string,
): Promise<string | undefined> {
  const { phone, email: to } = party;
  const refusal = channel === 'Email' && viaGmail ? await sendByGmail(to, text) : undefined;
  if (channel === 'WhatsApp') await sendWhatsApp({ phone, text });
  else if (channel === 'SMS') await sendSms({ phone, text });
  else if (!viaGmail || refusal) await sendEmail({ to, subject: SUBJECT, body: text });
  return refusal;
}

/** Answers why it wasn't sent, or nothing. */
async function sendByGmail(to: string, text: string): Promise<string | undefined> {
  try {
    await sendReminderEmail({ to, subject: SUBJECT, text });
    notify({ title: 'Reminder emailed', body: to });
    return undefined;
  } catch (error) {
    const reason = reasonOf(error);
    notify({ title: 'Could not send via Gmail', body: reason, intent: 'warning' });
    return asSentence(reason);
  }
}

interface BulkOutcome {
  sent: number;
  /** Says how many were not reminded and why, when there are any. */
  warning?: ToastMessage;
  /** The names of those who were not reminded. */
  missed: string[];
}

/** Reminds all parties except those who have no number or address for the channel. */
export async function remindAll(route: Route, parties: readonly PartyRow[], template: string): Promise<BulkOutcome> {
  const reachable = parties.filter((party) => isReachable(party, route.channel));
  const reasons = await handOver(route, reachable, template);
  const reminded = new Set(reachable.filter((_party, index) => reasons[index] === null));
  const missed = parties.filter((party) => !reminded.has(party)).map(({ name }) => name);
  if (missed.length === 0) return { sent: reminded.size, missed };

  const skipped = parties.length - reachable.length;
  const contact = route.channel === 'Email' ? 'email address' : 'phone number';
  const body = [
    ...(skipped > 0 ? [`Skipped ${counted(skipped, 'party')} with no ${contact}.`] : []),
    ...new Set(reasons.flatMap((reason) => (reason === null ? [] : asSentence(reason)))),
  ].join(' ');
  const title = `${counted(missed.length, 'party')} not reminded`;
  return { sent: reminded.size, missed, warning: { title, body, intent: 'warning' } };
}

/** A mail server's own words have no full stop. */
const asSentence = (reason: string): string => reason.replace(/[^.!?]$/, '$&.');

/** Answers for each party why its reminder did not go out, or null. */
async function handOver(route: Route, parties: readonly PartyRow[], template: string): Promise<(string | null)[]> {
  const textFor = (party: PartyRow): string => fillTemplate(template, party);
  if (route.channel === 'Email' && route.viaGmail && parties.length > 0) {
    // What Gmail refuses is told, not opened as a draft: a lost connection would open one for every party.
    if (await getGmailAccount())
      return sendReminderEmails(parties.map((party) => ({ to: party.email, subject: SUBJECT, text: textFor(party) })));
    const body = 'No Gmail account is connected, so the reminders open as drafts in your mail program.';
    notify({ title: 'Could not send via Gmail', body, intent: 'warning' });
  }
  const drafts = { ...route, viaGmail: false };
  const results = await Promise.allSettled(parties.map((party) => sendViaChannel(drafts, party, textFor(party))));
  return results.map((result) => (result.status === 'rejected' ? reasonOf(result.reason) : null));
}
