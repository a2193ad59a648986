/*
 * Plays out what happens to one shop's books when tills sell, edit and delete while apart and then
 * meet through a sync service. A test writes to the books of single tills first, lets them sync in
 * a chosen order with untilQuiet, and then compares what the tills hold and which differences
 * their syncs report. Since the outcome may not hang on who syncs first, many tests run once per
 * order. A Line handed to sync stands between till and service, and can refuse a call, lose its
 * answer or let another till act in between. A till that joins late, or starts from a backup,
 * shows what the service itself has kept.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { ApiError, NoAnswer } from '#shared/apiError';
import { largestSaleNumber } from '#shared/erp/read/saleNumbers';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { RECORDS_PATH } from '#shared/sync/books/exchange';
import type { LedgerDraft } from '#shared/records/documents';
import type { ItemInput } from '#shared/records/items';
import type { PartyChanges } from '#shared/records/parties';
import { roundToCents } from '#shared/rules/amounts';
import { todayStr } from '#shared/rules/dates';
import { itemEditOf } from '#shared/rules/itemEdits';
import { packOfItem } from '#shared/rules/packs';
import { secondUnitHolds } from '#shared/rules/units';
import { pack, type Body, type Known } from '#shared/sync/books/pack';
import { take } from '#shared/sync/books/take';
import { createExecutor } from '../db/executor';
import { count, documentOf, post } from './testDocuments';
import { shownOf } from './testShown';
import { TestTill, openTwoTills, startTestService, untilQuiet, type Line, type TestService } from './testTills';

/**
 * The service lives for the whole run, while the two tills are replaced before each test. Tests
 * count on that: they name records by local ids such as itemId 1 and expect a first sale to be
 * INV-1, which holds only in books that no earlier test has touched.
 */
let service: TestService;
let front: TestTill;
let back: TestTill;
// Vitest takes a function that a hook returns for its clean-up, so void keeps the assigned value
// from becoming the hook's result. The same goes for the hook that opens the tills.
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

beforeEach(async () => void ([front, back] = await openTwoTills(service)));

/**
 * Tills may know one record under different local ids, so their raw books can't be compared. Here
 * references come out as names, for example a sale's bankAccountId as the name of the account,
 * which is what lets a test demand that two tills show equal books.
 */
const shown = async (till: TestTill) => shownOf(await till.books());

/** A line that goes down for good when it has delivered what is sent. */
function downAfterSending(): Line {
  // Kept in the closure, so a line once down stays down, and every call of downAfterSending gives
  // a fresh one. Reusing one line for a second sync would deliver nothing at all.
  let isDown = false;
  return async ({ method, path }, deliver) => {
    // Delivery comes before the flag is set: the service has the records by the time the till sees
    // the failure. The till therefore can't tell whether they arrived and has to cope with sending
    // them again. Once the line is down, the short circuit keeps later calls from reaching the
    // service, and the true that stands in for an answer is not returned, as the throw comes
    // first.
    const answer = isDown || (await deliver());
    isDown ||= method === 'POST' && path === RECORDS_PATH;
    if (isDown) throw new NoAnswer('The line is down.');
    return answer;
  };
}

/**
 * Reading works and sending doesn't. In contrast to downAfterSending, the service gets nothing
 * here and the till is told so with a 503, so its own changes must stay waiting while the pull
 * brings what others have sent. Tests use it to bring foreign changes in underneath unsent ones.
 */
const refusingAllSent: Line = ({ method }, deliver) =>
  method === 'GET' ? deliver() : Promise.reject(new ApiError('Busy.', 503));

// Deleting and using collide here: one till deletes a customer and an item while the other sells
// that item to that customer on credit. Use wins in both orders, as a debt of 500 without its
// debtor would be lost.
it.each(['who has sold', 'who has deleted'])('keeps whom somebody has sold to, if %s syncs first', async (first) => {
  const [partyId, item] = [(await front.books()).parties[0]?.id ?? 0, (await front.books()).items[0]?.id ?? 0];
  // The party's id is read from the back till, since the sale is posted there and ids belong to
  // the till that gave them. Ids taken from the front till serve only for the deletions on it.
  const owed = { ref: 'INV-7', total: 500, balance: 500, partyId: (await back.books()).parties[0]?.id ?? 0 };
  await post(back, 'sale-invoices', { ...owed, paymentMethod: 'credit' });
  await front.write({ kind: 'deleteParty', id: partyId });
  await front.write({ kind: 'deleteItem', id: item });
  await untilQuiet(...(first === 'who has sold' ? [back, front] : [front, back]));
  const { parties, items } = await shown(front);
  // The sale of 500 takes 5 pieces at 100 from a stock of 50, which leaves 45, and being on credit
  // it leaves the customer owing 500. A revival that brought back the bare records without the
  // effect of the sale would show 50 and 0.
  expect([parties.map(({ name, balance }) => [name, balance]), items[0]?.stock]).toEqual([[['Bilal', 500]], 45]);
  expect(await shown(back)).toEqual(await shown(front));
  const told = ['Bilal', 'Soap'].map(
    (name) => `“${name}” was deleted on one till and used on another. So it wasn’t deleted`,
  );
  // The lines are still reported by a further sync, on the till that deleted as well as on the one
  // that sold. They are sorted before the comparison because the order between party and item
  // isn't what is tested.
  for (const till of [front, back]) expect((await till.sync()).differences.toSorted()).toEqual(told);
});

// Here the revived item can't have its old code back. The front till deletes the clip and gives
// its code 777 to a tablet, while the back till, which knows nothing of it, still sells the clip.
// The clip returns because of that sale, and has to make way with a code that begins with 777-R.
it.each(['who has sold', 'who has deleted'])(
  'leaves a code with the item that has it by now, if %s syncs first',
  async (first) => {
    await front.write({ kind: 'createItem', form: { name: 'Clip', itemCode: '777', salePrice: 10, stock: 5 } });
    await untilQuiet(front, back);
    const clipAt = async (till: TestTill) => (await till.books()).items.find(({ name }) => name === 'Clip')!.id;
    await front.write({ kind: 'deleteItem', id: await clipAt(front) });
    await front.write({ kind: 'createItem', form: { name: 'Tablet', itemCode: '777', salePrice: 60_000 } });
    // unitId 0 sells the plain piece. The id of the clip is looked up on the back till, where the
    // item is still there, although the front till has deleted it by now.
    const items = [{ itemId: await clipAt(back), qty: 1, unitId: 0, price: 10 }];
    await post(back, 'sale-invoices', { ref: 'INV-7', total: 10, items });
    await untilQuiet(...(first === 'who has sold' ? [back, front] : [front, back]));
    for (const till of [front, back]) {
      const { items: held } = await till.books();
      const codes = held.map(({ name, itemCode }) => [name, itemCode]).toSorted();
      // Sorting pairs compares them as text, so the clip comes first and the tablet last, with the
      // soap in between. That is why the first and the last entry are enough. If the clip got 777
      // back, a scan of that code could sell an item of 10 in place of one of 60,000.
      expect(codes.slice(0, 1)).toEqual([['Clip', expect.stringMatching(/^777-R/)]]);
      expect(codes.at(-1)).toEqual(['Tablet', '777']);
    }
  },
);

describe.each([
  ['the office', 0],
  ['the till', 1],
])('of a customer without a phone number, if %s syncs first', (_first, first) => {
  const bilalAt = async (till: TestTill) => (await till.books()).parties[0]?.id ?? 0;
  // The index in the table picks the order of the sync, 0 for the front till, which plays the
  // office, and 1 for the back till. The deeds themselves happen in the same order in both runs,
  // so a different result could come only from the sync.
  const meet = () => untilQuiet(...(first === 0 ? [front, back] : [back, front]));

  // A number typed beside a sale ranks below one that was entered in the customer's own record. It
  // holds only where the record has none, so being later doesn't help 0300-999 against 0300-111,
  // whichever of the two reaches the service first.
  it('the one that the office has entered stays, though another was typed beside a sale since', async () => {
    await front.write({ kind: 'updateParty', id: await bilalAt(front), changes: { phone: '0300-111' } });
    await post(back, 'sale-invoices', { partyPhone: '0300-999' });
    await meet();
    for (const till of [front, back]) expect((await till.books()).parties).toMatchObject([{ phone: '0300-111' }]);
  });

  // The counterpart to the test before: the office has changed another field, so nothing stands
  // against the number from the sale. Were the office's edit taken as the whole record, its empty
  // phone would wipe out 0300-999.
  it('the one that was typed beside a sale is there beside an address from the office', async () => {
    await front.write({ kind: 'updateParty', id: await bilalAt(front), changes: { address: 'Bazaar' } });
    await post(back, 'sale-invoices', { partyPhone: '0300-999' });
    await meet();
    const both = { phone: '0300-999', address: 'Bazaar' };
    for (const till of [front, back]) expect((await till.books()).parties).toMatchObject([both]);
  });

  // An edit counts as use, just as a sale does. The customer comes back with the phone number that
  // was typed after the deletion, and both tills report the same line about it.
  it('the user reads that he comes back, once another till has changed him since he was deleted', async () => {
    await front.write({ kind: 'deleteParty', id: await bilalAt(front) });
    await back.write({ kind: 'updateParty', id: await bilalAt(back), changes: { phone: '0300-999' } });
    await meet();
    const told = '“Bilal” was deleted on one till and used on another. So it wasn’t deleted';
    for (const till of [front, back]) {
      expect((await till.sync()).differences).toEqual([told]);
      expect((await till.books()).parties).toMatchObject([{ phone: '0300-999' }]);
    }
  });
});

// Three kinds of record that others point to are deleted on one till while the other starts to use
// them: the account through a sale, the category and the brand through a new item. The references
// must still lead somewhere on both tills, and on one that joins afterwards.
it.each(['who has paid', 'who has deleted'])(
  'keeps the account, category and brand that somebody has used, if %s syncs first',
  async (first) => {
    await front.write({ kind: 'createCategory', name: 'Washing' });
    await front.write({ kind: 'createBrand', name: 'Lux' });
    await front.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '1', opening: 1000 });
    const accountOf = async (till: TestTill) => (await till.books()).bankAccounts[0]?.id ?? 0;
    const accountId = await accountOf(front);
    await front.write({ kind: 'postBankTxn', accountId, amount: 500, direction: 'in', ref: '' });
    await post(front, 'sale-invoices', { total: 300, paymentMethod: 'bank', bankAccountId: accountId });
    // Both tills must know the account, category and brand before they part, or the back till
    // would have nothing to refer to. What follows happens without either hearing of the other.
    await untilQuiet(front, back);

    const paidInto = await accountOf(back);
    await post(back, 'sale-invoices', { ref: 'INV-B1', total: 200, paymentMethod: 'bank', bankAccountId: paidInto });
    // The default in the pattern stands in when the list is empty, so a missing category gives id
    // 0 and the test fails at its expectations rather than while it unpacks.
    const [{ id: categoryId } = { id: 0 }] = (await back.books()).categories;
    const [{ id: brandId } = { id: 0 }] = (await back.books()).brands;
    await back.write({ kind: 'createItem', form: { name: 'Shampoo', itemCode: '7', categoryId, brandId } });
    await front.write({ kind: 'deleteBankAccount', id: accountId });
    await front.write({ kind: 'deleteCategory', id: (await front.books()).categories[0]?.id ?? 0 });
    await front.write({ kind: 'deleteBrand', id: (await front.books()).brands[0]?.id ?? 0 });
    await untilQuiet(...(first === 'who has paid' ? [back, front] : [front, back]));
    // This till starts with empty books on the same session, so what it shows after one sync comes
    // from the service alone. It would catch a result that the two tills have only worked out for
    // themselves.
    const fresh = new TestTill(front.session);
    await fresh.sync();
    for (const till of [front, back, fresh]) {
      const { banks, items, ledger } = await shown(till);
      // The three entries are the 500 paid in by hand and the sales of 300 and 200. The opening
      // 1000 is a field of its own and no entry. If the account were made anew on revival, its
      // opening balance or the two older entries would be missing.
      expect(banks).toMatchObject([{ name: 'Meezan', opening: 1000, entries: { length: 3 } }]);
      expect(ledger.map(({ bankAccountId }) => bankAccountId)).toEqual(['Meezan', 'Meezan']);
      expect(items[0]).toMatchObject({ name: 'Shampoo', categoryId: 'Washing', brandId: 'Lux' });
      expect(await shown(till)).toEqual(await shown(front));
    }
  },
);

// A till asks for a path at most once in a sync, since each question costs a round trip. What
// waits to be sent travels together too: the party and the sale that needs it make up one sending.
it('asks for nothing twice in a cycle, as each question is a wait on a slow line', async () => {
  await front.write({ kind: 'createParty', form: { name: 'Sana' } });
  await post(front, 'sale-invoices', { ref: 'INV-7', total: 500 });
  await front.sync();
  // The part after the question mark is cut off before the comparison, so asking the same path
  // again with another cursor or filter counts as a repetition as well.
  const asked = front.calls.flatMap(({ method, path }) => (method === 'GET' ? path.replace(/\?.*/, '') : []));
  expect(asked).toEqual([...new Set(asked)]);
  expect(front.sent()).toHaveLength(1);
});

// The back till creates the category and loses the answer, so by its own knowledge the category
// may never have arrived. Deleting it there mustn't be settled quietly on that till alone, for the
// front till has received it meanwhile and booked an expense under it.
it('keeps a category that somebody has used when it is deleted on the till that never heard of its arrival', async () => {
  await back.write({ kind: 'createExpenseCategory', name: 'Rent' });
  await back.sync(downAfterSending());
  await front.sync();
  const categoryOf = async (till: TestTill) => (await till.books()).expenseCategories[0]?.id ?? 0;
  // Days of documents are written day/month/year, as 31/12/2024 further down shows, while an
  // item's expiryDate is year-month-day. The two forms are not interchangeable in these drafts.
  const rent = { date: '10/03/2025', ref: 'EXP-1', item: 'March', paymentMethod: 'cash', total: 1000 } as const;
  await front.write({ kind: 'createExpense', form: { ...rent, categoryId: await categoryOf(front) } });
  await back.write({ kind: 'deleteExpenseCategory', id: await categoryOf(back) });
  await untilQuiet(front, back);
  for (const till of [front, back]) expect((await shown(till)).expenses).toMatchObject([{ category: 'Rent' }]);
});

// Each till edits one item, one party and one bank account. In each of the three, one field is
// typed on both tills and must be reported with both values. Size, expiry date, address and the
// party's opening balance are typed on one till each, so they merge and give no line.
it('tells which of two values holds that two tills have typed into one field', async () => {
  const typed = [
    [front, { salePrice: 120, size: 'Large' }, { phone: '0300-111-2222', address: 'Bazaar' }, { opening: 500 }],
    [
      back,
      { salePrice: 130, expiryDate: '2027-03-01' },
      { phone: '0300-333-4444', openingBalance: 70 },
      { opening: 700 },
    ],
  ] as const;
  // The account has to exist on both tills before they edit it. The item and the party are there
  // from the start.
  await front.write({ kind: 'createBankAccount', name: 'Habib', accountNo: '1', opening: 0 });
  await untilQuiet(front, back);
  // The loop runs the front till's edits first, so the back till's are the later ones, and its
  // 130, 700 and 0300-333-4444 must hold. Swapping the rows of the table would swap the two values
  // in each reported line.
  for (const [till, ofSoap, ofBilal, ofBank] of typed) {
    const { items, parties, bankAccounts } = await till.books();
    // itemEditOf pairs the changes with the item as the till had it, so the edit carries what was
    // there before as well as what was typed. That is how a sync can tell a field somebody changed
    // from one that merely came along.
    if (items[0]) await till.write({ kind: 'updateItem', ...itemEditOf(items[0], ofSoap) });
    await till.write({ kind: 'updateParty', id: parties[0]?.id ?? 0, changes: ofBilal });
    await till.write({ kind: 'updateBankAccount', id: bankAccounts[0]?.id ?? 0, changes: ofBank });
  }
  await untilQuiet(front, back);
  for (const till of [front, back])
    expect((await till.sync()).differences).toEqual([
      '“Bilal”: the Phone Number was changed on two tills. The later change holds: 0300-333-4444. The other was: 0300-111-2222',
      '“Habib”: the opening balance was changed on two tills. The later change holds: 700. The other was: 500',
      '“Soap”: the sale price was changed on two tills. The later change holds: 130. The other was: 120',
    ]);
});

// A delivery changes the item too, through its stock and purchase price. Without versions per
// field the front till's record would be the newest as a whole, and would carry its old price of
// 110 over the 112 that was typed last.
it.each([
  [0, 1, 2],
  [1, 2, 0],
  [2, 1, 0],
])(
  'has the price that was typed last of three, though the first till took in a delivery since (order %i %i %i)',
  async (...order) => {
    const tills = [front, back, new TestTill(front.session)];
    await untilQuiet(...tills);
    for (const [at, till] of tills.entries()) {
      await till.write({ kind: 'setItemPrice', itemId: (await till.books()).items[0]?.id ?? 0, price: 110 + at });
      // Changes made within the same millisecond could not be told apart by the clock. The short
      // wait gives each price its own moment, so that 112 on the third till really is the last.
      await new Promise((done) => setTimeout(done, 5));
    }
    await post(front, 'purchase-bills', { ref: 'PB-1', total: 700 });
    // order holds the places of the tills, so 2, 1, 0 lets the third one sync first. An index
    // without a till would add nothing, thanks to the empty list.
    await untilQuiet(...order.flatMap((at) => tills[at] ?? []));
    // Both changes hold side by side: 112 is the last typed price, and 100 is what a piece cost in
    // the delivery of 700 for 7 pieces.
    for (const till of tills) expect((await shown(till)).items).toMatchObject([{ salePrice: 112, purchasePrice: 100 }]);
  },
);

