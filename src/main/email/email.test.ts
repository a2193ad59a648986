/*
 * Runs the mailer against a real SMTP server on this computer, so what counts is what truly
 * arrives. The server fills arrived and connections, the log fills logged, and the hook before
 * each test empties them and makes a new data folder. A call of open() builds a new mailer over
 * that folder, so an account saved by one call is found by the next, as after a restart. The last
 * test puts the bridge handlers and a book database before the mailer, to check who may be written
 * to and how often.
 */
import { mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createTransport } from 'nodemailer';
import { SMTPServer } from 'smtp-server';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { openSecrets } from '#platform/secrets';
import type { AreaHandlers } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { openTestDatabase } from '../db/testDatabase';
import { applyWrite } from '#shared/erp/write/applyWrite';
import { createLog } from '../log';
import { ONE_CONNECTION, openEmail, registerEmailIpc } from './email';

/**
 * Reads nothing and refuses to write, so the key of the secrets has to lie in the folder, where a
 * test below damages it.
 */
const noKeyring = { read: async () => undefined, write: () => Promise.reject(new Error('none')) };
let server: SMTPServer;
let arrived: string[];
let folder: string;
let logged: string;
let connections: number;
/** Which message the server answers by ending the connection. */
let breaksAt: number;

/**
 * The port is looked up at each call, as the server has one only after beforeAll. Another port, as
 * in open(1), plays a mail server that can't be reached.
 */
const open = (port = (server.server.address() as AddressInfo).port) =>
  openEmail({
    dataFolder: folder,
    secrets: openSecrets({ folder, service: 'tavo-test', keyring: noKeyring }),
    log: createLog([{ stream: { write: (line) => (logged += line) } }]),
    buildTransport: ({ email, password }) =>
      createTransport({
        host: '127.0.0.1',
        port,
        auth: { user: email, pass: password },
        ...ONE_CONNECTION,
        tls: { rejectUnauthorized: false },
      }),
  });
/**
 * The blanks around both values are there on purpose. The server compares with the trimmed ones,
 * so a save that didn't trim would be refused.
 */
const account = { email: ' shop@gmail.com ', appPassword: ' abcd efgh ijkl ' };
const reminder = { to: 'ali@example.com', subject: 'Payment due', text: 'Dear Ali, 500 is due.' };

beforeAll(async () => {
  server = new SMTPServer({
    authOptional: false,
    allowInsecureAuth: true,
    onConnect(_session, done) {
      connections++;
      done();
    },
    // A refusal at this step concerns one recipient and leaves the connection usable, so the
    // mailer goes on with the next message.
    onRcptTo: ({ address }, _session, done) =>
      address === 'gone@example.com' ? done(new Error('No such user here')) : done(),
    onAuth: ({ username, password }, _session, done) =>
      username === 'shop@gmail.com' && password === 'abcd efgh ijkl'
        ? done(null, { user: username })
        : done(new Error('Username and Password not accepted')),
    onData(stream, _session, done) {
      let message = '';
      stream.on('data', (part: Buffer) => (message += part.toString()));
      stream.on('end', () => {
        // Compares with the messages stored so far: at 32, the 33rd is refused. The code 421
        // announces the end of the connection, so the mailer gives up the rest as well.
        if (arrived.length === breaksAt)
          return done(Object.assign(new Error('Try again later'), { responseCode: 421 }));
        arrived.push(message);
        done();
      });
    },
  });
  // Port 0 lets the system choose a free one.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
});
afterAll(() => server.close());
afterEach(() => void vi.useRealTimers());
beforeEach(async () => {
  arrived = [];
  connections = 0;
  breaksAt = Infinity;
  logged = '';
  folder = await mkdtemp(`${tmpdir()}/email-`);
});

