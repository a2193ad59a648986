/*
 * Runs random series of money writes and checks that the stored balances agree with the entries
 * behind them. Each generated step is plain data, which `opFor` turns into a write by looking at
 * the rows the shop has at that moment. After each step cash and bank are compared with their
 * entries, and at the end everything is removed and the opening balances must be back.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import type { ErpWriteOp } from '../writeOp';
import { BANK, CUSTOMER, RENT, openTestShop, type TestShop } from './testShop';

const date = '10/03/2025';
/**
 * Whole paisa from 1 to 9999 give 0.01 to 99.99, so an amount is never zero.
 */
const amount = fc.integer({ min: 1, max: 9999 }).map((paisa) => paisa / 100);
const means = fc.constantFrom('cash' as const, 'bank' as const);
const direction = fc.constantFrom('in' as const, 'out' as const);
/**
 * `nat(9)` includes 9, which gives one number for each of the ten writes in `opFor`. A new write
 * there needs a higher limit here.
 */
const step = fc.record({ kind: fc.nat(9), amount, means, direction, which: fc.nat() });
type Step = typeof step extends fc.Arbitrary<infer S> ? S : never;

const ids = (shop: TestShop, sql: string) => shop.rows(sql).map(({ id }) => Number(id));
const LOAN_ENTRIES = 'SELECT id FROM bank_go WHERE type = 0';
const LONE_ENTRIES = 'SELECT id FROM bank_go WHERE type IS NULL';

function opFor(shop: TestShop, loanId: number, { kind, amount, means, direction, which }: Step): ErpWriteOp | null {
  const one = (sql: string) => {
    const found = ids(shop, sql);
    // Any `which` fits any number of rows: 7 among 3 rows takes index 1. Without rows the index is
    // NaN and the result undefined, so the step is skipped.
    return found[which % found.length];
  };
  const paid = { paymentMethod: means, bankAccountId: BANK };
  const remove = (
    op: 'deleteExpense' | 'removeLoanTxn' | 'removeMoneyTxn',
    id: number | undefined,
  ): ErpWriteOp | null => (id ? { kind: op, id } : null);
  // These are functions so that only the chosen one queries the shop.
  const ops: (() => ErpWriteOp | null)[] = [
    () => ({ kind: 'postCashTxn', amount, direction, desc: '' }),
    () => ({
      kind: 'moneyTransfer',
      bankAccountId: BANK,
      direction: direction === 'in' ? 'bankToCash' : 'cashToBank',
      amount,
    }),
    () => ({ kind: 'createExpense', form: { categoryId: RENT, date, total: amount, ...paid } }),
    () => {
      const id = one('SELECT id FROM expenses');
      return id
        ? { kind: 'updateExpense', id, changes: { categoryId: RENT, date, total: amount, bankAccountId: BANK } }
        : null;
    },
    () => ({ kind: 'createCheque', date, ref: '1', amount, direction, partyId: CUSTOMER }),
    () => {
      const id = one("SELECT id FROM payments WHERE note = 'status:open'");
      return id ? { kind: 'settleCheque', id, result: 'cleared', destination: means, bankAccountId: BANK } : null;
    },
    () => ({
      kind: 'postLoanTxn',
      loanId,
      loanKind: direction === 'in' ? 'disbursement' : 'payment',
      txnType: '',
      amount,
      ref: '',
      settlementMethod: means,
      settlementAccountId: BANK,
    }),
    () => remove('removeLoanTxn', one(LOAN_ENTRIES)),
    () => remove('deleteExpense', one('SELECT id FROM expenses')),
    () => remove('removeMoneyTxn', one(LONE_ENTRIES)),
  ];
  return ops[kind]?.() ?? null;
}

// A rerun would draw other steps and could hide a failure, hence no retries.
it('keeps every account true to its entries, and as it began when all is removed', { retry: 0 }, async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 25 }), async (steps) => {
      const shop = openTestShop();
      // With amount 0 the loan starts without an entry, so `bank_go` can be expected to be empty
      // at the end.
      await shop.write({ kind: 'createLoanAccount', name: 'Uncle', amount: 0, ref: '' });
      const loanId = shop.number("SELECT a_id FROM accounts WHERE a_type = 'loan'");
      const owed = () => shop.number('SELECT a_balance FROM accounts WHERE a_id = ?', loanId);
      const entered = (account: string) =>
        shop.number(`SELECT total(price) FROM bank_go JOIN accounts USING (a_id) WHERE a_type = '${account}'`);

      for (const one of steps) {
        const op = opFor(shop, loanId, one);
        if (op) await shop.write(op);
        expect(shop.cash()).toBeCloseTo(entered('cash'), 6);
        // The bank account opens with 5000 that no entry accounts for. Sums of fractions drift
        // slightly, so six decimals are compared.
        expect(shop.bank()).toBeCloseTo(5000 + entered('bank'), 6);
      }
      const removals: [string, 'removeCheque' | 'deleteExpense' | 'removeLoanTxn' | 'removeMoneyTxn'][] = [
        ['SELECT id FROM payments', 'removeCheque'],
        ['SELECT id FROM expenses', 'deleteExpense'],
        [LOAN_ENTRIES, 'removeLoanTxn'],
        [LONE_ENTRIES, 'removeMoneyTxn'],
      ];
      for (const [sql, kind] of removals) for (const id of ids(shop, sql)) await shop.write({ kind, id });
      expect(shop.rows('SELECT * FROM bank_go')).toEqual([]);
      // Rounding a tiny negative rest gives -0, which `toEqual` tells apart from 0. Adding 0 turns
      // it into 0.
      expect([shop.cash(), shop.bank() - 5000, owed()].map((left) => Math.round(left * 1e6) + 0)).toEqual([0, 0, 0]);
      shop.db.close();
    }),
    { numRuns: 60 },
  );
});
