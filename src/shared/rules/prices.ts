import { sum } from '#basics/sum';
import type { LedgerDocKey, LedgerLine, LedgerTxnRow, MovedLine } from '../records/documents';
import type { ItemRow } from '../records/items';
import { chargedPercent, costOf, costsAfterDiscount, priceOfUnit, roundToCents } from './amounts';
import { byDateThenNumber } from './openAmounts';

/** The sale price that is left of a maximum retail price after its discount. */
export const priceFromMrp = (mrp: number, discountPercent: number): number =>
  roundToCents(mrp - (mrp * discountPercent) / 100);

/** The discount that leaves this sale price of a maximum retail price, in no more decimals than that takes. */
export function discountOnMrp(mrp: number, salePrice: number): number {
  const exact = 100 - (salePrice / mrp) * 100;
  const rounded = [0, 1, 2, 3, 4].map((decimals) => Number(exact.toFixed(decimals)));
  return rounded.find((percent) => priceFromMrp(mrp, percent) === roundToCents(salePrice)) ?? exact;
}

/** What a unit that holds `size` base units costs at the wholesale price. It is one of base units. */
export const wholesalePriceFor = ({ wholesalePrice }: ItemRow, size: number): number =>
  priceOfUnit(wholesalePrice ?? 0, size);

/** Whether so much of an item, in base units, gets its wholesale price. */
export const isWholesaleQty = (item: ItemRow, qty: number): boolean =>
  item.isWholesaleEnabled && item.minWholesaleQty !== null && qty >= item.minWholesaleQty;

/**
 * The line that says what a party last paid for an item: in its newest sale invoice with a line that `counts`, the first
 * one, or one that was paid if another came free with it.
 */
export function lastPricedLine(
  documents: readonly LedgerTxnRow[],
  itemId: number,
  counts: (line: MovedLine) => boolean,
): MovedLine | undefined {
  return newestLine(documents, ({ docKey, items }) => {
    const setting = docKey === 'sale-invoices' ? items.filter((one) => one.itemId === itemId && counts(one)) : [];
    return setting.find(isPaid) ?? setting[0];
  })?.line;
}

/**
 * The line by which a party last got an item, what was paid for it after discounts, and the tax on that. Who bought in the
 * unit that is asked for most likely brings that back, and what was paid for rather than what came free with it.
 */
export function lastPaidLine(
  documents: readonly LedgerTxnRow[],
  itemId: number,
  docKey: LedgerDocKey,
  isInUnit: (line: MovedLine) => boolean,
): { line: MovedLine; paid: number; taxRate: number } | undefined {
  const newestThat = (counts: (line: MovedLine) => boolean) =>
    newestLine(documents, (document) =>
      document.docKey === docKey ? document.items.find((line) => line.itemId === itemId && counts(line)) : undefined,
    );
  const newest = newestThat((line) => isPaid(line) && isInUnit(line)) ?? newestThat(isPaid) ?? newestThat(() => true);
  if (!newest) return undefined;
  const { line, document } = newest;
  return { line, paid: paidFor(line, document), taxRate: taxOn(line, document) };
}

const isPaid = ({ price }: MovedLine): boolean => price > 0;

/** What was paid for a stored line after discounts. */
function paidFor(line: LedgerLine, { items, discount = 0 }: LedgerTxnRow): number {
  const amounts = items.map(({ qty, price }) => costOf(qty, price));
  const worth = sum(amounts);
  const haveOwn = items.some(({ discountPct }) => discountPct);
  const ofBill = haveOwn || !worth ? 0 : chargedPercent(discount, worth);
  const costs = costsAfterDiscount(
    items.map(({ discountPct = 0 }, place) => ({ amount: amounts[place] ?? 0, discountPct: discountPct + ofBill })),
  );
  return costs[items.indexOf(line)] ?? 0;
}

/** The tax of a stored line in percent: its own, or that of the whole document. That may name a rate which nobody paid. */
const taxOn = ({ taxRate = 0 }: LedgerLine, document: LedgerTxnRow): number =>
  document.tax && !document.items.some((line) => line.taxRate) ? billTaxRate(document) : taxRate;

/** The tax of a whole document in percent. Some are stored with its amount but without its rate. */
export function billTaxRate({ subtotal = 0, discount = 0, tax = 0, taxRate }: BillTax): number {
  const taxed = subtotal - discount;
  return taxRate || (taxed > 0 ? chargedPercent(tax, taxed) : 0);
}

/** The rates that a document names, for itself and in its rows. */
export const taxRatesIn = ({ taxRate = 0, items }: Taxed): number[] => [
  taxRate,
  ...items.map((line) => line.taxRate ?? 0),
];

/** Those by which a stored document is taxed. Where it names none, the sums tell it. */
export function taxRatesOf(stored: BillTax & Taxed): number[] {
  const named = taxRatesIn(stored).filter(Boolean);
  return named.length > 0 ? named : [billTaxRate(stored)];
}

type Taxed = Pick<LedgerTxnRow, 'taxRate'> & { items: readonly Pick<LedgerLine, 'taxRate'>[] };
type BillTax = Pick<LedgerTxnRow, 'subtotal' | 'discount' | 'tax' | 'taxRate'>;

/** The newest of the documents in which `lineOf` finds a line, with that line. */
function newestLine(documents: readonly LedgerTxnRow[], lineOf: (document: LedgerTxnRow) => MovedLine | undefined) {
  let newest: { document: LedgerTxnRow; line: MovedLine } | undefined;
  for (const document of documents) {
    const line = lineOf(document);
    if (line && (!newest || byDateThenNumber(document, newest.document) > 0)) newest = { document, line };
  }
  return newest;
}