// Offline, both tills give out the same number. The sale that reaches the service second has to
// take another, such as INV-1-R followed by digits, and both tills must end up with that same
// number. The exact digits are left open.
it('keeps both sales when two tills sell INV-1 offline, under the same numbers on both', async () => {
  await post(front, 'sale-invoices', { total: 300 });
  await post(back, 'sale-invoices', { total: 500 });
  await untilQuiet(front, back);
  const { ledger, items, cash } = await shown(front);
  expect(ledger.map(({ ref, total }) => [ref, total])).toEqual([
    ['INV-1', 300],
    [expect.stringMatching(/^INV-1-R\d+$/), 500],
  ]);
  // The sales of 300 and 500 take 3 and 5 pieces from 50, which leaves 42, and bring 800 in cash.
  // Treating the two as one sale because of their number would leave one of them out of both
  // figures.
  expect([items[0]?.stock, cash]).toEqual([42, 800]);
  expect(await shown(back)).toEqual(await shown(front));
});

// The backup is taken while INV-1 and the new party still wait to be sent, and the front till
// sends them right after. The restored till believes they are unsent and sends them again, so the
// service has to recognise them as the same records and not as new ones.
it('counts a sale once that the first till still sent after the backup from which another one starts', async () => {
  await post(front, 'sale-invoices', { ref: 'INV-0' });
  await front.sync();
  await post(front, 'sale-invoices', { total: 300 });
  await front.write({ kind: 'createParty', form: { name: 'Asif' } });
  const backup = front.backUp();
  await front.sync();
  // The third argument starts the till from a copy of the front till's data. From here on two
  // tills live on with one shared past, and each adds a sale of its own.
  const restored = new TestTill(front.session, undefined, backup);
  await post(restored, 'sale-invoices', { ref: 'INV-2', total: 500 });
  await post(front, 'sale-invoices', { ref: 'INV-3', total: 700 });
  await untilQuiet(front, restored);
  const { ledger, items, parties } = await shown(restored);
  expect(ledger.map(({ ref }) => ref).sort()).toEqual(['INV-0', 'INV-1', 'INV-2', 'INV-3']);
  // INV-0 takes 1 piece and the others 3, 5 and 7, so 34 of 50 are left. A second INV-1 would make
  // it 31, and a second copy of the new party would make three parties.
  expect([items[0]?.stock, parties.length]).toEqual([34, 2]);
  expect(await shown(restored)).toEqual(await shown(front));
});

// Payments aren't tied to a fixed amount of the bill: what is open has to be worked out again
// after each change from the bill and the payments that are left. Both tills must come to the same
// figure, though the changes were made on different ones.
it('shows equal dues when both tills pay one bill, it is edited, and one payment is deleted', async () => {
  // The step lets both tills sync before it looks, so each of the four stages starts from books
  // that agree. The second figure is the supplier's balance, which is negative while the shop owes
  // him.
  const expectOnBoth = async (due: number, owed: number) => {
    await untilQuiet(front, back);
    const { ledger, parties } = await shown(front);
    expect([ledger.find(({ ref }) => ref === 'PB-1')?.open, parties[0]?.balance]).toEqual([due, owed]);
    expect(await shown(back)).toEqual(await shown(front));
  };
  const bill = { ref: 'PB-1', paymentMethod: 'credit' } as const;
  await post(front, 'purchase-bills', { ...bill, total: 1000, balance: 1000 });
  await expectOnBoth(1000, -1000);
  await post(front, 'payment-out', { total: 400 });
  await post(back, 'payment-out', { total: 200 });
  await expectOnBoth(400, -400);
  // The last argument of post is the document to be replaced, found here by its total. The bill
  // goes from 1000 to 1200 with 400 and 200 already paid, which leaves 600 open. Once the payment
  // of 200 is deleted, 800 are.
  await post(back, 'purchase-bills', { ...bill, total: 1200, balance: 1200 }, await documentOf(back, 1000));
  await expectOnBoth(600, -600);
  await front.write({ kind: 'removeLedgerTxn', source: (await documentOf(front, 200)).__src });
  await expectOnBoth(800, -800);
});

// The bill is edited on one till and its payment on the other, so neither change may undo the
// other through the link between them. The rows vary the moment at which the tills meet, including
// the one in which the edit is already under way.
it.each<[string, () => Promise<unknown>]>([
  ['before it hears of the edit', () => front.sync()],
  ['after it has sent the edit', () => back.sync()],
  [
    'while the edit is on its way',
    async () => {
      // The back till syncs once, just before the front till's first sending is delivered. The
      // service thus changes between the front till's question and its sending. The flag is set
      // before the wait, so a later sending in the same sync doesn't start another visit.
      let hasMet = false;
      await front.sync(async ({ method }, deliver) => {
        if (method === 'POST' && !hasMet) {
          hasMet = true;
          await back.sync();
        }
        return deliver();
      });
    },
  ],
])("keeps one till's edit of a payment when the other edits the bill that it paid, %s", async (_when, meet) => {
  const bill = { ref: 'PB-1', paymentMethod: 'credit' } as const;
  await post(front, 'purchase-bills', { ...bill, total: 1000, balance: 1000 });
  await post(front, 'payment-out', { total: 400 });
  await untilQuiet(front, back);
  await post(front, 'purchase-bills', { ...bill, total: 1200, balance: 1200 }, await documentOf(front, 1000));
  await post(back, 'payment-out', { total: 600 }, await documentOf(back, 400));
  await meet();
  await untilQuiet(front, back);
  const { ledger, parties, cash } = await shown(back);
  // Both edits hold: the bill of 1200 less the payment of 600 leaves 600 owed, and cash is down by
  // the payment alone as the bill was on credit. The totals are sorted as text, which is why 1200
  // stands before 600.
  expect([ledger.map(({ total }) => total).sort(), parties[0]?.balance, cash]).toEqual([[1200, 600], -600, -600]);
  expect(await shown(front)).toEqual(await shown(back));
});

// Money paid with a bill and money paid later for it must stay apart. The bill of 1000 with 700
// open had 300 paid on the spot, and a payment of 500 followed. When that payment goes, the edited
// bill must still show 300, not 300 plus some of the 500.
it('counts only the money that was paid with an edited bill once another till has deleted a payment for it', async () => {
  const bill = { ref: 'PB-1', total: 1000 };
  await post(front, 'purchase-bills', { ...bill, balance: 700 });
  await post(front, 'payment-out', { total: 500 });
  await untilQuiet(front, back);
  await post(front, 'purchase-bills', { ...bill, total: 1200, balance: 900 }, await documentOf(front, 1000));
  await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 500)).__src });
  await back.sync();
  // The front till hears of the deleted payment while its own edit of the bill is refused, so the
  // deletion is applied beneath a change that still waits. The figure is read right after this,
  // before the books have settled.
  await front.sync(refusingAllSent);
  expect(await documentOf(front, 1200)).toMatchObject({ paid: 300 });
  // With 800 of 1200 left open, 400 are now paid with the bill. As the payment of 500 is gone,
  // those 400 are all the cash that has left, hence -400 in the end.
  await post(front, 'purchase-bills', { ...bill, total: 1200, balance: 800 }, await documentOf(front, 1200));
  await untilQuiet(front, back);
  expect((await shown(back)).cash).toBe(-400);
  expect(await shown(front)).toEqual(await shown(back));
});

// The rows set up different states of the 400 that are paid after a bill on credit: pulled while
// sending is refused, or partly synced and partly waiting. In the last one 300 are known to both
// tills and 100 only to the front one when the supplier is deleted.
it.each<[string, (pay: (total: number) => Promise<void>) => Promise<unknown>]>([
  ['the bill came back and its payment did not', (pay) => pay(400).then(() => front.sync(refusingAllSent))],
  ['its payment came back and the bill did not', (pay) => pay(400).then(() => front.sync(refusingAllSent))],
  [
    'another payment waits to be sent',
    async (pay) => {
      await pay(300);
      await untilQuiet(front, back);
      await pay(100);
    },
  ],
])('keeps what was paid of a bill whose supplier is deleted when %s', async (_when, payBill) => {
  await post(front, 'purchase-bills', { ref: 'PB-1', paymentMethod: 'credit', total: 1000, balance: 1000 });
  await untilQuiet(front, back);
  await payBill((total) => post(front, 'payment-out', { total }));
  await front.write({ kind: 'deleteParty', id: (await front.books()).parties[0]?.id ?? 0 });
  await untilQuiet(front, back);
  // The 400 were paid afterwards as payments of their own, so nothing was paid with the bill
  // itself and its figure stays 0. Deleting the supplier mustn't turn later payments into money
  // that was paid on the spot.
  for (const till of [front, back]) expect(await documentOf(till, 1000)).toMatchObject({ paid: 0 });
});

// A deleted party vanishes from the list, but its bills stay and still have to be settled in the
// right order. For that each till keeps the opening balance under the id to which its own ledger
// still points.
it('still knows on each till what a deleted party owed at first, which its payments settle before its bills', async () => {
  // If there is no party, the default is evaluated and fails the test on the spot. With a party in
  // the list it isn't touched.
  const [{ id } = expect.unreachable()] = (await front.books()).parties;
  await front.write({ kind: 'updateParty', id, changes: { openingBalance: -500.5 } });
  await post(front, 'sale-invoices', { total: 500, balance: 500, paymentMethod: 'credit' });
  await untilQuiet(front, back);
  await front.write({ kind: 'deleteParty', id });
  await untilQuiet(front, back);
  for (const till of [front, back]) {
    const { parties, goneParties, ledger } = await till.books();
    expect(parties).toEqual([]);
    // The id is compared with the one in the same till's ledger, since the tills may number the
    // party differently. The half rupee in -500.5 shows that the amount comes through a sync
    // unrounded.
    expect(goneParties).toEqual([{ id: ledger[0]?.partyId, openingBalance: -500.5 }]);
  }
});

// The service has the sale of 300, but the front till doesn't know that and edits it to 500 on
// credit. The back till receives the first form before the second, and must replace it: 5 pieces
// gone, not 8, and no cash, since the 300 were taken back by the edit.
it('counts a sale once, as it was edited, when the answer to its first form was lost', async () => {
  await post(front, 'sale-invoices', { total: 300 });
  await front.sync(downAfterSending());
  await post(
    front,
    'sale-invoices',
    { total: 500, balance: 500, paymentMethod: 'credit' },
    await documentOf(front, 300),
  );
  await back.sync();
  await untilQuiet(front, back);
  const { ledger, items, cash } = await shown(back);
  expect([ledger.map(({ ref, total }) => [ref, total]), items[0]?.stock, cash]).toEqual([[['INV-1', 500]], 45, 0]);
  expect(await shown(front)).toEqual(await shown(back));
});

// The first cheque of 300 has been cleared and can't be altered any more, so the edit to 500 needs
// a second one of 200. The back till knows the sale only from before the edit and must end up with
// both cheques.
it('adds the second cheque, and drops the note, on the till that knows the sale from before its edit', async () => {
  await post(front, 'sale-invoices', { total: 300, paymentMethod: 'cheque', note: 'By van', tax: 5, taxRate: 5 });
  await front.write({ kind: 'settleCheque', id: (await front.books()).cheques[0]?.id ?? 0, result: 'cleared' });
  await front.sync(downAfterSending());
  await back.sync();
  // The new draft names no note and no tax, though the first had both. The comparison of the two
  // books at the end therefore also checks that emptied fields travel, and don't linger on the
  // till that had received them.
  await post(front, 'sale-invoices', { total: 500, paymentMethod: 'cheque' }, await documentOf(front, 300));
  await untilQuiet(front, back);
  expect((await shown(back)).cheques.map(({ amount, status }) => [amount, status])).toEqual([
    [200, 'open'],
    [300, 'cleared'],
  ]);
  expect(await shown(back)).toEqual(await shown(front));
});

// A pull may bring back the till's own older version of a document while its newer one is still
// refused. The 500 on the front till must outlast that 300. A sale of 500 leaves 45 of 50 pieces
// in stock and a purchase of 500 makes it 55.
it.each([
  ['sale-invoices', 45],
  ['purchase-bills', 55],
] as const)("keeps a refused edit of %s when the pull brings the document's first form", async (docKey, stock) => {
  await post(front, docKey, { total: 300 });
  await front.sync(downAfterSending());
  await post(front, docKey, { total: 500 }, await documentOf(front, 300));
  await front.sync(refusingAllSent);
  // This is checked before the tills settle, as the pull has just offered the first form at this
  // point. If it had replaced the edit here, the edit would be lost for good, since nothing else
  // holds the 500.
  expect((await shown(front)).ledger.map(({ total }) => total)).toEqual([500]);
  await untilQuiet(front, back);
  const { ledger, items } = await shown(back);
  expect([ledger.map(({ ref, total }) => [ref, total]), items[0]?.stock]).toEqual([[['INV-1', 500]], stock]);
  expect(await shown(front)).toEqual(await shown(back));
});

// In both rows the front till touches the item first and syncs last, so its older state arrives
// after the newer price of 120. Neither its stock adjustment nor a repeated sending of 110 may put
// an old price back.
it.each<[string, (till: TestTill) => Promise<unknown>]>([
  ['adjusts its stock', (till) => till.write({ kind: 'adjustStock', itemId: 1, delta: 5 })],
  [
    'repeats an older edit whose answer was lost',
    async (till) => {
      await till.write({ kind: 'setItemPrice', itemId: 1, price: 110 });
      // This line delivers everything and loses only the answers to what is sent. The price of 110
      // is with the service, while the front till still counts it as waiting and will send it once
      // more.
      await till.sync(async ({ method }, deliver) => {
        const answer = await deliver();
        if (method !== 'GET') throw new NoAnswer('Lost.');
        return answer;
      });
    },
  ],
])("keeps an item's new price when the other till %s", async (_, deed) => {
  await deed(front);
  await back.write({ kind: 'setItemPrice', itemId: 1, price: 120 });
  await untilQuiet(back, front);
  expect([(await shown(front)).items[0]?.salePrice, (await shown(back)).items[0]?.salePrice]).toEqual([120, 120]);
});

describe("two tills' edits of one record", () => {
  // The item is read at the moment of the change, so each edit starts from what that till shows
  // just then. Two calls on tills that haven't met since are edits from the same starting point.
  const change = async (till: TestTill, changes: Partial<ItemInput>) => {
    const [item] = (await till.books()).items;
    if (item) await till.write({ kind: 'updateItem', ...itemEditOf(item, changes) });
  };
  const soap = async (till: TestTill) => (await shown(till)).items[0];

  // The four values are a title, the front till's earlier changes, the back till's later ones and
  // the expected item. In the last row the price of 180 is the MRP of 200 less 10 percent. A later
  // price of 130 no longer fits those two, so they have to be emptied along with it.
  it.each<[string, Partial<ItemInput>, Partial<ItemInput>, Partial<ItemInput>]>([
    [
      'both hold where they change other fields',
      { salePrice: 120 },
      { altBarcodes: ['8961'], name: 'Soap bar' },
      { salePrice: 120, altBarcodes: ['8961'], name: 'Soap bar' },
    ],
    ['leave the later one where they change the same', { salePrice: 120 }, { salePrice: 130 }, { salePrice: 130 }],
    [
      'keep the price of the later one with its MRP',
      { mrp: 200, mrpDiscPercent: 10, salePrice: 180 },
      { salePrice: 130 },
      { salePrice: 130, mrp: null, mrpDiscPercent: null },
    ],
  ])('%s', async (_what, early, late, expected) => {
    await change(front, early);
    await change(back, late);
    await front.sync();
    await untilQuiet(back, front);
    expect(await soap(front)).toMatchObject(expected);
    expect(await shown(back)).toEqual(await shown(front));
  });

  // Lists merge by row. From 1, 2, 3 the front till drops 2 and adds 4, the back till adds 5, and
  // the result is 1, 3, 4, 5. If the later list simply replaced the earlier one, 2 would be back
  // and 4 would be gone.
  it('both hold in a list where they change other rows', async () => {
    // Each character of the string becomes one row, so '123' gives three barcodes, three serial
    // numbers and three batches with a quantity of 1.
    const rowsOf = (codes: string) => ({
      altBarcodes: [...codes],
      serials: [...codes].map((serialNo) => ({ serialNo })),
      batches: [...codes].map((batchNo) => ({ batchNo, qty: 1 })),
    });
    await change(front, rowsOf('123'));
    await untilQuiet(front, back);
    // Besides adding and dropping rows, the front till raises batch 1 to 7 pieces. The batches are
    // written after the spread, so they replace those that rowsOf gives for 134.
    await change(front, { ...rowsOf('134'), batches: [{ batchNo: '1', qty: 7 }, ...rowsOf('34').batches] });
    await change(back, rowsOf('1235'));
    await untilQuiet(front, back);
    for (const till of [front, back]) {
      const { altBarcodes, serials, batches } = (await soap(till)) ?? {};
      expect([altBarcodes, serials?.map(({ serialNo }) => serialNo)]).toEqual([[...'1345'], [...'1345']]);
      // Number and quantity are joined into one text: '17' is batch 1 with 7 pieces, and '51' is
      // batch 5 with 1. The back till left batch 1 alone, so its old quantity of 1 mustn't win.
      expect(batches?.map(({ batchNo, qty }) => batchNo + qty)).toEqual(['17', '31', '41', '51']);
    }
  });

  // The price goes from 100 to 120 and back to 100, and the front till never learned that 120 had
  // arrived. Measured against what it last had confirmed, nothing has changed, yet the back till
  // shows 120 by now. The way back must be sent as a change of its own.
  it('leave a price that was put back, also when the answer to its first change was lost', async () => {
    await change(front, { salePrice: 120 });
    await front.sync(downAfterSending());
    await back.sync();
    await change(front, { salePrice: 100 });
    await untilQuiet(front, back);
    expect(await soap(back)).toMatchObject({ salePrice: 100 });
    await change(back, { salePrice: 110 });
    await untilQuiet(front, back);
    await change(front, { salePrice: 100 });
    await untilQuiet(front, back);
    expect(await soap(back)).toMatchObject({ salePrice: 100 });
  });

  // The copy starts from a backup and so shares its whole past with the front till. Their edits
  // must nevertheless count as those of two tills, and neither may be mistaken for a repetition of
  // the other.
  it('both hold on a till and on one that was set up with a copy of its data', async () => {
    const copy = new TestTill(front.session, undefined, front.backUp());
    await change(front, { salePrice: 120 });
    await change(copy, { name: 'Soap bar' });
    await untilQuiet(front, copy);
    expect([await soap(front), await soap(copy)]).toMatchObject(Array(2).fill({ name: 'Soap bar', salePrice: 120 }));
  });

  // The back till's edit is the oldest and reaches the service last, after two others have changed
  // the same party. It must join them rather than be thrown away as outdated, since nobody else
  // touched the opening balance.
  it('hold beside one that never reached the service, where two other tills have changed the same party since', async () => {
    const third = new TestTill(front.session);
    await third.sync();
    const edit = (till: TestTill, changes: PartyChanges) => till.write({ kind: 'updateParty', id: 1, changes });
    await edit(back, { openingBalance: 500 });
    await back.sync(refusingAllSent);
    await edit(third, { address: 'Mall Road' });
    await edit(front, { phone: '0300 1112223' });
    await untilQuiet(front, third, back);
    for (const till of [front, third, back])
      expect((await till.books()).parties).toMatchObject([
        { openingBalance: 500, address: 'Mall Road', phone: '0300 1112223' },
      ]);
  });

  it('both hold for a party', async () => {
    const id = (await front.books()).parties[0]?.id ?? 0;
    await front.write({ kind: 'updateParty', id, changes: { phone: '0300' } });
    await back.write({
      kind: 'updateParty',
      id: (await back.books()).parties[0]?.id ?? 0,
      changes: { address: 'Bazaar' },
    });
    await untilQuiet(front, back);
    expect((await shown(front)).parties).toMatchObject([{ phone: '0300', address: 'Bazaar' }]);
    expect(await shown(back)).toEqual(await shown(front));
  });
});

