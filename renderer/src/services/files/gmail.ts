import type { EmailMessage } from '#bridge/channels';
import { isDesktopBuild } from '#device/build';

const ONLY_ON_THE_DESKTOP = 'Sending via Gmail is only available in the desktop app.';

const email = () => {
  if (!globalThis.api) throw new Error(ONLY_ON_THE_DESKTOP);
  return globalThis.api.email;
};

/** Whether reminders can go out through the owner's Gmail account. */
export const isGmailSendAvailable = (): boolean => isDesktopBuild();

export const getGmailAccount = async (): Promise<{ email: string } | null> =>
  (await globalThis.api?.email.getGmailAccount()) ?? null;

export const saveGmailAccount = async (account: { email: string; appPassword: string }): Promise<{ email: string }> =>
  email().saveGmailAccount(account);

export const clearGmailAccount = async (): Promise<{ cleared: boolean }> =>
  (await globalThis.api?.email.clearGmailAccount()) ?? { cleared: false };

export async function sendReminderEmail({
  to,
  subject,
  text = '',
}: {
  to?: string;
  subject: string;
  text?: string;
}): Promise<{ sent: true }> {
  const sender = email();
  if (!to) throw new Error('This party has no email address.');
  return sender.send({ to, subject, text });
}

/** Sends them one after another. Answers for each why it was not sent, or null. Fails when none can be. */
export const sendReminderEmails = async (messages: readonly EmailMessage[]): Promise<(string | null)[]> =>
  email().sendAll(messages);
