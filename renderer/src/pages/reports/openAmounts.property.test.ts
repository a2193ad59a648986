// What a party has paid settles the oldest of what it owes, in every list, report, export and paper alike.
import fc from 'fast-check';
import { expect, it, vi } from 'vitest';
import {
  CHEQUES,
  DOC_CONFIG,
  PARTIES,
  SAMPLE_TXNS,
  ensureHistory,
  formatRs,
  partyLedgerDelta,
  settlersOf,
  partyHistory,
  showOtherBooks,
  type LedgerTxnRow,
} from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { reprintOf } from '#forms/storedDocuments/reprint';
import { CUSTOMER, OTHER_SUPPLIER, SUPPLIER, draftOf } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { figuresOf } from '#shared/printing/figures';
import { genericDocToDoc } from '#shared/printing/toPrintDoc';
import { LEDGER_DOC_KEYS, type LedgerDocKey } from '#shared/records/documents';
import { parseDmy } from '#shared/rules/dates';
import { byDateThenNumber } from '#shared/rules/openAmounts';
import { documentTable, summaryOf, totalsOf } from '../documents/documentTable';
import { WIDGETS } from '../home/widgets';
import { printedStatementOf } from '../parties/statementRows';
import { buildAccountingFile } from '../utilities/exportData/accounting';
import { getDomain } from '../utilities/exchange/domains';
import { readReport } from './testReport';

// Node has no window of its own, and an event target is enough for code that listens or dispatches
// on it. The imports above are evaluated before this line runs.
vi.stubGlobal('window', new EventTarget());

/**
 * Repeated values are drawn more often. Sales, payments received and the one customer come up
 * most, so that many runs have bills and credits that meet at the same party.
 */
const figures = fc.record({
  docKey: fc.constantFrom(...LEDGER_DOC_KEYS, 'sale-invoices', 'payment-in'),
  // One party buys and supplies, and some sales have none.
  partyId: fc.constantFrom(CUSTOMER, CUSTOMER, CUSTOMER, SUPPLIER, SUPPLIER, OTHER_SUPPLIER, null),
  day: fc.integer({ min: 1, max: 4 }),
  total: fc.integer({ min: 1, max: 999 }),
  paidPart: fc.constantFrom(0, 0, 0.5, 1),
});
/**
 * Half of the steps post a document, by weight, as editing and removing need something to work on.
 * The number in those two may be any natural one and is brought into range when the step runs.
 */
const step = fc.oneof(
  { weight: 6, arbitrary: figures.map((of) => ({ do: 'post' as const, ...of })) },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('edit' as const), which: fc.nat(), with: figures }) },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('remove' as const), which: fc.nat() }) },
  {
    weight: 1,
    arbitrary: fc.record({ do: fc.constant('open' as const), opening: fc.integer({ min: -900, max: 900 }) }),
  },
  {
    weight: 1,
    arbitrary: fc.record({
      do: fc.constant('clear' as const),
      direction: fc.constantFrom('in', 'out'),
      amount: fc.integer({ min: 1, max: 900 }),
    }),
  },
);
type Figures = typeof figures extends fc.Arbitrary<infer F> ? F : never;
type Step = typeof step extends fc.Arbitrary<infer S> ? S : never;

/**
 * Only a document with a party that is no payment can leave something owed: a total of 300 with
 * half paid leaves 150. A payment without a party goes to the customer. The date is put together
 * with a single leading zero, which holds while the days stay below 10.
 */
const draftFrom = ({ docKey, partyId, day, total, paidPart }: Figures) => {
  const isPayment = docKey.startsWith('payment');
  const owed = partyId && !isPayment ? total * (1 - paidPart) : 0;
  return draftOf(docKey, {
    partyId: isPayment ? (partyId ?? CUSTOMER) : partyId,
    date: `0${day}/03/2025`,
    total,
    balance: owed,
  });
};

/**
 * Carries out one step and waits for its writes. Clearing a cheque takes two writes, the second of
 * which needs the id that the first one made, so it cannot be expressed as a single operation like
 * the others.
 */
async function live(step: Step, write: (op: ErpWriteOp) => Promise<unknown>): Promise<void> {
  if (step.do !== 'clear') {
    const op = opFor(step);
    if (op) await write(op);
    return;
  }
  const { direction, amount } = step;
  await write({ kind: 'createCheque', date: '02/03/2025', ref: '000123', amount, direction, partyId: CUSTOMER });
  // The new cheque is taken to be the one with the highest id, which needs the list to be up to
  // date once the first write is awaited.
  const id = Math.max(...CHEQUES.map((cheque) => cheque.id));
  await write({ kind: 'settleCheque', id, result: 'cleared', destination: 'cash' });
}

