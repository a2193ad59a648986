import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { messageOf } from '#basics/errors';
import { isDoneWithin } from '#basics/isDoneWithin';
import { Pace } from '#basics/pace';
import { LOAD_ANEW } from '#bridge/protocol';
import { BridgeServer } from '#bridge/server';
import { FREE_TRIES } from '#cloud/guessing';
import { findBrowser } from '#platform/browser';
import { fetchBy } from '#platform/callHere';
import { dialogs } from '#platform/dialogs';
import { allWritten } from '#platform/files';
import type { Life } from '#platform/lifecycle';
import { notify, type Notification } from '#platform/notifications';
import { openExternal } from '#platform/openExternal';
import { openSecrets, type Secrets } from '#platform/secrets';
import { becomeOnlyInstance, type OnlyInstance } from '#platform/singleInstance';
import { createUpdateClient } from '#platform/updateClient';
import { openWindows, type AppWindows } from '#platform/windows';
import { NumberTakenError } from '#shared/erp/write/documentRows';
import { followClock } from '#shared/sync/books/counts';
import { ALL_RIGHTS } from '#shared/permissions/needs';
import { BROWSER_OPENED } from '#shared/permissions/signedIn';
import { apiFetch } from '#shared/sync/client';
import type { RequestOptions } from '#shared/sync/run';
import { SYNC_STEPS } from '#shared/sync/steps';
import { LOGOUT_PATH } from '#shared/sync/tillKey';
import { version } from '../../package.json';
import { previewUrlsOf } from '#shared/deployment/deployment';
import { finishExchange, isStaffed, moveShops } from './account/exchange';
import { isOnOtherComputer, openKnownServices } from './account/knownServices';
import { startOwnCloud } from './account/ownCloud';
import { assertOwnersPassword, noteOwner } from './account/ownersPassword';
import { noteServiceOfTill, serviceOfTill } from './account/serviceOfTill';
import { noteShop, noteStaff, readShop } from './shopHere';
import { areBooksHere, openCopies } from './backup/copies';
import { openBackups } from './backup/backups';
import { putPreparedInPlace } from './backup/replaceShop';
import { openRestore } from './backup/restore';
import { openBackupSchedule } from './backup/schedule';
import { openUploads } from './backup/uploads';
import { onClockSet, systemClock } from './clock/clock';
import { prepareDataFolder } from './dataFolder';
import { nameOfBooks } from './db/booksName';
import { closeDatabase, databasePath, getDb, startDatabase } from './db/database';
import { createExecutor } from './db/executor';
import { explainRefusal } from './db/refusals';
import { readOrMakeId } from './device/device';
import { openDrafts } from './drafts/drafts';
import { EMPTY_PAGE, startWebServer } from './webServer/webServer';
import { servePages } from './webServer/pages';
import { openEmail } from './email/email';
import { collectorOf, deploymentOf, takeEnvironment } from './environment';
import { ErpService } from './erp/erpService';
import { explain } from './failures';
import { imagesDir, sharedImages } from './files/storedImages';
import { openGoogleAuth } from './googleAuth/googleAuth';
import { openLog, type Log } from './log';
import { openPrintPages } from './printing/pages';
import { registerAllIpc } from './registerAllIpc';
import { openReminders } from './reminders/reminders';
import { tellSettingsSecrets } from './secrets';
import { openSettings, tellSettings } from './settings/settings';
import { openShortcuts } from './shortcuts/shortcuts';
import { assertAllowed, isAllowed } from './staff/callNeeds';
import { readStaffPassword } from './staff/passwords';
import { followRole } from './staff/readableBooks';
import { SOMEBODY_IS_IN, acceptedIn, openSignedIn, type PersonChange, type SignedIn } from './staff/signedIn';
import { isForOneRun, isNoted, noteShift, openSignOut } from './staff/signOut';
import { openStaff } from './staff/staff';
import { untoldChangeOf } from './staff/staffRows';
import { openTokens, type Tokens } from './staff/tokens';
import { openSync } from './sync/sync';
import { readTillKey } from './sync/tillKeys';
import { openUpdates } from './updates/updates';
import { openUsageEvents } from './usage/usage';

const APP_ID = 'tavo';
const APP_NAME = 'TAVO';
/** A restore can do without, but then knows less of what other tills have changed. */
const SYNC_BEFORE_RESTORE_MS = 20_000;
/** The page that has replaced the books is told before its connection ends. */
const UNTIL_ANSWERED_MS = 500;
const REPORTED_WITHIN_MS = 4000;
const ASKED_WITHIN_MS = 2000;

/** As long as a browser may take to show a page. */
const SHOWS_WITHIN_MS = 60_000;

