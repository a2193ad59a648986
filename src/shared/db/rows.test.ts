/*
 * Pins the row types to the column declarations; the type expectations can fail only in type
 * checking, not when the test runs.
 */
import { expect, expectTypeOf, test } from 'vitest';
import type { ColumnName, Row } from './rows';

test('rows have the columns of their table and nothing else', () => {
  expectTypeOf<Pick<Row<'sales'>, 'id' | 'date' | 'total' | 'tax_authority_status' | 'remote_id'>>().toEqualTypeOf<{
    id: number;
    date: string | null;
    total: number;
    tax_authority_status: string;
    /**
     * Merged in from a later migration as plain `INTEGER`; without `NOT NULL` it admits null.
     */
    remote_id: number | null;
  }>();
  expectTypeOf<Row<'purchases'>['remote_id']>().toEqualTypeOf<number | null>();
  expectTypeOf<Row<'companies'>['gst_no']>().toEqualTypeOf<string | null>();
  // Declared `INTEGER`, so `string` comes only from `Exceptions`.
  expectTypeOf<Row<'sale_items'>['tax_rate_id']>().toEqualTypeOf<number | string | null>();
  // @ts-expect-error A misspelt column does not compile.
  const misspelt: ColumnName<'sales'> = 'referense_no';
  expect(misspelt).not.toBe('reference_no');
});
