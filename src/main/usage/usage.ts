/*
 * Stores usage events in the database and sends them to a collector in batches. trackEvent checks
 * the opt-out, the parameters and the room left, then adds a row; a flush takes the oldest pending
 * rows, posts them and marks them as sent or as failed once more. Flushes come from a timer, from
 * a page or from the quitting program, and overlapping ones share one run. Rows leave the table by
 * pruning alone, which follows a successful or an empty flush.
 */
import type { Agent } from 'node:http';
import { randomUUID } from 'node:crypto';
import { messageOf } from '#basics/errors';
import { Listeners } from '#basics/listeners';
import type { BridgeServer } from '#bridge/server';
import type { ErpExecutor } from '#shared/db/executor';
import type { Row } from '#shared/db/rows';
import type { AnalyticsStatus, FlushResult } from '#shared/usage/status';
import { fetchBy } from '#platform/callHere';
import { every, type Clock } from '../clock/clock';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import { sanitizeAnalyticsParams } from './events';

const MAX_BATCH_SIZE = 25;
/**
 * After this many failures a row is no longer picked, and pruning removes it once it's over 7 days
 * old.
 */
const MAX_SEND_ATTEMPTS = 20;
const FLUSH_INTERVAL_MS = 45_000;
const REQUEST_TIMEOUT_MS = 15_000;
const PRUNE_SENT_AFTER_DAYS = 30;
const PRUNE_ABANDONED_AFTER_DAYS = 7;
/** Anybody at a page can send them, and every backup takes the shop's file along. A busy shop has some thousand a week. */
const MOST_KEPT = 20_000;
/** A restored shop may bring longer ones than any page can send, and a batch of them may not fit into the memory. */
const PENDING = `sent = 0 AND attempt_count < ${MAX_SEND_ATTEMPTS} AND octet_length(params) < 10000`;

interface Options {
  exec: ErpExecutor;
  settings: Settings;
  clock: Clock;
  /** The address that takes batches. */
  collector: string;
  /** Fails if another program has taken the place of a service on this computer. What is sent has to go by the agent. */
  checkService?: (address: string) => Promise<Agent | undefined>;
  log: Log;
}

export type UsageEvents = ReturnType<typeof openUsageEvents>;

