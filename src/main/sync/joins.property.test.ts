/*
 * Plays random histories of three tills that were used alone and then join one shop, and checks
 * the stock that they end with. Each run gives the tills their own goods, then carries out the
 * drawn deeds on the tills and in a small model beside them. The model splits stock in two:
 * `moved` adds up what was bought and sold on all the tills, and a count is the figure that this
 * is added to. At the end the first till must show count plus movements for each of the goods, and
 * the others must show the same as the first.
 */
import fc from 'fast-check';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { post } from './testDocuments';
import { shownOf } from './testShown';
import { TestTill, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.close());

/**
 * `ownItem` draws an index into this list with `fc.nat(2)`, so its length and that bound have to
 * change together.
 */
const GOODS = ['Honey', 'Sugar', 'Tea'];

/** How a till knows one of the goods: by the barcode on it, and perhaps by a number that means something else on another till. */
const ownItem = fc.record({
  good: fc.nat(2),
  number: fc.constantFrom('1', '2', '3'),
  goesBy: fc.constantFrom('barcode', 'number', 'both'),
  stock: fc.constantFrom(0, 50, 60),
});

/**
 * 'sells' stands twice so that it is drawn twice as often as each of the other deeds.
 */
const deed = fc.record({
  at: fc.nat(2),
  good: fc.constantFrom(...GOODS),
  does: fc.constantFrom('sells', 'sells', 'buys', 'adjusts', 'joins'),
  packets: fc.integer({ min: 1, max: 9 }),
});

/** What somebody has counted, if anybody has. The first count holds. */
type Count = Map<string, number>;

it(
  'has each of the goods once, with one stock, when tills that were used alone join in a shop',
  { retry: 0, timeout: 120_000 },
  () =>
    fc.assert(
      fc.asyncProperty(
        fc.tuple(...[0, 1, 2].map(() => fc.uniqueArray(ownItem, { selector: ({ good }) => good, maxLength: 3 }))),
        fc.array(deed, { maxLength: 14, size: 'max' }),
        async (own, deeds) => {
          const session = await service.openShop();
          const shop = { tills: new Set<TestTill>(), counted: new Map<string, number>() };
          const moved = new Map<string, number>();
          const tills: { till: TestTill; counted: Count; bills: number }[] = [];
          for (const items of own) {
            const [till, counted, numbers] = [new TestTill(session), new Map<string, number>(), new Set<string>()];
            for (const { good, number, goesBy, stock } of items) {
              const [name = '', barcode] = [GOODS[good], `896${good}`];
              // A number that this till has drawn before isn't used again. Good 0 with number 2
              // and 'both' gets item code 8960 and the further code 2; with 'number' it is the
              // other way round.
              const codes = goesBy === 'barcode' || numbers.has(number) ? [barcode] : [number, barcode];
              numbers.add(number);
              const [itemCode, ...altBarcodes] = goesBy === 'number' ? codes : codes.toReversed();
              const form = { name, itemCode, altBarcodes, salePrice: 100, purchasePrice: 70, stock };
              await till.write({ kind: 'createItem', form });
              moved.set(name, moved.get(name) ?? 0);
              // A stock of 0 is no count, so that the count of a till that joins later can still
              // hold.
              if (stock > 0) counted.set(name, stock);
            }
            tills.push({ till, counted, bills: 0 });
          }
          const sync = async ({ till, counted }: { till: TestTill; counted: Count }) => {
            // Only a first sync hands over counts. If one till brings 50 Honey and the next one
            // 60, 50 holds, while the sales of both count.
            if (!shop.tills.has(till))
              for (const [name, count] of counted) if (!shop.counted.has(name)) shop.counted.set(name, count);
            shop.tills.add(till);
            expect((await till.sync()).lastError).toBeNull();
          };
          for (const { at, good, does, packets } of deeds) {
            const one = tills[at];
            if (!one) continue;
            if (does === 'joins') await sync(one);
            const { till } = one;
            const itemId = (await till.books()).items.find(({ name }) => name === good)?.id;
            if (!itemId || does === 'joins') continue;
            const isJoined = shop.tills.has(till);
            const counted = isJoined ? shop.counted : one.counted;
            // Buying settles a count too, at 0 if there was none: after buying 4 Tea the model
            // expects 4, even if a till with 50 Tea joins later.
            if (does !== 'sells') counted.set(good, (counted.get(good) ?? 0) + (does === 'adjusts' ? packets : 0));
            if (does === 'adjusts') await till.write({ kind: 'adjustStock', itemId, delta: packets });
            else {
              moved.set(good, (moved.get(good) ?? 0) + (does === 'buys' ? packets : -packets));
              // Before they join, tills number their bills alike (1, 2), which must not merge
              // them. Afterwards the till's index keeps the numbers apart.
              await post(till, does === 'buys' ? 'purchase-bills' : 'sale-invoices', {
                ref: `${isJoined ? `${at}-` : ''}${++one.bills}`,
                partyId: null,
                items: [{ itemId, qty: packets, unitId: 0, price: 100 }],
                total: packets * 100,
                allowNegativeStock: true,
              });
            }
            // What the others haven't heard of yet is no count for them.
            if (isJoined && does !== 'sells') await sync(one);
          }
          for (const one of tills) await sync(one);
          const all = tills.map(({ till }) => till);
          await untilQuiet(...all);
          const stocks = [...moved].map(([name, change]) => [name, change + (shop.counted.get(name) ?? 0)]).sort();
          const [first, ...others] = await Promise.all(all.map(async (till) => shownOf(await till.books())));
          expect(first?.items.map(({ name, stock }) => [name, stock])).toEqual(stocks);
          for (const other of others) expect(other).toEqual(first);
          for (const till of all) till.db.close();
        },
      ),
      { numRuns: Number(process.env.SYNC_RUNS ?? 25) },
    ),
);