it("keeps a quotation's latest lines when an older edit is sent in its place once more", async () => {
  // On the first call there is no estimate yet, so source is undefined and a new one is posted.
  // Later calls find it and replace it. The total is 100 times the quantity, which makes the
  // version readable from the total: 100, 200 or 300.
  const quote = async (till: TestTill, qty: number) => {
    const { items, nonLedgerDocs } = await till.books();
    const lines = [{ itemId: items[0]?.id ?? 0, qty, unitId: 0, price: 100 }];
    const draft = { ref: 'EST-1', date: '10/03/2025', partyId: 0, items: lines, total: 100 * qty };
    const source = nonLedgerDocs.estimate[0]?.__src;
    await till.write({ kind: 'postNonLedgerDoc', draft: { docKey: 'estimate', ...draft }, source });
  };
  // The first version arrives without an answer, so the front till sends again when it already has
  // a second one. The back till then edits what it received. Its third version, worth 300, must
  // survive whatever the front till still repeats.
  await quote(front, 1);
  await front.sync(downAfterSending());
  await quote(front, 2);
  await front.sync();
  await back.sync();
  await quote(back, 3);
  await untilQuiet(back, front);
  expect((await shown(front)).offers.map(({ ref, total }) => [ref, total])).toEqual([['EST-1', 300]]);
  expect(await shown(back)).toEqual(await shown(front));
});

// Both tills turn one document into a sale before they meet. Both sales stay, because the goods
// may have been handed over twice, and the user is told which two they are.
it.each(['sale-order', 'proforma'] as const)('tells that both tills have sold one %s', async (docKey) => {
  const { items } = await front.books();
  const lines = [{ itemId: items[0]?.id ?? 0, qty: 1, unitId: 0, price: 100 }];
  const draft = { ref: 'SO-1', date: '10/03/2025', partyId: 0, items: lines, total: 100 };
  await front.write({ kind: 'postNonLedgerDoc', draft: { docKey, ...draft } });
  await untilQuiet(front, back);
  for (const [till, ref] of [
    [front, 'INV-1'],
    [back, 'INV-B1'],
  ] as const) {
    // The id of the source document belongs to the till, so it is read from the till that
    // converts. It links the sale to the order, and that link is what lets the order open again
    // later.
    const converts = (await till.books()).nonLedgerDocs[docKey][0]?.__src;
    const sale = { ...draft, ref, docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', balance: 0 } as const;
    await till.write({ kind: 'postLedgerTxn', draft: sale, converts });
  }
  // The front till syncs first and finds nothing to compare, so it has nothing to tell. The back
  // till meets the first sale and reports both, and the front till hears the same on its next
  // sync.
  expect((await front.sync()).differences).toEqual([]);
  const { differences } = await back.sync();
  expect(differences).toEqual([expect.stringContaining('INV-1 and INV-B1 were made on two tills')]);
  await untilQuiet(front, back);
  expect((await front.sync()).differences).toEqual(differences);

  // The order stays closed while one of the two is left.
  const orders = async () => (await front.books()).nonLedgerDocs['sale-order'].map(({ status }) => status);
  // Takes away the first sale that the back till lists, whichever of the two that is. Calling it
  // twice removes both, with a sync in between.
  const remove = async () => {
    const [sale] = (await back.books()).ledger;
    if (sale) await back.write({ kind: 'removeLedgerTxn', source: sale.__src });
    await untilQuiet(back, front);
  };
  // Only sale orders are looked at here. In the run with a proforma that list is empty both times,
  // as the proforma itself doesn't come back when its sales are deleted.
  const isOrder = docKey === 'sale-order';
  await remove();
  expect(await orders()).toEqual(isOrder ? ['Completed'] : []);
  await remove();
  expect(await orders()).toEqual(isOrder ? ['Open'] : []);
});

// The bill of 1000 with 600 open had 400 paid on the spot. It moves to another supplier on one
// till while the other still pays 500 to the first. Deleting that payment later must not reduce
// the 400, which belong to the bill wherever it goes.
it('leaves a bill what was paid with it when a payment is deleted that was for it under its former supplier', async () => {
  await front.write({ kind: 'createParty', form: { name: 'Saleem' } });
  await post(front, 'purchase-bills', { total: 1000, balance: 600 });
  await untilQuiet(front, back);
  const saleem = (await front.books()).parties.find(({ name }) => name === 'Saleem')?.id ?? 0;
  const moved = { total: 1000, balance: 600, partyId: saleem };
  await post(front, 'purchase-bills', moved, await documentOf(front, 1000));
  await post(back, 'payment-out', { total: 500 });
  await untilQuiet(front, back);
  await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 500)).__src });
  await untilQuiet(front, back);
  for (const till of [front, back]) expect(await documentOf(till, 1000)).toMatchObject({ partyId: saleem, paid: 400 });
});

// Versions may not rest on the clock alone. Both tills are set to one version that no clock of
// today reaches, so their next ones must be counted up from it, and must still differ, or neither
// change could be called the later one.
it('gives the changes of two tills different versions, also after a clock that was years ahead', async () => {
  for (const name of ['Saleem', 'Tahira']) await front.write({ kind: 'createParty', form: { name } });
  await untilQuiet(front, back);
  const versions = await Promise.all(
    [front, back].map(async (till) => {
      // 8e15 lies just below 9,007,199,254,740,991, the largest integer that a JavaScript number
      // holds exactly, so there is still room to count upwards without losing steps.
      till.db.exec("UPDATE records SET version = 8e15, told = 8e15 WHERE record_table = 'companies'");
      for (const { id } of (await till.books()).parties)
        await till.write({ kind: 'updateParty', id, changes: { address: till.deviceId } });
      // Sorting by uid puts the records of both tills in the same order, so that versions of the
      // same party are compared with each other. pluck returns the bare column in place of row
      // objects.
      return till.db.prepare("SELECT version FROM records WHERE record_table = 'companies' ORDER BY uid").pluck().all();
    }),
  );
  expect(versions[0]).not.toEqual(versions[1]);
});

// The pairs probe when two entries are one person. The first pair shares name and phone despite
// capitals, spacing and country code, and is joined. The others stay apart: the second has no
// phone, the third has different ones, and the fourth has equal ones but opening balances of 100
// and 200.
it('has a customer once whom both tills have added with one phone, and keeps namesakes apart', async () => {
  const add = (till: TestTill, name: string, phone: string, openingBalance = 0) =>
    till.write({ kind: 'createParty', form: { name, phone, openingBalance } });
  await add(front, 'Saleem', '0300 1234567', 700);
  await add(back, 'saleem', '+923001234567');
  for (const till of [front, back]) {
    await add(till, 'Tahira', '');
    await add(till, 'Usman', `0300 555000${till === front ? 1 : 2}`);
    await add(till, 'Zainab', '0300 7777777', till === front ? 100 : 200);
    // The search ignores capitals because each till has written the name in its own way. Each
    // finds its own entry, and the sale is tied to that till's id.
    const partyId = (await till.books()).parties.find(({ name }) => /saleem/i.test(name))?.id ?? 0;
    const sold = { ref: till === front ? 'INV-1' : 'INV-B1', total: 500, balance: 500, partyId };
    await post(till, 'sale-invoices', { ...sold, paymentMethod: 'credit' });
  }
  await untilQuiet(front, back);
  const told = ({ parties }: Awaited<ReturnType<typeof shown>>) => parties.map(({ name, balance }) => [name, balance]);
  // The joined customer owes 1700: the opening 700 from one till and a credit sale of 500 from
  // each. Had the second entry's opening 0 been taken for a value, it would stand against the 700,
  // but it counts as nothing typed.
  expect(told(await shown(front))).toEqual([
    ['Bilal', 0],
    ['Saleem', 1700],
    ...['Tahira', 'Tahira', 'Usman', 'Usman'].map((name) => [name, 0]),
    ['Zainab', 100],
    ['Zainab', 200],
  ]);
  expect(await shown(back)).toEqual(await shown(front));
});

// Payments and expenses are reported like bills, each with both outcomes. A deletion is an outcome
// too: the payment was lowered to 600 on one till and removed on the other, and the later removal
// holds.
it('tells of a payment and an expense that both tills have changed, with the sum that no longer holds', async () => {
  await front.write({ kind: 'createExpenseCategory', name: 'Rent' });
  const [{ id: categoryId } = { id: 0 }] = (await front.books()).expenseCategories;
  const form = { categoryId, date: '10/03/2025', ref: 'EXP-1', item: 'March', paymentMethod: 'cash' } as const;
  await front.write({ kind: 'createExpense', form: { ...form, total: 1000 } });
  await post(front, 'payment-out', { total: 700 });
  await untilQuiet(front, back);
  // Expenses are grouped by the id of their category, and that id may differ from till to till.
  // Flattening the groups finds the one expense without knowing it.
  const expenseOn = async (till: TestTill) => Object.values((await till.books()).expenseTxns).flat()[0]?.id ?? 0;
  await post(front, 'payment-out', { total: 600 }, await documentOf(front, 700));
  await front.write({ kind: 'updateExpense', id: await expenseOn(front), changes: { total: 900 } });
  await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 700)).__src });
  await back.write({ kind: 'updateExpense', id: await expenseOn(back), changes: { total: 800 } });
  await front.sync();
  expect((await back.sync()).differences).toEqual([
    'EXP-1 was changed on two tills. The later change holds: total 800. The other was: total 900',
    'DEP-1 was changed on two tills. The later change holds: deleted. The other was: total 600',
  ]);
});

// The total is 500 in both changes, so the report has to name what sets them apart: the customer
// on one side and the account on the other. The later one is taken as a whole, so the payment goes
// back to its first customer and through the bank.
it('tells of a payment that one till has moved to another customer, and the other into the bank', async () => {
  await front.write({ kind: 'createParty', form: { name: 'Danish' } });
  await front.write({ kind: 'createBankAccount', name: 'Habib', accountNo: '1', opening: 0 });
  await post(front, 'payment-in', { total: 500 });
  await untilQuiet(front, back);
  await post(front, 'payment-in', { total: 500, partyId: 2 }, await documentOf(front, 500));
  const bankAccountId = (await back.books()).bankAccounts[0]?.id;
  const byBank = { total: 500, paymentMethod: 'bank', bankAccountId } as const;
  await post(back, 'payment-in', byBank, await documentOf(back, 500));
  await front.sync();
  expect((await back.sync()).differences).toEqual([
    'DEP-1 was changed on two tills. The later change holds: total 500, for “Bilal”, through “Habib”. ' +
      'The other was: total 500, for “Danish”, through “Cash in Hand”',
  ]);
});

// Equal sums must not pass for equal documents. The front till has moved the sale and the payment
// to another customer, the back till has kept them and added a note to the sale, and each line
// gives just those details beside the total.
it('tells what differs between two changes that come to the same sum', async () => {
  await front.write({ kind: 'createParty', form: { name: 'Akram' } });
  await post(front, 'sale-invoices', { total: 300 });
  await post(front, 'payment-in', { total: 200 });
  await untilQuiet(front, back);
  const akram = (await front.books()).parties.find(({ name }) => name === 'Akram')?.id ?? 0;
  await post(front, 'sale-invoices', { total: 300, partyId: akram }, await documentOf(front, 300));
  await post(front, 'payment-in', { total: 200, partyId: akram }, await documentOf(front, 200));
  await post(back, 'sale-invoices', { total: 300, note: 'Van' }, await documentOf(back, 300));
  await post(back, 'payment-in', { total: 200 }, await documentOf(back, 200));
  await front.sync();
  expect((await back.sync()).differences).toEqual([
    'INV-1 was changed on two tills. The later change holds: total 300, paid 300 by cash, for “Bilal”, noted “Van”. The other was: total 300, paid 300 by cash, for “Akram”',
    'DEP-1 was changed on two tills. The later change holds: total 200, for “Bilal”. The other was: total 200, for “Akram”',
  ]);
});

// A form that was opened before a correction arrived must not overwrite it. The refusal has to
// work more than once, so the second round opens the bill anew after the first correction and lets
// it go stale again.
it.each(['sale-invoices', 'purchase-bills'] as const)(
  'saves nothing over a correction of %s that another till has sent since the bill was opened',
  async (docKey) => {
    await post(front, docKey, { total: 300 });
    await untilQuiet(front, back);
    for (const total of [500, 700]) {
      // This is the bill as the user has it on screen. It is held across the sync on purpose,
      // while the front till's correction replaces the stored one. Reading it after the sync would
      // make the save a rightful one.
      const opened = (await back.books()).ledger[0];
      await post(front, docKey, { total }, (await front.books()).ledger[0]);
      await untilQuiet(front, back);
      await expect(post(back, docKey, { total: 200 }, opened)).rejects.toThrow('since you opened it');
    }
    expect((await shown(back)).ledger).toMatchObject([{ total: 700 }]);
    expect(await shown(front)).toEqual(await shown(back));
  },
);

/** What each till makes of a sale of Rs 1000: another total, or 0 if it deletes it. The second one is later. */
it.each([
  ['front', 900, 'back', 800, 'total 800, paid 800 by cash. The other was: total 900, paid 900 by cash'],
  ['back', 800, 'front', 900, 'total 900, paid 900 by cash. The other was: total 800, paid 800 by cash'],
  ['front', 900, 'back', 0, 'deleted. The other was: total 900, paid 900 by cash'],
  ['back', 800, 'front', 0, 'deleted. The other was: total 800, paid 800 by cash'],
  ['front', 0, 'back', 800, 'total 800, paid 800 by cash. The other was: deleted'],
  ['back', 0, 'front', 900, 'total 900, paid 900 by cash. The other was: deleted'],
])('tells of a sale that %s made %i and %s made %i', async (earlier, first, _later, second, told) => {
  await post(front, 'sale-invoices', { total: 1000 });
  await untilQuiet(front, back);
  // The earlier till makes its change first, whichever it is, and the syncs further down still
  // start with the front till. So the table also covers cases in which the later change is the
  // first to reach the service.
  const inTurn = earlier === 'front' ? [front, back] : [back, front];
  for (const [at, total] of [first, second].entries()) {
    const till = inTurn[at] ?? front;
    const sale = await documentOf(till, 1000);
    // A total of 0 stands for a deletion in this table. No sale of 0 is posted.
    if (total > 0) await post(till, 'sale-invoices', { total }, sale);
    else await till.write({ kind: 'removeLedgerTxn', source: sale.__src });
  }
  // The first to sync has nothing to be compared with, even when its change is the later one. The
  // back till's sync brings the two together, and the line names the later change as the one that
  // holds, regardless of who sent first.
  expect((await front.sync()).differences).toEqual([]);
  expect((await back.sync()).differences).toEqual([`INV-1 was changed on two tills. The later change holds: ${told}`]);
  await untilQuiet(front, back);
  for (const till of [front, back])
    expect((await till.books()).ledger.map(({ total }) => total)).toEqual(second > 0 ? [second] : []);
});

// A report of a conflict may not sit only on the till that found it. Both tills that took part are
// emptied, yet the third one still hears of it, and so does the front till after it has filled up
// again.
it('tells the owner at home what differed between two other tills, until somebody has read it', async () => {
  const home = new TestTill(front.session);
  await post(front, 'sale-invoices', { total: 1000 });
  await untilQuiet(front, back, home);
  for (const [till, total] of [
    [front, 900],
    [back, 800],
  ] as const)
    await post(till, 'sale-invoices', { total }, await documentOf(till, 1000));
  // Cashiers, who read nothing of it, sign out. That empties the books.
  for (const till of [front, back, front]) {
    await till.sync();
    await till.wipeIfSynced();
  }
  const told = [expect.stringMatching(/^INV-1 was changed on two tills/)];
  expect((await home.sync()).differences).toEqual(told);
  expect((await front.sync()).differences).toEqual(told);
  // Having read the lines is shared as well: one till marks them, and after a round of syncs no
  // till shows them any longer.
  await home.readDifferences();
  await untilQuiet(home, front, back);
  for (const till of [home, front, back]) expect((await till.sync()).differences).toEqual([]);
  home.db.close();
});

