/*
 * Runs the reset command as a child process against a cloud service that lives in the test
 * process, then checks the exit code, the output and which passwords still log in. Before each
 * test a temporary folder gets one verified account, and its token is kept to see whether sign-ins
 * survive. The service stays open while the command writes to the same accounts file, so the
 * answers over HTTP show what a running service makes of the change.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCloud, type Cloud } from '#cloud/server';
import { findProgram } from '#platform/programs';
import { canStartStranger } from '#platform/testStranger';
import { accountsPath } from '../dataFolder';

/**
 * The path is relative, so the tests have to run from the root of the project.
 */
const COMMAND = [process.execPath, '--import', 'tsx', 'src/main/account/resetPassword.ts'];
const OLD = 'long enough';
const NEW = 'brand new one';

let folder: string;
let cloud: Cloud;
let token: string;
/** Of the service that tills share. It isn't there in most tests. */
const sharedFolder = (): string => join(folder, 'shared');

const post = (path: string, body: object, headers = {}) =>
  fetch(cloud.origin + path, { method: 'POST', headers, body: JSON.stringify(body) });
const logIn = async (password: string) => (await post('/api/login', { username: 'amna', password })).status;
const useToken = async () =>
  (await post('/api/tickets', { subject: 'a', message: 'b' }, { authorization: `Bearer ${token}` })).status;

/** Runs the command, and types the next answer whenever it asks. */
async function run([program = '', ...args]: string[], answers: string[], env = {}) {
  // Both folders lie in the temporary one. `env` is spread last below, so a test can replace any
  // of these values.
  const folders = { TAVO_DATA_DIR: folder, TAVO_CLOUD_DIR: sharedFolder() };
  const child = spawn(program, args, { env: { ...process.env, API_BASE_URL: '', ...folders, ...env } });
  // A copy, because `shift` would otherwise empty the array of the test.
  const left = [...answers];
  let shown = '';
  for (const stream of [child.stdout, child.stderr])
    stream.on('data', (text: Buffer) => {
      shown += String(text);
      // Looks at the new chunk and not at all of `shown`, or an old question would be answered
      // again with each later output.
      if (!/(email|password|again): |Which one/.test(String(text))) return;
      // One question takes one answer. When none is left, the input ends, so the command fails
      // instead of waiting forever.
      if (left.length > 0) child.stdin.write(`${left.shift()}\n`);
      else child.stdin.end();
    });
  // Unlike `exit`, `close` comes after both streams have ended, so `shown` is complete.
  await once(child, 'close');
  return { code: child.exitCode, shown };
}

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavo-reset-'));
  let told = '';
  // The service tells the sign-up code through this callback. `told` keeps the latest text, which
  // begins with the six characters that `validate-otp` needs.
  cloud = await startCloud({ path: accountsPath(folder), tellOwner: (_title, text) => (told = text) });
  const data = {
    name: 'Amna',
    company: 'Shop',
    phone: '+92300',
    email: 'amna@shop.pk',
    username: 'amna',
    password: OLD,
  };
  const registered = await post('/api/signup', { data });
  const { registration_key } = (await registered.json()) as Record<string, unknown>;
  const verified = await post('/api/validate-otp', { data: { otp_code: told.slice(0, 6), registration_key } });
  ({ token } = (await verified.json()) as { token: string });
});
afterEach(async () => {
  // The service has the accounts file open, so it closes before the folder goes.
  await cloud.close();
  rmSync(folder, { recursive: true });
});

test("sets a new password while the service runs, and ends the account's sign-ins and its wait", async () => {
  expect(await useToken()).toBe(200);
  // Enough wrong passwords to make the account wait. The 200 for the new password below shows that
  // the reset has ended this too.
  for (let attempt = 0; attempt < 5; attempt++) await logIn('forgotten');
  // The capitals check that an address is found however it is typed.
  expect(await run(COMMAND, ['AMNA@shop.pk', NEW, NEW])).toMatchObject({ code: 0 });
  expect([await useToken(), await logIn(OLD), await logIn(NEW)]).toEqual([401, 401, 200]);
});

