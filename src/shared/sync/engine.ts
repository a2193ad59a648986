import { isDoneWithin } from '#basics/isDoneWithin';
import { Listeners } from '#basics/listeners';
import type { ErpExecutor } from '../db/executor';
import type { TableName } from '../db/rows';
import { linkToCloudBooks } from './cloudBooks';
import { Cycle, type Phase, type SyncDevice } from './cycle';
import { FORGET_DIFFERENCES, notedDifferences } from './books/differences';
import { CycleEnded, detailsOf, type SyncRun } from './run';
import type { SyncSession, SyncStatus } from './status';

export interface SyncSteps extends Record<Phase, (run: SyncRun) => Promise<unknown>> {
  /** Finds out in which series this till numbers its sales. Missing where sales aren't sent. */
  numberSales?(run: SyncRun): Promise<void>;
  countPending(exec: ErpExecutor): Promise<number>;
  /** Counts the rows that these steps never send. They are in no cloud, though nothing is pending. */
  countNeverSent?(exec: ErpExecutor): Promise<number>;
}

export interface EngineDevice extends SyncDevice {
  /** Has the next sale wait for its number until then, but not for long. */
  numberSalesAfter(known: Promise<void>): void;
  getProductUpdateCheckpoint(): string | null;
  /** Stores the time of a successful cycle. All changes up to `sentUpTo` have been sent; null when some are pending. */
  noteSuccess(endedAt: string, sentUpTo: string | null): void;
}

/** `isWhole` says that no step of the cycle has failed. */
type PullListener = (run: SyncRun, isWhole: boolean) => unknown;

/** `start` waits this long for the push, then answers while the cycle goes on. */
export const PUSH_WAIT_MS = 30_000;

const SESSION_CHANGED = 'The sync was stopped, because who is signed in has changed.';

const NEVER_RAN: SyncStatus = {
  running: false,
  lastRunAt: null,
  lastSuccessAt: null,
  lastError: null,
  pendingCount: 0,
  productUpdateCheckpoint: null,
  differences: [],
};

/** What the log says of an error that no row or list accounts for. */
const THREW = {
  feed: { level: 'warn', what: 'pullAndApplyDeletedTavo' },
  push: { level: 'error', what: 'startSync' },
  pull: { level: 'warn', what: 'runPullEntities' },
} as const satisfies Record<Phase, object>;

/** A cycle, and what a start waits for. Neither promise fails. */
interface Running {
  cycle: Cycle;
  pushed: Promise<void>;
  finished: Promise<void>;
}

/** A point in a cycle that others wait for. It is reached at the cycle's end at the latest. */
interface Milestone {
  reached: Promise<void>;
  reach(): void;
}

/** Runs one cycle at a time, and keeps the status that the screens show. */
export class SyncEngine {
  /** The tables whose list the cloud service didn't offer in the latest pull. */
  unlisted: ReadonlySet<TableName> = new Set();
  private status: SyncStatus = NEVER_RAN;
  private session: SyncSession | null = null;
  private running: Running | null = null;
  private readonly statusListeners = new Listeners<SyncStatus>();
  private readonly pullCompletedListeners = new Set<PullListener>();

  constructor(
    private readonly device: EngineDevice,
    private readonly steps: SyncSteps,
  ) {}

  getSyncStatus(): SyncStatus {
    return { ...this.status, bringsItems: this.status.running && !this.device.getCursor('products') };
  }

  /** Runs a cycle, or joins the one that runs for this session. Answers with `running` when the push takes long. */
  async start(next: SyncSession): Promise<SyncStatus> {
    const session = this.setSyncSession(next);
    const isJoined = this.running !== null && !this.running.cycle.isEnded;
    const { pushed, finished } = this.running && isJoined ? this.running : this.begin(session);
    if (await isDoneWithin(PUSH_WAIT_MS, pushed)) await finished;
    return this.status;
  }

  /** Runs one more cycle for whoever is signed in, and waits for its end up to this long. It never fails. */
  async syncOnceMore(patienceMs: number): Promise<void> {
    if (this.session)
      await isDoneWithin(
        patienceMs,
        this.start(this.session).then(() => undefined),
      );
  }

  clearSession(): void {
    this.session = null;
    this.endCycle(SESSION_CHANGED);
    // What failed before may name the staff, whom only some may see.
    this.status = { ...this.status, lastError: null };
  }

  async stop(): Promise<void> {
    this.endCycle('The sync was stopped, because TAVO is closing.');
    await this.finished();
  }

  /** Resolves when no cycle uses the books any more. */
  async finished(): Promise<void> {
    await this.running?.finished;
  }

  /** The books are another shop's now, and what is known of the last ones means nothing for them. */
  async beginAnew(): Promise<void> {
    this.unlisted = new Set();
    this.publishStatus(NEVER_RAN);
    await this.recount();
  }

  /** Ends the running cycle before its next call or write. The reason is a sentence. */
  endCycle(reason: string): void {
    this.running?.cycle.end(reason);
  }

