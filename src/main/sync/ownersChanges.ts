import { z } from 'zod';
import { isAlike } from '#basics/isAlike';
import type { BridgeServer } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import { ApiError } from '#shared/apiError';
import type { Deployment } from '#shared/deployment/deployment';
import { PASSWORD_CHANGED, SESSION_SECRET, STAFF_SIGN_IN_ENDED } from '#shared/permissions/signedIn';
import { readOwnRole, type OwnRole } from '#shared/sync/ownRole';
import { every, type Clock } from '../clock/clock';
import type { Log } from '../log';
import type { Staff } from '../staff/staff';
import type { SignedIn } from '../staff/signedIn';
import type { SignOut } from '../staff/signOut';
import type { Tokens } from '../staff/tokens';
import type { Sync } from './sync';
import { readTillKey } from './tillKeys';

interface Options {
  bridge: Pick<BridgeServer, 'push'>;
  sync: Pick<Sync, 'engine' | 'onSignInEnded' | 'tellStaff'>;
  secrets: Secrets;
  signedIn: SignedIn;
  tokens: Pick<Tokens, 'own'>;
  deployment: Pick<Deployment, 'apiBaseUrl' | 'apiKey'>;
  staff: Pick<Staff, 'forgetUntold'>;
  signOut: SignOut;
  /** Calls the service in the name of whoever has this token. */
  askService(token: string, path: string): Promise<unknown>;
  clock: Clock;
  log: Pick<Log, 'warn'>;
}

/** Somebody who was dismissed may sit at a till that nobody syncs. */
const ASK_EVERY_MS = 60_000;

/**
 * Applies at once what the owner has changed about who is signed in here: role, password, or that they left. A bill that they have
 * open is kept, and whoever comes in next goes on with it. What the owner has changed here it tells the service, until that has it.
 * Resolves once the service was asked about a sign-in that is remembered.
 */
export function followOwnersChanges(options: Options): Promise<void> {
  const { bridge, sync, secrets, signedIn, tokens, deployment, staff, signOut, askService, clock, log } = options;
  const takeRole = async (userId: number, told: OwnRole): Promise<void> => {
    const role = { ...told, tavo_permissions: await signedIn.takeRights(userId, told) };
    const stored = await secrets.get(SESSION_SECRET);
    const session = stored === undefined ? undefined : withRole(stored, userId, role);
    if (session === undefined || session === stored) return;
    await secrets.edit((values) => void (values.get(SESSION_SECRET) === stored && values.set(SESSION_SECRET, session)));
    bridge.push('secrets:changed', { name: SESSION_SECRET, value: null });
  };
  const endSignIn = async (token: string, reason: string): Promise<void> => {
    const { kind } = await signedIn.rights();
    // Otherwise the owner goes on selling: the service may have lost their sign-in.
    if (!(await signedIn.isOwnToken(token)) || (kind !== 'limited' && reason !== PASSWORD_CHANGED)) return;
    sync.engine.clearSession();
    if (kind !== 'limited') await staff.forgetUntold();
    await signOut({ why: kind === 'limited' ? STAFF_SIGN_IN_ENDED : PASSWORD_CHANGED });
  };

  const warn =
    (what: string) =>
    (error: unknown): void =>
      log.warn({ err: error }, what);
  const followRole = async (run: Parameters<typeof readOwnRole>[0], userId: number): Promise<void> => {
    const role = await readOwnRole(run, userId);
    if (role && (await signedIn.rights()).kind === 'limited')
      await takeRole(userId, role).catch(warn('The new role could not be stored'));
  };
  sync.engine.onPullCompleted(async (run) => {
    const userId = await signedIn.userId();
    if (userId !== undefined && (await signedIn.rights()).kind === 'limited') await followRole(run, userId);
  });
  const end = (token: string, reason = ''): Promise<void> =>
    endSignIn(token, reason).catch(warn('The end of a sign-in could not be stored'));
  sync.onSignInEnded(({ token }) => void end(token));

  const ask = async (): Promise<void> => {
    const userId = await signedIn.userId();
    if (userId === undefined) return;
    // Another service may refuse a call for reasons of its own.
    if ((await signedIn.cloudBooks()) === null) return;
    const token = await tokens.own();
    if (token === undefined) return;
    let ended: Promise<void> | undefined;
    await followRole(
      {
        request: (path) => askService(token, path),
        failed(_step, error) {
          if (error instanceof ApiError && error.status === 401) ended = end(token, error.message);
        },
      },
      userId,
    );
    await ended;
  };
  const follow = () => ask().catch(warn("The service could not be asked for the owner's changes"));
  // With the till's own key, so that it doesn't matter who is in, or whether anybody is.
  const tell = async (): Promise<void> => {
    const cloudBooks = await signedIn.cloudBooks();
    const token = await readTillKey({ secrets }, cloudBooks);
    const { apiBaseUrl: baseUrl, apiKey } = deployment;
    if (token !== undefined) await sync.tellStaff({ token, cloudBooks, baseUrl, apiKey });
  };
  every(clock, ASK_EVERY_MS, () =>
    follow().then(tell).catch(warn("The service could not be told the owner's changes")),
  );
  return follow();
}

const SESSION = z.looseObject({
  user: z.looseObject({ id: z.union([z.string(), z.number()]) }),
});

/** The same text when it holds that role already, or is somebody else's session. */
function withRole(stored: string, userId: number, role: OwnRole): string {
  const session = SESSION.parse(JSON.parse(stored));
  const user = { ...session.user, ...role };
  return Number(user.id) !== userId || isAlike(user, session.user) ? stored : JSON.stringify({ ...session, user });
}
