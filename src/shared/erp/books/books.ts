import { SerialQueue } from '#basics/serialQueue';
import type { ErpExecutor } from '../../db/executor';
import type { ErpDelta } from '../delta';
import type { HistoryTable } from '../history';
import { readHistoryChange, readMasterChanges } from '../read/changes';
import {
  HISTORY_READINGS,
  keyAfter,
  keysOfHistory,
  type HistoryKeys,
  type HistoryPart,
  type HistorySlice,
} from '../read/history';
import { statementsOf, type Keys, type PackedRows } from '../read/reading';
import { largestSaleNumber } from '../read/saleNumbers';
import { resetAll } from '../reset';
import { applyWrite } from '../write/applyWrite';
import { isStoredWrite } from '../write/storedWrites';
import type { ErpWriteOp } from '../writeOp';
import type { BooksExecutor } from './executor';
import { stopWatching, takeTouched, watchRecords } from './touchedRecords';

/** From Save until the receipt is on its way. */
const SALE_TAKES_MS = 250;

interface BooksOptions<Page> {
  executor: BooksExecutor;
  /** Brings a change to every page but the one that gets it as its answer. */
  tell(delta: ErpDelta, answered: Page | undefined): void;
  /** Resolves when the answers given so far are on their way. */
  answersSent(): Promise<void>;
  pause(ms: number): Promise<void>;
  logFailure(error: unknown, text: string): void;
  /** Stores a write in the place of `applyWrite`. */
  store?: typeof applyWrite;
}

/**
 * Serves the books to the screens: the master data at first, the history in slices, and after each change what it
 * changed. It keeps none of them, so its memory and the length of a turn don't grow with the shop.
 */
export class Books<Page = never> {
  readonly executor: BooksExecutor;
  /** The connection of which every change is told. None while the pages have to start afresh. */
  private followed: object | null = null;
  // Starts from the clock, so that a page left over from an earlier run is never taken to be up to date.
  private revision = Date.now();
  private readonly turns: SerialQueue;
  private readonly backgroundWork: SerialQueue;
  /** Resolves when the latest sale has had its time. */
  private sale: Promise<void> = Promise.resolve();
  private readonly resetListeners: (() => Promise<void>)[] = [];

  constructor(private readonly options: BooksOptions<Page>) {
    this.executor = options.executor;
    this.turns = new SerialQueue(options.answersSent);
    this.backgroundWork = new SerialQueue(options.answersSent);
  }

  /** All master data. A page that names the revision it holds gets only what has changed since. */
  hydrate(page?: Page, known?: number): Promise<ErpDelta> {
    return this.inTurn(async () => {
      const before = this.revision;
      const delta = await this.publish(page);
      if (delta.follows === null || known === before) return delta;
      return { revision: this.revision, follows: null, changes: await readMasterChanges(this.executor) };
    });
  }

  historyKeys(part: HistoryPart): Promise<HistoryKeys> {
    return this.inTurn(() => keysOfHistory(this.executor, part));
  }

  historySlice(table: HistoryTable, keys: Keys): Promise<HistorySlice> {
    const inItsTurn = () => this.inTurn(() => this.readSlice(table, keys));
    // A checkout waits for the few records that it names.
    return 'to' in keys ? this.inBackground(inItsTurn) : inItsTurn();
  }

  largestSaleNumber(prefix: string): Promise<number> {
    // Save was pressed: the write and the receipt are about to follow.
    this.sale = this.options.pause(SALE_TAKES_MS);
    return this.inTurn(() => largestSaleNumber(this.executor, prefix));
  }

  /** Stores a write, once however often its `writeId` comes, and answers what it changed. */
  write(op: ErpWriteOp, { page, createdBy, writeId }: WriteOptions<Page> = {}): Promise<ErpDelta> {
    return this.inTurn(async () => {
      const { store = applyWrite, logFailure } = this.options;
      try {
        await store(this.executor, op, createdBy, writeId);
      } catch (error) {
        logFailure(error, `erp: write failed for op.kind=${op.kind}`);
        throw error;
      }
      try {
        return await this.publish(page);
      } catch (error) {
        // It is stored. A cashier who hears of a failure would sell the same again.
        logFailure(error, `erp: op.kind=${op.kind} is stored, but the books could not be read after it`);
        return this.missedChange();
      }
    });
  }

  isStored(writeId: string): Promise<boolean> {
    return this.inTurn(() => isStoredWrite(this.executor, writeId));
  }

  /** Empties the books. */
  reset(page?: Page): Promise<ErpDelta> {
    return this.inTurn(() => this.empty(page));
  }

  /** Runs in the turn that empties the books, before it does. If it fails, they stay. */
  onReset(listener: () => Promise<void>): void {
    this.resetListeners.push(listener);
  }

  /** Empties the books, unless a last look at them finds a reason not to, which it answers. */
  resetUnless<Reason>(look: (exec: ErpExecutor) => Promise<Reason | undefined>): Promise<Reason | undefined> {
    return this.inTurn(async () => {
      const reason = await look(this.executor);
      if (reason === undefined) await this.empty();
      return reason;
    });
  }

  /** Runs a turn that nobody at the till waits for, and tells every screen what it changed. */
  changeInBackground<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T> {
    const change = () => this.executor.inOneCommit(work).finally(() => this.publish());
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
    return this.turns.run(work);
  }

  /** Runs the slices of a load or a sync one by one and not during a sale, which so never waits for more than one of them. */
  private inBackground<T>(work: () => Promise<T>): Promise<T> {
    return this.backgroundWork.run(async () => {
      await this.sale;
      return work();
    });
  }

  private async empty(page?: Page): Promise<ErpDelta> {
    for (const listener of this.resetListeners) await listener();
    this.followed = null;
    await stopWatching(this.executor);
    await resetAll(this.executor);
    // Else the next owner's backups would carry this shop's customers along.
    await this.executor.compact().catch((error: unknown) => {
      this.options.logFailure(error, 'erp: the books are empty, but what they held can still be found in their file');
    });
    return this.publish(page);
  }

  /** Follows a revision that no page holds, so that whoever gets it reads the books again. */
  private missedChange(): ErpDelta {
    this.revision += 2;
    return { revision: this.revision, follows: this.revision - 1, changes: {} };
  }

  /** Answers what has changed since the last time, and tells every page but the one that gets the answer. */
  private async publish(answered?: Page): Promise<ErpDelta> {
    const before = this.revision;
    const delta = await this.readChanges();
    if (this.revision !== before) this.options.tell(delta, answered);
    return delta;
  }

  private async readChanges(): Promise<ErpDelta> {
    const connection = this.executor.connection();
    // Not the first time, after a reset, nor after a backup was restored.
    const isFollowed = this.followed === connection;
    if (!isFollowed) await watchRecords(this.executor);
    const touched = await takeTouched(this.executor);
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
    this.followed = connection;
    return { revision: ++this.revision, ...told };
  }

  private async readSlice(table: HistoryTable, keys: Keys): Promise<HistorySlice> {
    if (!Object.hasOwn(HISTORY_READINGS, table)) throw new Error('The books have no such history.');
    // A page hears of other books, or of any change, before it gets rows that show it.
    await this.publish();
    const rows: PackedRows[] = [];
    for (const { sql, params } of statementsOf(HISTORY_READINGS[table], keys))
      rows.push(await this.executor.queryPacked(sql, params));
    return { rows, next: 'to' in keys ? await keyAfter(this.executor, table, keys.to) : undefined };
  }
}

interface WriteOptions<Page> {
  /** Who asks, and gets the answer. */
  page?: Page;
  createdBy?: number | undefined;
  writeId?: string | undefined;
}
