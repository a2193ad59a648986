// Both tills correct the same document before they hear of each other.
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { NoAnswer } from '#shared/apiError';
import type { LedgerDocKey, LedgerDraft } from '#shared/records/documents';
import { documentOf, post } from './testDocuments';
import { shownOf } from './testShown';
import { TestTill, openTwoTills, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
let front: TestTill;
let back: TestTill;
// The service is started once and outlives each test, while openTwoTills gives every test its
// tills anew. Whatever a test needs to find in the books it therefore has to post itself.
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

beforeEach(async () => void ([front, back] = await openTwoTills(service)));

/**
 * The whole total stays due, so it counts for the party and not for cash: onCredit(400) on a sale
 * ends as 400 owed and 0 in cash. A draft that gives the total alone counts as paid at once.
 */
const onCredit = (total: number): Partial<LedgerDraft> => ({ total, balance: total, paymentMethod: 'credit' });

/**
 * Lets both tills go quiet and then holds each one's books against the same figures, so tills that
 * disagree fail as well. Stock starts at 50, and the figures fit one piece for each 100 of a sale
 * or a bill: 400 sold leaves 46, 400 bought makes 54. `owed` is positive where the party owes the
 * shop and negative where the shop owes.
 */
async function expectOnBoth(wanted: {
  documents: [ref: string, total: number, due: number][];
  stock: number;
  cash: number;
  owed: number;
}) {
  await untilQuiet(front, back);
  for (const till of [front, back]) {
    const { ledger, items, parties, cash } = shownOf(await till.books());
    // Stock and balance are read from the first item and the first party only, but the documents
    // have to match in number and order. A correction that ended up beside the old document
    // instead of replacing it fails here.
    expect({
      documents: ledger.map(({ ref, total, balance }) => [ref, total, balance]),
      ...{ stock: items[0]?.stock, cash, owed: parties[0]?.balance },
    }).toEqual(wanted);
  }
}

it.each<[string, LedgerDocKey, (total: number) => Partial<LedgerDraft>, { stock: number; cash: number; owed: number }]>(
  [
    ['a sale on credit', 'sale-invoices', onCredit, { stock: 46, cash: 0, owed: 400 }],
    ['a sale for cash', 'sale-invoices', (total) => ({ total }), { stock: 46, cash: 400, owed: 0 }],
    ['a bill on credit', 'purchase-bills', onCredit, { stock: 54, cash: 0, owed: -400 }],
    ['a bill paid in cash', 'purchase-bills', (total) => ({ total }), { stock: 54, cash: -400, owed: 0 }],
  ],
)('leaves one of %s, as the later correction has it', async (_what, docKey, paid, figures) => {
  // A cash draft carries no balance, so 0 is due on it; on credit it is the full 400.
  const due = paid(400).balance ?? 0;
  await post(front, docKey, paid(200));
  await untilQuiet(front, back);
  // documentOf finds the document by its total in that till's own books, and handing it to post
  // corrects it instead of adding another. The back still has it at 200, because nothing has
  // synced since the front made it 300.
  await post(front, docKey, paid(300), await documentOf(front, 200));
  await post(back, docKey, paid(500), await documentOf(back, 200));
  await post(back, docKey, paid(400), await documentOf(back, 500));
  // The front's 300 is at the service before the back, which hasn't seen it, sends its own. The
  // 400 was made last and must hold on both tills.
  await front.sync();
  await back.sync();
  await expectOnBoth({ documents: [['INV-1', 400, due]], ...figures });
});

it('leaves one sale when the answers to both corrections were lost, and one was corrected again', async () => {
  await post(front, 'sale-invoices', onCredit(200));
  await untilQuiet(front, back);
  for (const [till, total] of [
    [front, 300],
    [back, 500],
  ] as const) {
    await post(till, 'sale-invoices', onCredit(total), await documentOf(till, 200));
    // A POST is delivered before the error is thrown, so the service has the correction while the
    // till can't know that it arrived. Other requests keep their answers.
    await till.sync(async ({ method }, deliver) => {
      const answer = await deliver();
      if (method === 'POST') throw new NoAnswer('The answer was lost.');
      return answer;
    });
  }
  // The front still shows 300, since it synced before the back sent its 500. The 400 is the latest
  // correction and has to win, even if the 300 and the 500 are sent a second time.
  await post(front, 'sale-invoices', onCredit(400), await documentOf(front, 300));
  await expectOnBoth({ documents: [['INV-1', 400, 400]], stock: 46, cash: 0, owed: 400 });
});

it('leaves one sale when a till corrects it once more while its first correction is sent', async () => {
  await post(front, 'sale-invoices', onCredit(200));
  await untilQuiet(front, back);
  await post(back, 'sale-invoices', onCredit(500), await documentOf(back, 200));
  await post(front, 'sale-invoices', onCredit(300), await documentOf(front, 200));
  await front.sync(async ({ path }, deliver) => {
    const answer = await deliver();
    if (path !== '/api/sync/sales-bulk') return answer;
    // By now the service has the front's 300, but the front is still without the answer. The 400
    // is written in that gap, and the back's 500 arrives as well. If the answer were taken to
    // cover whatever the till holds by then, the 400 would stay unsent.
    await post(front, 'sale-invoices', onCredit(400), await documentOf(front, 300));
    await back.sync();
    return answer;
  });
  await expectOnBoth({ documents: [['INV-1', 400, 400]], stock: 46, cash: 0, owed: 400 });
});

it('counts a sale once that both tills delete, one of them after it has pulled the stock without that sale', async () => {
  await post(front, 'sale-invoices', onCredit(200));
  await untilQuiet(front, back);
  const { __src: source } = await documentOf(back, 200);
  await back.write({ kind: 'removeLedgerTxn', source });
  await front.sync(async ({ path }, deliver) => {
    // The back's deletion reaches the service in the middle of the front's sync, just before this
    // request. What the front asks for earlier and later in the same sync thus comes from two
    // states of the books.
    if (path.startsWith('/api/companies')) await back.sync();
    return deliver();
  });
  // The front still has the sale and deletes it, too. The sale of 200 took two pieces and left 48;
  // giving them back once makes 50, and a second time would make 52.
  await front.write({ kind: 'removeLedgerTxn', source: (await documentOf(front, 200)).__src });
  await expectOnBoth({ documents: [], stock: 50, cash: 0, owed: 0 });
});

it.each(['the note', 'the payment'])(
  'keeps a bill paid that one till notes and the other pays, %s first',
  async (first) => {
    await post(front, 'purchase-bills', onCredit(1000));
    await untilQuiet(front, back);
    // This draft says that 1000 is due, as the front hasn't heard of the payment. Taken over as it
    // stands, it would undo the payment; what has to remain is 1000 - 999 = 1.
    await post(front, 'purchase-bills', { ...onCredit(1000), note: 'By van' }, await documentOf(front, 1000));
    await post(back, 'payment-out', { total: 999 });
    // Only the till with the first change syncs here. The other one's change follows when
    // expectOnBoth lets both go quiet.
    await (first === 'the note' ? front : back).sync();
    await expectOnBoth({
      documents: [
        ['INV-1', 1000, 1],
        [expect.any(String) as string, 999, 0],
      ],
      stock: 60,
      cash: -999,
      owed: -1,
    });
  },
);

it.each<[string, 'raised' | 'deleted']>([
  ['pays it by raising a payment while it sends, and the other then deletes that payment', 'raised'],
  ['has paid it by raising a payment that the other deletes meanwhile', 'deleted'],
])('owes a bill again when one till %s', async (_story, whileSending) => {
  await post(front, 'payment-out', { total: 200 });
  await post(front, 'purchase-bills', { total: 1000, balance: 700, paymentMethod: 'cheque' });
  await untilQuiet(front, back);
  // The bill stays paid in part, though no payment tells so any more.
  await front.write({ kind: 'removeCheque', id: (await front.books()).cheques[0]?.id ?? 0 });
  await untilQuiet(front, back);
  // The new brand gives the front something to send to the brands path, on which the callback
  // below waits to do its deed in mid-sync.
  await front.write({ kind: 'createBrand', name: 'Lux' });
  // In both cases the raise comes before the deletion, and the back deletes a payment that it
  // still knows as 200. Only which of the two falls into the front's sync differs. With the
  // payment gone the bill owes 700 again: not 1000, because the 300 paid at the start still count.
  const deeds = {
    raised: async () => post(front, 'payment-out', { total: 250 }, await documentOf(front, 200)),
    deleted: async () => {
      await back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, 200)).__src });
      await back.sync();
    },
  };
  if (whileSending === 'deleted') await deeds.raised();
  await front.sync(async ({ path }, deliver) => {
    if (path === '/api/sync/brands-bulk') await deeds[whileSending]();
    return deliver();
  });
  if (whileSending === 'raised') await deeds.deleted();
  await expectOnBoth({ documents: [['INV-1', 1000, 700]], stock: 60, cash: 0, owed: -700 });
});