test.skipIf(process.platform !== 'linux' || !findProgram('script'))('shows no password in a terminal', async () => {
  // `script` gives the command a terminal. Over plain pipes nothing is echoed, and the test would
  // pass without proving anything.
  const { shown } = await run(['script', '-qec', COMMAND.join(' '), '/dev/null'], ['amna@shop.pk', NEW, NEW]);
  // The address does appear, which shows that the terminal echoes what isn't secret.
  expect(shown).toContain('amna@shop.pk');
  expect(shown).not.toContain(NEW);
  expect(await logIn(NEW)).toBe(200);
});

// The shared service is listed first, so "1" means that one. An `http:` address leaves the shared
// one alone in the list, so the last case is asked nothing.
test.each([
  { asked: 'the service that tills share', answers: ['1'], changes: 'shared' },
  { asked: 'this till alone', answers: ['2'], changes: 'own' },
  {
    asked: 'the service of the address',
    answers: [],
    env: { API_BASE_URL: 'http://localhost:8640' },
    changes: 'shared',
  },
])('changes the account of $asked when both have it, and says which', async ({ answers, env, changes }) => {
  const path = accountsPath(sharedFolder());
  mkdirSync(dirname(path), { recursive: true });
  // Makes a complete copy from the open database, with the same account and the same hash in both.
  cloud.store.prepare('VACUUM INTO ?').run(path);
  const shared = new Database(path);
  const passwords = () => [cloud.store, shared].map((db) => db.prepare('SELECT password FROM accounts').pluck().get());
  const [before] = passwords();
  const { code, shown } = await run(COMMAND, ['amna', ...answers, NEW, NEW], env);
  const kept = passwords().map((password) => password === before);
  shared.close();
  // The order is that of `passwords`: this till first, then the shared service. `[false, true]`
  // means that the till's hash has changed and the shared one has not.
  expect({ code, kept }).toEqual({ code: 0, kept: changes === 'own' ? [false, true] : [true, false] });
  expect(shown).toMatch(changes === 'own' ? /amna at this till alone/ : /amna at the service that tills share/);
});

// `why` is both the title and the text that the output must contain. The cases stop at different
// steps: extra arguments before any question, an unknown name after the first, a short password
// only when it is about to be stored.
test.each([
  { why: 'no such account', answers: ['bilal'] },
  { why: 'two passwords differ', answers: ['amna', NEW, 'brand new two'] },
  { why: 'at least 8 characters', answers: ['amna', 'short', 'short'] },
  { why: 'no answer', answers: ['amna', NEW] },
  { why: 'with nothing after it', args: ['amna', NEW] },
  { why: 'with its cloud service', answers: ['amna'], env: { API_BASE_URL: 'https://cloud.example.com' } },
])('changes nothing and says "$why"', async ({ why, answers = [], args = [], env }) => {
  expect(await run([...COMMAND, ...args], answers, env)).toEqual({ code: 1, shown: expect.stringContaining(why) });
  // The old token and the old password both still work, so neither the sign-ins nor the hash were
  // touched.
  expect([await useToken(), await logIn(OLD)]).toEqual([200, 200]);
});

test.skipIf(!canStartStranger)('gives no password to accounts that another user of the computer has made', async () => {
  // Giving a file to another user takes rights that an ordinary user lacks, hence the condition
  // above.
  chownSync(accountsPath(folder), 65_534, 65_534);
  const { code, shown } = await run(COMMAND, ['amna', NEW, NEW]);
  expect({ code, shown }).toEqual({ code: 1, shown: expect.stringContaining('belongs to another user') });
  expect(await logIn(OLD)).toBe(200);
});

test('makes no data folder where there is none', async () => {
  const { shown } = await run(COMMAND, ['amna'], { TAVO_DATA_DIR: join(folder, 'other') });
  expect(shown).toContain('no such account');
  // `cloud` holds the accounts from the set-up. Neither `other` nor `shared` has appeared beside
  // it.
  expect(readdirSync(folder)).toEqual(['cloud']);
});
