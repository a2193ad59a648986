// A record of each kind that tills share, with an amount by which a test follows it.
import type { BusinessData } from '#shared/erp/snapshot';
import type { LedgerDocKey, NonLedgerDocKey } from '#shared/records/documents';
import { post } from './testDocuments';
import type { TestTill } from './testTills';

/**
 * Lets a test create or change one record of a given kind and read its amount back. `save` looks
 * in the till's own books for an earlier record and edits it, or creates one if there is none. It
 * goes through `till.write`, directly or by way of `post`, so another till learns of the amount
 * only by syncing. `amountsIn` reads a snapshot that the caller took and gives one amount per
 * record, so a record that is there twice shows as two amounts.
 */
interface TestRecord {
  /** Makes the record with this amount, or gives the one that is there another. */
  save(till: TestTill, amount: number): Promise<void>;
  /** The amounts of all records of this kind. */
  amountsIn(books: BusinessData): number[];
}

const ledgerDocument = (docKey: LedgerDocKey): TestRecord => ({
  async save(till, total) {
    const { ledger } = await till.books();
    // A payment needs its own empty `items`, since `post` leaves out the soap line for
    // 'payment-out' alone.
    const isPayment = docKey.startsWith('payment');
    const unpaid = isPayment ? {} : ({ balance: total, paymentMethod: 'credit' } as const);
    await post(
      till,
      docKey,
      { total, ...unpaid, ...(isPayment && { items: [] }) },
      ledger.find((one) => one.docKey === docKey),
    );
  },
  amountsIn: ({ ledger }) => ledger.filter((one) => one.docKey === docKey).map(({ total }) => total),
});

const offer = (docKey: NonLedgerDocKey): TestRecord => ({
  async save(till, total) {
    const { items, parties, nonLedgerDocs } = await till.books();
    // The quantity follows the amount so that the line adds up to the total: 250 gives 2.5 pieces
    // at 100.
    const lines = [{ itemId: items[0]?.id ?? 0, unitId: 0, qty: total / 100, price: 100 }];
    const draft = { docKey, ref: 'OF-1', date: '10/03/2025', partyId: parties[0]?.id ?? 0, items: lines, total };
    const status = { status: 'Open' };
    await till.write({
      kind: 'postNonLedgerDoc',
      draft: { ...draft, ...status },
      source: nonLedgerDocs[docKey][0]?.__src,
    });
  },
  amountsIn: ({ nonLedgerDocs }) => nonLedgerDocs[docKey].map(({ total }) => total),
});

const expensesIn = ({ expenseTxns }: BusinessData) => Object.values(expenseTxns).flat();

/**
 * The amount is a document's or expense's total, a party's opening balance or an item's sale
 * price.
 */
export const RECORDS: Readonly<Record<string, TestRecord>> = {
  sale: ledgerDocument('sale-invoices'),
  bill: ledgerDocument('purchase-bills'),
  payment: ledgerDocument('payment-in'),
  estimate: offer('estimate'),
  proforma: offer('proforma'),
  expense: {
    async save(till, total) {
      const [earlier] = expensesIn(await till.books());
      if (earlier) return till.write({ kind: 'updateExpense', id: earlier.id, changes: { total } });
      if ((await till.books()).expenseCategories.length === 0)
        await till.write({ kind: 'createExpenseCategory', name: 'Rent' });
      // The books are read again because a category made just above has its id only there.
      const categoryId = (await till.books()).expenseCategories[0]?.id ?? 0;
      const form = {
        categoryId,
        date: '10/03/2025',
        total,
        item: 'March',
        ref: 'EXP-1',
        paymentMethod: 'cash',
      } as const;
      await till.write({ kind: 'createExpense', form });
    },
    amountsIn: (books) => expensesIn(books).map(({ total }) => total),
  },
  party: {
    async save(till, openingBalance) {
      const earlier = (await till.books()).parties.find(({ name }) => name === 'Asif');
      if (earlier) return till.write({ kind: 'updateParty', id: earlier.id, changes: { openingBalance } });
      await till.write({ kind: 'createParty', form: { name: 'Asif', openingBalance } });
    },
    amountsIn: ({ parties }) => parties.filter(({ name }) => name === 'Asif').map((one) => one.openingBalance ?? 0),
  },
  item: {
    // The stock of 5 is set only on creation; a later save changes nothing but the price.
    async save(till, price) {
      const earlier = (await till.books()).items.find(({ name }) => name === 'Tea');
      if (earlier) return till.write({ kind: 'setItemPrice', itemId: earlier.id, price });
      await till.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', salePrice: price, stock: 5 } });
    },
    amountsIn: ({ items }) => items.filter(({ name }) => name === 'Tea').map(({ salePrice }) => salePrice),
  },
};
