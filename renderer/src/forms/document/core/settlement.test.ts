/*
 * Checks that what the editor says about the money of a bill agrees with what the books hold after
 * it is saved. A test usually writes the earlier documents straight into test books, opens an
 * editor, changes the draft, and compares notes, cash, bank and party balance with worked amounts.
 * What the screen would say comes from `settlementOf`, fed with the editor's state before the
 * save. Many tests run the same numbers for sales and purchases and flip the sign, since money and
 * debts run the other way there. The tests share the variable `books`, which is opened anew before
 * each of them, and again inside some loops.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { DOC_CONFIG, SAMPLE_TXNS, accountBeside, getCashInHand, getPartyById } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { BANK, CUSTOMER, SOAP, SUPPLIER, draftOf } from '#shared/erp/write/testShop';
import type { LedgerDocKey, LedgerDraft } from '#shared/records/documents';
import { settlementOf } from '../../bill/settlement';
import { paidInOldBooks } from '#shared/rules/paymentMethods';
import { openEditor, type TestEditor } from './testEditor';

// The stub answers null for every key and drops what is written, so nothing can pass from one test
// to the next through local storage.
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });

let books: Awaited<ReturnType<typeof openTestBooks>>;
// `void` keeps the hook from returning the books, because Vitest takes a function returned from
// `beforeEach` for a clean-up step.
beforeEach(async () => void (books = await openTestBooks()));

type BillKey = 'sale-invoices' | 'purchase-bills';
/**
 * Stores a ledger document without an editor, so a test can set up any earlier state, even one
 * that the editor would refuse to enter.
 */
const write = (draft: LedgerDraft) => books.writeElsewhere({ kind: 'postLedgerTxn', draft });

/**
 * Without a reference no record matches, and the editor starts a new document. With one, it reads
 * what the books hold at that moment, so a test has to open it again to see an earlier save.
 */
const open = (docKey: LedgerDocKey, ref?: string): TestEditor =>
  openEditor(
    docKey,
    DOC_CONFIG[docKey].records.find((record) => record.ref === ref),
  );

/** What the screen says of the money, and what is open on the bill and left on the account once it is stored. */
async function shownAndStored(docKey: BillKey, partyId: number, editor: TestEditor) {
  // The state is read before the save, because afterwards the account would already contain this
  // bill, and the notes would no longer be those that the user saw while typing.
  const { draft, figures } = editor.getState();
  const { byAccount, rest, notes } = settlementOf(
    { kind: editor.kind, draft, figures },
    accountBeside(partyId, docKey, draft.ref),
  );
  await editor.save(false);
  // A new bill has no reference in its draft, so the first record is taken for it. This relies on
  // the newest bill coming first: in the row with -700, an older credit bill of the same kind is
  // in the list too, with 700 open instead of the expected 1,000.
  const saved = DOC_CONFIG[docKey].records.find(({ ref }) => !draft.ref || ref === draft.ref);
  // What the shop owes a supplier is a negative balance. Flipping it lets one table of amounts
  // serve both kinds of bill. The `|| 0` below also turns a -0 from that flip into 0, which
  // `toEqual` would tell apart.
  const side = docKey === 'sale-invoices' ? 1 : -1;
  return {
    shown: [byAccount, `${rest.label} ${rest.amount}`, notes.join(' ')],
    open: (saved && 'txn' in saved && saved.txn.open) || 0,
    owed: side * (getPartyById(partyId)?.balance ?? NaN) || 0,
  };
}

