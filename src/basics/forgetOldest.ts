/** For what is kept for whoever asks: somebody may ask without end. Keeps the latest of it, in the order of its keys. */
export function forgetOldest(kept: Map<string, unknown> | Set<string>, most = 1000): void {
  for (const oldest of kept.keys()) {
    if (kept.size <= most) return;
    kept.delete(oldest);
  }
}