// The rows change different details of a credit sale of 500 on each till. The second keeps the
// total with 4 pieces at 125 against 5 at 100, so the report must count the goods. In the last one
// both tills make the same change to 400, and there is nothing to tell.
it.each<[string, Partial<LedgerDraft>, Partial<LedgerDraft>, string[]]>([
  [
    'who owes it and its day',
    { partyId: 2 },
    { date: '12/03/2025' },
    ['total 500, for “Bilal”, of 12/03/2025. The other was: total 500, for “Danish”, of 10/03/2025'],
  ],
  [
    'what was sold',
    { items: [{ itemId: 1, qty: 4, unitId: 0, price: 125 }] },
    { note: 'Gate 2' },
    ['total 500, with 5 “Soap”, noted “Gate 2”. The other was: total 500, with 4 “Soap”'],
  ],
  ['the same', { total: 400, balance: 400 }, { total: 400, balance: 400 }, []],
])('tells in what two changes of one bill differ: %s', async (_what, changed, changedLater, told) => {
  // This party gets the id 2 on the front till, to which the first row of the table refers.
  await front.write({ kind: 'createParty', form: { name: 'Danish' } });
  const onCredit = { total: 500, balance: 500, paymentMethod: 'credit' } as const;
  await post(front, 'sale-invoices', onCredit);
  await untilQuiet(front, back);
  await post(front, 'sale-invoices', { ...onCredit, ...changed }, await documentOf(front, 500));
  await post(back, 'sale-invoices', { ...onCredit, ...changedLater }, await documentOf(back, 500));
  await front.sync();
  const lines = told.map((one) => `INV-1 was changed on two tills. The later change holds: ${one}`);
  expect((await back.sync()).differences).toEqual(lines);
});

// What one till does on its own must not look like two tills at odds, not even when a broken line
// makes its steps arrive in pieces, out of turn or twice. After each such mishap every sync must
// stay silent.
it('tells of no second till where one alone has changed a bill', async () => {
  const tellsNobody = async () => {
    for (const till of [back, front, back]) expect((await till.sync()).differences).toEqual([]);
  };
  // The newest sale is deleted, and the next one has its number.
  await post(front, 'sale-invoices', { total: 300 });
  // The first sale is known to both tills before it is deleted, so its deletion has to travel. The
  // new sale takes over the number INV-1 and must not pass for a change of the old one.
  await untilQuiet(front, back);
  await front.write({ kind: 'removeLedgerTxn', source: (await documentOf(front, 300)).__src });
  await post(front, 'sale-invoices', { total: 500 });
  // The deletion goes last, and the line breaks before.
  let sent = 0;
  // The first sending goes through and the next one fails before it is delivered. The service thus
  // has the new INV-1 beside the old one whose deletion is still missing, which resembles two
  // tills having used one number.
  await front.sync(async ({ method, path }, deliver) => {
    if (method === 'POST' && path === RECORDS_PATH && ++sent > 1) throw new NoAnswer('The line is down.');
    return deliver();
  });
  await tellsNobody();
  // It is corrected once more after the answer to its first correction was lost.
  await post(front, 'sale-invoices', { total: 600 }, await documentOf(front, 500));
  // Here reading goes on and only the answers to what is sent are lost. The service has the
  // correction to 600 while the front till still thinks of it as waiting, and then makes it 700.
  await front.sync(async ({ method, path }, deliver) => {
    const answer = await deliver();
    if (method === 'POST' && path === RECORDS_PATH) throw new NoAnswer('The answer was lost.');
    return answer;
  });
  await post(front, 'sale-invoices', { total: 700 }, await documentOf(front, 600));
  await front.sync();
  await tellsNobody();
  expect((await shown(back)).ledger).toMatchObject([{ ref: 'INV-1', total: 700 }]);
});

// A sync can stop after any of its writes. Each round stops the back till's sync one write later
// than the round before, and then corrects the bill there if it has come. Whatever the point, the
// half-finished pull must not make the front till's bill look like a rival change.
it('tells of no second till where the power was cut while the bill came that is corrected then', async () => {
  for (let [cutAtWrite, wasCut] = [0, true]; wasCut; cutAtWrite++) {
    // Every round needs tills without a past, so a new pair hides the outer one within the loop.
    const [front, back] = await openTwoTills(service);
    await post(front, 'sale-invoices', { total: 300, note: 'One' });
    await untilQuiet(front, back);
    await post(front, 'sale-invoices', { total: 500 }, await documentOf(front, 300));
    await front.sync();
    const before = back.writes;
    await back.sync(undefined, cutAtWrite);
    // The cut took place if the sync made as many writes as it was allowed. Once it ends with
    // fewer, it has run through and the loop stops, so the number of writes needn't be known
    // beforehand.
    wasCut = back.writes - before === cutAtWrite;
    const [bill] = (await back.books()).ledger;
    // The bill is corrected only if it has already arrived as 500. When the cut came earlier, the
    // back till still has the old one, and the syncs that follow just have to catch up in silence.
    if (bill?.total === 500) await post(back, 'sale-invoices', { total: 700 }, bill);
    for (const till of [back, front, back]) expect((await till.sync()).differences, `cut at ${cutAtWrite}`).toEqual([]);
  }
});

// Each till deletes one sale and still sees the other, so neither has reason to open the order by
// itself. That both are gone shows only after the sync, and the order must be opened then.
it('opens an order again when each till deletes one of its two sales', async () => {
  const order = { ref: 'SO-1', date: '10/03/2025', partyId: 0, items: [], total: 100 };
  await front.write({ kind: 'postNonLedgerDoc', draft: { docKey: 'sale-order', ...order } });
  await untilQuiet(front, back);
  const orderOf = async (till: TestTill) => (await till.books()).nonLedgerDocs['sale-order'][0];
  for (const till of [front, back]) {
    const sale = { docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', balance: 0 } as const;
    const draft = { ...order, ...sale, ref: till === front ? 'INV-1' : 'INV-B1' };
    await till.write({ kind: 'postLedgerTxn', draft, converts: (await orderOf(till))?.__src });
  }
  await untilQuiet(front, back);
  for (const [till, at] of [
    [front, 0],
    [back, 1],
  ] as const) {
    // Sorting by number gives both tills the same view, so the front till removes INV-1 and the
    // back till INV-B1. Without it both might remove the same sale and leave the other in place.
    const sale = (await till.books()).ledger.toSorted((one, other) => one.ref.localeCompare(other.ref))[at];
    if (sale) await till.write({ kind: 'removeLedgerTxn', source: sale.__src });
  }
  await untilQuiet(front, back);
  expect((await shown(front)).ledger).toEqual([]);
  for (const till of [front, back]) expect(await orderOf(till)).toMatchObject({ status: 'Open' });
});

describe.each(['who has sold', 'who has edited'])(
  'what one till has sold and the other edited, if %s syncs first',
  (first) => {
    const ORDER = { date: '10/03/2025', partyId: 0, items: [], total: 100 };
    // Looks through all kinds of these documents and takes the first. That serves both the sale
    // order and the proforma, since a test makes only one.
    const offered = async (till: TestTill) => Object.values((await till.books()).nonLedgerDocs).flat()[0];
    // Brings about the clash that both tests look at: the front till sells the order for 100 while
    // the back till raises the order itself to 300. The two then sync in the order that the suite
    // is running with.
    async function sellAndEdit(docKey: 'sale-order' | 'proforma') {
      const offer = { ...ORDER, docKey, ref: 'SO-1' };
      await front.write({ kind: 'postNonLedgerDoc', draft: offer });
      await untilQuiet(front, back);
      const sale = { docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', balance: 0, ref: 'INV-1' } as const;
      await front.write({
        kind: 'postLedgerTxn',
        draft: { ...ORDER, ...sale },
        converts: (await offered(front))?.__src,
      });
      await back.write({
        kind: 'postNonLedgerDoc',
        draft: { ...offer, total: 300 },
        source: (await offered(back))?.__src,
      });
      await untilQuiet(...(first === 'who has sold' ? [front, back] : [back, front]));
    }

    // Selling and editing touch different things, so both hold: the order is marked as completed
    // and shows 300. If the edit brought its own status along, the order would be open again and
    // could be sold twice.
    it('is not offered for sale again while the sale is there', async () => {
      await sellAndEdit('sale-order');
      const fresh = new TestTill(front.session);
      await fresh.sync();
      for (const till of [front, back, fresh])
        expect(await offered(till)).toMatchObject({ status: 'Completed', total: 300 });

      // The sale still has its own total of 100, by which it is found here. Once it is deleted the
      // order opens with 300, so the edit wasn't lost while the order was closed.
      await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 100)).__src });
      await untilQuiet(back, front, fresh);
      for (const till of [front, back, fresh])
        expect(await offered(till)).toMatchObject({ status: 'Open', total: 300 });
    });

    // A converted proforma normally disappears, but the edit keeps this one. It then stands beside
    // the sale made from it, and the user has to learn that. Which till reports it depends on the
    // order of the syncs, so the lines of both are put together without repeats.
    it('is told as sold where it stays as a proforma', async () => {
      await sellAndEdit('proforma');
      const told = [...(await front.sync()).differences, ...(await back.sync()).differences];
      expect([...new Set(told)]).toEqual([
        'SO-1 was changed on two tills. The later change holds: total 300. The other was: converted into INV-1',
      ]);
    });
  },
);

// The later closing holds, though its period is a month shorter. The back till syncs before it
// closes, but at that time the front till hasn't sent its own closing, so neither knows of the
// other.
it('has one closed year when each till has closed its own', async () => {
  await front.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
  await back.sync();
  await back.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '30/11/2024' });
  await untilQuiet(front, back);
  for (const till of [front, back]) expect((await till.books()).fiscalYearClose?.periodEnd).toBe('30/11/2024');
});

// Entries of a closed year that come in late are kept, as the goods and the money have moved. Two
// of them belong to the year here, yet there is one line per closing. The sale of 01/01/2025 lies
// after it and gives no cause.
it.each(['has sold', 'has closed the year'])(
  'keeps what was sold before the year was closed, and tells of it, if who %s syncs first',
  async (first) => {
    await post(back, 'sale-invoices', { date: '30/12/2024', total: 200 });
    await post(back, 'purchase-bills', { date: '31/12/2024', total: 300 });
    await front.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
    await post(front, 'sale-invoices', { ref: 'INV-9', date: '01/01/2025', total: 400 });
    await untilQuiet(...(first === 'has sold' ? [back, front] : [front, back]));
    for (const till of [front, back]) {
      expect((await till.books()).ledger.map(({ total }) => total).toSorted()).toEqual([200, 300, 400]);
      expect((await till.sync()).differences).toEqual([
        `The year through 31/12/2024 was closed before all tills had synced. Entries of it came or were changed on ${todayStr()}, so its reports have changed`,
      ]);
    }
  },
);

// The order on one till decides: who changes the year first and closes it afterwards has closed it
// with the change included. The back till receives both together and must not take the change for
// a late one.
it.each(['deletes a sale', 'changes what a party owed'])(
  'tells nothing of a till that %s and closes the year after that',
  async (late) => {
    await post(front, 'sale-invoices', { date: '30/12/2024', total: 200 });
    await untilQuiet(front, back);
    const { __src: source, partyId } = await documentOf(front, 200);
    if (late === 'deletes a sale') await front.write({ kind: 'removeLedgerTxn', source });
    else await front.write({ kind: 'updateParty', id: partyId ?? 0, changes: { openingBalance: 900 } });
    await front.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
    await untilQuiet(front, back);
    expect((await back.sync()).differences).toEqual([]);
  },
);

// The reverse of the test before. The closing is already with the service when the back till
// changes something in the year, but that till hasn't synced since and couldn't know. The change
// goes through, and the owner of the closing is told.
it.each(['deletes a sale', 'changes what a party owed'])(
  'tells of a closed year of which a till %s before it hears of the closing',
  async (late) => {
    await post(front, 'sale-invoices', { date: '30/12/2024', total: 200 });
    await untilQuiet(front, back);
    await front.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
    await front.sync();
    const { __src: source, partyId } = await documentOf(back, 200);
    // Both branches alter figures of the closed year without adding a document to it: one by
    // taking a sale away, the other through the opening balance of a party.
    if (late === 'deletes a sale') await back.write({ kind: 'removeLedgerTxn', source });
    else await back.write({ kind: 'updateParty', id: partyId ?? 0, changes: { openingBalance: 900 } });
    await untilQuiet(back, front);
    expect((await front.sync()).differences).toEqual([
      expect.stringContaining('The year through 31/12/2024 was closed'),
    ]);
  },
);

// The sale was on the front till before it closed the year, so the closing covers it. A fresh till
// gets sale and closing in one go, and must not judge by the time at which the sale reached it.
it('tells of no closed year that a till has come to know with its sales', async () => {
  await post(back, 'sale-invoices', { date: '30/12/2024', total: 200 });
  await untilQuiet(back, front);
  await front.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
  await post(back, 'sale-invoices', { ref: 'INV-9', date: '01/01/2025', total: 400 });
  const fresh = new TestTill(front.session);
  await untilQuiet(front, back, fresh);
  for (const till of [front, back, fresh]) expect((await till.sync()).differences).toEqual([]);
});

// Cleared beats bounced in both orders, though the bounce was marked later. Clearing here names
// cash as its destination, so the money has been booked, and the user is told about the clash
// rather than left with 500 that have no cheque.
it.each([
  ['the first', 0],
  ['the second', 1],
])(
  'takes a cheque for cleared that one till has paid in and the other marked as bounced, if %s syncs first',
  async (_who, first) => {
    const partyId = (await front.books()).parties[0]?.id ?? 0;
    const cheque = { date: '10/03/2025', ref: 'A-1', amount: 500, direction: 'in' } as const;
    await front.write({ kind: 'createCheque', ...cheque, partyId });
    await untilQuiet(front, back);
    const idOn = async (till: TestTill) => (await till.books()).cheques[0]?.id ?? 0;
    const clear = { kind: 'settleCheque', result: 'cleared', destination: 'cash' } as const;
    await front.write({ ...clear, id: await idOn(front) });
    await back.write({ kind: 'settleCheque', id: await idOn(back), result: 'bounced' });
    await untilQuiet(...(first === 0 ? [front, back] : [back, front]));
    for (const till of [front, back]) {
      expect(await shown(till)).toMatchObject({ cash: 500, cheques: [{ status: 'cleared' }] });
      expect((await till.sync()).differences).toEqual([expect.stringMatching(/^Cheque A-1 was withdrawn on one till/)]);
      // After the merge, the cheque is cleared on the till that had marked it as bounced as well.
      // A second clearing is refused on both, since it would book the 500 twice.
      await expect(till.write({ ...clear, id: await idOn(till) })).rejects.toThrow('already been cleared');
    }
  },
);

// The authority's answer and a correction of the sale are separate pieces of news, and neither may
// replace the other. The rows put the answer before or after the correction.
it.each(['before', 'after'])(
  'keeps what the tax authority has answered %s another till corrected the sale, and the correction',
  async (when) => {
    await post(back, 'sale-invoices', { total: 500, taxAuthorityPending: true });
    await untilQuiet(back, front);
    const answer = { status: 'synced', invoiceNo: 'F-77' } as const;
    // The back till reports by the number of the sale. It hasn't received the correction in either
    // run, so the answer it stores belongs to the sale of 500, and reportedWith keeps that total
    // beside the new one of 600.
    const report = () => back.write({ kind: 'setSaleTaxAuthorityStatus', saleRef: 'INV-1', ...answer });
    if (when === 'before') await report();
    // The waits give report and correction distinct times. Within one millisecond, before and
    // after would mean nothing.
    await new Promise((done) => setTimeout(done, 2));
    await post(front, 'sale-invoices', { total: 600 }, await documentOf(front, 500));
    await new Promise((done) => setTimeout(done, 2));
    if (when === 'after') await report();
    await untilQuiet(back, front);
    const kept = {
      total: 600,
      taxAuthorityStatus: 'synced',
      taxAuthorityInvoiceNo: 'F-77',
      reportedWith: { total: 500 },
    };
    for (const till of [front, back]) expect((await till.books()).ledger).toMatchObject([kept]);
  },
);

// Each till clears the same cheque into another account. The 500 may be in the books once, in the
// account that was chosen later, and the other one must be back at 0.
it('tells that two tills have paid one cheque into two accounts', async () => {
  for (const [at, name] of ['Habib', 'Meezan'].entries())
    await front.write({ kind: 'createBankAccount', name, accountNo: String(at), opening: 0 });
  const cheque = { date: '10/03/2025', ref: 'A-1', amount: 500, direction: 'in' } as const;
  await front.write({ kind: 'createCheque', ...cheque, partyId: (await front.books()).parties[0]?.id ?? 0 });
  await untilQuiet(front, back);
  // The position serves twice: the front till takes the first account and the back till the
  // second, so the back till's choice is the later one.
  for (const [at, till] of [front, back].entries()) {
    const { bankAccounts, cheques } = await till.books();
    const payIn = { kind: 'settleCheque', result: 'cleared', destination: 'bank' } as const;
    await till.write({ ...payIn, id: cheques[0]?.id ?? 0, bankAccountId: bankAccounts[at]?.id });
  }
  await untilQuiet(back, front);
  for (const till of [front, back]) {
    expect((await shown(till)).banks).toMatchObject([{ balance: 0 }, { balance: 500 }]);
    const [line] = (await till.sync()).differences;
    expect(line).toMatch(/was changed on two tills. .*: total 500, through “Meezan”. .*: total 500, through “Habib”$/);
    const { ledger } = await till.books();
    // The line starts with the number of the payment. It has to be one the ledger still shows, so
    // that the user can look it up.
    expect(line?.split(' ')[0]).toBe(ledger[0]?.ref);
  }
});

