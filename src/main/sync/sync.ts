import { messageOf } from '#basics/errors';
import { Listeners } from '#basics/listeners';
import type { BridgeServer, Caller } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import type { apiFetch, Credentials } from '#shared/sync/client';
import { newSeries, noteSeries } from '#shared/sync/books/series';
import type { Deployment } from '#shared/deployment/deployment';
import { ALL_RIGHTS, SEE_STAFF } from '#shared/permissions/needs';
import { SESSION_ENDED } from '#shared/permissions/signedIn';
import type { SyncDevice } from '#shared/sync/cycle';
import { firstDue } from '#shared/sync/books/exchange';
import { noteCopied } from '#shared/sync/books/merge';
import { hasHeard } from '#shared/sync/books/restored';
import { STAFF_TASKS, countPending } from '#shared/sync/push';
import type { SyncRun } from '#shared/sync/run';
import {
  SIGN_IN_ENDED,
  type SharedUserRosterEntry,
  type SyncSession,
  type SyncStatus,
  type WipeOutcome,
} from '#shared/sync/status';
import { OWNER_FIRST } from '#shared/sync/tillKey';
import { openSyncedBooks, type SyncedBooksOptions } from '#shared/sync/syncedBooks';
import { toMysqlDateTime } from '#shared/sync/times';
import { explain } from '../failures';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import { isAllowed } from '../staff/callNeeds';
import type { SignedIn } from '../staff/signedIn';
import { SALE_OPEN_ELSEWHERE, type SignOut } from '../staff/signOut';
import type { Tokens } from '../staff/tokens';
import { openTillKeys } from './tillKeys';

/** The addresses and keys of the cloud services, as the program was deployed. */
interface CloudAddresses {
  /** Where the shop signs in: the named service, or the one on this computer. Empty when that didn't start. */
  apiBaseUrl: string;
  /** For a session without an address or a key. May be empty. */
  cloudApiBaseUrl: string;
  cloudApiKey: string;
}

interface SyncOptions
  extends Pick<SyncRun, 'deviceId' | 'readPassword'>, Pick<SyncedBooksOptions, 'steps' | 'isSaleOpen'> {
  images: SyncDevice['images'];
  erp: SyncedBooksOptions['books'];
  settings: Pick<Settings, 'getSettings' | 'setSettings'>;
  log: Pick<Log, 'info' | 'warn' | 'error'>;
  addresses: CloudAddresses;
  /** Whether the service is one that several tills may share. */
  hasOtherTills: boolean;
  /** Runs when the host has changed settings that pages read. */
  tellSettings(): void;
  /** Sends a call to a service. */
  send: typeof apiFetch;
  secrets: Pick<Secrets, 'get' | 'set'>;
  newOwnKey?: ((books: string) => string | undefined) | undefined;
}

export type Sync = ReturnType<typeof openSync>;

const NEVER = '1998-01-01 00:00:00';

