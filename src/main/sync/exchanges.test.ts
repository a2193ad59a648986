// The days on which a part of the shop is replaced: the service, a computer, the books. Whatever it is, each record stands once
// on every till afterwards. The figures are worked out by hand.
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ApiError } from '#shared/apiError';
import { itemEditOf } from '#shared/rules/itemEdits';
import { count, documentOf, post } from './testDocuments';
import { shownOf } from './testShown';
import { TestTill, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
let others: TestService[];
let tills: [TestTill, TestTill, TestTill];

// Leaves the three tills with the same books: three sales, Rs 600 in cash and 47 of 50 soaps. They
// have to go quiet before the sales, because each sells item 1, which only the first till has
// created. Tests that name item 1 or party 1 by number rely on these being the first records.
beforeEach(async () => {
  [service, others] = [await startTestService(), []];
  const session = await service.openShop('owner@shop.pk');
  tills = [new TestTill(session), new TestTill(session), new TestTill(session)];
  await tills[0].write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', salePrice: 100, stock: 50 } });
  await tills[0].write({ kind: 'createParty', form: { name: 'Bilal' } });
  await untilQuiet(...tills);
  // Rs 300, 200 and 100 in cash, one soap each.
  for (const [at, till] of tills.entries()) await sell(till, `INV-${at + 1}`, 300 - at * 100);
  await untilQuiet(...tills);
});
// The mocks are restored because one test replaces Math.random, which would otherwise reach into
// the next. Services that a test starts have to be in `others` to be closed here.
afterEach(async () => {
  vi.restoreAllMocks();
  for (const one of [service, ...others]) await one.close();
});

/**
 * One piece goes out whatever the total is, so the stock is always 50 less the number of these
 * sales. That is what the check of the exchanges counts on.
 */
const sell = (till: TestTill, ref: string, total: number) =>
  post(till, 'sale-invoices', { ref, total, items: [{ itemId: 1, qty: 1, unitId: 0, price: total }] });

/**
 * Moves a till to another service by replacing its session; its books stay as they are. Without
 * `other` a new service is started and noted for closing. To bring several tills to the same one,
 * hand on what the first call returned.
 */
async function signInElsewhere(till: TestTill, other?: TestService): Promise<TestService> {
  const elsewhere = other ?? (await startTestService());
  if (!other) others.push(elsewhere);
  till.session = await elsewhere.signIn('owner@shop.pk');
  return elsewhere;
}

/**
 * Gives the tills that go on afterwards, or nothing if these are just the three from the set-up.
 */
type Exchange = () => Promise<TestTill[] | void>;

const EXCHANGES: Record<string, Exchange> = {
  async 'a new, empty service'() {
    const anew = await signInElsewhere(tills[0]);
    for (const till of tills.slice(1)) await signInElsewhere(till, anew);
  },

  // INV-4 is told to the second service only, and INV-5 is sold after the return. The first
  // service has to hear of both, though the till has already sent one of them elsewhere.
  async 'service A to B to A, with a sale at each'() {
    const [first] = tills;
    const before = first.session;
    await signInElsewhere(first);
    await sell(first, 'INV-4', 50);
    await first.sync();
    first.session = before;
    await sell(first, 'INV-5', 25);
  },

  async 'a start at its own service, on which one till took its own old account'() {
    const [first] = tills;
    const before = first.session;
    await signInElsewhere(first);
    await first.sync();
    first.session = before;
    await first.sync();
    // others[0] is the service that the first signInElsewhere has started, so the till meets its
    // earlier account again. Nothing is sold on the way, hence three sales and Rs 600 still.
    await signInElsewhere(first, others[0]);
    await first.sync();
    first.session = before;
  },

  // The copy knows just the three first sales. INV-4 is lost to the service by the first return to
  // it and INV-B1 by the second, so both can only come back from the tills.
  async 'an older copy of the service, put back twice'() {
    const copy = service.cloud.store.serialize();
    await sell(tills[0], 'INV-4', 50);
    await tills[0].sync();
    await service.putBack(copy, tills);
    await sell(tills[1], 'INV-B1', 25);
    await tills[1].sync();
    await service.putBack(copy, tills);
  },

  async 'a copied data folder, which goes on on another computer'() {
    // The copy starts from the very data of the first till, and then each sells something the
    // other hasn't. These must count as two sales, though both were made from the same state.
    const copy = new TestTill(tills[0].session, undefined, tills[0].backUp());
    await sell(tills[0], 'INV-4', 50);
    await sell(copy, 'INV-D1', 25);
    return [...tills, copy];
  },

  async 'a backup restored on a new computer while the old one goes on'() {
    await sell(tills[0], 'INV-4', 50);
    // The backup is taken with INV-4 in it and not yet sent. The old and the new computer thus
    // both hold that sale as their own news, and it may count only once; INV-5 exists on the old
    // one alone.
    const backup = tills[0].backUp();
    const computer = new TestTill(tills[0].session);
    await computer.restore(backup, { answer: 'keep' });
    await sell(tills[0], 'INV-5', 25);
    return [...tills, computer];
  },

  async 'both tills back to their own backups, each with a sale that the other has not heard of'() {
    const backups: [TestTill, ReturnType<TestTill['backUp']>][] = [];
    for (const [at, till] of tills.slice(0, 2).entries()) {
      // 50 / (at + 1) makes Rs 50 for the first till and Rs 25 for the second, so this exchange
      // adds Rs 75 as the others with sales do.
      await sell(till, at === 0 ? 'INV-4' : 'INV-B1', 50 / (at + 1));
      backups.push([till, till.backUp()]);
    }
    await untilQuiet(...tills);
    // Each backup has its own till's sale and lacks the other's, which both tills have received in
    // the meantime. Undoing what came after one backup must not remove the sale that the other one
    // brings back.
    for (const [till, backup] of backups) await till.restore(backup, { answer: 'undo' });
  },
};

/** What was sold in each: the three sales of Rs 600 from before, and what the exchange has added. */
const SOLD: Record<string, [count: number, cash: number]> = {
  'a new, empty service': [3, 600],
  'a start at its own service, on which one till took its own old account': [3, 600],
};

it.each(Object.keys(EXCHANGES))('%s leaves every record once on every till', { timeout: 60_000 }, async (name) => {
  const all = (await EXCHANGES[name]?.()) ?? tills;
  await untilQuiet(...all);
  // A till without any books gets all it has from the service. It shows that the service is
  // complete, and not just that the old tills agree among themselves.
  const fresh = new TestTill(all[0]?.session ?? tills[0].session);
  await fresh.sync();
  // An exchange that SOLD doesn't list adds two sales of Rs 50 and Rs 25: 3 + 2 = 5 sales and 600
  // + 75 = 675 in cash. A new exchange with other sales needs an entry there.
  const [count, cash] = SOLD[name] ?? [5, 675];
  for (const till of [...all, fresh]) {
    const shown = shownOf(await till.books());
    // Each sale took one soap, so five sales leave 45 and three leave 47. A sale counted twice
    // shows in the number, the cash and the stock.
    expect([shown.ledger.length, shown.cash, shown.parties.length, shown.items.map(({ stock }) => stock)]).toEqual([
      ...[count, cash, 1],
      [50 - count],
    ]);
    expect(shown).toEqual(shownOf(await fresh.books()));
  }
});

/** Each gives the tills that go on after it. One that has never synced counts, too. */
const NUMBERED: Record<string, Exchange> = {
  async 'a copied data folder that sells before the service answers'() {
    // The copy brings along the letters of the second till and hasn't synced yet, so it has to
    // come by others without any help from the service.
    return [...tills, new TestTill(tills[1].session, undefined, tills[1].backUp())];
  },

  async 'a computer that joins an older copy of the service before the last till has returned'() {
    // The copy is taken before the last till joins. After the return the service doesn't know that
    // till's letters, and could give the same ones to the next computer if these were drawn from
    // its own list alone.
    const copy = service.cloud.store.serialize();
    const last = new TestTill(tills[0].session);
    await last.sync();
    await service.putBack(copy, [...tills, last]);
    const next = new TestTill(tills[0].session);
    await next.sync();
    return [...tills, last, next];
  },

  async 'the account made anew on an empty computer, at a new service, before the first till has returned'() {
    const anew = await startTestService();
    others.push(anew);
    const session = await anew.openShop('owner@shop.pk');
    const next = new TestTill(session);
    // The new computer gets its letters while the new service has not yet heard of any of the
    // three old tills, which come with theirs only afterwards.
    await next.sync();
    for (const till of tills) till.session = session;
    return [...tills, next];
  },

  async 'new computers on which a cashier works before the owner has signed in'() {
    // Refuses each request, so these computers get nothing from the service, neither letters nor
    // word of one another, before the cashier writes on them.
    const refused = () => Promise.reject(new ApiError('The owner has to sign in here once.', 403));
    const anew = [new TestTill(tills[0].session), new TestTill(tills[0].session)];
    for (const till of anew) {
      await till.sync(refused);
      await till.write({ kind: 'createParty', form: { name: 'Sana' } });
    }
    return [...tills, ...anew];
  },

  async 'more tills than there are letters'() {
    // With the three from the set-up this makes 33 tills, more than the 26 single letters can tell
    // apart.
    const more = Array.from({ length: 30 }, () => new TestTill(tills[0].session));
    for (const till of more) await till.sync();
    return [...tills, ...more];
  },
};

it.each(Object.keys(NUMBERED))('%s leaves each till letters of its own', async (name) => {
  // Two letters are the same once in 576 times.
  let seed = 7;
  // The same run of numbers each time makes the outcome repeatable. The first is 7 * 16807 /
  // 2147483647, about 0.00005. The seed never becomes 0, so the results stay between 0 and 1 as
  // those of Math.random do, and the products are small enough to be exact.
  vi.spyOn(Math, 'random').mockImplementation(() => (seed = (seed * 16807) % 2147483647) / 2147483647);
  const before = tills.map(({ series }) => series);
  const all = (await NUMBERED[name]?.()) ?? [];
  // Taken before the tills go quiet. A till without letters drops out of this list but appears as
  // 'none' in the later one, so the comparison below also proves that each had its letters before
  // this sync.
  const early = all.flatMap(({ series }) => series ?? []);
  await untilQuiet(...all);
  const series = all.map((till) => till.series ?? 'none');
  expect(new Set(series).size).toBe(all.length);
  // Nobody's letters change, and none has a digit, which would be read as one of the number.
  expect([series, series.slice(0, 3)]).toEqual([early, before]);
  // The pattern lets empty letters pass, but as all have to differ, at most one till can be
  // without any.
  expect(series.every((letters) => /^[A-Z]*$/.test(letters))).toBe(true);
});

it('a new service, to which another till comes before one that had told the old service of the same, has it once', async () => {
  const [first, second] = tills;
  const add = async (till: TestTill, stock: number) => {
    await till.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', stock } });
    await till.write({ kind: 'createParty', form: { name: 'Asif', phone: '0300 1112223' } });
    // The clock moves on, so that what is written next bears a later time than this.
    await new Promise((done) => setTimeout(done, 2));
  };
  await add(second, 20);
  const tea = (await second.books()).items.find(({ name }) => name === 'Tea');
  const items = [{ itemId: tea?.id ?? 0, qty: 3, unitId: 0, price: 10 }];
  await post(second, 'sale-invoices', { ref: 'INV-B9', total: 30, items });
  await second.sync();
  // The first till goes to the new service without having synced since the second added the tea,
  // so it can't bring it along.
  const anew = await signInElsewhere(first);
  await first.sync();
  const alone = new TestTill(first.session);
  // Three have been sold by then.
  await add(alone, 17);
  await alone.sync();
  await signInElsewhere(second, anew);
  await untilQuiet(second, alone, first);
  for (const till of [first, second, alone]) {
    const shown = shownOf(await till.books());
    // The second till started with 20 and sold 3, and the new one was given the 17 that were left.
    // One tea with 17 is right; 14 would take the sale off twice, and 37 would add up both stocks.
    expect(shown.items.map(({ name, stock }) => [name, stock])).toContainEqual(['Tea', 17]);
    expect([shown.items.length, shown.parties.map(({ name }) => name)]).toEqual([2, ['Asif', 'Bilal']]);
  }
});

it('takes an item that was deleted and added again for a new one, also from an older copy of the service', async () => {
  const [first, second] = tills;
  const copy = service.cloud.store.serialize();
  // The copy doesn't know the mark of this till, and tells it anew what it has.
  await first.write({ kind: 'createCategory', name: 'Washing' });
  await first.sync();
  // The second till does both steps without syncing, so neither the service nor the others know of
  // the deletion when the older copy comes back with the old soap.
  await second.write({ kind: 'deleteItem', id: (await second.books()).items[0]?.id ?? 0 });
  await second.write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', salePrice: 100, stock: 20 } });
  await service.putBack(copy, tills);
  await untilQuiet(second, first, tills[2]);
  // There must be one soap with exactly 20. The three sales belong to the deleted one: 17 would
  // charge them to the new item, and two entries would mean that the old one had returned.
  for (const till of tills) expect((await till.books()).items.map(({ stock }) => stock)).toEqual([20]);
});

it('keeps what two tills have changed of one item while one of them was at another service', async () => {
  const [first, second] = tills;
  // Adds a code to those the till shows at that moment and syncs at once. itemEditOf starts from
  // the item as this till has it, so an edit made elsewhere rests on an older state. Without a
  // price the spread adds nothing.
  const edit = async (till: TestTill, code: string, salePrice?: number) => {
    const [soap] = (await till.books()).items;
    const changes = { altBarcodes: [...(soap?.altBarcodes ?? []), code], ...(salePrice && { salePrice }) };
    if (soap) await till.write({ kind: 'updateItem', ...itemEditOf(soap, changes) });
    await till.sync();
  };
  const before = second.session;
  await edit(first, '11', 120);
  await signInElsewhere(second);
  // This till hasn't seen the code 11 or the price of 120, so its item has the code 22 and still
  // costs 100. Taking either till's item as a whole would lose something; the codes have to be
  // joined and the price kept.
  await edit(second, '22');
  await edit(first, '12');
  second.session = before;
  await untilQuiet(second, first, tills[2]);
  for (const till of tills) {
    const [soap] = (await till.books()).items;
    expect([soap?.salePrice, soap?.altBarcodes.toSorted()]).toEqual([120, ['11', '12', '22']]);
  }
});

it.each([1, 2])('tells of no second till where an older copy of the service lacks %i later prices', async (lacks) => {
  const [first, second] = tills;
  const setPrice = (till: TestTill, price: number) => till.write({ kind: 'setItemPrice', itemId: 1, price });
  const copies: Buffer[] = [];
  for (const price of [110, 120, 130]) {
    await setPrice(price === 120 ? second : first, price);
    await untilQuiet(...tills);
    // The newest copy goes to the front: copies[0] has the price 130, copies[1] has 120 and
    // copies[2] has 110. The index is thus the number of later prices that a copy lacks.
    copies.unshift(service.cloud.store.serialize());
  }
  // The second till knew of 130 when it set 140. The one change follows from the other, so no
  // difference may be reported, even though the service has forgotten the steps between.
  await setPrice(second, 140);
  await service.putBack(copies[lacks] ?? Buffer.of(), tills);
  await untilQuiet(second, first, tills[2]);
  for (const till of tills) {
    expect((await till.books()).items).toMatchObject([{ salePrice: 140 }]);
    expect((await till.sync()).differences).toEqual([]);
  }
});

describe.each(['a new, empty service', 'an older copy of the service'])(
  '%s, to which first comes who had not synced',
  (exchange) => {
    let replace: () => Promise<void>;
    beforeEach(async () => {
      // The copy is made before the test does anything, so it knows only the set-up. `replace`
      // runs later, when the test has written its changes, and takes them away from the service.
      const copy = service.cloud.store.serialize();
      replace = async () => {
        if (exchange === 'an older copy of the service') return service.putBack(copy, tills);
        const anew = await signInElsewhere(tills[0]);
        for (const till of tills.slice(1)) await signInElsewhere(till, anew);
      };
    });

    it('has a count hold over what the other till had bought and counted before it', async () => {
      const [first, second] = tills;
      await post(second, 'purchase-bills', { ref: 'P-1', total: 600 });
      await count(second, 51);
      await second.sync();
      // The first till counts 50 without knowing of the six pieces bought or of the count of 51.
      // Its count is the later one and includes what lay there, so the stock is 50 and not 56.
      await count(first, 50);
      await replace();
      await untilQuiet(...tills);
      for (const till of tills) expect((await till.books()).items[0]?.stock).toBe(50);
    });

    it('has a count hold over what was sold before it', async () => {
      const [first, second] = tills;
      await post(first, 'sale-invoices', { ref: 'INV-9', total: 600 });
      // Six of 47 were sold before, and the count of 41 already shows that, though this till
      // hasn't heard of the sale. Taking the sale off again would make 35.
      await count(second, 41);
      await second.sync();
      await replace();
      await untilQuiet(...tills);
      for (const till of tills) expect((await till.books()).items[0]?.stock).toBe(41);
    });

    it('has an edit hold that takes back what another till knows, and the copy doesn’t', async () => {
      const [first] = tills;
      const { phone } = (await first.books()).parties[0]!;
      await first.write({ kind: 'updateParty', id: 1, changes: { phone: '0300 1112223' } });
      await untilQuiet(...tills);
      // This puts the first number back, which is also the one in the older copy. Compared with
      // the copy alone nothing seems changed, but the other tills still bring the number in
      // between, and the later edit must win over it.
      await first.write({ kind: 'updateParty', id: 1, changes: { phone } });
      await replace();
      await untilQuiet(...tills);
      for (const till of tills) expect((await till.books()).parties[0]?.phone).toBe(phone);
    });

    it.each([0, 1])(
      'keeps both edits of an item and of a customer, of which till %i made the later one',
      async (later) => {
        const [first, second] = tills;
        const edits = [
          async () => {
            await first.write({ kind: 'setItemPrice', itemId: 1, price: 120 });
            await first.write({ kind: 'updateParty', id: 1, changes: { phone: '0300 1112223' } });
          },
          async () => {
            const [soap] = (await second.books()).items;
            // The edit is built from the item as this till has it, still at the old price. Only
            // the size may count as changed, or the later edit would take back the 120.
            if (soap) await second.write({ kind: 'updateItem', ...itemEditOf(soap, { size: 'L' }) });
            await second.write({ kind: 'updateParty', id: 1, changes: { openingBalance: 500 } });
          },
        ];
        // Reversed, the second till's edit runs first, so that `later` names the till whose edit
        // comes last. The pause gives the two edits different times.
        for (const edit of later === 0 ? edits.toReversed() : edits) {
          await edit();
          await new Promise((done) => setTimeout(done, 2));
        }
        await second.sync();
        await replace();
        await untilQuiet(...tills);
        for (const till of tills) {
          const { items, parties } = await till.books();
          expect(items).toMatchObject([{ salePrice: 120, size: 'L' }]);
          expect(parties).toMatchObject([{ phone: '0300 1112223', openingBalance: 500 }]);
          expect((await till.sync()).differences).toEqual([]);
        }
      },
    );

    it.each([
      [0, 1, 2],
      [1, 0, 2],
      [1, 2, 0],
      [2, 0, 1],
    ] as const)(
      'keeps what each of three tills has changed of an item, made in the order %i, %i, %i',
      async (...order) => {
        const changes = [{ salePrice: 120 }, { size: 'L' }, { description: 'Fresh' }];
        // `changes` is indexed by the till and not by the turn: the first sets the price, the
        // second the size, the third the description, in whatever order they come.
        for (const at of order) {
          const [soap] = (await tills[at].books()).items;
          if (soap) await tills[at].write({ kind: 'updateItem', ...itemEditOf(soap, changes[at] ?? {}) });
          await new Promise((done) => setTimeout(done, 2));
        }
        await tills[0].sync();
        await replace();
        // The two that hadn't synced are named first and the one that had comes last, so the new
        // state is built up from those whose changes no service has seen.
        await untilQuiet(tills[1], tills[2], tills[0]);
        for (const till of tills) {
          expect((await till.books()).items).toMatchObject([{ salePrice: 120, size: 'L', description: 'Fresh' }]);
          expect((await till.sync()).differences).toEqual([]);
        }
      },
    );

    it.each([0, 1])(
      'keeps what the other one of two tills has done with a record, if till %i had synced',
      async (synced) => {
        const [first, second] = tills;
        const owed = { paymentMethod: 'credit', balance: 500 } as const;
        await post(second, 'sale-invoices', { ref: 'INV-9', total: 500, ...owed });
        // The second till has just sold to this customer on credit, which the first doesn't know.
        // The deletion must give way, as Rs 500 are still owed.
        await first.write({ kind: 'deleteParty', id: 1 });
        const corrected = {
          ref: 'INV-1',
          total: 300,
          items: [{ itemId: 1, qty: 1, unitId: 0, price: 300 }],
          partyId: null,
        };
        await post(first, 'sale-invoices', { ...corrected, date: '12/03/2025' }, await documentOf(first, 300));
        await new Promise((done) => setTimeout(done, 2));
        // Both correct the same sale from the same state, and this one is later. Only the date
        // differs, so the message has to name the 13th as holding and the 12th as given up.
        await post(second, 'sale-invoices', { ...corrected, date: '13/03/2025' }, await documentOf(second, 300));
        await tills[synced]?.sync();
        await replace();
        await untilQuiet(...tills);
        for (const till of tills) {
          expect(shownOf(await till.books()).parties).toMatchObject([{ name: 'Bilal', balance: 500 }]);
          // Sorted, the message on INV-1 comes first, because the opening quotation mark of the
          // other sorts after the Latin letters.
          expect((await till.sync()).differences.toSorted()).toEqual([
            expect.stringMatching(
              /^INV-1 was changed on two tills. The later change holds: .*, of 13.03.2025\. .*, of 12.03.2025$/,
            ),
            expect.stringMatching(/^“Bilal” was deleted on one till and used on another/),
          ]);
        }
      },
    );

    it.each([
      [0, 1, 2],
      [2, 1, 0],
    ] as const)(
      'has nothing to tell where one till has changed what it had of the other, if they come as %i, %i, %i',
      async (...order) => {
        const [first, second] = tills;
        for (const [till, before, after] of [
          [first, 300, 400],
          [second, 400, 500],
        ] as const) {
          await till.sync();
          await till.write({ kind: 'setItemPrice', itemId: 1, price: after });
          await post(till, 'sale-invoices', { ref: 'INV-1', total: after }, await documentOf(till, before));
          // The first till sends its 400, so that the second can take it over and build its 500 on
          // it. The second's change stays unsent until the service has been replaced.
          if (till === first) await till.sync();
        }
        await replace();
        await untilQuiet(...order.map((at) => tills[at]));
        for (const till of tills) {
          expect((await till.books()).items).toMatchObject([{ salePrice: 500 }]);
          expect((await till.sync()).differences).toEqual([]);
        }
      },
    );

    it('keeps a cheque cleared, and tells of an order that both have sold', async () => {
      const [first, second] = tills;
      await post(first, 'sale-invoices', { ref: 'INV-9', total: 500, paymentMethod: 'cheque' });
      const deal = { date: '10/03/2025', partyId: 1, items: [{ itemId: 1, qty: 1, unitId: 0, price: 90 }], total: 90 };
      await first.write({ kind: 'postNonLedgerDoc', draft: { docKey: 'sale-order', ref: 'SO-1', ...deal } });
      await untilQuiet(...tills);
      for (const till of [first, second]) {
        const { nonLedgerDocs, cheques } = await till.books();
        // The turn into a sale happens on both tills with the order still open in their books.
        // Each uses its own letters in the ref, so the two sales can't be recognised by an equal
        // number, only by the order they came from.
        const draft = {
          docKey: 'sale-invoices',
          type: 'Sale',
          ref: `INV-${till.series}7`,
          paymentMethod: 'cash',
          ...deal,
        } as const;
        await till.write({ kind: 'postLedgerTxn', draft, converts: nonLedgerDocs['sale-order'][0]?.__src });
        if (till === second)
          await till.write({ kind: 'settleCheque', id: cheques[0]?.id ?? 0, result: 'cleared', destination: 'cash' });
        const changes = { ref: 'INV-9', total: 500, paymentMethod: 'cheque', date: '13/03/2025' } as const;
        // The first till posts the sale with the cheque again, knowing nothing of the clearing
        // that the second does afterwards. It must leave neither a second cheque nor an open one.
        if (till === first) await post(till, 'sale-invoices', changes, await documentOf(till, 500));
        await new Promise((done) => setTimeout(done, 2));
      }
      await second.sync();
      await replace();
      await untilQuiet(...tills);
      for (const till of tills) {
        expect((await till.books()).cheques).toMatchObject([{ amount: 500, status: 'cleared' }]);
        expect((await till.sync()).differences).toContainEqual(expect.stringMatching(/one and the same document/));
      }
    });
  },
);

it('shares all else when a record is too long for the service, and names it until it is shorter', async () => {
  const [front, back] = tills;
  // Written straight into the table, so the time of change has to be set by hand for the till to
  // see something new. In hex each byte takes two characters, which makes a text of 61 million.
  front.db.exec("UPDATE products SET product_details = hex(zeroblob(30500000)), updated_at = '2026-12-31'");
  await sell(front, 'INV-9', 900);
  // The message has to come again in the second sync, as the item is still unsent then. INV-9 has
  // to get through all the same.
  for (const _cycle of [1, 2])
    expect((await front.sync()).lastError).toBe('Soap is too long for the other tills. Shorten what is in it.');
  await back.sync();
  expect((await back.books()).ledger.map(({ ref }) => ref)).toContain('INV-9');
  // The time is later than that of the long text, so this counts as a further change and the item
  // goes out at last, with the error gone.
  front.db.exec("UPDATE products SET product_details = 'Short', updated_at = '2027-01-01'");
  expect((await front.sync()).lastError).toBeNull();
  await back.sync();
  expect((await back.books()).items).toContainEqual(expect.objectContaining({ name: 'Soap', description: 'Short' }));
});
