/** The host's sync engine as the screens see it. Times are ISO texts. */
export interface SyncStatus {
  running: boolean;
  /** Whether the items of a shop that is new on this computer are still on their way. */
  bringsItems?: boolean;
  lastRunAt: string | null;
  lastSuccessAt: string | null;
  lastError: string | null;
  pendingCount: number;
  productUpdateCheckpoint: string | null;
  /** What differed when this till's items and units became one with another's, a line for each, until it is read. */
  differences: string[];
}

/** The reason why a cycle ended whose token the service refused. What to do about it depends on who reads it where. */
export const SIGN_IN_ENDED = 'Your sign-in has ended.';

export interface SyncSession {
  token: string;
  apiKey?: string;
  baseUrl?: string;
  /** Which books the service keeps for this shop. Only a service that knows the protocol extensions says so. */
  cloudBooks?: string | null;
}

/** What became of the books at a sign-out: they are gone, or the reason why they stay. */
export type WipeOutcome =
  | { kind: 'wiped' }
  /** The shop's own computers have them, and the host shows each person only what is theirs. */
  | { kind: 'kept' }
  | { kind: 'running' }
  | { kind: 'pending'; count: number }
  | { kind: 'neverSent'; count: number }
  | { kind: 'onlyHere'; what: string[] }
  | { kind: 'unlisted' }
  | { kind: 'saleOpen' };

/** A member of the shop's staff as every window may know them: never with a password. */
export interface SharedUserRosterEntry {
  id: string;
  name: string;
  phone: string;
  role: string;
  username: string;
}

/** A member of the staff as the owner has saved them. */
export interface SharedUserMirror extends Omit<SharedUserRosterEntry, 'id'> {
  localId: string;
  /** Empty keeps the one that they have. */
  password: string;
  /** The JSON of their role's grid. Null keeps the rights that they have, for a role that this till doesn't know. */
  permissions: string | null;
}

export interface CustomRoleMirror {
  localId: string;
  name: string;
  description: string;
  /** The JSON of its grid. */
  permissions: string;
}
