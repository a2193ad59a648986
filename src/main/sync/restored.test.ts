/*
 * Makes backups on tills, restores them while other tills of the shop go on, and compares what all
 * of them show once they have synced. A restore without an answer, or with 'undo', takes the shop
 * back to the backup, and other tills keep what they hadn't sent; with 'keep' the backup only adds
 * what is missing and later changes stay. `areDamaged` says that the books being replaced can't be
 * compared with. One service runs for the whole file, and each test gets a new pair of tills that
 * start with Bilal and 50 Soap at 100, from which the expected figures follow.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { NoAnswer } from '#shared/apiError';
import type { LedgerDraft } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { todayStr } from '#shared/rules/dates';
import { itemEditOf } from '#shared/rules/itemEdits';
import { SYNC_STEPS } from '#shared/sync/steps';
import { documentOf, post } from './testDocuments';
import { RECORDS } from './testRecords';
import { shownOf } from './testShown';
import { TestTill, openTwoTills, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
let front: TestTill;
let back: TestTill;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

// Some tests put another till in `front`, so both variables are filled anew before each test.
beforeEach(async () => void ([front, back] = await openTwoTills(service)));

const shown = async (till: TestTill) => shownOf(await till.books());

/**
 * A name that isn't there gives 0, which belongs to no record. Ids are looked up by name because
 * they are the till's own and may differ between tills.
 */
const idOf = (rows: { id: number; name: string }[], wanted: string): number =>
  rows.find(({ name }) => name === wanted)?.id ?? 0;

/** The service keeps the right time meanwhile. */
async function withClock(off: number, work: () => Promise<unknown>): Promise<void> {
  const present = Date.now;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => present() + off);
  // The clock is put right even when the work fails, or the tests after it would run at the wrong
  // time.
  await work().finally(() => clock.mockRestore());
}

/**
 * The price is fixed at 100, so the total also tells the pieces: 300 takes 3 from stock. Totals
 * should therefore be multiples of 100. The whole total stays owed, so such a sale adds to the
 * party's balance and brings no cash.
 */
const saleOf = ({ ref, partyId, itemId, total }: Record<'partyId' | 'itemId' | 'total', number> & { ref: string }) =>
  ({
    ...{ docKey: 'sale-invoices', type: DOC_KINDS['sale-invoices'].txnTitle, ref, date: '10/03/2025', partyId },
    items: [{ itemId, qty: total / 100, unitId: 0, price: 100 }],
    ...{ total, balance: total, paymentMethod: 'credit' },
  }) satisfies LedgerDraft;

/** Sells soap on credit to the shop's first party. */
async function sell(till: TestTill, ref: string, total: number, taxAuthorityPending = false): Promise<void> {
  const { items, parties } = await till.books();
  const draft = saleOf({ ref, partyId: parties[0]?.id ?? 0, itemId: idOf(items, 'Soap'), total });
  await till.write({ kind: 'postLedgerTxn', draft: { ...draft, taxAuthorityPending } });
}

/**
 * The front till is matched against the fields that are given, and the back till then against
 * everything the front one shows. A list must match in length too, so a record that is there
 * twice, or should be gone, fails the test.
 */
const expectEverywhere = async (expected: object) => {
  await untilQuiet(front, back);
  expect(await shown(front)).toMatchObject(expected);
  expect(await shown(back)).toEqual(await shown(front));
};

describe('a backup that a till made while it was used alone', () => {
  it.each([
    ['on that till', 'keep'],
    ['on that till', 'undo'],
    ['on another till', 'keep'],
    ['on another till', 'undo'],
    ['on a computer that then meets the others', 'keep'],
  ] as const)('stands once with what the others have, %s: %s', async (place, answer) => {
    const asif = { name: 'Asif', phone: '03001112223' };
    await front.write({ kind: 'createParty', form: asif });
    await untilQuiet(front, back);

    // This till enters the same party and an item with the same code by itself before it has ever
    // synced, so the shop has two origins for one record.
    const alone = new TestTill(front.session);
    await alone.write({ kind: 'createParty', form: asif });
    await alone.write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', salePrice: 110, stock: 20 } });
    await alone.write({ kind: 'adjustStock', itemId: 1, delta: 5 });
    await sell(alone, 'INV-7', 300);
    // The backup is from before the till first syncs, so it knows nothing of the others. It shows
    // 22 Soap: 20 counted, 5 added and 3 sold.
    const [backup, backedUp] = [alone.backUp(), await shown(alone)];
    await untilQuiet(alone, front);

    const [soap] = (await front.books()).items;
    if (soap) await front.write({ kind: 'updateItem', ...itemEditOf(soap, { name: 'Green soap' }) });
    await untilQuiet(front, back, alone);
    const present = await shown(front);
    // The shop's 50 holds as the count, and the 3 pieces that the lone till sold come off it. Its
    // own 20 and the 5 added to them are not added on top.
    expect(present.items).toMatchObject([{ name: 'Green soap', stock: 47 }]);

    // All three are set up whichever is chosen, but the new till touches the service only if it is
    // the one that restores.
    const till = {
      'on that till': alone,
      'on another till': back,
      'on a computer that then meets the others': new TestTill(front.session),
    }[place];
    await till.restore(backup, { answer });
    await untilQuiet(till, alone, front, back);
    // With 'keep' the old name and the count of 20 must not come back. With 'undo' all the tills
    // go back to the lone till's own books, with 22 pieces.
    for (const one of [till, alone, front, back])
      expect(await shown(one)).toEqual(answer === 'keep' ? present : backedUp);
  });
});

