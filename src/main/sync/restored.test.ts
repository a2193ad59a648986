import { afterAll, beforeAll, expect, it } from 'vitest';
import { shownOf } from './testShown';
import { TestTill, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

const shown = async (till: TestTill) => shownOf(await till.books());

it('brings old prices back everywhere', async () => {
  const session = await service.openShop();
  const [front, back] = [new TestTill(session), new TestTill(session)];
  await front.begin();
  await front.write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', salePrice: 100, stock: 50 } });
  await front.write({ kind: 'createParty', form: { name: 'Bilal' } });
  await untilQuiet(front, back);
  const before = await shown(front);
  const backup = front.backUp();
  await front.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
  await front.write({ kind: 'deleteParty', id: 1 });
  await front.write({ kind: 'adjustStock', itemId: 1, delta: 5 });
  await front.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', salePrice: 100, stock: 50 } });
  await untilQuiet(front, back);
  await front.restore(backup);
  expect(await shown(front)).toEqual({ ...before, adjustments: expect.anything() });
  await untilQuiet(front, back);
  expect(await shown(front)).toEqual({ ...before, adjustments: expect.anything() });
  expect(await shown(back)).toEqual(await shown(front));
});
