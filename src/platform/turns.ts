/** Runs work one piece after another for each key, in the order of the calls. A failure holds up nothing. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  take<T>(key: string, work: () => Promise<T>): Promise<T> {
    const mine = (this.last.get(key) ?? Promise.resolve()).then(work, work);
    this.last.set(key, mine);
    const leave = () => {
      if (this.last.get(key) === mine) this.last.delete(key);
    };
    mine.then(leave, leave);
    return mine;
  }

  /** Resolves when all work that has begun has ended, well or not. */
  async allEnded(): Promise<void> {
    while (this.last.size > 0) await Promise.allSettled(this.last.values());
  }
}
