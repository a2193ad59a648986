import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { BrowserContext, Page } from 'playwright-core';
import { launchBrowser } from './browser';

const HOST = fileURLToPath(new URL('../dist/host/main.js', import.meta.url));
const PATIENCE_MS = 60_000;
const ADDRESS = /http:\/\/127\.0\.0\.1:\d+\/enter\?ticket=\S+/;

export const OWNER = { name: 'Amna Khan', company: 'Corner Shop', phone: '3001234567', email: 'amna@shop.pk', password: 'long enough' };

/** The built program on a data folder of its own. */
export interface Program {
  dataFolder: string;
  /** Starts the program (again) on the same folder, and resolves when it says that it can be used. */
  start(): Promise<void>;
  /** Ends it as the system does, and answers its exit code. */
  stop(): Promise<number | null>;
  /** Ends it without giving it a chance, like a power cut. */
  kill(): Promise<void>;
  /** Resolves when the process has ended by itself. */
  ended(): Promise<number | null>;
  /** All that it wrote to the terminal since its last start. */
  output(): string;
  /** Waits until the terminal shows this, and answers the first match that comes after `from` characters. */
  said(pattern: RegExp, from?: number): Promise<RegExpExecArray>;
  /** One more page of the program, in one browser that keeps its cookies over all starts. */
  openPage(path?: string): Promise<Page>;
  /** Ends everything and removes the folder. */
  remove(): Promise<void>;
}

interface Options {
  /** The display that its windows open on. Without one it prints an address. */
  display?: string | undefined;
  env?: Record<string, string>;
}

export async function startProgram({ display, env = {} }: Options = {}): Promise<Program> {
  if (!existsSync(HOST)) throw new Error('The program is not built. Run `npm run build`.');
  const dataFolder = await mkdtemp(join(tmpdir(), 'tavo-program-'));
  let host: ChildProcess | undefined;
  let output = '';
  let context: BrowserContext | undefined;
  let origin = '';

  const ended = async (): Promise<number | null> => {
    if (host && host.exitCode === null && host.signalCode === null) await once(host, 'exit');
    return host?.exitCode ?? null;
  };
  const end = (signal: NodeJS.Signals): Promise<number | null> => {
    host?.kill(signal);
    return ended();
  };
  const said = async (pattern: RegExp, from = 0): Promise<RegExpExecArray> => {
    for (const deadline = Date.now() + PATIENCE_MS; ; ) {
      const match = pattern.exec(output.slice(from));
      if (match) return match;
      const isOver = host?.exitCode !== null || host.signalCode !== null;
      if (isOver || Date.now() > deadline) throw new Error(`The program ${isOver ? 'ended' : 'waited'} and never said ${pattern}. It said:\n${output}`);
      await new Promise((done) => setTimeout(done, 30));
    }
  };
  const start = async (): Promise<void> => {
    output = '';
    const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...rest } = process.env;
    host = spawn(process.execPath, ['--enable-source-maps', HOST], {
      env: { ...rest, ...(display && { DISPLAY: display }), TAVO_DATA_DIR: dataFolder, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const stream of [host.stdout, host.stderr]) stream?.setEncoding('utf8').on('data', (text: string) => (output += text));
    if (!display) await said(ADDRESS);
  };
  const openPage = async (path = '/'): Promise<Page> => {
    const [address] = await said(ADDRESS);
    context ??= await (await launchBrowser()).newContext({ viewport: { width: 1280, height: 800 } });
    context.setDefaultTimeout(PATIENCE_MS);
    const page = await context.newPage();
    // The address lets a browser in once; the cookie does from then on.
    if (new URL(address).origin !== origin) await page.goto(address);
    origin = new URL(address).origin;
    if (page.url() !== origin + path) await page.goto(origin + path);
    return page;
  };

  const program: Program = {
    dataFolder,
    start,
    stop: () => end('SIGTERM'),
    kill: async () => void (await end('SIGKILL')),
    ended,
    output: () => output,
    said,
    openPage,
    remove: async () => {
      await context?.browser()?.close();
      await end('SIGKILL');
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
    },
  };
  await start().catch(async (error: unknown) => {
    await program.remove();
    throw error;
  });
  return program;
}

/** Registers a shop from the first screen on, and resolves when the main screens show. */
export async function registerShop(program: Program, page: Page, owner: Partial<typeof OWNER> = {}): Promise<void> {
  const { name, company, phone, email, password } = { ...OWNER, ...owner };
  const box = (label: string) => page.getByRole('textbox', { name: label });
  const before = program.output().length;
  await page.getByRole('button', { name: 'Create one' }).click();
  await box('Owner name').fill(name);
  await box('Company').fill(company);
  await box('Phone number').fill(phone);
  await box('Email').fill(email);
  await box('Password').first().fill(password);
  await box('Confirm password').fill(password);
  await page.getByRole('button', { name: 'Create account' }).click();
  const [code] = await program.said(/\b\d{6}\b(?= is your code)/, before);
  await box('Verification code').fill(code);
  await page.getByRole('button', { name: 'Verify' }).click();
  await page.getByRole('navigation').first().waitFor();
  await page.getByText('Starting up…').waitFor({ state: 'detached' });
}
