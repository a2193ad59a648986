/*
 * Checks what parties and loans owe, with figures that fractions or overpaying would throw off.
 * Single entries become signed effects, which are summed and cleared of rests too small to pay.
 */
import { expect, it } from 'vitest';
import { balanceOrNothing, loanBalance, openBalance, partyLedgerDelta } from './balances';

it('counts what sums of fractions leave behind as paid', () => {
  expect(openBalance(0.3, 0.1 + 0.2 - 1e-9)).toBe(0);
  expect(openBalance(100, 250)).toBe(0);
  expect(openBalance(100, 99.99)).toBeCloseTo(0.01);
});

it('counts money that moved once in what a party owes', () => {
  // Here `paid` starts as the total, as in a payment, whose own total counts as 0: 600 paid out
  // gives -(0 - 600) = 600, which brings -1000 to -400.
  const effect = (docKey: Parameters<typeof partyLedgerDelta>[0]['docKey'], total: number, rest: object = {}) =>
    partyLedgerDelta({ docKey, partyId: 1, total, paid: total, ...rest });
  expect(effect('purchase-bills', 1000, { paid: 0 }) + effect('payment-out', 600)).toBe(-400);
  expect(effect('sale-return', 300, { paid: 300 })).toBe(0);
  expect(effect('purchase-return', 300, { paid: 100 })).toBe(200);
  expect(effect('sale-invoices', 500, { paid: 300 }) + effect('payment-in', 50)).toBe(150);
  expect([effect('sale-invoices', 300, { paid: 500 }), effect('sale-return', 300, { paid: 500 })]).toEqual([-200, 200]);
  expect(effect('sale-invoices', 500, { paid: 300, partyId: 0 })).toBe(0);
});

it('has nothing owed by who pays exactly what the receipts say', () => {
  for (const [total, printed] of [
    [929.9907, 929.99],
    [1169.9883, 1169.99],
  ] as const) {
    // Each bill has to be rounded before the sum: ten times 0.0007 would leave 0.007, more than
    // the 0.00501 below which a balance is nothing.
    const bill = { docKey: 'sale-invoices', partyId: 1, total, paid: 0 } as const;
    const payment = { docKey: 'payment-in', partyId: 1, total: printed, paid: printed } as const;
    const owed = Array.from({ length: 10 }, () => [bill, payment])
      .flat()
      .reduce((sum, row) => sum + partyLedgerDelta(row), 0);
    expect(balanceOrNothing(owed)).toBe(0);
  }
});

it('leaves nothing of a loan that was overpaid', () => {
  const entries = [
    { kind: 'payment', amount: 900 } as const,
    { kind: 'disbursement', amount: 500 } as const,
    { kind: 'charge', amount: 50 } as const,
  ];
  // With the payment the sum is 500 + 50 - 900 = -350, which is cut off at 0.
  expect([loanBalance(entries), loanBalance(entries.slice(1))]).toEqual([0, 550]);
});
