/*
 * Checks phone numbers, message links, pictures, saved files and Gmail, with and without a host. A
 * test plays the desktop by putting a partial host into `globalThis.api`, which is emptied after
 * each test. Where a test covers both cases, its steps without a host must therefore come before
 * `onDesktop`.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { buildWhatsAppUrl, normalizePhone, sendEmail, sendSms } from './contactLinks';
import { getGmailAccount, sendReminderEmail } from './gmail';
import { pickImage } from './pickFiles';
import { saveFile } from './saveFile';
import { resolveStoredImage, saveStoredImage } from './storedImages';

/** A desktop that answers these channels and no others. */
function onDesktop(areas: { [A in keyof HostApi]?: Partial<HostApi[A]> }): void {
  // The cast lets a test name just the channels it expects. Calling one that was left out throws.
  globalThis.api = areas as HostApi;
}
afterEach(() => void (globalThis.api = undefined));

// With `undefined` the default country code applies. "300 1234567" has ten digits starting with 3,
// so it gets 92 in front, whereas "+30 0123 4567" leaves the same kind of digits but keeps its own
// country, as the plus is looked at first. Of two numbers typed together, the first counts.
it.each([
  ['0300 123-4567', undefined, '923001234567'],
  ['+44 20 7946 0000', undefined, '442079460000'],
  ['0044 20 7946 0000', undefined, '442079460000'],
  ['300 1234567', undefined, '923001234567'],
  ['+30 0123 4567', undefined, '3001234567'],
  ['0300 1234567', '971', '9713001234567'],
  ['0321-4455667 / 0300-9876543', undefined, '923214455667'],
  ['03214455667 03009876543', undefined, '923214455667'],
  ['042/35761234', undefined, '924235761234'],
  ['', undefined, ''],
])('reads the phone number "%s"', (typed, country, number) => expect(normalizePhone(typed, country)).toBe(number));

it('writes links that carry the message whole', async () => {
  const openExternal = vi.fn(async () => ({ opened: true as const }));
  onDesktop({ share: { openExternal } });
  // An unencoded "&" would end the text at "Rs 5 ".
  expect(buildWhatsAppUrl({ text: 'Rs 5 & more' })).toMatch(/\/\?text=Rs%205%20%26%20more$/);
  // In the third address only the first "%40" turns back into "@"; the "?" stays encoded, so no
  // bcc field arises. In the last, "0300 1" becomes 03001, then 92 and 3001.
  expect([
    await sendEmail({ to: 'a@b.pk' }),
    await sendEmail({}),
    await sendEmail({ to: 'a@b.pk?bcc=c@d.pk' }),
    await sendEmail({ to: 'a@b.pk', subject: 'Due?', body: 'Rs 5' }),
    await sendSms({ phone: '0300 1', text: 'Hi there' }),
  ]).toEqual([
    { url: 'mailto:a@b.pk' },
    { url: 'mailto:' },
    { url: 'mailto:a@b.pk%3Fbcc%3Dc%40d.pk' },
    { url: 'mailto:a@b.pk?subject=Due%3F&body=Rs%205' },
    { url: 'sms:923001?body=Hi%20there' },
  ]);
  // Five sends, five openings: building the WhatsApp link opened nothing.
  expect(openExternal).toHaveBeenCalledTimes(5);
});

it('says when the browser blocked the tab of a message', async () => {
  // The opener starts with a value, so that finding null later proves it was cleared.
  const tab = { opener: 'this page' };
  const open = vi.fn<() => typeof tab | null>(() => tab);
  vi.stubGlobal('window', { open });
  onTestFinished(() => void vi.unstubAllGlobals());
  await sendSms({ phone: '0300 1' });
  expect(tab.opener).toBeNull();
  // From here on `window.open` answers null, as a browser does for a blocked pop-up.
  open.mockReturnValue(null);
  await expect(sendSms({ phone: '0300 1' })).rejects.toThrow('Allow pop-ups');
});

