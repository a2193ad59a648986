import { isNativeMobile } from '#device/build';
import { DEFAULT_PHONE_DIAL_CODE, calledNumber } from '#shared/phoneNumbers/phoneNumbers';

const WHATSAPP = 'https://wa.me';

interface Message {
  phone?: string;
  text?: string;
}

/** A typed phone number with its country and without a plus. */
export function normalizePhone(typed: string | null | undefined, defaultCountryCode = DEFAULT_PHONE_DIAL_CODE): string {
  const number = calledNumber(typed).replace(/[^\d+]/g, '');
  if (number.startsWith('+')) return number.slice(1);
  if (number.startsWith('00')) return number.slice(2);
  // A mobile number without its 0 would be read as one of Greece, Italy or their neighbours.
  if (/^3\d{9}$/.test(number)) return defaultCountryCode + number;
  return number.startsWith('0') ? defaultCountryCode + number.slice(1) : number;
}

export const buildWhatsAppUrl = ({ phone, text, countryCode }: Message & { countryCode?: string }): string =>
  `${WHATSAPP}/${normalizePhone(phone, countryCode)}${text ? `?text=${encodeURIComponent(text)}` : ''}`;

/** Opens a chat with the message ready to send. */
export const sendWhatsApp = (message: Message & { countryCode?: string }): Promise<{ url: string }> =>
  open(buildWhatsAppUrl(message));

export const sendSms = ({ phone, text }: Message): Promise<{ url: string }> =>
  open(`sms:${normalizePhone(phone)}${text ? `?body=${encodeURIComponent(text)}` : ''}`);

/** Opens a draft in the mail program. */
export function sendEmail({
  to = '',
  ...fields
}: {
  to?: string;
  subject?: string;
  body?: string;
}): Promise<{ url: string }> {
  const parts = (['subject', 'body'] as const).flatMap((name) =>
    fields[name] ? [`${name}=${encodeURIComponent(fields[name])}`] : [],
  );
  // Encoded, the address can't bring fields of its own, such as a second recipient.
  const recipient = encodeURIComponent(to.trim()).replace('%40', '@');
  return open(`mailto:${recipient}${parts.length > 0 ? `?${parts.join('&')}` : ''}`);
}

/** Opens an address outside the program. */
export async function openExternal(url: string): Promise<{ opened: true }> {
  if (globalThis.api) return globalThis.api.share.openExternal(url);
  if (isNativeMobile()) window.open(url, '_blank', 'noopener,noreferrer');
  else openTab(url);
  return { opened: true };
}

/** Browsers let one click open one tab. With `noopener` the page couldn't tell whether a tab was blocked. */
function openTab(url: string): void {
  const tab = window.open(url, '_blank');
  if (!tab) throw new Error('The browser blocked a new tab. Allow pop-ups for this page, then try again.');
  tab.opener = null;
}

async function open(url: string): Promise<{ url: string }> {
  await openExternal(url);
  return { url };
}
