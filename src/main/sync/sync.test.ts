/*
 * Runs the sync engine against a real test database, with made-up steps and a made-up service, and
 * checks what is called, stored and shown. host() wires openSync to settings and a sale flag that
 * a test can change while it runs, and hands back what the assertions read. gate() holds a step
 * still, so that a test can act in the middle of a sync. Later tests leave the engine and check
 * which address gets the token, what a page may read of the status, and whom a sign-out puts out.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { ApiError, NoAnswer } from '#shared/apiError';
import { resolveRole } from '#shared/permissions/roles';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { mergeIn } from '#shared/settings/merge';
import type { HostSettings } from '#shared/settings/settings';
import { askForSeries } from '#shared/sync/books/series';
import type { apiFetch } from '#shared/sync/client';
import { PUSH_WAIT_MS, type SyncSteps } from '#shared/sync/engine';
import type { SyncRun } from '#shared/sync/run';
import { toMysqlDateTime } from '#shared/sync/times';
import { openTestDatabase } from '../db/testDatabase';
import { ErpService } from '../erp/erpService';
import { openSignedIn } from '../staff/signedIn';
import { openSignOut } from '../staff/signOut';
import { credentialsOf, openSync, registerSyncIpc } from './sync';

// One test fakes the timers. Left in place, they would keep real timeouts of later tests from
// firing.
afterEach(() => vi.useRealTimers());

const SESSION = { token: 'amna' };
const ADD_BRAND = [{ sql: "INSERT INTO brands (name) VALUES ('Lux')" }];
const silent = { info: () => undefined, warn: () => undefined, error: () => undefined };

/** A host whose steps and cloud are those of the test. */
function host(given: Partial<SyncSteps> = {}, answer: typeof apiFetch = async () => ({}), hasOtherTills = true) {
  const { db } = openTestDatabase();
  const erp = new ErpService(() => db, { pushExcept: () => undefined, isLoadedFor: () => true }, silent);
  const state = { settings: structuredClone<HostSettings>(HOST_DEFAULTS), isSaleOpen: false };
  const send = vi.fn(answer);
  // Info and error lines share one list, in the order they come. The engine's warnings land here
  // too, because openSync passes them on as info.
  const log: unknown[] = [];
  const sync = openSync({
    erp,
    settings: {
      getSettings: () => state.settings,
      // The merged settings replace the old ones at once, so tests must read them through state
      // and not keep a reference.
      setSettings: async (patch) => (state.settings = mergeIn(state.settings, patch)),
    },
    log: { info: (line: unknown) => log.push(line), warn: () => undefined, error: (line: unknown) => log.push(line) },
    addresses: { apiBaseUrl: 'https://cloud', cloudApiBaseUrl: '', cloudApiKey: '' },
    deviceId: 'till',
    images: { readImage: async () => null, hasImage: async () => true, keepImage: async () => undefined },
    readPassword: async () => null,
    steps: {
      // By default each of the three steps makes one request, so calls() shows which steps ran and
      // in what order.
      feed: (run) => run.request('/feed'),
      push: (run) => run.request('/push'),
      pull: (run) => run.request('/pull'),
      // Counts unsent brands alone. Other tables never make the books pending here, which the test
      // of the wipe relies on.
      countPending: async (exec) => (await exec.query('SELECT 1 FROM brands WHERE sync = 0')).length,
      ...given,
    },
    isSaleOpen: () => state.isSaleOpen,
    secrets: { get: async () => undefined, set: async () => undefined },
    hasOtherTills,
    tellSettings: () => undefined,
    send,
  });
  const brands = () => db.prepare('SELECT name FROM brands').pluck().all();
  return {
    ...sync,
    db,
    erp,
    state,
    log,
    brands,
    // Joins token and path, so that one string tells both where a call went and in whose name.
    calls: () => send.mock.calls.map(([{ token }, path]) => token + path),
  };
}

/** A place where a step waits until the test lets it go on. */
function gate() {
  // The empty functions are replaced before gate() returns, since a promise runs its executor at
  // once.
  let [arrive, open] = [(): void => undefined, (): void => undefined];
  const reached = new Promise<void>((resolve) => (arrive = resolve));
  const opened = new Promise<void>((resolve) => (open = resolve));
  // pass first reports that the step has arrived, then returns the promise it waits on. Once open
  // has been called, later passes go straight through.
  return { reached, open, pass: () => (arrive(), opened) };
}