it.each([false, true])(
  'tells the others what a till has removed, if its books were damaged: %s',
  async (areDamaged) => {
    const backup = front.backUp();
    await sell(front, 'INV-7', 300);
    // This sale is synced before the restore, so it is removed as well and counts as the second of
    // the two sales.
    await sell(back, 'INV-8', 400);
    await front.write({ kind: 'createParty', form: { name: 'Sana' } });
    await untilQuiet(back, front);
    await front.restore(backup, { areDamaged });
    await untilQuiet(front, back);
    expect((await shown(back)).ledger).toEqual([]);
    // Numbers can be given only where the replaced books can be compared with the backup. With
    // damaged books the message just says that sales were removed.
    const what = areDamaged ? 'sales' : '2 sales and 1 party';
    // The tills have already synced by now, so the message must still be there at a later sync.
    expect((await back.sync()).differences).toEqual([
      `On ${todayStr()} a till went back to a backup, which removed ${what}`,
    ]);
  },
);

it('tells what one till has changed and a backup on another has put back', async () => {
  // Finds the bill by its present total on that till, so `from` has to be what the till shows at
  // that moment.
  const total = async (till: TestTill, from: number, to: number) =>
    post(till, 'sale-invoices', { total: to }, await documentOf(till, from));
  await post(front, 'sale-invoices', { total: 200 });
  await untilQuiet(front, back);
  const backup = front.backUp();
  await total(front, 200, 300);
  await front.write({ kind: 'setItemPrice', itemId: 1, price: 120 });
  await untilQuiet(front, back);
  // The back till doesn't send these two changes before the restore. They meet the restored values
  // only afterwards, and as they are the earlier ones they give way and are told.
  await total(back, 300, 400);
  await back.write({ kind: 'setItemPrice', itemId: 1, price: 130 });
  await front.restore(backup);
  await untilQuiet(front, back);
  const how = 'was changed on one till, and put back by a backup on another. The later change holds:';
  // Sorted, because the order in which differences are told is not what is tested.
  expect((await front.sync()).differences.toSorted()).toEqual([
    `INV-1 ${how} total 200, paid 200 by cash. The other was: total 400, paid 400 by cash`,
    `“Soap”: the sale price ${how} 100. The other was: 130`,
  ]);
});

it('tells of no two changes where a till that was set up with a copy hears how the first one went on', async () => {
  await post(front, 'sale-invoices', { total: 200 });
  await untilQuiet(front, back);
  const correct = async (from: number, to: number) => {
    await post(front, 'sale-invoices', { total: to }, await documentOf(front, from));
    await front.write({ kind: 'setItemPrice', itemId: 1, price: to });
  };
  await correct(200, 300);
  // A backup passed here becomes the till's books from the start, without a restore. The copy
  // therefore holds the correction to 300 as its own, not yet sent.
  const copy = new TestTill(front.session, SYNC_STEPS, front.backUp());
  await untilQuiet(front, back);
  // The front till goes on to 400 from the same 300. The copy's 300 is an earlier step of that
  // history, not a second change, so nobody is to be told of a clash.
  await correct(300, 400);
  await untilQuiet(front, back, copy);
  for (const till of [front, back, copy]) expect((await till.sync()).differences).toEqual([]);
});

it.each(['the old till', 'the new till'])(
  'keeps what both a till and one that was set up from its backup have changed before they share their books, if %s syncs first',
  async (first) => {
    // A shop of its own is needed here, as these two tills must not have shared anything through
    // the service before.
    const session = await service.openShop();
    const [old, anew] = [new TestTill(session), new TestTill(session)];
    await old.write({ kind: 'createItem', form: { name: 'Nails', itemCode: '1', salePrice: 10, stock: 90 } });
    await old.write({ kind: 'createParty', form: { name: 'Bilal', phone: '0300' } });
    await anew.restore(old.backUp(), { answer: 'keep' });
    // The two tills change different fields of the same item and party: price and address here,
    // barcodes and `gstin` there. All four must survive, which fails if one till's whole record
    // replaces the other's.
    await old.write({ kind: 'setItemPrice', itemId: 1, price: 12 });
    await old.write({ kind: 'updateParty', id: 1, changes: { address: 'Mall Road' } });
    const [nails] = (await anew.books()).items;
    if (nails) await anew.write({ kind: 'updateItem', ...itemEditOf(nails, { altBarcodes: ['8964'] }) });
    await anew.write({ kind: 'updateParty', id: 1, changes: { gstin: 'G-1' } });
    // `untilQuiet` gets the tills in the order to be tried, and the result must not depend on it.
    await untilQuiet(...(first === 'the old till' ? [old, anew] : [anew, old]));
    for (const till of [old, anew])
      expect(await shown(till)).toMatchObject({
        items: [{ salePrice: 12, altBarcodes: ['8964'], stock: 90 }],
        parties: [{ address: 'Mall Road', gstin: 'G-1' }],
      });
  },
);