// Paying in a cheque and correcting its bill happen on different tills. With another day, or with
// 700 of which 200 stay open, the cheque still covers 500 and stays in the bank. If the bill
// becomes a cash sale there is no cheque left, so the account must fall back to 0.
describe.each(['who has paid it in', 'who has corrected its bill'])('a cheque, if %s syncs first', (first) => {
  it.each<[string, Partial<LedgerDraft>, number]>([
    ['another day', { date: '12/03/2025' }, 500],
    ['another total', { total: 700, balance: 200 }, 500],
    ['another way to pay', { paymentMethod: 'cash' }, 0],
  ])('stays paid in when another till gives its bill %s', async (_what, corrected, paidIn) => {
    await front.write({ kind: 'createBankAccount', name: 'Habib', accountNo: '1', opening: 0 });
    await post(front, 'sale-invoices', { total: 500, paymentMethod: 'cheque' });
    await untilQuiet(front, back);
    const [bankAccount] = (await front.books()).bankAccounts;
    const payIn = { kind: 'settleCheque', id: 1, result: 'cleared', destination: 'bank' } as const;
    await front.write({ ...payIn, bankAccountId: bankAccount?.id });
    const sale = await documentOf(back, 500);
    await post(back, 'sale-invoices', { total: 500, paymentMethod: 'cheque', ...corrected }, sale);
    await untilQuiet(...(first === 'who has paid it in' ? [front, back] : [back, front]));
    for (const till of [front, back]) {
      const { banks, cheques } = await shown(till);
      expect([banks[0]?.balance, cheques.map(({ status }) => status)]).toEqual([paidIn, paidIn ? ['cleared'] : []]);
    }
  });
});

// The bill of 1000 had 600 paid in cash. Each till pays the other 400 its own way, and the report
// splits the sum by way: all 1000 in cash on one side, 600 in cash and 400 by bank on the other.
// Only the later way may count.
it('tells that two tills have each taken the rest of one bill, in two ways', async () => {
  await front.write({ kind: 'createBankAccount', name: 'Habib', accountNo: '1', opening: 1000 });
  await post(front, 'purchase-bills', { total: 1000, balance: 400 });
  await untilQuiet(front, back);
  const bankAccountId = (await back.books()).bankAccounts[0]?.id;
  await post(front, 'purchase-bills', { total: 1000 }, await documentOf(front, 1000));
  const byBank = { total: 1000, paymentMethod: 'bank', bankAccountId } as const;
  await post(back, 'purchase-bills', byBank, await documentOf(back, 1000));
  await front.sync();
  expect((await back.sync()).differences).toEqual([
    'INV-1 was changed on two tills. The later change holds: total 1000, paid 600 by cash and 400 by bank. The other was: total 1000, paid 1000 by cash',
  ]);
});

// The money stays with the shop or the supplier when a bill of 500 that was paid in full is
// lowered to 300. The 200 above it go on the party's account, and must do so once, also if both
// tills lower the bill.
it.each(['sale-invoices', 'purchase-bills'] as const)(
  'keeps on the account what was paid for %s above the total that the later of two tills gives it, once',
  async (docKey) => {
    const lower = async (till: TestTill) =>
      post(till, docKey, { total: 300, balance: -200 }, await documentOf(till, 500));
    const keep = async (till: TestTill) => post(till, docKey, { total: 500, note: 'Van' }, await documentOf(till, 500));
    const remove = async (till: TestTill) =>
      till.write({ kind: 'removeLedgerTxn', source: (await documentOf(till, 500)).__src });
    // The last pair gives cash and account balance after the merge. Lowering on both tills leaves
    // 200 on the account, not 400. A later correction that keeps 500 leaves nothing there, a later
    // deletion takes back all the money, and lowering after a deletion brings the bill back with
    // its 200.
    for (const [first, second, then] of [
      [lower, lower, [500, 200]],
      [lower, keep, [500, 0]],
      [keep, lower, [500, 200]],
      [lower, remove, [0, 0]],
      [remove, lower, [500, 200]],
    ] as const) {
      for (const syncsFirst of [0, 1]) {
        // Each combination of deeds and order gets its own pair of tills, as the figures would
        // otherwise add up from round to round.
        const tills = await openTwoTills(service);
        await post(tills[0], docKey, { total: 500 });
        await untilQuiet(...tills);
        await first(tills[0]);
        await second(tills[1]);
        await tills[syncsFirst]?.sync();
        await untilQuiet(...tills);
        for (const till of tills) {
          const { cash, parties } = await shown(till);
          // A sale brings cash in and a purchase takes it out, so the signs of the two runs are
          // opposite. Without them one table serves both kinds of document.
          expect([Math.abs(cash), Math.abs(parties[0]?.balance ?? 0)]).toEqual(then);
        }
      }
    }
  },
);

// The return is changed from bank to credit, which takes its 100 out of the account again and
// leaves the opening 1000. That touches the account on the back till, which still knows the old
// name and must not send it over the new one.
it("keeps an account's new name when the other till corrects what was paid into it", async () => {
  await front.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '42', opening: 1000 });
  const bankAccountId = (await front.books()).bankAccounts[0]?.id ?? 0;
  await post(front, 'purchase-return', { paymentMethod: 'bank', bankAccountId });
  await untilQuiet(front, back);
  await front.write({ kind: 'updateBankAccount', id: bankAccountId, changes: { name: 'Meezan Mall Road' } });
  const { bankAccounts } = await back.books();
  const inBank = { bankAccountId: bankAccounts[0]?.id ?? 0 };
  await post(
    back,
    'purchase-return',
    { ...inBank, paymentMethod: 'credit', balance: 100 },
    await documentOf(back, 100),
  );
  await untilQuiet(front, back);
  for (const till of [front, back])
    expect((await till.books()).bankAccounts).toMatchObject([{ name: 'Meezan Mall Road', balance: 1000 }]);
});

// Name and opening balance are separate fields of one account. The later change gives a name and
// must leave the opening at 1500, even though the back till still had 1000 when it wrote.
it('keeps what one till has corrected of an account when the other gives it a new name', async () => {
  await front.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '42', opening: 1000 });
  await untilQuiet(front, back);
  const change = async (till: TestTill, changes: { name?: string; opening?: number }) =>
    till.write({ kind: 'updateBankAccount', id: (await till.books()).bankAccounts[0]?.id ?? 0, changes });
  await change(front, { opening: 1500 });
  await change(back, { name: 'Meezan Mall Road' });
  await untilQuiet(front, back);
  for (const till of [front, back])
    expect((await till.books()).bankAccounts).toMatchObject([{ name: 'Meezan Mall Road', balance: 1500 }]);
});

describe('an item code that passes from one item to another', () => {
  const add = (till: TestTill, name: string, itemCode: string) =>
    till.write({ kind: 'createItem', form: { name, itemCode, stock: 9 } });
  const itemOf = async (till: TestTill, name: string) => {
    const item = (await till.books()).items.find((one) => one.name === name);
    if (!item) throw new Error(`The till has no ${name}.`);
    return item;
  };
  // Goes through an ordinary edit, so freeing or taking a code is subject to the same rules as on
  // a till. The item is looked up by name because its code is what changes.
  const recode = async (till: TestTill, name: string, itemCode: string) => {
    const item = await itemOf(till, name);
    await till.write({ kind: 'updateItem', ...itemEditOf(item, { itemCode }) });
  };
  /** Refuses every call but those that send the tea. */
  const onlyTea: Line = ({ body }, deliver) =>
    JSON.stringify(body ?? '').includes('Tea') ? deliver() : Promise.reject(new ApiError('Busy.', 503));

  // A code can stand for one item at a time, but sync may bring its new holder before the old one
  // has let go. The rows build such states, partly by letting only the sending of the tea through.
  // In the end no item may be missing and no stock may have moved.
  it.each<[string, () => Promise<unknown>, string[]]>([
    [
      'while the edit that frees it is refused',
      async () => {
        await recode(front, 'Soap', 'other');
        await add(front, 'Tea', 'soap');
        await front.sync(onlyTea);
      },
      ['Soap other 50', 'Tea soap 9'],
    ],
    [
      'while the deletion that frees it is refused',
      async () => {
        await recode(front, 'Soap', 'other');
        await front.write({ kind: 'deleteItem', id: (await itemOf(front, 'Soap')).id });
        await add(front, 'Tea', 'soap');
        await front.sync(onlyTea);
      },
      ['Tea soap 9'],
    ],
    [
      'while its first holder waits for an answer',
      async () => {
        // The salt was sent with the code new and the answer was lost, so the service still ties
        // the code to it. On the till it has long passed to the tea, which now arrives first.
        await add(front, 'Salt', 'new');
        await front.sync(downAfterSending());
        await recode(front, 'Salt', 'salt');
        await add(front, 'Tea', 'new');
        await front.sync(onlyTea);
      },
      ['Salt salt 9', 'Soap soap 50', 'Tea new 9'],
    ],
    [
      'on two tills at once',
      async () => {
        // This is the only row in which two tills truly claim one code. The back till has synced
        // with it already, so the soap keeps it and the tea gets a substitute that ends in -R and
        // digits.
        await recode(back, 'Soap', 'new');
        await back.sync();
        await add(front, 'Tea', 'new');
      },
      ['Soap new 50', 'Tea new-R 9'],
    ],
    [
      'in a swap',
      async () => {
        await add(front, 'Tea', 'tea');
        await front.sync();
        // Within one till a code must be free before it is taken, so the swap goes by a third one.
        // By the time of the sync only the two final codes are left, and the service sees each
        // item ask for a code that the other still has there.
        await recode(front, 'Soap', 'for now');
        await recode(front, 'Tea', 'soap');
        await recode(front, 'Soap', 'tea');
      },
      ['Soap tea 50', 'Tea soap 9'],
    ],
  ])('%s loses no item', async (_how, pass, items) => {
    await pass();
    await untilQuiet(front, back);
    for (const till of [front, back]) {
      const held = (await till.books()).items.map(({ name, itemCode, stock }) => `${name} ${itemCode} ${stock}`);
      expect(held.map((line) => line.replace(/-R\d+/, '-R')).sort()).toEqual(items);
    }
  });
});