// Each row holds the advance, the typed amount, what the screen shows, what stays open on the
// bill, and what the party owes. With 3,000 in advance and 1,500 typed, the account gives 3,000
// and 5,000 - 3,000 - 1,500 = 500 stay open. With 3,000 typed, only 2,000 of the advance are
// needed, and 1,000 stay on the account. A negative last number is money the party still has with
// the shop.
it.each([
  [3000, undefined, [0, 'Balance 0', 'Rs 3,000 stay on the account. To use them, receive Rs 2,000.'], 0, -3000],
  [3000, '2000', [3000, 'Balance 0', ''], 0, 0],
  [3000, '1500', [3000, 'Balance 500', ''], 500, 500],
  [
    3000,
    '3000',
    [2000, 'Balance 0', 'Rs 1,000 stay on the account. To give them as change, receive Rs 2,000.'],
    0,
    -1000,
  ],
  [3000, '6000', [0, 'Change 1000', 'Rs 3,000 stay on the account. To use them, receive Rs 2,000.'], 0, -3000],
  [8000, undefined, [0, 'Balance 0', 'Rs 8,000 stay on the account. To use them, receive Rs 0.'], 0, -8000],
  [8000, '0', [5000, 'Balance 0', 'Rs 3,000 stay on the account.'], 0, -3000],
  [-700, '4000', [0, 'Balance 1000', ''], 1000, 1700],
] as const)(
  'says what a bill of 5,000 does to an advance of %d when %s is paid',
  async (advance, paid, shown, ...then) => {
    // Both kinds are written to the same books. They don't disturb each other, because one uses
    // the customer and the other the supplier.
    for (const [docKey, partyId, payment, onCredit] of [
      ['sale-invoices', CUSTOMER, 'payment-in', 'sale-invoices'],
      ['purchase-bills', SUPPLIER, 'payment-out', 'purchase-bills'],
    ] as const) {
      // A positive advance is stored as a payment that belongs to no bill. A negative one is a
      // debt: -700 becomes an older credit bill of 700, which the new bill must leave alone, so
      // 1,000 open on it make 1,700 owed.
      await write(
        advance > 0
          ? draftOf(payment, { partyId, total: advance })
          : draftOf(onCredit, {
              partyId,
              date: '01/02/2025',
              total: -advance,
              balance: -advance,
              paymentMethod: 'credit',
            }),
      );
      const editor = open(docKey);
      editor.pick(partyId);
      editor.enter(SOAP, { qty: '1', price: '5000' });
      editor.choosePaymentMethod('cash');
      // If nothing is typed, the bill counts as paid in full, and the advance stays untouched.
      // That differs from a typed '0', which lets the account pay.
      if (paid !== undefined) editor.typeReceived(paid, true);
      const [byAccount, rest, notes] = shown;
      expect(await shownAndStored(docKey, partyId, editor)).toEqual({
        shown: [byAccount, rest, docKey === 'sale-invoices' ? notes : notes.replace('receive', 'pay')],
        open: then[0],
        owed: then[1],
      });
    }
  },
);

// The payment of 3,000 names no bill and settles the older invoice A first. Corrected to 2
// buckets, A needs only 2,000 of it, and the other 1,000 go to B, so 2,000 + 4,000 - 3,000 = 3,000
// are owed. With 4 buckets, A lacks 1,000 itself.
it.each([
  ['2', [2000, 'Balance 0', ''], 0, 3000],
  ['3', [3000, 'Balance 0', ''], 0, 4000],
  ['4', [3000, 'Balance 1000', ''], 1000, 5000],
] as const)('says what is settled of an older invoice corrected to %s buckets', async (qty, shown, left, owes) => {
  const owed = { partyId: CUSTOMER, paymentMethod: 'credit' } as const;
  const buckets = [{ itemId: SOAP, qty: 3, unitId: 0, price: 1000 }];
  await write(
    draftOf('sale-invoices', { ...owed, ref: 'A', date: '01/02/2025', items: buckets, total: 3000, balance: 3000 }),
  );
  await write(draftOf('sale-invoices', { ...owed, ref: 'B', date: '02/02/2025', total: 4000, balance: 4000 }));
  await write(draftOf('payment-in', { partyId: CUSTOMER, date: '03/02/2025', total: 3000 }));
  const editor = open('sale-invoices', 'A');
  editor.setRow(editor.keyOf(SOAP), { qty });
  expect(await shownAndStored('sale-invoices', CUSTOMER, editor)).toEqual({ shown, open: left, owed: owes });
});

