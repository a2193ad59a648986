// One call of the sync to the cloud service.
import { parseJson } from '#basics/parseJson';
import { ApiError, NoAnswer, tooSlow, unreached, wayTo } from '../apiError';
import { isPlainObject } from '../settings/merge';
import type { RequestOptions } from './run';

export const REQUEST_TIMEOUT_MS = 30_000;

/** Where a call goes, and in whose name. */
export interface Credentials {
  baseUrl: string;
  token: string;
  apiKey: string;
}

/** Answers the JSON of a 2xx answer, or null when it has none. Fails with an `ApiError`. */
export async function apiFetch(
  { baseUrl, token, apiKey }: Credentials,
  path: string,
  { method = 'GET', body }: RequestOptions,
  signal: AbortSignal,
  send: typeof fetch = fetch,
): Promise<unknown> {
  const call = new AbortController();
  const abort = (): void => call.abort();
  const timer = setTimeout(abort, REQUEST_TIMEOUT_MS);
  signal.addEventListener('abort', abort);
  let response: Response;
  let text: string;
  try {
    response = await send(baseUrl + path, {
      method,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}`, 'x-api-key': apiKey },
      body: body === undefined ? undefined : JSON.stringify(body),
      // The key and the staff's passwords go to this address and to no other.
      redirect: 'manual',
      signal: call.signal,
    });
    text = await response.text();
  } catch (cause) {
    throw new NoAnswer((call.signal.aborted ? tooSlow : unreached)(wayTo(baseUrl)), { cause });
  } finally {
    clearTimeout(timer);
    signal.removeEventListener('abort', abort);
  }
  const payload = parseJson(text) ?? null;
  if (!response.ok) throw new ApiError(reasonIn(payload) ?? `Request failed (${response.status})`, response.status);
  return payload;
}

function reasonIn(payload: unknown): string | undefined {
  const said = isPlainObject(payload) ? [payload.message, payload.error] : [];
  return said.find((one): one is string => typeof one === 'string' && one.trim() !== '');
}
