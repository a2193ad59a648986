import type { Page } from 'playwright-core';

/** Types as a scanner does: the keys without a pause, then Enter. */
export async function scan(page: Page, code: string): Promise<void> {
  await page.evaluate((keys) => {
    // Made before the first one is handled: a scanner doesn't wait for the page.
    for (const event of keys.map((key) => new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))) {
      const isTaken = !(document.activeElement ?? document.body).dispatchEvent(event);
      if (event.key !== 'Enter' && !isTaken) document.execCommand('insertText', false, event.key);
    }
  }, [...code, 'Enter']);
}