it.each(['the old till', 'the new till'])(
  'tells of a bill that both a till and one that was set up from its backup have corrected, if %s syncs first',
  async (first) => {
    const session = await service.openShop();
    const [old, anew] = [new TestTill(session), new TestTill(session)];
    await old.write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', salePrice: 100, stock: 50 } });
    await old.write({ kind: 'createParty', form: { name: 'Bilal' } });
    await post(old, 'sale-invoices', { total: 300 });
    await anew.restore(old.backUp(), { answer: 'keep' });
    // Both correct the same bill, the old till first and the new one after it. The 700 is thus the
    // later change, also when the old till's 500 reaches the service last.
    for (const [till, total] of [
      [old, 500],
      [anew, 700],
    ] as const)
      await post(till, 'sale-invoices', { total }, (await till.books()).ledger[0]);
    await untilQuiet(...(first === 'the old till' ? [old, anew] : [anew, old]));
    expect((await anew.books()).ledger).toMatchObject([{ total: 700 }]);
    // The total that holds is named before the one that lost, which is why the pattern wants 700
    // ahead of 500.
    expect((await old.sync()).differences).toMatchObject([expect.stringMatching(/changed on two tills.*700.*500/)]);
  },
);

it('keeps what both a till and a copy of its data folder have changed of an item that neither had sent', async () => {
  await front.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', salePrice: 100 } });
  // Tea hasn't been sent when the copy is made, so both tills will send it as new.
  const copy = new TestTill(front.session, SYNC_STEPS, front.backUp());
  const tea = (await copy.books()).items.find(({ name }) => name === 'Tea')!;
  await front.write({ kind: 'setItemPrice', itemId: tea.id, price: 120 });
  await copy.write({ kind: 'updateItem', ...itemEditOf(tea, { name: 'Green tea' }) });
  await untilQuiet(front, copy);
  // The list must have exactly two items: one Tea with the new name and the new price, not a Tea
  // from each till.
  for (const till of [front, copy])
    expect((await shown(till)).items).toMatchObject([{ name: 'Green tea', salePrice: 120 }, { name: 'Soap' }]);
});

it.each(['before', 'after'])(
  'tells what a lost till had changed, where another has edited the record since, if its backup comes %s the first sync',
  async (when) => {
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 120 });
    await front.write({ kind: 'updateParty', id: 1, changes: { openingBalance: 700 } });
    const [own] = (await front.books()).items;
    if (own) await front.write({ kind: 'updateItem', ...itemEditOf(own, { altBarcodes: ['8964'] }) });
    // None of the three changes above has been sent. The front till is given up below without
    // another sync, so they live on in this backup alone.
    const backup = front.backUp();
    const [soap] = (await back.books()).items;
    if (soap) await back.write({ kind: 'updateItem', ...itemEditOf(soap, { name: 'Green soap' }) });
    await back.write({ kind: 'updateParty', id: 1, changes: { address: 'Mall Road' } });
    await back.sync();
    front = new TestTill(front.session);
    // In this case the new till already has the back till's edits when the backup comes. In the
    // other it hears of them only afterwards.
    if (when === 'after') await front.sync();
    await front.restore(backup, { answer: 'keep' });
    // The back till's edits came later, so its price of 100 and its opening balance, which isn't
    // set, hold against 120 and 700. The added barcode is kept and told as no clash.
    await expectEverywhere({
      items: [{ name: 'Green soap', salePrice: 100, altBarcodes: ['8964'] }],
      parties: [{ address: 'Mall Road' }],
    });
    expect((await front.sync()).differences.toSorted()).toEqual([
      '“Bilal”: the Opening Balance was changed on two tills. The later change holds: not set. The other was: 700',
      '“Green soap”: the sale price was changed on two tills. The later change holds: 100. The other was: 120',
    ]);
  },
);