/** Starts the program on a data folder. "elsewhere": it runs there already. "refused": the user was told why not. */
export async function startHost(
  dataFolder: string,
  { onQuit, quit, relaunch }: Life,
  setLog: (log: Log) => void,
): Promise<'running' | 'elsewhere' | 'refused'> {
  const given = takeEnvironment();
  let comeForward = (): void => undefined;
  const instance = await claimFolder(dataFolder, () => comeForward());
  if (instance === 'refused') return 'refused';
  if (!instance) {
    console.log(
      'TAVO is running already. Its window comes to the front; without one, its own terminal shows a new address.',
    );
    return 'elsewhere';
  }
  onQuit(() => instance.release());
  // Waits for files that are still being written, such as a setting that was changed just before the window closed.
  onQuit(allWritten);
  const log = await openLog(dataFolder);
  setLog(log);

  const environment = { ...given, apiBaseUrl: await serviceOfTill(dataFolder, given.apiBaseUrl) };
  if (given.apiBaseUrl !== undefined)
    await noteServiceOfTill(dataFolder, given.apiBaseUrl).catch((error: unknown) =>
      log.warn({ err: error }, "The service's address could not be stored"),
    );
  if (!(await openBooks(dataFolder, log))) return 'refused';
  onQuit(closeDatabase);

  const settings = openSettings(dataFolder, log);
  onQuit(settings.flush);
  const secrets = openSecrets({ folder: dataFolder, service: APP_ID });
  const { signedIn, tokens } = await openAccount(dataFolder, secrets, log);
  const showNotification = (notification: Notification): Promise<boolean> =>
    notify(notification, APP_NAME).catch((error: unknown) => {
      log.warn({ err: error }, 'The notification could not be shown');
      return false;
    });
  const cloud = environment.apiBaseUrl ? undefined : await startOwnCloud(dataFolder, showNotification, log);
  onQuit(() => cloud?.close());
  const apiBaseUrl = environment.apiBaseUrl || (cloud?.origin ?? '');
  const hasOtherTills = environment.apiBaseUrl !== '';
  const checkService = openKnownServices(secrets, cloud);

  const bridge = openBridge(log);
  const callService: typeof apiFetch = async (to, path, options, signal) => {
    const agent = await checkService(to.baseUrl);
    return apiFetch(to, path, options, signal, agent && fetchBy(agent));
  };
  const askService = (token: string, path: string, options: RequestOptions = {}): Promise<unknown> =>
    callService({ baseUrl: apiBaseUrl, token, apiKey: '' }, path, options, new AbortController().signal);
  const tellService = (token: string) => askService(token, LOGOUT_PATH, { method: 'POST' });
  const { signOut, farewell } = openSignOut({ bridge, secrets, signedIn, tokens, tellService });
  if (!isNoted(dataFolder, await signedIn.latestChange()) || (await isForOneRun(secrets))) await signOut();
  signedIn.onChange((change) => noteShift(dataFolder, change));
  // Without the file, the shop can still sell and sync: this run gets an id of its own.
  const deviceId = await readOrMakeId(dataFolder).catch(() => randomUUID());
  // A page that was left open from an earlier run may connect as soon as the web server listens.
  bridge.openBooks(await nameBooks(log));
  const follow = ({ shift, page, isSomebodyIn }: PersonChange): void =>
    isSomebodyIn ? bridge.openShift(shift, page) : bridge.endShift(shift);
  follow(await signedIn.latestChange());
  signedIn.onChange(follow);
  // With more, a script that somebody has left in a tab would have the next person wait for their first try.
  const signIns = new Pace(FREE_TRIES - 1, Infinity);
  // Else somebody could find out the owner's password: whoever registers with their address has to know it.
  const registrations = new Pace(10, 60_000);
  const pages = await servePages(environment.isDevelopment);
  /** The password of the latest registration, which ends with a code alone. */
  let registered: string | undefined;
  const webServer = await startWebServer({
    bridge,
    cloud: apiBaseUrl,
    guard: {
      async allow({ needs, registers, signsIn }, page, typed) {
        if (!bridge.isLoadedFor(page)) throw new Error(LOAD_ANEW);
        if (signsIn && !registers && bridge.isTab(page) && !signIns.allows(page))
          throw new Error('You have tried to sign in several times. Load this page anew, then try again.');
        // They could try out the owner's password, or take the place of an account that the tills haven't sent anything to yet.
        if (signsIn && bridge.shift.isSomebodyIn) throw new Error(SOMEBODY_IS_IN);
        if (registers && !registrations.allows())
          throw new Error('That was tried too often. Wait a minute, then try again.');
        await assertAllowed(signedIn, [needs]);
        if (!signsIn) return;
        registered = registers ? (typed.password ?? registered) : undefined;
      },
      check: () => checkService(apiBaseUrl),
      tillKey: async () =>
        // Without the protected storage, the tries here count among all others.
        readTillKey({ secrets, newOwnKey: cloud?.newTillKey }, await signedIn.cloudBooks()).catch(() => undefined),
      async takeAnswer(answer, page, typed) {
        const password = typed.password ?? registered;
        // While shops are exchanged, nobody can tell whose data is here.
        await bridge.untilFree();
        const person = acceptedIn(answer)?.user;
        // Also before a registration gets its code: its account would keep the owner from making theirs.
        const books = { dataFolder, owner: await signedIn.owner(), isStaffed: await isStaffed(dataFolder, getDb) };
        await assertOwnersPassword(books, person ?? typed, password);
        await signedIn.takeAnswer(answer, page);
        if (person) {
          registered = undefined;
          await noteOwner(dataFolder, person, password).catch((error: unknown) =>
            log.warn({ err: error }, "The owner's sign-in could not be noted"),
          );
        }
        await tellSettingsSecrets(bridge, secrets, signedIn).catch((error: unknown) =>
          log.warn({ err: error }, 'The passwords of the settings could not be read'),
        );
        if (bridge.isLoadedFor(page)) return tokens.hide(answer);
        // Meanwhile it has gone, or another one has taken its place. With somebody in, their browser would stand outside.
        await signOut();
        throw new Error(LOAD_ANEW);
      },
      tokenOf: tokens.tokenOf,
      apiKey: environment.apiKey,
    },
    clock: systemClock,
    log,
    colours: () => settings.getSettings().appearance.themeMode,
    framed: previewUrlsOf(environment.outside),
    ...pages,
  });
  onQuit(() => webServer.close());

  // Else a script that somebody has left at the sign-in screen goes on all night. Whoever is in may remind hundreds at once.
  const linksBeforeSignIn = new Pace(5, Infinity);
  let linkOpenedAt = -Infinity;
  const openLink = async (url: string): Promise<void> => {
    if (!bridge.shift.isSomebodyIn && !linksBeforeSignIn.allows(bridge.shift.name))
      throw new Error('TAVO has opened several pages since the last sign-out. Sign in first, or start TAVO again.');
    linkOpenedAt = systemClock.now();
    await openExternal(url);
  };
  const { desktop, whyNone } = openDesktop({
    dataFolder,
    origin: webServer.origin,
    server: webServer.server,
    mayInspect: environment.isDevelopment,
    onLink: (url) =>
      void openLink(url).catch((error: unknown) => log.warn({ err: error }, 'The link could not be opened')),
  });
  onQuit(() => desktop?.close());

  const erp = new ErpService(getDb, bridge, log);
  await followRole(erp, signedIn);
  const reminders = openReminders({
    dataFolder,
    clock: systemClock,
    showNotification: (title, body) => showNotification({ title, body }),
    log,
  });
  const usage = openUsageEvents({
    exec: erp.executor,
    settings,
    clock: systemClock,
    collector: collectorOf(environment, apiBaseUrl),
    checkService,
    log,
  });
  const backups = openBackups({ dataFolder, appVersion: version, settings, getDb, log, secrets });
  const uploads = openUploads(dataFolder);
  const updates = openUpdates({
    client: createUpdateClient({
      currentVersion: version,
      publicKey: environment.updates.publicKey,
      folder: join(dataFolder, 'updates'),
    }),
    currentVersion: version,
    feed: environment.updates.feed,
    buildKind: environment.updates.buildKind,
    clock: systemClock,
    log,
    createBackup: () => backups.createBackup('pre-update'),
    quit: () => void quit(),
  });
  onQuit(() => (updates.isInstallingUpdate() ? undefined : usage.flushAnalyticsBestEffort()));

  const drafts = await openDrafts(dataFolder, bridge, log);
  onQuit(drafts.flush);
  erp.onReset(async () => drafts.clear());
  // A sale whose window was closed waits for the next one.
  const isSaleOpen = (): boolean => updates.hasActiveSaleAnywhere() || drafts.hasAny();
  const sync = openSync({
    erp,
    settings,
    log,
    addresses: { ...environment, apiBaseUrl, cloudApiKey: environment.apiKey || environment.cloudApiKey },
    deviceId,
    images: sharedImages(imagesDir(dataFolder), log),
    readPassword: (name) => readStaffPassword(secrets, name),
    steps: SYNC_STEPS,
    isSaleOpen,
    secrets,
    newOwnKey: cloud?.newTillKey,
    hasOtherTills,
    tellSettings: () => void tellSettings(bridge, settings, signedIn),
    send: callService,
  });
  onClockSet(systemClock, (minutes, switchedOn) => {
    log.info(`The computer's clock was put forward by ${minutes} minutes`);
    erp
      .changeInBackground((exec) => followClock(exec, switchedOn, minutes))
      .catch((error: unknown) => log.warn({ err: error }, 'What was done before keeps the times of the old clock'));
  });
  const staff = openStaff({ erp, engine: sync.engine, secrets, log });
  onQuit(() => sync.engine.stop().then(staff.settled));

  const backupSchedule = openBackupSchedule({
    backups,
    areBooksHere: () => areBooksHere(getDb),
    clock: systemClock,
    log,
  });
  const findMissingCopy = openCopies({
    backups,
    schedule: backupSchedule,
    exec: erp.executor,
    sharedUntil: async () => (hasOtherTills && (await isOnOtherComputer(apiBaseUrl)) ? sync.sharedUntil() : null),
    maySeeBackups: () => isAllowed(signedIn, [['sync.view']]),
    clock: systemClock,
  });
  const restore = openRestore({
    dataFolder,
    backups,
    settings,
    erp,
    log,
    isSaleOpen: updates.hasActiveSaleAnywhere,
    may: async () => ({
      setUp: await isAllowed(signedIn, [['settings.edit']]),
      doAll: await isAllowed(signedIn, ALL_RIGHTS),
      isOwner: await isAllowed(signedIn, ['owner']),
    }),
    drafts,
    syncBefore: () => sync.engine.syncOnceMore(SYNC_BEFORE_RESTORE_MS),
    endSync: (reason) => sync.engine.endCycle(reason),
    hasOtherTills,
  });
  onQuit(async () => {
    backupSchedule.stop();
    await backups.stop();
    await uploads.removeAll();
  });

  const openExchanged = (): Promise<string> => {
    startDatabase(dataFolder, log);
    return nameBooks(log);
  };
  const printPages = openPrintPages(dataFolder, systemClock);
  onQuit(() => printPages.close());
  const { shopWindows, missingReceipts, reinstallMenu, reportsDone, isAsked } = registerAllIpc(bridge, {
    dataFolder,
    log,
    deployment: deploymentOf(environment, apiBaseUrl),
    desktop,
    origin: webServer.origin,
    invite: webServer.invite,
    giveUp: (reason) => {
      console.error(reason);
      // The dialog may stay open for long, and without it nobody would learn why the windows are gone.
      void dialogs
        .showError('TAVO has ended', reason)
        .catch(() => undefined)
        .then(() => quit(1));
    },
    showNotification,
    openLink,
    printPages,
    database: { get: getDb, close: closeDatabase, open: openExchanged },
    settings,
    secrets,
    shortcuts: openShortcuts(dataFolder),
    reminders,
    erp,
    drafts,
    sync,
    staff,
    signedIn,
    signOut,
    async farewell() {
      const left = await farewell();
      const isNew = systemClock.now() - linkOpenedAt < SHOWS_WITHIN_MS;
      return left && { ...left, why: left.why ?? (isNew ? BROWSER_OPENED : undefined) };
    },
    askService,
    tokens,
    usage,
    updates,
    googleAuth: openGoogleAuth({ ...environment.google, openInBrowser: openLink, clock: systemClock, log }),
    email: openEmail({ dataFolder, secrets, log }),
    backup: {
      ...{ backups, schedule: backupSchedule, restore, uploads, findMissingCopy },
      relaunch: () => void systemClock.after(UNTIL_ANSWERED_MS, relaunch),
    },
  });

  onQuit(missingReceipts.finish);
  // An authority that doesn't answer keeps nobody from closing the program.
  onQuit(async () => void (await isDoneWithin(REPORTED_WITHIN_MS, reportsDone())));
  // Another shop must not be told of this one's.
  erp.onReset(missingReceipts.clear);

  reminders.initReminders().catch((error: unknown) => log.error({ err: error }, 'The reminders could not be set'));
  usage.startAnalyticsScheduler();
  updates.startAutoUpdateScheduler();
  backupSchedule.armScheduler(backups.getBackupSettings());
  reinstallMenu().catch((error: unknown) => log.error({ err: error }, 'The shortcuts could not be read'));

  // On a Mac too: the program has no icon in the dock, by which to open a window again.
  desktop?.onAllClosed(() => void quit());
  const show = async (): Promise<void> => {
    let why = whyNone;
    if (desktop) {
      try {
        return await shopWindows.comeForward();
      } catch (error) {
        log.error({ err: error }, 'The window did not open');
        why = "TAVO's window didn't open. Start TAVO again; if that doesn't help, restart the computer.";
      }
    }
    // Another user can keep the window from opening, and take the address as soon as the program ends.
    const where = 'Only where nobody else has a user account on this computer, open TAVO in a browser here';
    // Not to the log: anyone who reads the address is let in.
    console.log(`${why} ${where}: ${webServer.inviteBrowser()}`.trim());
  };
  // Whoever is remembered from an earlier run may have been dismissed since. Without an answer the shop opens all the same.
  await isDoneWithin(ASKED_WITHIN_MS, isAsked);
  await show();
  comeForward = () => void show();
  // Who starts the program while it quits wants it to start again, not the window that is about to close.
  onQuit(() => instance.stopAnswering());
  // An update starts the program again, and its pages say so until then.
  onQuit((isForGood) => void (isForGood && !updates.isInstallingUpdate() && bridge.push('window:ended', null)));

  return 'running';
}

