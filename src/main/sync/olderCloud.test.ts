/*
 * Puts the service back to an older copy of its store while the tills go on, and checks that they
 * fill it up again. The tills still hold what the copy lacks, so the expected books are those from
 * before the loss plus what was sold since, with no sale twice.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { post } from './testDocuments';
import { shownOf } from './testShown';
import { TestTill, openTwoTills, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
let front: TestTill;
let back: TestTill;

beforeEach(async () => {
  service = await startTestService();
  [front, back] = await openTwoTills(service);
});
afterEach(() => service.close());

const shown = async (till: TestTill) => shownOf(await till.books());

it('brings back what an older copy of the service has lost, once, from whichever till has it', async () => {
  await post(front, 'sale-invoices', { total: 300, ref: 'INV-1' });
  await untilQuiet(front, back);
  const copy = service.cloud.store.serialize();
  await post(front, 'sale-invoices', { total: 400, ref: 'INV-2' });
  await post(front, 'sale-invoices', { total: 500, ref: 'INV-3' });
  await untilQuiet(front, back);
  await service.putBack(copy, [front, back]);
  await post(back, 'sale-invoices', { total: 700, ref: 'INV-4' });

  await untilQuiet(back, front);
  // This till starts with no books, so what it shows has come through the service. That proves
  // that the service has the lost sales again.
  const third = new TestTill(back.session);
  await untilQuiet(third, front, back);
  const { ledger, items, cash } = await shown(front);
  expect(ledger.map(({ ref, total }) => [ref, total])).toEqual([
    ['INV-1', 300],
    ['INV-2', 400],
    ['INV-3', 500],
    ['INV-4', 700],
  ]);
  // The four sales make 1900 at 100 apiece, so 19 of the 50 pieces are gone and 31 are left.
  expect([items.map(({ stock }) => stock), cash]).toEqual([[31], 1900]);
  expect([await shown(back), await shown(third)]).toEqual([await shown(front), await shown(front)]);
});

it.each(['sells', 'is off'])(
  'loses and doubles nothing when one copy is put back twice, while a till %s',
  async (deed) => {
    const sells = deed === 'sells';
    const copy = service.cloud.store.serialize();
    await post(front, 'sale-invoices', { total: 300, ref: 'INV-1' });
    // In the first case the back till hasn't heard of INV-1, so only the front till can bring it
    // back.
    await untilQuiet(...(sells ? [front] : [front, back]));
    await service.putBack(copy, [front, back]);
    if (sells) await post(back, 'sale-invoices', { total: 400, ref: 'INV-2' });
    await untilQuiet(sells ? back : front);
    await service.putBack(copy, [front, back]);
    await untilQuiet(front, back);
    const cash = sells ? 700 : 300;
    // With both sales the cash is 700 and the stock 43, otherwise 300 and 47. A sale that was sent
    // twice would show in both figures.
    expect(await shown(front)).toMatchObject({ cash, items: [{ stock: 50 - cash / 100 }] });
    expect(await shown(back)).toEqual(await shown(front));
  },
);
