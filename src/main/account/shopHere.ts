import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import { readJsonFile, writeJsonFile } from '#platform/files';
import type { DeviceOwner } from '#shared/permissions/signedIn';

const SHOP = z.object({
  /** Stays the same when the shop gets another account. */
  id: z.string(),
  username: z.string(),
  account: z.string().nullable(),
});

/** The shop whose data a folder holds. It is noted beside the data, so that the two can't come apart. */
export type ShopHere = z.infer<typeof SHOP>;

const pathIn = (folder: string): string => join(folder, 'shop.json');

/** Undefined for data that is nobody's yet. */
export async function readShop(folder: string): Promise<ShopHere | undefined> {
  return SHOP.safeParse(await readJsonFile(pathIn(folder))).data;
}

export async function noteShop(folder: string, { username, account }: DeviceOwner): Promise<void> {
  const known = await readShop(folder).catch(() => undefined);
  await writeJsonFile(pathIn(folder), { id: known?.id ?? randomUUID(), username, account });
}
