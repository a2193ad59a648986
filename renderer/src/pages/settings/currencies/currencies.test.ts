/*
 * Checks the currency helpers on records built through the same form function that the dialog
 * uses.
 */
import { expect, it } from 'vitest';
import { ONLY_RUPEES, recordOf, withBase, withCurrency, withLiveRates, type CurrencyRecord } from './currencies';

/**
 * Uses the code as id to keep ids predictable, and throws the fault's text so that tests can match
 * it.
 */
function currency(code: string, rate: string, isLive = false): CurrencyRecord {
  const record = recordOf({ id: code, code, rate }, isLive);
  if ('error' in record) throw new Error(record.error);
  return record;
}

/**
 * The second USD has the id of the first and replaces it, so the table ends with two currencies.
 */
const table = [currency('USD', '1'), currency('EUR', '300'), currency('USD', '278.50')].reduce(
  withCurrency,
  ONLY_RUPEES,
);

// An empty rate becomes 0 and "." becomes NaN; neither is above zero.
it.each([
  ['', '5', 'Please select a currency code.'],
  ['USD', '', 'Please enter a valid exchange rate.'],
  ['USD', '0', 'Please enter a valid exchange rate.'],
  ['USD', '.', 'Please enter a valid exchange rate.'],
])('refuses %j at %j', (code, rate, error) => {
  expect(() => currency(code, rate)).toThrow(error);
});

it('takes sample rates while they are on, for all but the base', () => {
  const { base, others } = withLiveRates(table);
  // Sample rates stray by at most 0.3, and closeTo with 0 digits allows less than 0.5. CAD has no
  // sample rate and falls back to 100.
  expect([base, ...others, currency('CAD', '', true)].map(({ exchangeRate }) => exchangeRate)).toEqual([
    undefined,
    ...[277.87, 316.69, 100].map((rate) => expect.closeTo(rate, 0)),
  ]);
});

it('drops the former base, and leaves the other rates as they were last edited', () => {
  const { base, others } = withBase(table, currency('EUR', '300'));
  expect(base).toEqual({ id: 'EUR', code: 'EUR', symbol: '€', rawName: 'Euro', name: 'EUR - Euro', isBase: true });
  expect(others).toMatchObject([{ name: 'USD - US Dollar', exchangeRate: 278.5 }]);
});