describe.each([
  ['compared with the books that it replaces', false],
  ['compared with the cloud, as those are damaged', true],
])('a restored shop, %s,', (_how, areDamaged) => {
  it('keeps what another till had not sent, with its party and item', async () => {
    await sell(front, 'INV-1', 300);
    await untilQuiet(front, back);
    const backup = front.backUp();
    await sell(back, 'INV-2', 500);
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
    await sell(front, 'INV-3', 700);
    // INV-3, this adjustment and the price of 900 are all sent before the restore, so the cloud
    // has them and must be told that they are undone.
    await front.write({ kind: 'adjustStock', itemId: 1, delta: -3 });
    await front.sync();
    await front.restore(backup, { areDamaged });
    await front.sync();
    const { ledger, parties } = await shown(front);
    // Only the front till has synced so far. INV-3 is gone, and INV-2 can't be here yet, as the
    // back till hasn't sent it.
    expect([ledger.map(({ ref }) => ref), parties[0]?.balance]).toEqual([['INV-1'], 300]);
    // Bilal owes 300 and 500. The stock is 50 less 3 and 5, so 42: neither the 7 pieces of INV-3
    // nor the adjustment may still count.
    await expectEverywhere({
      ledger: [{ ref: 'INV-1' }, { ref: 'INV-2', partyId: 'Bilal', items: [{ item: 'Soap' }] }],
      parties: [{ name: 'Bilal', balance: 800 }],
      items: [{ salePrice: 100, stock: 42 }],
    });
  });

  it('keeps of an item what another till has edited before it heard of the restore, and nothing that is undone', async () => {
    const backup = front.backUp();
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
    await untilQuiet(front, back);
    await front.restore(backup, { areDamaged });
    // The back till still shows 900 when it edits the size. Only the size is its own change, so
    // the old price must not come back with it.
    const [soap] = (await back.books()).items;
    if (soap) await back.write({ kind: 'updateItem', ...itemEditOf(soap, { size: 'L' }) });
    await back.sync();
    await expectEverywhere({ items: [{ salePrice: 100, size: 'L' }] });
  });

  it('keeps what another till sells before the restore and sends before this one asks', async () => {
    const backup = front.backUp();
    await sell(back, 'INV-2', 500);
    await front.restore(backup, { areDamaged });
    // The sale is from before the restore but gets to the cloud after it, and before the front
    // till has told the cloud of the restore. It must not be taken for something to undo.
    await back.sync();
    await expectEverywhere({ ledger: [{ ref: 'INV-2' }], parties: [{ balance: 500 }], items: [{ stock: 45 }] });
  });

  // Five minutes ahead and a whole day behind.
  it.each([300_000, -86_400_000])(
    'goes back to the restore and no further with a clock that is %d ms off',
    async (off) => {
      const backup = front.backUp();
      await sell(front, 'INV-1', 300);
      await untilQuiet(front, back);
      // Only the restore and the first sync after it run with the wrong clock. INV-1 was sent
      // before and must go, INV-2 was not and must stay, however the times compare.
      await withClock(off, () => front.restore(backup, { areDamaged }));
      await sell(back, 'INV-2', 500);
      await back.sync();
      await withClock(off, () => front.sync());
      await expectEverywhere({ ledger: [{ ref: 'INV-2' }], parties: [{ balance: 500 }] });
    },
  );

  it.each([
    ['the clock here is ahead', 10, 0],
    ['its own clock is ahead', 0, 10],
    ['its own clock is behind, and it hasn’t heard of the restore', 0, -10],
  ])('heeds what another till deletes afterwards, also if %s', async (_how, here, there) => {
    back.minutesAhead = there;
    await sell(back, 'INV-1', 300);
    await untilQuiet(front, back);
    const backup = front.backUp();
    // The backup holds INV-1, so the restore itself removes nothing. With this clock 10 minutes
    // ahead, the deletion below bears an earlier time than the restore and still has to win.
    await withClock(here * 60_000, () => front.restore(backup, { areDamaged }).then(() => front.sync()));
    // The till whose clock is behind is left without a sync, so that it deletes the sale without
    // knowing of the restore.
    if (there >= 0) await back.sync();
    await back.write({ kind: 'removeLedgerTxn', source: (await back.books()).ledger[0]!.__src });
    await expectEverywhere({ ledger: [], parties: [{ balance: 0 }], items: [{ stock: 50 }] });
  });

  it('leaves another till whole what it had not sent, with a party, an account and an item that the backup lacks', async () => {
    const backup = front.backUp();
    await front.write({ kind: 'createParty', form: { name: 'Asif', openingBalance: 50 } });
    await front.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '42', opening: 1000 });
    await front.write({ kind: 'createCategory', name: 'Hot' });
    const { categories } = await front.books();
    const form = { name: 'Tea', itemCode: 'tea', salePrice: 100, stock: 20, categoryId: categories[0]?.id };
    await front.write({ kind: 'createItem', form });
    await untilQuiet(front, back);
    // The back till doesn't hear of these 70, and as they were sent before the restore they are
    // undone with it.
    await front.write({ kind: 'postBankTxn', accountId: 1, amount: 70, direction: 'in', ref: '' });
    await front.sync();

    // The ids come from the back till's books, because it is the one that writes the two documents
    // below.
    const { bankAccounts, items, parties } = await back.books();
    const [partyId, itemId] = [idOf(parties, 'Asif'), idOf(items, 'Tea')];
    await back.write({ kind: 'postLedgerTxn', draft: saleOf({ ref: 'INV-2', partyId, itemId, total: 500 }) });
    const inBank = { paymentMethod: 'bank', bankAccountId: bankAccounts[0]?.id } as const;
    const payment = { docKey: 'payment-in', type: DOC_KINDS['payment-in'].txnTitle, ref: '' } as const;
    const draft: LedgerDraft = {
      ...payment,
      items: [],
      date: '10/03/2025',
      partyId,
      total: 200,
      balance: 0,
      ...inBank,
    };
    await back.write({ kind: 'postLedgerTxn', draft });
    // The backup is older than Asif, Meezan, Hot and Tea. The restore would remove them, but the
    // back till's unsent sale and payment need them.
    await front.restore(backup, { areDamaged });
    // Asif owes 50 and 500 less the 200 paid, so 350. The bank has 1000 and 200 without the undone
    // 70, and 5 of the 20 Tea are sold. Tea's category has to come back with it.
    await expectEverywhere({
      parties: [{ name: 'Asif', balance: 350 }, { name: 'Bilal' }],
      banks: [{ name: 'Meezan', balance: 1200 }],
      items: [{ name: 'Soap' }, { name: 'Tea', stock: 15, categoryId: 'Hot' }],
      ledger: [{ docKey: 'payment-in' }, { ref: 'INV-2', partyId: 'Asif', items: [{ item: 'Tea' }] }],
    });
  });

  it('has a party, an item and a sale again that were deleted after they had first been sent', async () => {
    await sell(front, 'INV-1', 300);
    await front.write({ kind: 'createParty', form: { name: 'Asif' } });
    // None of these is in the cloud yet.
    const backup = front.backUp();
    await untilQuiet(front, back);
    await front.write({ kind: 'removeLedgerTxn', source: (await front.books()).ledger[0]!.__src });
    // The deletions are sent too, so the cloud knows these records as deleted. The backup, from
    // before they were first sent, must still bring them back, for both tills.
    for (const { id } of (await front.books()).parties) await front.write({ kind: 'deleteParty', id });
    await front.write({ kind: 'deleteItem', id: 1 });
    await untilQuiet(front, back);
    await front.restore(backup, { areDamaged });
    await expectEverywhere({
      ledger: [{ ref: 'INV-1', partyId: 'Bilal', items: [{ item: 'Soap' }] }],
      parties: [{ name: 'Asif' }, { name: 'Bilal', balance: 300 }],
      items: [{ name: 'Soap', stock: 47 }],
    });
  });

  it('neither sends nor takes in anything before the cloud can be asked, over any number of starts', async () => {
    const backup = front.backUp();
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
    await untilQuiet(front, back);
    await front.restore(backup, { areDamaged });
    for (let cycle = 0; cycle < 3; cycle++) {
      // The line breaks a little later each time.
      let calls = 0;
      // The callback stands between the till and the service. It lets 0, 5 and then 10 calls
      // through before the line fails, so the sync breaks off at different steps.
      await front.sync(async (_call, deliver) => {
        if (++calls > 5 * cycle) throw new NoAnswer('The line is down.');
        return deliver();
      });
      // The cloud still has 900. Taking that in before the restore is told would undo the restore
      // on this till.
      expect((await shown(front)).items).toMatchObject([{ salePrice: 100 }]);
      // A sign-out must not empty the books meanwhile.
      if (cycle === 0) expect((await front.wipeIfSynced()).kind).not.toBe('wiped');
    }
    // The line holds now, so the restore that was put off three times must reach both tills.
    await expectEverywhere({ items: [{ salePrice: 100 }] });
  });
});

