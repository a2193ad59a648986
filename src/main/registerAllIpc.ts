/*
 * Connects the bridge, which takes the calls of the pages, to the services that answer them. The
 * services arrive already opened, and each area is handed what it needs of them, with small
 * functions where it needs an answer from another area: printing asks the books, for example. The
 * order matters where one registration returns what a later one takes: the file dialogs, the
 * shop's windows, the menu and the missing receipts. Nothing is awaited on the way; what takes
 * longer is handed back as a promise.
 */
import type { BridgeServer, Caller } from '#bridge/server';
import type { Notification } from '#platform/notifications';
import type { Pages } from '#platform/pages';
import type { Secrets } from '#platform/secrets';
import type { AppWindows } from '#platform/windows';
import { previewUrlsOf, type Deployment } from '#shared/deployment/deployment';
import { needOfReceipt } from '#shared/erp/writeNeeds';
import { isAny } from '#shared/db/executor';
import { isStoredWrite } from '#shared/erp/write/storedWrites';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { hasHeardAll } from '#shared/sync/books/restored';
import { registerAccountIpc, type AccountOptions } from './account/account';
import { registerBackupIpc, type BackupServices } from './backup/backupIpc';
import { registerBluetoothIpc } from './bluetooth/bluetooth';
import { systemClock } from './clock/clock';
import { getLatestMigrationName } from './db/database';
import { registerDeviceIpc } from './device/device';
import { registerDraftsIpc, type openDrafts } from './drafts/drafts';
import { registerEmailIpc, type openEmail } from './email/email';
import { registerErpIpc, type ErpService } from './erp/erpService';
import { openInterruptedWrites } from './erp/interruptedWrites';
import { registerFileDialogIpc } from './files/fileDialogs';
import { registerFilesIpc } from './files/files';
import { writeChosen } from './files/ownFiles';
import { registerGoogleAuthIpc, type openGoogleAuth } from './googleAuth/googleAuth';
import type { Log } from './log';
import type { MissingReceipts } from './printing/missingReceipts';
import { registerPrintingIpc } from './printing/printing';
import { registerRemindersIpc, type Reminders } from './reminders/reminders';
import { registerSecretsIpc } from './secrets';
import { registerSettingsIpc, tellSettings, type Settings } from './settings/settings';
import { registerShortcutsIpc, type Shortcuts } from './shortcuts/shortcuts';
import { registerSitePreviewsIpc } from './sitePreviews/sitePreviews';
import { assertAllowed, isAllowed, openCallCheck } from './staff/callNeeds';
import type { SignedIn } from './staff/signedIn';
import type { SignOut } from './staff/signOut';
import { registerCustomRolesIpc, registerSharedUsersIpc, type Staff } from './staff/staff';
import type { Tokens } from './staff/tokens';
import { followOwnersChanges } from './sync/ownersChanges';
import { registerSyncIpc, type Sync } from './sync/sync';
import { registerSystemIpc } from './system';
import { registerAutoUpdateIpc, type Updates } from './updates/updates';
import { registerAnalyticsIpc, type UsageEvents } from './usage/usage';
import { registerWindowIpc, type ShopWindows } from './windows/windows';

/**
 * One set for all areas, which share these objects: the executor of `erp` serves printing, backups
 * and email alike.
 */
interface Services {
  dataFolder: string;
  log: Log;
  deployment: Deployment;
  desktop: AppWindows | undefined;
  /** The address that the screens are served from. */
  origin: string;
  invite(path: string): string;
  /** Ends the program, and tells the user this sentence. */
  giveUp(reason: string): void;
  showNotification(notification: Notification): Promise<boolean>;
  openLink(url: string): Promise<void>;
  printPages: Pages;
  database: AccountOptions['database'];
  settings: Settings;
  secrets: Secrets;
  shortcuts: Shortcuts;
  reminders: Reminders;
  erp: ErpService;
  /**
   * Typed by what the opening function returns, so the two can't drift apart.
   */
  drafts: Awaited<ReturnType<typeof openDrafts>>;
  sync: Sync;
  staff: Staff;
  signedIn: SignedIn;
  signOut: SignOut;
  farewell: AccountOptions['farewell'];
  askService(token: string, path: string): Promise<unknown>;
  tokens: Tokens;
  googleAuth: ReturnType<typeof openGoogleAuth>;
  email: ReturnType<typeof openEmail>;
  usage: UsageEvents;
  updates: Updates;
  backup: BackupServices;
}

