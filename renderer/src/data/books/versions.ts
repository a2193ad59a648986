import { useSyncExternalStore } from 'react';
import type { ErpDomain } from '#shared/erp/snapshot';

let version = 0;
let changes = 0;
/** For each domain, the count of all changes when it last changed. */
const changedAt: Partial<Record<ErpDomain, number>> = {};
const listeners = new Set<() => void>();

/**
 * Draws a view again when one of the domains that it reads has changed, and answers a number that grows only then. A
 * balance or total counts with its record: a sale on credit changes `parties` too.
 *
 * A record that changes in any way is a new object, and any other stays the same until its domain is loaded anew, so
 * what is made of a record can be cached on it. Only the `id` of a ledger row, its place, is renumbered in place.
 */
export function useBooks(...domains: ErpDomain[]): number {
  const read = (): number => versionOf(...domains);
  return useSyncExternalStore(subscribe, read, read);
}

/** What `useBooks` answers, for a cache outside a view. */
export const versionOf = (...domains: ErpDomain[]): number =>
  Math.max(0, ...domains.map((domain) => changedAt[domain] ?? 0));

const wholeVersion = (): number => version;

/** Grows with every `bump`. A view that knows what it reads takes `useBooks`, and is spared the other changes. */
export const useErpVersion = (): number => useSyncExternalStore(subscribe, wholeVersion, wholeVersion);

export function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Tells every view to look whether what it reads has changed. */
export function bump(): void {
  version++;
  for (const listener of [...listeners]) listener();
}

/** The mirror's own note of a change. Views hear of it at the next `bump`. */
export function noteChanged(domain: ErpDomain): void {
  changedAt[domain] = ++changes;
}
