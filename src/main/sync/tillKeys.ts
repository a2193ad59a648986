import { z } from 'zod';
import type { Secrets } from '#platform/secrets';
import { ApiError } from '#shared/apiError';
import type { apiFetch } from '#shared/sync/client';
import { OWNER_FIRST, TILL_KEY_PATH, isTillsCall } from '#shared/sync/tillKey';

/** No page can read or write it. */
const RECORD = 'host.tillKeys';
const KEYS = z.record(z.string(), z.string());
const ANSWER = z.object({ key: z.string().min(1) });

interface Options {
  secrets: Pick<Secrets, 'get' | 'set'>;
  send: typeof apiFetch;
  /** Makes a key where the service runs in this process. */
  newOwnKey?: ((books: string) => string | undefined) | undefined;
}

const readKeys = async (secrets: Pick<Secrets, 'get'>): Promise<Record<string, string>> =>
  KEYS.parse(JSON.parse((await secrets.get(RECORD)) ?? '{}'));

/** The key for the books of this name, for a sign-in here. It makes one where the service runs in this process. */
export async function readTillKey(
  { secrets, newOwnKey }: Omit<Options, 'send'>,
  books: string | null,
): Promise<string | undefined> {
  if (!books) return undefined;
  const keys = await readKeys(secrets);
  const known = keys[books];
  const key = known ?? newOwnKey?.(books);
  if (key !== undefined && !known) await secrets.set(RECORD, JSON.stringify({ ...keys, [books]: key }));
  return key;
}

/**
 * Sends the calls of the sync to TAVO's own service, those for the books with this computer's own key: the sync brings
 * what all people of the shop did. The service gives the key while the owner is signed in here, and it lasts for all
 * who come after. `books` names the books there; another service names none, and knows no such keys.
 */
export function openTillKeys({
  secrets,
  send,
  newOwnKey,
}: Options): (books: string | null | undefined, ...call: Parameters<typeof apiFetch>) => Promise<unknown> {
  const load = async (): Promise<Map<string, string>> => new Map(Object.entries(await readKeys(secrets)));
  let loaded: Promise<Map<string, string>> | undefined;
  /** Services of an earlier version, which go by the person's token. */
  const withoutKeys = new Set<string>();

  const newKey = async (books: string, [to, , , signal]: Parameters<typeof apiFetch>): Promise<string | undefined> => {
    const own = newOwnKey?.(books);
    if (own !== undefined) return own;
    try {
      return ANSWER.parse(await send(to, TILL_KEY_PATH, { method: 'POST' }, signal)).key;
    } catch (error) {
      const status = error instanceof ApiError ? error.status : undefined;
      if (status === 403) throw new ApiError(OWNER_FIRST, status);
      if (status !== 404) throw error;
      withoutKeys.add(books);
      return undefined;
    }
  };

  return async (books, ...call) => {
    const [to, path, options, signal] = call;
    if (!books) return send(...call);
    // Without the protected storage, the key is good for this run.
    const keys = await (loaded ??= load().catch(() => new Map<string, string>()));
    const askForKey = async (): Promise<void> => {
      const key = await newKey(books, call);
      if (key === undefined) return;
      keys.set(books, key);
      await secrets.set(RECORD, JSON.stringify(Object.fromEntries(keys))).catch(() => undefined);
    };
    const deliver = () => send({ ...to, token: keys.get(books) ?? to.token }, path, options, signal);
    if (!isTillsCall(path))
      return send(...call).catch((error: unknown) => {
        // What the owner has changed here is told also while somebody of the staff is in. An earlier service refuses that.
        if (!(error instanceof ApiError) || error.status !== 403 || !keys.has(books)) throw error;
        return deliver().catch(() => Promise.reject(error));
      });

    if (!keys.has(books) && !withoutKeys.has(books)) await askForKey();
    try {
      return await deliver();
    } catch (error) {
      if (!(error instanceof ApiError) || error.status !== 403) throw error;
      // An older copy of the service may have been put back, which doesn't know the key, or a new version has come.
      await askForKey();
      return deliver();
    }
  };
}
