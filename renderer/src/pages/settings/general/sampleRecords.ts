// The records of the demonstration shop. They refer to each other by name.
import type { LedgerDraft } from '#data/books';

/**
 * Full name and short name. The short one is the key by which the items name their unit.
 */
export const SAMPLE_UNITS = [
  ['Pieces', 'Pcs'],
  ['Kilogram', 'Kg'],
  ['Litre', 'Ltr'],
  ['Box', 'Box'],
] as const;

export const SAMPLE_CATEGORIES = ['Beverages', 'Groceries', 'Electronics', 'Stationery'];

/**
 * `category` and `unit` must match an entry of the lists above, or the item is stored without
 * them. The stock is what is there before the sample documents: sugar starts at 150, and the
 * purchase of 50 brings it to 200, which the test expects.
 */
export const SAMPLE_ITEMS = [
  { name: 'Coca-Cola 1.5L', category: 'Beverages', unit: 'Ltr', salePrice: 120, purchasePrice: 90, stock: 200 },
  { name: 'Sugar 1kg', category: 'Groceries', unit: 'Kg', salePrice: 140, purchasePrice: 118, stock: 150 },
  { name: 'USB Cable Type-C', category: 'Electronics', unit: 'Pcs', salePrice: 350, purchasePrice: 210, stock: 80 },
  { name: 'A4 Paper Ream', category: 'Stationery', unit: 'Box', salePrice: 900, purchasePrice: 720, stock: 40 },
  { name: 'Cooking Oil 5L', category: 'Groceries', unit: 'Ltr', salePrice: 2650, purchasePrice: 2400, stock: 60 },
];

/**
 * Bills, payments and cheques find a party by this exact name, so a renamed party has to be
 * renamed there too.
 */
export const SAMPLE_PARTIES = [
  { name: 'Ali Traders', phone: '0300-0000001', openingBalance: 0 },
  { name: 'Bilal Superstore', phone: '0300-0000002', openingBalance: 5000 },
  { name: 'Green Valley Mart', phone: '0300-0000003', openingBalance: 0 },
  { name: 'Metro Distributors', phone: '0300-0000004', openingBalance: 0 },
  { name: 'Pak Foods Ltd', phone: '0300-0000005', openingBalance: -12_000 },
];

/**
 * A `party` that is not among the sample parties makes the document vanish without a count or a
 * message.
 */
interface SampleDocument {
  docKey: LedgerDraft['docKey'];
  prefix: string;
  party: string;
}

/**
 * `priced` picks which price of the item goes into the lines. `unpaidShare` is a fraction of the
 * total: 0.5 leaves half open, 1 leaves all of it open. One unknown item name drops the whole
 * bill.
 */
interface SampleBill extends SampleDocument {
  lines: [item: string, qty: number][];
  priced: 'salePrice' | 'purchasePrice';
  unpaidShare: number;
  note: string;
}

/**
 * The sale takes 4 cables and 12 bottles, well within the starting stock of 80 and 200.
 */
export const SAMPLE_BILLS: readonly SampleBill[] = [
  {
    docKey: 'sale-invoices',
    prefix: 'INV',
    party: 'Ali Traders',
    lines: [
      ['USB Cable Type-C', 4],
      ['Coca-Cola 1.5L', 12],
    ],
    priced: 'salePrice',
    unpaidShare: 0.5,
    note: 'Sample sale invoice',
  },
  {
    docKey: 'purchase-bills',
    prefix: 'BILL',
    party: 'Metro Distributors',
    lines: [
      ['Sugar 1kg', 50],
      ['A4 Paper Ream', 10],
    ],
    priced: 'purchasePrice',
    unpaidShare: 1,
    note: 'Sample purchase bill',
  },
];

/**
 * The incoming payment equals the opening balance of its party, 5000; the outgoing one is smaller
 * in size than that of its party, 12,000.
 */
export const SAMPLE_PAYMENTS: readonly (SampleDocument & { total: number })[] = [
  { docKey: 'payment-in', prefix: 'PAY', party: 'Bilal Superstore', total: 5000 },
  { docKey: 'payment-out', prefix: 'VCH', party: 'Pak Foods Ltd', total: 8000 },
];

/**
 * Each row creates its own expense category, so a category used twice would be created twice.
 */
export const SAMPLE_EXPENSES = [
  { category: 'Shop Rent', item: 'Monthly shop rent', total: 45_000 },
  { category: 'Utilities', item: 'Electricity bill', total: 12_500 },
  { category: 'Salaries', item: 'Staff salary', total: 60_000 },
];

/**
 * An account may have no entries. `as const` keeps 'in' and 'out' as literal types instead of
 * plain strings.
 */
export const SAMPLE_BANK_ACCOUNTS = [
  {
    name: 'HBL Current Account',
    accountNo: '0100-2233445',
    opening: 500_000,
    entries: [
      [75_000, 'in', 'DEP-1'],
      [20_000, 'out', 'WD-1'],
    ],
  },
  { name: 'Meezan Savings', accountNo: '0200-9988771', opening: 250_000, entries: [] },
] as const;

export const SAMPLE_CASH = [
  [100_000, 'in', 'Opening cash float'],
  [8500, 'out', 'Petty cash purchase'],
] as const;

/**
 * Handled last, after the parties; a cheque whose party was refused is left out.
 */
export const SAMPLE_CHEQUES = [
  { party: 'Green Valley Mart', direction: 'in', amount: 35_000 },
  { party: 'Metro Distributors', direction: 'out', amount: 18_000 },
] as const;
