import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import { hashPassword, isPassword } from '#cloud/passwords';
import { JsonFile } from '#platform/files';
import {
  isOthers,
  isStaff,
  normalizeUsername,
  ownerAfter,
  type DeviceOwner,
  type ShopMember,
} from '#shared/permissions/signedIn';
import { databasePath } from '../db/database';
import { readShop } from '../shopHere';

const OWNERS = z.record(
  z.string(),
  z.object({
    /** The one at which the owner last came in here. After a loss, or at another service, there is a new one. */
    account: z.string(),
    /** Hashes, the latest first. It is empty after a reset, until the owner comes in with a new one. */
    passwords: z.array(z.string()),
  }),
);

/** The owners of the shops on this computer. No page can read or write them. */
const ownersIn = (dataFolder: string) =>
  new JsonFile(join(dataFolder, 'owners.json'), (stored) => OWNERS.parse(stored ?? {}));

const newAccount = (dataFolder: string): string =>
  `The account is new to this till, which has books already. So the owner comes first: sign in, or create the account, with the password that you last used here. If it is forgotten, “npm run reset-password” on this computer lets you take another one. If you have never used TAVO here, somebody else has: end it, give the folder ${dataFolder} another name, and start it again.`;

const REPLACED =
  'This password was replaced by a newer one. Take one that you haven’t used here before: “Forgot password?” says how to set it.';

interface Books {
  dataFolder: string;
  /** Null if nobody knows it, as after a loss. */
  owner: DeviceOwner | null;
  isStaffed: boolean;
}

/**
 * Fails unless the books may open for this account, if it is one of their shop. Anybody could register with the owner's e-mail address
 * before the owner does, or once the accounts are lost, be what they once were at another service, or know a password that the owner
 * has replaced and an older copy of the accounts brings back.
 */
export async function assertOwnersPassword(
  { dataFolder, owner, isStaffed }: Books,
  user: ShopMember,
  password = '',
): Promise<void> {
  const shop = ownerAfter(null, user);
  const known = shop && (await ownersIn(dataFolder).read())[ownerOf(shop)];
  if (!shop || (!known && (!isStaffed || (owner && isOthers(owner, user))))) return;
  const { account, passwords } = known ?? { account: owner && accountOf(owner), passwords: [] };
  const [latest, ...replaced] = passwords;
  const isTheirs = latest === '' || (latest !== undefined && (await isPassword(password, latest)));
  if (account !== accountOf(shop) && (isStaff(user) || !isTheirs)) throw new Error(newAccount(dataFolder));
  if (!isStaff(user) && (await without(password, replaced)).length < replaced.length) throw new Error(REPLACED);
}

/** An owner has come in. Without a password, as with Google, the latest one stays. */
export async function noteOwner(dataFolder: string, user: ShopMember, password: string | undefined): Promise<void> {
  const shop = ownerAfter(null, user);
  if (!shop || isStaff(user)) return;
  const owner = ownerOf(shop);
  await ownersIn(dataFolder).change(async (owners) => {
    const { passwords = [] } = owners[owner] ?? {};
    const now =
      password === undefined ? passwords : [await hashPassword(password), ...(await without(password, passwords))];
    return { ...owners, [owner]: { account: accountOf(shop), passwords: now } };
  });
}

/** Lets an owner in with this password, or any that they haven't had here. Answers false for anybody but the owners of books here. */
export async function expectNewPassword(dataFolder: string, name: string, password = ''): Promise<boolean> {
  const shop = await readShop(dataFolder);
  const typed = normalizeUsername(name) ?? '';
  const owner = shop?.username === typed ? ownerOf(shop) : typed;
  const owners = ownersIn(dataFolder);
  const known = (await owners.read())[owner];
  const mayBeOwner = shop ? ownerOf(shop) === owner : existsSync(databasePath(dataFolder));
  if (!known && !mayBeOwner) return false;
  const passwords = ['', ...(await without(password, known?.passwords ?? []))];
  await owners.change((all) => ({ ...all, [owner]: { account: known?.account ?? '', passwords } }));
  return true;
}

const ownerOf = ({ email, username }: DeviceOwner): string => email ?? username;

/** Every service numbers its accounts from 1, but names their books apart. */
const accountOf = ({ account, cloudBooks }: DeviceOwner): string => `${account} ${cloudBooks ?? ''}`;

async function without(password: string, hashes: readonly string[]): Promise<string[]> {
  const others = [];
  for (const hash of hashes) if (!(await isPassword(password, hash))) others.push(hash);
  return others;
}
