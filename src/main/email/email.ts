import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { createTransport, type Transporter } from 'nodemailer';
import { z } from 'zod';
import { codeOf, messageOf } from '#basics/errors';
import { SerialQueue } from '#basics/serialQueue';
import { sum } from '#basics/sum';
import type { EmailMessage } from '#bridge/channels';
import type { BridgeServer } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import type { Secrets } from '#platform/secrets';
import type { ErpExecutor } from '#shared/db/executor';
import { todayStr } from '#shared/rules/dates';
import { isPlainObject } from '#shared/settings/merge';
import type { Log } from '../log';

interface Account {
  email: string;
  password: string;
}

/** The password is in the protected storage. Files of earlier versions may contain it. */
type StoredAccount = Pick<Account, 'email'> & Partial<Account>;

/** Makes the connection to the mail server for an account. */
type BuildTransport = (account: Account) => Transporter;

interface Options {
  dataFolder: string;
  secrets: Secrets;
  log: Log;
  buildTransport?: BuildTransport;
}

/**
 * Tells why a letter to this address may not go out, or null. Asked right before each, with how many it and all others have had
 * today. When it fails, none of the rest goes out.
 */
type Refuse = (to: string, hadToday: number, inAll: number) => string | null;

/** Anybody's name can be put on the list of parties, and Gmail closes an account that sends thousands. */
const MOST_BY_STAFF = 100;

const SENT = z.object({ day: z.string(), letters: z.array(z.tuple([z.string(), z.number()])) });

/** Some firms want it at two. */
const addressesIn = (to: string): number => to.split('@').length - 1;

const PASSWORD = 'gmail.appPassword';
const REJECTED = ['invalid login', 'username and password not accepted'];

/** Gmail refuses an account that opens many connections at once. */
export const ONE_CONNECTION = {
  pool: true,
  maxConnections: 1,
  maxMessages: Infinity,
  // A message goes out once more only if its connection broke before any of it was sent.
  maxRequeues: 1,
} as const;

const buildGmailTransport: BuildTransport = ({ email, password }) =>
  createTransport({
    service: 'gmail',
    auth: { user: email, pass: password },
    ...ONE_CONNECTION,
    connectionTimeout: 20_000,
    greetingTimeout: 20_000,
    socketTimeout: 30_000,
  });

/** The Gmail account that payment reminders are sent from. Its password never leaves the host. */
export function openEmail({ dataFolder, secrets, log, buildTransport = buildGmailTransport }: Options) {
  const path = join(dataFolder, 'gmail-account.json');

  const load = async (): Promise<StoredAccount | undefined> => {
    try {
      const stored = await readJsonFile(path);
      if (stored === undefined) return undefined;
      if (!isPlainObject(stored) || typeof stored.email !== 'string') throw new Error('It names no address.');
      const account: StoredAccount = { email: stored.email };
      // A file of an earlier version, with the password in it.
      if (stored.encrypted === false && typeof stored.secret === 'string')
        account.password = Buffer.from(stored.secret, 'base64').toString('utf8');
      return account;
    } catch (error) {
      log.warn({ err: error }, 'gmail-account.json is corrupted or unreadable — treating as unconfigured');
      return undefined;
    }
  };
  const decryptPassword = async (account: StoredAccount): Promise<string> => {
    const password = account.password ?? (await secrets.get(PASSWORD));
    if (!password)
      throw new Error(
        "The app password of the Gmail account isn't on this computer any more. Connect the account again in Settings ▸ Party Settings ▸ Gmail Sender.",
      );
    return password;
  };
  const forget = async (): Promise<void> => {
    await rm(path, { force: true });
    await secrets.delete(PASSWORD);
  };

  /** In place of a text, a page could name a file or an address whose content goes out. */
  const FROM_TEXT_ALONE = { disableFileAccess: true, disableUrlAccess: true };
  /** All letters wait for each other, as Gmail refuses an account that opens many connections at once. */
  const queue = new SerialQueue();
  /** How many letters went to each address today. In a file, as whoever starts the program again could send as many once more. */
  const sentPath = join(dataFolder, 'sent-letters.json');
  const readSent = async (): Promise<Map<string, number>> => {
    const { data } = SENT.safeParse(await readJsonFile(sentPath));
    return new Map(data?.day === todayStr() ? data.letters : []);
  };
  const noteFailure = (error: unknown): void => log.error({ err: error }, 'Failed to send reminder email via Gmail');
  const sendInTurn = async (messages: readonly EmailMessage[], refuse: Refuse): Promise<(string | null)[]> => {
    const account = await load();
    if (!account)
      throw new Error('No Gmail account is connected. Connect one in Settings ▸ Party Settings ▸ Gmail Sender.');
    const password = await decryptPassword(account).catch((error: unknown) => {
      noteFailure(error);
      throw error;
    });
    const transport = buildTransport({ email: account.email, password });
    const reasons: (string | null)[] = [];
    try {
      for (const { to, subject, text } of messages) {
        const sent = await readSent();
        const inAll = sum([...sent.values()]);
        const had = sent.get(to) ?? 0;
        const refusal = refuse(to, had, inAll);
        if (refusal !== null) {
          reasons.push(refusal);
          continue;
        }
        const note = (letters: number): Promise<void> =>
          writeJsonFile(sentPath, { day: todayStr(), letters: [...sent.set(to, letters)] } satisfies z.infer<
            typeof SENT
          >);
        // Before it goes, as the program may end meanwhile.
        await note(had + addressesIn(to));
        try {
          await transport.sendMail({ ...FROM_TEXT_ALONE, from: account.email, to, subject, text });
          reasons.push(null);
        } catch (error) {
          noteFailure(error);
          await note(had);
          const reason = messageOf(describeSendError(error));
          // Without a connection or a sign-in, each of the others would only wait for the same refusal.
          if (!concernsOneMessage(error)) return [...reasons, ...messages.slice(reasons.length).map(() => reason)];
          reasons.push(reason);
        }
      }
      return reasons;
    } finally {
      transport.close();
    }
  };

  /** Sends messages through one connection, and answers why each was not sent, or null. Fails when none can be. */
  const sendAll = (messages: readonly EmailMessage[], refuse: Refuse = () => null): Promise<(string | null)[]> =>
    queue.run(() => sendInTurn(messages, refuse));

  return {
    async getGmailAccount(): Promise<{ email: string } | null> {
      const account = await load();
      return account ? { email: account.email } : null;
    },

    async saveGmailAccount(input: { email: string; appPassword: string }): Promise<{ email: string }> {
      const account = { email: input.email.trim(), password: input.appPassword.trim() };
      if (!account.email) throw new Error('Enter the Gmail address to send reminders from.');
      if (!account.password) throw new Error('Enter the 16-character Google App Password.');
      try {
        const transport = buildTransport(account);
        await transport.verify().finally(() => transport.close());
      } catch (error) {
        await forget();
        throw describeSendError(error);
      }
      // Stores the account only after the check. Until then `getGmailAccount` must not report it as connected.
      await secrets.set(PASSWORD, account.password);
      await writeJsonFile(path, { email: account.email, encrypted: true });
      return { email: account.email };
    },

    async clearGmailAccount(): Promise<{ cleared: boolean }> {
      const cleared = (await readJsonFile(path).catch(() => null)) !== undefined;
      await forget();
      return { cleared };
    },

    async sendReminderEmail(message: EmailMessage, refuse?: Refuse): Promise<{ sent: true }> {
      if (!message.to.trim()) throw new Error('This party has no email address on file.');
      const [reason] = await sendAll([message], refuse);
      if (reason) throw new Error(reason);
      return { sent: true };
    },

    sendAll,
  };
}

