import type { Page } from 'playwright-core';

/** Toasts count their time with an animation. From here on it stands still, so that no slow test misses one. */
export async function holdToasts(page: Page): Promise<void> {
  await page.addStyleTag({ content: '[data-timer-status] { animation-play-state: paused !important }' });
}
