/*
 * Tests payment reminders from the filled template to the link or e-mail that leaves the app. The
 * host is replaced by mocks for links and Gmail, which are set anew before each test; the tests
 * read what these mocks received, what was returned and which toasts appeared. The three parties
 * differ in what they lack, so each channel has somebody to skip.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { testParty } from '#data/books/testRows';
import { setSettings } from '#data/settings/settingsStore';
import { overhearToasts, type ToastMessage } from '#kit/toasts/notify';
import { channelOptions, fillTemplate, partiesWithDues, remindAll, sendViaChannel } from './reminders';

const ASIF = testParty({ id: 1, name: 'Asif', balance: 1500, phone: '3001234567', email: 'asif@shop.pk' });
/**
 * A dash in place of the phone counts as no number, so an SMS round skips this party.
 */
const BILAL = testParty({ id: 2, name: 'Bilal', balance: 20, phone: '—' });
const CHAND = testParty({ id: 3, name: 'Chand', balance: 5, phone: '+923007654321' });

const openExternal = vi.fn<HostApi['share']['openExternal']>();
const send = vi.fn<HostApi['email']['send']>();
const sendAll = vi.fn<HostApi['email']['sendAll']>();
const getGmailAccount = vi.fn<HostApi['email']['getGmailAccount']>();
/**
 * Decoded, so that the expected links can be written with plain spaces and commas.
 */
const links = () => openExternal.mock.calls.map(([url]) => decodeURIComponent(url));

beforeEach(() => {
  // The reset also drops the mocked answers, so each one is given again. Only sendAll stays
  // without one, and a test that reaches it has to supply its own.
  openExternal.mockReset().mockResolvedValue({ opened: true });
  send.mockReset().mockResolvedValue({ sent: true });
  sendAll.mockReset();
  getGmailAccount.mockReset().mockResolvedValue({ email: 'shop@gmail.com' });
  // Reminders ask for nothing else of the host.
  globalThis.api = { share: { openExternal }, email: { send, sendAll, getGmailAccount } } as unknown as HostApi;
});
afterEach(() => void (globalThis.api = undefined));

// A credit of 200 is shown as Rs 0, not as a negative debt. In the last case the name holds "$&",
// which String.replace would expand in a replacement string, and a placeholder of its own; both
// must come out as typed.
it.each([
  [ASIF, 'Asif, Rs 1,500, Asif'],
  [{ ...ASIF, balance: -200 }, 'Asif, Rs 0, Asif'],
  [{ ...ASIF, name: '$& {balance}' }, '$& {balance}, Rs 1,500, $& {balance}'],
])('fills every placeholder once (%#)', (party, text) => {
  expect(fillTemplate('{party}, {balance}, {party}', party)).toBe(text);
});

it('reminds only those who owe, and offers e-mail only with an address', () => {
  expect(partiesWithDues([ASIF, { ...BILAL, balance: 0 }, { ...CHAND, balance: -5 }])).toEqual([ASIF]);
  expect([ASIF, CHAND].map(channelOptions)).toEqual([
    ['WhatsApp', 'SMS', 'Email'],
    ['WhatsApp', 'SMS'],
  ]);
});

// A debt of 0.3 counts while round-off is off, and disappears once it is on, since it rounds to
// nothing.
it('asks nobody for what the shop’s round-off leaves of a debt', () => {
  const parties = [ASIF, { ...CHAND, balance: 0.3 }];
  expect(partiesWithDues(parties)).toEqual(parties);
  // The mocked host has only share and email, so it is taken away before the settings are written.
  globalThis.api = undefined;
  setSettings({ toggles: { txn_auto_round: true } });
  expect(partiesWithDues(parties)).toEqual([ASIF]);
  // afterEach does not reset the settings, so round-off is switched off here to keep it out of the
  // later tests.
  setSettings({ toggles: { txn_auto_round: false } });
});

