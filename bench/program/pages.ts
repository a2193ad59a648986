// Going to a page of the main window with the mouse, and what is waited for there.
import type { Page } from 'puppeteer-core';
import { timeUntilShown, type Sought } from '../inPage';
import type { InstalledShop } from './installShop';
import { wholeHistory } from './screens';

/** Starts the program and lends `work` its main window, in which no page has been opened yet. */
export async function inFreshOffice<Result>(
  { start }: InstalledShop,
  work: (office: Page) => Promise<Result>,
): Promise<Result> {
  const shop = await start();
  await wholeHistory(shop.office);
  const result = await work(shop.office);
  await shop.stop();
  return result;
}

/** The time from the click on a page in its section's menu until the page shows what is sought. */
export async function timeToOpen(office: Page, section: string, page: string, shown: Sought): Promise<number> {
  await office.locator(`[data-tour="nav"] button[aria-label="${section}"]`).click();
  return timeOfClick(office, `[role=menuitem] ::-p-text(${page})`, shown);
}

/** The time from the click on an element until the page shows what is sought. */
export const timeOfClick = (office: Page, selector: string, shown: Sought): Promise<number> =>
  timeUntilShown(office, shown, () => office.locator(selector).click());