// A bill of 5,000 that was paid in full is corrected to 4,000, so 1,000 are too much. Typing 4,400
// means that 600 were given back and 400 stay on the account. Typing 5,200 is more than was paid
// before, so 200 are change and the whole 1,000 stay.
it.each([
  ['nothing else is typed', undefined, 'Balance 0', 1000],
  ['a part was given back', '4400', 'Balance 0', 400],
  ['all of it was given back', '4000', 'Balance 0', 0],
  ['more than that is handed over now', '5200', 'Change 200', 1000],
])('keeps on the account what was paid before for a corrected bill, when %s', async (_, paid, rest, kept) => {
  for (const [docKey, partyId, sign] of [
    ['sale-invoices', CUSTOMER, -1],
    ['sale-return', CUSTOMER, 1],
    ['purchase-bills', SUPPLIER, 1],
    ['purchase-return', SUPPLIER, -1],
  ] as const) {
    // Fresh books for each kind, because the customer and the reference A are used again, and the
    // last check expects a single stored transaction.
    books = await openTestBooks();
    const items = [{ itemId: SOAP, qty: 5, unitId: 0, price: 1000 }];
    await write(draftOf(docKey, { partyId, ref: 'A', date: '01/02/2025', items, total: 5000 }));
    // Taken after the first bill is stored, so the difference below is what the correction alone
    // moved: 1,000 less what is kept. It is compared without its sign, as the cash moves in
    // opposite directions for sales and purchases.
    const before = getCashInHand();
    const editor = open(docKey, 'A');
    editor.choosePaymentMethod('cash');
    editor.setRow(editor.keyOf(SOAP), { qty: '4' });
    if (paid) editor.typeReceived(paid);
    const { draft, figures } = editor.getState();
    const shown = settlementOf({ kind: editor.kind, draft, figures }).rest;
    // A return may label the same rest 'Taken off the account'. The label is replaced so that one
    // expected text fits all four kinds.
    expect(`${shown.label} ${shown.amount}`.replace('Taken off the account', 'Balance')).toBe(rest);
    await editor.save(false);
    expect(getPartyById(partyId)?.balance).toBe(sign * kept || 0);
    expect(Math.abs(getCashInHand() - before)).toBe(1000 - kept);
    // One entry proves that the correction took the place of the stored bill and was not added
    // beside it. What is kept on the account still counts as paid with the bill, so 1,000 kept
    // give 5,000 paid on a total of 4,000.
    expect(SAMPLE_TXNS.map(({ total, paid, open }) => [total, paid, open])).toEqual([[4000, 4000 + kept, undefined]]);
  }
});

// Correcting A from 5,000 to 4,000 frees 1,000, which goes to the other bill B first. If B is 700,
// 300 are left over for the account. If B is 4,000, all of it is used and 3,000 remain owed.
it.each([
  [700, ['Rs 700 of what was paid settle what else is owed.', 'Rs 300 stay on the account.'], -300],
  [4000, ['Rs 1,000 of what was paid settle what else is owed.'], 3000],
])('says what becomes of the money above a corrected total when %d are owed beside it', async (other, notes, owes) => {
  const items = [{ itemId: SOAP, qty: 5, unitId: 0, price: 1000 }];
  await write(draftOf('sale-invoices', { partyId: CUSTOMER, ref: 'A', items, total: 5000 }));
  const onCredit = { total: other, balance: other, paymentMethod: 'credit' } as const;
  await write(draftOf('sale-invoices', { partyId: CUSTOMER, ref: 'B', ...onCredit }));
  const editor = open('sale-invoices', 'A');
  editor.setRow(editor.keyOf(SOAP), { qty: '4' });
  const { shown, owed } = await shownAndStored('sale-invoices', CUSTOMER, editor);
  expect([shown[2], owed]).toEqual([expect.stringContaining(notes.join(' ')), owes]);
});

// Nothing is saved here. The 1,000 are the advance without the bill itself, so 2,500 - 1,000 =
// 1,500 is what must be received if the advance is to be used.
it('says how much of a stored bill is left to pay beside an advance, when it is paid at last', async () => {
  await write(draftOf('payment-in', { partyId: CUSTOMER, total: 1000 }));
  await write(
    draftOf('sale-invoices', { partyId: CUSTOMER, ref: 'A', total: 2500, balance: 2500, paymentMethod: 'credit' }),
  );
  const editor = open('sale-invoices', 'A');
  editor.choosePaymentMethod('cash');
  const { draft, figures } = editor.getState();
  expect(
    settlementOf({ kind: editor.kind, draft, figures }, accountBeside(CUSTOMER, 'sale-invoices', 'A')).notes,
  ).toEqual(['Rs 1,000 stay on the account.', 'To use them, receive Rs 1,500.']);
});

// The second list of methods goes back to credit and then to cash again. The bill must still end
// as fully paid, with 1,000 moved and nothing left on the account.
it.each(['sale-invoices', 'purchase-bills'] as const)(
  'takes %s on credit for paid once somebody says how, also after a slip',
  async (docKey) => {
    const [partyId, sign] = docKey === 'sale-invoices' ? [CUSTOMER, 1] : [SUPPLIER, -1];
    for (const methods of [['cash'], ['cash', 'credit', 'cash']] as const) {
      books = await openTestBooks();
      await write(draftOf(docKey, { partyId, ref: 'A', total: 1000, balance: 1000, paymentMethod: 'credit' }));
      const editor = open(docKey, 'A');
      for (const method of methods) editor.choosePaymentMethod(method);
      await editor.save(false);
      expect([sign * books.shop.cash(), getPartyById(partyId)?.balance]).toEqual([1000, 0]);
    }
  },
);

