// The sales that the first sections of the gallery list.
import { tokens } from '@fluentui/react-components';
import type { ListColumn, ListTable } from '#kit';

export interface Sale {
  id: number;
  date: string;
  invoice: string;
  party: string;
  payment: string;
  amount: number;
  balance: number;
  cancelled: boolean;
}

const PARTIES = [
  'Ahmed Traders',
  'Bismillah General Store',
  'Walk-in customer',
  'Çelik & Sons',
  'Madina Cash & Carry',
  'Noor Fabrics',
  'عائشہ بیکرز',
];
/**
 * The place of Credit matters: it falls to the sales with index % 4 === 2, the same ones that get
 * a balance below. Moving it would leave cash sales with money owing.
 */
const PAYMENTS = ['Cash', 'Card', 'Credit', 'Bank transfer'];

/**
 * Everything follows from the index, so the same count gives the same sales. Index 2 gives
 * 03/03/2025, INV-3, an amount of 15,958.50 and half of that, 7,979.25, as balance. Days end at
 * 28, so each date exists in its month.
 */
const makeSales = (count: number): Sale[] =>
  Array.from({ length: count }, (_, index) => {
    const amount = ((index * 7919) % 90_000) + 120.5;
    return {
      id: index + 1,
      date: `${String((index % 28) + 1).padStart(2, '0')}/${String((index % 12) + 1).padStart(2, '0')}/${2023 + (index % 3)}`,
      invoice: `INV-${index + 1}`,
      party: PARTIES[index % PARTIES.length] ?? '',
      payment: PAYMENTS[index % PAYMENTS.length] ?? '',
      amount,
      balance: index % 4 === 2 ? amount / 2 : 0,
      cancelled: index % 11 === 5,
    };
  });

/**
 * The address may set the count with "rows". A value that is no number becomes NaN, which
 * Array.from takes as length 0, so the list is then empty.
 */
export const MADE_UP_SALES = makeSales(Number(new URLSearchParams(location.search).get('rows') ?? 200));

const grouped = new Intl.NumberFormat('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
export const withPaisa = (amount: number): string => `Rs ${grouped.format(amount)}`;

export const SALE_COLUMNS: ListColumn<Sale>[] = [
  { key: 'invoice', label: 'Invoice no.', value: (sale) => sale.invoice, width: 110, bold: true },
  { key: 'date', label: 'Date', sortType: 'date', value: (sale) => sale.date, width: 110 },
  { key: 'party', label: 'Party', value: (sale) => sale.party, width: 200 },
  { key: 'payment', label: 'Payment', value: (sale) => sale.payment },
  {
    key: 'amount',
    label: 'Amount',
    align: 'right',
    sortType: 'num',
    value: (sale) => withPaisa(sale.amount),
    // The shown value is text with "Rs" and commas, which would order 9 after 10,000; this hands
    // over the bare number.
    sortBy: (sale) => sale.amount,
    width: 130,
  },
  {
    key: 'balance',
    label: 'Balance',
    align: 'right',
    sortType: 'num',
    value: (sale) => withPaisa(sale.balance),
    sortBy: (sale) => sale.balance,
    // Only a sale with money still owing is coloured.
    color: (sale) => (sale.balance > 0 ? tokens.colorStatusDangerForeground1 : undefined),
    width: 130,
  },
];

export const SALE_TABLE: ListTable<Sale> = {
  columns: SALE_COLUMNS,
  id: (sale) => sale.id,
  // A search sees the party and the invoice number, but not the date, payment or amounts.
  searchText: (sale) => `${sale.party} ${sale.invoice}`,
};

/** Waits about as long as the host takes to store something. */
export const later = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 150));
