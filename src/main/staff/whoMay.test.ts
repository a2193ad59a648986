// Walks every call that this computer answers: those of the bridge, those that the host forwards for its pages, and those of
// TAVO's own service. All come from their tables, so a new call is red here until somebody has said who may make it.
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { lookUp } from '#basics/lookUp';
import { CHANNELS, areaOf, verbOf, type ArgsOf, type Channel, type JudgedChannel } from '#bridge/channels';
import { PAGE_KEY } from '#bridge/pageKey';
import { packArgs } from '#bridge/protocol';
import { MAKES_NO_SENSE, type CallChannel } from '#bridge/sentValues';
import { BridgeServer } from '#bridge/server';
import { CLOUD_PATH, PAGE_CALLS, type PageCall } from '#bridge/services';
import { Caller, startTestService, type TestService } from '#cloud/books/testShops';
import { ENDPOINTS } from '#cloud/server';
import { STAFF_ENDPOINTS } from '#cloud/staff/endpoints';
import { draftOf } from '#shared/erp/write/testShop';
import { resolveRole } from '#shared/permissions/roles';
import { ONLY_OWNER, ROLE_FORBIDS, type DeviceOwner } from '#shared/permissions/signedIn';
import { OPEN_DRAWER } from '#shared/printing/escpos/jobs';
import { todayStr } from '#shared/rules/dates';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { LOGOUT_PATH, OWNER_FIRST, TILL_KEY_PATH } from '#shared/sync/tillKey';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { startWebServer } from '../webServer/webServer';
import { assertAllowed, openCallCheck } from './callNeeds';
import { openSignedIn, type SignedIn } from './signedIn';
import { openTokens, type Tokens } from './tokens';

/** What must never reach anybody outside of the shop. */
const SECRET = 'Zeb-un-Nisa';
/**
 * What one of these texts answers counts as a refusal, and in the two walks over HTTP anything
 * else counts as let in. A new wording for a refusal has to be added here, or the call would be
 * listed under people who may not make it.
 */
const REFUSALS = [ONLY_OWNER, ROLE_FORBIDS, OWNER_FIRST, 'Please sign in again.', 'You are signed out.'];
/**
 * Looks for the text anywhere in what was said, because a forwarded call is judged by its whole
 * raw body, in which the message is only a part.
 */
const isRefusal = (said: string): boolean => REFUSALS.some((one) => said.includes(one));

/**
 * Everything from here to `staffId` is filled once by `beforeAll` and shared by all tests. Who is
 * signed in is shared too, so each walk over the bridge or the forwarded calls begins with
 * `comeIn`.
 */
let folder: string;
let service: TestService;
let bridge: BridgeServer;
let webServer: Awaited<ReturnType<typeof startWebServer>>;
let key: string;
let signedIn: SignedIn;
let tokens: Tokens;
let people: Record<'salesman' | 'owner', Caller>;
let stranger: Caller;
let staffId: number;

/**
 * Has the owner ask the service for a till key and makes a caller that uses this key as its token.
 * The result acts for the owner's shop without being the owner.
 */
const tillOf = async (owner: Caller): Promise<Caller> =>
  new Caller(service.cloud, { token: (await owner.post(TILL_KEY_PATH, {})).key });

