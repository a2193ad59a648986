const MOST = 1000;

/** For what is kept for whoever asks: somebody may ask without end. Keeps the latest of it, in the order of its keys. */
export function forgetOldest(kept: Map<string, unknown> | Set<string>): void {
  for (const oldest of kept.keys()) {
    if (kept.size <= MOST) return;
    kept.delete(oldest);
  }
}
