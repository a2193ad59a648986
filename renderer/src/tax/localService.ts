import { SERVICES, UNREACHED_HEADER } from '../../../src/bridge/services';

interface Service {
  /** How people know it: "FBR IMS service". */
  name: string;
  /** Where the authority's program listens on this computer. */
  origin: string;
  /** The same through the host, which pages have to go by. */
  throughHost: string;
  path: string;
  /** A page that shows whether the program runs. */
  statusPath: string;
}

export const FISCAL_SERVICE = { origin: 'http://localhost:8524', throughHost: SERVICES.fiscal, path: '/api/IMSFiscal/GetInvoiceNumberByModel', statusPath: '/api/IMSFiscal/get' };
export const SALES_TAX_SERVICE = { origin: 'http://localhost:8282', throughHost: SERVICES.salesTax, path: '/pos/SalesInvoiceServices', statusPath: '/pos/SalesInvoiceServices' };

export type ServiceAnswer = { status: number; isSuccess: boolean; reply: Record<string, unknown> | undefined } | { failure: string; cause: unknown };

const TIMEOUT_MS = 10_000;

/** Posts one invoice to an authority's program. Only the call itself can fail; what the answer means is for the caller. */
export async function postToService(service: Service, body: unknown, headers: Record<string, string> = {}): Promise<ServiceAnswer> {
  const limit = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const response = await fetch((globalThis.api ? service.throughHost : service.origin) + service.path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
      signal: limit,
    });
    if (response.headers.has(UNREACHED_HEADER)) return unreachable(service, 'no answer');
    return { status: response.status, isSuccess: response.ok, reply: asRecord(await response.json().catch(() => undefined)) };
  } catch (cause) {
    if (!limit.aborted) return unreachable(service, cause);
    return { failure: `The ${service.name} on this machine did not respond in time (10s) — the sale itself is saved, but it was not reported.`, cause };
  }
}

/** The first reason that a reply gives, in the order of its keys. A list of reasons becomes one text. */
export function reasonIn(reply: Record<string, unknown> | undefined, keys: string[]): string | undefined {
  return keys.map((key) => asText(reply?.[key])).find((text) => text !== '');
}

function asText(value: unknown): string {
  if (Array.isArray(value)) return value.map(asText).filter(Boolean).join('; ');
  if (typeof value === 'object' && value !== null) return asText(Object.values(value));
  return value === undefined || value === null ? '' : String(value).trim();
}

function unreachable({ name, origin, statusPath }: Service, cause: unknown): ServiceAnswer {
  return { failure: `Could not reach the ${name} on this machine — is it installed and running? Check ${origin}${statusPath}`, cause };
}

const asRecord = (value: unknown): Record<string, unknown> | undefined => (typeof value === 'object' && value !== null ? { ...value } : undefined);
