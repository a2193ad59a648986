import { createHash } from 'node:crypto';
import { z } from 'zod';
import { parseJson } from '#basics/parseJson';
import type { Secrets } from '#platform/secrets';
import { SESSION_SECRET } from '#shared/permissions/signedIn';
import type { SignedIn } from './signedIn';

export type Tokens = ReturnType<typeof openTokens>;

/**
 * Keeps the cloud service's tokens from the pages. A tab that stays open after TAVO sends what it holds to whoever
 * takes the port. So it gets a stand-in, which only the host trades for the token, until that person signs out.
 */
export function openTokens(secrets: Pick<Secrets, 'get'>, { isOwnToken }: Pick<SignedIn, 'isOwnToken'>) {
  /** By their stand-ins. */
  const tokens = new Map<string, string>();

  /** The answer to a sign-in, or a stored session, as pages may have it. */
  const hide = (json: string): string => {
    const holder = readHolder(json);
    if (!holder) return json;
    const standIn = standInFor(holder.token);
    tokens.set(standIn, holder.token);
    return JSON.stringify({ ...holder, token: standIn });
  };
  // A page that is open while the host starts again goes on with its stand-in. So the stored session is asked too.
  const readStored = async (): Promise<void> =>
    void hide((await secrets.get(SESSION_SECRET).catch(() => undefined)) ?? '');
  /** The token of whoever is signed in. */
  const own = async (): Promise<string | undefined> => {
    await readStored();
    const known = [...tokens.values()];
    const areOwn = await Promise.all(known.map(isOwnToken));
    return known.find((_token, index) => areOwn[index]);
  };
  return {
    hide,
    own,
    /** A page's session as it is stored, with the token itself. `former` is the one that it replaces. */
    reveal(json: string, former = ''): string {
      hide(former);
      const holder = readHolder(json);
      return holder ? JSON.stringify({ ...holder, token: tokens.get(holder.token) ?? holder.token }) : json;
    },
    /** The token for a stand-in. Any other text stays as it is, and so does the stand-in of a former session. */
    async tokenOf(shown: string): Promise<string> {
      if (!tokens.has(shown)) await readStored();
      const token = tokens.get(shown);
      return token !== undefined && (await isOwnToken(token)) ? token : shown;
    },
    /** To be called at a sign-out, right before it. Forgets all tokens, and answers the one of whoever is signed in. */
    async takeOut(): Promise<string | undefined> {
      const token = await own();
      tokens.clear();
      return token;
    },
  };
}

/** The same after each start, so that nobody has to sign in again. */
const standInFor = (token: string): string => createHash('sha256').update(`stand-in for ${token}`).digest('base64url');

const HOLDER = z.looseObject({ token: z.string().min(1) });
const readHolder = (json: string) => HOLDER.safeParse(parseJson(json)).data;
/** The token of a session. Empty if there is none. */
export const tokenIn = (json: string): string => readHolder(json)?.token ?? '';
