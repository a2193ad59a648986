import { SerialQueue } from '#basics/serialQueue';
import { isAny, type ErpExecutor } from '../../db/executor';
import { ROLE_FORBIDS } from '../../permissions/signedIn';
import type { LedgerSource } from '../../records/documents';
import type { TaxAuthorityStatus } from '../../records/money';
import type { TaxInvoicePayload, TaxSubmitResult } from '../../tax/invoice';
import type { ErpDelta, MasterChanges } from '../delta';
import type { HistoryTable } from '../history';
import type { Touched } from '../read/columns';
import { openQuotes } from '../read/documents';
import {
  HISTORY_READINGS,
  keyAfter,
  keysOfHistory,
  readHistoryChange,
  type HistoryKeys,
  type HistoryPart,
  type HistorySlice,
} from '../read/history';
import { LINES_OF, itemNamesOf } from '../read/itemNames';
import { countNaming, type Deletable } from '../read/naming';
import { readMasterChanges } from '../read/masterData';
import { READS_ALL, statementsOf, type Keys, type MayRead, type PackedRows } from '../read/reading';
import { largestSaleNumber } from '../read/saleNumbers';
import { readUnreportedSale } from '../read/unreportedSale';
import { resetAll } from '../reset';
import { applyWrite } from '../write/applyWrite';
import { NumberTakenError } from '../write/documentRows';
import { isStoredWrite } from '../write/storedWrites';
import type { ErpWriteOp } from '../writeOp';
import type { BooksExecutor } from './executor';
import { stopWatching, takeTouched, watchRecords } from './touchedRecords';

/** How long background work waits for a sale: about as long as it takes from Save until the receipt prints. */
const SALE_TAKES_MS = 250;

/** How long a sale waits to hear of the numbers that other tills have used. The answer usually comes in far less. */
const NUMBERS_TAKE_MS = 2000;

interface BooksOptions<Page> {
  executor: BooksExecutor;
  /** Sends a change to every page but `answered`, which gets it as the answer to its own request. */
  tell(delta: ErpDelta, answered: Page | undefined): void;
  /** Resolves when the answers given so far are on their way. */
  answersSent(): Promise<void>;
  pause(ms: number): Promise<void>;
  logFailure(error: unknown, text: string): void;
  /** Runs each write instead of `applyWrite`, for a host that also logs some of them. */
  store?: typeof applyWrite;
}

/** Serves the books to the screens. It keeps no copy of them, so its memory doesn't grow with the shop. */
export class Books<Page = never> {
  readonly executor: BooksExecutor;
  /** The connection whose changes have all been sent to the pages. Null when the pages have to load everything anew. */
  private followed: object | null = null;
  // Starts from the clock and by chance, so that a page left over from an earlier run is never taken to be up to date, however
  // many changes that had in no time.
  private revision = Date.now() * 1000 + Math.floor(Math.random() * 1000);
  private readonly turns: SerialQueue;
  private readonly backgroundWork: SerialQueue;
  /** Resolves `SALE_TAKES_MS` after the latest sale began. Background work waits for it. */
  private sale: Promise<void> = Promise.resolve();
  private numbersKnown: Promise<void> = Promise.resolve();
  /** The numbers of the sales that the tax authority is hearing of. */
  private readonly reporting = new Set<string>();
  private readonly resetListeners: (() => Promise<void>)[] = [];
  private mayRead = READS_ALL;

  constructor(private readonly options: BooksOptions<Page>) {
    this.executor = options.executor;
    this.turns = new SerialQueue(options.answersSent);
    this.backgroundWork = new SerialQueue(options.answersSent);
  }

  /** From now on the pages get no other records than these. They load the books anew. */
  limitTo(mayRead: MayRead): Promise<void> {
    return this.inTurn(async () => {
      this.mayRead = mayRead;
      this.options.tell(this.missedChange(), undefined);
    });
  }

  /** All master data. A page that names the revision it holds gets only what has changed since. */
  hydrate(page?: Page, known?: number): Promise<ErpDelta> {
    return this.inTurn(async () => {
      const before = this.revision;
      const delta = await this.publish(page);
      if (delta.follows === null || known === before) return delta;
      return { revision: this.revision, follows: null, changes: await this.readMasterChanges() };
    });
  }

  historyKeys(part: HistoryPart): Promise<HistoryKeys> {
    return this.inTurn(async () => {
      const keys = Object.entries(await keysOfHistory(this.executor, part));
      return Object.fromEntries(keys.filter(([table]) => this.mayRead(table as HistoryTable)));
    });
  }

  historySlice(table: HistoryTable, keys: Keys): Promise<HistorySlice> {
    const inItsTurn = () => this.inTurn(() => this.readSlice(table, keys));
    // A checkout waits for the few records that it names.
    return 'to' in keys ? this.inBackground(inItsTurn) : inItsTurn();
  }

  async largestSaleNumber(prefix: string): Promise<number> {
    await this.numbersKnown;
    // Save was pressed: the write and the receipt are about to follow.
    this.sale = this.options.pause(SALE_TAKES_MS);
    return this.inTurn(() => largestSaleNumber(this.executor, prefix));
  }

  /** Has the next sales wait for their numbers until those of other tills are known, but not for long. */
  numberSalesAfter(known: Promise<void>): void {
    this.numbersKnown = Promise.race([known, this.options.pause(NUMBERS_TAKE_MS)]);
  }

  itemNames(document: LedgerSource): Promise<string[]> {
    return this.inTurn(async () => {
      const { table, pk } = document;
      const lines = LINES_OF[table];
      const isOpen =
        table !== 'quotes' || (await isAny(this.executor, `quotes WHERE id = ? AND ${openQuotes(this.mayRead)}`, [pk]));
      if (!isOpen || (lines && !this.mayRead(lines))) throw new Error(ROLE_FORBIDS);
      return itemNamesOf(this.executor, document);
    });
  }

