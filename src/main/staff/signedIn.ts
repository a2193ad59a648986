import { createHash, randomUUID } from 'node:crypto';
import { z } from 'zod';
import { Listeners } from '#basics/listeners';
import { parseJson } from '#basics/parseJson';
import type { Secrets } from '#platform/secrets';
import { authorOf, type DraftAuthor } from '#shared/drafts/drafts';
import type { PermissionGrid } from '#shared/permissions/permissions';
import {
  ROLE_FORBIDS,
  SESSION_SECRET,
  STAFF_SIGN_IN_ENDED,
  isOthers,
  isStaff,
  ownerAfter,
  ownerNamedBy,
  type DeviceOwner,
} from '#shared/permissions/signedIn';
import { detailsOfAccount } from '#shared/settings/accountDetails';
import { isPlainObject } from '#shared/settings/merge';
import { cloudBooksIn } from '#shared/sync/cloudBooks';
import type { ChangeTimes, OwnRole } from '#shared/sync/ownRole';
import type { Log } from '../log';
import type { UntoldChange } from './staffRows';

/** No page can read or write it. */
const RECORD = 'host.signedIn';

export type SignedIn = ReturnType<typeof openSignedIn>;

export interface PersonChange {
  /** Names the sign-in or sign-out. */
  shift: string;
  isSomebodyIn: boolean;
  /** The one on which they have just signed in or out. */
  page?: string | undefined;
}

export interface WaitingShop extends DeviceOwner {
  /**
   * Whether the sign-in told who owns the shop. Otherwise it may be one whose data is here from another service, and
   * only the owner's own sign-in finds that.
   */
  isOwnerKnown: boolean;
}

export type Rights =
  | { kind: 'owner' }
  | { kind: 'limited'; grid: PermissionGrid; why: string }
  | { kind: 'signedOut'; why: string }
  /** Someone of another shop than the one whose data is here. */
  | { kind: 'newcomer'; why: string };

/** The shop's data here. A note beside it says whose it is. */
interface Device {
  read(): Promise<DeviceOwner | undefined>;
  write(owner: DeviceOwner): Promise<void>;
  /** Somebody of the staff has come in. The books may not have come yet, and so tell nothing of any. */
  noteStaff(): Promise<void>;
  untoldChangeOf(staffId: number, told?: ChangeTimes | null): Promise<UntoldChange | undefined>;
}

const text = z.string().nullish();
const id = z.union([z.string(), z.number()]).nullish();
/** Whatever else the service tells is kept, as the screens show it. */
const USER = z.looseObject({
  id,
  username: text,
  first_name: text,
  tavo_owner_id: id,
  email: text,
  tavo_owner_username: text,
  tavo_owner_email: text,
  cloudBooks: text,
  tavo_permissions: z.custom<PermissionGrid>(isPlainObject).nullish(),
  tavo_changed: z.custom<ChangeTimes>(isPlainObject).nullish(),
});
const ANSWER = z.object({
  success: z.unknown().optional(),
  status: z.unknown().optional(),
  token: text,
  user: USER.nullish(),
  user_data: USER.nullish(),
  sync_additions: z.unknown().optional(),
});
const texts = z.record(z.string(), z.unknown()).nullish();
const DETAILS = z.object({ biller: texts, user: texts, user_data: texts });
const SESSION = z.object({ user: USER, token: text, cloudBooks: text });
const OWNER = z.object({ username: z.string(), account: z.string().nullable(), email: text, cloudBooks: text });
const STORED = z.object({
  user: USER,
  isIn: z.boolean(),
  /** A digest of the sign-in's token. Records of earlier versions have none. */
  token: z.string().nullish(),
  deviceOwner: OWNER.nullable(),
  shift: z.string().optional(),
  /** Somebody of another shop, while they are asked whether its data shall take the place of what is here. */
  newcomer: z.object({ user: USER, token: z.string().nullable() }).optional(),
});
type State = z.infer<typeof STORED>;

/** Also for a storage that is lost or can't be read: someone without any right, until the next sign-in. */
const NOBODY: State = { user: { tavo_owner_id: 0 }, isIn: false, deviceOwner: null };

const SIGNED_OUT = 'You are signed out. Sign in again, and then repeat it.';
const NOT_FOR_NEWCOMERS = "This device holds another shop's data. Ask its owner to sign in.";
export const SOMEBODY_IS_IN = 'Somebody else is still signed in here. Sign out first.';