it('keeps the cash of a part payment when the rest comes by bank, also when the bill is corrected later', async () => {
  for (const [docKey, partyId, sign] of [
    ['sale-invoices', CUSTOMER, 1],
    ['purchase-bills', SUPPLIER, -1],
  ] as const) {
    books = await openTestBooks();
    const items = [{ itemId: SOAP, qty: 5, unitId: 0, price: 1000 }];
    await write(draftOf(docKey, { partyId, ref: 'A', items, total: 5000, balance: 2000 }));
    // Each call opens the bill again, so the second correction starts from what the first one
    // stored. The answer is the cash, the change of the bank from its opening 5,000, and the
    // party's balance, with the signs of a sale.
    const edit = async (act: (editor: TestEditor) => void) => {
      const editor = open(docKey, 'A');
      act(editor);
      await editor.save(false);
      return [books.shop.cash(), books.shop.bank() - 5000, getPartyById(partyId)?.balance].map(
        (rs) => sign * (rs ?? 0) || 0,
      );
    };
    // The amount typed is all that was paid with the bill, not just the new part. Of the 5,000,
    // 3,000 came in cash before, so only 2,000 may reach the bank.
    const payTheRest = (editor: TestEditor) => {
      editor.chooseBankAccount(BANK);
      editor.typeReceived('5000');
      const { draft, figures } = editor.getState();
      expect(settlementOf({ kind: editor.kind, draft, figures }).notes).toEqual([
        'Only Rs 2,000 are new. Rs 3,000 were paid before in another way.',
      ]);
    };
    expect(await edit(payTheRest)).toEqual([3000, 2000, 0]);
    const { paymentMethod, bankAccountId } = open(docKey, 'A').getState().draft;
    expect([paymentMethod, bankAccountId]).toEqual(['bank', BANK]);
    // More than what came by bank stays on the account.
    expect(await edit((editor) => editor.setRow(editor.keyOf(SOAP), { qty: '2' }))).toEqual([3000, 2000, -3000]);
  }
});

// The bill has 3,000 paid by bank already. Typing 3,500 must take the other 500 from there without
// any choice of method: the bank falls from 5,000 to 1,500, the cash stays at 0, and 1,500 are
// still owed to the supplier.
it('opens a purchase with the way it was paid, so that a corrected amount comes from there', async () => {
  await write(draftOf('purchase-bills', { total: 5000, balance: 2000, paymentMethod: 'bank', bankAccountId: BANK }));
  const editor = openEditor('purchase-bills', DOC_CONFIG['purchase-bills'].records[0]);
  editor.typeReceived('3500');
  await editor.save(false);
  expect([books.shop.cash(), books.shop.bank(), getPartyById(SUPPLIER)?.balance]).toEqual([0, 1500, -1500]);
});

// A sale without a party has no account that could carry a debt. The save is refused, and the cash
// stays at the 1,000 that were paid at first.
it('lets nobody owe a part of a sale that somebody without a name had paid', async () => {
  await write(draftOf('sale-invoices', { partyId: null, ref: 'A' }));
  const editor = open('sale-invoices', 'A');
  editor.typeReceived('600');
  await editor.save(false);
  expect([editor.fault(), books.shop.cash()]).toEqual([
    'received: Rs 400 stay unpaid, and nobody is named who owes them. Pick the party, or correct the amount',
    1000,
  ]);
});

