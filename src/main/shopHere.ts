import { randomUUID } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { ifThere, readJsonFile, writeJsonFile } from '#platform/files';
import type { DeviceOwner } from '#shared/permissions/signedIn';

const SHOP = z.object({
  /** Stays the same when the shop gets another account. */
  id: z.string(),
  username: z.string(),
  account: z.string().nullable(),
  email: z.string().nullish(),
  cloudBooks: z.string().nullish(),
  /** At the latest sync, or since somebody of them has signed in here. The books may have been emptied since, or come from a backup that is older than the staff. */
  hasStaff: z.boolean().optional(),
});

/** The shop whose data a folder holds. It is noted beside the data, so that the two can't come apart. */
type ShopHere = z.infer<typeof SHOP>;

const pathIn = (folder: string): string => join(folder, 'shop.json');

/** Undefined for data that is nobody's yet. */
export async function readShop(folder: string): Promise<ShopHere | undefined> {
  return SHOP.safeParse(await readJsonFile(pathIn(folder))).data;
}

export async function noteShop(folder: string, { username, account, email, cloudBooks }: DeviceOwner): Promise<void> {
  const known = await readShop(folder).catch(() => undefined);
  await writeJsonFile(pathIn(folder), { id: randomUUID(), ...known, username, account, email, cloudBooks });
}

export async function noteStaff(folder: string, hasStaff: boolean): Promise<void> {
  const shop = await readShop(folder).catch(() => undefined);
  if (shop && shop.hasStaff !== hasStaff) await writeJsonFile(pathIn(folder), { ...shop, hasStaff });
}

/** Where the other shops' data lies. No clean-up touches this folder, and no page can read in it. */
export const keptFolder = (dataFolder: string): string => join(dataFolder, 'kept');

/** The other shops that are on this computer, with the folders that hold them. The last one that was put away comes first. */
export async function shopsPutAway(dataFolder: string): Promise<(ShopHere & { folder: string })[]> {
  const kept = keptFolder(dataFolder);
  const names = await ifThere(readdir(kept));
  const shops = (names ?? [])
    .sort()
    .reverse()
    // One that can't be read is no reason to keep another shop out.
    .map(async (folder) => ({ folder, shop: await readShop(join(kept, folder)).catch(() => undefined) }));
  return (await Promise.all(shops)).flatMap(({ folder, shop }) => (shop ? [{ ...shop, folder }] : []));
}
