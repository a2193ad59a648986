// The shop that is here lies in the data folder. Others that this computer serves lie in folders of their own.
import { mkdir, readdir, rm, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { z } from 'zod';
import { moveIntoPlace, readJsonFile, syncFolder, writeJsonFile } from '#platform/files';
import type { Secrets } from '#platform/secrets';
import { isOthers, type DeviceOwner } from '#shared/permissions/signedIn';
import { carryCountersOver } from '../backup/replaceShop';
import { isShopsEntry } from '../dataFolder';
import { openConnection } from '../db/connection';
import { bringUpToDate, databasePath } from '../db/database';
import { keptFolder, noteShop, noteStaff, readShop, shopsPutAway } from '../shopHere';
import type { WaitingShop } from '../staff/signedIn';

const SIDE = z.object({ shop: z.string(), folder: z.string() });
const ORDER = z.object({ leaving: SIDE, coming: SIDE, step: z.enum(['leaving', 'coming', 'secrets']) });
type Order = z.infer<typeof ORDER>;

/** Once this file is written, the exchange is completed or undone, if need be by the next start. */
const orderPath = (dataFolder: string): string => join(dataFolder, 'exchange.json');

/** The data lies partly here and partly there. The database must stay closed until the next start has moved the rest. */
export class HalfMoved extends Error {}

const OWNER_FIRST =
  "It can't be told whose shop you work for, and its data may be on this computer already. Let the shop's owner sign in here first.";

/** Its staff could put it away whenever the owner isn't there, and be the owner here of a shop of their own. */
const hasStaff = (dataFolder: string): string =>
  `This shop has staff, so no other one is let in here. Use TAVO with another user account of this computer, or have the owner remove the staff first. If you don't know that shop, end TAVO, give the folder ${dataFolder} another name, and start TAVO again.`;

const areStaffIn = (db: Database): boolean =>
  db.prepare('SELECT 1 FROM shared_users WHERE deleted = 0').get() !== undefined;

export const isStaffed = async (dataFolder: string, db: () => Database): Promise<boolean> =>
  (await readShop(dataFolder))?.hasStaff || areStaffIn(db());

/** Notes beside the shop whether it has staff, as the books don't always know. To be called after each sync. */
export async function followStaff(dataFolder: string, db: Database, isWhole: boolean): Promise<void> {
  const isAnyIn = areStaffIn(db);
  // After a sync that failed, they may only not have come.
  if (isAnyIn || isWhole) await noteStaff(dataFolder, isAnyIn);
}

/**
 * The folder with what the newcomer's shop had here, or none for a new one. Fails if that may not begin here. `db` is the
 * present shop's, and its service may know of staff who were hired on another till.
 */
export async function findFolderOf(
  newcomer: WaitingShop,
  dataFolder: string,
  db: () => Database,
  isStaffedThere: () => Promise<boolean>,
): Promise<string | undefined> {
  const isNewcomers = (shop: DeviceOwner): boolean => !isOthers(shop, { ...newcomer, id: newcomer.account });
  const known = (await shopsPutAway(dataFolder)).find(isNewcomers);
  if (known) return known.folder;
  if (!newcomer.isOwnerKnown) throw new Error(OWNER_FIRST);
  if ((await isStaffed(dataFolder, db)) || (await isStaffedThere())) throw new Error(hasStaff(dataFolder));
  return undefined;
}

/** Makes an empty folder for a new shop. `db` is the present one's. */
export async function makeFolderFor(newcomer: DeviceOwner, dataFolder: string, db: () => Database): Promise<string> {
  const name = folderNameOf(newcomer);
  const folder = join(keptFolder(dataFolder), name);
  try {
    await mkdir(folder, { recursive: true });
    const books = openConnection(databasePath(folder));
    try {
      bringUpToDate(books, { info: () => undefined, warn: () => undefined });
      // The cloud may know rows of this shop by numbers that this computer has used.
      carryCountersOver(db, books);
      books.pragma('wal_checkpoint(TRUNCATE)');
    } finally {
      books.close();
    }
    // Written last: without it the folder is taken for no shop's.
    await noteShop(folder, newcomer);
    await syncFolder(folder);
    return name;
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}

/**
 * Puts the present shop away and the one in that folder in its place. No database may be open. If it fails, the present
 * shop is as it was, except after `HalfMoved`.
 */
export async function exchangeShops(dataFolder: string, folder: string, secrets: Secrets): Promise<void> {
  const present = await readShop(dataFolder);
  const coming = await readShop(join(keptFolder(dataFolder), folder));
  if (!present || !coming) throw new Error("It isn't known whose data this computer holds. Start TAVO again.");
  const order: Order = {
    leaving: { shop: present.id, folder: folderNameOf(present) },
    coming: { shop: coming.id, folder },
    step: 'leaving',
  };
  // If they can't be read, that has to show before anything is moved.
  await secrets.all();
  await writeJsonFile(orderPath(dataFolder), order);
  try {
    await moveShops(dataFolder);
    await secrets.edit((values) => exchangeSecrets(values, order));
  } catch (error) {
    await undo(dataFolder).catch((cause: unknown) => {
      throw new HalfMoved("The other shop's data could not be moved.", { cause });
    });
    throw error;
  }
  // If this fails, the next start tidies up.
  await finishExchange(dataFolder, secrets).catch(() => undefined);
}

/** Completes the moves of an exchange that was cut short. To be called before the database is opened. */
export async function moveShops(dataFolder: string): Promise<void> {
  const order = await readOrder(dataFolder);
  if (!order || order.step === 'secrets') return;
  const { leaving, coming } = pathsOf(dataFolder, order);
  if (order.step === 'leaving') {
    await mkdir(leaving, { recursive: true });
    await moveShop(dataFolder, leaving);
    await writeJsonFile(orderPath(dataFolder), { ...order, step: 'coming' });
  }
  await moveShop(coming, dataFolder);
  await writeJsonFile(orderPath(dataFolder), { ...order, step: 'secrets' });
}

/** The last step of an exchange: passwords and keys go with their shop. Does nothing when there is none to finish. */
export async function finishExchange(dataFolder: string, secrets: Secrets): Promise<void> {
  const order = await readOrder(dataFolder);
  if (order?.step !== 'secrets') return;
  await secrets.edit((values) => exchangeSecrets(values, order));
  await rm(orderPath(dataFolder));
  // Somebody may have put files of their own there, and then the folder stays.
  await rmdir(pathsOf(dataFolder, order).coming).catch(() => undefined);
}

const PRESENT = 'host.secretsOf';
const keptSecretsOf = (shop: string): string => `host.keptSecrets.${shop}`;
/** The others belong to the program itself, or to whoever is signed in. */
const isShopsSecret = (name: string): boolean => !/^(host|account)\./.test(name);

/** Done again after it was cut short, it changes nothing. */
function exchangeSecrets(values: Map<string, string>, { leaving, coming }: Order): void {
  if (values.get(PRESENT) === coming.shop) return;
  const own = [...values].filter(([name]) => isShopsSecret(name));
  for (const [name] of own) values.delete(name);
  values.set(keptSecretsOf(leaving.shop), JSON.stringify(Object.fromEntries(own)));
  const back = JSON.parse(values.get(keptSecretsOf(coming.shop)) ?? '{}') as Record<string, string>;
  for (const [name, value] of Object.entries(back)) values.set(name, value);
  values.delete(keptSecretsOf(coming.shop));
  values.set(PRESENT, coming.shop);
}

async function undo(dataFolder: string): Promise<void> {
  const order = await readOrder(dataFolder);
  if (!order) return;
  const { leaving, coming } = pathsOf(dataFolder, order);
  if (order.step !== 'leaving') await moveShop(dataFolder, coming);
  await moveShop(leaving, dataFolder);
  await rm(orderPath(dataFolder));
}

async function moveShop(from: string, to: string): Promise<void> {
  for (const name of (await readdir(from)).filter(isShopsEntry)) await moveIntoPlace(join(from, name), join(to, name));
}

async function readOrder(dataFolder: string): Promise<Order | undefined> {
  const stored = await readJsonFile(orderPath(dataFolder));
  return stored === undefined ? undefined : ORDER.parse(stored);
}

const pathsOf = (dataFolder: string, { leaving, coming }: Order) => ({
  leaving: join(keptFolder(dataFolder), leaving.folder),
  coming: join(keptFolder(dataFolder), coming.folder),
});

function folderNameOf({ username }: DeviceOwner): string {
  const time = new Date().toISOString().replace(/[:.]/g, '-');
  return `${username.replace(/[^a-z0-9]+/gi, '-').slice(0, 60)}-${time}`;
}
