import { expect, it } from 'vitest';
import { openTestBooks } from '#data/books/testBooks';
import { eachPartyText } from '#shared/records/parties';
import type { RowValues } from './domain';
import { IMPORT_EXPORT_DOMAINS } from './domains';

/** A new record of each kind, with a value in every column. */
const FULL_ROWS: Record<string, RowValues> = {
  products: {
    name: 'Green Tea',
    category: 'Drinks',
    unit: 'Piece',
    salePrice: '30',
    purchasePrice: '20',
    stock: '7',
    barcode: '8964000123456',
    itemCode: 'GT-1',
  },
  categories: { name: 'Snacks' },
  units: { full: 'Kilogram', short: 'kg' },
  parties: {
    ...eachPartyText((field) => `Noor’s ${field}`),
    openingBalance: '500',
    side: 'Cr',
  },
  sales: {
    date: '10/03/2025',
    party: 'Asif',
    item: 'Eggs',
    qty: '2',
    unit: 'Dozen',
    price: '60',
    paymentMethod: 'cash',
    ref: 'S-77',
  },
  purchases: {
    date: '10/03/2025',
    party: 'Bilal',
    item: 'Eggs',
    qty: '2',
    unit: 'Dozen',
    price: '60',
    paymentMethod: 'cash',
    ref: 'P-77',
  },
};

/** Every party can be a customer and a supplier, and the row above has its opening balance instead of today's. */
const NOT_IMPORTED = ['parties: type', 'parties: balance'];

it('imports every column that a heading can be matched to', async () => {
  await openTestBooks(({ db }) => db.exec("INSERT INTO categories (code, name) VALUES ('drinks', 'Drinks')"));
  const ignored = IMPORT_EXPORT_DOMAINS.flatMap(({ key, dbColumns, resolveRow }) => {
    const row = FULL_ROWS[key] ?? {};
    const whole = resolveRow(row);
    expect(whole, key).toMatchObject({ action: 'create' });
    return dbColumns
      .filter((column) => JSON.stringify(resolveRow({ ...row, [column.key]: '' })) === JSON.stringify(whole))
      .map((column) => `${key}: ${column.key}`);
  });
  expect(ignored, 'a new column needs a value above, and a use in `resolveRow`').toEqual(NOT_IMPORTED);
});
