/** The name under which the protected storage keeps the signed-in account. */
export const SESSION_SECRET = 'account.session';
/** The name under which this device keeps whose data it holds, for any browser that opens the shop. */
export const DEVICE_OWNER_SECRET = 'account.dataOwner';
/** What was typed at a registration, for the shop's first sign-in. */
export const REGISTRATION_SECRET = 'account.pendingProfile';
/** What the sign-in screen stores, whoever is there. The host goes by none of it. */
export const isPersonsSecret = (name: string): boolean =>
  [SESSION_SECRET, DEVICE_OWNER_SECRET, REGISTRATION_SECRET].includes(name);

/** What somebody of the staff reads once the service refuses their sign-in. It doesn't say why it does. */
export const STAFF_SIGN_IN_ENDED =
  "Your sign-in has ended. The shop's owner may have changed your password or removed you: ask them before you sign in again.";

/** What the service says to a sign-in from before the owner's latest password. Any other may be one that it has lost. */
export const PASSWORD_CHANGED = 'Your password was changed. Sign in again with the new one.';

export const SESSION_ENDED = 'Your sign-in has ended. Please sign in again.';

/** It may lie behind the sign-in screen, and take the keyboard from it. */
export const BROWSER_OPENED =
  'TAVO has just opened a page in another browser. Close that before you type your password.';

/** Why somebody isn't signed in any more who didn't sign out, or what else the next person must know. */
export type SignInEnd =
  typeof SESSION_ENDED | typeof STAFF_SIGN_IN_ENDED | typeof PASSWORD_CHANGED | typeof BROWSER_OPENED;

/** What the sign-in screen tells after a sign-out. */
export interface Farewell {
  why?: SignInEnd | undefined;
  /** Whether the host has begun the last sync. */
  isSyncing: boolean;
}

export const ONLY_OWNER = "Only the shop's owner can do that. Ask the owner to sign in.";
export const ROLE_FORBIDS = "Your role doesn't allow that. Ask the shop's owner to do it, or to change your role.";

/** The fields of a signed-in user that tell which shop is theirs. */
export interface ShopMember {
  id?: number | string | null | undefined;
  username?: string | null | undefined;
  tavo_owner_id?: number | string | null | undefined;
  email?: string | null | undefined;
  /** How a staff member's sign-in names the shop's owner. Not every service does. */
  tavo_owner_username?: string | null | undefined;
  tavo_owner_email?: string | null | undefined;
  /** The books that the service keeps for the shop. */
  cloudBooks?: string | null | undefined;
}

/** Whose data a device holds. `account` is the cloud id of the shop's owner, which every sign-in of its staff names. */
export interface DeviceOwner {
  username: string;
  account: string | null;
  /** None when one of the staff signed in first, at a service that doesn't name their owner. */
  email?: string | null | undefined;
  /** Null for a service that doesn't name them, undefined in the notes of earlier versions. */
  cloudBooks?: string | null | undefined;
}

/** Whether a user is a staff member. Only these have an owner's id. */
export const isStaff = (user: { tavo_owner_id?: unknown }): boolean =>
  user.tavo_owner_id !== undefined && user.tavo_owner_id !== null;

/** The cloud id of the owner of the user's shop. */
export const shopOf = ({ id, tavo_owner_id }: ShopMember): string | null => String(tavo_owner_id ?? id ?? '') || null;

/** How the owner of the user's shop signs in. Undefined for staff whose sign-in doesn't tell. */
export function ownerNamedBy(user: ShopMember): Pick<ShopMember, 'username' | 'email'> | undefined {
  if (!isStaff(user)) return user;
  const { tavo_owner_username: username, tavo_owner_email: email } = user;
  return username && email ? { username, email } : undefined;
}

/** User names are compared without regard to case and outer blanks. */
export const normalizeUsername = (username: unknown): string | null =>
  (typeof username === 'string' && username.trim().toLowerCase()) || null;

/** Whether this device holds another shop's data. Owners are the same by e-mail address, or else by user name. */
export function isOthers(
  owner: Omit<DeviceOwner, 'username'> & { username: string | null },
  user: ShopMember,
): boolean {
  if (!normalizeUsername(user.username) || owner.username === null || isSameShop(owner, user)) return false;
  const theirs = ownerNamedBy(user);
  return owner.email
    ? normalizeUsername(theirs?.email) !== owner.email
    : normalizeUsername((theirs ?? user).username) !== owner.username;
}

/** Every service numbers its accounts from 1, so an id tells nothing about the accounts of another one. */
const isSameShop = ({ account, cloudBooks }: Pick<DeviceOwner, 'account' | 'cloudBooks'>, user: ShopMember): boolean =>
  shopOf(user) !== null &&
  shopOf(user) === account &&
  (cloudBooks === undefined || cloudBooks === (user.cloudBooks ?? null));

/** Whose data a device holds once the user has come in. A sign-in that names the owner completes what is `known`. */
export function ownerAfter(known: DeviceOwner | null, user: ShopMember): DeviceOwner | undefined {
  const theirs = ownerNamedBy(user);
  if (known && isSameShop(known, user) && (!theirs || known.email)) return known;
  const username = normalizeUsername((theirs ?? user).username);
  if (!username) return undefined;
  const email = normalizeUsername(theirs?.email);
  return { username, account: shopOf(user), email, cloudBooks: user.cloudBooks ?? null };
}