/** Sends ten rows as a push does: one that fails doesn't stop the next. */
async function tenRows(run: SyncRun): Promise<void> {
  // A rejected request goes to run.failed, and the loop goes on unless that throws in turn.
  for (let row = 0; row < 10; row++) await run.request(`/${row}`).catch((error: unknown) => run.failed('row', error));
}

it('runs feed, push and pull once for two starts, and notes a success only when there was something to send', async () => {
  // This push marks the brands as sent without a request, so feed and pull are the only calls
  // expected.
  const { engine, calls, db, state } = host({
    push: (run) => run.inTurn((exec) => exec.writeTx([{ sql: 'UPDATE brands SET sync = 1' }])),
  });
  const heard: boolean[] = [];
  engine.onSyncStatusChanged(({ running }) => heard.push(running));
  // Both starts are made before either is awaited, so the second meets a running sync and must get
  // the same result.
  const [first, second] = await Promise.all([engine.start(SESSION), engine.start(SESSION)]);
  expect([calls(), heard, second]).toEqual([['amna/feed', 'amna/pull'], [true, false], first]);
  expect(first).toMatchObject({ running: false, lastError: null, lastSuccessAt: null, pendingCount: 0 });

  db.exec("INSERT INTO brands (name) VALUES ('Lux')");
  const { lastSuccessAt, lastRunAt, productUpdateCheckpoint } = await engine.start(SESSION);
  // noteSuccess doesn't wait for the settings to be saved. The host here assigns them at once, so
  // they can be read as soon as start resolves.
  expect([lastSuccessAt, state.settings.sync?.lastSyncedAt]).toEqual([expect.any(String), lastSuccessAt]);
  expect(productUpdateCheckpoint).toBe(toMysqlDateTime(lastRunAt));
});

// The service would answer 'KM' both times. Without other tills the empty series stays, and with
// them 'KM' is taken over.
it.each([
  [false, ''],
  [true, 'KM'],
])(
  'numbers its documents as before after its computer got another name, unless other tills may: %s',
  async (others, series) => {
    // The service takes it for another till.
    const { engine, state } = host({ push: askForSeries }, async () => ({ series: 'KM' }), others);
    // keepSeries has read the settings already, while the host was opened, so the sync that
    // follows works from this pair.
    state.settings.sync = { series: '', till: 'another name' };
    await engine.start(SESSION);
    expect(state.settings.sync.series).toBe(series);
  },
);

it('logs its way and where it goes, but not in whose name', async () => {
  const till = host({ push: () => Promise.reject(new Error('No disk.')) });
  await till.engine.start(SESSION);
  // The whole list is compared, so one extra line fails the test. Key and token may appear only as
  // whether there is one.
  expect(till.log).toEqual([
    'sync: startSync (LegacySyncFlow)',
    'sync: GET /feed',
    'sync: startSync threw No disk.',
    'sync: runPullEntities start {"baseUrl":"https://cloud","apiKey":false,"token":true}',
    'sync: GET /pull',
    'sync: cycle complete (LegacySyncFlow)',
  ]);
});

it.each([
  ['/feed', 'Pull failed: No.'],
  ['/push', 'No.'],
  ['/pull', 'Pull failed: No.'],
])('goes on after a refusal of %s, and calls that no success', async (refused, lastError) => {
  let isRefusing = true;
  const { engine, calls, db } = host({}, async (_to, path) => {
    if (isRefusing && path === refused) throw new ApiError('No.', 500);
  });
  // Without something to send, lastSuccessAt would be null after a good sync too, and the check
  // would prove nothing.
  db.exec("INSERT INTO brands (name) VALUES ('Lux')");
  expect(await engine.start(SESSION)).toMatchObject({ lastError, lastSuccessAt: null, pendingCount: 1 });
  expect(calls()).toHaveLength(3);
  // The second start uses the same engine, to show that a good sync clears the error of the one
  // before.
  isRefusing = false;
  expect(await engine.start(SESSION)).toMatchObject({ lastError: null });
});

