// The owner finds one figure on several pages, and it has to be the same on each.
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { PARTIES, applyHydration, formatRs, partyHistory, profitTotals } from '#data/books';
import { hydrateAll } from '#shared/erp/read/testSnapshot';
import {
  BANK,
  BOX,
  CUSTOMER,
  OTHER_SUPPLIER,
  PIECE,
  RENT,
  SOAP,
  SUPPLIER,
  TEA,
  draftOf,
  openTestShop,
} from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { LEDGER_DOC_KEYS } from '#shared/records/documents';
import { moneyDelta } from '#shared/rules/balances';
import { WIDGETS } from '../home/widgets';
import { readReport } from './testReport';

// Whole rupees, as a half of the last digit that shows could be rounded either way.
const rupees = fc.integer({ min: 1, max: 999 });
/**
 * Builds a ledger document whose total, tax and balance fit together, as the draft carries all of
 * them ready-made. Three units at 101 with 5% tax give a tax of 15.15 and a total of 318.15.
 */
const document = fc
  .record({
    docKey: fc.constantFrom(...LEDGER_DOC_KEYS),
    partyId: fc.constantFrom(CUSTOMER, SUPPLIER, OTHER_SUPPLIER, null),
    itemId: fc.constantFrom(SOAP, TEA),
    unitId: fc.constantFrom(0, PIECE, BOX),
    qty: fc.integer({ min: 1, max: 9 }),
    price: rupees,
    taxRate: fc.constantFrom(0, 5, 17),
    paidPart: fc.constantFrom(0, 0.5, 1),
    paymentMethod: fc.constantFrom('cash' as const, 'bank' as const, 'credit' as const),
  })
  .map(({ docKey, partyId, itemId, unitId, qty, price, taxRate, paidPart, paymentMethod }): ErpWriteOp => {
    const isPayment = docKey.startsWith('payment');
    const tax = isPayment ? 0 : (qty * price * taxRate) / 100;
    const total = qty * price + tax;
    // A payment, or a document without a party, is paid in full, since there is nobody to owe the
    // rest. Otherwise credit pays nothing and the other methods pay their part: half of a total of
    // 200 leaves a balance of 100.
    const paid = isPayment || !partyId ? total : paymentMethod === 'credit' ? 0 : total * paidPart;
    // Money that was paid needs a real means, so credit becomes cash here. This happens to
    // payments and to documents without a party.
    const means = paid > 0 && paymentMethod === 'credit' ? 'cash' : paymentMethod;
    return {
      kind: 'postLedgerTxn',
      draft: draftOf(docKey, {
        partyId: isPayment ? (partyId ?? CUSTOMER) : partyId,
        items: isPayment ? [] : [{ itemId, unitId, qty, price }],
        ...{ total, tax, taxRate, balance: total - paid, paymentMethod: means, bankAccountId: BANK },
        allowNegativeStock: true,
      }),
    };
  });
const direction = fc.constantFrom('in' as const, 'out' as const);
/**
 * Entries that change money, loans or stock without a ledger document, so that the reports have to
 * agree on these too.
 */
const entry = fc.oneof(
  fc.record({ amount: rupees, direction }).map((of): ErpWriteOp => ({ kind: 'postCashTxn', ...of })),
  fc
    .record({ amount: rupees, direction })
    .map((of): ErpWriteOp => ({ kind: 'postBankTxn', accountId: BANK, ref: '', ...of })),
  rupees.map((total): ErpWriteOp => ({
    kind: 'createExpense',
    form: { categoryId: RENT, date: '10/03/2025', total, paymentMethod: 'bank', bankAccountId: BANK },
  })),
  rupees.map((amount): ErpWriteOp => ({ kind: 'createLoanAccount', name: 'Uncle', amount, ref: '' })),
  fc.integer({ min: -50, max: 50 }).map((delta): ErpWriteOp => ({ kind: 'adjustStock', itemId: SOAP, delta })),
);