/** Answers by which name pages know the books. Damaged ones have none. */
const nameBooks = (log: Log): Promise<string> =>
  nameOfBooks(createExecutor(getDb)).catch((error: unknown) => {
    log.warn({ err: error }, 'The books could not be named');
    return '';
  });

/** Makes this run the only one on the folder, and finds out whether that can be written. */
async function claimFolder(
  dataFolder: string,
  onSecondStart: () => void,
): Promise<OnlyInstance | undefined | 'refused'> {
  try {
    await prepareDataFolder(dataFolder);
    return await becomeOnlyInstance(dataFolder, onSecondStart);
  } catch (error) {
    const refusal = explainRefusal(error, databasePath(dataFolder));
    if (refusal === error) throw error;
    console.error(messageOf(refusal));
    await showDatabaseError(refusal);
    return 'refused';
  }
}

/** Returns false when the shop's database can't be opened. The user has then been told why. */
async function openBooks(dataFolder: string, log: Log): Promise<boolean> {
  try {
    await moveShops(dataFolder)
      .then(() => putPreparedInPlace(dataFolder))
      .catch((error: unknown) => {
        throw explainRefusal(error, databasePath(dataFolder));
      });
    startDatabase(dataFolder, log);
    return true;
  } catch (error) {
    log.error({ err: error }, 'Database init/migration failed — app cannot continue');
    await showDatabaseError(error);
    return false;
  }
}

