// Every page of the navigation, and a shop that has something to show on each.
import type { Page } from 'playwright-core';
import { MAIN_NAV, SETTINGS_NAV_ITEM, findLabel } from '#data/navigation/nav';
import { NON_LEDGER_DOC_KEYS } from '#shared/records/documents';
import { todayStr } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { openListPage } from './listPages';
import type { Shop } from './shop';

/** A page of the navigation, with the section that it stands in. */
interface Stop {
  section?: string;
  label: string;
}
export const STOPS: readonly Stop[] = [...MAIN_NAV, SETTINGS_NAV_ITEM]
  .flatMap(
    ({ label, submenu }): Stop[] => submenu?.map((page) => ({ section: label, label: page.label })) ?? [{ label }],
  )
  // The checkout opens a window of its own, and is tested there.
  .filter(({ label }) => label !== findLabel('tavo'));

export async function openStop(office: Page, { section, label }: Stop): Promise<void> {
  if (section) await openListPage(office, section, label);
  else await office.locator('[data-tour="nav"]').getByRole('button', { name: label, exact: true }).click();
}

/** Waits until the code and the records of a page are there, and nothing in it changes any more, colours included. */
export const settle = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    let quiet = 0;
    const observer = new MutationObserver(() => (quiet = 0));
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['class', 'disabled'] });
    while (
      quiet++ < 3 ||
      document.querySelector('[aria-busy=true]') ||
      document.getAnimations().some((change) => change instanceof CSSTransition)
    )
      await new Promise(requestAnimationFrame);
    observer.disconnect();
  });

/** Adds the sample records that the settings offer. Its notice is gone afterwards, so that no picture shows it. */
export async function insertSampleData(office: Page): Promise<void> {
  await openStop(office, { label: 'Settings' });
  await office.getByRole('button', { name: 'Insert Sample Data' }).click();
  await office.getByRole('dialog').getByRole('button', { name: 'Insert Sample Data' }).click();
  const notice = office.getByText('Sample data inserted', { exact: true });
  await notice.waitFor();
  await notice.waitFor({ state: 'detached' });
}

/** Adds the sample records, and a document of each kind that they lack. */
export async function fillShop({ office, stored, write }: Shop): Promise<void> {
  await insertSampleData(office);

  const idOf = (sql: string) => Number(stored(sql).flat()[0]);
  // Figures as long as they get in a wholesale shop.
  await write({
    kind: 'createItem',
    form: { name: 'Generator', salePrice: 1_234_567.89, stock: 1234, unitId: idOf('SELECT id FROM units') },
  });
  const partyId = idOf("SELECT id FROM companies WHERE name = 'Ali Traders'");
  const itemId = idOf("SELECT id FROM products WHERE name = 'Sugar 1kg'");
  const draft = { date: todayStr(), partyId, items: [{ itemId, qty: 1, unitId: 0, price: 140 }], total: 140 };
  for (const docKey of ['sale-return', 'purchase-return'] as const) {
    const { txnTitle: type } = DOC_KINDS[docKey];
    const returned = { ...draft, docKey, type, ref: `${docKey}-1`, paymentMethod: 'cash' } as const;
    await write({ kind: 'postLedgerTxn', draft: returned });
  }
  for (const [docKey, type] of [
    ['sale-invoices', 'Sale'],
    ['purchase-bills', 'Purchase'],
  ] as const)
    await write({
      kind: 'postLedgerTxn',
      draft: {
        ...draft,
        docKey,
        type,
        ref: `${docKey}-large`,
        total: 98_765_432.5,
        balance: 98_765_432.5,
        items: [{ itemId, qty: 1, unitId: 0, price: 98_765_432.5 }],
        paymentMethod: 'credit',
      },
    });
  for (const docKey of NON_LEDGER_DOC_KEYS) {
    await write({ kind: 'postNonLedgerDoc', draft: { ...draft, docKey, ref: `${docKey}-1` } });
  }
}
