import { rm } from 'node:fs/promises';
import type { Database } from 'better-sqlite3';
import type { BridgeServer } from '#bridge/server';
import { imagesDir } from '../files/storedImages';
import type { Reminders } from '../reminders/reminders';
import type { SignedIn } from '../staff/signedIn';
import { keepShop } from './keepCopy';

interface AccountOptions {
  dataFolder: string;
  getDb: () => Database;
  /** Whether any window has a sale that isn't stored yet. */
  isSaleOpen: () => boolean;
  reminders: Reminders;
  email: { clearGmailAccount(): Promise<unknown> };
  signedIn: Pick<SignedIn, 'noteHandOver'>;
}

/**
 * Prepares this computer for another shop: keeps a copy of the present shop's data, and removes all of it but the books
 * and the settings.
 */
export function registerAccountIpc(
  bridge: BridgeServer,
  { dataFolder, getDb, isSaleOpen, reminders, email, signedIn }: AccountOptions,
): void {
  bridge.register('account', {
    keepCopy: async (_caller, owner) => {
      if (isSaleOpen())
        throw new Error('A sale is still open in another window. Save or cancel it there, then try again.');
      const path = await keepShop(getDb(), dataFolder, owner);
      signedIn.noteHandOver('copied');
      return { path };
    },
    forgetShop: async () => {
      await email.clearGmailAccount();
      await reminders.clearReminders();
      await rm(imagesDir(dataFolder), { recursive: true, force: true });
    },
  });
}