it.each(['sale-invoices', 'purchase-bills'] as const)(
  'opens %s that two banks have paid with the latest, and says when it takes the place of both',
  async (docKey) => {
    const [partyId, sign] = docKey === 'sale-invoices' ? [CUSTOMER, 1] : [SUPPLIER, -1];
    const other = 802;
    // These books replace those from `beforeEach`, because a second bank account has to exist
    // before the bill is paid from it.
    books = await openTestBooks(({ db }) =>
      db.exec(`INSERT INTO accounts (a_id, a_title, a_balance, a_type) VALUES (${other}, 'Meezan', 0, 'bank')`),
    );
    await write(draftOf(docKey, { partyId, ref: 'A', balance: 400, paymentMethod: 'bank', bankAccountId: BANK }));
    const inOther = () => sign * books.shop.number('SELECT a_balance FROM accounts WHERE a_id = ?', other);
    let editor = open(docKey, 'A');
    // The first bank has paid 600 of 1,000. Raising the amount to 800 puts 200 on the other bank,
    // and raising it to 1,000 puts the last 200 on the first one again, which makes 800 and 200.
    // The bill has to be reopened after each save to show the latest account.
    for (const account of [other, BANK]) {
      editor.chooseBankAccount(account);
      editor.typeReceived(account === other ? '800' : '1000', true);
      await editor.save(false);
      editor = open(docKey, 'A');
      expect(editor.getState().draft.bankAccountId).toBe(account);
    }
    expect([sign * (books.shop.bank() - 5000), inOther()]).toEqual([800, 200]);

    // 400 is less than the 1,000 paid before, so it can't be an addition. It replaces both earlier
    // payments: the first bank returns to 5,000, and the other one holds only these 400.
    editor.chooseBankAccount(other);
    editor.typeReceived('400', true);
    const { draft, figures } = editor.getState();
    expect(settlementOf({ kind: editor.kind, draft, figures }).notes).toEqual([
      'Rs 400 are now paid in this way alone. Rs 1,000 were paid before in another way.',
    ]);
    await editor.save(false);
    expect([books.shop.bank(), inOther()]).toEqual([5000, 400]);
  },
);

// Choosing credit and then cash again, within one editor, must bring back the 400 that were paid,
// and no question may come up. Only a save that leaves the bill on credit asks, and then the 400
// leave the cash.
it('asks before a bill goes on credit with which a part was paid, and gives that back to whoever chose it by mistake', async () => {
  await write(draftOf('sale-invoices', { ref: 'A', total: 1000, balance: 600 }));
  const editor = open('sale-invoices', 'A');
  editor.choosePaymentMethod('credit');
  editor.choosePaymentMethod('cash');
  await editor.save(false);
  expect([editor.asked, books.shop.cash()]).toEqual([[], 400]);
  const again = open('sale-invoices', 'A');
  again.choosePaymentMethod('credit');
  const { draft, figures } = again.getState();
  expect(settlementOf({ kind: again.kind, draft, figures }).notes).toEqual([
    'Nothing counts as paid now. Rs 400 were paid before in another way.',
  ]);
  await again.save(false);
  expect(again.asked).toEqual([expect.stringMatching(/^Rs 400 were paid with it/)]);
  // The poll reads the cash again until it is 0, instead of checking it just once.
  await expect.poll(books.shop.cash).toBe(0);
});

it.each([
  ['sale-invoices', CUSTOMER, '"Payment-In", or as "Cash to Bank"'],
  ['purchase-bills', SUPPLIER, '"Payment-Out", or as "Bank to Cash"'],
] as const)(
  'asks before more is transferred for %s than the bank account would show',
  async (docKey, partyId, rest) => {
    // The same 1,500 for a bill of 1,000 raises no doubt in cash, where 500 are simply change. By
    // bank, the account would show 1,000 while 1,500 moved, so the user is asked first.
    for (const method of ['cash', 'bank'] as const) {
      const editor = open(docKey);
      editor.pick(partyId);
      editor.enter(SOAP, { qty: '1', price: '1000' });
      editor.choosePaymentMethod(method);
      editor.typeReceived('1500');
      // The save isn't awaited yet, because it has to be answered first. Awaiting it here would
      // block on the open question.
      const saving = editor.save(false);
      const { doubt } = editor.getState();
      if (doubt) editor.answerDoubt(true);
      await saving;
      const question = `Only Rs 1,000 are entered in the bank account. If it moved Rs 1,500, enter the other Rs 500 as ${rest}`;
      expect(doubt?.message).toEqual(method === 'bank' ? expect.stringContaining(question) : undefined);
      expect(editor.calls.saved).toBe(1);
    }
  },
);