// The order matters: the shop comes first, then its salesman, who can sign in only once the owner
// has sent him, then the texts to look for, and last the host with its bridge and web server.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'who-may-'));
  service = await startTestService();
  const owner = await service.newShop('amna');
  stranger = await service.newShop('bilal');
  const { permissions } = resolveRole('salesman');
  // The secret is her name, so an answer that gives the roster to an outsider would contain it.
  // Her permissions are those of the built-in role, which makes her stand for any salesman in the
  // tables below.
  const sara = { sync: 0, name: SECRET, phone: '1', role: 'salesman', username: 'sara', permissions, password: '1234' };
  // The service's own id for her. Later bodies name it, so that they aim at somebody who exists.
  staffId = await owner.send('users', sara);
  people = { owner, salesman: await service.signIn('sara', '1234') };
  // With the address and the company below, this puts the secret into further places of the
  // service. The search for it in what outsiders are told means something only while it is really
  // stored there.
  await owner.post('/api/tickets', { subject: SECRET, message: SECRET });
  await owner.call('PUT', `/api/billers/${String(owner.welcome.client_id)}`, { address: SECRET });
  await owner.post('/api/companies', { name: SECRET });

  const values = new Map<string, string>();
  const secrets = {
    get: async (name: string) => values.get(name),
    set: async (name: string, value: string) => void values.set(name, value),
    delete: async (name: string) => void values.delete(name),
    edit: async () => undefined,
    all: async () => new Map(values),
  };
  // Undefined until somebody's sign-in writes the device's owner, so the computer starts as one
  // that belongs to no shop.
  let here: DeviceOwner | undefined;
  const device = {
    read: async () => here,
    write: async (shop: DeviceOwner) => void (here = shop),
    noteStaff: async () => undefined,
    untoldChangeOf: async () => undefined,
  };
  signedIn = openSignedIn(secrets, device, { warn: () => undefined });
  tokens = openTokens(secrets, signedIn);
  bridge = new BridgeServer((error) => (error instanceof Error ? error.message : String(error)));
  // The real check, as the bridge asks it before a handler runs. The handlers below are stubs, so
  // what the walk measures is this check and the bridge's own look at the values.
  bridge.checkCalls(
    openCallCheck({
      signedIn,
      settings: { getSettings: () => HOST_DEFAULTS },
      listStaff: async () => [],
      clock: createTestClock(0),
    }),
  );
  // Each stub notes its arguments and answers 'done'. That answer therefore proves that the call
  // came through, whatever the real handler would have done with it. The casts are needed because
  // the names are computed, which the types of `register` can't follow.
  for (const channel of calls())
    bridge.register(
      areaOf(channel) as never,
      { [verbOf(channel)]: (_page: unknown, ...args: unknown[]) => (heard(args), 'done') } as never,
    );
  webServer = await startWebServer({
    bridge,
    cloud: service.cloud.origin,
    guard: {
      allow: ({ needs }) => assertAllowed(signedIn, [needs]),
      check: async () => undefined,
      tillKey: async () => undefined,
      takeAnswer: async (answer) => answer,
      tokenOf: tokens.tokenOf,
      apiKey: '',
    },
    pages: (_request, response) => void response.end(),
    clock: createTestClock(0),
    log: createLog([]),
  });
  // The shop's data is here, so nobody at its sign-in screen is taken for somebody with a new shop.
  await comeIn('owner');
  // Gets the key as a page does, by opening the invitation and reading what its script stores. The
  // origin is cut off because `ask` puts its own address before the path. If nothing matches, the
  // key is empty, and no line to the bridge could be opened with it.
  key =
    /setItem\(".+?", "(.+?)"\)/.exec((await ask(webServer.invite('/').slice(webServer.origin.length))).said)?.[1] ?? '';
});

// The web server closes first, since it forwards to the service that is closed after it.
afterAll(async () => {
  await webServer.close();
  await service.cloud.close();
  await rm(folder, { recursive: true });
});

/**
 * Reads the table of channels itself, without those of kind 'push'. Both the stubs and `TRIES` are
 * made from it, so a new channel is walked without a change here, and its missing sample is an
 * error of types.
 */
function calls(): CallChannel[] {
  return (Object.keys(CHANNELS) as Channel[]).filter((one): one is CallChannel => CHANNELS[one].kind !== 'push');
}

/**
 * Optional arguments are required in a sample. Otherwise one could be left out, and the test of
 * odd values would never try its place.
 */
type Sample<C extends CallChannel> = Required<ArgsOf<C>>;

/**
 * Shared by several samples of printing. One of them replaces the page size by an object, so that
 * both forms of it are tried.
 */
const PAPER = { pageSize: 'A4', landscape: true, deviceName: 'Office' };

/** Of calls whose right depends on what is sent, one for each kind of answer. */
const JUDGED: { [C in JudgedChannel]: Record<string, Sample<C>> } = {
  'erp:write': {
    sale: [{ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { date: todayStr() }) }, 1, 'w'],
    price: [{ kind: 'setItemPrice', itemId: 1, price: 1 }, 1, 'w'],
    'tax number': [{ kind: 'setSaleTaxAuthorityStatus', saleRef: 'INV-1', status: 'synced', invoiceNo: '7' }, 1, 'w'],
  },
  'settings:set': { theme: [{ appearance: {} }], taxes: [{ taxRates: [] }], staff: [{ sync: { users: [] } }] },
  'secrets:set': {
    session: ['account.session', '{}'],
    tax: ['taxIntegration.fbr.key', 'x'],
    other: ['drive.token', 'x'],
  },
  'printing:noteDue': {
    sale: [{ label: 'Sale INV-1', docKey: 'sale-invoices', ref: 'INV-1' }],
    purchase: [{ label: 'Purchase Bill BILL-1', docKey: 'purchase-bills', ref: 'BILL-1' }],
  },
  'printing:printReceipt': { receipt: [{ id: '1' }, Uint8Array.of(0x41), ''], drawer: [{ id: '1' }, OPEN_DRAWER, ''] },
  'printing:printReportHtml': {
    report: ['<p>', { ...PAPER, pageSize: { width: 1, height: 1 } }, ''],
    receipt: ['<p>', PAPER, 'Sale Invoice INV-1'],
  },
};

