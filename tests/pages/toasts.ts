import type { Page } from 'playwright-core';

/** Toasts close when an animation ends. This stops it, so that even a slow test sees them. */
export async function holdToasts(page: Page): Promise<void> {
  await page.addStyleTag({ content: '[data-timer-status] { animation-play-state: paused !important }' });
}