  countNaming(named: Deletable, id: number): Promise<number> {
    return this.inTurn(() => countNaming(this.executor, named, id));
  }

  /** Stores a write, once however often its `writeId` comes, and answers what it changed. */
  write(asked: ErpWriteOp, { page, createdBy, writeId, check }: WriteOptions<Page> = {}): Promise<ErpDelta> {
    return this.inTurn(async () => {
      const { store = applyWrite, logFailure } = this.options;
      const op = check ? await check() : asked;
      try {
        await store(this.executor, op, createdBy, writeId);
      } catch (error) {
        if (!(error instanceof NumberTakenError)) logFailure(error, `erp: write failed for op.kind=${op.kind}`);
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

  isStored(writeId: string, writer?: number): Promise<boolean> {
    return this.inTurn(() => isStoredWrite(this.executor, writeId, writer));
  }

  /** Reports a new sale to the tax authority, as a page could name another sum. Null for one reported before. */
  async reportSale(
    ref: string,
    submit: (sale: TaxInvoicePayload) => Promise<TaxSubmitResult>,
  ): Promise<TaxSubmitResult | null> {
    if (this.reporting.has(ref)) return null;
    this.reporting.add(ref);
    try {
      const sale = await this.inTurn(() => readUnreportedSale(this.executor, ref));
      if (!sale) return null;
      const note = (said: { status: TaxAuthorityStatus; invoiceNo?: string; error?: string }) =>
        this.write({ kind: 'setSaleTaxAuthorityStatus', saleRef: ref, ...said });
      // Nobody reports it a second time if the program ends before the answer. It is told also where the disk has no room for that.
      await note({ status: 'pending', error: 'No answer has come yet' }).catch(() => undefined);
      const answer = await submit(sale);
      const said = answer.ok
        ? ({ status: 'synced', invoiceNo: answer.invoiceNumber } as const)
        : ({ status: answer.mayBeReported ? 'pending' : 'failed', error: answer.error } as const);
      await note(said);
      return answer;
    } finally {
      this.reporting.delete(ref);
    }
  }

  /** Empties the books. */
  reset(page?: Page): Promise<ErpDelta> {
    return this.inTurn(() => this.empty(page));
  }

  /** Adds a step that runs before the books are emptied, with no write in between. If it fails, they stay as they are. */
  onReset(listener: () => Promise<void>): void {
    this.resetListeners.push(listener);
  }

  /** Empties the books unless `look` answers a reason not to. No write comes between the two. */
  resetUnless<Reason>(look: (exec: ErpExecutor) => Promise<Reason | undefined>): Promise<Reason | undefined> {
    return this.inTurn(async () => {
      const reason = await look(this.executor);
      if (reason === undefined) await this.empty();
      return reason;
    });
  }

  /** Runs work that nobody at the till waits for, and sends every page what it changed. */
  changeInBackground<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T> {
    const change = () => this.executor.inOneCommit(work).finally(() => this.publish());
    return this.inBackground(() => this.inTurn(change));
  }

  /** Sends every page what has changed. To be called after writing to the database by another way than `write`. */
  async broadcast(): Promise<void> {
    await this.inTurn(() => this.publish());
  }

  /** Runs work alone on the books, and the next once the answer was sent, so that pages get changes in their order. */
  inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.turns.run(work);
  }

  /** Runs the slices of a load or a sync one by one, and none during a sale. So a sale waits for one slice at most. */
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
    // Deleted rows stay in the file until then, and would be in the next owner's backups.
    await this.executor.compact().catch((error: unknown) => {
      this.options.logFailure(error, 'erp: the books are empty, but what they held can still be found in their file');
    });
    return this.publish(page);
  }

  /** A change that follows a revision which no page holds. Every page then sees that it missed one, and catches up. */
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
    // False the first time, after a reset and after a backup was restored.
    const isFollowed = this.followed === connection;
    if (!isFollowed) await watchRecords(this.executor);
    const touched = await takeTouched(this.executor);
    const follows = this.revision;
    if (isFollowed && touched?.size === 0) return { revision: follows, follows, changes: {} };

    // The notes of what was touched are gone by now. If reading fails, the pages load everything anew the next time.
    this.followed = null;
    const told =
      isFollowed && touched
        ? {
            follows,
            changes: await this.readMasterChanges(touched),
            history: await readHistoryChange(this.executor, touched, this.mayRead),
          }
        : { follows: null, changes: await this.readMasterChanges() };
    this.followed = connection;
    return { revision: ++this.revision, ...told };
  }

  private readMasterChanges(touched?: Touched): Promise<MasterChanges> {
    return readMasterChanges(this.executor, touched, this.mayRead);
  }

  private async readSlice(table: HistoryTable, keys: Keys): Promise<HistorySlice> {
    if (!this.mayRead(table)) throw new Error(ROLE_FORBIDS);
    // Changes go out first, so that no page gets rows that are newer than its revision.
    await this.publish();
    const rows: PackedRows[] = [];
    for (const { sql, params } of statementsOf(HISTORY_READINGS[table], keys, this.mayRead))
      rows.push(await this.executor.queryPacked(sql, params));
    return { rows, next: 'to' in keys ? await keyAfter(this.executor, table, keys.to) : undefined };
  }
}

interface WriteOptions<Page> {
  /** Who asks, and gets the answer. */
  page?: Page;
  createdBy?: number | undefined;
  writeId?: string | undefined;
  /** Answers what is stored, or refuses it. Until then no other write comes, so all that it has read still holds. */
  check?: () => Promise<ErpWriteOp>;
}
