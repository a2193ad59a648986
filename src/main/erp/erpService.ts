import type { Database } from 'better-sqlite3';
import type { AreaHandlers } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { ErpExecutor } from '#shared/db/executor';
import type { ErpDelta } from '#shared/erp/delta';
import type { HistoryTable } from '#shared/erp/history';
import { readHistoryChange, readMasterChanges } from '#shared/erp/read/changes';
import { HISTORY_READINGS, keyAfter, keysOfHistory, type HistorySlice } from '#shared/erp/read/history';
import { statementsOf, type Keys } from '#shared/erp/read/reading';
import { largestSaleNumber } from '#shared/erp/read/saleNumbers';
import { resetAll } from '#shared/erp/reset';
import { applyWrite } from '#shared/erp/write/applyWrite';
import { isStoredWrite } from '#shared/erp/write/storedWrites';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { systemClock, type Clock } from '../clock/clock';
import { createExecutor, type HostExecutor } from '../db/executor';
import { withOneCommit } from '../db/oneCommit';
import type { Log } from '../log';
import { logItemDeletion, logItemToDelete } from './itemDeletionLog';
import { takeTouched, watchRecords } from './touchedRecords';

/** From Save until the receipt is on its way. */
const SALE_TAKES_MS = 250;

/**
 * Serves the books to the screens: the master data at first, the history in slices, and after each change what it
 * changed. It keeps none of them, so its memory and the length of a turn don't grow with the shop.
 */
export class ErpService {
  readonly executor: HostExecutor;
  /** The connection of which every change is told. None while the pages have to start afresh. */
  private followed: Database | null = null;
  // Starts from the clock, so that a page left over from an earlier run of the host is never taken to be up to date.
  private revision = Date.now();
  private lastTurn: Promise<unknown> = Promise.resolve();
  private lastSlice: Promise<unknown> = Promise.resolve();
  /** Resolves when the latest sale has had its time. */
  private sale: Promise<void> = Promise.resolve();
  private readonly resetListeners: (() => Promise<void>)[] = [];

  constructor(
    private readonly getDb: () => Database,
    private readonly bridge: Pick<BridgeServer, 'pushExcept'>,
    private readonly log: Pick<Log, 'info' | 'warn' | 'error'>,
    private readonly clock: Clock = systemClock,
  ) {
    this.executor = createExecutor(getDb);
  }

  readonly handlers: AreaHandlers<'erp', Caller> = {
    // A page that names the revision it holds gets only what has changed since.
    hydrate: (caller, known) =>
      this.inTurn(async () => {
        const before = this.revision;
        const delta = await this.publish(caller);
        if (delta.follows === null || known === before) return delta;
        return { revision: this.revision, follows: null, changes: await readMasterChanges(this.executor) };
      }),
    historyKeys: (_caller, part) => this.inTurn(() => keysOfHistory(this.executor, part)),
    historySlice: (_caller, table, keys) => {
      const inItsTurn = () => this.inTurn(() => this.readSlice(table, keys));
      // A checkout waits for the few records that it names.
      return 'to' in keys ? this.inBackground(inItsTurn) : inItsTurn();
    },
    largestSaleNumber: (_caller, prefix) => {
      // Save was pressed: the write and the receipt are about to follow.
      this.sale = new Promise((resolve) => this.clock.at(this.clock.now() + SALE_TAKES_MS, () => resolve()));
      return this.inTurn(() => largestSaleNumber(this.executor, prefix));
    },
    write: (caller, op, createdBy, writeId) => this.inTurn(() => this.write(caller, op, createdBy, writeId)),
    isStored: (_caller, writeId) => this.inTurn(() => isStoredWrite(this.executor, writeId)),
    reset: (caller) => this.inTurn(() => this.reset(caller)),
  };

  /** Runs in the turn that empties the books, before it does. If it fails, they stay. */
  onReset(listener: () => Promise<void>): void {
    this.resetListeners.push(listener);
  }

  /** Empties the books, unless a last look at them finds a reason not to, which it answers. */
  resetUnless<Reason>(look: (exec: ErpExecutor) => Promise<Reason | undefined>): Promise<Reason | undefined> {
    return this.inTurn(async () => {
      const reason = await look(this.executor);
      if (reason === undefined) await this.reset();
      return reason;
    });
  }

