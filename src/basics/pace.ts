/** Lets something happen only so often in a while, for each key. */
export class Pace {
  private readonly latest = new Map<string, number[]>();

  constructor(
    private readonly most: number,
    private readonly whileMs: number,
  ) {}

  /** Answers whether it may happen now, and counts it then. */
  allows(key = ''): boolean {
    const now = Date.now();
    const before = (this.latest.get(key) ?? []).filter((at) => now - at < this.whileMs);
    const isAllowed = before.length < this.most;
    this.latest.set(key, isAllowed ? [...before, now] : before);
    return isAllowed;
  }
}
