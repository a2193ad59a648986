/** Runs the asynchronous work of each key one piece after another. Work that fails holds up nothing. */
export class SerialQueue {
  /** For each key, resolves when the next work may start. A key without work has no entry. */
  private readonly free = new Map<string, Promise<unknown>>();
  private readonly latest = new Map<string, { work: () => Promise<void>; done: Promise<void> }>();

  /** `afterEach` runs when a piece of work has ended, well or not, and the next one waits for it. It must not fail. */
  constructor(private readonly afterEach: () => Promise<unknown> = async () => undefined) {}

  /** Resolves or fails as the work does. */
  run<T>(work: () => Promise<T>, key = ''): Promise<T> {
    const done = (this.free.get(key) ?? Promise.resolve()).then(work);
    const free = done.then(this.afterEach, this.afterEach);
    this.free.set(key, free);
    void free.then(() => {
      if (this.free.get(key) === free) this.free.delete(key);
    });
    return done;
  }

  /** Of what is asked for in this way while more of its key runs, only the latest does, for all. */
  runLatest(work: () => Promise<void>, key = ''): Promise<void> {
    const waiting = this.latest.get(key);
    if (waiting) {
      waiting.work = work;
      return waiting.done;
    }
    const done = this.run(async () => {
      const latest = this.latest.get(key)?.work;
      this.latest.delete(key);
      await latest?.();
    }, key);
    this.latest.set(key, { work, done });
    return done;
  }

  /** Resolves when the queue is empty, however its work ended. */
  async allEnded(): Promise<void> {
    while (this.free.size > 0) await Promise.all(this.free.values());
  }
}
