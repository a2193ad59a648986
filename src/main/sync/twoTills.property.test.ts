import fc from 'fast-check';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ApiError, NoAnswer } from '#shared/apiError';
import type { BusinessData } from '#shared/erp/snapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { DEEDS, NothingToDo, offersIn, type DeedName } from './testDeeds';
import { documentsTwice, paidTooMuch, stocksOf } from './testFollows';
import { Model, figuresOf, serialOf } from './testModel';
import { shownOf } from './testShown';
import { TestTill, startTestService, untilQuiet, type Call, type Line, type TestService } from './testTills';

/**
 * The usual runs are always the same ones, so that a failure comes of the change at hand. `SYNC_RUNS=2000` looks much
 * further, at new ones each time. `SYNC_SEED` and `SYNC_PATH` repeat a failure.
 */
const { SYNC_RUNS, SYNC_SEED = SYNC_RUNS ? '' : '1', SYNC_PATH = '' } = process.env;
const RUNS = Number(SYNC_RUNS) || 25;
const REPLAY = SYNC_SEED ? { seed: Number(SYNC_SEED), path: SYNC_PATH } : {};
/** A run takes half a second, and a failure should be told within the time of the test. */
const MOST_SHRINKS = Number(process.env.SYNC_SHRINKS ?? 80);

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

type Side = 0 | 1;
const side = fc.constantFrom<Side>(0, 1);

/** Most runs keep to a few kinds of business, so that the tills meet on the same records often. */
const THEMES = {
  all: Object.keys(DEEDS) as DeedName[],
  documents: [
    'post',
    'post',
    'editDocument',
    'correctPaidBill',
    'removeDocument',
    'settleCheque',
    'deleteParty',
    'updateItem',
  ],
  sales: [
    'postSale',
    'editDocument',
    'editDocument',
    'correctPaidBill',
    'correctPaidBill',
    'removeDocument',
    'settleCheque',
  ],
  supplier: ['postForSupplier', 'postForSupplier', 'editDocument', 'correctPaidBill', 'removeDocument', 'settleCheque'],
  offers: ['offer', 'editOffer', 'editOffer', 'removeOffer'],
  items: [...deedsOf(/Item|Stock|Unit|Brand|[a-z]eCategory/), 'createItem', 'post', 'editDocument'],
  money: [...deedsOf(/Txn|Transfer|Account/), 'postSale', 'editDocument'],
  expenses: [...deedsOf(/Expense/), 'createExpense', 'updateExpense', 'createBankAccount', 'deleteBankAccount'],
  cheques: [...deedsOf(/Cheque|Party/), 'createCheque', 'settleCheque'],
} satisfies Record<string, DeedName[]>;
type Theme = keyof typeof THEMES;

function deedsOf(subject: RegExp): DeedName[] {
  return (Object.keys(DEEDS) as DeedName[]).filter((name) => subject.test(name));
}

const theme = fc.constantFrom<Theme>('all', 'all', ...(Object.keys(THEMES) as Theme[]));
const deed = fc.record({
  at: side,
  deed: fc.noShrink(fc.noBias(fc.nat(9999))),
  luck: fc.noShrink(fc.noBias(fc.nat())),
});
type Deed = typeof deed extends fc.Arbitrary<infer One> ? One : never;

/** The fate of one call. During a delay business goes on, and the other till may sync. */
const trouble = fc.record({
  /** Which call it meets, among those that send or those that ask. */
  sends: fc.constantFrom(true, true, false),
  nth: fc.nat(19),
  outcome: fc.constantFrom('answered', 'refused', 'broken', 'lost', 'lost'),
  /** No further call of the cycle gets through. */
  staysDown: fc.boolean(),
  delayed: fc.constantFrom('call', 'answer'),
  meanwhile: fc.array(fc.oneof({ weight: 3, arbitrary: deed }, fc.constant('other till syncs' as const)), {
    maxLength: 3,
  }),
});

/**
 * Calls that the cloud refuses for a whole cycle, while the rest goes on: that leaves a pull amid unsent or missing
 * rows.
 */