describe('later changes that are kept', () => {
  // Passing the old document as `source` makes this a correction of it and not a second sale with
  // the same number.
  const edit = async (ref: string, total: number) => {
    const { items, parties, ledger } = await front.books();
    const draft = saleOf({ ref, partyId: parties[0]?.id ?? 0, itemId: idOf(items, 'Soap'), total });
    await front.write({ kind: 'postLedgerTxn', draft, source: ledger.find((one) => one.ref === ref)!.__src });
  };

  /** Each puts the backup where the later changes aren't. */
  const places = {
    'damaged books': (backup) => front.restore(backup, { areDamaged: true, answer: 'keep' }),
    'a new computer': async (backup) => {
      // Replacing the variable makes the helpers and `expectEverywhere` go on with the new
      // computer. The old till is not synced again.
      front = new TestTill(front.session);
      await front.restore(backup, { answer: 'keep' });
    },
    'a computer that was filled from the cloud': async (backup) => {
      front = new TestTill(front.session);
      // The sync comes first, so that here the later changes are already in the books when the
      // backup arrives.
      await untilQuiet(front);
      await front.restore(backup, { answer: 'keep' });
    },
  } satisfies Record<string, (backup: ReturnType<TestTill['backUp']>) => Promise<void>>;

  it.each(Object.entries(places))('stay whole beside what the backup had not sent, on %s', async (_place, restore) => {
    // Neither sale has been sent when the backup is made, so for the backup they are still new. It
    // must not send its old state over what became of them.
    for (const ref of ['INV-1', 'INV-2']) await sell(front, ref, 200);
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
    await front.write({ kind: 'createParty', form: { name: 'Asif', phone: '1' } });
    const backup = front.backUp();
    await edit('INV-1', 700);
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 300 });
    const asif = idOf((await front.books()).parties, 'Asif');
    await front.write({ kind: 'updateParty', id: asif, changes: { name: 'Asif Ali', phone: '2' } });
    await untilQuiet(front, back);
    await front.write({
      kind: 'removeLedgerTxn',
      source: (await front.books()).ledger.find((one) => one.ref === 'INV-2')!.__src,
    });
    await untilQuiet(front, back);
    // The back till never sees the restore before this, so its books show what has to stay.
    const wanted = await shown(back);
    // INV-1 now takes 7 pieces, and INV-2 has given its 2 back: 43 are left.
    expect(wanted).toMatchObject({ ledger: [{ ref: 'INV-1', total: 700 }], items: [{ salePrice: 300, stock: 43 }] });
    await restore(backup);
    // The backup still has INV-1 at 200, INV-2, the price of 900 and the old name of Asif. All of
    // these are older than what the shop has, so nothing changes.
    await expectEverywhere(wanted);
  });

  it.each(Object.entries(places))('go with what only the backup has, on %s', async (_place, restore) => {
    await sell(front, 'INV-1', 200);
    await front.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
    const backup = front.backUp();
    // Another till's sale has the same number, and moves the item's stock.
    await sell(back, 'INV-1', 500);
    // Only the back till syncs. The front till's sale and price are thus nowhere but in its own
    // books and the backup.
    await untilQuiet(back);
    await restore(backup);
    // Two sales may share a number and are still two: 2 and 5 pieces leave 43.
    await expectEverywhere({
      ledger: [{ total: 200 }, { total: 500 }],
      items: [{ salePrice: 900, stock: 43 }],
    });
  });

  it.each(Object.entries(places))(
    'go with an edit of the same item that only the backup has, on %s',
    async (_place, restore) => {
      await back.write({ kind: 'setItemPrice', itemId: 1, price: 300 });
      await back.sync();
      const [soap] = (await front.books()).items;
      if (soap) await front.write({ kind: 'updateItem', ...itemEditOf(soap, { altBarcodes: ['8'] }) });
      // The front till has not heard of the price of 300. The backup brings its old price along
      // with the new barcode, and only the barcode is a change.
      await restore(front.backUp());
      await expectEverywhere({ items: [{ salePrice: 300, altBarcodes: ['8'] }] });
    },
  );

  it.each(Object.entries(places))(
    'take no document for a deleted one that had its number, on %s',
    async (_place, restore) => {
      for (const kind of ['sale', 'bill']) await RECORDS[kind]!.save(front, 500);
      await untilQuiet(front, back);
      for (const { __src: source } of (await front.books()).ledger)
        await front.write({ kind: 'removeLedgerTxn', source });
      await untilQuiet(front, back);
      // These take the numbers of the deleted documents. They are new ones, so neither the
      // deletion nor the old total of 500 may be applied to them.
      for (const kind of ['sale', 'bill']) await RECORDS[kind]!.save(front, 300);
      await restore(front.backUp());
      await expectEverywhere({ ledger: [{ total: 300 }, { total: 300 }], items: [{ stock: 50 }] });
    },
  );

  it('take no sale for another that got its number after books were lost', async () => {
    await sell(front, 'INV-1', 200);
    const backup = front.backUp();
    // A till that has never synced has empty books, and restoring its backup stands for the loss
    // of all books.
    const empty = new TestTill(front.session).backUp();
    // INV-1 was never sent, so after this the sync can't bring it back. The next sale can take its
    // number while the first lives on in the backup.
    await front.restore(empty, { areDamaged: true, answer: 'keep' });
    await untilQuiet(front);
    await sell(front, 'INV-1', 500);
    await untilQuiet(front);
    await front.restore(backup, { answer: 'keep' });
    // Both sales stand, with 2 and 5 pieces taken from 50.
    await expectEverywhere({ ledger: [{ total: 200 }, { total: 500 }], items: [{ stock: 43 }] });
  });

  it('stay after the same backup was gone back to', async () => {
    await sell(front, 'INV-1', 200);
    const backup = front.backUp();
    await edit('INV-1', 700);
    await untilQuiet(front, back);
    // This restore undoes the correction to 700, so from here on a total of 200 is what the shop
    // has decided on.
    await front.restore(backup);
    await untilQuiet(front, back);
    await sell(front, 'INV-2', 500);
    await untilQuiet(front, back);
    // The same backup again, now adding to the books. It must neither bring 700 back nor undo
    // INV-2, which is later than the first restore.
    await front.restore(backup, { answer: 'keep' });
    await expectEverywhere({ ledger: [{ ref: 'INV-1', total: 200 }, { ref: 'INV-2' }], items: [{ stock: 43 }] });
  });
});