describe('two tills that were each used alone before they met', () => {
  let first: TestTill;
  let second: TestTill;
  beforeEach(async () => {
    // Both tills belong to one new shop but have not synced before their books are filled. Unlike
    // the pair of the other tests they share no records at the start, so equal things have been
    // entered twice and have to be recognised.
    const session = await service.openShop();
    [first, second] = [new TestTill(session), new TestTill(session)];
  });

  // Fills a till with two units, a rate between them, a category, a brand and an item that uses
  // them. Values in item replace the defaults, and factor says how many packets are in a box.
  // onlyAdds is passed on with the item for tills whose user may add but not edit.
  const setUp = async (till: TestTill, item: object, factor = 12, onlyAdds = false) => {
    for (const full of ['Packet', 'Box']) await till.write({ kind: 'createUnit', full, short: full });
    // Relies on the units being listed as they were created, packet before box. The other way
    // round the rate would say that a packet holds 12 boxes.
    const [packet, box] = (await till.books()).units.map(({ id }) => id);
    await till.write({ kind: 'createUnitConversion', bigUnitId: box ?? 0, smallUnitId: packet ?? 0, factor });
    await till.write({ kind: 'createCategory', name: 'Drinks' });
    await till.write({ kind: 'createBrand', name: 'Tapal' });
    const { categories, brands } = await till.books();
    const filing = { unitId: packet, categoryId: categories[0]?.id, brandId: brands[0]?.id };
    const form = { name: 'Tea', itemCode: '101', salePrice: 100, stock: 100, ...filing };
    await till.write({ kind: 'createItem', form: { ...form, ...item }, onlyAdds });
  };
  // The quantity is in boxes, so the stock falls by twelve times as much with the usual rate. That
  // makes it visible whether a merged item still counts with the right unit.
  const sellBoxes = async (till: TestTill, ref: string, qty: number) => {
    const [item] = (await till.books()).items;
    const unitId = (await till.books()).units.find(({ full }) => full === 'Box')?.id ?? 0;
    await post(till, 'sale-invoices', { ref, items: [{ itemId: item?.id ?? 0, qty, unitId, price: 100 }] });
  };
  // Substitute codes such as 101-R5 lose their last digits, since those may vary. Codes without -R
  // stay as they are, because for them the digits are the point.
  const told = async (till: TestTill) => {
    const items = (await shown(till)).items.map(({ name, itemCode, salePrice, stock }) => [
      name,
      itemCode.replace(/\d+$/, (digits) => (itemCode.includes('-R') ? '' : digits)),
      salePrice,
      stock,
    ]);
    return { items, lines: (await shown(till)).ledger.map(({ ref, items: [line] }) => [ref, line?.item, line?.qty]) };
  };

  // Two different goods happen to have one code. The till that syncs first keeps 101, and the
  // other's item gets a substitute. Its sale must still belong to it: 30 less two boxes of 12
  // leaves 6, and the line names the honey.
  it('keep both of two items with one code, and say which code has changed', async () => {
    await setUp(first, { name: 'Sugar' });
    await setUp(second, { name: 'Honey', salePrice: 900, stock: 30 });
    await sellBoxes(second, 'INV-1', 2);
    await first.sync();
    const { differences } = await second.sync();
    expect(differences).toEqual(['“Honey”: the code 101 stands for another item, which had it first']);
    await untilQuiet(first, second);
    expect(await told(first)).toEqual({
      items: [
        ['Honey', '101-R', 900, 6],
        ['Sugar', '101', 100, 100],
      ],
      lines: [['INV-1', 'Honey', 2]],
    });
    expect(await shown(second)).toEqual(await shown(first));
  });

  it.each(['both', 'only one of them'])(
    'have one rate between two units, whichever is the big one, if %s may take it away',
    async (who) => {
      for (const full of ['Box', 'Packet']) await first.write({ kind: 'createUnit', full, short: full });
      await untilQuiet(first, second);
      // The two rates contradict each other: a box of 12 packets, and a packet of 0.001 boxes,
      // which is a box of 1000. One pair of units can have only one rate, in whichever direction
      // it was typed.
      for (const [till, big, factor, onlyAdds] of [
        [first, 'Box', 12, false],
        [second, 'Packet', 0.001, who !== 'both'],
      ] as const) {
        const { units } = await till.books();
        // The comparison puts the unit that is named as the big one in front, so the pattern
        // unpacks big before small. It works for a list of two, which is what the shop has here.
        const [bigUnitId = 0, smallUnitId = 0] = units.sort((one) => (one.full === big ? -1 : 1)).map(({ id }) => id);
        await till.write({ kind: 'createUnitConversion', bigUnitId, smallUnitId, factor, onlyAdds });
      }
      // Where both may edit, the first till syncs first and its 12 holds. Where the second may
      // only add, it syncs first, and its rate must still give way to the one from the till that
      // may edit. So 12 is right in both runs, and the late till tells of the rate that was
      // dropped.
      const [early, late] = who === 'both' ? [first, second] : [second, first];
      await early.sync();
      expect((await late.sync()).differences).toEqual([
        who === 'both'
          ? 'One “Packet” was 0.001 “Box” on one till, and isn’t any more. Check what these units cost'
          : 'One “Box” was 1000 “Packet” on one till, and isn’t any more. Check what these units cost',
      ]);
      await untilQuiet(first, second);
      for (const till of [first, second]) expect((await shown(till)).conversions).toEqual([['Box', 12, 'Packet']]);
    },
  );

  // The honey has to leave 101, as that is an extra barcode of the sugar. The next substitute
  // would be 101-R1, which is the sugar's own code and comes in the same pull. So it must be
  // 101-R2, and the sync must not end in an error.
  it('give an item that leaves its code none that comes with the other item', async () => {
    await first.write({ kind: 'createItem', form: { name: 'Sugar', itemCode: '101-R1', altBarcodes: ['101'] } });
    await second.write({ kind: 'createItem', form: { name: 'Honey', itemCode: '101' } });
    await first.sync();
    expect((await second.sync()).lastError).toBeNull();
    await untilQuiet(first, second);
    for (const till of [first, second])
      expect((await shown(till)).items).toMatchObject([{ itemCode: '101-R2' }, { itemCode: '101-R1', name: 'Sugar' }]);
  });

  // Who was first is decided by who had the code and the number first, not by who changed them
  // last. The first till corrects both its item and its sale before the third one joins, which
  // gives them new versions but mustn't cost them their place.
  it('and a third one leave the first its code and number, also when it has corrected both since', async () => {
    const third = new TestTill(first.session);
    const tills = { Sugar: first, Honey: second, Dates: third };
    for (const [name, till] of Object.entries(tills)) {
      await setUp(till, { name });
      await sellBoxes(till, 'INV-1', 1);
    }
    await untilQuiet(first, second);
    const [item] = (await first.books()).items.filter(({ name }) => name === 'Sugar');
    if (item) await first.write({ kind: 'updateItem', ...itemEditOf(item, { salePrice: 120 }) });
    const lines = [{ itemId: item?.id ?? 0, qty: 3, unitId: 0, price: 100 }];
    // The sale had a total of 100 and becomes one of 300, which later shows that INV-1 still is
    // the first till's. The other two sales keep existing under other numbers, hence three of each
    // at the end.
    await post(first, 'sale-invoices', { total: 300, items: lines }, await documentOf(first, 100));
    await first.sync();
    expect((await third.sync()).lastError).toBeNull();
    await untilQuiet(first, second, third);
    for (const till of Object.values(tills)) {
      const { items, ledger } = await shown(till);
      expect(items.find(({ itemCode }) => itemCode === '101')?.name).toBe('Sugar');
      expect(ledger.find(({ ref }) => ref === 'INV-1')?.total).toBe(300);
      expect([items.length, ledger.length]).toEqual([3, 3]);
    }
  });

  // Both tills have entered the same item, and each sells two boxes. With the shop's 100 pieces
  // that leaves 100 - 24 - 24 = 52. Where the first till had none, the second's 70 serve and leave
  // 22. Where the two counts differ, the first holds, and the report compares 52 with the second's
  // own 70 - 24 = 46.
  it.each<[string, object, object, number, string[]]>([
    ['the same', {}, { name: ' TEA' }, 52, []],
    ['no stock on the first till', { stock: 0 }, { stock: 70 }, 22, []],
    [
      'another count and price',
      {},
      { stock: 70, salePrice: 120 },
      52,
      ['“Tea”: its sale price is now 100, and was 120 on one till; its stock is now 52, and was 46 on one till'],
    ],
    [
      'another expiry date',
      { expiryDate: '2027-03-01' },
      { expiryDate: '2027-03-31' },
      52,
      ['“Tea”: its expiry date is now 01/03/2027, and was 31/03/2027 on one till'],
    ],
    [
      'the barcode alone in common',
      { itemCode: '4711', altBarcodes: ['8964A'] },
      { itemCode: '1234', altBarcodes: ['8964a', '77'] },
      52,
      [],
    ],
    ['the code of one as barcode of the other', { itemCode: '8964' }, { itemCode: '1', altBarcodes: ['8964'] }, 52, []],
    [
      'other boxes',
      { packQty: 12, boxBarcode: 'box-12', mrp: 110, wholesalePrice: 90, minWholesaleQty: 20 },
      { packQty: 24, boxBarcode: 'box-24', boxPrice: 2200, mrp: 115, wholesalePrice: 95, minWholesaleQty: 20 },
      52,
      [
        '“Tea”: its MRP is now 110, and was 115 on one till; its wholesale price is now 90, and was 95 on one till; ' +
          'its pack size is now 12, and was 24 on one till; its sale price of a box is now not set, and was 2200 on one till; ' +
          'the code box-24 stands for another item, which had it first',
      ],
    ],
    [
      'a cheap box and a wholesale price only where it came second',
      { purchasePrice: 70 },
      { packQty: 24, boxPrice: 1, wholesalePrice: 1, minWholesaleQty: 1, isWholesaleEnabled: true, kind: 'service' },
      52,
      [
        '“Tea”: its purchase price is now 70, and was 0 on one till; its wholesale price is now not set, and was 1 on one till; ' +
          'its smallest wholesale quantity is now not set, and was 1 on one till; ' +
          'its pack size is now not set, and was 24 on one till; its sale price of a box is now not set, and was 1 on one till; ' +
          'its kind is now “standard”, and was “service” on one till',
      ],
    ],
  ])('count one item once, with %s', async (_what, own, others, stock, differences) => {
    await setUp(first, own);
    await setUp(second, others);
    for (const [till, ref] of [
      [first, 'INV-1'],
      [second, 'INV-2'],
    ] as const)
      await sellBoxes(till, ref, 2);
    // The first till has to be done before the second one starts. Its values become the shop's,
    // and the second till is the one that finds and reports what it had otherwise.
    await first.sync();
    expect((await second.sync()).differences).toEqual(differences);
    await untilQuiet(first, second);
    const { categories, brands, units, conversions, items } = await shown(first);
    expect([categories, brands, units.length, conversions]).toEqual([
      ['Drinks'],
      ['Tapal'],
      2,
      [['Box', 12, 'Packet']],
    ]);
    expect(items.map((item) => [item.name, item.stock])).toEqual([['Tea', stock]]);
    expect(await shown(second)).toEqual(await shown(first));
  });

  // The deeds after which two stocks are joined: an adjustment by a signed number, a purchase, a
  // sale, and goods returned to the supplier.
  type Deed = ['counts' | 'buys' | 'sells' | 'sends back', number];
  // The rule behind the figures: a count is taken once, and bills that came after it on either
  // till are applied. So 50 and a later till's 70 less a sale of 5 give 45, not 115. In the row
  // with the stock from bills, 60 - 10 = 50 matches the other till's count, and its sale of 3
  // leaves 47. Where neither has counted, the purchases of 20 and 30 add up to 50. A count down to
  // 0 holds too, and isn't taken for no count at all.
  it.each<[string, number, Deed[], number, Deed[], number, string[]]>([
    ['equal counts, one by an adjustment', 50, [], 0, [['counts', 50]], 50, []],
    ['equal counts by adjustments', 0, [['counts', 50]], 20, [['counts', 30]], 50, []],
    [
      'the stock of one from its bills',
      0,
      [
        ['buys', 60],
        ['sells', 10],
      ],
      50,
      [['sells', 3]],
      47,
      ['“Tea”: its purchase price is now 1, and was 0 on one till'],
    ],
    ['an adjustment on the only till that has counted', 0, [['sells', 4]], 0, [['counts', 50]], 46, []],
    ['sales on a later till that has never counted', 50, [], 0, [['sells', 4]], 46, []],
    ['goods sent back by a later till that has never counted', 50, [], 0, [['sends back', 4]], 46, []],
    ['goods sent back before the only count, which a later till has made', 0, [['sends back', 4]], 50, [], 50, []],
    [
      'a count of nothing left',
      50,
      [['counts', -50]],
      30,
      [],
      0,
      ['“Tea”: its stock is now 0, and was 30 on one till'],
    ],
    [
      'bills on the later till',
      50,
      [],
      0,
      [
        ['buys', 60],
        ['sells', 10],
      ],
      100,
      ['“Tea”: its stock is now 100, and was 50 on one till'],
    ],
    ['bills alone on both', 0, [['buys', 20]], 0, [['buys', 30]], 50, []],
    [
      'a corrected count on the later till',
      50,
      [],
      50,
      [['counts', -10]],
      50,
      ['“Tea”: its stock is now 50, and was 40 on one till'],
    ],
    [
      'different counts by adjustments',
      50,
      [],
      0,
      [
        ['counts', 70],
        ['sells', 5],
      ],
      45,
      ['“Tea”: its stock is now 45, and was 65 on one till'],
    ],
  ])('make one stock of two, with %s', async (_what, stock, deeds, laterStock, laterDeeds, joined, differences) => {
    for (const [till, opening, done] of [
      [first, stock, deeds],
      [second, laterStock, laterDeeds],
    ] as const) {
      await setUp(till, { stock: opening });
      const itemId = (await till.books()).items[0]?.id ?? 0;
      for (const [what, qty] of done) {
        const items = [{ itemId, qty, unitId: 0, price: 1 }];
        // Some rows sell or send back before anything was counted, which takes the stock below 0.
        // Without this permission those bills could be refused before the merge is reached.
        const bill = { ref: `${what}-${qty}`, items, allowNegativeStock: true };
        const docKey = { buys: 'purchase-bills', sells: 'sale-invoices', 'sends back': 'purchase-return' } as const;
        if (what === 'counts') await till.write({ kind: 'adjustStock', itemId, delta: qty });
        else await post(till, docKey[what], bill);
      }
    }
    await first.sync();
    expect((await second.sync()).differences).toEqual(differences);
    await untilQuiet(first, second);
    expect((await shown(first)).items.map((item) => item.stock)).toEqual([joined]);
    expect(await shown(second)).toEqual(await shown(first));
  });

  // A price edit by a third till makes that till the last to have written the item. The count of
  // 100 from the first till must hold all the same, and not lose its rank against the 30 because
  // somebody else's edit lies on top.
  it('keep the stock that the shop had first, also where another till than the one that counted has edited the item', async () => {
    await setUp(first, {});
    const editor = new TestTill(first.session);
    await untilQuiet(first, editor);
    await editor.write({ kind: 'setItemPrice', itemId: (await editor.books()).items[0]?.id ?? 0, price: 120 });
    await editor.sync();
    await setUp(second, { stock: 30 });
    expect((await second.sync()).differences).toEqual([
      '“Tea”: its sale price is now 120, and was 100 on one till; its stock is now 100, and was 30 on one till',
    ]);
    await untilQuiet(second, editor, first);
    for (const till of [first, second, editor])
      expect((await shown(till)).items.map(({ stock }) => stock)).toEqual([100]);
  });

  // The code points to the sugar and the barcode to the honey. The second till's honey must join
  // by barcode and name, and give up 101 rather than be joined with the wrong item or added a
  // second time.
  it('have an item once whose code belongs to another one in the shop', async () => {
    await first.write({ kind: 'createItem', form: { name: 'Sugar', itemCode: '101' } });
    await first.write({ kind: 'createItem', form: { name: 'Honey', itemCode: '4711', altBarcodes: ['8964'] } });
    await second.write({ kind: 'createItem', form: { name: 'Honey', itemCode: '101', altBarcodes: ['8964'] } });
    await first.sync();
    expect((await second.sync()).differences).toEqual([
      '“Honey”: the code 101 stands for another item, which had it first',
    ]);
    await untilQuiet(first, second);
    for (const till of [first, second]) {
      const codes = (await shown(till)).items.map(({ name, itemCode, altBarcodes }) => [
        name,
        itemCode,
        ...altBarcodes,
      ]);
      expect(codes).toEqual([
        ['Honey', '4711', '8964'],
        ['Sugar', '101'],
      ]);
    }
  });

  // The first till syncs the item with a stock of 0 and only then gets 60 pieces, by a count or by
  // a purchase of 6000 at 100 each. The joining till's 50 must not be taken as the only known
  // stock just because the item itself arrived with none.
  it.each(['an adjustment', 'a bill'])('keep the stock that came by %s after the item was synced', async (how) => {
    await setUp(first, { stock: 0, purchasePrice: 100 });
    await first.sync();
    if (how === 'a bill') await post(first, 'purchase-bills', { total: 6000 });
    else await count(first, 60);
    await first.sync();
    await setUp(second, { stock: 50, purchasePrice: 100 });
    expect((await second.sync()).differences).toEqual(['“Tea”: its stock is now 60, and was 50 on one till']);
    await untilQuiet(first, second);
    for (const till of [first, second]) expect((await shown(till)).items.map(({ stock }) => stock)).toEqual([60]);
  });

  // The first till sells 1 piece and then counts 44. The second had sold 5 before that count, so
  // they are already missing from the shelf and 44 must stay, not become 39. Both sales are INV-1,
  // so the second one also changes its number on the way.
  it('have in a count what the joining till had sold before it, also under a number of the shop', async () => {
    for (const till of [first, second]) await setUp(till, { stock: 50 });
    await post(first, 'sale-invoices', { total: 100 });
    await post(second, 'sale-invoices', { total: 500 });
    await count(first, 44);
    await first.sync();
    await untilQuiet(second, first);
    for (const till of [first, second]) expect((await shown(till)).items.map(({ stock }) => stock)).toEqual([44]);
  });

  // Account numbers are compared without their punctuation, so 0042-7 and 00427 are one account.
  // The accounts without a number and those with different numbers stay apart in spite of equal
  // names, as a name alone proves nothing.
  it('have a bank account once, with the entries of both, and keep accounts apart that share only their name', async () => {
    for (const [till, opening, paid] of [
      [first, 10_000, 500],
      [second, 9000, 300],
    ] as const) {
      const accountNo = till === first ? '0042-7' : '00427';
      await till.write({ kind: 'createBankAccount', name: 'Meezan', accountNo, opening });
      for (const name of ['Habib', 'Askari'])
        await till.write({
          kind: 'createBankAccount',
          name,
          accountNo: name === 'Habib' ? '' : `${opening}`,
          opening: 1,
        });
      const bankAccountId = (await till.books()).bankAccounts.find(({ name }) => name === 'Meezan')?.id ?? 0;
      await till.write({ kind: 'postBankTxn', accountId: bankAccountId, amount: paid, direction: 'in', ref: '' });
      // A sale without customer and goods moves money only, so nothing but the account can differ
      // between the tills afterwards.
      const sale = { ref: `INV-${opening}`, partyId: null, items: [], total: 100 };
      await post(till, 'sale-invoices', { ...sale, paymentMethod: 'bank', bankAccountId });
    }
    await first.sync();
    expect((await second.sync()).differences).toEqual([
      '“Meezan”: the opening balance is now 10000, and was 9000 on one till',
    ]);
    await untilQuiet(first, second);
    // The joined account has the first till's opening of 10,000, the payments of 500 and 300 and
    // two sales of 100, which makes 11,000. Adding the second opening of 9000 would count one
    // account's money twice.
    for (const till of [first, second])
      expect((await till.books()).bankAccounts.map(({ name, balance }) => [name, balance]).sort()).toEqual([
        ...[1, 2].map(() => ['Askari', 1]),
        ...[1, 2].map(() => ['Habib', 1]),
        ['Meezan', 11_000],
      ]);
    expect(await shown(second)).toEqual(await shown(first));
  });

  // Both tills have used INV-1 and INV-2, so the second till's bills get new numbers. The cheque
  // and the bank entry repeat the number of their bill and have to follow, or they would point to
  // the other till's bill.
  it('tell of which bill a cheque and a payment into the bank are, also where that had to leave its number', async () => {
    for (const [till, total] of [
      [first, 500],
      [second, 700],
    ] as const) {
      await till.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '42', opening: 0 });
      const bankAccountId = (await till.books()).bankAccounts[0]?.id;
      const bill = { partyId: null, items: [], total };
      await post(till, 'sale-invoices', { ...bill, ref: 'INV-1', paymentMethod: 'cheque' });
      await post(till, 'sale-invoices', { ...bill, ref: 'INV-2', paymentMethod: 'bank', bankAccountId });
    }
    await untilQuiet(first, second);
    for (const till of [first, second])
      expect(await shown(till)).toMatchObject({
        cheques: [{ ref: 'INV-1' }, { ref: 'INV-1-R1' }],
        banks: [{ entries: [{ ref: 'INV-2' }, { ref: 'INV-2-R2' }] }],
      });
  });

  // Joining fills gaps and does not overwrite: the address and the opening balance come from the
  // second till, because the first had none. The tax number was typed on both, so the first holds
  // and the other is reported. The second pair has the same name and phone but different e-mail
  // addresses, and stays two.
  it('have a customer with all that either has typed, and tell what the second had otherwise', async () => {
    const form = { name: 'Bilal', phone: '0300 1112223' };
    await first.write({ kind: 'createParty', form: { ...form, gstin: 'G-1' } });
    const older = { address: 'Mall Road', gstin: 'G-2', openingBalance: 8000 };
    await second.write({ kind: 'createParty', form: { ...form, ...older } });
    for (const till of [first, second])
      await till.write({ kind: 'createParty', form: { name: 'Omar', phone: '1', email: `${till === first}@shop.pk` } });
    await first.sync();
    expect((await second.sync()).differences).toEqual([
      expect.stringMatching(/^“Bilal”: the .* is now “G-1”, and was “G-2” on one till$/),
    ]);
    await untilQuiet(first, second);
    for (const till of [first, second])
      expect((await shown(till)).parties).toMatchObject([
        { address: 'Mall Road', gstin: 'G-1', openingBalance: 8000 },
        { name: 'Omar' },
        { name: 'Omar' },
      ]);
  });

  // The units differ in their full names and agree in the short one, which is enough to take them
  // for one. Otherwise the two cables would be sold in different units and could not be joined.
  // Price and size come from the first till, and the gaps are filled from the second.
  it('have an item with all that either has typed, though its unit has a longer name on one', async () => {
    for (const [till, full, form] of [
      [first, 'Pieces', { salePrice: 250, size: 'L' }],
      [second, 'pcs', { salePrice: 240, size: 'M', purchasePrice: 120, description: 'Braided' }],
    ] as const) {
      await till.write({ kind: 'createUnit', full, short: 'pcs' });
      const unitId = (await till.books()).units[0]?.id;
      await till.write({ kind: 'createItem', form: { name: 'Cable', itemCode: '8901', unitId, ...form } });
    }
    await second.write({ kind: 'createCategory', name: 'Accessories' });
    const [item] = (await second.books()).items;
    const categoryId = (await second.books()).categories[0]?.id;
    // The category is added by a later edit, not with the item. It must come along as well when
    // the item joins the one in the shop.
    await second.write({ kind: 'updateItem', ...itemEditOf(item!, { categoryId }) });
    await untilQuiet(first, second);
    const cable = { salePrice: 250, size: 'L', purchasePrice: 120, description: 'Braided', categoryId: 'Accessories' };
    for (const till of [first, second]) expect((await shown(till)).items).toMatchObject([cable]);
  });

  // By an item's price and stock, a party's e-mail address and an account's balance, goods and money could leave the books.
  it.each(['012', '021', '102', '120', '201', '210'])(
    'leave what the owner has entered as it is, whatever staff add who may not edit it, if they sync in the order %s',
    async (order) => {
      // The first till is the owner's, and the other two belong to staff who may add but not edit.
      // The order in the title refers to places in this list.
      const tills = [first, second, new TestTill(first.session)] as const;
      const pass = () => new Promise((done) => setTimeout(done, 2));
      const addAll = async (till: TestTill, salePrice: number, stock: number, typed: object) => {
        // What staff enter is marked as an addition. If the shop has the same record already, it
        // must not change it, even though it was typed earlier or reaches the service first.
        const onlyAdds = till !== first;
        await setUp(till, { salePrice, stock, altBarcodes: [`${salePrice}`] }, 12, onlyAdds);
        await till.write({ kind: 'createParty', form: { name: 'Bilal', phone: '0300 1112223', ...typed }, onlyAdds });
        await till.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '42', opening: stock, onlyAdds });
        await pass();
      };
      // The staff's entry is made before the owner's, with a price of 10 against 60,000. Neither
      // the earlier time nor an earlier sync may give it precedence, which is why the test runs
      // through all six orders.
      await addAll(tills[1], 10, 1, { email: 'mine@thief.pk', address: 'My House' });
      await post(tills[1], 'sale-invoices', { ref: 'INV-1', total: 100 });
      await pass();
      await addAll(first, 60_000, 6, { address: 'Mall Road' });
      await post(tills[1], 'sale-invoices', { ref: 'INV-2', total: 200 });
      await addAll(tills[2], 20, 2, { gstin: 'G-1' });

      const inTurn = [...order].map((at) => tills[Number(at)]!);
      const told: string[] = [];
      for (const till of inTurn) told.push(...(await till.sync()).differences);
      // Nothing is dropped in silence: each value of the staff that gave way must be named by some
      // till. Which till reports it depends on the order, so the lines of all three are searched
      // together.
      for (const was of ['10', '20', '“mine@thief.pk”', '“G-1”'])
        expect(told.join('. ')).toContain(`, and was ${was} on one till`);
      await untilQuiet(...inTurn);
      for (const till of tills) {
        const { items, parties, bankAccounts } = await till.books();
        // The owner counted 6 after the first staff sale of one piece, so that one is contained in
        // the count. The second sale, of two pieces, came later and leaves 4.
        expect(items).toMatchObject([{ salePrice: 60_000, stock: 4 }]);
        // Barcodes are the exception, as those of all three tills are kept. They only help to find
        // the item and change neither its price nor its stock.
        expect(items[0]?.altBarcodes.toSorted()).toEqual(['10', '20', '60000']);
        expect(parties).toMatchObject([{ address: 'Mall Road', email: '', gstin: '' }]);
        expect(bankAccounts).toMatchObject([{ balance: 6 }]);
      }
    },
  );

  // The second till's PUR-1 meets a bill of that number and has to take another. The two bills of
  // the honey are of one day, so their sequence must come from something other than the date or
  // the new number, and the later price of 60 must hold.
  it('have one purchase price for what was bought twice on one day, though the first bill gets another number', async () => {
    await first.write({ kind: 'createItem', form: { name: 'Sugar', itemCode: '1' } });
    await second.write({ kind: 'createItem', form: { name: 'Honey', itemCode: '2' } });
    await post(first, 'purchase-bills', { ref: 'PUR-1' });
    const itemId = (await second.books()).items[0]?.id ?? 0;
    for (const [ref, price] of [
      ['PUR-1', 50],
      ['PUR-2', 60],
    ] as const)
      await post(second, 'purchase-bills', { ref, total: price, items: [{ itemId, qty: 1, unitId: 0, price }] });
    await untilQuiet(first, second);
    for (const till of [first, second])
      expect((await shown(till)).items).toMatchObject([{ name: 'Honey', purchasePrice: 60 }, { name: 'Sugar' }]);
  });

  // The second till's own code 1234 becomes an extra barcode of the joined item, so labels printed
  // at either till still find it. The other tea has neither a code nor a barcode in common with it
  // and stays an item of its own.
  it("find a joined item by either till's codes, and keep two items apart that share only their name", async () => {
    await setUp(first, { itemCode: '4711', altBarcodes: ['8964'] });
    await setUp(second, { itemCode: '1234', altBarcodes: ['8964', '77'] });
    const unitId = (await second.books()).units[0]?.id;
    await second.write({ kind: 'createItem', form: { name: 'Tea', itemCode: '55', salePrice: 30, unitId } });
    await untilQuiet(first, second);
    const codes = (await shown(second)).items.map(({ itemCode, altBarcodes }) => [itemCode, ...altBarcodes]);
    expect(codes.sort()).toEqual([['4711', '8964', '1234', '77'], ['55']]);
    expect(await shown(second)).toEqual(await shown(first));
  });

  // The rows let two different items collide by each kind of code: own code, extra barcode and box
  // barcode, in mixed pairs. The item that joins later loses just the code in question. Only an
  // own code gets a substitute, as an item can do without the others. Letters count as equal in
  // either case.
  it.each<[string, object, object, string[], string]>([
    [
      'extra barcode',
      { altBarcodes: ['8964a', '1'] },
      { altBarcodes: ['8964A', '2'] },
      ['201', '', '2'],
      'the code 8964a stands for another item, which had it first',
    ],
    [
      'code as an extra barcode',
      {},
      { altBarcodes: ['101'] },
      ['201', ''],
      'the code 101 stands for another item, which had it first',
    ],
    [
      'extra barcode for its box',
      { altBarcodes: ['8964'] },
      { boxBarcode: '8964', packQty: 6 },
      ['201', ''],
      'the code 8964 stands for another item, which had it first',
    ],
    [
      'box barcode as its code',
      { boxBarcode: '201', packQty: 6 },
      {},
      ['201-R', ''],
      'the code 201 stands for another item, which had it first',
    ],
  ])("tell of an item that has another one's %s", async (_what, own, others, codes, told) => {
    await setUp(first, { name: 'Sugar', ...own });
    await setUp(second, { name: 'Honey', itemCode: '201', salePrice: 900, ...others });
    const honey = async (till: TestTill) => (await shown(till)).items.find(({ name }) => name === 'Honey');
    const codesOf = async (till: TestTill) => {
      const { itemCode = '', boxBarcode = '', altBarcodes = [] } = (await honey(till)) ?? {};
      // The lookbehind removes the digits after -R and leaves the mark itself, so 201-R3 becomes
      // 201-R. The list starts with the own code and the box barcode, and the extra barcodes
      // follow.
      return [itemCode.replace(/(?<=-R)\d+/, ''), boxBarcode, ...altBarcodes];
    };
    await first.sync();
    const { differences } = await second.sync();
    expect(differences.map((line) => line.replace(/(?<=-R)\d+/, ''))).toEqual([`“Honey”: ${told}`]);
    await untilQuiet(first, second);
    expect([await codesOf(first), await codesOf(second)]).toEqual([codes, codes]);
  });

  // The second serial number and batch are on both tills and must be there once after the joining.
  // 1 comes from the first till alone and 3 from the second.
  it('have the serial numbers and batches of both for an item that both had', async () => {
    const rowsOf = (codes: string) => ({
      serials: [...codes].map((serialNo) => ({ serialNo })),
      batches: [...codes].map((batchNo) => ({ batchNo, qty: 1 })),
    });
    await setUp(first, rowsOf('12'));
    await setUp(second, rowsOf('23'));
    await untilQuiet(first, second);
    for (const till of [first, second]) {
      const [tea] = (await till.books()).items;
      expect(tea?.serials.map(({ serialNo }) => serialNo)).toEqual(['1', '2', '3']);
      expect(tea?.batches.map(({ batchNo }) => batchNo)).toEqual(['1', '2', '3']);
    }
  });

  // The second till has two items of one name, and both share a barcode with the shop's. Only one
  // may join, or two stocks would flow into one. The one with 8964 does, while the other keeps its
  // code 55 and loses the shared barcode 77.
  it('join one of two items of a name, and leave the other its own code', async () => {
    await setUp(first, { itemCode: '4711', altBarcodes: ['8964', '77'] });
    await setUp(second, { itemCode: '1234', altBarcodes: ['8964'] });
    const unitId = (await second.books()).units[0]?.id;
    const other = { name: 'Tea', itemCode: '55', altBarcodes: ['77'], salePrice: 30, unitId };
    await second.write({ kind: 'createItem', form: other });
    await first.sync();
    expect(await second.sync()).toMatchObject({
      lastError: null,
      differences: ['“Tea”: the code 77 stands for another item, which had it first'],
    });
    await untilQuiet(first, second);
    const codes = (await shown(first)).items.map(({ itemCode, altBarcodes }) => [itemCode, ...altBarcodes]);
    expect(codes.sort()).toEqual([['4711', '8964', '77', '1234'], ['55']]);
    expect(await shown(second)).toEqual(await shown(first));
  });

  // MRP and discount belong together. The first till's 120 has no discount, and that gap must not
  // be filled with the 10 percent that were meant for 130. The two brands differ only in spacing
  // and a capital, and become one.
  it('take the MRP of an item with its discount, and a brand in any spacing', async () => {
    await setUp(first, { mrp: 120 });
    await setUp(second, { mrp: 130, mrpDiscPercent: 10 });
    await first.write({ kind: 'createBrand', name: 'Uni Lever' });
    await second.write({ kind: 'createBrand', name: 'Unilever' });
    await untilQuiet(first, second);
    const { items, brands } = await shown(second);
    expect([items.map(({ mrp, mrpDiscPercent }) => [mrp, mrpDiscPercent]), brands]).toEqual([
      [[120, null]],
      ['Tapal', 'Uni Lever'],
    ]);
    expect(await shown(first)).toEqual(await shown(second));
  });

  // The code 5449 is on a box of six at one till and is an item by itself at the other. Same name
  // or not, joining them would mix bottles with cartons. So there stay two, with 60 pieces, and
  // with 10 less the 2 sold.
  it('keep a carton apart from the bottle whose box has its code', async () => {
    await setUp(first, { name: 'Coke', itemCode: 'coke', boxBarcode: '5449', packQty: 6, stock: 60 });
    await setUp(second, { name: 'Coke', itemCode: '5449', salePrice: 600, stock: 10 });
    await post(second, 'sale-invoices', { total: 200 });
    await first.sync();
    expect((await second.sync()).differences).toEqual([
      '“Coke”: the code 5449 stands for another item, which had it first',
    ]);
    await untilQuiet(first, second);
    const items = (await shown(first)).items.map(({ salePrice, stock, boxBarcode }) => [salePrice, stock, boxBarcode]);
    expect(items).toEqual([
      [100, 60, '5449'],
      [600, 8, ''],
    ]);
    expect(await shown(second)).toEqual(await shown(first));
  });

  // The boxes share a name but hold 12 and 10 packets, so they can't be one unit. The second is
  // renamed by its content. Each sale keeps its own box: 100 - 2 × 12 - 2 × 10 = 56, whereas one
  // common box would give 52 or 60.
  it('keep a box of ten beside one of twelve', async () => {
    await setUp(first, {});
    await setUp(second, {}, 10);
    for (const [till, ref] of [
      [first, 'INV-1'],
      [second, 'INV-2'],
    ] as const)
      await sellBoxes(till, ref, 2);
    await untilQuiet(first, second);
    const { units, items } = await shown(first);
    expect([units.map(({ full }) => full).sort(), items[0]?.stock]).toEqual([['Box', 'Box (10 Packet)', 'Packet'], 56]);
    expect(await shown(second)).toEqual(await shown(first));
  });
});