it('opens a draft in the mail program only when Gmail is not there or refuses', async () => {
  const toasts: ToastMessage[] = [];
  const stop = overhearToasts((toast) => toasts.push(toast));
  // An undefined result means that Gmail took the message, and no link is opened.
  expect(await sendViaChannel({ channel: 'Email', viaGmail: true }, ASIF, 'first')).toBeUndefined();
  send.mockRejectedValue(new Error('No account.'));
  // A refusal returns its reason and still opens a draft, so the text is not lost.
  expect(await sendViaChannel({ channel: 'Email', viaGmail: true }, ASIF, 'second')).toBe('No account.');
  await sendViaChannel({ channel: 'Email', viaGmail: false }, ASIF, 'third');
  stop();
  expect(toasts).toEqual([
    { title: 'Reminder emailed', body: 'asif@shop.pk' },
    { title: 'Could not send via Gmail', body: 'No account.', intent: 'warning' },
  ]);
  // The first message is absent because Gmail sent it. The second fell back to a draft, and the
  // third never tried Gmail.
  expect(links()).toEqual(
    ['second', 'third'].map((body) => `mailto:asif@shop.pk?subject=Payment Reminder&body=${body}`),
  );
});

it('counts the parties that it skipped or could not reach', async () => {
  const bySms = { channel: 'SMS', viaGmail: false } as const;
  expect(await remindAll(bySms, [ASIF, CHAND], '{balance}')).toEqual({ sent: 2, missed: [] });
  // Both ways of writing a number end in the same form: 3001234567 gains the 92, and +923007654321
  // loses its plus sign.
  expect(links()).toEqual(['sms:923001234567?body=Rs 1,500', 'sms:923007654321?body=Rs 5']);

  // Fails for the first link only. Asif is missed, Bilal is skipped without a link, and Chand
  // still gets his, so one failure does not end the round.
  openExternal.mockRejectedValueOnce(new Error('Nothing opened the link.'));
  expect(await remindAll(bySms, [ASIF, BILAL, CHAND], '')).toMatchObject({
    sent: 1,
    missed: ['Asif', 'Bilal'],
    warning: {
      title: '2 parties not reminded',
      body: 'Skipped 1 party with no phone number. Nothing opened the link.',
    },
  });
  // Neither party has an address, so nothing is left to send and the host must not be asked at
  // all.
  expect(await remindAll({ channel: 'Email', viaGmail: true }, [BILAL, CHAND], '')).toMatchObject({
    sent: 0,
    warning: { body: 'Skipped 2 parties with no email address.' },
  });
  expect(sendAll).not.toHaveBeenCalled();
});

it('hands all e-mails over in one request, and names who got none', async () => {
  const byEmail = { channel: 'Email', viaGmail: true } as const;
  const all = [ASIF, BILAL, { ...CHAND, email: 'chand@shop.pk' }];
  // The answers match the e-mails by position, not the parties: null is Asif's success, and the
  // error belongs to Chand, as Bilal was never in the request.
  sendAll.mockResolvedValue([null, '550 No such user']);
  expect(await remindAll(byEmail, all, '{party}')).toEqual({
    sent: 1,
    missed: ['Bilal', 'Chand'],
    warning: {
      title: '2 parties not reminded',
      body: 'Skipped 1 party with no email address. 550 No such user.',
      intent: 'warning',
    },
  });
  expect(sendAll.mock.calls).toEqual([
    [
      [
        { to: 'asif@shop.pk', subject: 'Payment Reminder', text: 'Asif' },
        { to: 'chand@shop.pk', subject: 'Payment Reminder', text: 'Chand' },
      ],
    ],
  ]);
  // An e-mail that Gmail could not deliver in a bulk round opens no draft, unlike a single
  // reminder.
  expect(links()).toEqual([]);

  // Without a Gmail account the round falls back to drafts, and an opened draft counts as sent.
  getGmailAccount.mockResolvedValue(null);
  expect(await remindAll(byEmail, [ASIF], '{party}')).toEqual({ sent: 1, missed: [] });
  expect(links()).toEqual(['mailto:asif@shop.pk?subject=Payment Reminder&body=Asif']);
});