it.each([
  { on: 'the same till', isSame: true },
  { on: 'the other till', isSame: false },
])(
  'undoes a mistaken restore by a backup of $on: what it removed is back, and what was done since stays',
  async ({ isSame }) => {
    // INV-1 and INV-3 are the front till's, INV-2 is the back till's.
    for (const [at, till] of [front, back, front].entries()) await sell(till, `INV-${at + 1}`, 100);
    await untilQuiet(front, back);
    const older = front.backUp();
    await sell(front, 'INV-4', 200);
    await sell(back, 'INV-5', 300);
    await back.write({ kind: 'createParty', form: { name: 'Asif' } });
    await untilQuiet(front, back);
    // The other till hears of this one only if it is sent before.
    await sell(front, 'INV-6', 400);
    if (!isSame) await untilQuiet(front, back);
    const undoing = isSame ? front : back;
    // Holds INV-1 to INV-6 and Asif, just before the mistake. On the other till that is so only
    // because of the sync above.
    const beforeRestore = undoing.backUp();
    await front.restore(older);
    await untilQuiet(front, back);
    // The mistake has reached both tills: INV-4 to INV-6 are gone. This is the state that has to
    // be repaired.
    for (const till of [front, back]) expect((await till.books()).ledger).toHaveLength(3);
    await sell(back, 'INV-7', 500);
    await untilQuiet(back, front);
    await sell(front, 'INV-8', 600);
    const { ledger } = await back.books();
    // The backup used below still has INV-1, but this removal is later and must stand.
    await back.write({ kind: 'removeLedgerTxn', source: ledger.find(({ ref }) => ref === 'INV-1')!.__src });
    await untilQuiet(front, back);
    await undoing.restore(beforeRestore, { answer: 'keep' });
    // The seven sales make 2200, so Bilal owes that much and 22 of the 50 pieces are sold.
    await expectEverywhere({
      ledger: [2, 3, 4, 5, 6, 7, 8].map((number) => ({ ref: `INV-${number}` })),
      parties: [{ name: 'Asif' }, { name: 'Bilal', balance: 2200 }],
      items: [{ name: 'Soap', stock: 28 }],
    });
  },
);

