import { isOthers, isSameShop, normalizeUsername, shopOf } from '#shared/permissions/signedIn';
import type { SessionUser } from './answers';

/** Whose data this device holds, as a user name. */
export const DATA_OWNER_KEY = 'tavo.dataOwnerUsername';
/**
 * The cloud id of the shop's owner. It is part of every staff member's sign-in, so the shop's devices recognise them.
 */
const DATA_OWNER_ACCOUNT_KEY = 'tavo.dataOwnerAccountId';

type DeviceUser = Pick<SessionUser, 'id' | 'username' | 'tavo_owner_id'>;

export const getStoredDataOwnerId = (): string | null => normalizeUsername(read(DATA_OWNER_KEY));

const setStoredDataOwnerId = (username: unknown): void => write(DATA_OWNER_KEY, normalizeUsername(username));

const storedOwner = () => ({ username: getStoredDataOwnerId(), account: read(DATA_OWNER_ACCOUNT_KEY) });

/** Whether the data on this device belongs to another shop than the user's. */
export const isOthersDevice = (user: DeviceUser): boolean => isOthers(storedOwner(), user);

/** Notes that the data on this device is that of the user's shop. */
export function recordDataOwner(user: DeviceUser): void {
  if (!normalizeUsername(user.username) || (getStoredDataOwnerId() && isSameShop(storedOwner(), user))) return;
  setStoredDataOwnerId(user.username);
  write(DATA_OWNER_ACCOUNT_KEY, shopOf(user));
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

export function adoptDataOwner({ username, account }: Record<string, unknown>): void {
  if (!normalizeUsername(username)) return;
  setStoredDataOwnerId(username);
  write(DATA_OWNER_ACCOUNT_KEY, typeof account === 'string' ? account : null);
}

/** Runs what clears the page's storage, and leaves the note of the owner in it. */
export function keepingDataOwner(clear: () => void): void {
  const owner = storedOwner();
  clear();
  adoptDataOwner(owner);
}

function read(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

function write(key: string, value: string | null): void {
  try {
    if (value) localStorage.setItem(key, value);
    else localStorage.removeItem(key);
  } catch {
    return;
  }
}
