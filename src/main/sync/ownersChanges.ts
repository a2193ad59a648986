import { z } from 'zod';
import type { BridgeServer } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import { SESSION_SECRET, STAFF_SIGN_IN_ENDED } from '#shared/permissions/signedIn';
import { readOwnRole, type OwnRole } from '#shared/sync/ownRole';
import type { SyncSession } from '#shared/sync/status';
import type { Log } from '../log';
import type { Sync } from './sync';
import type { LeftOpen } from '../staff/leftOpen';
import type { SignedIn } from '../staff/signedIn';
import type { Tokens } from '../staff/tokens';

interface Options {
  bridge: Pick<BridgeServer, 'push'>;
  sync: Pick<Sync, 'engine' | 'onSignInEnded'>;
  secrets: Secrets;
  signedIn: SignedIn;
  tokens: Pick<Tokens, 'hide'>;
  leftOpen: Pick<LeftOpen, 'noteSignOut' | 'noteNewRole'>;
  log: Pick<Log, 'warn'>;
}

/**
 * Applies what the shop's owner has changed about the member of the staff who is signed in here, as soon as a sync tells:
 * another role, another password, or that they are no longer with the shop. Bills that are open can still be stored.
 */
export function followOwnersChanges({ bridge, sync, secrets, signedIn, tokens, leftOpen, log }: Options): void {
  const takeRole = async (userId: number, role: OwnRole): Promise<void> => {
    const rights = await signedIn.rights();
    if (rights.kind !== 'limited') return;
    if (!isSame(rights.grid, role.tavo_permissions)) {
      leftOpen.noteNewRole(rights.grid);
      await signedIn.takeRights(userId, role.tavo_permissions);
    }
    const stored = await secrets.get(SESSION_SECRET);
    const session = stored === undefined ? undefined : withRole(stored, userId, role);
    if (session === undefined || session === stored) return;
    await secrets.edit((values) => void (values.get(SESSION_SECRET) === stored && values.set(SESSION_SECRET, session)));
    bridge.push('secrets:changed', { name: SESSION_SECRET, value: tokens.hide(session) });
  };
  const endSignIn = async ({ token }: SyncSession): Promise<void> => {
    // The owner goes on selling: nobody else can have ended their sign-in, so the service may have lost it.
    if (!(await signedIn.isOwnToken(token)) || (await signedIn.rights()).kind !== 'limited') return;
    leftOpen.noteSignOut();
    await signedIn.signOut();
    sync.engine.clearSession();
    bridge.push('account:signedOut', STAFF_SIGN_IN_ENDED);
    await secrets.delete(SESSION_SECRET);
  };

  sync.engine.onPullCompleted(async (run) => {
    const userId = await signedIn.userId();
    if (userId === undefined || (await signedIn.rights()).kind !== 'limited') return;
    const role = await readOwnRole(run, userId);
    if (role)
      await takeRole(userId, role).catch((error: unknown) =>
        log.warn({ err: error }, 'The new role could not be stored'),
      );
  });
  sync.onSignInEnded((session) => {
    endSignIn(session).catch((error: unknown) => log.warn({ err: error }, 'The end of a sign-in could not be stored'));
  });
}

const SESSION = z.looseObject({ user: z.looseObject({ id: z.union([z.string(), z.number()]) }) });

/** The same text when it holds that role already, or is somebody else's session. */
function withRole(stored: string, userId: number, role: OwnRole): string {
  const session = SESSION.parse(JSON.parse(stored));
  const user = { ...session.user, ...role };
  return Number(user.id) !== userId || isSame(user, session.user) ? stored : JSON.stringify({ ...session, user });
}

const isSame = (one: object, other: object): boolean => JSON.stringify(one) === JSON.stringify(other);