it.each([
  { of: 'before the mistaken restore', price: 300, parties: ['Bilal', 'Chand'] },
  { of: 'before the one that was restored', price: 200, parties: ['Asif', 'Bilal', 'Chand'] },
])('after a mistaken restore, a backup from $of brings back only what is later', async ({ of, price, parties }) => {
  const setPrice = async (newPrice: number) => {
    const itemId = idOf((await front.books()).items, 'Soap');
    await front.write({ kind: 'setItemPrice', itemId, price: newPrice });
  };
  await front.write({ kind: 'createParty', form: { name: 'Asif' } });
  // Three backups follow each other: this one has Asif and a price of 100, the next Asif and 200,
  // the last 300 and no Asif.
  const first = front.backUp();
  await setPrice(200);
  await untilQuiet(front, back);
  const restored = front.backUp();
  await setPrice(300);
  await front.write({ kind: 'deleteParty', id: idOf((await front.books()).parties, 'Asif') });
  await untilQuiet(front, back);
  const beforeRestore = front.backUp();
  await front.restore(restored);
  await untilQuiet(front, back);
  // Chand comes after the mistaken restore and is in none of the backups, so he must still be
  // there in both cases.
  await back.write({ kind: 'createParty', form: { name: 'Chand' } });
  await untilQuiet(back, front);
  // The last backup is newer than the restored one, so its 300 and its deletion of Asif apply
  // again. The first is older, so its 100 changes nothing and the price stays 200.
  await front.restore(of === 'before the mistaken restore' ? beforeRestore : first, { answer: 'keep' });
  await expectEverywhere({ items: [{ name: 'Soap', salePrice: price }], parties: parties.map((name) => ({ name })) });
});

describe('two tills that go back to their own backups', () => {
  it.each([
    { first: 'at once', syncsBetween: false },
    { first: 'one after the other', syncsBetween: true },
  ])('end with every record of both, once ($first)', async ({ syncsBetween }) => {
    await sell(front, 'INV-1', 100);
    const early = front.backUp();
    await untilQuiet(front, back);
    await sell(back, 'INV-2', 200);
    await back.write({ kind: 'createParty', form: { name: 'Asif' } });
    await untilQuiet(back, front);
    // Holds INV-1, INV-2 and Asif, while the front till's backup has INV-1 alone. INV-3 is in
    // neither.
    const late = back.backUp();
    await sell(front, 'INV-3', 300);
    await untilQuiet(front, back);
    await front.restore(early);
    if (syncsBetween) await untilQuiet(front, back);
    // Without a sync in between, this till doesn't know that the front one has gone back already.
    // The result must be the same either way.
    await back.restore(late);
    // INV-2 and Asif are saved by the later backup, and INV-3 is gone. The stock is 50 less 1 and
    // 2 pieces.
    await expectEverywhere({
      ledger: [
        { ref: 'INV-1', total: 100 },
        { ref: 'INV-2', total: 200 },
      ],
      parties: [{ name: 'Asif' }, { name: 'Bilal', balance: 300 }],
      items: [{ name: 'Soap', stock: 47 }],
    });
  });

  it('lose what neither backup holds, though one till hears of it only afterwards', async () => {
    const backups = [front.backUp(), back.backUp()] as const;
    await sell(back, 'INV-1', 100);
    // The sale is in the cloud, but the front till has not heard of it when it goes back. It still
    // has to be removed there.
    await back.sync();
    await front.restore(backups[0]);
    await back.restore(backups[1]);
    await expectEverywhere({ ledger: [], parties: [{ balance: 0 }], items: [{ stock: 50 }] });
  });

  it('follow the second one, if its till had heard of the first', async () => {
    const early = back.backUp();
    await sell(front, 'INV-1', 100);
    await untilQuiet(front, back);
    const late = front.backUp();
    await sell(front, 'INV-2', 200);
    await untilQuiet(front, back);
    await front.restore(late);
    await expectEverywhere({ ledger: [{ ref: 'INV-1' }], items: [{ stock: 49 }] });
    // This till had heard of the front till's restore, so its own is a later decision and not one
    // made beside it. INV-1 goes, although the other backup had it.
    await back.restore(early);
    await expectEverywhere({ ledger: [], items: [{ stock: 50 }] });
  });

  it('both have the cash of a sale, also if one backup is from before the first cash', async () => {
    // No cash has been taken yet, so this backup has no cash to speak of, while the later one has
    // 100.
    const early = front.backUp();
    await post(back, 'sale-invoices', { total: 100 });
    const late = back.backUp();
    await untilQuiet(back, front);
    const [sale] = (await back.books()).ledger;
    await back.write({ kind: 'removeLedgerTxn', source: sale!.__src });
    await untilQuiet(back, front);
    await front.restore(early, { areDamaged: true });
    await back.restore(late, { areDamaged: true });
    // The cash must be exactly 100: not lost with the early backup, and not counted once for each
    // till.
    await expectEverywhere({ ledger: [{ total: 100 }], cash: 100 });
  });
});

