// Starts the built program with its owner signed in, for tests of the screens.
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { WebSocket } from 'ws';
import { PAGE_KEY } from '#bridge/pageKey';
import { CLOUD_PATH } from '#bridge/services';
import type { ErpDelta } from '#shared/erp/delta';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { OWNER, TYPED_CODE, WELCOME_DISMISSED, passWelcome, startProgram, type Program } from './program';

const TILL = '/?view=tavo';

/** An empty shop on a data folder of its own. `program.remove()` ends it. */
export interface Shop {
  program: Program;
  /** The main window, on its home page. */
  office: Page;
  /** One more window with the checkout, ready for a scan. */
  openTill(): Promise<Page>;
  /** Changes the books as another window would: every open page hears of it, `office` too. */
  write(op: ErpWriteOp): Promise<ErpDelta>;
  /** Adds items of these names, counted in packets: ten of each, at Rs 250. */
  addItems(names: string[]): Promise<void>;
  /** What the shop's file holds, each row as the list of its values. */
  stored(sql: string): unknown[];
}

export async function startShop(
  how: Pick<NonNullable<Parameters<typeof startProgram>[0]>, 'env' | 'built'> = {},
): Promise<Shop> {
  const program = await startProgram(how);
  const office = await signInOwner(program).catch(async (error: unknown) => {
    await program.remove();
    throw error;
  });

  // The host tells of a write to all pages but the one that sent it, so that one can't be a page under test.
  let writer: Promise<Page> | undefined;
  const write = async (op: ErpWriteOp): Promise<ErpDelta> => {
    const page = await (writer ??= program.openPage(TILL));
    // Only what is imported may be of any day.
    const sent = 'draft' in op && !op.source ? { ...op, isImported: true } : op;
    return page.evaluate((made) => api!.erp.write(made), sent);
  };

  return {
    program,
    office,
    async openTill() {
      const till = await program.openPage(TILL);
      // Cashiers type on while things still move.
      await till.emulateMedia({ reducedMotion: 'no-preference' });
      await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
      await till.getByText('Starting up…').waitFor({ state: 'detached' });
      return till;
    },
    write,
    async addItems(names) {
      const { changes } = await write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
      const unitId = changes.units?.put?.[0]?.id;
      for (const name of names) await write({ kind: 'createItem', form: { name, unitId, salePrice: 250, stock: 10 } });
    },
    stored(sql) {
      const db = new Database(join(program.dataFolder, 'tavo.db'), { readonly: true });
      try {
        return db.prepare(sql).raw().all();
      } finally {
        db.close();
      }
    },
  };
}

/**
 * Creates the account directly at the service. This saves the registration form, the wait for the set-up and the
 * welcome.
 */
export async function signInOwner(
  program: Pick<Program, 'openPage' | 'said' | 'output'>,
  opened?: Page,
): Promise<Page> {
  const page = opened ?? (await program.openPage());
  await page.waitForLoadState();
  const hasHost = await page.evaluate((key) => {
    localStorage.setItem(key, '1');
    return globalThis.api !== undefined;
  }, WELCOME_DISMISSED);
  await makeAccount(program, page, { ...OWNER, phone: `+92${OWNER.phone}`, username: 'amna' });
  // That was done by way of another page, which has taken the place of this one.
  if (hasHost) {
    await page.getByText('Go on here').click();
    await page.getByRole('button', { name: 'Sign out' }).click();
  }
  await signIn(page, OWNER.email, OWNER.password);
  return page;
}

/** Makes one at the service as the registration does, and answers what that says at the end. */
export async function makeAccount(
  program: Pick<Program, 'said' | 'output'>,
  page: Page,
  data: object,
): Promise<Record<string, unknown>> {
  const before = program.output().length;
  const key = await page.evaluate((name) => localStorage.getItem(name) ?? '', PAGE_KEY.storedAs);
  const { registration_key } = await askService(page, key, 'signup', data);
  const [code] = await program.said(TYPED_CODE, before);
  return askService(page, key, 'validate-otp', { otp_code: code, registration_key });
}

/** The host forwards calls only from a page that it knows, so this names one. It is another than `page`, which loads anew. */
async function askService(page: Page, key: string, call: string, data: object): Promise<Record<string, unknown>> {
  const { origin } = new URL(page.url());
  const caller = randomUUID();
  const query = new URLSearchParams({ session: caller, [PAGE_KEY.parameter]: key, ...(await toldWith(page)) });
  const socket = key && new WebSocket(`${origin.replace('http', 'ws')}/bridge?${query.toString()}`, { origin });
  if (socket) await once(socket, 'message');
  const headers = { 'content-type': 'application/json', [PAGE_KEY.header]: key, [PAGE_KEY.page]: caller };
  const url = `${origin}${CLOUD_PATH}/api/${call}`;
  const answer = await fetch(url, { method: 'POST', headers, body: JSON.stringify({ data }) });
  if (socket) socket.close();
  const { hostname: domain } = new URL(origin);
  for (const [name = '', value = ''] of answer.headers.getSetCookie().map((set) => set.split(/[=;]/)))
    await page.context().addCookies([{ name, value, domain, path: '/' }]);
  if (!answer.ok) throw new Error(`${url} answered ${answer.status}: ${await answer.text()}`);
  return (await answer.json()) as Record<string, unknown>;
}

/** What the host tells a page that a browser loads. */
async function toldWith(page: Page): Promise<Record<string, string>> {
  const { origin } = new URL(page.url());
  const cookies = (await page.context().cookies(origin)).map(({ name, value }) => `${name}=${value}`);
  const asBrowser = { 'sec-fetch-dest': 'document', 'sec-fetch-user': '?1', cookie: cookies.join('; ') };
  const told = (await fetch(origin, { headers: asBrowser })).headers.get('server-timing') ?? '';
  const read = (name: string): string => decodeURIComponent(new RegExp(`${name};desc="([^"]*)"`).exec(told)?.[1] ?? '');
  return { loadedFor: read(PAGE_KEY.loadedFor), [PAGE_KEY.arrival]: read(PAGE_KEY.arrival) };
}

export async function signOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Profile', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('textbox', { name: 'Username or Email' }).waitFor();
}

/** In the program's own windows. Answers the page that the next person finds there, as all others are gone. */
export async function leaveWindows(program: Pick<Program, 'windows'>, page: Page): Promise<Page> {
  await page.getByRole('button', { name: 'Profile', exact: true }).click();
  const browserEnds = new Promise((ended) => page.context().browser()?.once('disconnected', ended));
  // That may be before the click has ended.
  const click = page.getByRole('menuitem', { name: 'Sign out' }).click();
  await Promise.all([browserEnds, click.catch(() => undefined)]);
  const [next] = await program.windows(1);
  if (!next) throw new Error('No window has opened for the next person.');
  await next.getByRole('textbox', { name: 'Username or Email' }).waitFor();
  return next;
}

/** Fills in the form of the sign-in and sends it. */
export async function tryToSignIn(page: Page, username: string, password: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Username or Email' }).fill(username);
  await page.getByRole('textbox', { name: 'Password' }).fill(password);
  await page.keyboard.press('Enter');
}

export async function signIn(page: Page, username: string, password = 'password1'): Promise<void> {
  await tryToSignIn(page, username, password);
  await passWelcome(page);
}

export async function signInAs(page: Page, username: string, password?: string): Promise<void> {
  await signOut(page);
  await signIn(page, username, password);
}
