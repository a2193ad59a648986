/*
 * Builds what a page of the program needs around it, so that account tests run the real client,
 * session and settings code. startComputer makes what outlasts a page: a cloud in memory, a proxy
 * to it, the storages and a host of plain functions. openPage then loads the page's modules anew
 * on top of that, and can be called again to act as a reload or a second page. The host's
 * functions share their state through closures, and close must run at the end to restore the
 * globals.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { startCloud, type Cloud } from '#cloud/server';
import { passThrough } from '#main/webServer/passThrough';
import { NO_OUTSIDE_ADDRESSES } from '#shared/deployment/deployment';
import type { ErpDelta } from '#shared/erp/delta';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { mergeIn } from '#shared/settings/merge';
import type { HostSettings } from '#shared/settings/settings';
import type { SyncStatus, WipeOutcome } from '#shared/sync/status';

/** A computer with the program on it, its stored data, and a cloud service behind the host's own proxy. */
export interface Computer {
  cloud: Cloud;
  api: HostApi;
  /** The protected storage. */
  secrets: Map<string, string>;
  /**
   * What the page's localStorage holds.
   */
  pageStorage: Map<string, string>;
  /**
   * A function, because each change puts a new document in place of the old one.
   */
  settings(): HostSettings;
  /** The parties that the shop has stored. */
  books: { parties: string[] };
  /** The copies and wipes that the host has made, in order. */
  log: string[];
  /** What the host has made of the books after the last sign-out. */
  lastSync: WipeOutcome | null;
  /** Whether the service is the program's own. */
  hasOwnAccounts: boolean;
  /** The calls of the pages to the cloud service. */
  sent: { path: string; body: unknown }[];
  /** The newest one-time code. */
  code(): string;
  /**
   * Moves the cloud's clock only. The page's own Date is unaffected.
   */
  moveClock(ms: number): void;
  close(): Promise<void>;
}

const SYNCED: SyncStatus = {
  running: false,
  lastRunAt: null,
  lastSuccessAt: null,
  lastError: null,
  pendingCount: 0,
  productUpdateCheckpoint: null,
  differences: [],
};