const FILTERS = [{ name: 'Lists', extensions: ['csv'] }];
const PLUG = { connectionType: 'usb', address: 'TM' } as const;
const EMAIL = { to: 'a@b.pk', subject: 'Hello', text: 'Hello' };
const MEMBER = { localId: '1', name: 'Boss', permissions: '{}' };
/**
 * Sent twice by the sample of `customRoles:upsert`, as the role and as what it was before the
 * edit.
 */
const ROLE = { ...MEMBER, description: '' };

/** Of every other call that takes something. */
const SAMPLES: { [C in Exclude<CallChannel, JudgedChannel> as ArgsOf<C> extends [] ? never : C]: Sample<C> } = {
  'permissions:check': ['camera'],
  'permissions:request': ['camera'],
  'files:pick': [{ filters: FILTERS, multiple: true }],
  'files:pickImages': [{ multiple: true }],
  'files:pickAttached': ['image'],
  'files:pickSaveLocation': [{ defaultPath: 'a.csv', filters: FILTERS }],
  'files:readAsBase64': ['/a.csv'],
  'files:writeBase64': ['/a.csv', 'YQ=='],
  'files:saveStoredImage': ['YQ==', '/a.png', 'product'],
  'files:readStoredImageAsDataUrl': ['a.png'],
  'printing:addPrinter': [{ ...PLUG, name: 'Till', isDefault: true }],
  'printing:removePrinter': ['1'],
  'printing:sendReceiptsTo': ['1'],
  'printing:testConnection': [{ ...PLUG, id: '1' }],
  'printing:printRawToOsPrinter': ['Till', Uint8Array.of(0x41)],
  'printing:printDocument': [{ silent: true, deviceName: 'Office', printBackground: true }],
  'printing:printToPdfBuffer': [PAPER],
  'printing:printTestPage': ['Office'],
  'printing:giveUp': [['Sale INV-1'], 'No paper.'],
  'printing:forgetMissing': [['Sale INV-1']],
  'bluetooth:scan': [{ timeoutMs: 1 }],
  'notifications:show': [{ title: 'Hello', body: '', silent: true }],
  'share:revealInFolder': ['/a.csv'],
  'share:openExternal': ['https://a.pk'],
  'reminders:add': [{ title: 'Hello', body: '', at: 1, repeat: 'daily' }],
  'reminders:cancel': ['1'],
  'shortcuts:updateBinding': ['sale.new', 'F2'],
  'shortcuts:addBinding': [{ label: 'Home', navKey: 'home', accelerator: 'F2' }],
  'shortcuts:removeBinding': ['1'],
  'erp:hydrate': [1],
  'erp:historyKeys': [{ kind: 'party', partyId: 1 }],
  'erp:historySlice': ['sales', { from: 1, to: 2 }],
  'erp:largestSaleNumber': ['INV-'],
  'erp:itemNames': [{ table: 'sales', pk: 1 }],
  'erp:isStored': ['w', false],
  'erp:countNaming': ['item', 1],
  'erp:reportSale': ['INV-1'],
  'drafts:keep': [{ id: '1', place: 'checkout', author: { id: '1', name: '' }, changedAt: 1, content: null }],
  'drafts:drop': ['1'],
  'drafts:release': ['1', '1'],
  'drafts:take': [{ place: 'checkout', authorId: '1' }],
  'backup:delete': ['1'],
  'backup:receive': ['1', Uint8Array.of(0x41)],
  'backup:describe': [{ id: '1' }],
  'backup:restore': [{ filePath: '/a.tvb' }, 'keep'],
  'backup:setSettings': [{ folder: '/a' }],
  'backup:revealFolder': ['/a'],
  'email:saveGmailAccount': [{ email: 'a@b.pk', appPassword: 'x' }],
  'email:send': [EMAIL],
  'email:sendAll': [[EMAIL]],
  'sync:start': [{ token: 't', apiKey: '', baseUrl: '', cloudBooks: 'b' }],
  'sync:clearSession': [true],
  'analytics:track': ['login', {}],
  'autoUpdate:checkTarget': ['https://a.pk', '1.0.0'],
  'autoUpdate:install': [true],
  'autoUpdate:reportActiveSale': [true],
  'sharedUsers:upsert': [{ ...MEMBER, phone: '', role: 'salesman', username: 'a', password: '' }],
  'sharedUsers:remove': ['1'],
  'customRoles:upsert': [ROLE, ROLE],
  'customRoles:remove': ['1'],
  'menu:choose': ['sale.new'],
  'fileDialog:listFolder': ['1', '/a'],
  'fileDialog:makeFolder': ['1', '/a', 'b'],
  'fileDialog:answer': ['1', ['/a'], 'b'],
  'sitePreviews:canShow': ['https://a.pk', 'browser'],
};