  /** Runs a turn that nobody at the till waits for, and tells every screen what it changed. */
  changeInBackground<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T> {
    const change = () => withOneCommit(this.getDb(), this.executor, work).finally(() => this.publish());
    return this.inBackground(() => this.inTurn(change));
  }

  /**
   * Tells every screen what has changed. Whoever wrote to the database by another way than a screen's write calls this.
   */
  async broadcast(): Promise<void> {
    await this.inTurn(() => this.publish());
  }

  /**
   * Runs work that nothing else of the books may come between: what it reads still holds when it writes. The next turn
   * waits until the answer to this one is on its way, so that every page hears of changes in their order.
   */
  inTurn<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.lastTurn.then(work);
    this.lastTurn = turn.then(nextRound, nextRound);
    return turn;
  }

  /** Runs the slices of a load or a sync one by one and not during a sale, which so never waits for more than one of them. */
  private inBackground<T>(work: () => Promise<T>): Promise<T> {
    const slice = this.lastSlice.then(() => this.sale).then(work);
    this.lastSlice = slice.then(nextRound, nextRound);
    return slice;
  }

  private async reset(caller?: Caller): Promise<ErpDelta> {
    for (const listener of this.resetListeners) await listener();
    await resetAll(this.executor);
    this.followed = null;
    return this.publish(caller);
  }

  private async write(caller: Caller, op: ErpWriteOp, createdBy?: number, writeId?: string): Promise<ErpDelta> {
    try {
      if (op.kind === 'deleteItem') await logItemToDelete(this.executor, this.log, op.id);
      await applyWrite(this.executor, op, createdBy, writeId);
    } catch (error) {
      this.log.error({ err: error }, `erp: write failed for op.kind=${op.kind}`);
      throw error;
    }
    try {
      if (op.kind === 'deleteItem') await logItemDeletion(this.executor, this.log, op.id);
      return await this.publish(caller);
    } catch (error) {
      // It is stored. A cashier who hears of a failure would sell the same again.
      this.log.error({ err: error }, `erp: op.kind=${op.kind} is stored, but the books could not be read after it`);
      return this.missedChange();
    }
  }

  /** Follows a revision that no page holds, so that whoever gets it reads the books again. */
  private missedChange(): ErpDelta {
    this.revision += 2;
    return { revision: this.revision, follows: this.revision - 1, changes: {} };
  }

  /** Answers what has changed since the last time, and pushes it to every page but the one that gets the answer. */
  private async publish(answered?: Caller): Promise<ErpDelta> {
    const before = this.revision;
    const delta = await this.readChanges();
    if (this.revision !== before) this.bridge.pushExcept(answered, 'erp:changed', delta);
    return delta;
  }

  private async readChanges(): Promise<ErpDelta> {
    const db = this.getDb();
    // Not the first time, after a reset, nor after a backup was restored.
    const isFollowed = this.followed === db;
    if (!isFollowed) watchRecords(db);
    const touched = takeTouched(db);
    const follows = this.revision;
    if (isFollowed && touched?.size === 0) return { revision: follows, follows, changes: {} };

    // If reading fails, what was touched is lost; the next time the pages start afresh.
    this.followed = null;
    const told =
      isFollowed && touched
        ? {
            follows,
            changes: await readMasterChanges(this.executor, touched),
            history: await readHistoryChange(this.executor, touched),
          }
        : { follows: null, changes: await readMasterChanges(this.executor) };
    this.followed = db;
    return { revision: ++this.revision, ...told };
  }

  private async readSlice(table: HistoryTable, keys: Keys): Promise<HistorySlice> {
    if (!Object.hasOwn(HISTORY_READINGS, table)) throw new Error('The books have no such history.');
    // A page hears of other books, or of any change, before it gets rows that show it.
    await this.publish();
    const statements = statementsOf(HISTORY_READINGS[table], keys);
    return {
      rows: statements.map(({ sql, params }) => this.executor.queryPacked(sql, params)),
      next: 'to' in keys ? await keyAfter(this.executor, table, keys.to) : undefined,
    };
  }
}

const nextRound = () => new Promise((resolve) => setImmediate(resolve));
