/*
 * Property test that holds largestSaleNumber, which asks the sale_numbers table, against
 * largestNumber, which goes through the references themselves.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { largestNumber } from '../../rules/numbering';
import { largestSaleNumber } from './saleNumbers';
import { openTestRows } from './testRows';

/**
 * Prefixes that differ only in case, begin one another, end in a digit or dash, or hold a LIKE
 * wildcard.
 */
const prefixes = fc.constantFrom('INV', 'inv', 'INV-', 'INV1-', 'IN', 'I%V', 'بل');
const references = fc
  .tuple(prefixes, fc.constantFrom('', '-', '--', '/'), fc.stringMatching(/^0{0,3}\d{0,5}(\d{15})?(-R|a)?$/))
  .map((parts) => parts.join(''));

it('finds the number that counting through all references finds', { retry: 0 }, async () => {
  const { db, exec, store } = openTestRows();
  await fc.assert(
    fc.asyncProperty(fc.uniqueArray(references, { maxLength: 30, size: 'max' }), prefixes, async (refs, prefix) => {
      // All runs share one database, so numbers left by the run before would raise the maximum.
      db.exec('DELETE FROM sales; DELETE FROM sale_numbers');
      store('sales', ...refs.map((reference_no) => ({ reference_no })));
      const counted = largestNumber(
        prefix,
        refs.map((ref) => ({ ref })),
      );
      expect(await largestSaleNumber(exec, prefix)).toBe(counted);
    }),
  );
});
