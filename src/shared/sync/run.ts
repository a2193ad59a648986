// All that the steps of one sync cycle (feed, push and pull) may use of the program around them.
import { messageOf } from '#basics/errors';
import { ApiError } from '../apiError';
import type { ErpExecutor } from '../db/executor';
import type { TableName } from '../db/rows';

export interface RequestOptions {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  body?: unknown;
}

export interface SyncRun extends Cursors {
  /** Calls the cloud and answers its JSON. A status outside 2xx throws an `ApiError`. Never call it in a turn. */
  request(path: string, options?: RequestOptions): Promise<unknown>;
  /** Runs work with no other write between, and tells the screens. It takes a page of rows at most, as tills wait. */
  inTurn<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T>;
  /** Whether the service is TAVO's own, which shares the whole books. */
  readonly isOwnService: boolean;
  /** Tells this installation from the shop's other tills. */
  readonly deviceId: string;
  /** The series in which this computer numbers its documents; undefined until a service has given it one. */
  getSeries(): string | undefined;
  setSeries(series: string): Promise<void>;
  /** Whether no other till can reach the service. */
  readonly isAlone?: boolean;
  /** The cloud's address, which the paths of its pictures are relative to. */
  readonly baseUrl: string;
  /** A stored picture as a data URL, or null when there is no such file. */
  readImage(reference: string): Promise<string | null>;
  hasImage(reference: string): Promise<boolean>;
  /** Stores a picture of another till under the name that it has there. */
  keepImage(reference: string, dataUrl: string): Promise<void>;
  /** The password that waits in the protected storage under this name, or null. */
  readPassword(name: string): Promise<string | null>;
  /** The pull adds the tables whose list this cloud service doesn't offer. */
  readonly unlisted: Set<TableName>;
  readonly log: Record<'info' | 'warn' | 'error', (message: string) => void>;
  /** Notes that a row or a step failed, and lets the cycle go on, but for a `CycleEnded`. `line` is for the log. */
  failed(step: string, error: unknown, line?: string): void;
}

/** How far each list of the cloud has been pulled. */
export interface Cursors {
  getCursor(entity: string): string | null;
  /** Null starts the list from its beginning. */
  setCursor(entity: string, value: string | null): Promise<void>;
}

/** A route that the cloud hasn't built yet. Its step is skipped without an error. */
export const isUnimplementedBackendRoute = (error: unknown): boolean =>
  error instanceof ApiError && error.status === 404;

/** All that an error tells, for the log. */
export function detailsOf(error: unknown): string {
  const status = error instanceof ApiError && error.status > 0 ? ` (status ${error.status})` : '';
  const cause = error instanceof Error && error.cause !== undefined ? ` (${messageOf(error.cause)})` : '';
  return messageOf(error) + status + cause;
}

/** Thrown by `request` and `inTurn` once the cycle is over: its session has changed, or the cloud stopped answering. */
export class CycleEnded extends Error {}