it('leaves each sale once when a backup goes on beside the computer that it was made on', async () => {
  await sell(front, 'INV-1', 100);
  const backup = front.backUp();
  const fresh = new TestTill(front.session);
  await fresh.restore(backup, { answer: 'keep' });
  await sell(front, 'INV-2', 200);
  // Both computers go on from INV-1 and give out INV-2 by themselves. These are two sales, while
  // INV-1, which both hold, is one.
  await sell(fresh, 'INV-2', 300);
  await untilQuiet(front, fresh, back);
  const all = await shown(front);
  expect(all.ledger.map(({ total }) => total)).toEqual([100, 200, 300]);
  for (const till of [fresh, back]) expect(await shown(till)).toEqual(all);
});

it("keeps the shop's cash when the till that took the first of it goes back to before", async () => {
  const backup = front.backUp();
  await post(front, 'sale-invoices', { total: 100 });
  let isDown = false;
  // Calls get through up to and including the first that isn't a GET, but its answer is lost. The
  // service then has something that this till believes it hasn't sent.
  await front.sync(async ({ method }, deliver) => {
    if (!isDown) await deliver();
    isDown ||= method !== 'GET';
    if (isDown) throw new NoAnswer('The line is down.');
  });
  await back.sync();
  await post(back, 'sale-invoices', { total: 400, ref: 'INV-2' });
  await front.restore(backup);
  // The sale of 100 is undone although the till never learned how far it had got. The 400 of the
  // other till must stay whole.
  await expectEverywhere({ ledger: [{ total: 400 }], cash: 400 });
});

it('brings all of an item, a recipe and a reported sale back on both tills', async () => {
  const soap = (await back.books()).items[0]!;
  const lists = { batches: [{ batchNo: 'B-7', qty: 4 }], serials: [{ serialNo: 'S-1' }] };
  await back.write({ kind: 'updateItem', id: soap.id, changes: lists, opened: soap });
  // The box is made from the soap, so when the soap is deleted and comes back, the recipe must
  // point to it again.
  const bom = [{ lineType: 'material', rawMaterialId: soap.id, qty: 3, pricePerUnit: 100, cost: 300 }] as const;
  await back.write({ kind: 'createItem', form: { name: 'Box', itemCode: 'box', bom: [...bom] } });
  const report = (till: TestTill, saleRef: string) =>
    till.write({ kind: 'setSaleTaxAuthorityStatus', saleRef, status: 'synced', invoiceNo: `TAX-${saleRef}` });
  await sell(back, 'INV-1', 300, true);
  await report(back, 'INV-1');
  await sell(front, 'INV-2', 200, true);
  await untilQuiet(front, back);
  // Reads the tables directly, with names in place of ids, so that rows can be compared between
  // tills. The lists are the sales with their tax numbers, the batches with serials, and the
  // recipe lines.
  const known = (till: TestTill) =>
    [
      'SELECT reference_no, tax_authority_invoice_no FROM sales ORDER BY 1',
      'SELECT name, batch_no, qty, serial_no FROM products JOIN product_batches AS batch ON batch.product_id = products.id JOIN product_serials AS serial ON serial.product_id = products.id',
      'SELECT made.name, used.name, line.qty FROM product_bom_items AS line JOIN products AS made ON made.id = product_id JOIN products AS used ON used.id = raw_material_id',
    ].map((sql) => till.db.prepare(sql).raw().all());
  const before = known(back);

  const backup = front.backUp();
  // The backup is from before this report.
  await report(front, 'INV-2');
  await front.write({ kind: 'deleteItem', id: 1 });
  await untilQuiet(front, back);
  await front.restore(backup);
  await untilQuiet(front, back);
  // Two sales, one batch with its serial and one recipe line. Without this check, empty lists on
  // both sides would pass as equal.
  expect(before.flat()).toHaveLength(4);
  const sales = [
    ['INV-1', 'TAX-INV-1'],
    ['INV-2', 'TAX-INV-2'],
  ];
  // INV-2 keeps its tax number although the backup lacks it: a restore doesn't take back a report.
  // The other two lists must be as before the deletion.
  for (const till of [front, back]) expect(known(till)).toEqual([sales, ...before.slice(1)]);
});

describe('the number of a deleted sale', () => {
  it('is not given again, nor after a restore', async () => {
    const backup = front.backUp();
    await sell(front, 'INV-7', 300);
    await front.write({ kind: 'removeLedgerTxn', source: (await front.books()).ledger[0]!.__src });
    // No sale is left in the books, yet 7 counts as used.
    expect(await front.nextSaleNumber()).toBe(8);
    // The first backup is from before INV-7 and knows nothing of that number. The second is made
    // before either is restored, when the sale was already deleted.
    for (const restored of [backup, front.backUp()]) {
      await front.restore(restored);
      expect(await front.nextSaleNumber()).toBe(8);
    }
  });

  it('is not given again by another till', async () => {
    await sell(back, 'INV-1', 100);
    await untilQuiet(front, back);
    await sell(front, 'INV-7', 300);
    await untilQuiet(front, back);
    await front.write({ kind: 'removeLedgerTxn', source: (await documentOf(front, 300)).__src });
    await untilQuiet(front, back);
    // The back till sold only INV-1 itself. It has to learn from the others that 7 was used,
    // though the sale is deleted on both tills.
    expect([await front.nextSaleNumber(), await back.nextSaleNumber()]).toEqual([8, 8]);
  });
});
