import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { findProgram, runPowerShell, startProgram } from './programs';

const ALLOWED = ['http:', 'https:', 'mailto:', 'tel:', 'sms:'];

/**
 * Opens an address with the system's program for it, such as the browser. Fails when that refuses, and for any kind of
 * address that isn't listed above, since some start programs.
 */
export async function openExternal(url: string): Promise<void> {
  if (!URL.canParse(url) || !ALLOWED.includes(new URL(url).protocol))
    throw new Error('Only web, mail, phone and SMS links can be opened.');
  const { href, protocol } = new URL(url);
  try {
    if (process.platform === 'win32') await openOnWindows(href);
    else if (protocol.startsWith('http')) await openByFile(href);
    else await startProgram(opener(), [href]);
  } catch (cause) {
    throw new Error('No program on this computer opened the link.', { cause });
  }
}

/**
 * Other users can read what a program is started with, and a message to a customer may be part of the address. So the
 * browser gets a file that only its own user can read, and which leads there.
 */
async function openByFile(href: string): Promise<void> {
  // Not in a hidden folder, nor among the temporary files: a browser that came as a snap sees neither.
  const file = join(homedir(), `TAVO ${randomUUID()}.html`);
  const address = href.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  const page = `<!doctype html><meta http-equiv="refresh" content="0; url=${address}"><a href="${address}">Go on</a>`;
  await writeFile(file, page, { mode: 0o600, flag: 'wx' });
  // It also goes when this program ends first.
  await startProgram('/bin/sh', ['-c', '(sleep 60; rm -f "$1") & exec "$0" "$1"', opener(), file]);
}

async function openOnWindows(href: string): Promise<void> {
  const { code, errors } = await runPowerShell('Start-Process -FilePath $env:OPEN_URL', { OPEN_URL: href });
  if (code !== 0) throw new Error(errors);
}

function opener(): string {
  if (process.platform === 'darwin') return 'open';
  const found = findProgram('xdg-open');
  if (!found) throw new Error('xdg-open is missing');
  return found;
}