it('keeps both bills of one payment paid when each till notes another of them', async () => {
  await post(front, 'purchase-bills', { ...onCredit(300), ref: 'PB-1' });
  await post(front, 'purchase-bills', { ...onCredit(400), ref: 'PB-2' });
  await post(front, 'payment-out', { total: 700 });
  await untilQuiet(front, back);
  // Posts the bill again as paid, under the ref it already had, because a draft replaces the
  // document's figures and both tills know by now that nothing is due.
  const note = async (till: TestTill, total: number) => {
    const bill = await documentOf(till, total);
    await post(
      till,
      'purchase-bills',
      { ref: bill.ref, total, balance: 0, paymentMethod: 'credit', note: 'By van' },
      bill,
    );
  };
  // Neither till has seen the other's note when it writes its own. The one payment of 700 has to
  // go on covering both 300 and 400, and the seven pieces bought make the stock 57.
  await note(front, 300);
  await note(back, 400);
  await expectOnBoth({
    documents: [
      ['PB-1', 300, 0],
      ['PB-2', 400, 0],
      [expect.any(String) as string, 700, 0],
    ],
    stock: 57,
    cash: -700,
    owed: 0,
  });
});

it.each(['front', 'back'])(
  'keeps the later correction of the till at the %s when a backup with an unsent one is restored',
  async (who) => {
    await front.begin();
    await back.begin();
    await post(front, 'sale-invoices', onCredit(200));
    await untilQuiet(front, back);
    await post(front, 'sale-invoices', onCredit(300), await documentOf(front, 200));
    // The backup holds the 300 as unsent, although the service gets it right afterwards. Once
    // restored, the till has an old correction that looks new, and it must not push out the 400.
    const backup = front.backUp();
    if (who === 'front') await post(front, 'sale-invoices', onCredit(400), await documentOf(front, 300));
    await untilQuiet(front, back);
    // The back can correct the 300 only after it has received it, so its turn comes after the
    // sync, while the front's comes before.
    if (who === 'back') await post(back, 'sale-invoices', onCredit(400), await documentOf(back, 300));
    await untilQuiet(front, back);
    await front.restore(backup, { answer: 'keep', areDamaged: true });
    await expectOnBoth({ documents: [['INV-1', 400, 400]], stock: 46, cash: 0, owed: 400 });
  },
);

