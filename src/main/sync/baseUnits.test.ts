// One till changes the unit in which an item is counted, while another moves it for the first time.
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import type { LedgerDocKey, LedgerTxnRow } from '#shared/records/documents';
import { itemEditOf } from '#shared/rules/itemEdits';
import { documentOf, post } from './testDocuments';
import { shownOf } from './testShown';
import { TestTill, openTwoTills, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
let front: TestTill;
let back: TestTill;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

/**
 * The id comes from the books of the till that is going to write it. A short name that no unit has
 * gives 0.
 */
const unitOf = async (till: TestTill, short: string): Promise<number> =>
  (await till.books()).units.find((unit) => unit.short === short)?.id ?? 0;

/** The office counts the soap in boxes of 24 from now on. There are two. */
const countInBoxes = async (stock?: number) => {
  const [soap] = (await front.books()).items;
  if (!soap) return;
  const units = { unitId: await unitOf(front, 'Box'), secondaryUnitId: await unitOf(front, 'Pcs'), conversionRate: 24 };
  // Without a stock the field is left out of the edit, so only the unit changes. A stock of 0
  // would be left out as well.
  await front.write({ kind: 'updateItem', ...itemEditOf(soap, { ...units, ...(stock && { stock }) }) });
};

/**
 * Each piece costs 10, so the total tells the documents apart: 24 pieces come to 240, by which
 * documentOf finds them later. Given an edited row, the same call corrects that document, and
 * storedLine 0 ties the new line to its first stored one.
 */
const pieces = async (docKey: LedgerDocKey, qty: number, edited?: LedgerTxnRow) => {
  const items = [{ itemId: 1, qty, unitId: await unitOf(back, 'Pcs'), price: 10, ...(edited && { storedLine: 0 }) }];
  await post(back, docKey, { ref: `INV-${qty}`, items, total: qty * 10 }, edited);
};

/** The stock on both tills, and on one that is set up only now. */
const stocks = async () => {
  // The new till shares nothing but the session, so it shows what can be rebuilt from the service
  // alone. The comparison is part of every call, even where the returned stock isn't used.
  const fresh = new TestTill(front.session);
  await fresh.sync();
  for (const till of [back, fresh]) expect(shownOf(await till.books())).toEqual(shownOf(await front.books()));
  return (await front.books()).items[0]?.stock;
};

beforeEach(async () => {
  [front, back] = await openTwoTills(service);
  for (const short of ['Pcs', 'Box']) await front.write({ kind: 'createUnit', full: short, short });
  const [soap] = (await front.books()).items;
  if (soap)
    await front.write({ kind: 'updateItem', ...itemEditOf(soap, { unitId: await unitOf(front, 'Pcs'), stock: 48 }) });
  // Both tills have to know the units and the 48 pieces before a test begins, since the back sells
  // in pieces right away.
  await untilQuiet(front, back);
});

describe.each(['the office', 'the till'])('what a till moves in pieces counts in boxes, if %s syncs first', (first) => {
  const meet = () => untilQuiet(...(first === 'the office' ? [front, back] : [back, front]));

  // The number is the stock in boxes: 2, plus or minus the pieces divided by 24. Selling 12 leaves
  // 2 - 0.5 = 1.5, and buying 24 makes 2 + 1 = 3.
  it.each<[string, () => Promise<unknown>, number]>([
    ['sold', () => pieces('sale-invoices', 12), 1.5],
    ['taken back', () => pieces('sale-return', 12), 2.5],
    ['bought', () => pieces('purchase-bills', 24), 3],
    ['sent back', () => pieces('purchase-return', 24), 1],
    ['found', () => back.write({ kind: 'adjustStock', itemId: 1, delta: 12 }), 2.5],
    [
      'sold, and corrected before anybody heard of it',
      async () => {
        await pieces('sale-invoices', 24);
        await pieces('sale-invoices', 12, await documentOf(back, 240));
      },
      1.5,
    ],
  ])('%s', async (_what, move, stock) => {
    // Nothing is synced until both have written, so the back still counts in pieces when it moves
    // the soap.
    await countInBoxes(2);
    await move();
    await meet();
    expect(await stocks()).toBe(stock);
    const [bill] = (await front.books()).ledger;
    // A move that leaves no ledger document has nothing to delete, so its test ends here.
    if (!bill) return;
    // Deleting the document must give back in boxes what it moved in pieces: after the sale, 1.5 +
    // 0.5 is 2 again.
    await front.write({ kind: 'removeLedgerTxn', source: bill.__src });
    await untilQuiet(front, back);
    expect(await stocks()).toBe(2);
  });

  it('sold before the office counted', async () => {
    await pieces('sale-invoices', 12);
    // The count is made after the sale, so it stands as it is: 2 boxes, not 1.5, although the
    // office hadn't heard of the sale.
    await countInBoxes(2);
    await meet();
    expect(await stocks()).toBe(2);
  });

  it('sold and synced, and corrected while the office can’t sync', async () => {
    await countInBoxes(2);
    await pieces('sale-invoices', 24);
    // The service now has the sale of 24 pieces, but not yet the change to boxes. Only the
    // corrected 12 may count in the end.
    await back.sync();
    await pieces('sale-invoices', 12, await documentOf(back, 240));
    await meet();
    expect(await stocks()).toBe(1.5);
  });

  it('offered there, and sold in the office', async () => {
    const items = [{ itemId: 1, qty: 12, unitId: await unitOf(back, 'Pcs'), price: 10 }];
    const order = { docKey: 'sale-order', ref: 'SO-1', date: '10/03/2025', partyId: 0, items, total: 120 } as const;
    await countInBoxes(2);
    await back.write({ kind: 'postNonLedgerDoc', draft: order });
    await meet();
    const sold = [{ itemId: 1, qty: 12, unitId: await unitOf(front, 'Pcs'), price: 10, storedLine: 0 }];
    // The order reaches the front only through the sync above. The order itself takes no stock;
    // the sale made from it takes 12 pieces, or half a box.
    const converts = (await front.books()).nonLedgerDocs['sale-order'][0]?.__src;
    const sale = { ...order, docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', balance: 0 } as const;
    await front.write({ kind: 'postLedgerTxn', draft: { ...sale, items: sold }, converts });
    await untilQuiet(front, back);
    expect(await stocks()).toBe(1.5);
  });

  it('sold before the office counted, and corrected and deleted after it', async () => {
    await pieces('sale-invoices', 24);
    await pieces('sale-invoices', 48);
    await countInBoxes(2);
    // Both sales are already part of the count of 2, so only what changes afterwards is added: 24
    // corrected to 12 returns 0.5 box, and the deleted 48 return 2, which makes 4.5.
    await pieces('sale-invoices', 12, await documentOf(back, 240));
    await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 480)).__src });
    await meet();
    expect(await stocks()).toBe(4.5);
  });

  it('counted there, which nobody can tell in boxes', async () => {
    await countInBoxes();
    const [soap] = (await back.books()).items;
    if (soap) await back.write({ kind: 'updateItem', ...itemEditOf(soap, { stock: 36 }) });
    await meet();
    // Only the agreement of the tills matters here, as no number of boxes is expected.
    await stocks();
    for (const till of [front, back])
      expect((await till.sync()).differences).toEqual([
        'Soap: one till has counted it while another changed its unit. Count it again',
      ]);
  });
});