// The number is how many calls go out. In the first case rows 0 and 1 are answered and 2, 3 and 4
// are not, which makes 5 and no pull. In the second, answers in between keep the count of silent
// calls from reaching three, so ten rows and the pull make 11.
it.each<[string, (row: number) => Error | null, number, string]>([
  ['three calls in a row get no answer', (row) => (row > 1 ? new NoAnswer('Silent.') : null), 5, 'Silent.'],
  ['only every other one does', (row) => (row % 2 ? new NoAnswer('Silent.') : null), 11, 'Silent.'],
  ['the token is refused', () => new ApiError('Who?', 401), 1, 'Your sign-in has ended.'],
  ['the program is at fault', () => new TypeError('x is undefined'), 11, 'Something went wrong inside TAVO.'],
])('when %s', async (_, failureOf, made, said) => {
  const { engine, calls } = host({ feed: async () => undefined, push: tenRows }, async (_to, path) => {
    // For '/pull' this is NaN, which is neither above 1 nor odd, so the pull succeeds in the first
    // two cases.
    const failure = failureOf(Number(path.slice(1)));
    if (failure) throw failure;
  });
  expect((await engine.start(SESSION)).lastError).toContain(said);
  expect(calls()).toHaveLength(made);
});

it('answers as running when the push takes long, and tells of the end later', async () => {
  // Only these two are faked, so promises and the clock go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const slow = gate();
  const { engine, wipeIfSynced } = host({ push: slow.pass });
  const answer = engine.start(SESSION);
  await slow.reached;
  // The push must have been reached before this, as a timer set after the advance would not fire.
  vi.advanceTimersByTime(PUSH_WAIT_MS);
  expect([(await answer).running, await wipeIfSynced()]).toEqual([true, { kind: 'running' }]);
  slow.open();
  // Nothing is awaited between opening the gate and adding the listener, so the end of the sync
  // can't be missed.
  expect(await new Promise((resolve) => engine.onSyncStatusChanged(resolve))).toMatchObject({ running: false });
});

it.each<[string, (till: ReturnType<typeof host>) => unknown]>([
  ['a sign-out', ({ engine }) => engine.clearSession()],
  ['another sign-in', ({ engine }) => void engine.start({ token: 'bilal' })],
  ['a reset of the books', ({ erp }) => erp.resetUnless(async () => undefined)],
])('writes nothing after %s', async (_, change) => {
  const answered = gate();
  let cycles = 0;
  const till = host({
    async pull(run) {
      // Another sign-in starts a cycle of its own with this same pull. It must write nothing, or
      // its row would look like one of the stopped sync.
      if (cycles++ > 0) return;
      await answered.pass();
      // Both may be rejected once the sync is stopped. allSettled lets the pull go on to try the
      // write to the books as well.
      await Promise.allSettled([run.setCursor('brands', 'late'), run.request('/late')]);
      await run.inTurn((exec) => exec.writeTx(ADD_BRAND));
    },
  });
  const first = till.engine.start(SESSION);
  await answered.reached;
  await change(till);
  answered.open();
  const { running, lastError } = await first;
  // After another sign-in the status may already be that of the new sync, hence running is
  // accepted too.
  expect(running || lastError?.includes('The sync was stopped')).toBe(true);
  expect([till.brands(), till.state.settings.syncCursors]).toEqual([[], undefined]);
  expect(till.calls()).not.toContain('amna/late');
});

it('empties the books, and forgets how far they were pulled, only when nothing would be lost', async () => {
  const { engine, wipeIfSynced, db, state, brands } = host({ pull: (run) => run.setCursor('brands', 'noon') });
  await engine.start(SESSION);
  db.exec("INSERT INTO brands (name) VALUES ('Lux')");
  expect(await wipeIfSynced()).toEqual({ kind: 'pending', count: 1 });
  // The brand now counts as sent, but the batch exists nowhere else. countPending doesn't see it,
  // so the wipe has to find it by itself.
  db.exec(`UPDATE brands SET sync = 1; INSERT INTO products (id, code, name, price) VALUES (1, 'a', 'Soap', 1);
    INSERT INTO product_batches (product_id, batch_no) VALUES (1, 'B-1')`);
  expect(await wipeIfSynced()).toEqual({ kind: 'onlyHere', what: ['batches'] });
  db.exec('DELETE FROM product_batches');
  state.isSaleOpen = true;
  // A refused wipe must leave both the books and the cursor. If one went without the other, the
  // next pull would start from the wrong place.
  expect([await wipeIfSynced(), brands(), state.settings.syncCursors]).toEqual([
    { kind: 'saleOpen' },
    ['Lux'],
    { brands: 'noon' },
  ]);
  state.isSaleOpen = false;
  expect([await wipeIfSynced(), brands(), state.settings.syncCursors]).toEqual([{ kind: 'wiped' }, [], undefined]);
});

