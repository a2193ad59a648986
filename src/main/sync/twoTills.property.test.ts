import fc from 'fast-check';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NoAnswer } from '#shared/sync/client';
import { ApiError } from '#shared/sync/run';
import { DEEDS, NothingToDo, type DeedName } from './testDeeds';
import { Model, figuresOf } from './testModel';
import { shownOf } from './testShown';
import { TestTill, startTestService, untilQuiet, type Line, type TestService } from './testTills';

/** `SYNC_RUNS=2000` looks much further. */
const RUNS = Number(process.env.SYNC_RUNS) || 15;
const SEED = Number(process.env.SYNC_SEED) || undefined;

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

type Side = 0 | 1;
const side = fc.constantFrom<Side>(0, 1);

const OFTEN: DeedName[] = ['post', 'postSale', 'postForSupplier', 'editDocument', 'removeDocument', 'settleCheque'];
const NAMES = [...(Object.keys(DEEDS) as DeedName[]), ...OFTEN, ...OFTEN, ...OFTEN];
const deed = fc.record({ at: side, deed: fc.constantFrom(...NAMES), luck: fc.noShrink(fc.nat()) });
type Deed = typeof deed extends fc.Arbitrary<infer One> ? One : never;

/** What happens to one call. During a delay business goes on, and the other till may sync. */
const trouble = fc.record({
  /** Which call it meets, among those that send or those that ask. */
  sends: fc.boolean(),
  nth: fc.nat(19),
  outcome: fc.constantFrom('answered', 'refused', 'broken', 'lost', 'lost'),
  delayed: fc.constantFrom('call', 'answer'),
  meanwhile: fc.array(fc.oneof({ weight: 3, arbitrary: deed }, fc.constant('other till syncs' as const)), {
    maxLength: 3,
  }),
});
type Trouble = typeof trouble extends fc.Arbitrary<infer One> ? One : never;

const sync = fc.record({
  syncs: side,
  troubles: fc.array(trouble, { maxLength: 4 }),
  cutAtWrite: fc.oneof({ weight: 3, arbitrary: fc.constant(Infinity) }, fc.nat(15)),
});
const steps = fc.array(fc.oneof({ weight: 5, arbitrary: deed }, { weight: 2, arbitrary: sync }), {
  maxLength: 70,
  size: 'max',
});
type Steps = typeof steps extends fc.Arbitrary<infer All> ? All : never;

const SET_UP: DeedName[] = [
  'createUnit',
  'createUnit',
  'createUnitConversion',
  'createCategory',
  'createBrand',
  'createItem',
  'createItem',
  'createParty',
  'createParty',
  'createBankAccount',
  'createExpenseCategory',
];

/** A shop with two tills, and the model of it. */
class Shop {
  readonly model = new Model();
  private serial = 0;

  constructor(
    readonly tills: [TestTill, TestTill],
    private readonly isCareless: boolean,
  ) {}

  async act({ at, deed, luck }: Deed): Promise<void> {
    const { model, isCareless } = this;
    const till = this.tills[at];
    const roll = (count: number): number => {
      luck = (Math.imul(luck, 1_664_525) + 1_013_904_223) >>> 0;
      return Math.floor((luck / 2 ** 32) * count);
    };
    try {
      await till.write(DEEDS[deed]({ books: await till.books(), model, serial: ++this.serial, roll, isCareless }));
    } catch (error) {
      const isRefusal = isCareless && /already/.test(String(error));
      if (!(error instanceof NothingToDo) && !isRefusal) throw error;
    }
  }

  lineOf(at: Side, troubles: Trouble[]): Line {
    const made = { sending: 0, asking: 0 };
    return async ({ method }, deliver) => {
      const sends = method !== 'GET';
      const nth = made[sends ? 'sending' : 'asking']++;
      // A cycle sends far fewer calls than it asks.
      const met = troubles.find((one) => one.sends === sends && (sends ? one.nth % 6 : one.nth) === nth);
      if (!met) return deliver();
      const delay = async (): Promise<void> => {
        for (const step of met.meanwhile)
          await (step === 'other till syncs' ? this.tills[at ? 0 : 1].sync() : this.act(step));
      };
      if (met.delayed === 'call') await delay();
      if (met.outcome === 'refused') throw new ApiError('Try again later.', 503);
      if (met.outcome === 'broken') throw new NoAnswer('The line broke.');
      const answer = await deliver();
      if (met.delayed === 'answer') await delay();
      if (met.outcome === 'lost') throw new NoAnswer('The answer was lost.');
      return answer;
    };
  }
}

/** Lets two tills do business, and answers what they and a fresh third one show once all is quiet. */
async function trade(all: Steps, startsShared: boolean, isCareless: boolean) {
  const session = await service.openShop();
  const shop = new Shop([new TestTill(session), new TestTill(session)], isCareless);
  const fresh = new TestTill(session);
  try {
    for (const [luck, deed] of SET_UP.entries()) await shop.act({ at: 0, deed, luck: luck * 7919 });
    if (startsShared) for (const till of shop.tills) await till.sync();
    for (const step of all) {
      if ('deed' in step) await shop.act(step);
      else await shop.tills[step.syncs].sync(shop.lineOf(step.syncs, step.troubles), step.cutAtWrite);
    }
    await untilQuiet(...shop.tills);
    expect(await fresh.sync()).toMatchObject({ lastError: null, pendingCount: 0 });
    expect(fresh.sent()).toEqual([]);
    const [first, second] = shop.tills;
    const shown = async (till: TestTill) => shownOf(await till.books());
    return { model: shop.model, first: await shown(first), second: await shown(second), third: await shown(fresh) };
  } finally {
    for (const till of [...shop.tills, fresh]) till.db.close();
  }
}

const timeout = 60_000 + RUNS * 10_000;
const mostlyShared = fc.constantFrom(true, true, true, false);

it('keeps two tills and a fresh third true to one set of books, whatever the line does', { retry: 0, timeout }, () =>
  fc.assert(
    fc.asyncProperty(steps, mostlyShared, async (all, startsShared) => {
      const { model, first, second, third } = await trade(all, startsShared, false);
      for (const shown of [third, first, second]) expect(figuresOf(shown)).toEqual(model.figures());
      expect(first).toEqual(third);
      expect(second).toEqual(third);
    }),
    { numRuns: RUNS, seed: SEED },
  ),
);

it('brings the tills to the same books also when both change the same records', { retry: 0, timeout }, () =>
  fc.assert(
    fc.asyncProperty(steps, mostlyShared, async (all, startsShared) => {
      const { first, second, third } = await trade(all, startsShared, true);
      expect(first).toEqual(third);
      expect(second).toEqual(third);
    }),
    { numRuns: RUNS, seed: SEED },
  ),
);