/** Every call by name, with what a page may send. */
const TRIES = calls().flatMap((channel): { name: string; channel: CallChannel; args: unknown[] }[] => {
  // Judged channels give one try for each named sample, so 'erp:write' becomes 'erp:write sale',
  // 'erp:write price' and 'erp:write tax number'. The names must match those in `BRIDGE`, where
  // "erp: write sale" is read as 'erp:write sale'.
  const judged = lookUp<Record<string, unknown[]>>(JUDGED, channel);
  // Every other channel is tried once under its own name. One that takes no arguments has no
  // sample and is called with an empty list.
  if (!judged) return [{ name: channel, channel, args: lookUp<unknown[]>(SAMPLES, channel) ?? [] }];
  return Object.entries(judged).map(([name, args]) => ({ name: `${channel} ${name}`, channel, args }));
});

/**
 * The key names who got through, joined by ', ' in the order in which they were tried. The value
 * holds the calls, one on each line.
 */
type Outcome = Record<string, string>;
/** Lists the calls under who got through. */
function grouped(outcomes: Map<string, string[]>): Outcome {
  // Turns the outcomes round: 'drafts:drop' with salesman and owner goes under 'salesman, owner'.
  // Since the names are joined as they come, the keys of the tables must keep the order of
  // `PEOPLE` or of the callers.
  const groups = new Map<string, string[]>();
  for (const [call, letIn] of outcomes) {
    // No table has this key, so a call that is refused to everybody makes the comparison fail
    // instead of being passed over.
    const who = letIn.join(', ') || 'none of them';
    groups.set(who, [...(groups.get(who) ?? []), call]);
  }
  // Sorted here and in `listed`, so neither the order of the channels nor that of the lines in a
  // table matters.
  return Object.fromEntries([...groups].map(([who, all]) => [who, all.sort().join('\n')]));
}
/** "drafts: keep, drop" stands for two calls. */
const listed = (table: Outcome): Outcome =>
  Object.fromEntries(
    Object.entries(table).map(([who, all]) => [
      who,
      all
        .trim()
        .split(/\s*\n\s*/)
        .flatMap((line) => {
          // Only a word followed by a colon and a space names an area. 'secrets: load, set
          // session' gives 'secrets:load' and 'secrets:set session', while 'GET
          // /api/tickets/:ticket' has a space after its first word, doesn't match and stays whole.
          const [, area, verbs = ''] = /^(\w+): (.+)$/.exec(line) ?? [];
          return area ? verbs.split(', ').map((verb) => `${area}:${verb}`) : line;
        })
        .sort()
        .join('\n'),
    ]),
  );

/**
 * The order is part of the expected tables, as it decides how a key such as 'nobody, salesman,
 * owner' is spelled.
 */
const PEOPLE = ['nobody', 'salesman', 'owner'] as const;
type Person = (typeof PEOPLE)[number];

/** Signs in on this computer, and answers what the page may show to the service. */
async function comeIn(person: Person): Promise<string> {
  // Whoever was in before goes first, so nothing of the former person's rights is left for the
  // next. For 'nobody' that is all, and the empty text stands for having no token.
  await signedIn.signOut();
  if (person === 'nobody') return '';
  const answer = JSON.stringify(people[person].welcome);
  await signedIn.takeAnswer(answer);
  await signedIn.takeDevice();
  return String((JSON.parse(tokens.hide(answer)) as { token: string }).token);
}