const OUTAGES = {
  none: () => false,
  'all that is sent': ({ method }: Call) => method !== 'GET',
  deletions: ({ path }: Call) => /delete/.test(path),
  'the lists that documents name': ({ method, path }: Call) =>
    method === 'GET' && /^\/api\/(companies|products|accounts|expense-categories)\b/.test(path),
  'the lists that items name': ({ method, path }: Call) =>
    method === 'GET' && /^\/api\/(categories|brands|units)\b/.test(path),
};

const sync = fc.record({
  syncs: side,
  outage: fc.constantFrom<keyof typeof OUTAGES>('none', 'none', ...(Object.keys(OUTAGES) as (keyof typeof OUTAGES)[])),
  /** Business at this till between its push and its pull, which then brings older copies of what was changed. */
  beforePull: fc.array(deed, { maxLength: 3 }),
  troubles: fc.array(trouble, { maxLength: 4 }),
  cutAtWrite: fc.oneof({ weight: 3, arbitrary: fc.constant(Infinity) }, fc.nat(15)),
  /** It is the last one of a sign-in. If it goes well, the next shift may start on empty books. */
  signsOut: fc.constantFrom(false, false, false, true),
});
type Sync = typeof sync extends fc.Arbitrary<infer One> ? One : never;
const UNTROUBLED = {
  outage: 'none',
  beforePull: [],
  troubles: [],
  cutAtWrite: Infinity,
  signsOut: false,
} satisfies Partial<Sync>;

/** A part of the shop that is replaced in the middle of business. */
const exchange = fc.record({
  exchanges: fc.constantFrom('the service', 'the service for a while', 'a computer'),
  at: side,
});
type Exchange = typeof exchange extends fc.Arbitrary<infer One> ? One : never;

const step = fc.oneof({ weight: 5, arbitrary: deed }, { weight: 2, arbitrary: sync });
const stepOrExchange = fc.oneof({ weight: 30, arbitrary: step }, { weight: 1, arbitrary: exchange });
const steps = fc.array(stepOrExchange, { maxLength: 70, size: 'max' });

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

/** How the tills begin: with one shop's books, the second with none, or each with what was made there before they met. */
const BEGINNINGS = ['shared', 'shared', 'empty', 'equal', 'different'] as const;
type Beginning = (typeof BEGINNINGS)[number];

/** Of these, two that are made on two tills become one. */
const SAME_ON_BOTH = /Unit|Category|Brand|Item/;

/** What is done before the tills have met. A renamed item would be another one. */
const BEFORE_MEETING: DeedName[] = [
  ...(['post', 'post', 'postSale', 'editDocument', 'removeDocument', 'offer'] as const),
  ...(['adjustStock', 'createExpense', 'deleteExpense', 'createCheque', 'settleCheque', 'postBankTxn'] as const),
];

/**
 * What is done before that to items that both tills have made. Each joins the stock of the till that sends it first, with
 * the bills and counts of that till alone. The model doesn't follow which one that is.
 */
const IN_ANY_ORDER = BEFORE_MEETING.filter((name) => !/^(post|adjustStock)$/.test(name));

/** The fields by which a deed is told in the story of a failure. */
const TELLING = 'draft form source pk id itemId ref name total amount paymentMethod result'.split(' ');

/** A shop with two tills, and the model of it. */
class Shop {
  readonly model = new Model();
  /** All steps so far, which the report of a failure lists. */
  readonly story: string[] = [];
  private serial = 0;

  constructor(
    readonly tills: [TestTill, TestTill],
    readonly fresh: TestTill,
    public theme: DeedName[],
    private readonly isCareless: boolean,
  ) {}

  /** Does the same at both tills, or at each its own with the same item codes. */
  async setUp(beginning: Beginning): Promise<void> {
    for (const [place, name] of SET_UP.entries()) {
      const luck = place * 7919;
      const op = await this.act({ at: 0, deed: 0, luck }, name);
      if (beginning === 'shared' || beginning === 'empty' || !op) continue;
      if (beginning === 'equal' && SAME_ON_BOTH.test(name)) await this.makeAlike(op);
      else await this.act({ at: 1, deed: 0, luck }, name, op);
    }
  }

