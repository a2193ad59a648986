import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseJson } from '#basics/parseJson';
import type { BridgeServer, Caller } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import { SESSION_SECRET } from '#shared/permissions/signedIn';
import { isPlainObject } from '#shared/settings/merge';
import type { SignedIn } from './signedIn';
import type { Tokens } from './tokens';

interface Options {
  bridge: Pick<BridgeServer, 'pushExcept'>;
  secrets: Pick<Secrets, 'get' | 'delete'>;
  signedIn: Pick<SignedIn, 'signOut' | 'cloudBooks'>;
  tokens: Pick<Tokens, 'takeOut'>;
  /** Ends the token at TAVO's own service. It need not be there. */
  tellService(token: string): Promise<unknown>;
}

export const SALE_OPEN_ELSEWHERE = 'A sale is still open in another window. Save or cancel it there, then try again.';

/** Answers what ends a session: in all windows, on this computer and at the service. `leaving` knows of it. */
export function openSignOut({
  bridge,
  secrets,
  signedIn,
  tokens,
  tellService,
}: Options): (leaving?: Caller) => Promise<void> {
  return async (leaving) => {
    const token = await tokens.takeOut();
    await signedIn.signOut();
    // If it stays there, it is of no use to anybody: the host knows that its person has left.
    await secrets.delete(SESSION_SECRET).catch(() => undefined);
    bridge.pushExcept(leaving, 'secrets:changed', { name: SESSION_SECRET, value: null });
    if (token !== undefined && (await signedIn.cloudBooks()) !== null) void tellService(token).catch(() => undefined);
  };
}

const markIn = (dataFolder: string): string => join(dataFolder, 'signed-out');
export const isMarkedOut = (dataFolder: string): boolean => existsSync(markIn(dataFolder));

/** On a full disk, where a sign-out itself can't be stored, there is still room for an empty file. */
export function markOut(dataFolder: string, isOut: boolean): void {
  try {
    if (isOut) writeFileSync(markIn(dataFolder), '');
    else rmSync(markIn(dataFolder), { force: true });
  } catch {
    // Then only what could be stored holds at the next start.
  }
}

/** Whether the stored session ends with the program, because its person didn't want to be remembered. */
export async function isForOneRun(secrets: Pick<Secrets, 'get'>): Promise<boolean> {
  const session = parseJson(await secrets.get(SESSION_SECRET).catch(() => undefined));
  return isPlainObject(session) && session.isForOneRun === true;
}
