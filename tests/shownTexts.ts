import type { Page } from 'playwright-core';

/**
 * Records every text that the page shows from now on, and answers a function that returns them. On a busy computer a
 * test that looks for a short message itself may be too late.
 */
export async function noteShownTexts(page: Page): Promise<() => Promise<string[]>> {
  const shown = await page.evaluateHandle(() => {
    const lines = new Set<string>();
    const note = (): void => document.body.innerText.split('\n').forEach((line) => lines.add(line));
    new MutationObserver(note).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
    });
    return lines;
  });
  return () => shown.evaluate((lines) => [...lines]);
}
