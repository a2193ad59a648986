import { Listeners } from '#basics/listeners';
import { isInLongRun, onRunEnd } from '#kit/lists/longRun';
import type { ErpDomain } from '#shared/erp/snapshot';

let version = 0;
let changes = 0;
/** For each domain, the count of all changes when it last changed. */
const changedAt: Partial<Record<ErpDomain, number>> = {};
const listeners = new Listeners();

/**
 * Grows only when one of the domains has changed, for a cache outside a view. A balance or total counts with its
 * record: a sale on credit changes `parties` too.
 *
 * A record that changes in any way is a new object, and any other stays the same until its domain is loaded anew, so
 * what is made of a record can be cached on it. Only the `id` of a ledger row, its place, is renumbered in place.
 */
export const versionOf = (...domains: ErpDomain[]): number =>
  Math.max(0, ...domains.map((domain) => changedAt[domain] ?? 0));

/** Grows with every `bump`. */
export const wholeVersion = (): number => version;

export const subscribe = listeners.add;

const LONG_RUN_MS = 1000;
let waiting: ReturnType<typeof setTimeout> | undefined;

/** Tells every view to look whether what it reads has changed: at once, or now and then during a long run of changes. */
export function bump(): void {
  version++;
  if (isInLongRun()) waiting ??= setTimeout(tell, LONG_RUN_MS);
  else tell();
}

function tell(): void {
  clearTimeout(waiting);
  waiting = undefined;
  listeners.tell();
}
onRunEnd(() => void (waiting && tell()));

/** The mirror's own note of a change. Views hear of it at the next `bump`. */
export function noteChanged(domain: ErpDomain): void {
  changedAt[domain] = ++changes;
}
