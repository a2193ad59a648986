import { isPlainObject } from '#shared/settings/merge';
import type { CallNeed } from '#shared/permissions/needs';
import type { CloudStore } from './store';

/** The account that a call's token belongs to. */
export interface Account {
  id: number;
  username: string;
  email: string;
  phone: string;
  name: string;
  company: string;
  password: string;
  google_id: string | null;
  verified_at: number | null;
  created_at: number;
  last_login_at: number | null;
}

export type TellOwner = (title: string, text: string) => void;

/** Who calls. */
export interface Bearer {
  /** The shop's, also when one of its staff calls. */
  account: Account | undefined;
  /** The account's id; 0 for a stranger. */
  shop: number;
  /** Who of the staff calls; none when the owner does. */
  staffId: number | undefined;
  /** Whether one of the shop's tills calls, and no person. */
  isTill: boolean;
  /** Identifies the sign-in that calls. */
  caller: string;
}

export interface CloudCall extends Bearer {
  store: CloudStore;
  /** Milliseconds since the epoch; a test moves it. */
  now: number;
  /** Milliseconds since the computer was switched on. Nobody can set them. */
  uptime: number;
  /** The parts of the path that stand in place of its `:names`. */
  params: Record<string, string>;
  query: URLSearchParams;
  body: Record<string, unknown>;
  /** Where the service listens. */
  port: number;
  /** Whether only the till calls in whose process the service runs. */
  isWithin: boolean;
  /** Shows a message to whoever sits at the computer. That proves nothing about who it is. */
  tellOwner: TellOwner;
}

export interface Endpoint {
  method: 'GET' | 'POST' | 'PUT';
  path: string;
  /** Who may call it. The books belong to the shop's tills, each with its own key, whoever is signed in there. */
  needs: CallNeed | 'till';
  /** A till may call it, too, with its own key. */
  orTill?: true;
  run(call: CloudCall): unknown;
}

/** An answer that refuses the call. Field messages go to the boxes of a form. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly errors?: Record<string, string>,
  ) {
    super(message);
  }
}

/** An answer that is no JSON. */
export class Download {
  constructor(
    readonly type: string,
    readonly bytes: Buffer,
  ) {}
}

/** A text that was sent, empty for none. Anything else is refused: taken for none, it would empty what is stored. */
export function text(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string')
    throw new Refusal(422, 'The request makes no sense to the service, so nothing was done.');
  return value.trim();
}
export const record = (value: unknown): Record<string, unknown> => (isPlainObject(value) ? value : {});

/** A till sends a hundred at most. More would keep the till that shares this thread waiting. */
const LONGEST_BATCH = 500;

export function listIn(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw new Refusal(422, 'The request holds no list of records.');
  if (value.length > LONGEST_BATCH) throw new Refusal(413, 'That is too much at once.');
  return value;
}

/** Some lists are known to have their number of pages at the top, others beneath `pagination`. */
export const pageAnswer = (key: string, rows: readonly object[], total_pages = 1) => ({
  success: true,
  [key]: rows,
  total_pages,
  pagination: { total_pages },
});
