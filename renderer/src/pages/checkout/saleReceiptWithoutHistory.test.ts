// A page that has loaded the history keeps it, so these can't stand with the other tests of the receipt.
import { expect, it } from 'vitest';
import { findLastTillSale, getPartyById, hasPartyLedger } from '#data/books';
import { setSettings } from '#data/settings/settingsStore';
import { receiptOf } from '#forms/bill/receipt';
import { reprintOf } from '#forms/storedDocuments/reprint';
import { CUSTOMER } from '#shared/erp/write/testShop';
import { openTill } from './core/testTill';

// Two unpaid soaps at 10 make the 20 that the customer owes. With the three settings off, the
// receipt carries no balance at all.
it.each([
  [true, 20],
  [false, undefined],
])('reads a party’s documents only for a receipt that shows what is owed: %s', async (isShown, balance) => {
  setSettings({ checks: { pr_currentBal: isShown, pr_balance: isShown, pr_received: isShown } });
  const { checkout, printed } = await openTill(undefined, { withoutHistory: true });
  for (const code of ['soap', 'soap']) {
    checkout.applyBarcode(code);
    checkout.pickParty(getPartyById(CUSTOMER) ?? expect.unreachable());
    checkout.typeReceived('0', true);
    await checkout.completeSale();
  }
  // The second sale is taken, since its balance includes the first. It must also be the last one
  // found in the books, or the fresh receipt and the reprint would be of different sales.
  const [, sale] = printed;
  const stored = await findLastTillSale();
  if (!sale || stored?.ref !== sale.ref) throw new Error('The last sale is not found');
  const receipts = [await receiptOf(sale), await reprintOf(stored)];
  expect(receipts.map(({ currentBal }) => currentBal)).toEqual([balance, balance]);
  // Checked after both receipts, as either of them could have loaded the ledger.
  expect(hasPartyLedger(CUSTOMER)).toBe(isShown);
});