it('agrees with the accounts, the stock, the parties’ statements and the profit', { retry: 0 }, async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(fc.oneof({ weight: 3, arbitrary: document }, entry), { maxLength: 15 }), async (ops) => {
      const shop = openTestShop();
      // Gives both items the same cost before the first write, so that the stock and the goods
      // sold have a value to compare.
      shop.db.exec(`UPDATE products SET cost = 7 WHERE id IN (${SOAP}, ${TEA})`);
      for (const op of ops) await shop.write(op);
      // The reports read the books in memory, so these are filled from the database after the last
      // write and before the first figure is read.
      applyHydration(await hydrateAll(shop.exec));

      // The last balance of a party's history is its closing one. A party without documents has no
      // history and still stands at its opening balance.
      const closing = PARTIES.map(({ id, openingBalance }) => partyHistory(id).at(-1)?.balance ?? openingBalance);
      const sum = (amounts: number[]): number => amounts.reduce((all, amount) => all + amount, 0);
      const owed = sum(closing.filter((balance) => balance > 0));
      const owing = -sum(closing.filter((balance) => balance < 0));
      const stock = shop.number(
        'SELECT total(stock.quantity * cost) FROM products JOIN warehouses_products AS stock ON product_id = products.id',
      );
      const borrowed = shop.number("SELECT total(a_balance) FROM accounts WHERE a_type = 'loan'");
      const assets = [shop.cash(), shop.bank(), owed, stock];

      // The third cell of each row is its amount. The expected order is cash, bank, receivables,
      // stock, payables, the loans if there are any, and last what remains of the assets after
      // both kinds of debt.
      const sheet = readReport('balance-sheet').rows.map((row) => row.split(' | ')[2]);
      expect(sheet).toEqual(
        [...assets, owing, ...(borrowed > 0 ? [borrowed] : []), sum(assets) - owing - borrowed].map(shown),
      );
      expect(readReport('party-outstanding').tiles.slice(0, 2)).toEqual([
        `Total Receivable ${shown(owed)}`,
        `Total Payable ${shown(owing)}`,
      ]);
      expect(readReport('stock-summary').tiles[2]).toBe(`Stock Value ${shown(stock)}`);

      // What cash and bank hold beyond 5000, without the part moved by manual entries and
      // expenses. With 5300 in both after a single expense of 100, the net has to be 300 + 100 =
      // 400.
      const moved = shop.cash() + shop.bank() - 5000 - sum(ops.map(movedBesideDocuments));
      expect(readReport('daybook').tiles[2]).toBe(`Net ${shown(moved)}`);

      const { sales, returns, cogs } = profitTotals();
      const spent = shop.number('SELECT total(amount) FROM expenses');
      const profit = sales - returns - cogs - spent;
      expect(readReport('pnl').tiles[3]).toBe(`Net Profit ${shown(profit)}`);

      const [cash, bank] = assets;
      const everywhere = { cash, bank, stock, expenses: spent, receivable: owed, payable: owing, profit };
      // Widgets with other keys are left out, but each key named above needs its widget, because
      // whole objects are compared.
      const onDashboard = WIDGETS.filter(({ key }) => key in everywhere).map(({ key, figure }) => [key, figure()]);
      expect(Object.fromEntries(onDashboard)).toEqual(
        Object.fromEntries(Object.entries(everywhere).map(([key, amount]) => [key, expect.closeTo(amount ?? NaN, 4)])),
      );
    }),
    { numRuns: 60 },
  );
});

/**
 * Signed as seen from the shop's money, so an expense of 100 gives -100. The kinds that are not
 * named count as nothing.
 */
function movedBesideDocuments(op: ErpWriteOp): number {
  if (op.kind === 'postCashTxn' || op.kind === 'postBankTxn') return moneyDelta(op);
  return op.kind === 'createExpense' ? -op.form.total : 0;
}

/** Rounded first, because the last digits of a sum of fractions depend on the order of adding. */
const shown = (amount: number): string => formatRs(Math.round(amount * 1e6) / 1e6);
