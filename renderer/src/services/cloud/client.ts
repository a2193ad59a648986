import { parseJson } from '#basics/parseJson';
import { sleep } from '#basics/sleep';
import { CLOUD_PATH, UNREACHED_HEADER } from '#bridge/services';
import { fetchWithKey } from '#device/pageKey';
import { ApiError, NoAnswer, tooSlow, unreached, wayTo } from '#shared/apiError';
import { NO_OUTSIDE_ADDRESSES, type Deployment } from '#shared/deployment/deployment';
import { isPlainObject } from '#shared/settings/merge';

/** The cloud service's address without a slash at its end, and its key. Both are known once `startAccount` has run. */
export let API_BASE_URL = '';
export let API_KEY = '';
/** Whether that service is the shop's own computer. */
export let HAS_OWN_ACCOUNTS = false;
export let OUTSIDE_ADDRESSES = NO_OUTSIDE_ADDRESSES;
export let GOOGLE_WEB_CLIENT_ID = '';

export function setDeployment({
  apiBaseUrl = '',
  apiKey = '',
  hasOwnAccounts = false,
  outside = NO_OUTSIDE_ADDRESSES,
  googleWebClientId = '',
}: Partial<Deployment>): void {
  API_BASE_URL = apiBaseUrl;
  API_KEY = apiKey;
  HAS_OWN_ACCOUNTS = hasOwnAccounts;
  OUTSIDE_ADDRESSES = outside;
  GOOGLE_WEB_CLIENT_ID = googleWebClientId;
}

export interface ApiEndpoint {
  /** Area and action: "tickets.reply". */
  name: string;
  /** From the service's root, with ids and query filled in: "/api/tickets/7". */
  path: string;
  /** "POST" when absent. */
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  requiresApiKey: boolean;
  /** Whether a failed call may be sent again. When absent, only a GET may. */
  idempotent?: boolean;
}

/** Checks an answer and gives it its type. A zod schema is one. */
export interface AnswerSchema<T> {
  parse(answer: unknown): T;
}

export interface RequestOptions<T = unknown> {
  json?: Record<string, unknown>;
  /** Sent as a form, when there is no `json`. */
  form?: Record<string, unknown>;
  signal?: AbortSignal;
  schema?: AnswerSchema<T>;
  /** How often a failed call is sent again, whatever the endpoint says. */
  retries?: number;
  /** For one attempt. */
  timeoutMs?: number;
  responseType?: 'json' | 'text';
}

export type Headers = Record<string, string>;
type RequestInterceptor = (headers: Headers, endpoint: ApiEndpoint) => void;
type ResponseInterceptor = (answer: unknown, endpoint: ApiEndpoint) => unknown;
type UnauthorizedHandler = (endpoint: ApiEndpoint, headers: Headers) => void;

/** May add headers to a call. */
export const requestInterceptors: RequestInterceptor[] = [];
/** May put another answer in the place of the one that came. */
export const responseInterceptors: ResponseInterceptor[] = [];
const unauthorizedHandlers = new Set<UnauthorizedHandler>();

/** Runs after every answer with the status 401. Answers a function that removes the handler. */
export function addUnauthorizedHandler(handler: UnauthorizedHandler): () => void {
  unauthorizedHandlers.add(handler);
  return () => void unauthorizedHandlers.delete(handler);
}

export const DEFAULT_RETRIES = 2;
export const RETRY_BASE_DELAY_MS = 500;
const DEFAULT_TIMEOUT_MS = 30_000;

/** The statuses of errors that are likely to pass, after which a retry makes sense. */
export const isRetryableStatus = (status: number | undefined): boolean =>
  [408, 429, 500, 502, 503, 504].includes(status ?? -1);

/**
 * Sends one call to the cloud service. After an error that is likely to pass it retries, if the call may be repeated.
 */