test('a reminder arrives from the connected account, whose password lies nowhere in the clear', async () => {
  expect(await open().saveGmailAccount(account)).toEqual({ email: 'shop@gmail.com' });
  expect(await open().sendReminderEmail(reminder)).toEqual({ sent: true });
  expect(arrived[0]).toMatch(
    /From: shop@gmail.com[\s\S]*To: ali@example.com[\s\S]*Subject: Payment due[\s\S]*500 is due/,
  );
  // As latin1, each byte becomes one character, so a search through binary files misses nothing.
  const files = await Promise.all((await readdir(folder)).map((name) => readFile(join(folder, name), 'latin1')));
  for (const text of [...files, logged]) expect(text).not.toMatch(/abcd efgh|YWJjZCBlZmdo/);
});

test('many reminders go one after another through one connection, and each that did not arrive is told', async () => {
  const email = open();
  await email.saveGmailAccount(account);
  // Saving the account has already connected once to check the password.
  connections = 0;
  const many = Array.from({ length: 30 }, (_, index) => ({ ...reminder, to: `party${index}@example.com` }));
  const refused = { ...reminder, to: 'gone@example.com' };
  const outcomes = await email.sendAll([...many.slice(0, 10), refused, ...many.slice(10)]);
  expect(connections).toBe(1);
  expect(outcomes.filter((reason) => reason === null)).toHaveLength(30);
  expect(outcomes[10]).toContain('No such user here');
  expect(arrived.map((message) => /^To: (\S+)/m.exec(message)?.[1])).toEqual(many.map(({ to }) => to));

  // 30 messages have arrived by now, so two more get through and the third breaks. The two behind
  // it aren't tried and get the same reason. This call has a transport of its own, hence the
  // second connection.
  breaksAt = 32;
  expect(await email.sendAll(many.slice(0, 5))).toEqual([
    null,
    null,
    ...Array(3).fill(expect.stringContaining('Try again later')),
  ]);
  expect(arrived).toHaveLength(32);
  expect(connections).toBe(2);
});

test('a wrong password names the way out and leaves no account', async () => {
  await open().saveGmailAccount(account);
  // A failed check forgets the stored account too, so the good one saved just before is gone
  // afterwards.
  await expect(open().saveGmailAccount({ ...account, appPassword: 'normal' })).rejects.toThrow(
    'you generated an App Password',
  );
  expect(await open().getGmailAccount()).toBeNull();
  await expect(open().sendReminderEmail(reminder)).rejects.toThrow('No Gmail account is connected.');
});

test('an account whose password cannot be had stays connected and says what is wrong', async () => {
  await open().saveGmailAccount(account);
  // The address lies in a file of its own, so the account still counts as connected. A damaged key
  // and a missing secrets.json lead to different sentences.
  await writeFile(join(folder, 'secrets.key'), 'damaged');
  expect(await open().getGmailAccount()).toEqual({ email: 'shop@gmail.com' });
  await expect(open().sendReminderEmail(reminder)).rejects.toThrow("The stored passwords can't be read");
  await rm(join(folder, 'secrets.json'));
  await expect(open().sendReminderEmail(reminder)).rejects.toThrow('Connect the account again');
});

test('each thing that is missing has its sentence', async () => {
  await expect(open().saveGmailAccount({ ...account, email: ' ' })).rejects.toThrow('Enter the Gmail address');
  await expect(open(1).saveGmailAccount(account)).rejects.toThrow('Could not connect to Gmail.');
  // An account file that holds the password itself, in base64, still works without the protected
  // storage.
  await writeFile(
    join(folder, 'gmail-account.json'),
    JSON.stringify({ email: 'shop@gmail.com', secret: btoa('abcd efgh ijkl'), encrypted: false }),
  );
  expect(await open().sendReminderEmail(reminder)).toEqual({ sent: true });
  await expect(open().sendReminderEmail({ ...reminder, to: '' })).rejects.toThrow(
    'This party has no email address on file.',
  );
  // The second call finds no account file any more, so it answers false instead of failing.
  expect([await open().clearGmailAccount(), await open().clearGmailAccount()]).toEqual([
    { cleared: true },
    { cleared: false },
  ]);
});

