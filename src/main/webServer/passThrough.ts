import { request as httpRequest, type IncomingMessage, type ServerResponse } from 'node:http';
import { request as httpsRequest } from 'node:https';
import type { LookupFunction } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { codeOf, messageOf } from '#basics/errors';
import { PAGE_KEY } from '#bridge/pageKey';
import { SERVICES, UNREACHED_HEADER, pageCallTo, type PageCall, type ServiceName } from '#bridge/services';
import { isPlainObject } from '#shared/settings/merge';
import { StrangeService } from '../account/knownServices';

/** Where each service really is; empty for one that isn't there. */
export type ServiceAddresses = Record<ServiceName, string>;

// The only request headers that are forwarded. What belongs to the bridge stays here, the page's key above all.
const SENT_ON = ['accept', 'accept-language', 'authorization', 'content-type', 'content-length', 'x-api-key'];
const HANDED_BACK = ['content-type', 'content-length', 'retry-after', 'date'];

/** Guards what pages of a program with a host can reach: only the calls that are known, and no token. */
export interface PageGuard {
  /** Fails with a sentence if whoever is signed in may not make the call. */
  allow(call: PageCall): Promise<void>;
  /** Runs before each call. It fails if another program answers in the service's place. */
  check(): Promise<void>;
  /** By it the service knows at which till somebody signs in. None before the owner's first sign-in here. */
  tillKey(): Promise<string | undefined>;
  /** Gets the answer to each sign-in before the `page` on which it was made. Answers what that may have of it. */
  takeAnswer(answer: string, page?: string): Promise<string>;
  /** The shop's own password or key at a tax authority. Pages that report sales only know that there is one. */
  taxKey(service: 'fiscal' | 'salesTax'): Promise<string | undefined>;
  /** The token for what a page shows in its place. */
  tokenOf(shown: string): Promise<string>;
}

/**
 * A reverse proxy: forwards a page's call to its service and streams the answer back. Answers false when the path names
 * no service. Only the build without a host has no `guard`: its pages sync by themselves, with their own tokens.
 */
export function passThrough(
  addresses: ServiceAddresses,
  request: IncomingMessage,
  response: ServerResponse,
  guard?: PageGuard,
): boolean {
  const path = request.url ?? '/';
  const name = serviceAt(path);
  if (!name) return false;

  const fail = (why = 'refused'): void => {
    if (response.headersSent) response.destroy();
    else response.writeHead(502, { [UNREACHED_HEADER]: why }).end();
  };
  const breakOff = (): void => fail('broken off');
  if (addresses[name] === '') {
    fail();
    return true;
  }
  const base = new URL(addresses[name]).href.replace(/\/$/, '');
  const target = new URL(base + path.slice(SERVICES[name].length));
  // A path such as "/../elsewhere" must not lead out of the service.
  if (!`${target.href}/`.startsWith(`${base}/`)) {
    response.writeHead(400).end();
    return true;
  }
  const refuse = (status: number, message: string): void =>
    void response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify({ message }));
  const known = pageCallTo(name, request.method ?? '', (target.origin + target.pathname).slice(base.length));
  // An answer of a service is data for the screens. Opened as a page, it must not run as part of the program.
  response.setHeader('content-security-policy', 'sandbox');
  const forward = async (): Promise<void> => {
    const headers = pick(request, SENT_ON);
    const refusal = guard && (known ? await guard.allow(known).then(() => undefined, messageOf) : 'No page does that.');
    if (refusal !== undefined) return refuse(403, refusal);
    if (guard && name === 'cloud') {
      await guard.check();
      const tillKey = known?.signsIn && (await guard.tillKey());
      if (tillKey) headers.authorization = `Bearer ${tillKey}`;
      else await putTokenIn(headers, guard);
    }
    const report = guard && name !== 'cloud' ? await withTaxKey(name, request, headers, guard) : undefined;
    if (response.destroyed) return;
    const send = target.protocol === 'https:' ? httpsRequest : httpRequest;
    const how = { method: request.method, headers, ...(isHere(target) && { lookup: lookUpHere }) };
    const call = send(target, how, (answer) => {
      const { statusCode = 502 } = answer;
      if (guard && known?.signsIn && statusCode < 300) {
        const handBack = async (): Promise<void> => {
          const page = pick(request, [PAGE_KEY.page])[PAGE_KEY.page];
          const body = Buffer.from(await guard.takeAnswer((await buffer(answer)).toString(), page));
          const described = { ...pick(answer, HANDED_BACK), 'content-length': body.length };
          response.writeHead(statusCode, described).end(body);
        };
        return void handBack().catch(breakOff);
      }
      response.writeHead(statusCode, pick(answer, HANDED_BACK));
      answer.on('error', breakOff);
      answer.on('aborted', breakOff);
      answer.pipe(response);
    });
    call.on('error', (error) => (codeOf(error) === 'ECONNREFUSED' ? fail() : breakOff()));
    response.on('close', () => call.destroy());
    if (report) call.end(report);
    else request.pipe(call);
  };
  void forward().catch((error: unknown) => {
    if (error instanceof StrangeService) refuse(502, error.message);
    else fail();
  });
  return true;
}

async function putTokenIn(headers: Record<string, string>, { tokenOf }: PageGuard): Promise<void> {
  const [, shown] = /^Bearer (.+)$/.exec(headers.authorization ?? '') ?? [];
  if (shown) headers.authorization = `Bearer ${await tokenOf(shown)}`;
}

/** One authority wants the key beside the report, and another in it. Answers the report if it had to be read for that. */
async function withTaxKey(
  service: 'fiscal' | 'salesTax',
  request: IncomingMessage,
  headers: Record<string, string>,
  guard: PageGuard,
): Promise<Buffer | undefined> {
  const key = await guard.taxKey(service);
  if (service === 'fiscal') {
    if (key && headers.authorization) headers.authorization = `Bearer ${key}`;
    return undefined;
  }
  const report: unknown = JSON.parse((await buffer(request)).toString());
  const whole = Buffer.from(JSON.stringify(isPlainObject(report) && key ? { ...report, pos_pass: key } : report));
  headers['content-length'] = String(whole.length);
  return whole;
}

const isHere = ({ hostname }: URL): boolean => hostname === 'localhost';

/** A program on this computer may listen on either address, and not every system's own list has both. */
const lookUpHere: LookupFunction = (_host, { all }, answer) => {
  if (!all) return answer(null, '127.0.0.1', 4);
  answer(null, [
    { address: '127.0.0.1', family: 4 },
    { address: '::1', family: 6 },
  ]);
};

export const isServicePath = (path: string): boolean => serviceAt(path) !== undefined;

const serviceAt = (path: string): ServiceName | undefined =>
  serviceNames().find((service) => path === SERVICES[service] || path.startsWith(`${SERVICES[service]}/`));

const serviceNames = (): ServiceName[] => Object.keys(SERVICES) as ServiceName[];

function pick(message: IncomingMessage, names: string[]): Record<string, string> {
  return Object.fromEntries(
    names.flatMap((name): [string, string][] => {
      const value = message.headers[name];
      return typeof value === 'string' ? [[name, value]] : [];
    }),
  );
}