function opFor(step: Exclude<Step, { do: 'clear' }>): ErpWriteOp | undefined {
  if (step.do === 'open') return { kind: 'updateParty', id: CUSTOMER, changes: { openingBalance: step.opening } };
  if (step.do === 'post') return { kind: 'postLedgerTxn', draft: draftFrom(step) };
  // The remainder turns any number into a valid place: 7 among three documents picks the one at
  // index 1. With no documents the remainder is NaN, nothing is found and the step is skipped.
  const txn = SAMPLE_TXNS[step.which % SAMPLE_TXNS.length];
  if (!txn) return undefined;
  if (step.do === 'remove') return { kind: 'removeLedgerTxn', source: txn.__src };
  // An edit replaces the figures, the party and the day, but keeps the kind and the number of the
  // document that it rewrites.
  const draft = { ...draftFrom({ ...step.with, docKey: txn.docKey }), ref: txn.ref };
  return { kind: 'postLedgerTxn', draft, source: txn.__src };
}

const isBill = ({ docKey }: LedgerTxnRow) => docKey === 'sale-invoices' || docKey === 'purchase-bills';

/**
 * What is open on a party's documents, counted out like coins: each credit pays for what was taken back first, and then the
 * oldest bill that is left.
 */
function countedOut(openingBalance: number, txns: readonly LedgerTxnRow[]): Map<string, number> {
  // The opening balance comes first, as the oldest amount. False sorts before true, so returns and
  // payments come ahead of the bills, and within each half the date and then the number decide.
  const amounts = [
    { ref: '', amount: openingBalance },
    ...txns
      .toSorted((a, b) => Number(isBill(a)) - Number(isBill(b)) || byDateThenNumber(a, b))
      .map((txn) => ({ ref: txn.ref, amount: partyLedgerDelta(txn) })),
  ];
  // Copied, because the amounts are counted down in place below.
  const debts = amounts.filter(({ amount }) => amount > 0).map((one) => ({ ...one }));
  const credits = amounts.filter(({ amount }) => amount < 0).map(({ ref, amount }) => ({ ref, amount: -amount }));
  // Each credit goes through the debts in order until it is used up. With debts of 100, 300 and
  // 200, a credit of 350 clears the first, leaves 50 on the second and does not reach the third.
  for (const credit of credits) {
    for (const debt of debts) {
      const settled = Math.min(credit.amount, debt.amount);
      credit.amount -= settled;
      debt.amount -= settled;
    }
  }
  // At least one side is down to zero by now, so what is left on the other adds up to the size of
  // the party's balance. Documents that change no balance are missing here, and readers take them
  // as zero.
  return new Map([...debts, ...credits].map(({ ref, amount }) => [ref, amount]));
}

/** Every place that names an open amount, with how it names that of each document. */
async function shownOpen(): Promise<Record<string, Map<string, string>>> {
  const inList = (docKey: LedgerDocKey) => {
    const { columns, records } = DOC_CONFIG[docKey];
    // The column is found by its key, so the value compared is the one that the list itself would
    // show.
    const balance = documentTable(columns, () => []).columns.find(({ key }) => key === 'balance');
    return records.map((record): [string, string] => [record.ref, String(balance?.value(record))]);
  };
  const inReport = (key: 'sale' | 'purchase') =>
    readReport(key).rows.map((row): [string, string] => {
      // The second cell of a row is the document's number and the fifth its open amount, so moving
      // a column in these reports breaks the reading here.
      const [, ref = '', , , open = ''] = row.split(' | ');
      return [ref, open];
    });
  const exported = (key: string) =>
    getDomain(key)
      .exportRows()
      .map(({ cells }): [string, string] => [String(cells.ref), String(cells.unpaid)]);
  // Only bills are printed and compared on paper. What is open there is the grand total less what
  // was received, rounded to two decimals.
  const bills = SAMPLE_TXNS.filter(isBill);
  const printed = bills.map(async (bill): Promise<[string, string]> => {
    const { grandTotal, received = 0 } = figuresOf(genericDocToDoc(await reprintOf(bill)));
    return [bill.ref, formatRs(Math.round((grandTotal - received) * 100) / 100)];
  });
  // The dot does not match a line break, so the number and the balance of a voucher have to stand
  // on one line of the file.
  const vouchers = buildAccountingFile('Tally', '', '').matchAll(/ref="([^"]+)".*<BALANCE>(.+)<\/BALANCE>/g);
  return {
    lists: new Map(LEDGER_DOC_KEYS.flatMap(inList)),
    reports: new Map([...inReport('sale'), ...inReport('purchase')]),
    exports: new Map([...exported('sales'), ...exported('purchases')]),
    papers: new Map(await Promise.all(printed)),
    accounting: new Map([...vouchers].map(([, ref = '', open]) => [ref, formatRs(open)])),
  };
}

