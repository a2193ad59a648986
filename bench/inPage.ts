import type { Page } from 'playwright-core';

/**
 * The time in milliseconds from the first of some keys that come in one go to the paint that follows them, by the
 * page's own clock.
 */
export async function timeToPaint(page: Page, type: () => Promise<void>): Promise<number> {
  const watch = await page.evaluateHandle(() => ({
    time: new Promise<number>((resolve) =>
      addEventListener(
        'keydown',
        () => {
          const start = performance.now();
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
        },
        { capture: true, once: true },
      ),
    ),
  }));
  await type();
  return watch.evaluate(({ time }) => time);
}

/**
 * Lets a loaded page run functions of the benchmarks: their compiler names them with a helper that the page doesn't
 * have.
 */
export async function acceptFunctions(page: Page): Promise<void> {
  await page.evaluate('void (globalThis.__name = (named) => named)');
}
