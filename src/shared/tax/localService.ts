import { codeOf } from '#basics/errors';
import { parseJson } from '#basics/parseJson';
import { isPlainObject } from '../settings/merge';
import type { TaxSubmitResult } from './invoice';

interface LocalEndpoint {
  /** The name that people know: "FBR IMS service". */
  name: string;
  /** Where the authority's program listens on this computer. */
  origin: string;
  path: string;
  /** A page that shows whether the program runs. */
  statusPath: string;
}

export const FBR_LOCAL_ENDPOINT: LocalEndpoint = {
  name: 'FBR IMS service',
  origin: 'http://localhost:8524',
  path: '/api/IMSFiscal/GetInvoiceNumberByModel',
  statusPath: '/api/IMSFiscal/get',
};
export const PRA_LOCAL_ENDPOINT: LocalEndpoint = { ...FBR_LOCAL_ENDPOINT, name: 'PRA fiscal service' };
export const SRB_LOCAL_ENDPOINT: LocalEndpoint = {
  name: 'SRB service',
  origin: 'http://localhost:8282',
  path: '/pos/SalesInvoiceServices',
  statusPath: '/pos/SalesInvoiceServices',
};

/** What an authority's answer says, in whatever fields it says that. */
interface Said {
  isTaken: boolean;
  invoiceNumber: unknown;
  /** Why it refused the invoice, the best reason first. */
  reasons: unknown[];
}

const TIMEOUT_MS = 10_000;
/** It has to fit on a receipt, and into the QR code there. */
const LONGEST_NUMBER = 100;
const LONGEST_REASON = 500;

/** Posts one invoice to an authority's program on this computer. `read` finds the meaning of the answer. */
export async function submitToService(
  authority: string,
  endpoint: LocalEndpoint,
  invoice: object,
  read: (reply: Record<string, unknown>) => Said,
  send = fetch,
  headers: Record<string, string> = {},
): Promise<TaxSubmitResult> {
  const limit = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const response = await send(endpoint.origin + endpoint.path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(invoice),
      signal: limit,
    });
    const reply = parseJson(await response.text());
    const said = read(isPlainObject(reply) ? reply : {});
    const invoiceNumber = invoiceNumberIn(said.invoiceNumber);
    if (response.ok && said.isTaken && invoiceNumber) return { ok: true, invoiceNumber, raw: reply };
    const error = firstReason(said.reasons) ?? `${authority} rejected the invoice (HTTP ${response.status})`;
    return { ok: false, error, raw: reply };
  } catch (cause) {
    if (limit.aborted) return unclear(endpoint, 'did not respond in time (10s)', cause);
    // Only a program that refuses the connection surely has nothing of the invoice. A browser doesn't tell why a call
    // failed, and most often there is no such program.
    const why = cause instanceof Error ? codeOf(cause.cause) : '';
    if (why === 'NOT_OURS') return takenByOthers(endpoint, cause);
    return ['', 'ECONNREFUSED'].includes(why) ? unreachable(endpoint, cause) : unclear(endpoint, 'broke off', cause);
  }
}

/** The number that an authority gave a sale. Undefined for what can't be one. */
function invoiceNumberIn(field: unknown): string | undefined {
  if (typeof field !== 'string' && typeof field !== 'number') return undefined;
  const number = String(field).trim();
  return number !== '' && number.length <= LONGEST_NUMBER ? number : undefined;
}

/** The first reason that isn't empty. A list of reasons becomes one text. */
const firstReason = (reasons: readonly unknown[]): string | undefined =>
  reasons
    .map(asText)
    .find((text) => text !== '')
    ?.slice(0, LONGEST_REASON);

function asText(value: unknown): string {
  if (Array.isArray(value)) return value.map(asText).filter(Boolean).join('; ');
  if (typeof value === 'object' && value !== null) return asText(Object.values(value));
  return value === undefined || value === null ? '' : String(value).trim();
}

function unreachable({ name, origin, statusPath }: LocalEndpoint, cause: unknown): TaxSubmitResult {
  return {
    ok: false,
    error: `Could not reach the ${name} on this machine — is it installed and running? Check ${origin}${statusPath}`,
    mayBeReported: false,
    raw: cause,
  };
}

/** It names no address: whoever opens that would see the other program's page. */
const takenByOthers = ({ name }: LocalEndpoint, cause: unknown): TaxSubmitResult => ({
  ok: false,
  error: `Another user's program answers in the place of the ${name} on this machine, and got nothing. Have it closed.`,
  mayBeReported: false,
  raw: cause,
});

const unclear = ({ name }: LocalEndpoint, whatItDid: string, cause: unknown): TaxSubmitResult => ({
  ok: false,
  error: `The ${name} on this machine ${whatItDid} — the sale itself is saved, but it isn't known whether it was reported.`,
  mayBeReported: true,
  raw: cause,
});