/** Asks as the program's own windows do, whose browser alone knows the server by its name. */
async function ask(path: string, method = 'GET', headers: Record<string, string> = {}, body?: string) {
  // The request goes to the place where the server listens, but its `host` header carries the name
  // from the origin.
  const { host } = new URL(webServer.origin);
  const address = `https://${webServer.server.place}${path}`;
  // Without an agent of its own to share, each request has a fresh connection, so none is kept
  // open for later. Node is told to accept a certificate that it can't verify.
  const call = request(address, { method, headers: { host, ...headers }, agent: false, rejectUnauthorized: false });
  const [answer] = (await once(call.end(body), 'response')) as [IncomingMessage];
  return { status: answer.statusCode, said: await text(answer) };
}

/**
 * Resolves with an open socket, and rejects if the server refuses it, because `once` rejects on an
 * 'error' event. The status is in that error's message, which is how the first walk sees the 403
 * for a wrong key. The random session keeps the lines of several persons apart.
 */
async function connect(shown: string): Promise<WebSocket> {
  const { origin, host } = new URL(webServer.origin);
  const address = new URL(`/bridge?window=1&session=${Math.random()}`, `wss://${webServer.server.place}`);
  address.searchParams.set(PAGE_KEY.parameter, shown);
  address.searchParams.set('loadedFor', bridge.loadedFor);
  const socket = new WebSocket(address, { origin, headers: { host }, rejectUnauthorized: false });
  await once(socket, 'open');
  return socket;
}

/** What the latest calls have come to their handlers with. */
const heard = vi.fn<(args: unknown[]) => void>();

/**
 * `answer` is the number of the call that is answered. With it comes either the result or the
 * error's text.
 */
type Said = { answer?: number; result?: unknown; error?: string };

/** Opens a page's line to the host. */
async function openLine() {
  // The returned `ask` sends over this socket and hides the outer `ask`, which makes HTTPS
  // requests. Answers are matched by number, so they may come in any order.
  const socket = await connect(key);
  const answers = new Map<number, (said: Said) => void>();
  socket.on('message', (data) => {
    const message = JSON.parse(String(data)) as Said;
    // Messages without a number answer no call and are ignored.
    if (message.answer !== undefined) answers.get(message.answer)?.(message);
  });
  let number = 0;
  const ask = (channel: Channel, args: unknown[]): Promise<Said> =>
    new Promise((done) => {
      // The waiting promise is noted under the number before the call is sent, so its answer
      // always finds it.
      answers.set(++number, done);
      socket.send(JSON.stringify({ call: { number, channel, args: packArgs(args) }, seen: 0 }));
    });
  return { ask, close: () => socket.close() };
}

it('lets pages make each call of the bridge as their user may', async () => {
  const outcomes = new Map<string, string[]>();
  for (const person of PEOPLE) {
    // The sign-in comes before the line is opened, and each person gets a new line.
    await comeIn(person);
    const line = await openLine();
    for (const { name, channel, args } of TRIES) {
      const said = await line.ask(channel, args);
      const isIn = said.result === 'done';
      // A call has to end in 'done' or in a refusal. A third ending, such as a sample that makes
      // no sense, would otherwise pass for a refusal. The name stands on both sides only so that a
      // failure shows it.
      expect([name, isIn || isRefusal(said.error ?? '')]).toEqual([name, true]);
      // The entry is made even if the person was refused, so a call that nobody may make still
      // appears in the outcome.
      outcomes.set(name, [...(outcomes.get(name) ?? []), ...(isIn ? [person] : [])]);
    }
    line.close();
  }
  expect(grouped(outcomes)).toEqual(listed(BRIDGE));
  // Another user of the computer has no key.
  await expect(connect('guess')).rejects.toThrow('403');
}, 60_000);

/** The same values with one of them in a list, for each of them. */
function* withOneListed(value: unknown): Generator<unknown> {
  // First the whole value goes into a list, then each value inside it in turn, at any depth. From
  // { id: '1' } come [{ id: '1' }, 'in a list'] and { id: ['1', 'in a list'] }.
  yield [value, ODD];
  // Texts, numbers and the like have nothing inside. Bytes count as one value, or each single byte
  // would be tried.
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array) return;
  for (const [key, inner] of Object.entries(value))
    // What takes nothing takes anything here: only its page knows the content of a draft.
    if (inner !== null)
      for (const odd of withOneListed(inner))
        yield Array.isArray(value) ? value.with(Number(key), odd) : { ...value, [key]: odd };
}
/**
 * An unmistakable text, so that the arguments of all handlers can be searched for it at the end.
 */
