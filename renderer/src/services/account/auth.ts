import { Listeners } from '#basics/listeners';
import type { HostApi } from '#bridge/channels';
import { showOtherBooks } from '#data/books';
import { PUT_AWAY } from '#data/onboarding/onboarding';
import { bringSettingsBack, keepSettingsOf } from '#data/settings/keptSettings';
import { LOCAL_KEY } from '#data/settings/settingsPersistence';
import { getSettings, resetSettings, saveSettings, setSettings } from '#data/settings/settingsStore';
import { forgetCopied, loadForNextPerson } from '#device/connection';
import { clearPageStorage } from '#device/pageKey';
import { notifyWhenFailed, reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import type { OnboardingSettings } from '#shared/settings/settings';
import { addUnauthorizedHandler } from '../cloud/client';
import { isOthersDevice, keepingDataOwner, namesApart, shopNameOf, storedShopName } from '../cloud/dataOwner';
import {
  LEFT_ELSEWHERE,
  getSession,
  hasServed,
  logout as forgetSession,
  onSessionChangedElsewhere,
  peekSignedOutNotice,
  savePendingBusinessProfile,
  writeDataOwner,
  writeSession,
  type Session,
} from '../cloud/session';
import { startFirstSyncWhenOnline, syncAndWipe, tellLastSync, wipeSynced } from '../sync';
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
  /** The shop whose data is on this device and must be removed before the session's user can come in, if any. */
  previousOwner: string | null;
}

export type Auth = ReturnType<typeof createAuth>;

/** Who is signed in on this page, and what follows from it. */
export function createAuth({ syncDesktopVersion, clearDesktopUpdate }: UpdateReports) {
  const listeners = new Listeners();
  let state = stateOf(getSession());
  let isLeaving = false;
  let endWork: (() => void) | undefined;
  let started = false;
  /** These outlast a change of owner that failed and is tried again. */
  let landingKey: OnboardingSettings['landingKey'] | undefined;
  let isWiped = false;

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
    const next = stateOf(session);
    // The sign-in screen shows on no page that served somebody before: a script could still be there.
    const isLeft = session ? state.isAuthenticated && !next.isAuthenticated : hasServed();
    const isGoing = isLeft && loadForNextPerson(peekSignedOutNotice() !== LEFT_ELSEWHERE);
    state = next;
    const { isAuthenticated, previousOwner } = state;
    if (!previousOwner) [landingKey, isWiped] = [undefined, false];
    if (isAuthenticated && session) writeDataOwner(session);
    if (started && isAuthenticated) endWork ??= work();
    if (!isAuthenticated) {
      endWork?.();
      endWork = undefined;
      clearDesktopUpdate();
    }
    if (!isGoing) listeners.tell();
  };
  const refreshSession = (): void => adopt(getSession());

  return {
    getState: () => state,
    subscribe: listeners.add,
    /** Takes the stored session over. */
    refreshSession,

    /** Follows the account until the function that it answers is called. */
    start(): () => void {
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

    async login(credentials: Credentials): Promise<Session> {
      const session = await login(credentials);
      adopt(session);
      return session;
    },

    async logout(): Promise<void> {
      if (isLeaving) return;
      isLeaving = true;
      try {
        // Without a host, only this page can sync, and only for who is signed in.
        const whyKept = globalThis.api ? null : await tellLastSync(syncAndWipe());
        // Before the sign-out, as the host closes the window at that.
        if (!whyKept) {
          savePendingBusinessProfile(null);
          keepingDataOwner(() => clearPageStorage([LOCAL_KEY, ...Object.values(PUT_AWAY)]));
        }
        forgetCopied();
        await forgetSession();
        adopt(null);
      } catch (error) {
        // Whoever turns away at once must still find it there.
        const until = new Promise<never>(() => undefined);
        notify({ title: "You're still signed in", body: reasonOf(error), intent: 'warning', until });
      }
      isLeaving = false;
    },

    /** Puts the previous owner's data away and lets the new user in. When it fails they stay out. */
    async takeOverDevice(): Promise<void> {
      const { session, previousOwner } = state;
      if (!session || !previousOwner) return;
      // The page on which a new account begins was chosen for the shop that comes in.
      landingKey ??= getSettings().onboarding.landingKey;
      await saveSettings({ onboarding: { landingKey: null } });
      if (globalThis.api) await exchangeShops(globalThis.api);
      else {
        if (!isWiped) await wipeFor(previousOwner);
        // From here on, the settings that are kept must not be overwritten by those of nobody.
        isWiped = true;
        await exchangeSettings(previousOwner, session);
      }
      applyBusinessDetails(session);
      if (landingKey) setSettings({ onboarding: { landingKey } });
      writeDataOwner(session);
      // Only now is the session stored, so that it outlasts this page.
      writeSession(session);
      adopt(session);
      if (globalThis.api)
        notify({
          title: `${previousOwner}'s data is put away`,
          body: `It comes back when ${previousOwner} signs in here again.`,
          intent: 'info',
        });
    },

    /** Leaves the device to its owner and ends the sign-in. */
    async leaveDevice(): Promise<void> {
      // A new account's first page isn't the owner's.
      setSettings({ onboarding: { landingKey: null } });
      await forgetSession();
      adopt(null);
    },
  };
}

/** For a page that can't go on with whoever is in. */
export async function signOutAnew(): Promise<void> {
  if (await notifyWhenFailed(forgetSession(), { title: "You're still signed in" })) location.reload();
}

function stateOf(session: Session | null): AuthState {
  const isReady = session !== null && session.deployCompleted !== false;
  const previousOwner = isReady && isOthersDevice(session) ? namesApart(session).owner : null;
  return { session, isAuthenticated: isReady && previousOwner === null, previousOwner };
}

/** The host puts the other shop's data away, and brings back what this one had here. If it fails, all is as it was. */
async function exchangeShops(api: HostApi): Promise<void> {
  await api.account.takeOver();
  await showOtherBooks();
}

/**
 * Without a host there is no place to put the data away. So the books are removed only if the cloud has all of them,
 * and the settings are kept in this browser for their shop. If this fails, nothing is lost.
 */
async function wipeFor(owner: string): Promise<void> {
  await keepSettingsOf(storedShopName() ?? owner);
  if ((await wipeSynced()).kind !== 'wiped')
    throw new Error(
      `Some of ${owner}'s data is only on this device, and no copy can be kept here. It stays as it is: sign in as ${owner}, or use another device.`,
    );
}

async function exchangeSettings(owner: string, { user }: Session): Promise<void> {
  await resetSettings().catch((cause: unknown) => {
    const why = reasonOf(cause, 'Try again.');
    throw new Error(`${owner}'s data was removed, but their settings could not be removed. ${why}`, { cause });
  });
  const shop = shopNameOf(user);
  if (shop) await bringSettingsBack(shop);
}