/** The sync engine on the host's books and settings. */
export function openSync(options: SyncOptions) {
  const { erp, settings, log, addresses, deviceId, images, readPassword, steps, isSaleOpen } = options;
  const send = openTillKeys(options);
  const signInEnded = new Listeners<SyncSession>();
  const setSeries = async (series: string): Promise<void> => {
    await settings.setSettings({ sync: { series, till: deviceId } });
    options.tellSettings();
  };
  const keepSeries = async (): Promise<void> => {
    const { series, till } = settings.getSettings().sync ?? {};
    // The till that a data folder was copied from goes on in its series.
    const isTaken = options.hasOtherTills && till !== undefined && till !== deviceId;
    const own = isTaken ? newSeries() : series;
    if (own !== undefined && till !== deviceId) await setSeries(own);
    await erp.changeInBackground(async (exec) => {
      if (till !== undefined && till !== deviceId) await noteCopied(exec);
      await noteSeries(exec, own ?? '', options.hasOtherTills);
    });
  };
  keepSeries().catch((error: unknown) => log.warn(`sync: the till's series could not be noted: ${messageOf(error)}`));
  const { engine, wipeIfSynced } = openSyncedBooks({
    books: erp,
    device: {
      request: (session, ...call) => send(session.cloudBooks, credentialsOf(session, addresses), ...call),
      credentialsOf: (session) => credentialsOf(session, addresses),
      deviceId,
      images,
      series: {
        getSeries: () => settings.getSettings().sync?.series,
        setSeries,
        isAlone: !options.hasOtherTills,
      },
      readPassword,
      getCursor: (entity) => settings.getSettings().syncCursors?.[entity] ?? null,
      async setCursor(entity, value) {
        await settings.setSettings({ syncCursors: { [entity]: value ?? undefined } });
      },
      async clearCursors() {
        if (settings.getSettings().syncCursors) await settings.setSettings({ syncCursors: undefined });
      },
      // Warnings show in the terminal, and these name staff and customers.
      log: { info: (line) => log.info(line), warn: (line) => log.info(line), error: (line) => log.error(line) },
      explain,
      onSignInEnded: (session) => signInEnded.tell(session),
      getProductUpdateCheckpoint: () => toMysqlDateTime(settings.getSettings().productUpdateCheckpoint) ?? NEVER,
      noteSuccess(lastSyncedAt, sentUpTo) {
        const productUpdateCheckpoint = toMysqlDateTime(sentUpTo);
        settings
          .setSettings({ sync: { lastSyncedAt }, ...(productUpdateCheckpoint && { productUpdateCheckpoint }) })
          .catch((error: unknown) => log.warn(`sync: the time of the sync could not be noted: ${messageOf(error)}`));
      },
    },
    steps,
    isSaleOpen,
  });

  return {
    engine,
    wipeIfSynced,
    /** Syncs if the service hasn't heard yet what the owner has changed about the staff: whom they dismissed may get in elsewhere. */
    async tellStaff(session: SyncSession): Promise<void> {
      if (engine.getSyncStatus().running || (await countPending(erp.executor, STAFF_TASKS)) === 0) return;
      await engine.start(session);
    },
    /** Runs when the service refuses the token of a sync. */
    onSignInEnded: signInEnded.add,
    /** Until when the service has all of these books. Null when it has never had them. */
    async sharedUntil(): Promise<string | null> {
      const [exec, now] = [erp.executor, new Date().toISOString()];
      if ((await steps.countPending(exec)) === 0) return now;
      const noted = settings.getSettings().sync?.lastSyncedAt;
      // A time to come was a wrong clock's, and nobody knows how long ago that was.
      const lastSyncedAt = noted && noted <= now ? noted : null;
      const first = (await hasHeard(exec)) ? await firstDue(exec) : null;
      // The first change came after the last sync. One that says another time was made by a wrong clock, here or on another till.
      return first && first > (lastSyncedAt ?? '') && first < now ? first : lastSyncedAt;
    },
    /** The staff as every window may know them. */
    getLocalSharedUsersForRenderer: () =>
      erp.executor.query<SharedUserRosterEntry>(
        `SELECT local_id AS id, name, coalesce(phone, '') AS phone, coalesce(role, '') AS role, coalesce(username, '') AS username
          FROM shared_users WHERE deleted = 0 ORDER BY shared_users.id`,
      ),
  };
}

/** Uses only addresses that the host was given, so that no page can send the token and the books elsewhere. */
export function credentialsOf(
  { token, apiKey, baseUrl }: SyncSession,
  { apiBaseUrl, cloudApiBaseUrl, cloudApiKey }: CloudAddresses,
): Credentials {
  const wantsOther = !baseUrl || baseUrl === cloudApiBaseUrl;
  return { token, apiKey: apiKey || cloudApiKey, baseUrl: (wantsOther && cloudApiBaseUrl) || apiBaseUrl };
}

interface SyncIpcOptions {
  signedIn: Pick<SignedIn, 'isOwnToken' | 'cloudBooks' | 'latestChange' | 'rights'>;
  tokens: Pick<Tokens, 'tokenOf'>;
  signOut: SignOut;
  deployment: Pick<Deployment, 'apiBaseUrl' | 'apiKey' | 'hasOwnAccounts'>;
  /** Whether another page has a bill open. */
  isSaleOpenBeside(page: Caller): boolean;
  log: Pick<Log, 'warn'>;
}

