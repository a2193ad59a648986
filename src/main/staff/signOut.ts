import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseJson } from '#basics/parseJson';
import type { BridgeServer, Caller } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import { SESSION_SECRET, type Farewell, type SignInEnd } from '#shared/permissions/signedIn';
import { isPlainObject } from '#shared/settings/merge';
import type { PersonChange, SignedIn } from './signedIn';
import type { Tokens } from './tokens';

interface Options {
  bridge: Pick<BridgeServer, 'pushExcept'>;
  secrets: Pick<Secrets, 'get' | 'delete'>;
  signedIn: Pick<SignedIn, 'signOut' | 'cloudBooks' | 'latestChange'>;
  tokens: Pick<Tokens, 'takeOut'>;
  /** Ends the token at TAVO's own service. It need not be there. */
  tellService(token: string): Promise<unknown>;
}

interface Leaving {
  /** The page that signs out. It knows of it. */
  page?: Caller;
  why?: SignInEnd | undefined;
  /** Does what the shop still has to send in that person's name. */
  finish?(token: string): Promise<unknown>;
}

export type SignOut = ReturnType<typeof openSignOut>['signOut'];

export const SALE_OPEN_ELSEWHERE = 'A sale is still open in another window. Save or cancel it there, then try again.';

export function openSignOut({ bridge, secrets, signedIn, tokens, tellService }: Options) {
  let farewell: Farewell | null = null;
  /** Ends the session in all windows, on this computer and at the service. */
  const signOut = async ({ page, why, finish }: Leaving = {}): Promise<void> => {
    const token = await tokens.takeOut();
    farewell = { why, isSyncing: token !== undefined && finish !== undefined };
    await signedIn.signOut(page?.id);
    // If it stays there, it is of no use to anybody: the host knows that its person has left.
    await secrets.delete(SESSION_SECRET).catch(() => undefined);
    bridge.pushExcept(page, 'secrets:changed', { name: SESSION_SECRET, value: null });
    if (token === undefined) return;
    const knowsSignOuts = (await signedIn.cloudBooks()) !== null;
    const end = async (): Promise<void> => {
      await finish?.(token);
      if (knowsSignOuts) await tellService(token);
    };
    void end().catch(() => undefined);
  };
  return {
    signOut,
    /** For the sign-in screen. */
    farewell: async () => ((await signedIn.latestChange()).isSomebodyIn ? null : farewell),
  };
}

const markIn = (dataFolder: string): string => join(dataFolder, 'signed-in');

/**
 * Notes beside the protected storage for whom it may still hold at the next start. On a full disk, where a sign-out can't be stored
 * there, a file can still be removed.
 */
export function noteShift(dataFolder: string, { shift, isSomebodyIn }: PersonChange): void {
  try {
    if (isSomebodyIn) writeFileSync(markIn(dataFolder), shift);
    else rmSync(markIn(dataFolder), { force: true });
  } catch {
    // Then they sign in again at the next start.
  }
}

export function isNoted(dataFolder: string, { shift }: PersonChange): boolean {
  try {
    return readFileSync(markIn(dataFolder), 'utf8') === shift;
  } catch {
    return false;
  }
}

/** Whether the stored session ends with the program, because its person didn't want to be remembered. */
export async function isForOneRun(secrets: Pick<Secrets, 'get'>): Promise<boolean> {
  const session = parseJson(await secrets.get(SESSION_SECRET).catch(() => undefined));
  return isPlainObject(session) && session.isForOneRun === true;
}
