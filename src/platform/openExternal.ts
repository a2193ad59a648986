import { findProgram, runPowerShell, startProgram } from './programs';

const ALLOWED = ['http:', 'https:', 'mailto:', 'tel:', 'sms:'];

/**
 * Opens an address with the system's program for it, such as the browser. Fails when that refuses, and for any kind of
 * address that isn't listed above, since some start programs. `leadTo` answers another address that leads to a web page:
 * what a program is started with can be read by other users, and a message to a customer may be part of it.
 */
export async function openExternal(url: string, leadTo = (href: string): string => href): Promise<void> {
  if (!URL.canParse(url) || !ALLOWED.includes(new URL(url).protocol))
    throw new Error('Only web, mail, phone and SMS links can be opened.');
  const { href, protocol } = new URL(url);
  const isWebPage = protocol.startsWith('http');
  try {
    if (process.platform === 'win32') await openOnWindows(href);
    else await startProgram(process.platform === 'darwin' ? 'open' : opener(), [isWebPage ? leadTo(href) : href]);
  } catch (cause) {
    throw new Error('No program on this computer opened the link.', { cause });
  }
}

async function openOnWindows(href: string): Promise<void> {
  const { code, errors } = await runPowerShell('Start-Process -FilePath $env:OPEN_URL', { OPEN_URL: href });
  if (code !== 0) throw new Error(errors);
}

function opener(): string {
  const found = findProgram('xdg-open');
  if (!found) throw new Error('xdg-open is missing');
  return found;
}