export function registerEmailIpc(
  bridge: Pick<BridgeServer, 'register' | 'shift'>,
  email: ReturnType<typeof openEmail>,
  books: Pick<ErpExecutor, 'query'>,
  isOwner: () => Promise<boolean>,
): void {
  /**
   * The letters go out in the shop's name. Whoever may see its parties may remind them, and writes to nobody else. Gmail
   * closes an account that sends thousands, so each party gets one a day.
   */
  const toParties = async (messages: readonly EmailMessage[]): Promise<Refuse> => {
    const { name } = bridge.shift;
    const most = (await isOwner()) ? Infinity : MOST_BY_STAFF;
    const known = await books.query<{ email: string; parties: number }>(
      'SELECT email, count(*) AS parties FROM companies WHERE email IN (SELECT value FROM json_each(?)) GROUP BY email',
      [JSON.stringify(messages.map(({ to }) => to))],
    );
    const partiesAt = new Map(known.map(({ email, parties }) => [email, parties]));
    if (messages.some(({ to }) => to.trim() && !partiesAt.has(to)))
      throw new Error('Reminders go only to the addresses that your parties have now. Look at the party again.');
    return (to, hadToday, inAll) => {
      if (bridge.shift.name !== name)
        throw new Error('Whoever sent these reminders has signed out. The rest were not sent.');
      if (inAll + addressesIn(to) > most) return `${most} reminders went out today. Ask the owner to send the rest.`;
      return hadToday < (partiesAt.get(to) ?? 1) ? null : `${to} has had a reminder today. Send the next one tomorrow.`;
    };
  };
  bridge.register('email', {
    getGmailAccount: () => email.getGmailAccount(),
    saveGmailAccount: (_caller, input) => email.saveGmailAccount(input),
    clearGmailAccount: () => email.clearGmailAccount(),
    send: async (_caller, message) => email.sendReminderEmail(message, await toParties([message])),
    sendAll: async (_caller, messages) => email.sendAll(messages, await toParties(messages)),
  });
}

/** Whether the server refused the address or the message and takes others. 421 means that it ends the connection. */
const concernsOneMessage = (error: unknown): boolean =>
  ['EENVELOPE', 'EMESSAGE'].includes(codeOf(error)) &&
  !(error instanceof Error && 'responseCode' in error && error.responseCode === 421);

/** Makes a sentence for the user, without the error's code: errors with one don't reach the screen as they are. */
function describeSendError(error: unknown): Error {
  const message = error instanceof Error ? error.message : '';
  if (REJECTED.some((words) => message.toLowerCase().includes(words))) {
    return new Error(
      'Gmail rejected the address/App Password. Make sure 2-Step Verification is on and you generated an App Password (not your normal Gmail password).',
    );
  }
  const isOffline = ['ECONNREFUSED', 'ESOCKET', 'EDNS', 'ECONNECTION', 'ETIMEDOUT'].includes(codeOf(error));
  return new Error(
    isOffline || message === '' ? 'Could not connect to Gmail. Check the internet connection and try again.' : message,
  );
}