/** Anonymous usage events. They are stored first and sent in batches later, so they delay nothing. */
export function openUsageEvents({ exec, settings, clock, collector, checkService, log }: Options) {
  // Read from the settings on each call, so an opt-out takes effect without a restart.
  const isEnabled = (): boolean => !settings.getSettings().toggles.gen_analyticsOptOut;
  let status: AnalyticsStatus = {
    enabled: isEnabled(),
    running: false,
    lastFlushAt: null,
    lastError: null,
    pendingCount: 0,
  };
  const listeners = new Listeners<AnalyticsStatus>();
  const publish = (patch: Partial<AnalyticsStatus>): void => {
    status = { ...status, ...patch };
    listeners.tell(status);
  };
  const isoNow = (): string => new Date(clock.now()).toISOString();

  // The id is made on first need and stored, so later events and batches carry the same one.
  const clientId = async (): Promise<string> => {
    const known = settings.getSettings().analyticsClientId;
    if (known) return known;
    const made = randomUUID();
    await settings.setSettings({ analyticsClientId: made });
    return made;
  };
  // The condition goes into the SQL as it stands, so it must be fixed text from this code, never
  // input.
  const countEvents = async (where = 'true'): Promise<number> =>
    (await exec.query<{ count: number }>(`SELECT count(*) AS count FROM analytics_events WHERE ${where}`))[0]?.count ??
    0;
  const countPending = (): Promise<number> => countEvents(PENDING);

  const pruneOldRows = async (): Promise<void> => {
    const before = (days: number): string => new Date(clock.now() - days * 86_400_000).toISOString();
    // Errors end here because a flush prunes after marking its rows as sent; a throw would reach
    // its catch and count the delivered batch as failed.
    try {
      await exec.writeTx([
        {
          sql: 'DELETE FROM analytics_events WHERE sent = 1 AND datetime(created_at) < datetime(?)',
          params: [before(PRUNE_SENT_AFTER_DAYS)],
        },
        {
          sql: `DELETE FROM analytics_events WHERE sent = 0 AND attempt_count >= ${MAX_SEND_ATTEMPTS} AND datetime(created_at) < datetime(?)`,
          params: [before(PRUNE_ABANDONED_AFTER_DAYS)],
        },
      ]);
    } catch (error) {
      log.warn({ err: error }, 'analytics: pruneOldRows failed');
    }
  };

  const postBatch = async (events: { name: string; params: unknown }[]): Promise<void> => {
    // A rejected check ends the attempt before anything is posted, and the batch counts as failed.
    const agent = await checkService?.(new URL(collector).origin);
    const response = await (agent ? fetchBy(agent) : fetch)(collector, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ client_id: await clientId(), events }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    log.info(`analytics: sent ${events.length} events, answered ${response.status}`);
    // fetch resolves for a 500 as well, so without this throw the rows would be marked as sent.
    if (!response.ok) throw new Error(`analytics collector responded ${response.status}`);
  };

  const flushBatch = async (): Promise<FlushResult> => {
    const enabled = isEnabled();
    publish({ enabled });
    if (!enabled) return { attempted: 0, sent: 0, failed: 0, skippedOptOut: true };
    // One flush sends one batch: with 60 rows waiting, it takes three to send them all.
    const rows = await exec.query<Pick<Row<'analytics_events'>, 'id' | 'event_name' | 'params'>>(
      `SELECT id, event_name, params FROM analytics_events WHERE ${PENDING} ORDER BY id LIMIT ${MAX_BATCH_SIZE}`,
    );
    if (rows.length === 0) {
      await pruneOldRows();
      // lastError is left alone here, since nothing was tried.
      publish({ pendingCount: 0, lastFlushAt: isoNow() });
      return { attempted: 0, sent: 0, failed: 0, skippedOptOut: false };
    }
    // The value is bound before the id, because its placeholder stands first in the statement.
    const markAll = (change: string, value?: string): Promise<void> =>
      exec.writeTx(
        rows.map(({ id }) => ({
          sql: `UPDATE analytics_events SET ${change} WHERE id = ?`,
          params: value === undefined ? [id] : [value, id],
        })),
      );
    publish({ running: true });
    let lastError: string | null = null;
    try {
      await postBatch(
        rows.map(({ event_name, params }) => ({ name: event_name, params: JSON.parse(params) as unknown })),
      );
      // Marked after the answer, so a crash in between sends the batch again rather than losing
      // it.
      await markAll('sent = 1');
      await pruneOldRows();
    } catch (error) {
      lastError = messageOf(error);
      log.warn({ err: error }, 'analytics: flush batch failed');
      // The whole batch shares the failure, so each of its rows comes one step closer to the limit
      // of 20.
      await markAll('attempt_count = attempt_count + 1, last_error = ?', lastError);
    }
    publish({ running: false, lastError, lastFlushAt: isoNow(), pendingCount: await countPending() });
    const count = rows.length;
    return {
      attempted: count,
      sent: lastError === null ? count : 0,
      failed: lastError === null ? 0 : count,
      skippedOptOut: false,
    };
  };

  // A second flush joins the one under way, so that no batch is sent twice.
  let underWay: Promise<FlushResult> | undefined;
  const flushAnalytics = (): Promise<FlushResult> => (underWay ??= flushBatch().finally(() => (underWay = undefined)));
  let stop: (() => void) | undefined;

  return {
    async trackEvent(
      eventName: string,
      rawParams?: Record<string, unknown>,
    ): Promise<{ accepted: boolean; reason?: string }> {
      const enabled = isEnabled();
      // Tells the listeners of a changed opt-out at once instead of at the next flush.
      if (enabled !== status.enabled) publish({ enabled });
      if (!enabled) return { accepted: false, reason: 'opted-out' };
      const { ok, params, droppedKeys, reason } = sanitizeAnalyticsParams(eventName, rawParams);
      if (!ok) {
        log.warn(`analytics: rejected trackEvent("${eventName}") — ${reason}`);
        return { accepted: false, reason: reason ?? '' };
      }
      if (droppedKeys.length > 0)
        log.warn({ dropped: droppedKeys }, `analytics: dropped disallowed params for "${eventName}"`);
      try {
        // Sent and given-up rows count too, so room comes back through pruning and not through
        // sending.
        if ((await countEvents()) >= MOST_KEPT) return { accepted: false, reason: 'full' };
        const sql = 'INSERT INTO analytics_events (client_id, event_name, params, occurred_at) VALUES (?, ?, ?, ?)';
        await exec.writeTx([{ sql, params: [await clientId(), eventName, JSON.stringify(params), isoNow()] }]);
        publish({ pendingCount: await countPending() });
        return { accepted: true };
      } catch (error) {
        log.warn({ err: error }, 'analytics: trackEvent failed to enqueue');
        return { accepted: false, reason: messageOf(error) };
      }
    },
    flushAnalytics,
    /** Sends what is still waiting before the program quits. It never fails, and waits only for a short time. */
    async flushAnalyticsBestEffort(timeoutMs = 3000): Promise<void> {
      // Without unref the timer itself would keep the process alive until it fires.
      const outOfTime = new Promise((done) => setTimeout(done, timeoutMs).unref());
      // Running out of time doesn't cancel the flush; rows not yet marked stay pending for a later
      // one.
      await Promise.race([flushAnalytics().catch(() => undefined), outOfTime]);
    },
    getAnalyticsStatus: () => status,
    // A second call gets the same stop function and starts no second timer.
    startAnalyticsScheduler: () =>
      (stop ??= every(clock, FLUSH_INTERVAL_MS, () =>
        flushAnalytics().catch((error: unknown) => log.warn({ err: error }, 'analytics: scheduled flush threw')),
      )),
    onStatus: listeners.add,
  };
}

/**
 * Pages get tracking, flushing and the status by request, and published changes of status as a
 * push.
 */
export function registerAnalyticsIpc(bridge: BridgeServer, usage: UsageEvents): void {
  bridge.register('analytics', {
    track: (_caller, eventName, params) => usage.trackEvent(eventName, params),
    flush: () => usage.flushAnalytics(),
    status: () => usage.getAnalyticsStatus(),
  });
  usage.onStatus((status) => bridge.push('analytics:changed', status));
}