test('sends what a page has written, and no file that it names instead', async () => {
  const email = open();
  await email.saveGmailAccount(account);
  const named = join(folder, 'books');
  await writeFile(named, 'all that was sold');
  // Nodemailer would take an object with a path as a file to read. The mailer turns that off for
  // each message.
  await email.sendAll([{ ...reminder, text: { path: named } as never }]);
  expect(arrived.join()).not.toContain('all that was sold');
});

test('pages send letters in the shop’s name to its parties only', async () => {
  const email = open();
  await email.saveGmailAccount(account);
  const books = openTestDatabase();
  await applyWrite(books.exec, { kind: 'createParty', form: { name: 'Ali', email: 'ali@example.com' } });
  let served: AreaHandlers<'email', Caller> | undefined;
  const bridge = {
    register: (_area: string, handlers: never) => void (served = handlers),
    shift: { name: 'one', isSomebodyIn: true },
  };
  let isOwner = false;
  registerEmailIpc(bridge, email, books.exec, async () => isOwner);
  const stranger = { ...reminder, to: 'press@example.com' };
  await expect(served?.send({} as Caller, stranger)).rejects.toThrow('your parties');
  await expect(served?.sendAll({} as Caller, [reminder, stranger])).rejects.toThrow('your parties');
  expect(arrived).toHaveLength(0);
  connections = 0;
  // The calls wait in one queue, and the count for an address is written before its letter goes.
  // The first finds 0 and is sent; the others find 1 and are refused before they connect.
  const calls = Array.from({ length: 20 }, () => served?.send({} as Caller, reminder));
  const outcomes = await Promise.allSettled(calls);
  expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(1);
  const already = [expect.stringContaining('has had a reminder today')];
  expect(await served?.sendAll({} as Caller, [reminder])).toEqual(already);
  expect([arrived.length, connections]).toEqual([1, 1]);

  // A branch may have the address of its firm.
  await applyWrite(books.exec, { kind: 'createParty', form: { name: 'Ali, Lahore', email: 'ali@example.com' } });
  // Two parties share this address now, so it may have two letters a day. One has gone, so the
  // first goes and the second is refused.
  expect(await served?.sendAll({} as Caller, [reminder, reminder])).toEqual([null, ...already]);

  // Replaces the date alone, as the mail connection still needs real timers. A day later the
  // counts start from nothing.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 24 * 3_600_000 });
  // Both calls note the name of the shift before their first wait, so the change of name on the
  // next line comes too late for them and they are refused.
  const late = [served?.send({} as Caller, reminder), served?.sendAll({} as Caller, [reminder])];
  bridge.shift.name = 'two';
  for (const outcome of await Promise.allSettled(late))
    expect(outcome).toMatchObject({ reason: { message: expect.stringContaining('signed out') } });
  expect(arrived).toHaveLength(2);
  expect(await served?.send({} as Caller, reminder)).toEqual({ sent: true });

  // Each letter has two addresses and counts as two. One letter has gone today, so 49 more make
  // 99; the next would make 101, above the 100 for staff. 110 less 49 leaves 61.
  const many = Array.from({ length: 110 }, (_, nth) => ({ ...reminder, to: `${nth}@example.com, ${nth}@example.org` }));
  for (const { to } of many) await applyWrite(books.exec, { kind: 'createParty', form: { name: to, email: to } });
  const refused = async () =>
    (await served?.sendAll({} as Caller, many))?.filter((reason) => reason?.includes('owner'));
  expect(await refused()).toHaveLength(61);
  // Whoever starts the program again has no more.
  registerEmailIpc(bridge, open(), books.exec, async () => isOwner);
  expect(await refused()).toHaveLength(110);
  isOwner = true;
  // The owner has no such limit. Those who had a letter today are still refused, but for a reason
  // that doesn't name the owner.
  expect(await refused()).toHaveLength(0);
});
