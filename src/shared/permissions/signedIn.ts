/** The name under which the protected storage keeps the signed-in account. */
export const SESSION_SECRET = 'account.session';
/**
 * The name under which it keeps whose data this device holds. Any browser on this computer may open the shop, and must
 * know that.
 */
export const DEVICE_OWNER_SECRET = 'account.dataOwner';

/** The fields of a signed-in user that tell which shop is theirs. */
interface ShopMember {
  id?: number | string | null | undefined;
  username?: string | null | undefined;
  tavo_owner_id?: number | string | null | undefined;
}

/** Whose data a device holds. `account` is the cloud id of the shop's owner, which every sign-in of its staff names. */
export interface DeviceOwner {
  username: string;
  account: string | null;
}

/** Whether a user is a staff member. Only these have an owner's id. */
export const isStaff = (user: { tavo_owner_id?: unknown }): boolean =>
  user.tavo_owner_id !== undefined && user.tavo_owner_id !== null;

/** The cloud id of the owner of the user's shop. */
export const shopOf = ({ id, tavo_owner_id }: ShopMember): string | null => String(tavo_owner_id ?? id ?? '') || null;

/** User names are compared without regard to case and outer blanks. */
export const normalizeUsername = (username: unknown): string | null =>
  (typeof username === 'string' && username.trim().toLowerCase()) || null;

/** Whether a device with this owner holds the data of another shop than the user's. False for a user without a name. */
export function isOthers(
  { username, account }: { username: string | null; account: string | null },
  user: ShopMember,
): boolean {
  const incoming = normalizeUsername(user.username);
  return incoming !== null && username !== null && incoming !== username && !isSameShop({ account }, user);
}

export const isSameShop = ({ account }: Pick<DeviceOwner, 'account'>, user: ShopMember): boolean =>
  shopOf(user) !== null && shopOf(user) === account;
