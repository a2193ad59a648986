import { isAlike } from '#basics/isAlike';
import { Listeners } from '#basics/listeners';
import { parseJson } from '#basics/parseJson';
import { setWriter } from '#data/books/erpRepository';
import type { SecretVault } from '#data/settings/secretVault';
import { openVault } from '#data/settings/vault';
import { askWhetherSignedIn, hasHost, onHostRestarted } from '#device/connection';
import {
  DEVICE_OWNER_SECRET as OWNER,
  REGISTRATION_SECRET as PROFILE,
  SESSION_ENDED,
  SESSION_SECRET as SESSION,
  STAFF_SIGN_IN_ENDED,
  isStaff,
  type Farewell,
  type SignInEnd,
} from '#shared/permissions/signedIn';
import { isPlainObject } from '#shared/settings/merge';
import type { OwnRole } from '#shared/sync/ownRole';
import { whenNoSaleIsOpen } from '../updates/activeSale';
import type { SessionBiller, SessionUser } from './answers';
import { addUnauthorizedHandler, requestInterceptors, setDeployment } from './client';
import { adoptDataOwner, describeDataOwner, isOthersDevice, recordDataOwner } from './dataOwner';
import { z } from './zod';

/** The account that is signed in. */
export interface Session {
  user: SessionUser;
  token: string | null;
  clientId: string | number | null;
  biller?: SessionBiller | null;
  customerId?: string | number | null;
  /** The order of a new shop's set-up. */
  saleId?: string | number | null;
  /** False while a new shop is still being set up. */
  deployCompleted?: boolean;
  menuSyncPending?: boolean;
  /** Which books the service keeps for the shop, if it said so. */
  cloudBooks?: string | null;
  /** It ends with the program, as its user doesn't want to be remembered. */
  isForOneRun?: boolean;
}

/** The business details that the user typed at registration. */
export interface PendingBusinessProfile {
  company?: string;
  phone?: string;
  email?: string;
}

/** Whoever was at the sign-in screen may have stored anything else. */
const TYPED = z.record(z.string(), z.string());
export const LEFT_ELSEWHERE = 'You signed out in another window.';
type Reason = SignInEnd | typeof LEFT_ELSEWHERE;

let vault: SecretVault | undefined;
let session: Session | null = null;
let isUsed = false;
let pendingProfile: PendingBusinessProfile = {};
let notice: Reason | undefined;
let isLastSyncOn = false;
/** How many of this page's own writes of each secret the vault hasn't confirmed. */
const onTheWay = { [SESSION]: 0, [PROFILE]: 0, [OWNER]: 0 };
let keptOwner: string | null = null;
const listeners = new Listeners();

/**
 * Reads who is signed in, and which service the program belongs to. It must have ended before the first screen is
 * drawn. It never fails: who can't be found in the protected storage signs in again.
 */
export async function startAccount(): Promise<void> {
  const storage = openVault();
  vault = storage;
  setWriter(writerId);
  storage.onChanged(({ name, value }) => {
    // While a change of this page is being stored, any other that arrives was written before it and is already out of
    // date.
    if ((name !== SESSION && name !== PROFILE && name !== OWNER) || onTheWay[name] > 0) return;
    if (name === SESSION) void followStored(storage, LEFT_ELSEWHERE);
    else takeIn(name, value);
  });
  onHostRestarted(() => void followStored(storage, SESSION_ENDED));
  askWhetherSignedIn(() => session !== null);
  const [secrets, device, left] = await Promise.all([
    storage.load().catch(() => undefined),
    globalThis.api?.device.describe().catch(() => undefined),
    readFarewell(),
  ]);
  isLastSyncOn = left?.isSyncing === true;
  notice = left?.why;
  takeIn(OWNER, secrets?.[OWNER]);
  takeIn(SESSION, secrets?.[SESSION]);
  takeIn(PROFILE, secrets?.[PROFILE]);
  if (device) setDeployment(device.deployment);
}

const readFarewell = async (): Promise<Farewell | null | undefined> =>
  globalThis.api?.account.farewell().catch(() => undefined);

/**
 * Asks who is signed in, after another window or the host has changed that. A bill that is open here is kept for whoever comes
 * next. `reason` tells why nobody is signed in any more, unless the host knows better.
 */
async function followStored(storage: SecretVault, reason: Reason): Promise<void> {
  const [secrets, left] = await Promise.all([storage.load().catch(() => undefined), readFarewell()]);
  if (!secrets || onTheWay[SESSION] > 0) return;
  const value = secrets[SESSION] ?? null;
  if (value === null && session !== null) notice = left?.why ?? reason;
  takeIn(SESSION, value);
  listeners.tell();
}