export async function startComputer(): Promise<Computer> {
  // Stands still until moveClock is called, so the cloud sees no time pass by itself.
  let now = Date.now();
  const told: string[] = [];
  // Messages to the owner are gathered in `told`, where code() looks for the one-time code.
  const cloud = await startCloud({ path: ':memory:', tellOwner: (_title, text) => told.push(text), now: () => now });
  const proxy = createServer((request, response) => void passThrough(cloud.origin, request, response));
  // Port 0 lets the system choose a free one, which originOf can read only once the server
  // listens.
  await new Promise<void>((done) => proxy.listen(0, '127.0.0.1', done));
  // Taken before the stub is set, or the stub would call itself.
  const realFetch = globalThis.fetch;
  const sent: Computer['sent'] = [];
  vi.stubGlobal('fetch', (path: string, init: RequestInit) => {
    // Noted before it is sent, so calls that fail are listed too. The body must be JSON; a call
    // without one is noted as null.
    sent.push({ path, body: JSON.parse(String(init.body ?? 'null')) });
    return realFetch(new URL(path, originOf(proxy)), init);
  });

  const pageStorage = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => pageStorage.get(key) ?? null,
    setItem: (key: string, value: string) => void pageStorage.set(key, value),
    removeItem: (key: string) => void pageStorage.delete(key),
    clear: () => pageStorage.clear(),
  });

  const secrets = new Map<string, string>();
  const secretListeners = new Set<(change: { name: string; value: string | null }) => void>();
  const books = { parties: ['Asif'] };
  const log: string[] = [];
  let settings = structuredClone<HostSettings>(HOST_DEFAULTS);
  const settingsListeners = new Set<(document: HostSettings) => void>();
  let revision = 1;
  // Each answer has the next revision, beginning with 2, and carries no changes.
  const whole = (): ErpDelta => ({ revision: ++revision, follows: null, changes: {} });
  const wipe = (): void => {
    log.push(`wipe ${books.parties.join()}`);
    // The array is replaced but `books` stays the same object, so read the parties through
    // `computer.books`.
    books.parties = [];
  };

  const areas = {
    device: {
      // Runs when a page asks, so a test can still set hasOwnAccounts before it opens the page.
      describe: async () => ({
        systemId: 'till-1',
        macAddress: '02:00:00:00:00:01',
        deployment: {
          apiBaseUrl: cloud.origin,
          apiKey: 'key',
          googleWebClientId: '',
          hasOwnAccounts: computer.hasOwnAccounts,
          outside: NO_OUTSIDE_ADDRESSES,
        },
      }),
    },
    secrets: {
      load: async () => Object.fromEntries(secrets),
      set: async (name, value) => {
        if (value === null) secrets.delete(name);
        else secrets.set(name, value);
        // Tells the listeners of all pages opened so far, the one that made the change included.
        for (const listener of secretListeners) listener({ name, value });
      },
      onChanged: (listener) => {
        secretListeners.add(listener);
        return () => secretListeners.delete(listener);
      },
    },
    settings: {
      get: async () => settings,
      // Answers the merged document without telling the listeners, unlike takeOver below.
      set: async (patch) => (settings = mergeIn(settings, patch)),
      reset: async () => (settings = structuredClone<HostSettings>(HOST_DEFAULTS)),
      onChanged: (listener) => {
        settingsListeners.add(listener);
        return () => settingsListeners.delete(listener);
      },
    },
    erp: {
      hydrate: async () => whole(),
      write: async (op, createdBy) => {
        // Only the kind and the author are logged; the books stay as they are.
        log.push(`${op.kind} by ${createdBy}`);
        return whole();
      },
      reset: async () => {
        wipe();
        return whole();
      },
      onChanged: () => () => undefined,
    },
    account: {
      farewell: async () => null,
      // Empties the books and returns the settings to their defaults. The page didn't ask for new
      // settings here, so it learns of them through the listeners.
      takeOver: async () => {
        log.push(`put away ${books.parties.join()}`);
        books.parties = [];
        settings = structuredClone<HostSettings>(HOST_DEFAULTS);
        for (const listener of settingsListeners) listener(settings);
      },
    },
    autoUpdate: { reportActiveSale: () => undefined },
    sync: {
      start: async () => SYNCED,
      clearSession: async () => void log.push('forget sync session'),
      // Read at the time of the call, so a test can set the outcome after the page has opened.
      lastSync: async () => computer.lastSync,
    },
  } satisfies { [Area in keyof HostApi]?: Partial<HostApi[Area]> };

  const computer: Computer = {
    cloud,
    hasOwnAccounts: false,
    // The account asks for no other part of the host.
    api: areas as unknown as HostApi,
    secrets,
    pageStorage,
    settings: () => settings,
    books,
    log,
    lastSync: null,
    sent,
    // Takes six digits that stand alone in the newest message, so a longer number doesn't match.
    // Empty when there is none.
    code: () => /\b\d{6}\b/.exec(told.at(-1) ?? '')?.[0] ?? '',
    moveClock: (ms) => void (now += ms),
    close: async () => {
      globalThis.api = undefined;
      vi.unstubAllGlobals();
      // Connections that fetch keeps open would otherwise hold up the close below.
      proxy.closeAllConnections();
      await new Promise((done) => proxy.close(done));
      // A cloud that fails to close doesn't fail the test.
      await cloud.close().catch(() => undefined);
    },
  };
  return computer;
}

/** Opens the program's page anew on that computer. */
export async function openPage(computer: Computer) {
  // State kept in modules starts afresh, so only what the computer stores carries over. Modules
  // imported before this belong to the earlier page.
  vi.resetModules();
  // Set before the imports, so that the modules find the host from their first line on.
  globalThis.api = computer.api;
  const settings = await import('#data/settings/settingsStore');
  // The settings are loaded before the account starts.
  await settings.ensureInit();
  const session = await import('../cloud/session');
  await session.startAccount();
  return {
    settings,
    session,
    calls: await import('./accountCalls'),
    businessDetails: await import('./businessDetails'),
    data: await import('#data/books'),
    client: await import('../cloud/client'),
    ...(await import('./auth')),
  };
}

const originOf = (server: Server): string => `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
