import { notifyFailure } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import { html } from '#shared/printing/html';
import { genericDocToDoc, type GenericDoc } from '#shared/printing/toPrintDoc';
import { sendEmail, sendSms, sendWhatsApp } from '../files/contactLinks';
import { renderTxnPrintHtml } from './printDocHtml';
import { printHtml } from './printingService';

/** Something to send to somebody. */
export interface Shared {
  /** The word for it, such as "invoice". */
  subject?: string;
  /** The message. Without one it names the subject. */
  text?: string;
  url?: string;
  phone?: string;
  /** A whole page, for the PDF. */
  printHtmlDoc?: string;
  /** Draws it as a PNG picture. */
  imageFactory?: () => Promise<Blob | null | undefined>;
  imageName?: string;
}

interface Message extends Shared {
  subject: string;
  body: string;
}

interface ShareChannel {
  name: string;
  isOffered?(shared: Shared): boolean;
  /** Whether a picture goes along, where there is one. */
  takesImage?: boolean;
  /** `isPictureCopied`: the user pastes a picture into the chat, which needs no text then. */
  send(message: Message, isPictureCopied: boolean): Promise<unknown>;
}

const joined = (by: string, { body, url }: Message): string => [body, url].filter(Boolean).join(by);

export const SHARE_CHANNELS: readonly ShareChannel[] = [
  {
    name: 'WhatsApp',
    takesImage: true,
    send: async (message, isPictureCopied) => {
      await sendWhatsApp({ phone: message.phone, text: isPictureCopied ? '' : joined('\n', message) });
      notify('Opening WhatsApp…');
    },
  },
  {
    name: 'Email',
    takesImage: true,
    send: async (message) => {
      await sendEmail({ subject: `Your ${message.subject}`, body: joined('\n\n', message) });
      notify('Draft email created');
    },
  },
  {
    name: 'SMS',
    takesImage: true,
    send: async (message, isPictureCopied) => {
      await sendSms({ phone: message.phone, text: isPictureCopied ? '' : joined(' ', message) });
      notify('SMS composer opened');
    },
  },
  { name: 'Share Image', isOffered: ({ imageFactory }) => imageFactory !== undefined, send: shareImage },
  {
    name: 'Copy Link',
    send: async ({ url, body }) => {
      await navigator.clipboard.writeText(url || body).catch(() => {
        throw new Error('The browser refused to copy it. Allow this page to use the clipboard, then try again.');
      });
      notify('Link copied to clipboard');
    },
  },
  {
    name: 'Download PDF',
    send: async ({ printHtmlDoc, subject, body }) => {
      const page = printHtmlDoc ?? plainPage(subject, body);
      const { savedAs } = await printHtml(page, { pageSize: 'A4', landscape: false, deviceName: null });
      if (savedAs === undefined) notify('Opening print / Save as PDF…');
    },
  },
  {
    name: 'More Apps',
    isOffered: () => typeof navigator.share === 'function',
    send: ({ subject, body, url }) => navigator.share({ title: `Your ${subject}`, text: body, ...(url && { url }) }),
  },
];

/** A document in the form that is sent to its customer. Undefined when it can't be drawn; the user has been told. */
export async function documentToShare(doc: GenericDoc = {}): Promise<Shared | undefined> {
  const { docLabel, phone } = doc;
  try {
    const { html: printHtmlDoc } = await renderTxnPrintHtml(genericDocToDoc(doc), { title: docLabel });
    return { subject: docLabel, phone, printHtmlDoc };
  } catch (error) {
    notifyFailure(error, 'Could not prepare document to share');
    return undefined;
  }
}

/** Sends something through a channel, and tells the user how it went. */
export async function share(channel: ShareChannel, shared: Shared): Promise<void> {
  const subject = shared.subject || 'document';
  const message = { ...shared, subject, body: shared.text || `Here is your ${subject}.` };
  try {
    const image = channel.takesImage && shared.imageFactory ? await shareImage(message) : undefined;
    if (image !== 'shared') await channel.send(message, image === 'copied');
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return;
    notifyFailure(error, 'Share failed');
  }
}

/** Hands a picture to another program. Where that isn't possible, puts it into the clipboard and the downloads. */
async function shareImage({
  imageFactory,
  imageName = 'card.png',
  subject,
  body,
}: Message): Promise<'shared' | 'copied' | 'saved'> {
  const image = await imageFactory?.();
  if (!image) throw new Error('Could not create the image');
  const file = new File([image], imageName, { type: 'image/png' });
  if (navigator.canShare?.({ files: [file] })) {
    await navigator.share({ files: [file], title: `Your ${subject}`, text: body });
    return 'shared';
  }
  download(file);
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': file })]);
  } catch {
    notify('Card image saved — attach it to your message');
    return 'saved';
  }
  notify({ title: 'Card image copied — paste it (Ctrl+V) in the chat', body: 'A PNG copy was also saved.' });
  return 'copied';
}

function download(file: File): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 4000);
}

const plainPage = (subject: string, body: string): string =>
  html`<!doctype html>
<html>
<head><meta charset="utf-8"><title>${subject}</title></head>
<body style="padding:24px;font-family:'Segoe UI', Arial, sans-serif"><h2>${subject}</h2><p style="white-space:pre-line">${body}</p></body>
</html>`.markup;
