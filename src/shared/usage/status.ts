/** The queue of usage events as the screens see it. */
export interface AnalyticsStatus {
  enabled: boolean;
  running: boolean;
  lastFlushAt: string | null;
  lastError: string | null;
  pendingCount: number;
}

export interface FlushResult {
  attempted: number;
  sent: number;
  failed: number;
  skippedOptOut: boolean;
}
