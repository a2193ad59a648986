/** Functions that want to hear of something, each until the function that `add` returned for it is called. */
export class Listeners<News = void> {
  private readonly all = new Set<(news: News) => void>();

  readonly add = (listener: (news: News) => void): (() => void) => {
    this.all.add(listener);
    return () => void this.all.delete(listener);
  };

  /** A listener that is added meanwhile hears only of what comes next. */
  tell(news: News): void {
    for (const listener of [...this.all]) listener(news);
  }
}
