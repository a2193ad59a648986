import { lineRevenues, partyNameOf, rowIdOf, txnsBetween, type DaySpan, type LedgerTxnRow } from '#data/books';
import { moneyColumn, textColumn } from '#forms/lists/columns';
import { roundToCents } from '#shared/rules/amounts';
import { MONEY_SIGN } from '#shared/rules/balances';
import { sumBy } from '#shared/rules/exactSum';
import { moneySum, report, wideColumn } from './reportDef';

/** What came back takes its tax back, too. */
const soldWithTax = (span: DaySpan): LedgerTxnRow[] => txnsBetween(['sale-invoices', 'sale-return'], span);

const totalOf = ({ docKey, total }: LedgerTxnRow): number => MONEY_SIGN[docKey] * total;
const taxOf = ({ docKey, tax = 0 }: LedgerTxnRow): number => MONEY_SIGN[docKey] * tax;
/** What was sold, after discount. A total may be rounded, and that isn't taxed. Some old bills have no sum before their tax. */
function taxableOf({ docKey, total, tax = 0, discount = 0, subtotal = total }: LedgerTxnRow): number {
  const isRounded = Math.abs(subtotal - discount + tax - total) <= 0.5;
  return MONEY_SIGN[docKey] * (isRounded ? subtotal - discount : total - tax);
}

export const GST_REPORT = report<LedgerTxnRow>({
  columns: [
    textColumn('invoice', 'Invoice No', 120, ({ ref }) => ref),
    wideColumn('party', 'Party', partyNameOf),
    moneyColumn('taxable', 'Taxable', 130, taxableOf),
    moneyColumn('tax', 'GST', 110, taxOf),
    { ...moneyColumn('total', 'Total', 130, totalOf), bold: true },
  ],
  id: rowIdOf,
  rows: ({ span }) => soldWithTax(span),
  tiles: (sales) => [
    moneySum('Taxable Value', sales, taxableOf),
    moneySum('Total GST', sales, taxOf),
    moneySum('Invoice Total', sales, totalOf),
  ],
  documentOf: (txn) => txn,
});

/** The sales at one tax rate, in percent. */
interface TaxedAt {
  rate: number;
  taxable: number;
  tax: number;
}

export const TAX_RATE_REPORT = report<TaxedAt>({
  columns: [
    {
      ...textColumn('rate', 'Tax Rate', 120, ({ rate }) => `${rate}%`),
      // Padded with zeros, because as plain texts 5% would come after 17%.
      sortBy: ({ rate }) => rate.toFixed(2).padStart(9, '0'),
    },
    moneyColumn('taxable', 'Taxable Value', 150, ({ taxable }) => taxable),
    moneyColumn('tax', 'Tax Amount', 140, ({ tax }) => tax),
  ],
  id: ({ rate }) => rate,
  rows: ({ span }) => salesByRate(span),
  tiles: (rates) => [
    moneySum('Taxable Value', rates, ({ taxable }) => taxable),
    moneySum('Total Tax', rates, ({ tax }) => tax),
  ],
});

function salesByRate(span: DaySpan): TaxedAt[] {
  const rates = new Map<number, TaxedAt>();
  for (const sale of soldWithTax(span))
    for (const { rate, taxable, tax } of taxedPartsOf(sale)) {
      const sum = rates.get(rate) ?? { rate, taxable: 0, tax: 0 };
      rates.set(rate, sum);
      sum.taxable += taxable;
      sum.tax += tax;
    }
  return [...rates.values()].sort((a, b) => a.rate - b.rate);
}

/** Divides a sale by tax rate. The parts are scaled so that they add up to what was taxed and to its stored tax. */
function taxedPartsOf(sale: LedgerTxnRow): TaxedAt[] {
  const whole = { rate: rateOf(sale), taxable: taxableOf(sale), tax: taxOf(sale) };
  if (sale.items.every(({ taxRate }) => taxRate === undefined)) return [whole];

  const revenues = lineRevenues(sale);
  const lines = sale.items.map(({ taxRate = sale.taxRate ?? 0, taxAmt }, place) => {
    const taxable = revenues[place] ?? 0;
    return { rate: taxRate, taxable, tax: taxAmt || (taxable * taxRate) / 100 };
  });
  const sold = sumBy(lines, ({ taxable }) => taxable);
  const taxed = sumBy(lines, ({ tax }) => tax);
  // The lines of an old import may lack prices or tax. The sale then counts as a whole, at its own rate.
  if (!sold || (whole.tax && !taxed)) return [whole];
  return lines.map(({ rate, taxable, tax }) => ({
    rate,
    taxable: (taxable * whole.taxable) / sold,
    tax: taxed && (tax * whole.tax) / taxed,
  }));
}

/** The tax rate of a whole sale. If only the amount of tax was stored, the rate is computed from it. */
const rateOf = (sale: LedgerTxnRow): number =>
  sale.taxRate || (taxOf(sale) && taxableOf(sale) ? roundToCents((taxOf(sale) * 100) / taxableOf(sale)) : 0);
