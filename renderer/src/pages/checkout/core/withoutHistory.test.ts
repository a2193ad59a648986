// The till's own window never loads the history, and the main window sells while it is still loading.
import { beforeEach, expect, it, vi } from 'vitest';
import { SAMPLE_TXNS, getPartyById, subscribe } from '#data/books';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import { CUSTOMER, SOAP } from '#shared/erp/write/testShop';
import { openTill } from './testTill';

beforeEach(() => resetSettings().catch(() => undefined));

/** A till with soap at 10 in the cart, whose customer last bought it at another `price`. */
async function openAfterASale(services: Parameters<typeof openTill>[1] = {}, price = 8) {
  setSettings({ checks: { it_partyRate: true } });
  const till = await openTill(undefined, { ...services, withoutHistory: true });
  const items = [{ itemId: SOAP, qty: 1, unitId: 0, price }];
  const sale = { docKey: 'sale-invoices', type: 'Sale Invoice', date: '07/03/2024', paymentMethod: 'cash' } as const;
  // The second test relies on this number, since its own sale then becomes INV-42. Being paid in
  // full in cash, the sale also puts `price` in the drawer, and the sums of cash below start from
  // there.
  await till.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: { ...sale, ref: 'INV-41', partyId: CUSTOMER, items, total: price, balance: 0 },
  });
  till.checkout.applyBarcode('soap');
  return { ...till, customer: getPartyById(CUSTOMER) ?? expect.unreachable() };
}

it('gives the rows a party’s last prices as soon as they are read', async () => {
  const till = await openAfterASale();
  vi.stubGlobal('window', new EventTarget());
  const stop = till.checkout.start();
  till.checkout.pickParty(till.customer);
  // The prices are read in the background, so the test waits for the first word from the books
  // after the party was picked. Soap then goes from 10 to 8 while SAMPLE_TXNS stays empty: the
  // price came without the history.
  await new Promise<void>((resolve) => subscribe(resolve));
  expect([till.rows(), SAMPLE_TXNS]).toEqual([['1 Piece Soap 8'], []]);
  stop();
  vi.unstubAllGlobals();
});

it('holds Save back for them, sells once, and numbers and reports the sale', async () => {
  const submitTaxInvoice = vi.fn(async () => ({ ok: true as const, invoiceNumber: 'PRA-1' }));
  setSettings({ taxIntegration: { status: 'active', integrationType: 'PRA' } });
  // The last price equals the 10 in the cart, so applying it leaves the total as it was and one
  // press is enough.
  const till = await openAfterASale({ submitTaxInvoice }, 10);
  till.checkout.typeParty(till.customer.name);
  const saves = [till.checkout.completeSale(), till.checkout.completeSale()];
  // Tea is scanned while both saves are pending. It must stay out of the sale, which is reported
  // at 10, and be left in the cart afterwards. The cash of 20 is 10 from INV-41 and 10 from one
  // sale, not two.
  till.checkout.applyBarcode('tea');
  await Promise.all(saves);
  expect(submitTaxInvoice.mock.calls).toMatchObject([[{ usin: 'INV-42', totalBillAmount: 10 }]]);
  expect([till.shop.cash(), till.rows()]).toEqual([20, ['1 Box Tea 20']]);
});

it('stores no total that wasn’t on the screen when Save was pressed', async () => {
  const till = await openAfterASale();
  till.checkout.pickParty(till.customer);
  till.titles();
  await till.checkout.completeSale();
  expect([till.titles(), till.rows(), till.shop.cash()]).toEqual([
    ['Complete the sale: The prices for Asif were just applied — check the total, then save again'],
    ['1 Piece Soap 8'],
    8,
  ]);
  // The price of 8 is on the screen by now, so this press sells: 8 from the earlier sale and 8
  // from this one make 16.
  await till.checkout.completeSale();
  expect(till.shop.cash()).toBe(16);
});

it('keeps the sale, and says why, when they can’t be read', async () => {
  const till = await openAfterASale();
  till.erp.historyKeys = () => Promise.reject(new Error('The disk cannot be read.'));
  till.checkout.pickParty(till.customer);
  till.titles();
  await till.checkout.completeSale();
  expect([till.titles(), till.rows(), till.checkout.getState().saving]).toEqual([
    ["Could not read this party's prices: The disk cannot be read."],
    ['1 Piece Soap 10'],
    false,
  ]);
});
