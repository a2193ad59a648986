import type { Database } from 'better-sqlite3';
import type { AreaHandlers } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { ErpExecutor } from '#shared/db/executor';
import type { ErpDelta } from '#shared/erp/delta';
import { resetAll } from '#shared/erp/reset';
import { applyWrite } from '#shared/erp/write/applyWrite';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { createExecutor } from '../db/executor';
import type { Log } from '../log';
import { logItemDeletion, logItemToDelete } from './itemDeletionLog';
import { KeptBooks } from './keptBooks';
import { takeTouched, watchRecords } from './touchedRecords';

/** With more changed records than this, reading everything afresh is quicker. */
const MANY_RECORDS = 20_000;

/** Serves the books to the screens: the whole at first, and after each change what it changed. */
export class ErpService {
  readonly executor: ErpExecutor;
  private watched: Database | null = null;
  private kept: KeptBooks | null = null;
  // Starts from the clock, so that a page left over from an earlier run of the host is never taken to be up to date.
  private revision = Date.now();
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly getDb: () => Database,
    private readonly bridge: Pick<BridgeServer, 'pushExcept'>,
    private readonly log: Pick<Log, 'info' | 'warn' | 'error'>,
  ) {
    this.executor = createExecutor(getDb);
  }

  readonly handlers: AreaHandlers<'erp', Caller> = {
    // A page that names the revision it holds gets only what has changed since.
    hydrate: (caller, known) =>
      this.inTurn(async () => {
        const before = this.revision;
        const delta = await this.publish(caller);
        if (delta.follows === null || known === before || !this.kept) return delta;
        return { revision: this.revision, follows: null, changes: this.kept.whole() };
      }),
    write: (caller, op, createdBy) => this.inTurn(() => this.write(caller, op, createdBy)),
    reset: (caller) =>
      this.inTurn(async () => {
        await resetAll(this.executor);
        this.kept = null;
        return this.publish(caller);
      }),
  };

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

  private async write(caller: Caller, op: ErpWriteOp, createdBy?: number): Promise<ErpDelta> {
    try {
      if (op.kind === 'deleteItem') await logItemToDelete(this.executor, this.log, op.id);
      await applyWrite(this.executor, op, createdBy);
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
    if (this.watched !== db) {
      // The first time, or after a backup was restored.
      watchRecords(db);
      this.watched = db;
      this.kept = null;
    }
    const touched = takeTouched(db);
    let touchedCount = 0;
    for (const keys of touched.values()) touchedCount += keys.length;
    const kept = touchedCount > MANY_RECORDS ? null : this.kept;
    // If reading fails, what is kept can't be trusted; the next time everything is read again.
    this.kept = null;
    const now = kept ?? new KeptBooks();
    const changes = await now.update(this.executor, kept ? touched : undefined);
    this.kept = now;
    const follows = kept && this.revision;
    if (changes || !kept) this.revision++;
    return { revision: this.revision, follows, changes: changes ?? {} };
  }
}

const nextRound = () => new Promise((resolve) => setImmediate(resolve));
