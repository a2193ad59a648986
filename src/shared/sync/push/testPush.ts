/*
 * Stands in for a till's surroundings, so that a push can run against an executor without a
 * network, files or a real queue. A request is reduced to a `Sent`, recorded, and handed to
 * `between`, which by default delivers it to the cloud function. Tests replace `between` to
 * disturb the exchange and read the recorded requests, failures and warnings afterwards.
 */
import { messageOf } from '#basics/errors';
import type { ErpExecutor } from '../../db/executor';
import { isPlainObject } from '../../settings/merge';
import type { RequestOptions, SyncRun } from '../run';
import type { Fields } from './fields';

export interface Sent {
  /** "companies" for its bulk route; else the method and the path. */
  to: string;
  records: Fields[];
  /** The first of them. */
  record: Fields;
}

type Cloud = (path: string, options: RequestOptions) => Promise<unknown>;

/** Accepts everything, and numbers what is new from 9001. */
function agreeingCloud(): Cloud {
  // One counter for all lists, raised before use, so ids from different tables don't coincide
  // within a run.
  let lastId = 9000;
  return async (path, { body }) => {
    const inserted_ids = sentOf(path, { body }).records.map(() => ++lastId);
    // A quotation isn't a bulk request and counts as one record, so lastId is its id.
    return { success: true, inserted_ids, quote_id: lastId };
  };
}

/** A till's side of a cycle, which keeps what it sends. */
export function testRun(exec: ErpExecutor, { cloud = agreeingCloud(), deviceId = 'till' } = {}) {
  const cursors = new Map<string, string | null>();
  const seen = {
    sent: [] as Sent[],
    failures: [] as string[],
    warnings: [] as string[],
    infos: [] as string[],
    /** Stands between the till and the cloud, to refuse, lose an answer, or do business meanwhile. */
    between: (_sent: Sent, deliver: () => Promise<unknown>): Promise<unknown> => deliver(),
  };
  const run: SyncRun = {
    async request(path, options = {}) {
      // The JSON round trip drops undefined fields, as sending would, and keeps the record apart
      // from later changes to the body.
      const sent = sentOf(path, JSON.parse(JSON.stringify(options)) as RequestOptions);
      // Recorded before `between` runs, so refused requests are listed too.
      seen.sent.push(sent);
      return seen.between(sent, () => cloud(path, options));
    },
    inTurn: (work) => work(exec),
    isOwnService: false,
    deviceId,
    baseUrl: 'https://cloud.test',
    getSeries: () => undefined,
    setSeries: async () => undefined,
    hasImage: async () => false,
    keepImage: async () => undefined,
    readImage: async (reference) => (reference.startsWith('/products/') ? `data:${reference}` : null),
    readPassword: async (name) => `the password of ${name}`,
    getCursor: (name) => cursors.get(name) ?? null,
    setCursor: async (name, value) => void cursors.set(name, value),
    log: {
      info: (message) => void seen.infos.push(message),
      warn: (message) => void seen.warnings.push(message),
      error() {},
    },
    unlisted: new Set(),
    failed(step, error, line) {
      seen.failures.push(`${step}: ${messageOf(error)}`);
      if (line) seen.warnings.push(line);
    },
  };
  // Returns `seen` itself, not a copy, so a `between` that a test assigns is the one that request
  // calls.
  return Object.assign(seen, { run });
}

function sentOf(path: string, { method = 'GET', body }: RequestOptions): Sent {
  const list = /^\/api\/sync\/(.*)-bulk$/.exec(path)?.[1];
  const fields = isPlainObject(body) ? body : {};
  // Takes the records from under whatever key the body uses: { entries: [a, b] } gives a and b.
  // Outside the bulk routes the body itself is the one record.
  const records = list ? Object.values(fields).flat().filter(isPlainObject) : [fields];
  return { to: list ?? `${method} ${path}`, records, record: records[0] ?? {} };
}
