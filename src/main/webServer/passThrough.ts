import { request as httpRequest, type Agent, type IncomingMessage, type ServerResponse } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { buffer } from 'node:stream/consumers';
import { z } from 'zod';
import { messageOf } from '#basics/errors';
import { parseJson } from '#basics/parseJson';
import { readUpTo } from '#basics/readUpTo';
import { PAGE_KEY } from '#bridge/pageKey';
import { CLOUD_PATH, UNREACHED_HEADER, pageCallTo, type PageCall } from '#bridge/services';
import { connectHere } from '#platform/callHere';
import { isPlainObject } from '#shared/settings/merge';
import { StrangeService } from '../account/knownServices';

// The only request headers that are forwarded. What belongs to the bridge stays here, the page's key above all.
const SENT_ON = [
  ...['accept', 'accept-language', 'authorization', 'content-type', 'x-api-key'],
  // Without what tells where a body ends, the service would take it for the beginning of somebody else's call.
  ...['content-length', 'transfer-encoding'],
];
const HANDED_BACK = ['content-type', 'content-length', 'retry-after', 'date'];

/** A sign-in or a registration has a few hundred characters. */
const MOST_BYTES = 10_000;
const text = z.string().optional().catch(undefined);
const TYPED = z.object({ username: text, email: text, password: text });
/** What a registration sends, or the password of a sign-in. */
export type Typed = z.infer<typeof TYPED>;

/** Guards what pages of a program with a host can reach: only the calls that are known, and no token. */
export interface PageGuard {
  /** Fails with a sentence if whoever is signed in may not make the call, or not on this `page`. */
  allow(call: PageCall, page: string | undefined, typed: Typed): Promise<void>;
  /**
   * Runs before each call, and answers the agent that it has to go by. It fails if another program answers in the service's
   * place.
   */
  check(): Promise<Agent | undefined>;
  /** By it the service knows at which till somebody signs in. None before the owner's first sign-in here. */
  tillKey(): Promise<string | undefined>;
  /** Gets each answer to a sign-in before its `page`. Answers what that may have of it, or fails with a sentence. */
  takeAnswer(answer: string, page: string | undefined, typed: Typed): Promise<string>;
  /** The token for what a page shows in its place. */
  tokenOf(shown: string): Promise<string>;
  /** The service's own key, for the calls that a page sends with an empty one. */
  apiKey: string;
}

/**
 * A reverse proxy: forwards a page's call to the cloud service at this address and streams the answer back. Answers false
 * when the path is another one. `onSignIn` may add to the answer to a sign-in on that `page`. Only the build without a host has
 * no `guard`: its pages sync by themselves, with their own tokens.
 */
export function passThrough(
  address: string,
  request: IncomingMessage,
  response: ServerResponse,
  guard?: PageGuard,
  onSignIn?: (page: string | undefined) => void,
): boolean {
  const path = request.url ?? '/';
  if (!isServicePath(path)) return false;

  const fail = (): void => {
    if (response.headersSent) response.destroy();
    else response.writeHead(502, { [UNREACHED_HEADER]: '1' }).end();
  };
  if (address === '') {
    fail();
    return true;
  }
  const base = new URL(address).href.replace(/\/$/, '');
  const target = new URL(base + path.slice(CLOUD_PATH.length));
  // A path such as "/../elsewhere" must not lead out of the service.
  if (!`${target.href}/`.startsWith(`${base}/`)) {
    response.writeHead(400).end();
    return true;
  }
  const refuse = (status: number, message: string): void =>
    void response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify({ message }));
  const known = pageCallTo(request.method ?? '', (target.origin + target.pathname).slice(base.length));
  // An answer of a service is data for the screens. Opened as a page, it must not run as part of the program.
  response.setHeader('content-security-policy', 'sandbox');
  // The next person's page could read it from the browser's cache. Everybody sees the pictures.
  if (!(known?.path instanceof RegExp)) response.setHeader('cache-control', 'no-store');
  const forward = async (): Promise<void> => {
    const headers = pick(request, SENT_ON);
    const page = pick(request, [PAGE_KEY.page])[PAGE_KEY.page];
    const body = guard && known?.signsIn ? ((await readUpTo(request, MOST_BYTES)) ?? '') : undefined;
    const typed = typedIn(body, known);
    const refusal =
      guard && (known ? await guard.allow(known, page, typed).then(() => undefined, messageOf) : 'No page does that.');
    if (refusal !== undefined) return refuse(403, refusal);
    const agent = await guard?.check();
    if (guard) {
      if ('x-api-key' in headers) headers['x-api-key'] = guard.apiKey;
      const tillKey = known?.signsIn && (await guard.tillKey());
      if (tillKey) headers.authorization = `Bearer ${tillKey}`;
      else await putTokenIn(headers, guard);
    }
    if (body !== undefined) {
      for (const name of ['content-length', 'transfer-encoding']) delete headers[name];
      // The service must read it as the guard did, or a password could pass unseen.
      headers['content-type'] = 'application/json';
    }
    if (response.destroyed) return;
    const isHere = target.protocol === 'http:';
    const send = isHere ? httpRequest : httpsRequest;
    const how = { method: request.method, headers, agent, ...(isHere && { createConnection: connectHere }) };
    const call = send(target, how, (answer) => {
      const { statusCode = 502 } = answer;
      if (guard && known?.signsIn && statusCode < 300) {
        const handBack = async (): Promise<void> => {
          const said = (await buffer(answer)).toString();
          const refused = (error: unknown): void => refuse(403, messageOf(error));
          const taken = await guard.takeAnswer(said, page, typed).catch(refused);
          if (taken === undefined) return;
          onSignIn?.(page);
          const body = Buffer.from(taken);
          const described = { ...pick(answer, HANDED_BACK), 'content-length': body.length };
          response.writeHead(statusCode, described).end(body);
        };
        return void handBack().catch(fail);
      }
      response.writeHead(statusCode, pick(answer, HANDED_BACK));
      answer.on('error', fail);
      answer.on('aborted', fail);
      answer.pipe(response);
    });
    call.on('error', fail);
    response.on('close', () => call.destroy());
    if (body === undefined) request.pipe(call);
    else call.end(body);
  };
  void forward().catch((error: unknown) => {
    if (error instanceof StrangeService) refuse(502, error.message);
    else fail();
  });
  return true;
}

function typedIn(body: string | undefined, call: PageCall | undefined): Typed {
  const sent = parseJson(body);
  if (!isPlainObject(sent)) return {};
  return TYPED.safeParse(call?.registers ? sent.data : { password: sent.password }).data ?? {};
}

async function putTokenIn(headers: Record<string, string>, { tokenOf }: PageGuard): Promise<void> {
  const [, shown] = /^Bearer (.+)$/.exec(headers.authorization ?? '') ?? [];
  if (shown) headers.authorization = `Bearer ${await tokenOf(shown)}`;
}

export const isServicePath = (path: string): boolean => path === CLOUD_PATH || path.startsWith(`${CLOUD_PATH}/`);

function pick(message: IncomingMessage, names: string[]): Record<string, string> {
  return Object.fromEntries(
    names.flatMap((name): [string, string][] => {
      const value = message.headers[name];
      return typeof value === 'string' ? [[name, value]] : [];
    }),
  );
}
