/** The host's sync engine as the screens see it. Times are ISO texts. */
export interface SyncStatus {
  running: boolean;
  lastRunAt: string | null;
  lastSuccessAt: string | null;
  lastError: string | null;
  pendingCount: number;
  productUpdateCheckpoint: string | null;
}

export interface SyncSession {
  token: string;
  apiKey?: string;
  baseUrl?: string;
  /** Which books the service keeps for this shop. Only a service that knows the additions says so. */
  cloudBooks?: string | null;
}

/** What became of the books at a sign-out: they are gone, or the reason why they stay. */
export type WipeOutcome =
  | { kind: 'wiped' }
  | { kind: 'running' }
  | { kind: 'pending'; count: number }
  | { kind: 'onlyHere'; what: string[] }
  | { kind: 'saleOpen' };

/** A member of the shop's staff as every window may know them: never with a password. */
export interface SharedUserRosterEntry {
  id: string;
  name: string;
  phone: string;
  role: string;
  username: string;
}

export interface SharedUserInput {
  localId: string;
  name: string;
  phone?: string;
  role?: string;
  username?: string;
  /** Blank keeps the stored one. */
  password?: string;
  permissions?: unknown;
}

export interface CustomRoleInput {
  localId: string;
  name: string;
  description?: string;
  permissions: unknown;
}