export async function request(
  endpoint: ApiEndpoint,
  options: RequestOptions & { responseType: 'text' },
): Promise<string>;
export async function request<T = unknown>(endpoint: ApiEndpoint, options?: RequestOptions<T>): Promise<T>;
export async function request(endpoint: ApiEndpoint, options: RequestOptions = {}): Promise<unknown> {
  const { json, form, signal, schema, timeoutMs, responseType } = options;
  const method = endpoint.method ?? 'POST';
  const headers: Headers = endpoint.requiresApiKey ? { 'x-api-key': API_KEY } : {};
  for (const intercept of requestInterceptors) intercept(headers, endpoint);
  const body = encodeBody(json, form, headers);
  const attempts = 1 + (options.retries ?? ((endpoint.idempotent ?? method === 'GET') ? DEFAULT_RETRIES : 0));

  for (let attempt = 1; ; attempt++) {
    try {
      const answer = await performFetch(endpoint, { method, headers, body, signal, timeoutMs, responseType });
      if (responseType === 'text') return answer;
      const final = responseInterceptors.reduce(
        (current, intercept) => intercept(current, endpoint) ?? current,
        answer,
      );
      return schema ? schema.parse(final) : final;
    } catch (error) {
      const status = error instanceof ApiError ? error.status : undefined;
      if (attempt >= attempts || !(status === 0 || isRetryableStatus(status))) throw error;
      await sleep(RETRY_BASE_DELAY_MS * 2 ** (attempt - 1) + Math.random() * 100);
    }
  }
}

interface Attempt {
  method: string;
  headers: Headers;
  body?: string | undefined;
  signal?: AbortSignal | undefined;
  timeoutMs?: number | undefined;
  responseType?: 'json' | 'text' | undefined;
}

/** What brings the service back when it gives no answer. */
export const wayToService = (): string =>
  HAS_OWN_ACCOUNTS ? 'Start TAVO again: its terminal then says what is wrong.' : wayTo(API_BASE_URL);

/** Makes one attempt. The service answers no page directly, so a host behind the page passes the call on. */
export async function performFetch(
  endpoint: ApiEndpoint,
  { method, headers, body, signal, timeoutMs = DEFAULT_TIMEOUT_MS, responseType }: Attempt,
): Promise<unknown> {
  const base = globalThis.api ? CLOUD_PATH : API_BASE_URL;
  const limit = AbortSignal.timeout(timeoutMs);
  let response: Response;
  let text: string;
  try {
    response = await fetchWithKey(base + endpoint.path, {
      method,
      headers,
      body,
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
    text = await response.text();
  } catch {
    signal?.throwIfAborted();
    throw new NoAnswer((limit.aborted ? tooSlow : unreached)(wayToService()));
  }
  if (response.headers.has(UNREACHED_HEADER)) throw new NoAnswer(unreached(wayToService()));
  if (response.status === 401) for (const handle of [...unauthorizedHandlers]) handle(endpoint, headers);
  if (response.ok && responseType === 'text') return text;

  const answer = parseJson(text);
  if (!response.ok) throw new ApiError(messageOf(answer) ?? explain(response.status), response.status, answer ?? null);
  if (answer === undefined) throw new ApiError(NONSENSE, response.status);
  return answer;
}

export const NONSENSE = "The TAVO service gave an answer that can't be understood. Try again in a few minutes.";

function explain(status: number): string {
  if (status === 401) return 'Please sign in again.';
  if (status === 403) return "Your account isn't allowed to do that.";
  if (status === 429) return 'That was tried too often. Wait a few minutes and try again.';
  return status >= 500
    ? 'The TAVO service has a problem. Try again in a few minutes.'
    : "The TAVO service didn't accept that. Check what you entered and try again.";
}

function messageOf(answer: unknown): string | undefined {
  const message = isPlainObject(answer) ? answer.message : undefined;
  return typeof message === 'string' && message.trim() !== '' ? message : undefined;
}

function encodeBody(json: RequestOptions['json'], form: RequestOptions['form'], headers: Headers): string | undefined {
  if (!json && !form) return undefined;
  headers['Content-Type'] = json ? 'application/json' : 'application/x-www-form-urlencoded';
  return json ? JSON.stringify(json) : toFormUrlEncoded(form ?? {});
}

/** Values that are missing are left out. */
export function toFormUrlEncoded(form: Record<string, unknown>): string {
  const present = Object.entries(form).filter(([, value]) => value !== undefined && value !== null);
  return new URLSearchParams(present.map(([name, value]): [string, string] => [name, String(value)])).toString();
}