function takeIn(name: keyof typeof onTheWay, text: string | null | undefined): void {
  const stored = parse(text);
  if (name === OWNER) {
    keptOwner = text ?? null;
    adoptDataOwner(stored ?? {});
  } else if (name === PROFILE) pendingProfile = TYPED.safeParse(stored).data ?? {};
  else
    setSession(
      stored && isPlainObject(stored.user) ? { token: null, clientId: null, ...stored, user: stored.user } : null,
    );
}

function setSession(next: Session | null): void {
  session = next;
  isUsed ||= next !== null;
}

function parse(text: string | null | undefined): Record<string, unknown> | undefined {
  const value = parseJson(text);
  return isPlainObject(value) ? value : undefined;
}

/** The user's id, which is stored with every change to the books. */
function writerId(): number | undefined {
  const id = Number(session?.user.id ?? NaN);
  return Number.isInteger(id) ? id : undefined;
}

export const getSession = (): Session | null => session;

/** Whether somebody has been in on this page. Without a host it goes on for the next one, as it has the books itself then. */
export const hasServed = (): boolean => isUsed && hasHost();

/**
 * Replaces the session; null signs out. On a device that holds another user's data the new one lasts only as long as
 * this page, until that data has made room. So does that of a user who isn't to be remembered, where there is no host
 * that would end it.
 */
export function writeSession(next: Session | null): void {
  setSession(next);
  const lasts = next !== null && !isOthersDevice(next) && (globalThis.api !== undefined || !next.isForOneRun);
  keep(SESSION, lasts ? next : null);
}

/** The owner has changed the user's role. */
export function takeRole(role: OwnRole): void {
  if (!session) return;
  const user = { ...session.user, ...role };
  if (isAlike(user, session.user)) return;
  writeSession({ ...session, user });
  listeners.tell();
}

/** Notes that the data on this device is that of the user's shop; null when the device is empty. */
export function writeDataOwner(next: Session | null): void {
  if (next) recordDataOwner(next);
  const owner = next && describeDataOwner();
  if (owner === keptOwner) return;
  keptOwner = owner;
  keepText(OWNER, owner);
}

const keep = (name: keyof typeof onTheWay, value: object | null): void =>
  keepText(name, value && JSON.stringify(value));

function keepText(name: keyof typeof onTheWay, text: string | null): void {
  onTheWay[name]++;
  // When the storage fails, the page stays signed in until it closes.
  void (vault?.set(name, text) ?? Promise.resolve()).catch(() => undefined).finally(() => onTheWay[name]--);
}

/** Runs when another window signed in or out. */
export const onSessionChangedElsewhere = listeners.add;

/**
 * Signs out, and leaves a sentence for the sign-in screen if there is something to say. It fails while another window has
 * a bill open: the host signs out all of them, or none.
 */
export async function logout(reason?: SignInEnd): Promise<void> {
  await globalThis.api?.sync.clearSession(reason !== undefined);
  writeSession(null);
  notice = reason;
}

export const savePendingBusinessProfile = (profile: PendingBusinessProfile | null): void => {
  pendingProfile = profile ?? {};
  keep(PROFILE, profile);
};
export const readPendingBusinessProfile = (): PendingBusinessProfile => pendingProfile;

/** Whether the host syncs for whoever has just signed out. */
export const isSyncingForLast = (): boolean => isLastSyncOn;

export const peekSignedOutNotice = (): Reason | undefined => notice;
export const clearSignedOutNotice = (): void => void (notice = undefined);

const authorization = (): string | undefined => (session?.token ? `Bearer ${session.token}` : undefined);

requestInterceptors.push((headers) => {
  const value = authorization();
  if (value) headers.Authorization = value;
});

addUnauthorizedHandler((endpoint, headers) => {
  // Account calls also answer 401 to a wrong password. And a report in the background must not end the sign-in while a
  // sale is open.
  if (/^(auth|desktop)\./.test(endpoint.name)) return;
  // A call from before a new sign-in may only fail now. That says nothing about the present session.
  const isRefused = (): boolean => headers.Authorization !== undefined && headers.Authorization === authorization();
  if (!isRefused()) return;
  whenNoSaleIsOpen(() => {
    if (!isRefused()) return;
    // While another window has a bill open, this is done after the next refusal.
    logout(session && isStaff(session.user) ? STAFF_SIGN_IN_ENDED : SESSION_ENDED).then(
      () => listeners.tell(),
      () => undefined,
    );
  });
});
