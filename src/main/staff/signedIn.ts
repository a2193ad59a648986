import { z } from 'zod';
import type { Secrets } from '#platform/secrets';
import { fullGrid, makeGrid, type PermissionGrid } from '#shared/permissions/permissions';
import {
  DEVICE_OWNER_SECRET,
  SESSION_SECRET,
  isOthers,
  isSameShop,
  isStaff,
  normalizeUsername,
  shopOf,
} from '#shared/permissions/signedIn';
import { detailsOfAccount } from '#shared/settings/accountDetails';
import { isPlainObject } from '#shared/settings/merge';
import type { Log } from '../log';

/** No page can read or write it. */
const RECORD = 'host.signedIn';

/**
 * Who is signed in. The session that pages keep can hold anything, so this comes from the service's own answers to
 * sign-ins, and is kept for starts without a network.
 */
export interface SignedIn {
  /** Takes over the service's answer to a sign-in. Resolves when it is stored. */
  takeAnswer(answer: string): Promise<void>;
  signOut(): Promise<void>;
  /** The id of whoever signed in last. None in a shop that has no account yet. */
  userId(): Promise<number | undefined>;
  /** The shop's name and address as the latest sign-in told them. */
  accountDetails(): Partial<Record<string, string>>;
  /** What the person may do now. It reads no disk. */
  rights(): Promise<Rights>;
  /** The books now belong to the shop of whoever is signed in. Another shop's must have made room before. */
  takeDevice(): Promise<void>;
  /** How far another shop's data has made room. A new sign-in begins anew. */
  noteHandOver(step: 'copied' | 'emptied'): void;
}

export type Rights =
  | { kind: 'owner' }
  | { kind: 'limited'; grid: PermissionGrid; why: string }
  /** Someone of another shop than the one whose data is here. */
  | { kind: 'newcomer'; handOver: HandOver; why: string };

export type HandOver = 'none' | 'copied' | 'emptied';

const text = z.string().nullish();
const id = z.union([z.string(), z.number()]).nullish();
const USER = z.object({
  id,
  username: text,
  tavo_owner_id: id,
  tavo_permissions: z.custom<PermissionGrid>(isPlainObject).nullish(),
});
const ANSWER = z.object({
  success: z.unknown().optional(),
  status: z.unknown().optional(),
  token: text,
  user: USER.nullish(),
  user_data: USER.nullish(),
});
const texts = z.record(z.string(), z.unknown()).nullish();
const DETAILS = z.object({ biller: texts, user: texts, user_data: texts });
const OWNER = z.object({ username: z.string(), account: z.string().nullable() });
const STORED = z.object({ user: USER, isIn: z.boolean(), deviceOwner: OWNER.nullable() });
type State = z.infer<typeof STORED>;

/** For a storage that can't be read: someone without any right, until the next sign-in. */
const UNKNOWN: State = { user: { tavo_owner_id: 0 }, isIn: false, deviceOwner: null };

const ROLE_FORBIDS = "Your role doesn't allow that. Ask the shop's owner to do it, or to change your role.";
const SIGNED_OUT = 'You are signed out. Sign in again, and then repeat it.';
const NOT_FOR_NEWCOMERS = "This device holds another shop's data. Ask its owner to sign in.";

export function openSignedIn(secrets: Secrets, log: Pick<Log, 'warn'>): SignedIn {
  /** Undefined in a shop that has no account yet. */
  let state: State | undefined;
  let handOver: HandOver = 'none';
  let details: Partial<Record<string, string>> = {};

  const keep = async (next: State): Promise<void> => {
    state = next;
    // If it can't be stored, it still holds for this run. The page can't store its session then either.
    await secrets
      .set(RECORD, JSON.stringify(next))
      .catch((error: unknown) => log.warn({ err: error }, 'Who is signed in could not be stored'));
  };
  const load = async (): Promise<void> => {
    const all = await secrets.all();
    const session = parse(all.get(SESSION_SECRET));
    const stored = STORED.safeParse(parse(all.get(RECORD)));
    if (stored.success) {
      state = { ...stored.data, isIn: stored.data.isIn && session !== null };
      return;
    }
    // Whoever signed in before this record existed stays signed in. No page is open yet that could change the session.
    const user = z.object({ user: USER }).safeParse(session);
    const deviceOwner = OWNER.safeParse(parse(all.get(DEVICE_OWNER_SECRET)));
    if (user.success)
      await keep({ user: user.data.user, isIn: true, deviceOwner: deviceOwner.success ? deviceOwner.data : null });
  };
  const loaded = load().catch((error: unknown) => {
    log.warn({ err: error }, 'Who is signed in could not be read');
    state = UNKNOWN;
  });

  return {
    async takeAnswer(answer) {
      await loaded;
      const user = userIn(answer);
      if (!user) return;
      handOver = 'none';
      details = detailsIn(answer);
      await keep({ user, isIn: true, deviceOwner: state?.deviceOwner ?? null });
    },
    async signOut() {
      await loaded;
      if (state?.isIn) await keep({ ...state, isIn: false });
    },
    async userId() {
      await loaded;
      const id = Number(state?.user.id ?? NaN);
      return Number.isInteger(id) ? id : undefined;
    },
    accountDetails: () => details,
    async rights() {
      await loaded;
      if (!state) return { kind: 'limited', grid: fullGrid(), why: SIGNED_OUT };
      const { user, isIn, deviceOwner } = state;
      if (deviceOwner && isOthers(deviceOwner, user)) return { kind: 'newcomer', handOver, why: NOT_FOR_NEWCOMERS };
      const grid = isStaff(user) ? (user.tavo_permissions ?? {}) : fullGrid();
      if (!isIn) return { kind: 'limited', grid: onlyToFinish(grid), why: SIGNED_OUT };
      return isStaff(user) ? { kind: 'limited', grid, why: ROLE_FORBIDS } : { kind: 'owner' };
    },
    async takeDevice() {
      await loaded;
      if (!state) return;
      const { user, deviceOwner } = state;
      if (deviceOwner && isOthers(deviceOwner, user) && handOver !== 'emptied') throw new Error(NOT_FOR_NEWCOMERS);
      const username = normalizeUsername(user.username);
      if (!username || (deviceOwner && isSameShop(deviceOwner, user))) return;
      await keep({ ...state, deviceOwner: { username, account: shopOf(user) } });
    },
    noteHandOver(step) {
      handOver = step;
    },
  };
}

/** Another window may still have a bill open after a sign-out. It can be stored, and nothing else. */
const onlyToFinish = ({ sale, purchase, parties, items }: PermissionGrid): PermissionGrid =>
  makeGrid({
    sale: { add: sale?.add === true },
    purchase: { add: purchase?.add === true },
    parties: { add: parties?.add === true },
    items: { add: items?.add === true },
  });

/** None in the answer to a refused sign-in, or to one that waits for its code. */
function userIn(answer: string): State['user'] | undefined {
  const { data } = ANSWER.safeParse(parse(answer));
  const isAccepted = data?.success === true || data?.status === true || Boolean(data?.token);
  return isAccepted ? (data?.user ?? data?.user_data ?? undefined) : undefined;
}

function detailsIn(answer: string): Partial<Record<string, string>> {
  const { data } = DETAILS.safeParse(parse(answer));
  return data ? detailsOfAccount({ biller: data.biller, user: data.user ?? data.user_data ?? {} }) : {};
}

/** Null for a text that isn't JSON. */
function parse(json: string | undefined): unknown {
  try {
    return JSON.parse(json ?? 'null');
  } catch {
    return null;
  }
}
