/*
 * Checks, in windows of a real browser, how a till with an unsaved sale behaves when its page is
 * reloaded, its window closed or the whole program stopped. The tests share one shop and one list
 * of dialogs. They begin with `tillWithBread`, which opens a till and makes sure that its cart
 * holds one Bread. `question` takes a dialog off the list, so an empty list at the end of a test
 * means that nothing more was asked.
 */
import type { Dialog, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { findBrowser as findInstalled } from '#platform/browser';
import { openTestDisplay } from '#platform/testDisplay';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf } from './till';

/**
 * Opened while the tests are being collected, because `skipIf` needs the answer before a hook
 * could run.
 */
const display = findInstalled('pages').executablePath ? await openTestDisplay() : undefined;
afterAll(() => display?.close());

describe.skipIf(!display)('a real window with an open sale', () => {
  let shop: Shop;
  beforeAll(async () => {
    shop = await startShop();
    await shop.addItems(['Bread']);
    await shop.program.stop();
    await shop.program.start(process.env.DISPLAY);
  });
  afterAll(() => shop?.program.remove());

  const questions: Dialog[] = [];
  // Waits for exactly one noted question, as two at once would never match. Whoever takes it must
  // answer it or leave it open on purpose.
  async function question(): Promise<Dialog | undefined> {
    await expect.poll(() => questions.map((asked) => asked.type())).toEqual(['beforeunload']);
    return questions.pop();
  }

  async function tillWithBread(): Promise<Page> {
    const [main] = await shop.program.windows(1);
    await passWelcome(main!);
    await main!.getByRole('button', { name: 'POS' }).click();
    const till = (await shop.program.windows(2)).find((window) => window !== main)!;
    // Playwright dismisses dialogs by itself unless something listens. With this listener a
    // question stays open until the test answers it.
    till.on('dialog', (asked) => void questions.push(asked));
    await till.getByLabel(SEARCH_BOX).waitFor();
    // The next till goes on with a sale whose till was closed.
    if ((await cartOf(till)).length === 0) {
      await till.getByLabel(SEARCH_BOX).fill('Bread');
      await till.keyboard.press('Enter');
    }
    await expect.poll(() => cartOf(till)).toEqual(['1 Bread 250']);
    return till;
  }
  // Runs after `evaluate` has answered, because a question on the page would hold that answer back.
  const close = (page: Page) => page.evaluate(() => void setTimeout(() => void globalThis.api?.window.close()));
  const reload = (page: Page) => page.evaluate(() => void setTimeout(() => location.reload()));

  it('asks before it is reloaded or closed, and no more once the sale is saved', async () => {
    const till = await tillWithBread();
    for (const leave of [reload, close]) {
      await leave(till);
      await (await question())?.dismiss();
      expect(await cartOf(till)).toEqual(['1 Bread 250']);
    }
    await till.getByRole('button', { name: 'Save', exact: true }).click();
    await till.getByText('Auto-print skipped').last().waitFor();
    await close(till);
    await expect.poll(() => till.isClosed()).toBe(true);
    expect(questions).toEqual([]);
  });

  it('closes when the user confirms it', async () => {
    const till = await tillWithBread();
    await close(till);
    await (await question())?.accept();
    await expect.poll(() => till.isClosed()).toBe(true);
  });

  it.each(['unasked', 'while it asks'])('does not keep the program from quitting, %s', async (moment) => {
    const till = await tillWithBread();
    if (moment === 'while it asks') {
      await close(till);
      // Taken off the list but not answered, so the question still stands in the window when the
      // program is told to stop.
      await question();
    }
    const began = performance.now();
    expect(await shop.program.stop()).toBe(0);
    // A browser that doesn't end by itself is killed after five seconds.
    expect(performance.now() - began).toBeLessThan(5000);
    expect(questions).toEqual([]);
    // Both cases stop the shared program, so it has to run again for the one that follows.
    await shop.program.start(process.env.DISPLAY);
  });
});
