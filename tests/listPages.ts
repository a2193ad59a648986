// Steps that tests take on any list page of the main window.
import type { Locator, Page } from 'playwright-core';
import { resolveRole, type Role } from '#shared/permissions/roles';
import { passWelcome } from './program';

/** Opens a page through the navigation of a wide window. */
export async function openListPage(office: Page, section: string, page: string): Promise<void> {
  await office.locator('[data-tour="nav"]').getByRole('button', { name: section, exact: true }).click();
  await office.getByRole('menuitem', { name: page, exact: true }).click();
}

/** Syncs from its page, and waits until that is done. */
export async function syncNow(page: Page): Promise<void> {
  await page.bringToFront();
  await openListPage(page, 'Sync, Share & Backup', 'Sync & Share');
  await page.getByRole('switch', { name: 'Enable Sync' }).check();
  await page.getByRole('button', { name: 'Sync Now', exact: true }).click();
  await page.getByText('Sync complete').last().waitFor();
  // Or the next sync would take this notice for its own.
  await page
    .getByRole('button', { name: 'Dismiss' })
    .evaluateAll((all: HTMLElement[]) => all.forEach((one) => one.click()));
  await page.getByText('Sync complete').last().waitFor({ state: 'detached' });
}

/** The button that adds a record. An empty list has it a second time. */
export const addButton = (page: Page, name: string): Locator => page.getByRole('button', { name, exact: true }).first();

/** The rows of the page's grid, each as the texts of its cells. */
export async function rowsInGrid(office: Page): Promise<string[]> {
  const rows = await office.locator('[data-tour="data-grid"] [role=row]').allInnerTexts();
  return rows.slice(1).map((row) => row.trim().replace(/\s*[\n\t]\s*/g, ' | '));
}

export const rowOf = (office: Page, ref: string): Locator =>
  office.getByRole('row').filter({ has: office.getByText(ref, { exact: true }) });

export async function chooseForRow(office: Page, ref: string, entry: string): Promise<void> {
  const [button, item] = [
    rowOf(office, ref).getByRole('button', { name: 'Row actions' }),
    office.getByRole('menuitem', { name: entry, exact: true }),
  ];
  await button.click();
  // On a busy machine, what is still being drawn may close the menu.
  await item.waitFor({ timeout: 10_000 }).catch(() => button.click());
  await item.click();
}

/** Chooses from the list of a field in a form. */
export async function chooseIn(form: Locator, field: string, option: string | RegExp): Promise<void> {
  await form.getByRole('combobox', { name: field }).first().click();
  await form.page().getByRole('option', { name: option, exact: true }).click();
}

/** Opens a menu, reads it and closes it again. */
export async function entriesOf(button: Locator): Promise<string[]> {
  const page = button.page();
  await button.click();
  await page.getByRole('menuitem').first().waitFor();
  const entries = await page.getByRole('menuitem').allInnerTexts();
  await button.click();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  return entries;
}

/** Gives the signed-in user a role of the staff, built-in or given whole, as the service does at a sign-in, and opens the page anew. */
export async function becomeStaff(office: Page, given: string | Pick<Role, 'name' | 'permissions'>): Promise<void> {
  const { name, permissions } = typeof given === 'string' ? resolveRole(given) : given;
  await office.evaluate(
    async (role) => {
      const stored = (await api!.secrets.load())['account.session'] ?? '';
      const session = JSON.parse(stored) as { user: { id: number } };
      const user = { ...session.user, ...role, tavo_owner_id: session.user.id };
      await api!.secrets.set('account.session', JSON.stringify({ ...session, user }));
    },
    { tavo_role: name, tavo_permissions: permissions },
  );
  await office.reload();
  await passWelcome(office);
}
