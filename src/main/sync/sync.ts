import { messageOf } from '#basics/errors';
import { Listeners } from '#basics/listeners';
import type { BridgeServer, Caller } from '#bridge/server';
import type { apiFetch, Credentials } from '#shared/sync/client';
import { newSeries, noteSeries } from '#shared/sync/books/series';
import type { SyncDevice } from '#shared/sync/cycle';
import type { SyncRun } from '#shared/sync/run';
import type { SharedUserRosterEntry, SyncSession } from '#shared/sync/status';
import { openSyncedBooks, type SyncedBooks, type SyncedBooksOptions } from '#shared/sync/syncedBooks';
import { toMysqlDateTime } from '#shared/sync/times';
import { explain } from '../failures';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import type { LeftOpen } from '../staff/leftOpen';
import type { SignedIn } from '../staff/signedIn';
import type { Tokens } from '../staff/tokens';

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
}

export interface Sync extends SyncedBooks {
  /** The staff as every window may know them. */
  getLocalSharedUsersForRenderer(): Promise<SharedUserRosterEntry[]>;
  /** Runs when the service refuses the token of a sync. */
  onSignInEnded(listener: (session: SyncSession) => void): () => void;
}

const NEVER = '1998-01-01 00:00:00';

/** The sync engine on the host's books and settings. */
export function openSync(options: SyncOptions): Sync {
  const { erp, settings, log, addresses, deviceId, images, readPassword, steps, isSaleOpen, send } = options;
  const signInEnded = new Listeners<SyncSession>();
  const setSeries = async (series: string): Promise<void> => {
    await settings.setSettings({ sync: { series, till: deviceId } });
    options.tellSettings();
  };
  const keepSeries = async (): Promise<void> => {
    const { series, till } = settings.getSettings().sync ?? {};
    // The till that a data folder was copied from goes on in its series.
    const isTaken = till !== undefined && till !== deviceId && (options.hasOtherTills || series !== '');
    const own = isTaken ? newSeries() : series;
    if (own !== undefined && till !== deviceId) await setSeries(own);
    await erp.changeInBackground((exec) => noteSeries(exec, own ?? ''));
  };
  keepSeries().catch((error: unknown) => log.warn(`sync: the till's series could not be noted: ${messageOf(error)}`));
  const { engine, wipeIfSynced } = openSyncedBooks({
    books: erp,
    device: {
      request: (session, ...call) => send(credentialsOf(session, addresses), ...call),
      credentialsOf: (session) => credentialsOf(session, addresses),
      deviceId,
      images,
      series: {
        getSeries: () => settings.getSettings().sync?.series,
        setSeries,
      },
      readPassword,
      getCursor: (entity) => settings.getSettings().syncCursors?.[entity] ?? null,
      async setCursor(entity, value) {
        await settings.setSettings({ syncCursors: { [entity]: value ?? undefined } });
      },
      async clearCursors() {
        if (settings.getSettings().syncCursors) await settings.setSettings({ syncCursors: undefined });
      },
      log: { info: (line) => log.info(line), warn: (line) => log.warn(line), error: (line) => log.error(line) },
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
    onSignInEnded: signInEnded.add,
    getLocalSharedUsersForRenderer: () =>
      erp.executor.query(
        `SELECT local_id AS id, name, coalesce(phone, '') AS phone, coalesce(role, '') AS role, coalesce(username, '') AS username
          FROM shared_users WHERE deleted = 0 ORDER BY shared_users.id`,
      ),
  };
}

/**
 * Uses only addresses that the host itself was given, so that no page can send the token and the books elsewhere. A
 * page may also be older than the host, whose own service gets another port at every start.
 */
export function credentialsOf(
  { token, apiKey, baseUrl }: SyncSession,
  { apiBaseUrl, cloudApiBaseUrl, cloudApiKey }: CloudAddresses,
): Credentials {
  const wantsOther = !baseUrl || baseUrl === cloudApiBaseUrl;
  return { token, apiKey: apiKey || cloudApiKey, baseUrl: (wantsOther && cloudApiBaseUrl) || apiBaseUrl };
}

export function registerSyncIpc(
  bridge: BridgeServer,
  sync: Sync,
  { rights, signOut, isOwnToken }: Pick<SignedIn, 'rights' | 'signOut' | 'isOwnToken'>,
  { tokenOf }: Pick<Tokens, 'tokenOf'>,
  leftOpen: Pick<LeftOpen, 'noteSignOut'>,
  log: Pick<Log, 'warn'>,
): void {
  const { engine } = sync;
  engine.onSyncStatusChanged((status) => bridge.push('sync:changed', status));
  engine.onPullCompleted(async () => {
    try {
      bridge.push('sharedUsers:changed', await sync.getLocalSharedUsersForRenderer());
    } catch (error) {
      log.warn({ err: error }, '[sync] post-pull shared-users broadcast failed');
    }
  });
  const endSignIn = async (page: Caller): Promise<void> => {
    const { kind } = await rights();
    if (kind === 'owner' || kind === 'limited') leftOpen.noteSignOut(page);
    await signOut();
  };
  bridge.register('sync', {
    start: async (_caller, session) => {
      const token = await tokenOf(session.token);
      // With the token of another account, the books would go there.
      if (await isOwnToken(token)) return engine.start({ ...session, token });
      throw new Error('The sync runs only for whoever is signed in. Sign out, and then sign in again.');
    },
    status: () => engine.getSyncStatus(),
    async clearSession(page) {
      engine.clearSession();
      await endSignIn(page);
    },
    async wipeIfSynced(page) {
      const outcome = await sync.wipeIfSynced();
      // Only a sign-out empties the books, so nobody goes on working in them.
      if (outcome.kind === 'wiped') await endSignIn(page);
      return outcome;
    },
    forgetDifferences: () => engine.forgetDifferences(),
  });
}
