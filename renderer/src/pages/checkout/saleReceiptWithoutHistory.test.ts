// A page that has loaded the history keeps it, so these can't stand with the other tests of the receipt.
import { expect, it } from 'vitest';
import { getPartyById, hasPartyLedger } from '#data/books';
import { setSettings } from '#data/settings/settingsStore';
import { receiptOf } from '#forms/bill/receipt';
import { CUSTOMER } from '#shared/erp/write/testShop';
import { openTill } from './core/testTill';

it.each([
  [true, [20]],
  [false, [undefined]],
])('reads a party’s documents only for a receipt that shows its balance: %s', async (isShown, balances) => {
  setSettings({ checks: { pr_currentBal: isShown } });
  const { checkout, printed } = await openTill(undefined, { withoutHistory: true });
  for (const code of ['soap', 'soap']) {
    checkout.applyBarcode(code);
    checkout.pickParty(getPartyById(CUSTOMER) ?? expect.unreachable());
    checkout.typeReceived('0');
    await checkout.completeSale();
  }
  const receipts = await Promise.all(printed.slice(1).map(receiptOf));
  expect([receipts.map(({ currentBal }) => currentBal), hasPartyLedger(CUSTOMER)]).toEqual([balances, isShown]);
});
