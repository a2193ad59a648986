import type { SessionUser } from './answers';

/** Whose data this device holds, as a user name. */
export const DATA_OWNER_KEY = 'tavo.dataOwnerUsername';
/**
 * The cloud id of the shop's owner. It is part of every staff member's sign-in, so the shop's devices recognise them.
 */
const DATA_OWNER_ACCOUNT_KEY = 'tavo.dataOwnerAccountId';

type DeviceUser = Pick<SessionUser, 'id' | 'username' | 'tavo_owner_id'>;

/** Compares user names without regard to case and outer blanks. */
function normalize(username: unknown): string | null {
  return (typeof username === 'string' && username.trim().toLowerCase()) || null;
}

export const getStoredDataOwnerId = (): string | null => normalize(read(DATA_OWNER_KEY));

const setStoredDataOwnerId = (username: unknown): void => write(DATA_OWNER_KEY, normalize(username));

/** Whether the data on this device belongs to another shop than the user's. False for a user without a name. */
export function isOthersDevice(user: DeviceUser): boolean {
  const incoming = normalize(user.username);
  const owner = getStoredDataOwnerId();
  return incoming !== null && owner !== null && incoming !== owner && !isSameShop(user);
}

/** Notes that the data on this device is that of the user's shop. */
export function recordDataOwner(user: DeviceUser): void {
  if (!normalize(user.username) || (getStoredDataOwnerId() && isSameShop(user))) return;
  setStoredDataOwnerId(user.username);
  write(DATA_OWNER_ACCOUNT_KEY, shopOf(user));
}

/** Names the user's shop among all that use this device; the same for its owner and its staff. */
export const shopNameOf = (user: DeviceUser): string | null => shopOf(user) ?? normalize(user.username);

/** The same of the shop whose data this device holds. */
export const storedShopName = (): string | null => read(DATA_OWNER_ACCOUNT_KEY) ?? getStoredDataOwnerId();

/** Whose data it is, for a browser that doesn't know it yet; null when nobody's. */
export function describeDataOwner(): string | null {
  const username = getStoredDataOwnerId();
  return username && JSON.stringify({ username, account: read(DATA_OWNER_ACCOUNT_KEY) });
}

export function adoptDataOwner({ username, account }: Record<string, unknown>): void {
  if (!normalize(username)) return;
  setStoredDataOwnerId(username);
  write(DATA_OWNER_ACCOUNT_KEY, typeof account === 'string' ? account : null);
}

/** Runs what clears the page's storage, and leaves the note of the owner in it. */
export function keepingDataOwner(clear: () => void): void {
  const owner = { username: getStoredDataOwnerId(), account: read(DATA_OWNER_ACCOUNT_KEY) };
  clear();
  adoptDataOwner(owner);
}

const shopOf = ({ id, tavo_owner_id }: DeviceUser): string | null => String(tavo_owner_id ?? id ?? '') || null;
const isSameShop = (user: DeviceUser): boolean =>
  shopOf(user) !== null && shopOf(user) === read(DATA_OWNER_ACCOUNT_KEY);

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
