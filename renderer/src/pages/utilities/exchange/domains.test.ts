/*
 * Guards the columns of the import lists against being offered and then ignored. For each domain
 * the test plans an import of one full row from `FULL_ROWS`, then plans it again with one cell
 * emptied at a time. A column whose absence leaves the planned actions and writes as they were has
 * no effect, and the names of such columns must equal `NOT_IMPORTED`, in the same order. So the
 * test fails when a new column is forgotten, and also when a listed one begins to matter.
 */
import { expect, it } from 'vitest';
import { write } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { eachPartyText } from '#shared/records/parties';
import { DOZEN, PIECE } from '#shared/erp/write/testShop';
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
    secondUnit: 'Box',
    secondSize: '10',
    boxPrice: '280',
    packCost: '190',
    boxBarcode: '8964000123457',
    packQty: '30',
    altBarcodes: '8964000123458 | 77',
    mrp: '35',
    wholesalePrice: '28',
    minWholesaleQty: '12',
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
    discount: '10',
    tax: '5',
    total: '114.50',
    paid: '100',
    phone: '0300',
    itemCode: 'E-1',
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
    discount: '10',
    tax: '5',
    total: '114.50',
    paid: '100',
    phone: '0300',
    itemCode: 'E-1',
  },
};

/**
 * Every party can be a customer and a supplier, and a kind or status which rows stay out. The rows above say in other
 * columns what stands in the others.
 */
const NOT_IMPORTED = [
  'products: looseStock',
  ...['parties: type', 'parties: debit', 'parties: credit'],
  ...[
    'parties: namesake',
    'sales: kind',
    'sales: status',
    'sales: remarks',
    'sales: byBank',
    'sales: unpaid',
    'sales: email',
    'sales: namesake',
  ],
  ...[
    'purchases: kind',
    'purchases: status',
    'purchases: remarks',
    'purchases: byBank',
    'purchases: unpaid',
    'purchases: email',
    'purchases: namesake',
  ],
];

/**
 * The rate counts dozens in one piece: 0.0833 is 1/12 rounded, and `packQty` states the same pack
 * as 12 pieces.
 */
const BY_THE_DOZEN = { unitId: PIECE, secondaryUnitId: DOZEN, conversionRate: 0.0833, packQty: 12 };

it('imports every column that a heading can be matched to', async () => {
  await openTestBooks(({ db }) => db.exec("INSERT INTO categories (code, name) VALUES ('drinks', 'Drinks')"));
  for (const name of ['Asif', 'Bilal']) await write({ kind: 'createParty', form: { name, phone: '0300' } });
  await write({ kind: 'createItem', form: { name: 'Eggs', itemCode: 'E-1', ...BY_THE_DOZEN } });
  const ignored = IMPORT_EXPORT_DOMAINS.flatMap((domain) => {
    const { key, dbColumns } = domain;
    // Plans a table of one row whose headings are the labels themselves. The cell of `left`
    // becomes null; without an argument no key equals undefined, so the row stays whole.
    const recordsWithout = (left?: string): string => {
      const table = {
        headers: dbColumns.map(({ label }) => label),
        lineNumbers: [2],
        rows: [dbColumns.map((column) => (column.key === left ? null : (FULL_ROWS[key]?.[column.key] ?? null)))],
      };
      const { records } = planImport(domain, table, matchColumns(dbColumns, table), {
        shelf: 'change',
        money: 'change',
      });
      // Only the action and the write are compared, as text, so a column that merely alters
      // something else in a record still counts as ignored.
      return JSON.stringify(records.map(({ action, write }) => [action, write]));
    };
    const whole = recordsWithout();
    // An empty plan would look the same with and without a column, so the row must be seen to
    // create something first.
    expect(whole, key).toContain('create');
    return dbColumns.filter((column) => recordsWithout(column.key) === whole).map((column) => `${key}: ${column.key}`);
  });
  expect(ignored, 'a new column needs a value above, and a use in `plan`').toEqual(NOT_IMPORTED);
});