  /** Makes the same at the second till. Only one till has counted an item, or both have the same number of it. */
  private async makeAlike(op: ErpWriteOp): Promise<void> {
    if (op.kind !== 'createItem') return this.tills[1].write(op);
    const { name, stock = 0 } = op.form;
    const item = this.model.masters.get(name);
    if (item && !stock) item.opening = 40;
    this.model.madeTwice.add(name);
    // Every other item has only its barcode in common: the item form gives each new one a code of its own.
    const isOdd = this.serial % 2 === 1;
    const itemCode = isOdd ? op.form.itemCode : `${op.form.itemCode}-b`;
    await this.tills[1].write({ ...op, form: { ...op.form, itemCode, stock: stock ? 0 : 40 } });
    // One till has entered the number with the item, the other by setting its stock later.
    const itemId = (await this.tills[1].books()).items.find((one) => one.name === name)?.id ?? 0;
    if (stock && isOdd) await this.tills[1].write({ kind: 'adjustStock', itemId, delta: stock });
  }

  async act(
    { at, deed, luck }: Deed,
    name = this.theme[deed % this.theme.length] ?? 'post',
    alike?: ErpWriteOp,
  ): Promise<ErpWriteOp | undefined> {
    const { model, isCareless } = this;
    const till = this.tills[at];
    const roll = (count: number): number => {
      luck = (Math.imul(luck, 1_664_525) + 1_013_904_223) >>> 0;
      return Math.floor((luck / 2 ** 32) * count);
    };
    try {
      const op: ErpWriteOp = DEEDS[name]({
        ...{ books: await till.books(), model, serial: ++this.serial },
        ...{ roll, isCareless },
      });
      if (op.kind === 'createItem' && alike?.kind === 'createItem') op.form.itemCode = alike.form.itemCode;
      this.story.push(`till ${at}: ${name} ${this.serial} ${JSON.stringify(op, TELLING)}`);
      await till.write(op);
      return op;
    } catch (error) {
      const isRefusal = isCareless && /already/.test(String(error));
      if (!(error instanceof NothingToDo) && !isRefusal) throw error;
      return undefined;
    }
  }

  async live(steps: readonly (Deed | Sync | Exchange)[]): Promise<void> {
    for (const step of steps) {
      if ('deed' in step) await this.act(step);
      else if ('exchanges' in step) await this.exchange(step);
      else await this.sync(step);
    }
  }

  /** Nothing is left that only the replaced part has. */
  private async exchange({ exchanges, at }: Exchange): Promise<void> {
    this.story.push(`exchanges ${exchanges} of till ${at}`);
    const till = this.tills[at];
    if (exchanges === 'a computer') {
      const copy = new TestTill(till.session, undefined, till.backUp());
      till.db.close();
      this.tills[at] = copy;
      return;
    }
    for (const one of [...this.tills].reverse()) await one.sync();
    await this.tills[1].sync();
    const before = till.session;
    const elsewhere = await service.openShop();
    if (exchanges === 'the service') for (const one of [...this.tills, this.fresh]) one.session = elsewhere;
    else {
      till.session = elsewhere;
      await till.sync();
      till.session = before;
    }
  }

  async sync(sync: Sync): Promise<void> {
    const { syncs: at, outage, cutAtWrite } = sync;
    this.story.push(`till ${at}: syncs, outage of ${outage}`);
    const { lastError } = await this.tills[at].sync(this.lineOf(sync), cutAtWrite);
    this.story.push(`till ${at}: ${lastError ?? 'has synced'}`);
    if (sync.signsOut && lastError === null)
      this.story.push(`till ${at}: signs out, ${(await this.tills[at].wipeIfSynced()).kind}`);
  }