const ODD = 'in a list';

/** These say which value it is. */
const NAMES_IT = ['erp:write', 'erp:itemNames', 'printing:addPrinter', 'shortcuts:updateBinding'];
/**
 * Matches what the language or the schema library says when a wrong value has got too far, such as
 * "Cannot read properties of undefined". For the calls in `NAMES_IT` any other message is taken
 * for a deliberate refusal.
 */
const FROM_INSIDE = /^(Cannot|Invalid input)| is not |undefined/;
/** Of settings, those that can be read are stored. */
const LEAVES_OUT = ['settings:set', 'backup:setSettings'];

it('takes no value of another type than the call declares, whoever is in', async () => {
  // The owner is in because the owner may make all of these calls. So no refusal for a missing
  // right can stand in for the refusal of the value.
  await comeIn('owner');
  const line = await openLine();
  heard.mockClear();
  for (const { name, channel, args } of TRIES)
    for (const [place, value] of args.entries())
      for (const odd of withOneListed(value)) {
        const { result, error = '' } = await line.ask(channel, args.with(place, odd));
        // An answer without an error leaves the empty text, which counts as not refused. Calls
        // outside of `NAMES_IT` have to answer with exactly the one common message.
        const isRefused = NAMES_IT.includes(channel) ? error && !FROM_INSIDE.test(error) : error === MAKES_NO_SENSE;
        // Settings may answer 'done' although a value was odd. That the value itself was dropped
        // shows only in the look at `heard` below.
        const isLeftOut = result === 'done' && LEAVES_OUT.includes(channel);
        expect([name, odd, error, Boolean(isRefused || isLeftOut)]).toEqual([name, odd, error, true]);
      }
  expect(JSON.stringify(heard.mock.calls)).not.toContain(ODD);
  line.close();
}, 60_000);

it('forwards the calls of pages as their user may, and none for another user of the computer', async () => {
  const outcomes = new Map<string, string[]>();
  const send = ({ method, path }: PageCall, headers: Record<string, string>) => {
    // Every named part of a path becomes 1, so '/api/tickets/:ticket/reply' is asked as
    // '/api/tickets/1/reply'. A path given as a pattern stands for pictures, and one file name
    // that fits it is asked for.
    const own = typeof path === 'string' ? path.replace(/:\w+/g, '1') : '/a.png';
    return ask(CLOUD_PATH + own, method, headers, method === 'GET' ? undefined : '{}');
  };
  for (const person of PEOPLE) {
    const token = await comeIn(person);
    for (const call of PAGE_CALLS) {
      const name = `${call.method} ${String(call.path)}`;
      const { said } = await send(call, { [PAGE_KEY.header]: key, ...(token && { authorization: `Bearer ${token}` }) });
      outcomes.set(name, [...(outcomes.get(name) ?? []), ...(isRefusal(said) ? [] : [person])]);
      expect([name, (await send(call, { authorization: `Bearer ${token}` })).status]).toEqual([name, 403]);
    }
  }
  expect(grouped(outcomes)).toEqual(listed(PROXY));
}, 60_000);

/** The service reads nothing of what these send. */
const IGNORED = ['/api/forgot-password', '/api/desktop/version'];

it('has the service store nothing of another type than a text, whoever is in', async () => {
  // Reads the tables whole, so a change in any row or column shows when the two readings are
  // compared.
  const stored = () =>
    ['accounts', 'waiting_accounts', 'billers', 'tickets', 'ticket_replies', 'roster', 'staff_logins'].map((table) =>
      service.cloud.store.prepare(`SELECT * FROM ${table}`).all(),
    );
  const before = stored();
  const client = String(people.owner.welcome.client_id);
  const texts = ['name', 'company', 'phone', 'email', 'username', 'address', 'subject', 'message', 'id_token'];
  const fields = Object.fromEntries([...texts, 'otp_code', 'registration_key'].map((name) => [name, ['x']]));
  // Names the real salesman, so that the entry could be applied if its odd fields were let
  // through.
  const staff = [{ ...fields, id: staffId, password: 'x' }];
  // One body for all calls: the odd fields stand at the top, in `data` and in the lists of staff,
  // wherever a call may look for its own. The password in `data` is a proper text, which leaves
  // the lists as what is wrong.
  const body = { ...fields, data: { ...fields, password: 'long enough' }, users: staff, roles: staff };
  const staffPaths = STAFF_ENDPOINTS.filter(({ path }) => path.endsWith('-bulk'));
  for (const { method, path } of [...PAGE_CALLS, ...staffPaths]) {
    // A GET sends no body, so there is nothing odd to refuse.
    if (method === 'GET' || IGNORED.includes(String(path))) continue;
    // The owner's own business is put in, so the call isn't turned away for belonging to another
    // shop before its values are looked at.
    const own = String(path).replace(':business', client).replace(':ticket', '1');
    const answer = JSON.stringify(await people.owner.call(method, own, body));
    expect([path, answer]).toEqual([path, expect.stringContaining('makes no sense')]);
  }
  // A refusal alone isn't enough, as a call could store a part before it fails.
  expect(stored()).toEqual(before);
});