it('sends a correction out of a restored backup that was never sent before', async () => {
  await front.begin();
  await post(front, 'sale-invoices', onCredit(200));
  await untilQuiet(front, back);
  await post(front, 'sale-invoices', onCredit(400), await documentOf(front, 200));
  // The backup is taken before any sync, so the 400 exists nowhere else. Keeping what the others
  // have must not mean that the 200 at the service wins.
  await front.restore(front.backUp(), { answer: 'keep', areDamaged: true });
  await expectOnBoth({ documents: [['INV-1', 400, 400]], stock: 46, cash: 0, owed: 400 });
});

it.each<[LedgerDocKey, 'sent' | 'unsent', { stock: number; owed: number }]>([
  ['sale-invoices', 'sent', { stock: 48, owed: 200 }],
  ['sale-invoices', 'unsent', { stock: 48, owed: 200 }],
  ['purchase-bills', 'sent', { stock: 52, owed: -200 }],
  ['purchase-bills', 'unsent', { stock: 52, owed: -200 }],
])("takes another till's correction back with a backup (%s, %s in it)", async (docKey, state, figures) => {
  await front.begin();
  await post(front, docKey, onCredit(200));
  if (state === 'sent') await untilQuiet(front, back);
  const backup = front.backUp();
  // In the unsent case the service first gets the document here, after the backup. The restored
  // till then holds it as never sent, and it still has to end as one document.
  await untilQuiet(front, back);
  // Without a balance this correction turns the document into a cash one of 400. Going back to the
  // backup therefore shows in every figure: 200 due again, cash 0, and stock 48 or 52.
  await post(back, docKey, { total: 400 }, await documentOf(back, 200));
  await untilQuiet(front, back);
  await front.restore(backup);
  await expectOnBoth({ documents: [['INV-1', 200, 200]], cash: 0, ...figures });
});

it.each<[fate: 'was sent' | 'was sent without an answer', LedgerDocKey, { stock: number; owed: number }]>([
  ['was sent', 'sale-invoices', { stock: 46, owed: 400 }],
  ['was sent without an answer', 'sale-invoices', { stock: 46, owed: 400 }],
  ['was sent', 'purchase-bills', { stock: 54, owed: -400 }],
  ['was sent without an answer', 'purchase-bills', { stock: 54, owed: -400 }],
])('goes back to a correction that %s after the backup (%s)', async (fate, docKey, figures) => {
  await front.begin();
  await post(front, docKey, onCredit(200));
  await untilQuiet(front, back);
  await post(front, docKey, onCredit(400), await documentOf(front, 200));
  const backup = front.backUp();
  await front.sync(async ({ path }, deliver) => {
    const answer = await deliver();
    // The pattern meets the paths of both kinds of document. The request has been delivered by
    // then, so the service has the 400 while the till, like its backup, takes it for unsent.
    if (fate !== 'was sent' && /sales|purchases/.test(path)) throw new NoAnswer('The answer was lost.');
    return answer;
  });
  await front.restore(backup);
  await expectOnBoth({ documents: [['INV-1', 400, 400]], cash: 0, ...figures });
});