  /** Counts the pending rows again. */
  async recount(): Promise<void> {
    this.publishStatus({ pendingCount: await this.device.inTurn((exec) => this.steps.countPending(exec)) });
  }

  /** The user has read what differed between the tills. */
  async forgetDifferences(): Promise<void> {
    await this.device.inTurn((exec) => exec.writeTx([FORGET_DIFFERENCES]));
    this.publishStatus({ differences: [] });
  }

  onSyncStatusChanged(listener: (status: SyncStatus) => void): () => void {
    return this.statusListeners.add(listener);
  }

  /** Runs after every pull that came to its end, also when some of its steps failed. */
  onPullCompleted(listener: PullListener): () => void {
    this.pullCompletedListeners.add(listener);
    return () => void this.pullCompletedListeners.delete(listener);
  }

  private setSyncSession(next: SyncSession): SyncSession {
    const held = this.session;
    if (held?.token !== next.token) this.clearSession();
    return (this.session = { ...next, apiKey: next.apiKey ?? held?.apiKey, baseUrl: next.baseUrl ?? held?.baseUrl });
  }

  private begin(session: SyncSession): Running {
    const cycle = new Cycle(session, this.device);
    const [numbered, pushed] = [milestone(), milestone()];
    const lacksSeries = session.cloudBooks && this.device.series.getSeries() === undefined;
    if (lacksSeries && this.steps.numberSales) this.device.numberSalesAfter(numbered.reached);
    // A cycle that was ended may still be busy with its last write.
    const earlier = this.running?.finished ?? Promise.resolve();
    const finished = earlier
      .then(() => this.runCycle(cycle, numbered, pushed))
      .finally(() => [numbered, pushed].forEach(({ reach }) => reach()));
    this.running = { cycle, pushed: pushed.reached, finished };
    this.publishStatus({ running: true, lastRunAt: new Date().toISOString() });
    return this.running;
  }

  private async runCycle(cycle: Cycle, numbered: Milestone, pushed: Milestone): Promise<void> {
    const { run, session } = cycle;
    const { log } = this.device;
    const countPending = (exec: ErpExecutor) => this.steps.countPending(exec);
    let hadWork = false;
    log.info('sync: startSync (LegacySyncFlow)');
    try {
      cycle.phase = 'push';
      const cloudBooks = session.cloudBooks ?? null;
      await run.inTurn((exec) => linkToCloudBooks(exec, cloudBooks, () => this.device.clearCursors()));
      await this.steps.numberSales?.(run);
      numbered.reach();
      hadWork = (await run.inTurn(countPending)) > 0;
      await this.runPhase(cycle, 'feed');
      await this.runPhase(cycle, 'push');
      pushed.reach();
      const { baseUrl, apiKey, token } = this.device.credentialsOf(session);
      const access = { baseUrl, apiKey: apiKey !== '', token: token !== '' };
      log.info(`sync: runPullEntities start ${JSON.stringify(access)}`);
      await this.runPhase(cycle, 'pull');
      this.unlisted = run.unlisted;
      for (const listener of [...this.pullCompletedListeners]) await listener(run, cycle.failure === null);
      log.info('sync: cycle complete (LegacySyncFlow)');
    } catch (error) {
      if (error instanceof CycleEnded) {
        // The reason why the whole cycle ended tells the user more than a row that failed before it.
        cycle.failure = null;
        cycle.note('cycle', error);
      } else this.noteThrown(cycle, error);
    }
    const pendingCount = await this.device.inTurn(countPending).catch((error: unknown) => {
      cycle.note('counting what is pending', error);
      return this.status.pendingCount;
    });
    const differences = await this.device.inTurn(notedDifferences).catch(() => this.status.differences);
    if (this.running?.cycle !== cycle) return;
    this.running = null;
    const succeeded = hadWork && cycle.failure === null && { lastSuccessAt: new Date().toISOString() };
    if (succeeded) this.device.noteSuccess(succeeded.lastSuccessAt, pendingCount === 0 ? this.status.lastRunAt : null);
    this.publishStatus({ running: false, lastError: cycle.failure, pendingCount, differences, ...succeeded });
  }

  /** A phase that fails as a whole doesn't keep the next from running. */
  private async runPhase(cycle: Cycle, phase: Phase): Promise<void> {
    cycle.phase = phase;
    await this.steps[phase](cycle.run).catch((error: unknown) => {
      if (error instanceof CycleEnded) throw error;
      this.noteThrown(cycle, error);
    });
  }

  private noteThrown(cycle: Cycle, error: unknown): void {
    const { level, what } = THREW[cycle.phase];
    this.device.log[level](`sync: ${what} threw ${detailsOf(error)}`);
    cycle.show(error);
  }

  private publishStatus(patch: Partial<SyncStatus>): void {
    this.status = { ...this.status, ...patch, productUpdateCheckpoint: this.device.getProductUpdateCheckpoint() };
    this.statusListeners.tell(this.status);
  }
}

function milestone(): Milestone {
  let reach = (): void => undefined;
  const reached = new Promise<void>((resolve) => (reach = resolve));
  return { reached, reach: () => reach() };
}