/** What went wrong with the sync as a whole, and everybody at the till can mend. */
const FOR_ALL = [SIGN_IN_ENDED, OWNER_FIRST];

export function registerSyncIpc(
  bridge: BridgeServer,
  sync: Sync,
  { signedIn, tokens, signOut, deployment, isSaleOpenBeside, log }: SyncIpcOptions,
): void {
  const { engine } = sync;
  /** What differed between the tills can name anything of the books. It waits for somebody who may see all of them. */
  const maySeeDifferences = (): Promise<boolean> => isAllowed(signedIn, ALL_RIGHTS);
  const shown = async (status: SyncStatus): Promise<SyncStatus> => {
    const differences = (await maySeeDifferences()) ? status.differences : [];
    if (status.lastError === null || (await isAllowed(signedIn, [SEE_STAFF]))) return { ...status, differences };
    // What the service said of a record can name people and prices.
    const lastError = FOR_ALL.find((one) => status.lastError?.endsWith(one)) ?? 'The last sync did not finish.';
    return { ...status, differences, lastError };
  };
  engine.onSyncStatusChanged((status) => void shown(status).then((told) => bridge.push('sync:changed', told)));
  engine.onPullCompleted(async () => {
    try {
      if (await isAllowed(signedIn, [SEE_STAFF]))
        bridge.push('sharedUsers:changed', await sync.getLocalSharedUsersForRenderer());
    } catch (error) {
      log.warn({ err: error }, '[sync] post-pull shared-users broadcast failed');
    }
  });
  /** The books go nowhere else, whatever a page says. */
  const service = async () => ({
    baseUrl: deployment.apiBaseUrl,
    apiKey: deployment.apiKey,
    cloudBooks: await signedIn.cloudBooks(),
  });
  /** How the last sync ends of whoever has signed out. The sign-in screen tells it. */
  let lastSync: Promise<WipeOutcome> | undefined;
  const syncForLast = async (session: SyncSession): Promise<WipeOutcome> => {
    const { running, lastError, pendingCount } = await engine.start(session);
    // Whoever has come in since syncs on.
    if ((await signedIn.latestChange()).isSomebodyIn) return { kind: 'kept' };
    engine.clearSession();
    // The till's own service is a part of it.
    if (deployment.hasOwnAccounts) return { kind: 'kept' };
    if (pendingCount > 0) return { kind: 'pending', count: pendingCount };
    if (running || lastError !== null) return { kind: 'running' };
    // The next person would have to wait for all of them.
    return deployment.apiBaseUrl.startsWith('http:') ? { kind: 'kept' } : sync.wipeIfSynced();
  };
  bridge.register('sync', {
    start: async (_caller, session) => {
      // It would end the last one, and with it what only the owner may send, such as a smaller role.
      await lastSync?.catch(() => undefined);
      const token = await tokens.tokenOf(session.token);
      // With the token of another account, the books would go there.
      if (await signedIn.isOwnToken(token)) return shown(await engine.start({ ...(await service()), token }));
      throw new Error('The sync runs only for whoever is signed in. Sign out, and then sign in again.');
    },
    status: () => shown(engine.getSyncStatus()),
    async clearSession(page, isRefused) {
      // At the sign-in screen there is nobody to sign out, and whoever comes in meanwhile stays in.
      if (!(await signedIn.latestChange()).isSomebodyIn) return;
      const { kind } = await signedIn.rights();
      // No page can have the next person read that their password was changed.
      const why = isRefused ? SESSION_ENDED : undefined;
      if (kind === 'newcomer') return signOut({ page, why });
      if (isSaleOpenBeside(page)) throw new Error(SALE_OPEN_ELSEWHERE);
      const session = await service();
      // Only then comes the last sync: from the click on, the next person may stand before the screen.
      await signOut({ page, why, finish: (token) => (lastSync = syncForLast({ ...session, token })) });
    },
    lastSync: async () => (await lastSync) ?? null,
    forgetDifferences: async () => ((await maySeeDifferences()) ? engine.forgetDifferences() : undefined),
  });
}