it('answers each call of the service as its caller may, and nobody else gets or changes anything of the shop', async () => {
  const callers = {
    nobody: new Caller(service.cloud),
    'another shop': stranger,
    "another shop's till": await tillOf(stranger),
    salesman: people.salesman,
    owner: people.owner,
    till: await tillOf(people.owner),
  };
  // These must be spelled like the keys of `callers`, or the checks for outsiders would be skipped
  // without a word.
  const outsiders = ['nobody', 'another shop', "another shop's till"];
  const client = people.owner.welcome.client_id;
  const ofShop = (...tables: string[]): unknown[] =>
    tables.map((table) => {
      // Accounts own billers and tickets by `account_id`, while the other tables asked for here
      // name their shop in `shop`.
      const column = /billers|tickets/.test(table) ? 'account_id' : 'shop';
      return service.cloud.store.prepare(`SELECT * FROM ${table} WHERE ${column} = ?`).all(client);
    });
  // One body for all endpoints, with the fields that the various calls look for. It aims at this
  // shop's salesman by id, so a call that doesn't ask whose staff it is would change her role,
  // password or name.
  const body = {
    ids: [staffId],
    users: [{ id: staffId, role: 'admin', password: 'mine now' }],
    roles: [{ id: staffId, name: 'Boss' }],
    ...{ name: 'Thief', address: 'Mine', subject: 'Mine', message: 'Mine', names: [], after: '', records: [] },
  };
  const outcomes = new Map<string, string[]>();
  // A sign-out comes last.
  const inOrder = [...ENDPOINTS].sort((a, b) => Number(a.path === LOGOUT_PATH) - Number(b.path === LOGOUT_PATH));
  for (const [who, caller] of Object.entries(callers)) {
    // Read anew for each caller, because the owner and the till may change these rows in their own
    // turns.
    const before = ofShop('roster', 'staff_logins', 'billers', 'entries', 'tickets');
    const staffBefore = ofShop('roster', 'staff_logins', 'billers');
    for (const { method, path } of inOrder) {
      // Every part of a path becomes this shop's id, for strangers too, so they ask for what is
      // not theirs.
      const own = path.replace(/:\w+/g, String(client));
      const answer = await caller.call(method, own, method === 'GET' ? undefined : body);
      const name = `${method} ${path}`;
      const said = JSON.stringify(answer);
      outcomes.set(name, [...(outcomes.get(name) ?? []), ...(isRefusal(String(answer.message)) ? [] : [who])]);
      // Being let in is no fault for an outsider, who may reach their own shop through the same
      // call. What counts is that nothing of this shop is in the answer.
      if (outsiders.includes(who)) expect([name, said.includes(SECRET)]).toEqual([name, false]);
    }
    if (outsiders.includes(who))
      expect(ofShop('roster', 'staff_logins', 'billers', 'entries', 'tickets')).toEqual(before);
    // Tickets are left out, since a salesman may write them. The staff, their sign-ins and the
    // shop's own details have to be as before.
    if (who === 'salesman') expect(ofShop('roster', 'staff_logins', 'billers')).toEqual(staffBefore);
  }
  expect(grouped(outcomes)).toEqual(listed(SERVICE));
}, 60_000);

