import { isPlainObject } from '#shared/settings/merge';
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

/** A link opens by itself: nobody can click on it in a notification. */
export type TellOwner = (title: string, text: string, link?: string) => void;

export interface CloudCall {
  store: CloudStore;
  /** Milliseconds since the epoch; a test moves it. */
  now: number;
  /** What the path holds in place of its `:names`. */
  params: Record<string, string>;
  body: Record<string, unknown>;
  account: Account | undefined;
  /** Reaches the owner outside the program, as a message to a phone would. */
  tellOwner: TellOwner;
  /** Where this service is reached. */
  origin: string;
}

export interface Endpoint {
  method: 'GET' | 'POST' | 'PUT';
  path: string;
  needsAccount?: boolean;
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

export const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
export const record = (value: unknown): Record<string, unknown> => (isPlainObject(value) ? value : {});