it(
  'comes to each party’s balance, document by document, wherever it is shown',
  { retry: 0, timeout: 120_000 },
  async () => {
    await fc.assert(
      fc.asyncProperty(fc.array(step, { minLength: 4, maxLength: 16 }), async (steps) => {
        const books = await openTestBooks();
        // The steps run one after another, since each edit or removal picks from the documents
        // that the earlier ones left.
        for (const one of steps) await live(one, books.writeElsewhere);
        const expected = new Map<string, number>();
        // This file starts on the third day, so its opening balances have to contain all that
        // happened on the first two.
        const ledgers = buildAccountingFile('Tally', '03/03/2025', '').matchAll(
          /<OPENINGBALANCE>(.+)<\/OPENINGBALANCE>/g,
        );
        // These amounts are matched to the parties by place, which needs the file to list its
        // ledgers in the order of the parties.
        const before = [...ledgers].map(([, amount]) => Number(amount));
        for (const [place, party] of PARTIES.entries()) {
          const { id, openingBalance, balance } = party;
          const { entries = [] } = printedStatementOf(party);
          expect(entries.reduce((sum, { amount }) => sum + amount, 0)).toBeCloseTo(balance, 6);
          const since = partyHistory(id).filter(({ txn }) => parseDmy(txn.date) >= parseDmy('03/03/2025'));
          const added = since.reduce((sum, { txn }) => sum + partyLedgerDelta(txn), 0);
          // The balance before the third day and the changes from then on make up the whole: 200
          // before, then 300 and -100, have to end at 400.
          expect((before[place] ?? 0) + added).toBeCloseTo(balance, 6);
          const txns = partyHistory(id).map(({ txn }) => txn);
          const open = countedOut(openingBalance, txns);
          const ofOpening = open.get('') ?? 0;
          // The name in this callback is the document's own stored amount and hides the map of the
          // same name outside.
          const onDocuments = txns.reduce((sum, { open = 0 }) => sum + open, 0);
          // Open amounts carry no sign, so they are compared with the size of the balance,
          // whichever side owes.
          expect(onDocuments + ofOpening).toBeCloseTo(Math.abs(balance), 6);
          for (const txn of txns) {
            expected.set(txn.ref, open.get(txn.ref) ?? 0);
            // A document that is still open in full was settled by nothing. The reverse is only
            // checked without an opening balance, because that can settle a document too and is no
            // document to be named.
            const isUntouched = Math.abs(partyLedgerDelta(txn)) === (txn.open ?? 0);
            if (isUntouched) expect(settlersOf(txn)).toEqual([]);
            else if (openingBalance === 0) expect(settlersOf(txn)).not.toEqual([]);
          }
        }
        // Compares each place with the amounts counted out above. The name of the place and the
        // number are part of the text, so a failure tells where it happened. A document without a
        // party was never counted and is expected to show nothing open.
        const expectShown = async (): Promise<void> => {
          for (const [place, shown] of Object.entries(await shownOpen()))
            for (const [ref, open] of shown)
              expect(`${place} ${ref} ${open}`).toBe(`${place} ${ref} ${formatRs(expected.get(ref) ?? 0)}`);
        };
        await expectShown();

        // Only sales enter this sum, which the dashboard, the report's tile and the foot of the
        // list each have to repeat.
        const unpaid = SAMPLE_TXNS.reduce(
          (sum, { docKey, ref }) => sum + (docKey === 'sale-invoices' ? (expected.get(ref) ?? 0) : 0),
          0,
        );
        expect(WIDGETS.find(({ key }) => key === 'invoices')?.figure()).toBeCloseTo(unpaid, 6);
        expect(readReport('sale').tiles[2]).toBe(`Outstanding ${formatRs(unpaid)}`);
        const { subs = [] } = summaryOf('sale-invoices', totalsOf(DOC_CONFIG['sale-invoices'].records));
        expect(subs[1]).toEqual({ label: 'Balance', value: formatRs(unpaid) });

        // Nothing that was paid becomes open again when its party is deleted, and nothing that was open becomes paid.
        for (const { id } of [...PARTIES]) await books.writeElsewhere({ kind: 'deleteParty', id });
        expect(PARTIES).toEqual([]);
        // The expected amounts are still those from before the deletion, here and after the books
        // are shown anew below.
        await expectShown();
        await showOtherBooks();
        await ensureHistory();
        await expectShown();
        books.shop.db.close();
      }),
      { numRuns: 40 },
    );
  },
);

it.each(['here', 'and synced'])('never counts as received what a party owed that was deleted %s', async (where) => {
  const books = await openTestBooks();
  const onCredit = draftOf('sale-invoices', { balance: 1000, paymentMethod: 'credit' });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: onCredit });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('payment-in', { total: 400 }) });
  // A sync knows a party that is gone by its name alone.
  if (where === 'and synced') books.shop.db.exec('UPDATE sales SET customer_id = 0');
  await books.writeElsewhere({ kind: 'deleteParty', id: CUSTOMER });
  // While the payment is still tied to the sale, 400 of the 1000 is received and 600 stays open.
  // Once the sale has lost its customer's id, none of the payment counts towards it and the full
  // 1000 is open.
  const paid = where === 'here' ? 400 : 0;
  const { subs } = summaryOf('sale-invoices', totalsOf(DOC_CONFIG['sale-invoices'].records));
  expect(subs?.map(({ value }) => value)).toEqual([formatRs(paid), formatRs(1000 - paid)]);
  const [invoice] = DOC_CONFIG['sale-invoices'].records;
  // Without an invoice, or with a record that holds no transaction, this is not an object of
  // figures and the match below fails.
  const printed = invoice && 'txn' in invoice && figuresOf(genericDocToDoc(await reprintOf(invoice.txn)));
  expect(printed).toMatchObject({ grandTotal: 1000, received: paid });
});
