// The sync of a page that has no host: new master data goes up, and what changed of it comes down. It runs on the
// page's own books, and for all else is the host's engine.
import { Listeners } from '#basics/listeners';
import type { HostApi } from '#bridge/channels';
import { explainLocal, openLocalBooks } from '#data/books/localBooks';
import { hasLocalDrafts } from '#data/drafts/localDrafts';
import { ensureInit, getSettings, saveSettings } from '#data/settings/settingsStore';
import { openOnce } from '#device/database/openOnce';
import type { ErpExecutor } from '#shared/db/executor';
import { notedOnce } from '#shared/db/noted';
import { isPlainObject } from '#shared/settings/merge';
import { isStaff } from '#shared/permissions/signedIn';
import type { SyncDevice } from '#shared/sync/cycle';
import { readOwnRole } from '#shared/sync/ownRole';
import { CycleEnded } from '#shared/sync/run';
import type { SyncStatus, WipeOutcome } from '#shared/sync/status';
import { MASTER_DATA_STEPS } from '#shared/sync/steps';
import { openSyncedBooks } from '#shared/sync/syncedBooks';
import { API_BASE_URL, API_KEY, request } from '../cloud/client';
import { getSession, takeRole } from '../cloud/session';
import { isSaleOpen } from '../updates/activeSale';

const listeners = new Listeners<SyncStatus>();

const openSync = openOnce(async () => {
  const books = await openLocalBooks();
  await ensureInit();
  const sync = openSyncedBooks({
    books,
    device: {
      request: callCloud,
      credentialsOf: ({ token }) => ({ baseUrl: API_BASE_URL, token, apiKey: API_KEY }),
      deviceId: await deviceIdIn(books.executor),
      // In these builds the item's row itself holds the picture.
      images: { readImage: async () => null, hasImage: async () => true, keepImage: async () => undefined },
      // Their sales never leave the device.
      series: { getSeries: () => '', setSeries: async () => undefined },
      readPassword: async () => null,
      getCursor: (entity) => getSettings().webSyncCursors?.[entity] ?? null,
      setCursor: (entity, value) => saveSettings({ webSyncCursors: { [entity]: value ?? undefined } }),
      clearCursors: () => saveSettings({ webSyncCursors: undefined }),
      log: { info: () => undefined, warn: (line) => console.warn(line), error: (line) => console.error(line) },
      explain: explainLocal,
      getProductUpdateCheckpoint: () => null,
      noteSuccess: () => undefined,
    },
    steps: MASTER_DATA_STEPS,
    isSaleOpen: async () => isSaleOpen() || (await hasLocalDrafts()),
  });
  sync.engine.onSyncStatusChanged((status) => listeners.tell(status));
  sync.engine.onPullCompleted(async (run) => {
    const user = getSession()?.user;
    const role = user && isStaff(user) && (await readOwnRole(run, Number(user.id)));
    if (role && getSession()?.user.id === user.id) takeRole(role);
  });
  return sync;
});

export const webSyncService: HostApi['sync'] = {
  start: async (session) => (await openSync()).engine.start(session),
  status: async () => (await openSync()).engine.getSyncStatus(),
  clearSession: async () => (await openSync()).engine.clearSession(),
  lastSync: async () => null,
  forgetDifferences: async () => (await openSync()).engine.forgetDifferences(),
  onChanged: listeners.add,
};

export const wipeIfSynced = async (): Promise<WipeOutcome> => (await openSync()).wipeIfSynced();

const callCloud: SyncDevice['request'] = async ({ token }, path, { method = 'GET', body }, signal) => {
  // Between a cycle's start and this call, somebody else may have signed in. Their session must not be used for these
  // books.
  if (getSession()?.token !== token)
    throw new CycleEnded('The sync was stopped, because who is signed in has changed.');
  return request(
    { name: `sync.${method} ${path}`, path, method, requiresApiKey: true },
    { json: isPlainObject(body) ? body : undefined, signal },
  );
};

const DEVICE_ID_KEY = 'sync.deviceId';

/** The device's id is stored in `app_kv`, which a reset of the books doesn't empty. */
const deviceIdIn = (exec: ErpExecutor): Promise<string> => notedOnce(exec, DEVICE_ID_KEY, () => crypto.randomUUID());
