import { join } from 'node:path';
import { z } from 'zod';
import { hashPassword, isPassword } from '#cloud/passwords';
import { readJsonFile, writeJsonFile } from '#platform/files';

/** No page can read or write it. */
const pathIn = (dataFolder: string): string => join(dataFolder, 'service.json');
const SERVICE = z.object({
  /** That of the last start. Empty for the till's own. */
  address: z.string(),
  /** The latest sign-in of the shop's owner with a password, of which this is the hash. */
  owner: z.object({ address: z.string(), password: z.string() }).optional(),
});

const read = async (dataFolder: string): Promise<z.infer<typeof SERVICE>> => {
  const stored = await readJsonFile(pathIn(dataFolder));
  return stored === undefined ? { address: '' } : SERVICE.parse(stored);
};
const change = async (dataFolder: string, changes: Partial<z.infer<typeof SERVICE>>): Promise<void> =>
  writeJsonFile(pathIn(dataFolder), { ...(await read(dataFolder)), ...changes });

/** The address of the till's service: the one that is `named`, or else the one of its last start. */
export const serviceOfTill = async (dataFolder: string, named: string | undefined): Promise<string> =>
  named ?? (await read(dataFolder)).address;

export const noteServiceOfTill = (dataFolder: string, address: string): Promise<void> =>
  change(dataFolder, { address });

export const noteOwnersSignIn = async (dataFolder: string, address: string, password: string): Promise<void> =>
  change(dataFolder, { owner: { address, password: await hashPassword(password) } });

/** The owner has another password now, at whichever service. */
export async function noteOwnersPassword(dataFolder: string, password: string): Promise<void> {
  const { owner } = await read(dataFolder);
  if (owner) await noteOwnersSignIn(dataFolder, owner.address, password);
}

/**
 * Fails where the till has come to another service, unless this is the owner's password. Anybody could register there with the
 * owner's e-mail address, and be taken for the owner, or sign in with what they once were there.
 */
export async function assertOwnerFirst(dataFolder: string, address: string, password: string): Promise<void> {
  const { owner } = await read(dataFolder);
  if (owner && owner.address !== address && !(await isPassword(password, owner.password)))
    throw new Error(
      "TAVO's accounts are in another place than before. There the shop's owner comes first: sign in, or create your account anew, with the password that you last used here. If it is forgotten, “npm run reset-password” sets a new one.",
    );
}