  private lineOf({ syncs: at, outage, beforePull, troubles }: Sync): Line {
    const made = { sending: 0, asking: 0 };
    let isDown = false;
    const toDo = [...beforePull];
    return async (call, deliver) => {
      const { method, path } = call;
      if (isDown) throw new NoAnswer('The line is down.');
      if (path.startsWith('/api/companies')) for (const step of toDo.splice(0)) await this.act({ ...step, at });
      if (OUTAGES[outage](call)) throw new ApiError('Try again later.', 503);
      const sends = method !== 'GET';
      const nth = made[sends ? 'sending' : 'asking']++;
      // A cycle sends far fewer calls than it asks.
      const met = troubles.find((one) => one.sends === sends && (sends ? one.nth % 4 : one.nth) === nth);
      if (sends || met) this.story.push(`till ${at}: ${method} ${path} ${met?.outcome ?? ''}`);
      if (!met) return deliver();
      isDown = met.staysDown;
      const delay = async (): Promise<void> => {
        for (const step of met.meanwhile)
          await (step === 'other till syncs' ? this.sync({ ...UNTROUBLED, syncs: at ? 0 : 1 }) : this.act(step));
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

/** Opens a shop with two tills and a fresh third one that only listens. A failure tells all that was done there. */
async function inShop(
  service: TestService,
  { deeds, isCareless = true }: { deeds: DeedName[]; isCareless?: boolean },
  live: (shop: Shop, fresh: TestTill) => Promise<void>,
): Promise<void> {
  const session = await service.openShop();
  const [first, second, fresh] = [new TestTill(session), new TestTill(session), new TestTill(session)];
  const shop = new Shop([first, second], fresh, deeds, isCareless);
  try {
    await live(shop, fresh);
  } catch (error) {
    if (error instanceof Error) error.message += `\n${shop.story.join('\n')}`;
    throw error;
  } finally {
    for (const till of [...shop.tills, fresh]) till.db.close();
  }
}

type Shown = Record<'first' | 'second' | 'fresh', ReturnType<typeof shownOf>> & { books: BusinessData };

/** Lets two tills do business, and checks what they and a fresh third one show once all is quiet. */
function trading(isCareless: boolean, check: (shown: Shown, model: Model) => void) {
  const life = fc.record({ alone: fc.array(step, { maxLength: 15 }), together: steps });
  const beginning = fc.constantFrom(...BEGINNINGS);
  return fc.asyncProperty(fc.limitShrink(life, MOST_SHRINKS), theme, beginning, (life, theme, beginning) => {
    const deeds = beginning === 'equal' && !isCareless ? IN_ANY_ORDER : BEFORE_MEETING;
    return inShop(service, { deeds, isCareless }, async (shop, fresh) => {
      await shop.setUp(beginning);
      if (beginning === 'shared') for (const till of shop.tills) await till.sync();
      if (beginning === 'shared' || beginning === 'empty') shop.story.length = 0;
      else {
        await shop.live(life.alone);
        await untilQuiet(...shop.tills);
        shop.story.push('The tills have met.');
      }
      shop.theme = THEMES[theme];
      await shop.live(life.together);
      const [first, second] = shop.tills;
      await untilQuiet(first, second);
      expect([await fresh.sync(), fresh.sent()]).toMatchObject([{ lastError: null, pendingCount: 0 }, []]);
      const shown = async (till: TestTill) => shownOf(await till.books());
      const all = { first: await shown(first), second: await shown(second), fresh: await shown(fresh) };
      check({ ...all, books: await fresh.books() }, shop.model);
    });
  });
}

function expectSameBooks({ first, second, fresh }: Shown): void {
  expect(first, 'the first till').toEqual(fresh);
  expect(second, 'the second till').toEqual(fresh);
  // Nobody typed a price for a whole box. A bill may have been for one.
  const dear = fresh.items.filter(
    ({ boxPrice, packCost, purchasePrice, packQty }) =>
      boxPrice !== null || (packCost !== null && Math.abs(packCost / (packQty ?? 0) - purchasePrice) > 0.01),
  );
  expect(dear, 'boxes that cost other than what is in them').toEqual([]);
}

/** Nobody signs out between a backup and its restore, which would empty the books. */
const staysIn = <Step extends Deed | Sync>(step: Step): Step => ('deed' in step ? step : { ...step, signsOut: false });

/** Lets two tills do business, and restores a backup of the first one that was made in the middle of it. */
function restoring() {
  const some = fc.array(step, { maxLength: 30 });
  const few = fc.array(deed, { maxLength: 5 });
  const limited = fc.limitShrink(
    fc.record({ before: some, inBackup: few, after: some, unsent: few, areDamaged: fc.boolean() }),
    MOST_SHRINKS,
  );
  return fc.asyncProperty(limited, theme, ({ before, inBackup, after, unsent, areDamaged }, theme) =>
    inShop(service, { deeds: THEMES[theme] }, async (shop, fresh) => {
      const [first, second] = shop.tills;
      const live = (steps: typeof before) => shop.live(steps.map(staysIn));
      await shop.setUp('shared');
      await live(before);
      await untilQuiet(first, second);
      await live(inBackup.map((one) => ({ ...one, at: 0 })));
      const [backup, wanted] = [first.backUp(), shownOf(await first.books())];
      shop.story.push('The first till is backed up.');
      await live(after);
      await untilQuiet(first, second);
      await live(unsent.map((one) => ({ ...one, at: 0 })));
      await first.restore(backup, { areDamaged });
      shop.story.push(`The backup is restored${areDamaged ? ' in the place of damaged books' : ''}.`);
      expect(shownOf(await first.books()), 'the restored books').toEqual(wanted);
      await untilQuiet(first, second);
      await fresh.sync();
      for (const till of [first, second, fresh]) expect(shownOf(await till.books())).toEqual(wanted);
    }),
  );
}

/** Where a backup is restored whose later changes are to be kept, but not on the books that hold them. */
const PLACES = [
  'damaged books',
  'a new computer',
  'a filled computer',
  'the same books after an earlier restore',
] as const;

/** Unsent work keeps the record that it names, also if the cloud turns out to have that work already. */
const MAY_BE_KEPT = /^delete(Party|BankAccount|Item|Brand|Category|ExpenseCategory)/;

/** Restores a backup that holds unsent work, and keeps what was done since. */
function keeping() {
  const some = fc.array(step, { maxLength: 25 });
  const few = fc.array(deed, { maxLength: 6 });
  const limited = fc.limitShrink(
    fc.record({ before: some, unsent: few, unsentLater: few, after: some, place: fc.constantFrom(...PLACES) }),
    MOST_SHRINKS,
  );
  return fc.asyncProperty(limited, theme, ({ before, unsent, unsentLater, after, place }, theme) =>
    inShop(service, { deeds: THEMES[theme] }, async (shop, fresh) => {
      let [first] = shop.tills;
      const [, second] = shop.tills;
      const live = (steps: typeof before) => shop.live(steps.map(staysIn));
      await shop.setUp('shared');
      await live(before);
      await untilQuiet(first, second);
      await live(unsent.map((one) => ({ ...one, at: 0 })));
      const backup = first.backUp();
      shop.story.push('The first till is backed up.');
      shop.theme = shop.theme.filter((name) => !MAY_BE_KEPT.test(name));
      await live(unsentLater.map((one) => ({ ...one, at: 0 })));
      await untilQuiet(first, second);
      await live(after);
      await untilQuiet(first, second);
      const wanted = shownOf(await second.books());
      if (place === 'the same books after an earlier restore') await first.restore(first.backUp());
      else if (place !== 'damaged books') {
        first.db.close();
        shop.tills[0] = first = new TestTill(first.session);
      }
      if (place !== 'a new computer') await untilQuiet(first, second);
      await first.restore(backup, { areDamaged: place === 'damaged books', answer: 'keep' });
      shop.story.push(`The backup is restored on ${place}.`);
      await untilQuiet(first, second);
      await fresh.sync();
      for (const till of [second, first, fresh]) expect(shownOf(await till.books())).toEqual(wanted);
    }),
  );
}

/**
 * Each till learns the cloud's id of what it has sent. Else another till, which has pulled the record, would bring it back
 * as one of its own.
 */
const isAnswered = <Step extends Deed | Sync>(step: Step): Step =>
  'deed' in step
    ? step
    : {
        ...step,
        cutAtWrite: Infinity,
        troubles: step.troubles.map((one) => (one.outcome === 'lost' ? { ...one, outcome: 'refused' } : one)),
      };

/**
 * Puts an older copy of the service's file in its place. Together the tills have all that was done since, and perhaps
 * neither of them has heard of all.
 */
function losing() {
  const some = fc.array(step, { maxLength: 25 });
  const few = fc.array(deed, { maxLength: 4 });
  const limited = fc.limitShrink(
    fc.record({ before: some, after: some, unsent: few, firstBack: side, areInStep: fc.boolean() }),
    MOST_SHRINKS,
  );
  return fc.asyncProperty(limited, theme, async ({ before, after, unsent, firstBack, areInStep }, theme) => {
    const service = await startTestService();
    return inShop(service, { deeds: THEMES[theme] }, async (shop, fresh) => {
      const [first, second] = shop.tills;
      const live = (steps: typeof before) => shop.live(steps.map(staysIn));
      const shown = async (till: TestTill) => shownOf(await till.books());
      await shop.setUp('shared');
      await live(before);
      await untilQuiet(first, second);
      const copy = service.cloud.store.serialize();
      shop.story.push('The service is copied.');
      await live(areInStep ? after : after.map(isAnswered));
      if (areInStep) await untilQuiet(first, second);
      shop.theme = THEMES[theme].filter((name) => !MAY_BE_KEPT.test(name));
      await live(unsent.map((one) => ({ ...one, at: firstBack })));
      const wanted = await shown(shop.tills[firstBack]);
      await service.putBack(copy, [first, second, fresh]);
      shop.story.push(`The copy is put back, and till ${firstBack} comes first.`);
      await (firstBack === 0 ? untilQuiet(first, second) : untilQuiet(second, first));
      await fresh.sync();
      const all = { first: await shown(first), second: await shown(second), fresh: await shown(fresh) };
      if (areInStep) expect(all.fresh).toEqual(wanted);
      const books = await fresh.books();
      expect(documentsTwice(books, shop.model), 'documents that are there twice').toEqual([]);
      const stocks = stocksOf(books, shop.model);
      expect(stocks.shown, 'the stock').toEqual(stocks.reckoned);
      expectSameBooks({ ...all, books });
    }).finally(() => service.close());
  });
}

/** Restores a backup with unsent work on the second till, while the first one still has that work too. */
function sharing() {
  const some = fc.array(step, { maxLength: 10 });
  const few = fc.array(deed, { maxLength: 6 });
  const restore = fc.record({ areDamaged: fc.boolean(), answer: fc.constantFrom('undo' as const, 'keep' as const) });
  const troubled = fc.array(sync, { maxLength: 4 });
  const life = fc.record({ before: some, unsent: few, after: few, isSent: fc.boolean(), restore, troubled });
  return fc.asyncProperty(fc.limitShrink(life, MOST_SHRINKS), theme, (lived, theme) =>
    inShop(service, { deeds: THEMES[theme] }, async (shop, fresh) => {
      const { before, unsent, after, isSent, restore, troubled } = lived;
      const { tills } = shop;
      const [first, second] = tills;
      await shop.setUp('shared');
      await shop.live(before.map(staysIn));
      await untilQuiet(...tills);
      // What one till deletes, the other one still has.
      shop.theme = shop.theme.filter((name) => !/^(remove|delete)/.test(name));
      await shop.live(unsent.map((one) => ({ ...one, at: 0 })));
      const backup = first.backUp();
      if (isSent) await first.sync();
      await second.restore(backup, restore);
      shop.story.push(`The backup is restored on the second till: ${JSON.stringify({ ...restore, isSent })}`);
      await shop.live(after);
      const made = await documentsOn(shop.tills, shop.model);
      // Nobody works on meanwhile, so all documents are known.
      const troubles = (one: Sync) => one.troubles.map((trouble) => ({ ...trouble, meanwhile: [] }));
      await shop.live(troubled.map((one) => staysIn({ ...one, beforePull: [], troubles: troubles(one) })));
      await expectEachOnce(made, shop, fresh);
    }),
  );
}

/** Has each till go back to a backup of its own. Then the shop has what either of them holds. */
function goingBack() {
  const some = fc.array(step, { maxLength: 15 });
  const few = fc.array(deed, { maxLength: 6 });
  const both = fc.tuple(fc.boolean(), fc.boolean());
  const life = fc.record({ before: some, between: some, after: some, unsent: few, areDamaged: both });
  return fc.asyncProperty(fc.limitShrink(life, MOST_SHRINKS), theme, (lived, theme) =>
    inShop(service, { deeds: THEMES[theme] }, async (shop, fresh) => {
      const [first, second] = shop.tills;
      await shop.setUp('shared');
      await shop.live(lived.before.map(staysIn));
      await untilQuiet(first, second);
      const early = first.backUp();
      await shop.live(lived.between.map(staysIn));
      await untilQuiet(first, second);
      const late = second.backUp();
      await shop.live([...lived.after, ...lived.unsent].map(staysIn));
      await first.restore(early, { areDamaged: lived.areDamaged[0] });
      await second.restore(late, { areDamaged: lived.areDamaged[1] });
      shop.story.push(`Both tills have gone back: ${JSON.stringify(lived.areDamaged)}`);
      const made = await documentsOn(shop.tills, shop.model);
      await expectEachOnce(made, shop, fresh);
    }),
  );
}

/** The documents that any of these tills has, each by the number of its first form. */
async function documentsOn(tills: readonly TestTill[], model: Model): Promise<Set<number>> {
  const all = await Promise.all(tills.map((till) => till.books()));
  const documents = all.flatMap((books) => [...books.ledger, ...offersIn(books)]);
  return new Set(documents.map(({ total }) => model.firstSerialOf(serialOf(total))));
}

async function expectEachOnce(made: ReadonlySet<number>, { tills, model }: Shop, fresh: TestTill): Promise<void> {
  await untilQuiet(...tills);
  await fresh.sync();
  const books = await fresh.books();
  for (const till of tills) expect(shownOf(await till.books())).toEqual(shownOf(books));
  expect(documentsTwice(books, model), 'documents that are there twice').toEqual([]);
  expect([...(await documentsOn([fresh], model))].sort(), 'all documents').toEqual([...made].sort());
  const stocks = stocksOf(books, model);
  expect(stocks.shown, 'the stock').toEqual(stocks.reckoned);
}

const timeout = 120_000 + RUNS * 10_000;

it('brings back what an older copy of the service has lost', { retry: 0, timeout }, () =>
  fc.assert(losing(), { numRuns: RUNS, ...REPLAY, endOnFailure: true }),
);

it('brings a restored shop back on all tills, whatever was done since the backup', { retry: 0, timeout }, () =>
  fc.assert(restoring(), { numRuns: RUNS, ...REPLAY, endOnFailure: true }),
);

it('leaves one record of what two tills have out of one backup', { retry: 0, timeout }, () =>
  fc.assert(sharing(), { numRuns: RUNS, ...REPLAY, endOnFailure: true }),
);

it('has each record once after both tills went back to their own backups', { retry: 0, timeout }, () =>
  fc.assert(goingBack(), { numRuns: RUNS, ...REPLAY, endOnFailure: true }),
);

it('keeps all later changes when a backup with unsent work is restored', { retry: 0, timeout }, () =>
  fc.assert(keeping(), { numRuns: RUNS, ...REPLAY, endOnFailure: true }),
);

it('keeps two tills and a fresh third true to one set of books, whatever the line does', { retry: 0, timeout }, () =>
  fc.assert(
    trading(false, (shown, model) => {
      expect(figuresOf(shown.fresh, model), 'the model').toEqual(model.figures());
      expectSameBooks(shown);
    }),
    { numRuns: RUNS, ...REPLAY, endOnFailure: true },
  ),
);

it('brings the tills to the same books also when both change the same records', { retry: 0, timeout }, () =>
  fc.assert(
    trading(true, (shown, model) => {
      expect(documentsTwice(shown.books, model), 'documents that both have edited').toEqual([]);
      expect(paidTooMuch(shown.books, model), 'documents with money that nobody paid').toEqual([]);
      const stocks = stocksOf(shown.books, model);
      expect(stocks.shown, 'the stock').toEqual(stocks.reckoned);
      expectSameBooks(shown);
    }),
    { numRuns: RUNS, ...REPLAY, endOnFailure: true },
  ),
);
