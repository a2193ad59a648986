import { Listeners } from '#basics/listeners';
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

/** Tells every view to look whether what it reads has changed. */
export function bump(): void {
  version++;
  listeners.tell();
}

/** The mirror's own note of a change. Views hear of it at the next `bump`. */
export function noteChanged(domain: ErpDomain): void {
  changedAt[domain] = ++changes;
}