const showDatabaseError = (error: unknown): Promise<void> =>
  dialogs.showError(
    'Database error',
    `TAVO could not open or migrate its local database and cannot continue.\n\n${messageOf(error)}`,
  );

/** Who is signed in on this computer, and what pages are shown of it. */
async function openAccount(
  dataFolder: string,
  secrets: Secrets,
  log: Log,
): Promise<{ signedIn: SignedIn; tokens: Tokens }> {
  await finishExchange(dataFolder, secrets).catch((error: unknown) =>
    log.error({ err: error }, "The passwords of another shop are still in this one's place"),
  );
  const device: Parameters<typeof openSignedIn>[1] = {
    read: () => readShop(dataFolder),
    write: (owner) => noteShop(dataFolder, owner),
    noteStaff: () => noteStaff(dataFolder, true),
    untoldChangeOf: (staffId, told) => untoldChangeOf(createExecutor(getDb), staffId, told),
  };
  const signedIn = openSignedIn(secrets, device, log);
  return { signedIn, tokens: openTokens(secrets, signedIn) };
}

/** The line to the pages. What a call fails with goes to the log, and to its page as a sentence for the user. */
const openBridge = (log: Log): BridgeServer =>
  new BridgeServer((error, channel) => {
    if (error instanceof NumberTakenError)
      log.info(`The number ${error.number} was already taken, so its document needs another one`);
    else log.warn({ err: error }, `${channel} failed`);
    return explain(error);
  });

/** The program's own windows. A computer without a browser or a display has none, and `whyNone` says so. */
function openDesktop({
  dataFolder,
  ...options
}: { dataFolder: string } & Pick<Parameters<typeof openWindows>[0], 'origin' | 'server' | 'mayInspect' | 'onLink'>): {
  desktop?: AppWindows;
  whyNone: string;
} {
  const { executablePath, reason = '' } = findBrowser('windows');
  if (!executablePath) return { whyNone: reason };
  const desktop = openWindows({
    ...options,
    emptyPage: EMPTY_PAGE,
    profileFolder: join(dataFolder, 'browser'),
    executablePath,
    appId: APP_ID,
  });
  return { desktop, whyNone: reason };
}
