import { expect, it } from 'vitest';
import { openTestBooks } from '#data/books/testBooks';
import { eachPartyText } from '#shared/records/parties';
import { IMPORT_EXPORT_DOMAINS } from './domains';
import { planImport } from './planImport';
import { matchColumns } from './table';

/** A new record of each kind, with a value in every column. */
const FULL_ROWS: Record<string, Record<string, string>> = {
  products: {
    name: 'Green Tea',
    category: 'Drinks',
    unit: 'Dozen',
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
    paymentMethod: 'bank',
    ref: 'S-77',
    total: '115',
    unpaid: '15',
  },
  purchases: {
    date: '10/03/2025',
    party: 'Bilal',
    item: 'Eggs',
    qty: '2',
    unit: 'Dozen',
    price: '60',
    paymentMethod: 'bank',
    ref: 'P-77',
    total: '115',
    unpaid: '15',
  },
};

/** Every party can be a customer and a supplier, and the row above has its balance in one column. */
const NOT_IMPORTED = ['parties: type', 'parties: debit', 'parties: credit'];

it('imports every column that a heading can be matched to', async () => {
  await openTestBooks(({ db }) => db.exec("INSERT INTO categories (code, name) VALUES ('drinks', 'Drinks')"));
  const ignored = IMPORT_EXPORT_DOMAINS.flatMap((domain) => {
    const { key, dbColumns } = domain;
    const recordsWithout = (left?: string): string => {
      const table = {
        headers: dbColumns.map(({ label }) => label),
        rows: [dbColumns.map((column) => (column.key === left ? null : (FULL_ROWS[key]?.[column.key] ?? null)))],
      };
      const { records } = planImport(domain, table, matchColumns(dbColumns, table), {
        shelf: 'change',
        money: 'change',
      });
      return JSON.stringify(records.map(({ action, writes }) => [action, writes]));
    };
    const whole = recordsWithout();
    expect(whole, key).toContain('create');
    return dbColumns.filter((column) => recordsWithout(column.key) === whole).map((column) => `${key}: ${column.key}`);
  });
  expect(ignored, 'a new column needs a value above, and a use in `plan`').toEqual(NOT_IMPORTED);
});
