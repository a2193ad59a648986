import type { Page } from 'puppeteer-core';

/** Elements of a selector whose text, or value, matches a pattern. */
export interface Sought {
  selector: string;
  text: string;
}

const PATIENCE_MS = 60_000;

/**
 * The time in milliseconds from the first key or click of `act` to the paint that shows one more such element. It
 * counts from the press itself, so that the wait for a busy page is in it.
 */
export async function timeUntilShown(
  page: Page,
  sought: Sought,
  act: () => Promise<void>,
  patience = PATIENCE_MS,
): Promise<number> {
  const watch = await page.evaluateHandle(
    ({ selector, text }, patience) => {
      const pattern = new RegExp(text);
      const shown = () =>
        [...document.querySelectorAll(selector)].filter((element) =>
          pattern.test(element instanceof HTMLInputElement ? element.value : element.textContent),
        );
      const before = new Set(shown());
      const over = new AbortController();
      let start: number | undefined;
      for (const type of ['keydown', 'mousedown'])
        addEventListener(type, ({ timeStamp }) => (start ??= timeStamp), { capture: true, signal: over.signal });

      const time = new Promise<number>((resolve, reject) => {
        const observer = new MutationObserver(() => {
          if (shown().every((element) => before.has(element))) return;
          observer.disconnect();
          over.abort();
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - (start ?? NaN))));
        });
        observer.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
        setTimeout(() => reject(new Error(`The page never showed ${text}:\n${document.body.innerText}`)), patience);
      });
      return { time };
    },
    sought,
    patience,
  );
  await act();
  return watch.evaluate(({ time }) => time);
}

/**
 * Lets a loaded page run functions of the benchmarks: their compiler names them with a helper that the page doesn't
 * have.
 */
export async function acceptFunctions(page: { evaluate(script: string): Promise<unknown> }): Promise<void> {
  await page.evaluate('void (globalThis.__name = (named) => named)');
}