// Without a party there is no account to keep money on, so a lower total gives it back: 5,000 to
// 3,000 returns 2,000. If 10,000 are typed for 6 buckets, 5,000 are new and 4,000 of them are
// change, so the cash grows by only 1,000.
it.each([
  ['3', undefined, ['Balance 0', 'Rs 2,000 go back in the same way. Rs 5,000 were paid before.'], 3000],
  ['6', undefined, ['Balance 0', 'Only Rs 1,000 are new. Rs 5,000 were paid before.'], 6000],
  ['6', '10000', ['Change 4000', 'Only Rs 5,000 are new. Rs 5,000 were paid before.'], 6000],
  ['5', undefined, ['Balance 0'], 5000],
])(
  'says what somebody without a name gets back or still pays for 5 buckets corrected to %s, when %s is typed',
  async (qty, paid, [rest, ...notes], cash) => {
    const items = [{ itemId: SOAP, qty: 5, unitId: 0, price: 1000 }];
    await write(draftOf('sale-invoices', { partyId: null, ref: 'A', items, total: 5000 }));
    const editor = open('sale-invoices', 'A');
    editor.setRow(editor.keyOf(SOAP), { qty });
    if (paid) editor.typeReceived(paid);
    const { draft, figures } = editor.getState();
    const shown = settlementOf({ kind: editor.kind, draft, figures });
    expect([`${shown.rest.label} ${shown.rest.amount}`, ...shown.notes]).toEqual([rest, ...notes]);
    await editor.save(false);
    // The message after the save has to repeat the last note. If there is none, as with 5 buckets,
    // it just has to say that the invoice was saved.
    expect(editor.lastToast()).toContain(['Sale Invoice saved', ...notes].at(-1));
    expect(books.shop.cash()).toBe(cash);
  },
);

// Lowering the bill to 800 saves without a question, but raising it to 1,200 needs to know where
// the new money went. The cash ends at 400 where 800 counted as paid, at 200 where the cheque
// still counted with its full 1,000, and at 0 for a proforma, which moves no money.
it.each<['sale-invoices' | 'proforma', Partial<LedgerDraft>, string, number]>([
  ['sale-invoices', { partyId: 0, paymentMethod: paidInOldBooks('cash') }, 'method: Choose again how it was paid', 400],
  ['sale-invoices', { paymentMethod: paidInOldBooks('bank') }, 'method: Choose again how it was paid', 400],
  // A cheque is never cut.
  ['sale-invoices', { paymentMethod: 'cheque' }, 'method: Choose again how it was paid', 200],
  ['proforma', { partyId: 0, paymentMethod: 'bank' }, 'bank: Choose which bank account', 0],
])(
  'asks where new money went on a corrected %s that was %j, and keeps what was paid before',
  async (docKey, said, asked, cash) => {
    const draft = draftOf('sale-invoices', said);
    await books.writeElsewhere(
      docKey === 'proforma'
        ? { kind: 'postNonLedgerDoc', draft: { ...draft, docKey, partyId: draft.partyId ?? 0, balance: 0 } }
        : { kind: 'postLedgerTxn', draft, isImported: true },
    );
    // Must be called again after each save, since it takes the record as it is stored then. The
    // amount typed follows the quantity at a price of 200: 4 gives 800 and 6 gives 1,200.
    const reopen = (qty: string): TestEditor => {
      const editor = openEditor(docKey, DOC_CONFIG[docKey].records[0]);
      editor.setRow(editor.keyOf(SOAP), { qty });
      editor.typeReceived(String(Number(qty) * 200));
      return editor;
    };
    const fewer = reopen('4');
    await fewer.save(false);
    const more = reopen('6');
    await more.save(false);
    expect([fewer.calls.saved, more.calls.saved, more.fault()]).toEqual([1, 0, expect.stringContaining(asked)]);

    // The proforma already says that it is paid by bank and lacks only the account. The invoices
    // need a new method.
    if (docKey === 'proforma') more.chooseBankAccount(BANK);
    else more.choosePaymentMethod('cash');
    more.typeReceived('1200');
    await more.save(false);
    expect([more.calls.saved, more.lastToast()]).toEqual([1, expect.stringContaining(' saved')]);
    expect(books.shop.cash()).toBe(cash);
  },
);

it('takes no parts of a paisa, but saves a payment again that was once stored with some', async () => {
  await write(draftOf('payment-in', { partyId: CUSTOMER, total: 5000.555 }));
  // The books give a payment its number when they store it, so it has to be looked up before it
  // can be opened.
  const payment = open('payment-in', SAMPLE_TXNS.find(({ docKey }) => docKey === 'payment-in')?.ref);
  await payment.save(true);
  expect([payment.fault(), payment.calls.saved]).toEqual([null, 1]);
  payment.pick(CUSTOMER);
  payment.typeReceived('700.555', true);
  await payment.save(true);
  expect(payment.fault()).toContain('"700.555" has parts of a paisa');
  // The refused 700.555 left no trace. The balance is still that of the first payment, with
  // 5,000.555 rounded to whole paisas.
  expect(getPartyById(CUSTOMER)?.balance).toBe(-5000.56);
});
