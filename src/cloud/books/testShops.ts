/*
 * Runs the real cloud service for tests and talks to it over HTTP, as a till does.
 * `startTestService` keeps the code that the service shows on sign-up, and `newShop` sends it back
 * with the registration key to get a signed-in `Caller`. That code sits in one variable for the
 * whole service, so registrations have to run one after another. Time stands still until a test
 * changes `clock.now`.
 */
import { record } from '../endpoint';
import { startCloud, type Cloud } from '../server';
import { isPlainObject } from '#shared/settings/merge';
import type { Fields } from '../staff/roster';

const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isPlainObject) : []);

export const OWNER_PASSWORD = 'long enough';

/** Somebody who is signed in to the service, and calls it as a till would. */
export class Caller {
  constructor(
    private readonly cloud: Cloud,
    /** The answer to their sign-in. */
    readonly welcome: Fields = {},
  ) {}

  async call(method: string, path: string, body?: unknown): Promise<Fields> {
    // `fetch` refuses a GET that has a body, even an empty one, hence `null` when none is given.
    const answer = await fetch(this.cloud.origin + path, {
      method,
      headers: { 'content-type': 'application/json', authorization: `Bearer ${String(this.welcome.token)}` },
      body: body === undefined ? null : JSON.stringify(body),
    });
    // `status` comes last, so the HTTP status wins over a field of that name in the answer. JSON
    // that is no object leaves only `status`.
    return { ...record(await answer.json()), status: answer.status };
  }

  post = (path: string, body: unknown) => this.call('POST', path, body);

  /** The answer to one record. */
  offer = (path: string, sent: Fields) =>
    this.post(`/api/sync/${path}-bulk`, { [path === 'bank-entries' ? 'entries' : path.replace('-', '_')]: [sent] });

  /** The id of one record, which must be accepted. */
  async send(path: string, sent: Fields): Promise<number> {
    const answer = await this.offer(path, sent);
    // Answers spell this key in either of two ways.
    const ids = answer.inserted_ids ?? answer.insertedIds;
    if (answer.success !== true || !Array.isArray(ids)) throw new Error(`Refused: ${String(answer.message)}`);
    return Number(ids[0]);
  }

  remove = (type: number, del_id: number) =>
    this.post('/api/sync/deleted-tavo-bulk', { deletes: [{ user_id: 1, type, del_id }] });

  /**
   * A missing key gives an empty list, not an error.
   */
  list = async (path: string, key: string) => recordsIn((await this.call('GET', path))[key]);

  document = async (kind: string, id: number) => (await this.list(`/api/sync/${kind}-detail?ids=${id}`, 'data'))[0];
}

export interface TestService {
  cloud: Cloud;
  clock: { now: number };
  /** Registers a shop, and answers its owner. */
  newShop(username: string): Promise<Caller>;
  signIn(username: string, password: string): Promise<Caller>;
}

export async function startTestService(path = ':memory:'): Promise<TestService> {
  let code: string | undefined;
  const clock = { now: 1_800_000_000_000 };
  // The word boundaries keep six digits within a longer number, such as a phone's, from passing
  // for the code.
  const tellOwner = (_title: string, text: string) => (code = /\b\d{6}\b/.exec(text)?.[0]);
  // The service gets a function, so a later change of `clock.now` reaches it.
  const cloud = await startCloud({ path, tellOwner, now: () => clock.now });
  const stranger = new Caller(cloud);
  return {
    cloud,
    clock,
    async newShop(username) {
      // Contact details derive from the username, so shops with different usernames share none.
      const shop = { name: username, company: `${username}'s shop`, phone: username, email: `${username}@shop.pk` };
      const data = { ...shop, username, password: OWNER_PASSWORD };
      const { registration_key } = await stranger.post('/api/signup', { data });
      const confirmation = { otp_code: code, registration_key };
      return new Caller(cloud, await stranger.post('/api/validate-otp', { data: confirmation }));
    },
    signIn: async (username, password) => new Caller(cloud, await stranger.post('/api/login', { username, password })),
  };
}