/** Each area's calls, under who may make them. For a role, the salesman's stands. */
const BRIDGE: Outcome = {
  'nobody, salesman, owner': `
    account: farewell, takeOver
    analytics: flush, status, track
    autoUpdate: check, download, install, reportActiveSale, status, versionInfo
    device: describe
    drafts: release
    fileDialog: answer, listFolder, makeFolder
    googleAuth: cancel, signIn
    menu: choose, get
    permissions: check, request
    secrets: load, set session
    settings: get, set theme
    share: openExternal
    shortcuts: getBindings
    sync: clearSession, lastSync
    window: close, getState, minimize, toggleFullscreen, toggleMaximize
  `,
  owner: `
    autoUpdate: checkTarget
    backup: create, delete, describe, getSettings, list, pickFile, pickFolder, receive, restore, revealFolder, setSettings, startAfresh, takeNotice
    customRoles: remove, upsert
    email: clearGmailAccount, saveGmailAccount
    erp: countNaming, reset, write price, write tax number
    files: pick, pickImages, saveStoredImage
    notifications: show
    printing: addPrinter, noteDue purchase, printRawToOsPrinter, removePrinter, sendReceiptsTo, testConnection
    reminders: add, cancel, list
    secrets: set other, set tax
    settings: reset, set staff, set taxes
    share: revealInFolder
    sharedUsers: list, remove, upsert
    shortcuts: addBinding, removeBinding, resetBindings, updateBinding
    sync: forgetDifferences
  `,
  'salesman, owner': `
    backup: findMissingCopy
    bluetooth: getAdapterState, isBleAvailable, listPairedSerialDevices, scan
    drafts: drop, keep, take, waiting
    email: getGmailAccount, send, sendAll
    erp: historyKeys, historySlice, hydrate, isStored, itemNames, largestSaleNumber, reportSale, takeInterrupted, write sale
    files: pickAttached, pickSaveLocation, readAsBase64, readStoredImageAsDataUrl, writeBase64
    notifications: isSupported
    printing: forgetMissing, getDefaultPrinter, giveUp, listMissing, listPluggedIn, listPrinters, listSystemPrinters, noteDue sale, printDocument, printReceipt drawer, printReceipt receipt, printReportHtml receipt, printReportHtml report, printTestPage, printToPdfBuffer, takeMissing
    sitePreviews: canShow
    sync: start, status
    window: openPosWindow
  `,
};

/**
 * The line with the pattern is what `String` makes of a regular expression. Its backslash is
 * doubled because a template text would otherwise swallow it, and the line would no longer match.
 */
const PROXY: Outcome = {
  'nobody, salesman, owner': `
    GET /api/deploy-status/:order
    GET /api/identity
    POST /api/desktop/version
    POST /api/forgot-password
    POST /api/google-login
    POST /api/login
    POST /api/signup
    POST /api/validate-otp
  `,
  owner: `
    PUT /api/billers/:business
  `,
  'salesman, owner': `
    GET /\\.(?:png|jpe?g|gif|webp)$/i
    GET /api/tickets
    GET /api/tickets/:ticket
    POST /api/tickets
    POST /api/tickets/:ticket/reply
  `,
};

/** The owner and the till of another shop reach their own, and nothing of this one. */
const SERVICE: Outcome = {
  "another shop's till, till": `
    GET /api/books/pictures
    GET /api/books/records
    GET /api/books/series
    GET /api/books/staffed
    POST /api/books/pictures
    POST /api/books/pictures/missing
    POST /api/books/records
  `,
  // What the owner has changed at a till is told whoever is signed in there by then.
  "another shop, another shop's till, owner, till": `
    POST /api/sync/roles-bulk
    POST /api/sync/roles-delete
    POST /api/sync/users-bulk
    POST /api/sync/users-delete
  `,
  // Without phone numbers for the till, whose next person may not read them.
  "another shop, another shop's till, salesman, owner, till": `
    GET /api/roles
    GET /api/sync/users-changes
  `,
  'another shop, owner': `
    POST /api/accounts
    POST /api/brands
    POST /api/categories
    POST /api/products
    POST /api/till-key
    POST /api/units
    PUT /api/billers/:id
  `,
  'another shop, salesman, owner': `
    GET /api/accounts
    GET /api/billers
    GET /api/brands
    GET /api/categories
    GET /api/companies
    GET /api/products
    GET /api/tickets
    GET /api/tickets/:id
    GET /api/units
    POST /api/companies
    POST /api/logout
    POST /api/tickets
    POST /api/tickets/:id/reply
  `,
  "nobody, another shop, another shop's till, salesman, owner, till": `
    GET /api/deploy-status/:saleId
    GET /api/identity
    POST /api/analytics/collect
    POST /api/desktop/version
    POST /api/forgot-password
    POST /api/google-login
    POST /api/login
    POST /api/signup
    POST /api/validate-otp
  `,
};