// In the second row the session names an address the deployment doesn't know, so credentialsOf
// falls back to apiBaseUrl, and its empty key to cloudApiKey. In the last row there is no
// cloudApiBaseUrl to prefer, so apiBaseUrl is used again.
it.each([
  [{ baseUrl: 'https://own', apiKey: 'given' }, '', 'https://own', 'given'],
  [{ baseUrl: 'https://thief', apiKey: '' }, 'https://other', 'https://own', 'spare'],
  [{}, 'https://other', 'https://other', 'spare'],
  [{}, '', 'https://own', 'spare'],
])('sends the token of %j only where the deployment says', (session, cloudApiBaseUrl, baseUrl, apiKey) => {
  const addresses = { apiBaseUrl: 'https://own', cloudApiBaseUrl, cloudApiKey: 'spare' };
  expect(credentialsOf({ token: 't', ...session }, addresses)).toEqual({ token: 't', baseUrl, apiKey });
});

it.each([
  ['an owner', 'owner', ['Soap: its purchase price is now 12'], 'Give Zeb 0300 another username.'],
  ['a salesman', 'limited', [], 'The last sync did not finish.'],
])(
  'tells %s what differed between the tills, and what failed, only if they may open the page about it',
  async (_who, kind, differences, lastError) => {
    const sync = host();
    const status = {
      ...sync.engine.getSyncStatus(),
      differences: ['Soap: its purchase price is now 12'],
      lastError: 'Give Zeb 0300 another username.',
    };
    // Must come before registerSyncIpc, because the bridge below asks for the status while the
    // handlers are being registered.
    vi.spyOn(sync.engine, 'getSyncStatus').mockReturnValue(status);
    let shown: unknown;
    const bridge = {
      push: () => undefined,
      register: (_area: string, { status: ask }: { status: () => unknown }) => (shown = ask()),
    };
    // Both cases get the grid of a salesman, so the kind alone makes the difference.
    const { permissions: grid } = resolveRole('salesman');
    registerSyncIpc(bridge as never, sync, { signedIn: { rights: async () => ({ kind, grid }) } } as never);
    expect(await shown).toMatchObject({ differences, lastError });
  },
);

it('signs out whoever was in when a page asked for it, and nobody who comes in after that', async () => {
  const secrets = new Map<string, string>();
  const storage = {
    get: async (name: string) => secrets.get(name),
    all: async () => secrets,
    delete: async () => undefined,
  };
  const device = {
    read: async () => undefined,
    write: async () => undefined,
    noteStaff: async () => undefined,
    untoldChangeOf: async () => undefined,
  };
  const signedIn = openSignedIn({ ...storage, set: async () => undefined } as never, device, { warn: vi.fn() });
  const comeIn = async () => {
    await signedIn.takeAnswer(JSON.stringify({ token: 't', user: { id: 1, username: 'amna' } }));
    await signedIn.takeDevice();
  };
  // Reading the protected storage takes a moment.
  let read = (): void => undefined;
  // Each call puts its own resolver into read, so read() lets the latest waiting sign-out go on.
  const takeOut = () => new Promise<undefined>((done) => (read = () => done(undefined)));
  const { signOut } = openSignOut({
    ...{ bridge: { pushExcept: vi.fn() }, secrets: storage, signedIn, tokens: { takeOut } },
    tellService: vi.fn(),
  });
  let clearSession = async (): Promise<void> => undefined;
  // Keeps the handler that registerSyncIpc hands over, so the test can call it as a page would.
  const register = (_area: string, handlers: { clearSession: () => Promise<void> }) => ({ clearSession } = handlers);
  const options = { signedIn, signOut, isSaleOpenBeside: () => false, deployment: {} };
  registerSyncIpc({ push: vi.fn(), register } as never, host(), options as never);

  const atSignInScreen = clearSession();
  // Lets the handler look at who is in before anybody signs in. It finds nobody and returns, so
  // the sign-in that follows stays.
  await new Promise(setImmediate);
  await comeIn();
  read();
  await atSignInScreen;
  expect(await signedIn.rights()).toEqual({ kind: 'owner' });
  const byOwner = clearSession();
  // Gives the sign-out time to reach takeOut. Before that, read() would resolve nothing that this
  // sign-out waits for.
  await new Promise(setImmediate);
  read();
  await byOwner;
  expect((await signedIn.rights()).kind).toBe('signedOut');
});
