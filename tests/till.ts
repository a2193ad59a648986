import type { Page } from 'playwright-core';
import { expect } from 'vitest';

/** What the till's search box is called. */
export const SEARCH_BOX = 'Scan or enter barcode / item name to add';

/** Types as a scanner does: the keys without a pause, then Enter. */
export async function scan(page: Page, code: string): Promise<void> {
  await page.evaluate(
    (keys) => {
      // All events are created before the first is handled, because a scanner doesn't wait for the page.
      for (const event of keys.map((key) => new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))) {
        const target = document.activeElement ?? document.body;
        const isTaken = !target.dispatchEvent(event);
        if (isTaken) continue;
        if (event.key === 'Enter') {
          if (target instanceof HTMLInputElement) target.form?.requestSubmit();
        } else if (target.matches(':read-write')) {
          // `insertText` writes into the box that had the caret last, so it is used only when that box has the focus.
          document.execCommand('insertText', false, event.key);
        }
      }
    },
    [...code, 'Enter'],
  );
}

/** Sells one of the soaps that `addItems` has added, as the invoice `ref`. */
export async function sellSoap(till: Page, ref: string): Promise<void> {
  await scan(till, 'Soap');
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  await till.getByText(`${ref} · Rs 250`, { exact: true }).waitFor();
}

/** Sells one of an item by its name, with keys alone. */
export async function sellByName(till: Page, name: string): Promise<void> {
  await till.getByLabel(SEARCH_BOX).fill(name);
  await till.getByLabel(SEARCH_BOX).press('Enter');
  await expect.poll(() => cartOf(till), { timeout: 30_000 }).toHaveLength(1);
  await till.keyboard.press('F2');
}

/** The rows of the sale with something in them, as "quantity item price". */
export const cartOf = (page: Page): Promise<string[]> =>
  page.locator('tbody tr').evaluateAll((rows) =>
    rows.flatMap((row) => {
      const textIn = (label: string) => row.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)?.value;
      return textIn('Item') ? [`${textIn('Qty')} ${textIn('Item')} ${textIn('Price/Unit')}`] : [];
    }),
  );

/** Otherwise the next till goes on with the sale of one that was closed. */
export const forgetOpenSales = (anyPage: Page): Promise<void> =>
  anyPage.evaluate(async () => {
    for (const { id } of await api!.drafts.waiting()) api!.drafts.drop(id);
  });