describe('pictures', () => {
  it('are chosen one at a time, and not at all when the user cancels', async () => {
    const pickImages = vi.fn(async () => ({ canceled: false, paths: ['/a.jpg', '/b.jpg'] }));
    const readAsBase64 = vi.fn(async () => 'AAAA');
    onDesktop({ files: { pickImages, readAsBase64 } });
    expect(await pickImage()).toEqual({ path: '/a.jpg', base64Data: 'AAAA' });
    // One read, of "/a.jpg", shows that the second path is ignored even if the dialog returns it.
    expect([pickImages.mock.calls, readAsBase64.mock.calls]).toEqual([[[{ multiple: false }]], [['/a.jpg']]]);
    pickImages.mockResolvedValue({ canceled: true, paths: [] });
    expect(await pickImage()).toBeNull();
  });

  // The scheme may be in capitals. A bare file name needs a host to read it, so it gives null
  // here.
  it.each([
    ['', null],
    ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
    ['HTTPS://cloud.pk/a.png', 'HTTPS://cloud.pk/a.png'],
    ['a.png', null],
  ])('"%s" shows without a host as %s', async (reference, address) =>
    expect(await resolveStoredImage(reference)).toBe(address),
  );

  it('are stored by the host, and without one in the reference itself', async () => {
    expect(await saveStoredImage({ base64Data: 'AA' }, 'items')).toBe('data:image/png;base64,AA');
    const keep = vi.fn(async () => ({ fileName: 'items-1.jpg' }));
    onDesktop({ files: { saveStoredImage: keep, readStoredImageAsDataUrl: async (name) => `data:${name}` } });
    expect(await saveStoredImage({ path: '/a.jpg', base64Data: 'AA' }, 'items')).toBe('items-1.jpg');
    // The host gets the contents first, then the path they came from, then the folder word that
    // was passed in.
    expect(keep).toHaveBeenCalledWith('AA', '/a.jpg', 'items');
    expect(await resolveStoredImage('items-1.jpg')).toBe('data:items-1.jpg');
    // A record can't bring a drawing of its own, at which the till stands still.
    expect(await resolveStoredImage('data:image/svg+xml,<svg/>')).toBeNull();
  });
});

it('saves a file where the user says, or nowhere', async () => {
  // The cast widens the type of `path`, so that the cancelled answer below may hold null.
  const pickSaveLocation = vi.fn(async () => ({ canceled: false, path: '/out.pdf' as string | null }));
  const writeBase64 = vi.fn(async (path: string) => ({ path }));
  onDesktop({ files: { pickSaveLocation, writeBase64 } });
  const file = { base64Data: 'AA', defaultPath: 'bill.pdf' };
  expect(await saveFile(file)).toEqual({ path: '/out.pdf' });
  pickSaveLocation.mockResolvedValue({ canceled: true, path: null });
  expect(await saveFile(file)).toBeNull();
  // Compared after both saves, the single call proves that the cancelled one wrote nothing.
  expect(writeBase64.mock.calls).toEqual([['/out.pdf', 'AA']]);
});

it('sends through Gmail only on the desktop, and only to somebody', async () => {
  await expect(sendReminderEmail({ to: 'a@b.pk', subject: 'Due' })).rejects.toThrow(
    'Sending via Gmail is only available in the desktop app.',
  );
  expect(await getGmailAccount()).toBeNull();
  const send = vi.fn(async () => ({ sent: true as const }));
  onDesktop({ email: { send } });
  await expect(sendReminderEmail({ subject: 'Due' })).rejects.toThrow('This party has no email address.');
  await sendReminderEmail({ to: 'a@b.pk', subject: 'Due' });
  // The call without a recipient never reached the host, and a missing text arrives as an empty
  // one.
  expect(send.mock.calls).toEqual([[{ to: 'a@b.pk', subject: 'Due', text: '' }]]);
});
