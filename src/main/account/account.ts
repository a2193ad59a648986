import type { Database } from 'better-sqlite3';
import { isDoneWithin } from '#basics/isDoneWithin';
import type { BridgeServer, Caller } from '#bridge/server';
import { holdFiles } from '#platform/files';
import type { Secrets } from '#platform/secrets';
import { ApiError } from '#shared/apiError';
import type { Farewell } from '#shared/permissions/signedIn';
import { isPlainObject } from '#shared/settings/merge';
import type { SyncEngine } from '#shared/sync/engine';
import { STAFFED_PATH } from '#shared/sync/tillKey';
import type { Backups } from '../backup/backups';
import { shopsJsonFiles } from '../dataFolder';
import { assertWritable } from '../db/database';
import type { ErpService } from '../erp/erpService';
import type { MissingReceipts } from '../printing/missingReceipts';
import { tellSettingsSecrets } from '../secrets';
import type { Settings } from '../settings/settings';
import type { SignedIn } from '../staff/signedIn';
import { SALE_OPEN_ELSEWHERE } from '../staff/signOut';
import { readTillKey } from '../sync/tillKeys';
import { HalfMoved, exchangeShops, findFolderOf, followStaff, makeFolderFor } from './exchange';

export interface AccountOptions {
  dataFolder: string;
  database: {
    get(): Database;
    close(): void;
    /** Opens what now lies in the data folder, and answers the name of these books. */
    open(): Promise<string>;
  };
  /** Whether any window has a sale that isn't stored yet. */
  isSaleOpen: () => boolean;
  backups: Pick<Backups, 'replaceShop'>;
  engine: Pick<SyncEngine, 'clearSession' | 'finished' | 'beginAnew' | 'onPullCompleted'>;
  erp: Pick<ErpService, 'inTurn' | 'broadcast'>;
  secrets: Secrets;
  signedIn: SignedIn;
  settings: Pick<Settings, 'flush' | 'reload'>;
  drafts: { flush(): void; reload(): Promise<void> };
  missingReceipts: Pick<MissingReceipts, 'reload'>;
  /** Lets the host's other services begin anew with what now lies in the data folder. */
  begin(): Promise<void>;
  askService(token: string, path: string): Promise<unknown>;
  farewell(): Promise<Farewell | null>;
  /** Starts the program again. */
  relaunch(): void;
}

const BEING_EXCHANGED = 'Another shop is about to come in. Try again in a moment.';
const UNDER_WAY_MS = 30_000;
const STILL_UNDER_WAY = 'Something that was begun before still goes on, so TAVO starts again. Then sign in once more.';

/** Lets another shop in. The present one is put away whole, and comes back when its people sign in again. */
export function registerAccountIpc(bridge: BridgeServer, options: AccountOptions): void {
  const {
    dataFolder,
    database,
    isSaleOpen,
    backups,
    engine,
    erp,
    secrets,
    signedIn,
    settings,
    drafts,
    missingReceipts,
  } = options;

  const exchange = async (folder: string, page: Caller): Promise<void> => {
    settings.flush();
    drafts.flush();
    const release = await holdFiles(shopsJsonFiles(dataFolder), BEING_EXCHANGED);
    try {
      await erp.inTurn(async () => {
        database.close();
        try {
          await exchangeShops(dataFolder, folder, secrets);
        } catch (error) {
          if (error instanceof HalfMoved) options.relaunch();
          else await database.open();
          throw error;
        }
        // The page that lets the shop in shows its books by itself.
        bridge.openBooks(await database.open(), page);
      });
      // What these hold in memory must not be written into the files of the other shop.
      settings.reload();
      await drafts.reload();
      await missingReceipts.reload();
    } finally {
      release();
    }
  };

  /** Fails without an answer, which keeps the other shop out. */
  const isStaffedThere = async (): Promise<boolean> => {
    const key = await readTillKey({ secrets }, (await signedIn.owner())?.cloudBooks ?? null);
    if (key === undefined) return false;
    const answer = await options.askService(key, STAFFED_PATH).catch((error: unknown) => {
      // An earlier service doesn't know the question, and another one not the shop.
      if (error instanceof ApiError && [403, 404].includes(error.status)) return undefined;
      throw error;
    });
    return isPlainObject(answer) && answer.staffed === true;
  };

  const takeOver = async (page: Caller): Promise<void> => {
    const newcomer = await signedIn.waitingShop();
    if (!newcomer) return;
    // First, as nobody's work ends for somebody who may not come in.
    const known = await findFolderOf(newcomer, dataFolder, database.get, isStaffedThere);
    assertWritable();
    if (isSaleOpen()) throw new Error(SALE_OPEN_ELSEWHERE);
    const endSync = (): Promise<void> => {
      engine.clearSession();
      return engine.finished();
    };
    // What was asked for in the shop that goes must not be done in the one that comes.
    const { othersAreDone, release } = bridge.holdCalls('account:takeOver');
    try {
      await endSync();
      if (!(await isDoneWithin(UNDER_WAY_MS, othersAreDone))) {
        // It may go on for days, and whoever began it may have meant to keep the other shop out.
        options.relaunch();
        throw new Error(STILL_UNDER_WAY);
      }
      // One of these calls may have begun another one.
      await endSync();
      const former = [...(await secrets.all()).keys()];
      await exchange(known ?? (await makeFolderFor(newcomer, dataFolder, database.get)), page);
      await signedIn.followDevice();
      await options.begin();
      await tellSettingsSecrets(bridge, secrets, signedIn, former);
      await engine.beginAnew();
      await erp.broadcast();
    } finally {
      release();
    }
  };

  engine.onPullCompleted((_run, isWhole) => followStaff(dataFolder, database.get(), isWhole));
  // No backup may be on its way meanwhile, and a second click finds the shop there.
  bridge.register('account', {
    takeOver: (page) => backups.replaceShop(() => takeOver(page)),
    farewell: options.farewell,
  });
}
