import { Listeners } from '#basics/listeners';
import { resetAndRehydrate } from '#data/books';
import { bringSettingsBack, keepSettingsOf } from '#data/settings/keptSettings';
import { LOCAL_KEY } from '#data/settings/settingsPersistence';
import { getSettings, resetSettings, setSettings } from '#data/settings/settingsStore';
import { clearPageStorage } from '#device/pageKey';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import type { OnboardingSettings } from '#shared/settings/settings';
import { addUnauthorizedHandler } from '../cloud/client';
import { getStoredDataOwnerId, isOthersDevice, keepingDataOwner, shopNameOf, storedShopName } from '../cloud/dataOwner';
import {
  getSession,
  logout as forgetSession,
  onSessionChangedElsewhere,
  savePendingBusinessProfile,
  writeDataOwner,
  writeSession,
  type Session,
} from '../cloud/session';
import { startFirstSyncWhenOnline, syncAndWipe, wipeSynced } from '../sync';
import { login, type Credentials } from './accountCalls';
import { applyBusinessDetails } from './businessDetails';

export const VERSION_REPORT_MS = 30 * 60_000;

/** Calls to the program's updates when the sign-in changes. */
export interface UpdateReports {
  /** Tells the cloud which version runs here. It never fails. */
  syncDesktopVersion(): unknown;
  /** Forgets the update that was offered. */
  clearDesktopUpdate(): void;
}

export interface AuthState {
  session: Session | null;
  /** Whether the main screens may open. */
  isAuthenticated: boolean;
  /**
   * The owner of the data on this device, when that is another shop's and must be removed before the session's user can
   * come in. Null when there is none.
   */
  previousOwner: string | null;
}

/** Who is signed in on this page, and what follows from it. */
export interface Auth {
  getState(): AuthState;
  subscribe(listener: () => void): () => void;
  /** Follows the account until the function that it answers is called. */
  start(): () => void;
  login(credentials: Credentials): Promise<Session>;
  logout(): Promise<void>;
  /** Takes the stored session over. */
  refreshSession(): void;
  /**
   * Keeps a copy of the previous owner's data, clears the device and lets the new user in. When it fails they stay out.
   */
  takeOverDevice(): Promise<void>;
  /** Leaves the device to its owner and ends the sign-in. */
  leaveDevice(): void;
}

export function createAuth({ syncDesktopVersion, clearDesktopUpdate }: UpdateReports): Auth {
  const listeners = new Listeners();
  let state = stateOf(getSession());
  let endWork: (() => void) | undefined;
  let started = false;
  let signingOut = false;
  /**
   * Set when the previous owner's books are gone. If the rest fails and is tried again, no copy of the empty books is
   * made in place of theirs.
   */
  let cleared: { copy: string | null; landingKey: OnboardingSettings['landingKey'] } | undefined;

  const work = (): (() => void) => {
    const endSync = startFirstSyncWhenOnline();
    const reports = setInterval(() => void syncDesktopVersion(), VERSION_REPORT_MS);
    void syncDesktopVersion();
    return () => {
      endSync();
      clearInterval(reports);
    };
  };

  const adopt = (session: Session | null): void => {
    state = stateOf(session);
    const { isAuthenticated, previousOwner } = state;
    if (!previousOwner) cleared = undefined;
    if (isAuthenticated && session) writeDataOwner(session.user);
    if (started && isAuthenticated) endWork ??= work();
    if (!isAuthenticated) {
      endWork?.();
      endWork = undefined;
      clearDesktopUpdate();
    }
    listeners.tell();
  };
  const refreshSession = (): void => adopt(getSession());

  return {
    getState: () => state,
    subscribe: listeners.add,
    refreshSession,

    start() {
      started = true;
      const ends = [addUnauthorizedHandler(refreshSession), onSessionChangedElsewhere(refreshSession)];
      refreshSession();
      return () => {
        started = false;
        for (const end of ends) end();
        endWork?.();
        endWork = undefined;
      };
    },

    async login(credentials) {
      const session = await login(credentials);
      adopt(session);
      return session;
    },

    async logout() {
      if (signingOut) return;
      signingOut = true;
      try {
        const lastSync = wipeIfSynced();
        notify({ title: 'Syncing your data before signing out…', intent: 'info', until: lastSync });
        await lastSync;
      } finally {
        forgetSession();
        adopt(null);
        signingOut = false;
      }
    },

    async takeOverDevice() {
      const { session, previousOwner } = state;
      if (!session || !previousOwner) return;
      cleared ??= { copy: await copyAndWipe(previousOwner), landingKey: getSettings().onboarding.landingKey };
      const { copy, landingKey } = cleared;
      await forgetShop().catch((cause: unknown) => {
        const why = reasonOf(cause, 'Try again.');
        const done = copy ? `moved to ${copy}` : 'removed';
        throw new Error(`${previousOwner}'s data was ${done}, but their settings could not be removed. ${why}`, {
          cause,
        });
      });
      const shop = shopNameOf(session.user);
      if (!globalThis.api && shop) await bringSettingsBack(shop);
      applyBusinessDetails(session);
      if (landingKey) setSettings({ onboarding: { landingKey } });
      writeDataOwner(session.user);
      // Only now is the session stored, so that it outlasts this page.
      writeSession(session);
      adopt(session);
      if (copy) notify({ title: `A copy of ${previousOwner}'s data was kept`, body: copy, intent: 'info' });
    },

    leaveDevice() {
      // A new account's first page isn't the owner's.
      setSettings({ onboarding: { landingKey: null } });
      forgetSession();
      adopt(null);
    },
  };
}

function stateOf(session: Session | null): AuthState {
  const isReady = session !== null && session.deployCompleted !== false;
  const previousOwner = isReady && isOthersDevice(session.user) ? getStoredDataOwnerId() : null;
  return { session, isAuthenticated: isReady && previousOwner === null, previousOwner };
}

/**
 * Copies the books and removes them from this device. Answers the path of the copy. Without a host there is no place
 * for a copy, so the books are removed only if the cloud has all of them, and the settings are kept in this browser for
 * their shop. If this fails, nothing is lost.
 */
async function copyAndWipe(owner: string): Promise<string | null> {
  if (!globalThis.api) {
    await keepSettingsOf(storedShopName() ?? owner);
    if (await wipeSynced()) return null;
    throw new Error(
      `Some of ${owner}'s data is only on this device, and no copy can be kept here. It stays as it is: sign in as ${owner}, or use another device.`,
    );
  }
  const { path } = await globalThis.api.account.keepCopy(owner);
  if (!(await resetAndRehydrate()))
    throw new Error(`${owner}'s data could not be removed, and is as it was. Try again.`);
  return path;
}

/**
 * Removes what this computer keeps of a shop besides its books, such as its e-mail account, so that the next shop
 * doesn't use it.
 */
async function forgetShop(): Promise<void> {
  await globalThis.api?.account.forgetShop();
  await resetSettings();
}

/**
 * Empties the books when the cloud has all of them. Settings, keys and pictures are never synced, so they stay, and so
 * does the note of whose they are.
 */
async function wipeIfSynced(): Promise<void> {
  if (!(await syncAndWipe())) return;
  savePendingBusinessProfile({});
  keepingDataOwner(() => clearPageStorage([LOCAL_KEY]));
}
