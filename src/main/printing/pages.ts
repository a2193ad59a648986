/*
 * Opens the pages that print through an installed browser. If none is found, it still returns the
 * same set of methods, and each print job fails with a sentence that tells what to install.
 */
import { join } from 'node:path';
import { findBrowser } from '#platform/browser';
import { openPages, type Pages } from '#platform/pages';
import type { Clock } from '../clock/clock';

/** Prints with the browser of this computer, which is started for the first page. */
export function openPrintPages(dataFolder: string, { after }: Clock): Pages {
  const { executablePath, reason } = findBrowser('pages');
  if (executablePath) return openPages({ executablePath, folder: join(dataFolder, 'pages'), after });
  const refuse = (): Promise<never> =>
    Promise.reject(
      new Error(`TAVO prints with Chrome, Edge or Chromium. Install one of them, then start TAVO again. (${reason})`),
    );
  return {
    toPdf: refuse,
    print: refuse,
    paperFromRoll: refuse,
    // Nothing was started, so stopping and closing succeed.
    giveUp: async () => undefined,
    close: async () => undefined,
  };
}
