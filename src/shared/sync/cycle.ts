import { messageOf } from '#basics/errors';
import { ApiError, NoAnswer } from '../apiError';
import type { ErpExecutor } from '../db/executor';
import type { Credentials } from './client';
import { CycleEnded, detailsOf, type Cursors, type RequestOptions, type SyncRun } from './run';
import { SIGN_IN_ENDED, type SyncSession } from './status';

/** The program that the sync runs in, as far as the sync needs it. */
export interface SyncDevice extends Cursors {
  /** Answers as `apiFetch` does, and gives up when the signal says so. */
  request(session: SyncSession, path: string, options: RequestOptions, signal: AbortSignal): Promise<unknown>;
  inTurn<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T>;
  credentialsOf(session: SyncSession): Credentials;
  deviceId: string;
  series: Pick<SyncRun, 'getSeries' | 'setSeries' | 'isAlone'>;
  images: Pick<SyncRun, 'readImage' | 'hasImage' | 'keepImage'>;
  readPassword: SyncRun['readPassword'];
  /** Has every list pulled from its beginning. */
  clearCursors(): Promise<void>;
  log: SyncRun['log'];
  /** Runs when the service refuses the session's token. */
  onSignInEnded?(session: SyncSession): void;
  /** The sentence that a person reads of a failure. */
  explain(error: unknown): string;
}

export type Phase = 'feed' | 'push' | 'pull';

/** After this many calls in a row without an answer the cycle ends. Thousands of timeouts may follow. */
const MOST_UNANSWERED = 3;

/** One run of feed, push and pull for one session. Once ended, it neither calls the cloud nor writes to the books. */
export class Cycle {
  phase: Phase = 'feed';
  /** The first thing that went wrong, as a sentence. */
  failure: string | null = null;
  readonly run: SyncRun;
  private readonly ending = new AbortController();
  private unanswered = 0;

  constructor(
    readonly session: SyncSession,
    private readonly device: SyncDevice,
  ) {
    this.run = {
      request: (path, options = {}) => this.request(path, options),
      inTurn: (work) =>
        // While this waited in the queue, the cycle may have been ended, and the books emptied for another shop.
        device.inTurn(async (exec) => {
          this.assertGoing();
          return work(exec);
        }),
      isOwnService: Boolean(session.cloudBooks),
      deviceId: device.deviceId,
      baseUrl: device.credentialsOf(session).baseUrl,
      ...device.images,
      ...device.series,
      readPassword: device.readPassword,
      getCursor: (entity) => device.getCursor(entity),
      setCursor: async (entity, value) => {
        this.assertGoing();
        if (device.getCursor(entity) !== value) await device.setCursor(entity, value);
      },
      unlisted: new Set(),
      log: device.log,
      failed: (step, error, line) => {
        if (error instanceof CycleEnded) throw error;
        this.note(step, error, line);
      },
    };
  }

  get isEnded(): boolean {
    return this.ending.signal.aborted;
  }

  /** Ends the cycle before its next call or write. The reason is a sentence for the user. */
  end(reason: string): void {
    this.ending.abort(new CycleEnded(reason));
  }

  note(step: string, error: unknown, line = `sync: ${step} failed: ${detailsOf(error)}`): void {
    this.device.log.warn(line);
    this.show(error);
  }

  /** Has the status show the error, unless it has an earlier one to show. */
  show(error: unknown): void {
    const sentence = this.device.explain(error);
    this.failure ??= this.phase === 'push' ? sentence : `Pull failed: ${sentence}`;
  }

  private assertGoing(): void {
    this.ending.signal.throwIfAborted();
  }

  private async request(path: string, options: RequestOptions): Promise<unknown> {
    this.assertGoing();
    const call = `sync: ${options.method ?? 'GET'} ${path}`;
    try {
      const answer = await this.device.request(this.session, path, options, this.ending.signal);
      this.unanswered = 0;
      this.device.log.info(call);
      return answer;
    } catch (error) {
      const isUnanswered = error instanceof NoAnswer;
      this.unanswered = isUnanswered ? this.unanswered + 1 : 0;
      if (this.unanswered === MOST_UNANSWERED) this.end(messageOf(error));
      if (error instanceof ApiError && !isUnanswered) {
        this.device.log.warn(`${call} answered ${error.status}`);
        if (error.status === 401) {
          this.end(SIGN_IN_ENDED);
          this.device.onSignInEnded?.(this.session);
        }
      }
      this.assertGoing();
      throw error;
    }
  }
}
