import { Pace } from '#basics/pace';
import { startCloud, type Cloud } from '#cloud/server';
import type { Notification } from '#platform/notifications';
import { accountsPath } from '../dataFolder';
import type { Log } from '../log';

/** Starts the accounts service of a shop that has no cloud. If that fails, whoever is signed in can go on selling. */
export async function startOwnCloud(
  dataFolder: string,
  showNotification: (notification: Notification) => Promise<boolean>,
  log: Log,
): Promise<Cloud | undefined> {
  // A script in a page that somebody has left open could ask for codes the whole night.
  const notifications = new Pace(5, 60_000);
  const tellOwner = (title: string, text: string): void => {
    // To the terminal and the desktop, but not to the log file: it may hold a code.
    console.log(`\n  ${title}: ${text}\n`);
    if (notifications.allows()) void showNotification({ title, body: text });
  };
  const path = accountsPath(dataFolder);
  try {
    // Only the till calls it. Others could slow down its sales, and fill the screen with codes for new accounts.
    return await startCloud({ path, tellOwner, isWithin: true });
  } catch (error) {
    log.error({ err: error }, 'The accounts of this computer could not be opened');
    tellOwner(
      'Nobody can sign in',
      `Whoever is signed in can go on selling, but should not sign out. For others, put ${path} back from a copy and start TAVO again.`,
    );
    return undefined;
  }
}