it.each(['before', 'after'])(
  'keeps a category under which the other till books an expense %s it hears',
  async (when) => {
    await front.write({ kind: 'createExpenseCategory', name: 'Fuel' });
    await untilQuiet(front, back);
    const form = { categoryId: 1, date: '10/03/2025', total: 300, paymentMethod: 'cash' } as const;
    const spend = async () => {
      const categoryId = (await back.books()).expenseCategories[0]?.id ?? 0;
      await back.write({ kind: 'createExpense', form: { ...form, categoryId } });
    };
    await spend();
    // This is the only difference between the two runs: the expense is either with the service
    // already when the category is deleted, or still on the back till. The front till hasn't heard
    // of it in either case.
    if (when === 'before') await back.sync();
    await front.write({ kind: 'deleteExpenseCategory', id: (await front.books()).expenseCategories[0]?.id ?? 0 });
    await untilQuiet(front, back);
    const { cash, expenses } = await shown(front);
    expect([cash, expenses.map(({ category }) => category)]).toEqual([-300, ['Fuel']]);
    expect(await shown(back)).toEqual(await shown(front));
  },
);

// The category is empty by the time it is deleted, so nothing keeps it. Moving the expense,
// deleting the old category and adding a new one of the same name go out in one sync, and they
// must not block each other or bring the old one back.
it('lets a category go whose expenses were moved, and takes a new one of its name', async () => {
  for (const name of ['Fuel', 'Travel']) await front.write({ kind: 'createExpenseCategory', name });
  const [fuel, travel] = (await front.books()).expenseCategories.map(({ id }) => id);
  const form = { categoryId: fuel ?? 0, date: '10/03/2025', total: 300, paymentMethod: 'cash' } as const;
  await front.write({ kind: 'createExpense', form });
  await untilQuiet(front, back);
  // The expenses are grouped by category id, so the one just made is found under the id of the
  // first category. That id is no longer valid for it after the move.
  const [expense] = (await front.books()).expenseTxns[fuel ?? 0] ?? [];
  await front.write({ kind: 'updateExpense', id: expense?.id ?? 0, changes: { categoryId: travel } });
  await front.write({ kind: 'deleteExpenseCategory', id: fuel ?? 0 });
  await front.write({ kind: 'createExpenseCategory', name: 'Fuel' });
  expect(await front.sync()).toMatchObject({ lastError: null, pendingCount: 0 });
  await untilQuiet(front, back);
  const { expenseCategories, expenses } = await shown(back);
  expect([expenseCategories, expenses.map(({ category }) => category)]).toEqual([['Fuel', 'Travel'], ['Travel']]);
  expect(await shown(front)).toEqual(await shown(back));
});

// Ids that one service gave mean something else at another. If the front till kept using them, its
// soap would be taken for the tea and its supplier for a party that is deleted there. It has to
// notice the change and send its books as new.
it('sends books afresh whose cloud ids another service issued, and keeps what the new one holds', async () => {
  await post(front, 'sale-invoices', { total: 300 });
  await post(front, 'purchase-bills', { ref: 'PB-1', total: 1000, balance: 1000, paymentMethod: 'credit' });
  await post(front, 'payment-out', { total: 400 });
  await untilQuiet(front);
  const before = await shown(front);

  // There the first ids are another item's and another party's, and the party is deleted.
  const elsewhere = await startTestService();
  const other = new TestTill(await elsewhere.openShop());
  const setUp: ErpWriteOp[] = [
    { kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', stock: 5 } },
    { kind: 'createParty', form: { name: 'Chand' } },
    { kind: 'deleteParty', id: 1 },
  ];
  // A sync after each operation makes the service hand out ids one by one and learn of the party
  // before its deletion. Sent together, the party might be settled on the till and leave no trace
  // in the service.
  for (const op of setUp) await other.write(op).then(() => other.sync());
  // Swaps only the session. The books of the front till still carry everything they learned from
  // the first service, which is the state under test.
  front.session = other.session;
  await untilQuiet(front, other);
  await elsewhere.cloud.close();

  const after = await shown(front);
  // The tea is taken out first, as it comes from the other shop. The rest must be the same as
  // before the move, with the bill, its payment and the stock.
  expect({ ...after, items: after.items.filter(({ name }) => name !== 'Tea') }).toEqual(before);
  expect([after.items.length, await shown(other)]).toEqual([2, after]);
});

// Both barcodes change hands through a state in which the tea has none. The other till and the
// service see only the outcome, in which each item claims a code that the other held before. That
// is no conflict between tills, so nothing is reported.
it('lets two items swap their barcodes without a word', async () => {
  await front.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', altBarcodes: ['8962'] } });
  const give = async (name: string, altBarcodes: string[]) => {
    const item = (await front.books()).items.find((one) => one.name === name);
    if (item) await front.write({ kind: 'updateItem', ...itemEditOf(item, { altBarcodes }) });
  };
  await give('Soap', ['8961']);
  await untilQuiet(front, back);
  await give('Tea', []);
  await give('Soap', ['8962']);
  await give('Tea', ['8961']);
  expect((await front.sync()).differences).toEqual([]);
  await untilQuiet(front, back);
  expect((await shown(back)).items.map(({ name, altBarcodes }) => [name, altBarcodes])).toEqual([
    ['Soap', ['8962']],
    ['Tea', ['8961']],
  ]);
  expect(await shown(front)).toEqual(await shown(back));
});

it("brings an item's barcodes to the other till, and back after a sign-out", async () => {
  // The second round replaces two barcodes by another one. Thus the test covers removal as well:
  // 8961 and 8962 have to vanish from the back till and must not return when the emptied books are
  // filled.
  for (const altBarcodes of [['8961', '8962'], ['8963']]) {
    const [soap] = (await front.books()).items;
    if (soap) await front.write({ kind: 'updateItem', ...itemEditOf(soap, { altBarcodes }) });
    await untilQuiet(front, back);
    expect((await shown(back)).items[0]?.altBarcodes).toEqual(altBarcodes);
  }
  expect(await front.wipeIfSynced()).toEqual({ kind: 'wiped' });
  await front.sync();
  expect((await shown(front)).items[0]?.altBarcodes).toEqual(['8963']);
});

// The bill of 1000 has a cheque of 400, which is cleared after the other till has lowered the bill
// to 800. If the correction still has a cheque of 400 it holds, with 42 pieces left. With one of
// 300 it contradicts the cleared cheque, so the bill stays at 1000 with 40 left. Cash is 400
// either way.
it.each([
  [400, [800, 42, 400]],
  [300, [1000, 40, 400]],
])('keeps a correction with a cheque of %i when another till has cleared one of 400 since', async (paid, left) => {
  const bill = { ref: 'INV-7', total: 1000, balance: 600, paymentMethod: 'cheque' } as const;
  await post(front, 'sale-invoices', bill);
  await untilQuiet(front, back);
  await post(back, 'sale-invoices', { ...bill, total: 800, balance: 800 - paid }, await documentOf(back, 1000));
  // The wait makes the clearing later than the correction by the clock, as the title demands.
  await new Promise((done) => setTimeout(done, 5));
  const id = (await front.books()).cheques[0]?.id ?? 0;
  await front.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'cash' });
  await untilQuiet(front, back);
  for (const till of [front, back]) {
    const { ledger, items, cash } = await shown(till);
    expect([ledger[0]?.total, items[0]?.stock, cash]).toEqual(left);
  }
});

