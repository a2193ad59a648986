import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { get, type Agent, type IncomingMessage } from 'node:http';
import { hostname } from 'node:os';
import { z } from 'zod';
import { parseJson } from '#basics/parseJson';
import { readUpTo } from '#basics/readUpTo';
import { identityPath, isSigned } from '#cloud/identity';
import type { Cloud } from '#cloud/server';
import { CallsHere, NotOurs } from '#platform/callHere';
import type { Secrets } from '#platform/secrets';
import { NoAnswer, unreached, wayTo } from '#shared/apiError';

/** No page can read or write it. */
const RECORD = 'host.services';
const PATIENCE_MS = 10_000;
/** A proof has some 200 characters. */
const MOST_BYTES = 10_000;

const KEYS = z.record(z.string(), z.string());
const PROOF = z.object({ key: z.string(), signature: z.string(), computer: z.string().optional() });

/** Another program answers at the service's address. Nothing was sent to it. */
export class StrangeService extends NoAnswer {
  constructor() {
    super(
      "What answers isn't your shop's service, so nothing was sent to it. Start the service again. If that doesn't help, or if you have set it up anew or put an old copy back, give it another port.",
    );
  }
}

const callsHere = new CallsHere();

/**
 * Answers a check to run right before a password or token goes to a service. It fails if that isn't the one which the
 * till has known at this address since its first call: an owner of two shops may have started the other one's, and the books of
 * both would become one. What is secret has to go by the agent that it answers. An address with `https://` proves itself, and
 * `own` is the host's own service, to which no network leads. A program without a key is trusted until one with a key answers.
 */
export function openKnownServices(
  secrets: Pick<Secrets, 'get' | 'set'>,
  own: Pick<Cloud, 'origin' | 'agent'> | undefined,
): (address: string) => Promise<Agent | undefined> {
  const load = async (): Promise<Map<string, string>> =>
    new Map(Object.entries(KEYS.parse(JSON.parse((await secrets.get(RECORD)) ?? '{}'))));
  let loaded: Promise<Map<string, string>> | undefined;

  return async (address) => {
    if (!address.startsWith('http:')) return undefined;
    if (address === own?.origin) return own.agent;
    // Without the protected storage people can still sign in, for this run.
    const known = await (loaded ??= load().catch(() => new Map<string, string>()));
    const shown = (await proofShownAt(address))?.key;
    const expected = known.get(address) ?? shown;
    if (shown !== expected) throw new StrangeService();
    if (shown !== undefined && !known.has(address)) {
      known.set(address, shown);
      await secrets.set(RECORD, JSON.stringify(Object.fromEntries(known))).catch(() => undefined);
    }
    return callsHere;
  };
}

/** Whether a service keeps its books on another computer. One that doesn't say may as well be on this one. */
export async function isOnOtherComputer(address: string): Promise<boolean> {
  if (!address.startsWith('http:')) return address !== '';
  const { computer = hostname() } = (await proofShownAt(address).catch(() => undefined)) ?? {};
  return computer !== hostname();
}

/** Undefined for a program that proves nothing. Fails for another user's, who may have taken the port. */
async function proofShownAt(address: string): Promise<z.infer<typeof PROOF> | undefined> {
  const question = randomBytes(32).toString('base64url');
  const call = get(address + identityPath(question), { agent: callsHere, signal: AbortSignal.timeout(PATIENCE_MS) });
  const answered = once(call, 'response') as Promise<[IncomingMessage]>;
  call.on('error', () => undefined);
  const said = await answered
    .then(([answer]) => readUpTo(answer, MOST_BYTES))
    .catch((cause: unknown) => {
      throw cause instanceof NotOurs ? new StrangeService() : new NoAnswer(unreached(wayTo(address)), { cause });
    });
  const { data } = PROOF.safeParse(parseJson(said));
  return data && isSigned(question, data.key, data.signature) ? data : undefined;
}
