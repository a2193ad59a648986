/*
 * Runs the push five times over one shop and checks the log after each run. The cycles build on
 * each other: a refusal and an error leave rows due, the third cycle gets them through, then edits
 * are refused and the last cycle sends them again. So a change to one cycle can alter what later
 * ones find.
 */
import { expect, it } from 'vitest';
import { ApiError } from '../../apiError';
import { openBusyShop } from '../../erp/checks/testWrites';
import { runPush } from '.';
import { testRun } from './testPush';

const REFUSED = { success: false, message: 'No room' };
const CARD = '4111222233334444';

/** What happens to the shop's rows, one after the other, and lines that the log then has. */
const CYCLES: { answer?: () => Promise<unknown>; edits?: string; lines: string[] }[] = [
  {
    // With the companies refused, 701 gets no cloud id, so sale 1, which names it, is skipped.
    answer: async () => REFUSED,
    lines: [
      'info sync: startSyncMetas companies check 3 pending',
      'info sync: startSyncMetas performa invoices check 1 pending',
      'info sync: synccompanies raw response for row 701 {"success":false,"message":"No room"}',
      'warn sync: syncaccounts row 801 — did not succeed No room',
      'warn sync: syncusers row 1 not synced this cycle No room',
      'warn sync: syncSales — sale 1 SKIPPED, customer_id 701 has no remote_id yet',
      'warn sync: syncdeposits — deposit 1 SKIPPED, its bank_go account 802 has no remote_id yet',
    ],
  },
  {
    // A request that throws is logged with its status, unlike a refusal, and the 3 companies still
    // wait for the next cycle.
    answer: () => Promise.reject(new ApiError('Down.', 500)),
    lines: ['warn sync: synccompanies row failed 701 Down. (status 500)'],
  },
  {
    lines: [
      'info sync: Companies synced successfully {"count":3}',
      'info sync: syncproducts payload for desktop 601',
      'info sync:metasales ids [1]',
      'info sync: syncSales payload for row 1 {"sales":[{"reference_no":"INV-1"',
      'info sync: syncPurchasePayments payload for row 3: {"payments":[{"purchase_id":',
      'info sync: syncdeposits payload for deposit 1 {"deposits":[{"date":"2025-03-10 00:00:00"',
    ],
  },
  {
    edits: "UPDATE companies SET last_updated = 'later' WHERE id = 701; UPDATE quotes SET updated_at = 'later'",
    // Company 701 has its cloud id by now, so its edit goes as an update. Once refused it stays
    // due, and the last cycle sends it without a new edit.
    answer: async () => REFUSED,
    lines: [
      'info sync: meta_company_updates detected 1 pending company update(s) [701]',
      'warn sync: syncCompanyUpdates row 701 (remote_id 9001) — SKIPPED, server responded 200 with success=false No room',
      'info sync: syncCompanyUpdates — chunk finished: detected=1, succeeded=0, skipped/failed=1',
      'warn sync: syncQuoteUpdates row did not succeed 1 No room',
    ],
  },
  { lines: ['info sync: syncCompanyUpdates row 701 (remote_id 9001) — SUCCESS, server confirmed the update'] },
];

it('tells of every row what was sent and what came of it, but no secret', async () => {
  const { shop } = await openBusyShop();
  shop.db.exec(`INSERT INTO shared_users (local_id, name, password) VALUES ('u_1', 'Bilal', 'u_1');
    UPDATE deposits SET cc_no = '${CARD}'; UPDATE products SET image = '/products/soap.png'`);
  const till = testRun(shop.exec);
  // Kept so that cycles without an `answer` get the usual one back.
  const reach = till.between;
  for (const { answer = undefined, edits = '', lines } of CYCLES) {
    shop.db.exec(edits);
    till.between = answer ?? reach;
    await runPush(till.run);
    // Emptying both lists keeps a line of one cycle from satisfying a later one.
    const said = [
      ...till.infos.splice(0).map((line) => `info ${line}`),
      ...till.warnings.splice(0).map((line) => `warn ${line}`),
    ];
    // Expected lines are beginnings of log lines, in no fixed order. Comparing the missing ones
    // with an empty list makes a failure show them.
    expect(lines.filter((line) => !said.some((one) => one.startsWith(line)))).toEqual([]);
    for (const secret of [CARD, 'the password of', 'data:/products']) expect(said.join()).not.toContain(secret);
  }
  // The secrets have to be in the requests, or their absence from the log would prove nothing.
  const sent = JSON.stringify(till.sent);
  for (const secret of [CARD, 'the password of', 'data:/products']) expect(sent).toContain(secret);
});