// No destination is given when the cheque is cleared here, unlike in the test of the cheque A-1
// that stays cleared. The later mark holds in this case, and the cash that came with the clearing
// has to go again.
it('leaves no money for a cheque that one till clears and the other, later, marks as bounced', async () => {
  await post(front, 'sale-invoices', { total: 300, paymentMethod: 'cheque' });
  await untilQuiet(front, back);
  for (const [till, result] of [
    [front, 'cleared'],
    [back, 'bounced'],
  ] as const) {
    await till.write({ kind: 'settleCheque', id: (await till.books()).cheques[0]?.id ?? 0, result });
    // Each till syncs right after its own deed, so the clearing is with the service before the
    // back till sends the bounce. The back till had not heard of it when it marked the cheque.
    await till.sync();
  }
  await untilQuiet(front, back);
  const { cheques, cash } = await shown(front);
  expect([cheques.map(({ status }) => status), cash]).toEqual([['bounced'], 0]);
  expect(await shown(back)).toEqual(await shown(front));
});

// Numbers and ids may be on paper or labels, so they have to be the same after a sign-out. The
// price edit makes the service list the soap after the tea, and ids that were simply given in
// order of arrival would be swapped.
it('gives payments their numbers and items their ids again when emptied books are filled', async () => {
  await front.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea' } });
  for (const total of [400, 200]) await post(front, 'payment-out', { total });
  await untilQuiet(front);
  // Listed after the tea from now on.
  await front.write({ kind: 'setItemPrice', itemId: 1, price: 110 });
  await untilQuiet(front);
  const onPaper = async () => {
    const { items, ledger } = await front.books();
    return [
      ...items.map(({ id, name }) => `${name} ${id}`),
      ...ledger.map(({ ref, total }) => `${ref} ${total}`),
    ].sort();
  };
  expect(await front.wipeIfSynced()).toEqual({ kind: 'wiped' });
  // This payment is made while the books are empty. Counted from what is there it would become
  // DEP-1, a number that the payment of 400 has and gets back with the next sync. It must come out
  // as DEP-3.
  await post(front, 'payment-out', { total: 50 });
  await front.sync();
  expect(await onPaper()).toEqual(['DEP-1 400', 'DEP-2 200', 'DEP-3 50', 'Soap 1', 'Tea 2']);
});

describe('a carton', () => {
  /** What the soap's carton holds, costs and is bought for at each till, and at one that is set up only now. */
  const cartons = async () => {
    await untilQuiet(front, back);
    const fresh = new TestTill(front.session);
    await fresh.sync();
    const books = await Promise.all([front, back, fresh].map((till) => till.books()));
    return books.map(({ items: [item] }) => {
      // A carton without a price or cost of its own takes those of its pieces. With 12 pieces at
      // 110 the price is 1320, and with a purchase price of 25 the cost is 300. A price or cost
      // that is set wins over the product.
      const size = (item && packOfItem(item)?.size) ?? 0;
      const { boxPrice, packCost, salePrice = 0, purchasePrice = 0, boxBarcode } = item ?? {};
      return [size, boxPrice ?? salePrice * size, packCost ?? roundToCents(purchasePrice * size), boxBarcode];
    });
  };
  const idOf = async (till: TestTill, short: string): Promise<number> =>
    (await till.books()).units.find((unit) => unit.short === short)?.id ?? 0;
  // The changes are given as a function because some need the id of the carton unit, which is
  // known only on the till where the edit is made. The result can then be run on either till.
  const change = (changes: (carton: number) => ItemInput | Partial<ItemInput>) => async (till: TestTill) => {
    const [item] = (await till.books()).items;
    if (item) await till.write({ kind: 'updateItem', ...itemEditOf(item, changes(await idOf(till, 'Ctn'))) });
  };

  beforeEach(async () => {
    for (const short of ['Pcs', 'Ctn', 'Dz']) await front.write({ kind: 'createUnit', full: short, short });
    const unitId = await idOf(front, 'Pcs');
    // The rate is given per piece: one piece is 1/12 of a carton, so a carton holds 12. The
    // purchase price is 0 so that the first bill or a typed cost is the first to set one.
    await change((carton) => ({ unitId, secondaryUnitId: carton, conversionRate: 1 / 12, purchasePrice: 0 }))(front);
    await untilQuiet(front, back);
  });

  const price = change(() => ({ salePrice: 110 }));
  const ofCarton = change(() => ({ boxPrice: 1100 }));
  const cost = change(() => ({ purchasePrice: 25 }));
  const code = change(() => ({ boxBarcode: '222' }));
  const size = change(() => ({ conversionRate: 1 / 24 }));
  const dozen = async (till: TestTill) => {
    const secondaryUnitId = await idOf(till, 'Dz');
    await change(() => ({ secondaryUnitId, conversionRate: 1 / 6 }))(till);
  };
  const firstBill = async (till: TestTill) => {
    const items = [{ itemId: 1, qty: 1, unitId: await idOf(till, 'Ctn'), price: 250 }];
    await post(till, 'purchase-bills', { items, total: 250 });
  };

  // The first deed is done on the front till and the second on the back till. A typed cost of 25
  // gives 300 and beats a bill of 250 in either order. A box price of 1100 outlasts a new code,
  // but gives way when the price of the pieces or the size changes, as it was made for the old
  // one. Another second unit leaves the carton at 12.
  it.each<[string, typeof price, typeof price, unknown[]]>([
    ['a new price and the first bill', price, firstBill, [12, 1320, 250, '']],
    ['the first bill and a new price', firstBill, price, [12, 1320, 250, '']],
    ['a new price and another size', price, size, [24, 2640, 0, '']],
    ['a code and another size', code, size, [24, 2400, 0, '222']],
    ['a code and another second unit', code, dozen, [12, 1200, 0, '222']],
    ['another second unit and a code', dozen, code, [12, 1200, 0, '222']],
    ['the first bill and a code', firstBill, code, [12, 1200, 250, '222']],
    ['the first bill and a typed cost', firstBill, cost, [12, 1200, 300, '']],
    ['a typed cost and the first bill', cost, firstBill, [12, 1200, 300, '']],
    ['a price of its own and a code', ofCarton, code, [12, 1100, 0, '222']],
    ['a price of its own and a new price of the pieces', ofCarton, price, [12, 1320, 0, '']],
    ['a price of its own and another size', ofCarton, size, [24, 2400, 0, '']],
  ])('costs what is in it on both tills after %s', async (_what, early, late, carton) => {
    await early(front);
    await late(back);
    await front.sync();
    expect(await cartons()).toEqual([carton, carton, carton]);
  });

  // Each till deletes the bill that the other entered, so no till sees both deletions before the
  // sync. With no bill left the cost must go back to 0 and not stay at 250 or 22.
  it('costs nothing once each till has deleted the bill of the other, and then what the next bill says', async () => {
    const boughtFor = async (till: TestTill, short: string, ref: string, price: number) => {
      const items = [{ itemId: 1, qty: 1, unitId: await idOf(till, short), price }];
      await post(till, 'purchase-bills', { ref, items, total: price });
    };
    await boughtFor(front, 'Ctn', 'PUR-1', 250);
    await boughtFor(back, 'Pcs', 'PUR-2', 22);
    await untilQuiet(front, back);
    await front.write({ kind: 'removeLedgerTxn', source: (await documentOf(front, 22)).__src });
    await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 250)).__src });
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 0, '']));
    await boughtFor(front, 'Ctn', 'PUR-3', 300);
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 300, '']));
  });

  // The date of the bill decides, not the time of its entry: the one of 2023 is entered last but
  // is older than the one of December 2024. So 540 holds until that bill is deleted, and then 240
  // steps in.
  it.each(['older', 'later'])('costs what the latest bill says if the %s of two syncs first', async (first) => {
    const bought = async (till: TestTill, ref: string, date: string, price: number) => {
      const items = [{ itemId: 1, qty: 1, unitId: await idOf(till, 'Ctn'), price }];
      await post(till, 'purchase-bills', { ref, date, items, total: price });
    };
    await bought(front, 'PUR-9', '01/12/2024', 540);
    await bought(back, 'OLD-1', '05/01/2023', 240);
    await untilQuiet(...(first === 'older' ? [back, front] : [front, back]));
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 540, '']));
    await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 540)).__src });
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 240, '']));
    // What somebody types holds over a bill that another till enters later.
    await cost(back);
    await bought(front, 'PUR-10', '02/12/2024', 600);
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 300, '']));
    // Typing 0 takes the typed cost back. The bills count again then, and the latest one, entered
    // while the typed cost was in force, gives 600.
    await change(() => ({ purchasePrice: 0 }))(back);
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 600, '']));
  });

  // Content and prices hang on the units themselves and not on what they are called. Both names
  // change at once, one on each till, and one piece unit even becomes a box by name. The carton
  // must still hold 12.
  it('holds what it held, and costs as much, when each till renames one of its units', async () => {
    const rename = async (till: TestTill, from: string, to: string) =>
      till.write({ kind: 'updateUnit', id: await idOf(till, from), changes: { full: to, short: to } });
    await rename(front, 'Pcs', 'Box');
    await rename(back, 'Ctn', 'عدد');
    expect(await cartons()).toEqual(Array(3).fill([12, 1200, 0, '']));
  });

  it('is read by the names of its units when a till of an earlier version has changed it, and as it was else', async () => {
    await change(() => ({ boxBarcode: '222', packQty: 60 }))(front);
    await untilQuiet(front, back);
    const exec = createExecutor(() => back.db);
    const known = await exec.query<Known>("SELECT * FROM records WHERE record_table = 'products'");
    const [told] = await pack(exec, known);
    // pack gives the record as it would be sent. Taking literal out of it leaves a body like that
    // of a till that doesn't know this part, and the other fields then have to be read by their
    // meaning.
    const { literal: _, ...body } = told?.body ?? {};
    // Each call builds on the same first body, so the changes of one call are not carried into the
    // next. The raised version makes the record newer than the one held, without which it could be
    // passed over.
    const sent = (later: number, changes: Body) =>
      take(exec, { ...told!, version: (told?.version ?? 0) + later, body: { ...body, ...changes } });
    const read = async () => {
      const [item] = (await back.books()).items;
      return item && [packOfItem(item)?.size, secondUnitHolds(item), item.boxPrice, item.salePrice];
    };
    // 6600 is 60 pieces at 110, the plain product, so the box counts as having no price of its
    // own. The pack size of 60 and the 12 of the second unit stay apart, as this body leaves both
    // unchanged.
    await sent(1, { price: 110, pack_sale_price: 6600 });
    expect(await read()).toEqual([60, 12, null, 110]);
    // The rate 0.042 is 1/24 rounded to three places and has to be read as 24. The price is 100
    // again because the body starts from the first one, and 2400 is 24 times that, so the box has
    // no price of its own here either.
    await sent(2, { conversion_rate: 0.042, pack_quantity: 24, pack_sale_price: 2400 });
    expect(await read()).toEqual([24, 24, null, 100]);
  });
});

// The new factor replaces a deleted rate between the same two units. The pull brings news of one
// of those units from the other till while 12 is still refused, and must not bring the old 10 back
// along with it.
it("keeps a conversion's new factor that the cloud has refused so far", async () => {
  for (const full of ['Box', 'Piece']) await front.write({ kind: 'createUnit', full, short: full });
  const [bigUnitId = 0, smallUnitId = 0] = (await front.books()).units.map(({ id }) => id);
  const boxOf = (factor: number) => front.write({ kind: 'createUnitConversion', bigUnitId, smallUnitId, factor });
  await boxOf(10);
  await untilQuiet(front, back);
  await front.write({ kind: 'deleteUnitConversion', id: (await front.books()).unitConversions[0]?.id ?? 0 });
  await boxOf(12);
  const box = (await back.books()).units.find(({ full }) => full === 'Box');
  await back.write({ kind: 'updateUnit', id: box?.id ?? 0, changes: { full: 'Carton', short: 'Ctn' } });
  await back.sync();
  await front.sync(refusingAllSent);
  await untilQuiet(front, back);
  expect((await shown(back)).conversions).toEqual([['Carton', 12, 'Piece']]);
});

// After a sign-out the sales are gone, but the highest number isn't forgotten. If the next sale
// were numbered from the empty books, it would take one that comes back with the sync. A prefix
// that was not used still gives 0.
it('fills emptied books again, and numbers no sale meanwhile as one that is not back yet', async () => {
  await post(front, 'sale-invoices', { ref: 'INV-0051', total: 300 });
  await untilQuiet(front);
  const before = await shown(front);
  expect([await front.wipeIfSynced(), (await shown(front)).items]).toEqual([{ kind: 'wiped' }, []]);
  const exec = createExecutor(() => front.db);
  expect([await largestSaleNumber(exec, 'INV'), await largestSaleNumber(exec, 'S')]).toEqual([51, 0]);
  await front.sync();
  expect(await shown(front)).toEqual(before);
});

// Emptied books may lack an item that somebody scans, but only until the first sync has brought
// them. The flag is read at the very moment a call for records goes out: true in the first sync,
// false in the second, when an unknown item really is unknown.
it('has a till wait for unknown items only while the first sync after a sign-in brings them', async () => {
  await back.wipeIfSynced();
  const waits: boolean[] = [];
  for (let syncs = 0; syncs < 2; syncs++)
    await back.sync((call, deliver) => {
      if (call.path.startsWith(RECORDS_PATH)) waits.push(back.bringsItems());
      return deliver();
    });
  expect(waits).toEqual([true, false]);
});

// The form on the back till was opened with B1 and B2, and has only B1 counted anew. Meanwhile the
// front till has dropped B2 and added B3. Since the edit is measured against the item as it was
// opened, just the 55 is applied. B2 stays gone and B3 stays.
it('counts a batch in a form that was open while another till edited the item', async () => {
  const batches = ['B1', 'B2'].map((batchNo) => ({ batchNo, qty: 60 }));
  await front.write({ kind: 'createItem', form: { name: 'Aspirin', itemCode: 'a', batches } });
  await untilQuiet(front, back);
  const aspirinOn = async (till: TestTill) =>
    (await till.books()).items.find(({ name }) => name === 'Aspirin') ?? expect.unreachable();
  const opened = await aspirinOn(back);
  const onFront = await aspirinOn(front);
  const added = { batches: [...onFront.batches.slice(0, 1), { batchNo: 'B3', qty: 20 }] };
  await front.write({ kind: 'updateItem', ...itemEditOf(onFront, added) });
  await untilQuiet(front, back);
  const counted = { batches: opened.batches.map((line) => (line.batchNo === 'B1' ? { ...line, qty: 55 } : line)) };
  await back.write({ kind: 'updateItem', ...itemEditOf(opened, counted) });
  expect((await aspirinOn(back)).batches.map(({ batchNo, qty }) => [batchNo, qty])).toEqual([
    ['B1', 55],
    ['B3', 20],
  ]);
});

it('numbers the first sale after a sign-in in the series of its till, while the old ones are on their way', async () => {
  await post(front, 'sale-invoices', { ref: 'INV-0051' });
  await untilQuiet(front, back);
  expect(await front.wipeIfSynced()).toEqual({ kind: 'wiped' });
  // The sync is started without waiting for it, and no call gets through. The next number is thus
  // asked for while the old sales are still missing, and it must be 52 rather than 1.
  const syncing = front.sync(() => Promise.reject(new ApiError('Busy.', 503)));
  expect(await front.nextSaleNumber()).toBe(52);
  await syncing;
  // The first till of the shop numbers without letters, and the second one has two capitals as its
  // own series. That must still be so after a sign-out, or both tills would count in one series.
  expect([front.series, back.series]).toEqual(['', expect.stringMatching(/^[A-Z]{2}$/)]);
});

// A creation time of zeros gives no moment to compare with. The item must be taken over
// nevertheless, with its new price, even if the receiving till's clock runs five minutes ahead.
it('brings an item of which nobody knows when it was made to a till whose clock is off', async () => {
  front.db.exec("UPDATE products SET created_at = '0000-00-00 00:00:00'");
  await front.write({ kind: 'setItemPrice', itemId: 1, price: 120 });
  back.minutesAhead = 5;
  await untilQuiet(front, back);
  expect((await shown(back)).items).toMatchObject([{ name: 'Soap', salePrice: 120 }]);
});

// Three million minutes are more than five years. The moment up to which the service has the books
// must be one of real time, so neither sales dated years back nor years ahead by a wrong clock may
// shift it out of today's range.
it.each([
  ['behind', -3_000_000],
  ['ahead', 3_000_000],
])(
  'knows until when the service has the books, also after a day with a clock that is years %s',
  async (_how, minutes) => {
    const [front, back] = await openTwoTills(service);
    const before = new Date().toISOString();
    for (const [nth, till] of [front, back].entries()) await post(till, 'sale-invoices', { ref: `OLD-${nth}` });
    await untilQuiet(front, back);
    back.minutesAhead = minutes;
    await post(back, 'sale-invoices', { ref: 'INV-1' });
    // The till whose clock is ahead also syncs under it, the one that is behind doesn't. So one
    // run has a wrong time in what was sent, and the other in a sale that still waits.
    if (minutes > 0) await untilQuiet(back, front);
    back.minutesAhead = 0;
    await post(front, 'sale-invoices', { ref: 'INV-2' });
    for (const till of [front, back]) {
      const until = await till.sharedUntil();
      // ISO times in UTC sort as text in the order of time. If the value is the middle one of the
      // three, it lies between the start of the test and now, and no exact moment has to be known.
      expect([before, until, new Date().toISOString()].toSorted()[1]).toBe(until);
    }
    // This one has never synced under a right clock.
    await post(back, 'sale-invoices', { ref: 'INV-3' });
    const until = await back.sharedUntil();
    // Here only the upper bound is checked: the moment may not lie in the future, though the back
    // till still has a sale to send. A till that has no such moment passes as well, since the
    // empty text sorts first.
    expect([until ?? '', new Date().toISOString()].toSorted()[0]).toBe(until ?? '');
  },
);