/** Registers the handlers of every area of the bridge. Call it before any page is served. */
export function registerAllIpc(
  bridge: BridgeServer,
  services: Services,
): {
  shopWindows: ShopWindows;
  missingReceipts: MissingReceipts;
  reinstallMenu(): Promise<void>;
  reportsDone(): Promise<void>;
  isAsked: Promise<void>;
} {
  const { dataFolder, log, settings, signedIn } = services;
  // Passed on without its object, so it can't rely on `this`. The call check and the staff's
  // handlers read the same list.
  const listStaff = services.sync.getLocalSharedUsersForRenderer;
  bridge.checkCalls(openCallCheck({ signedIn, settings, listStaff, clock: systemClock }));
  registerSystemIpc(bridge, services);
  const fileDialogs = registerFileDialogIpc(bridge, dataFolder);
  registerFilesIpc(bridge, { dataFolder, dialogs: fileDialogs, clock: systemClock, log });
  registerBluetoothIpc(bridge, log);
  registerSitePreviewsIpc(bridge, { urls: previewUrlsOf(services.deployment.outside), origin: services.origin });
  registerRemindersIpc(bridge, services.reminders);
  const { reinstallMenu } = registerShortcutsIpc(bridge, services.shortcuts);
  const { desktop, invite, giveUp } = services;
  const shopWindows = registerWindowIpc({ bridge, desktop, invite, log, clock: systemClock, giveUp });
  signedIn.onChange(shopWindows.followPerson);
  // The windows come first, so that printing can look up a caller's window. The account and the
  // books take `missingReceipts` further down.
  const missingReceipts = registerPrintingIpc(bridge, {
    dataFolder,
    pages: services.printPages,
    windowOf: shopWindows.windowOf,
    askWhereToSave: (caller, defaultPath) =>
      fileDialogs.save(caller, { defaultPath, filters: [{ name: 'PDF', extensions: ['pdf'] }] }),
    write: (path, pdf) => writeChosen(dataFolder, path, pdf),
    getSettings: settings.getSettings,
    // It is asked while a write waits for the answer, and must not wait for that write's end.
    isStored: (writeId) => isStoredWrite(services.erp.executor, writeId),
    async isInBooks({ docKey, ref }) {
      const { table } = DOC_KINDS[docKey];
      // Completed below to one condition. A deposit without a `v_no` goes by its id: number 12 is
      // found as `DEP-12`. The table's name comes from `DOC_KINDS`, since a name can't be bound in
      // SQL; the reference is bound as a value.
      const rows = table === 'deposits' ? "deposits WHERE coalesce(v_no, 'DEP-' || id)" : `${table} WHERE reference_no`;
      // Payments are looked through one by one, and the newest is asked about most.
      return isAny(services.erp.executor, `${rows} = ? ORDER BY id DESC`, [ref]);
    },
    // Asked anew for each document, so it goes by who is signed in at that moment.
    mayPrint: (docKey) => isAllowed(signedIn, [needOfReceipt(docKey)]),
  });
  registerSettingsIpc(bridge, settings, signedIn);
  registerSecretsIpc(bridge, services.secrets, signedIn, services.tokens);
  registerDeviceIpc(bridge, { dataFolder, deployment: services.deployment });
  const { backups, schedule, relaunch } = services.backup;
  registerAccountIpc(bridge, {
    dataFolder,
    database: services.database,
    // Unlike `isSaleOpenBeside` below, this makes no exception for the caller's own window.
    isSaleOpen: () => services.updates.hasActiveSaleAnywhere(),
    backups,
    engine: services.sync.engine,
    erp: services.erp,
    secrets: services.secrets,
    signedIn,
    settings,
    drafts: services.drafts,
    missingReceipts,
    askService: services.askService,
    farewell: services.farewell,
    // The steps run one after the other, and a failure in one leaves out those after it.
    // `initReminders` ends the timers of the shop before and starts those of the stored reminders,
    // so it may run again with another shop.
    async begin() {
      await tellSettings(bridge, settings, signedIn);
      schedule.armScheduler(backups.getBackupSettings());
      await services.reminders.initReminders();
      await reinstallMenu();
    },
    relaunch,
  });
  const { reportsDone } = registerErpIpc(
    bridge,
    services.erp,
    {
      userId: signedIn.userId,
      // Reads the rights once and gives back a check that keeps to them. However many needs are
      // then judged, and whoever signs in meanwhile, the answers rest on the same rights.
      async judge() {
        const now = await signedIn.rights();
        return (needs) => assertAllowed({ rights: async () => now }, needs);
      },
      // Any other service tells no till whether it has all.
      hasShopsBooks: async () =>
        services.deployment.hasOwnAccounts ||
        (await signedIn.cloudBooks()) === null ||
        hasHeardAll(services.erp.executor),
      isOpenDraft: (id) => services.drafts.find(id) !== undefined,
      interrupted: openInterruptedWrites(dataFolder, (writeId) => services.erp.isStored(writeId)),
    },
    missingReceipts,
    settings.getSettings,
    services.secrets,
  );
  // The names written out come after the spread, so they win over any of the same name in
  // `services.backup`.
  registerBackupIpc(bridge, {
    ...services.backup,
    dataFolder,
    exec: services.erp.executor,
    settings,
    dialogs: fileDialogs,
  });
  registerDraftsIpc(bridge, services.drafts, signedIn);
  // Returns at once: a window that can't be brought to the front leaves a warning in the log and
  // doesn't fail the sign-in.
  const refocus = (caller: Caller): void =>
    void shopWindows
      .focus(caller)
      .catch((error: unknown) => log.warn({ err: error }, '[googleAuth] failed to refocus app window after sign-in'));
  registerGoogleAuthIpc(bridge, services.googleAuth, refocus);
  // The last argument is a function, so that the owner's right is looked up when it is needed and
  // not once for good.
  registerEmailIpc(bridge, services.email, services.erp.executor, () => isAllowed(signedIn, ['owner']));
  /** A line that a script has opened is no window, and can keep nobody in. */
  const isSaleOpenBeside = (caller: Caller): boolean => {
    // Whether a page is apart from the caller. With the caller in window A, a sale in another page
    // of A doesn't count and one in window B does. A page without a window id counts unless it is
    // the caller itself.
    const isBeside = (page: Caller): boolean => {
      const window = shopWindows.windowOf(page);
      return page.windowId === undefined
        ? page !== caller
        : window !== undefined && window !== shopWindows.windowOf(caller);
    };
    return bridge.callers().some((page) => services.updates.hasActiveSale(page.id) && isBeside(page));
  };
  registerSyncIpc(bridge, services.sync, { ...services, isSaleOpenBeside });
  // Started here but not awaited: the promise is returned, so that whoever registers the handlers
  // can wait for it.
  const isAsked = followOwnersChanges({ ...services, bridge, clock: systemClock });
  registerAnalyticsIpc(bridge, services.usage);
  registerAutoUpdateIpc(bridge, services.updates, () => getLatestMigrationName() ?? null);
  registerSharedUsersIpc(bridge, services.staff, listStaff);
  registerCustomRolesIpc(bridge, services.staff);
  return { shopWindows, missingReceipts, reinstallMenu, reportsDone, isAsked };
}