/** Who is signed in, by the service's own answers: the session that pages keep can hold anything. */
export function openSignedIn(secrets: Secrets, device: Device, log: Pick<Log, 'warn'>) {
  let state = NOBODY;
  const listeners = new Listeners<PersonChange>();
  let details: Partial<Record<string, string>> = {};
  let newcomersDetails: typeof details = {};

  const changeTo = (next: State): PersonChange => ({
    shift: next.shift ?? 'first',
    isSomebodyIn: next.isIn || next.newcomer !== undefined,
  });
  const keep = async (next: State, page?: string): Promise<void> => {
    state = next;
    listeners.tell({ ...changeTo(next), page });
    // If it can't be stored, it still holds for this run. The page can't store its session then either.
    await secrets
      .set(RECORD, JSON.stringify(next))
      .catch((error: unknown) => log.warn({ err: error }, 'Who is signed in could not be stored'));
  };
  const loadPerson = async (): Promise<void> => {
    const all = await secrets.all();
    const session = parseJson(all.get(SESSION_SECRET)) ?? null;
    const { success, data: known } = SESSION.safeParse(session);
    const token = success ? digestOf(known.token) : null;
    const stored = STORED.safeParse(parseJson(all.get(RECORD)));
    if (!stored.success) return;
    const { isIn, newcomer, token: own } = stored.data;
    // With another one, the service would never be asked whether this person may still come in.
    const isTheirs = session !== null && (!own || own === token);
    state = {
      ...stored.data,
      // Earlier versions kept these two in the session alone.
      user: { email: known?.user.email, cloudBooks: known?.cloudBooks, ...stored.data.user },
      token: own ?? token,
      isIn: isIn && isTheirs,
      newcomer: session === null ? undefined : newcomer,
    };
  };
  const load = async (): Promise<void> => {
    const noted = await device.read().catch((error: unknown) => {
      log.warn({ err: error }, 'Whose data is here could not be read');
      return undefined;
    });
    await loadPerson().catch((error: unknown) => {
      log.warn({ err: error }, 'Who is signed in could not be read');
      state = NOBODY;
    });
    // Earlier versions kept it in the record alone.
    if (!noted && state.deviceOwner) await device.write(state.deviceOwner);
    if (noted) state = { ...state, deviceOwner: noted };
  };
  const loaded = load().catch((error: unknown) => log.warn({ err: error }, 'Whose data is here could not be noted'));

  return {
    /** Takes over the answer to a sign-in on this `page`. Fails while somebody else is in, who would be out. */
    async takeAnswer(answer: string, page?: string): Promise<void> {
      await loaded;
      const accepted = acceptedIn(answer);
      if (!accepted) return;
      const { user, token } = accepted;
      const untold = isStaff(user) ? await device.untoldChangeOf(Number(user.id), user.tavo_changed) : undefined;
      // From here on nothing may be awaited: another shop could come in meanwhile.
      const { deviceOwner } = state;
      const isHome = (one: State['user']): boolean => !deviceOwner || !isOthers(deviceOwner, one);
      const there = state.newcomer?.user ?? (state.isIn ? state.user : undefined);
      if (there && (String(there.id) !== String(user.id) || there.username !== user.username))
        throw new Error(SOMEBODY_IS_IN);
      // Whoever is there already ends nobody's pages by coming once more.
      const shift = (there && state.shift) ?? randomUUID();
      if (!isHome(user)) {
        newcomersDetails = detailsIn(answer);
        return keep({ ...state, shift, isIn: false, newcomer: { user, token: digestOf(token) } }, page);
      }
      if (untold?.isOut) throw new Error(STAFF_SIGN_IN_ENDED);
      if (untold) user.tavo_permissions = untold.grid;
      details = detailsIn(answer);
      // Data that was nobody's is theirs from now on. Otherwise the next one would come into what they enter.
      const owner = deviceOwner ?? ownerAfter(null, user) ?? null;
      await keep({ user, isIn: true, token: digestOf(token), deviceOwner: owner, shift }, page);
      if (owner && !deviceOwner) await device.write(owner);
    },
    async signOut(page?: string): Promise<void> {
      await loaded;
      if (state.isIn || state.newcomer)
        await keep({ ...state, isIn: false, token: null, newcomer: undefined, shift: randomUUID() }, page);
    },
    /** The id of whoever signed in last. None in a shop that has no account yet. */
    async userId(): Promise<number | undefined> {
      await loaded;
      const id = Number(state.user.id ?? NaN);
      return Number.isInteger(id) ? id : undefined;
    },
    /** Whoever is signed in, or waits to come in, as the service has named them. */
    async person(): Promise<State['user']> {
      await loaded;
      return (state.newcomer ?? state).user;
    },
    /** The same person, as the author of what is entered. */
    async author(): Promise<DraftAuthor> {
      await loaded;
      return authorOf(state.user);
    },
    /** The shop's name and address as the latest sign-in told them. */
    accountDetails: () => details,
    /** What the person may do now. It reads no disk. */
    async rights(): Promise<Rights> {
      await loaded;
      const { user, isIn, deviceOwner, newcomer } = state;
      if (newcomer || (deviceOwner && isOthers(deviceOwner, user))) return { kind: 'newcomer', why: NOT_FOR_NEWCOMERS };
      if (!isIn) return { kind: 'signedOut', why: SIGNED_OUT };
      return isStaff(user)
        ? { kind: 'limited', grid: user.tavo_permissions ?? {}, why: ROLE_FORBIDS }
        : { kind: 'owner' };
    },
    /**
     * The service tells what this member of the staff may do. Answers what holds here. Changes nothing once somebody else is
     * signed in.
     */
    async takeRights(userId: number, told: OwnRole): Promise<PermissionGrid> {
      await loaded;
      const grid = (await device.untoldChangeOf(userId, told.tavo_changed))?.grid ?? told.tavo_permissions;
      if (!state.isIn || !isStaff(state.user) || Number(state.user.id) !== userId) return grid;
      if (JSON.stringify(state.user.tavo_permissions) !== JSON.stringify(grid))
        await keep({ ...state, user: { ...state.user, tavo_permissions: grid } });
      return grid;
    },
    /** Is called when somebody else is in or nobody any more, or when they may do something else. */
    onChange: (listener: (change: PersonChange) => void): void => void listeners.add(listener),
    async latestChange(): Promise<PersonChange> {
      await loaded;
      return changeTo(state);
    },
    /** Whether the service gave this token to whoever is signed in. */
    async isOwnToken(token: string): Promise<boolean> {
      await loaded;
      return state.isIn && state.token === digestOf(token);
    },
    /** The books that the service keeps for the shop. Null at a service that doesn't name them. */
    async cloudBooks(): Promise<string | null> {
      await loaded;
      return state.user.cloudBooks ?? null;
    },
    /** Whose data is here. */
    async owner(): Promise<DeviceOwner | null> {
      await loaded;
      return state.deviceOwner;
    },
    /** Completes what is known of the shop whose data is here by what the latest sign-in has told, and that it has staff. */
    async takeDevice(): Promise<void> {
      await loaded;
      const { user, deviceOwner, newcomer } = state;
      if (newcomer || (deviceOwner && isOthers(deviceOwner, user))) throw new Error(NOT_FOR_NEWCOMERS);
      const taken = ownerAfter(deviceOwner, user);
      if (taken && taken !== deviceOwner) {
        await device.write(taken);
        await keep({ ...state, deviceOwner: taken });
      }
      if (isStaff(user)) await device.noteStaff();
    },
    /**
     * The other shop, as the owner of the data that has to be here for its person to come in. Undefined when it is here.
     * Fails while somebody of the present shop is signed in, or nobody at all.
     */
    async waitingShop(): Promise<WaitingShop | undefined> {
      await loaded;
      const newcomer = state.newcomer?.user;
      const shop = newcomer && ownerAfter(null, newcomer);
      if (shop) return { ...shop, isOwnerKnown: ownerNamedBy(newcomer) !== undefined };
      // After a start, a page may still wait whose sign-in was never stored.
      if (state.deviceOwner && !state.isIn) throw new Error(SIGNED_OUT);
      return undefined;
    },
    /** The data of another shop is here now. */
    async followDevice(): Promise<void> {
      const deviceOwner = (await device.read()) ?? null;
      const { newcomer } = state;
      if (newcomer) details = newcomersDetails;
      await keep({ ...state, ...(newcomer && { ...newcomer, isIn: true }), newcomer: undefined, deviceOwner });
    },
  };
}

/** None in the answer to a refused sign-in, or to one that waits for its code. */
export function acceptedIn(answer: string): { user: State['user']; token: string | null | undefined } | undefined {
  const { data } = ANSWER.safeParse(parseJson(answer));
  const user = data?.user ?? data?.user_data;
  if (!data || !user || !(data.success === true || data.status === true || data.token)) return undefined;
  return { user: { ...user, cloudBooks: cloudBooksIn(data) }, token: data.token };
}

function detailsIn(answer: string): Partial<Record<string, string>> {
  const { data } = DETAILS.safeParse(parseJson(answer));
  return data ? detailsOfAccount({ biller: data.biller, user: data.user ?? data.user_data ?? {} }) : {};
}

const digestOf = (token: string | null | undefined): string | null =>
  token ? createHash('sha256').update(token).digest('base64') : null;
