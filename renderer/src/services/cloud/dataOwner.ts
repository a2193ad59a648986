import { parseJson } from '#basics/parseJson';
import { inStorage } from '#device/inStorage';
import { isOthers, normalizeUsername, ownerAfter, shopOf, type DeviceOwner } from '#shared/permissions/signedIn';
import type { SessionUser } from './answers';
import { z } from './zod';

/** Whose data this device holds, as a user name. */
const DATA_OWNER_KEY = 'tavo.dataOwnerUsername';
/**
 * The cloud id of the shop's owner. It is part of every staff member's sign-in, so the shop's devices recognise them.
 */
const DATA_OWNER_ACCOUNT_KEY = 'tavo.dataOwnerAccountId';

/** What tells this shop from those that have the same id at another service. */
const DATA_OWNER_DETAILS_KEY = 'tavo.dataOwnerDetails';

type DeviceUser = Pick<
  SessionUser,
  'id' | 'username' | 'email' | 'tavo_owner_id' | 'tavo_owner_username' | 'tavo_owner_email'
>;
/** The part of a session that tells whose it is. */
interface DeviceSession {
  user: DeviceUser;
  cloudBooks?: string | null | undefined;
}
const DETAILS = z.object({ email: z.string().nullish(), cloudBooks: z.string().nullish() });
const memberOf = ({ user, cloudBooks }: DeviceSession) => ({ ...user, cloudBooks });

const getStoredDataOwnerId = (): string | null => normalizeUsername(read(DATA_OWNER_KEY));

const setStoredDataOwnerId = (username: unknown): void => write(DATA_OWNER_KEY, normalizeUsername(username));

const storedOwner = () => ({
  ...storedDetails(),
  username: getStoredDataOwnerId(),
  account: read(DATA_OWNER_ACCOUNT_KEY),
});

/** Whether the data on this device belongs to another shop than the user's. */
export const isOthersDevice = (session: DeviceSession): boolean => isOthers(storedOwner(), memberOf(session));

/**
 * What to call this device's owner and a user of another shop. With the same user name, they are told apart by their
 * e-mail addresses: one of them may have a slip in it.
 */
export function namesApart({ user }: DeviceSession): { owner: string | null; newcomer: string } {
  const { username: owner, email } = storedOwner();
  const newcomer = user.username ?? '';
  if (!email || !user.email || normalizeUsername(newcomer) !== owner) return { owner, newcomer };
  return { owner: email, newcomer: user.email };
}

/** Notes that the data on this device is that of the user's shop. */
export function recordDataOwner(session: DeviceSession): void {
  const { username, ...known } = storedOwner();
  const owner = ownerAfter(username ? { username, ...known } : null, memberOf(session));
  if (owner) adoptDataOwner({ ...owner });
}

/** Names the user's shop among all that use this device; the same for its owner and its staff. */
export const shopNameOf = (user: DeviceUser): string | null => shopOf(user) ?? normalizeUsername(user.username);

/** The same of the shop whose data this device holds. */
export const storedShopName = (): string | null => read(DATA_OWNER_ACCOUNT_KEY) ?? getStoredDataOwnerId();

/** Whose data it is, for a browser that doesn't know it yet; null when nobody's. */
export function describeDataOwner(): string | null {
  const owner = storedOwner();
  return owner.username && JSON.stringify(owner);
}

export function adoptDataOwner({ username, account, email, cloudBooks }: Record<string, unknown>): void {
  if (!normalizeUsername(username)) return;
  setStoredDataOwnerId(username);
  write(DATA_OWNER_ACCOUNT_KEY, typeof account === 'string' ? account : null);
  write(DATA_OWNER_DETAILS_KEY, JSON.stringify({ email, cloudBooks }));
}

const storedDetails = (): Pick<DeviceOwner, 'email' | 'cloudBooks'> =>
  DETAILS.safeParse(parseJson(read(DATA_OWNER_DETAILS_KEY))).data ?? {};

/** Runs what clears the page's storage, and leaves the note of the owner in it. */
export function keepingDataOwner(clear: () => void): void {
  const owner = storedOwner();
  clear();
  adoptDataOwner(owner);
}

/** The host tells each page anew. In the storage, a tab that was left open could name another owner. */
const toldByHost = new Map<string, string | null>();

const read = (key: string): string | null =>
  (globalThis.api ? toldByHost.get(key) : inStorage((storage) => storage.getItem(key))) ?? null;

function write(key: string, value: string | null): void {
  if (globalThis.api) toldByHost.set(key, value);
  else inStorage((storage) => (value ? storage.setItem(key, value) : storage.removeItem(key)));
}
