import type { LedgerDraft, LedgerLine, NonLedgerDraft } from '../records/documents';
import type { ItemRow } from '../records/items';
import { num } from '../records/values';
import type { TaxRate } from '../settings/settings';
import { balanceOrNothing } from './balances';
import { chargedPercent, costOf, costsAfterDiscount, roundOff, roundToCents, withoutDust } from './amounts';
import { isPayment, isReturn } from './documentKinds';
import { discountProblem } from './typedFigures';
import { piecesOn, wholesaleUnitPrice, type EntryRow } from './billRows';

/** Finds an item by its id. */
type ItemOf = (id: number | null) => ItemRow | undefined;

/** The rules by which a bill is charged. A new object makes `billFigures` work out all rows again. */
export interface BillRules {
  /** Each row has its own discount, and the bill none. */
  itemWiseDiscount: boolean;
  /** Each row has its own tax, and the bill none. */
  itemWiseTax: boolean;
  taxRates: readonly TaxRate[];
  /** The bill's own tax, in percent. */
  taxRate: number;
  /** The shop buys, or takes back what was sold at another price, so today's wholesale prices don't count. */
  hasNoWholesale?: boolean;
}

export interface Bill<Row extends EntryRow> {
  rows: readonly Row[];
  discountPct: string;
  /** The discount of a stored bill, of which `discountPct` shows four decimals. It holds until one is typed. */
  exactDiscountPct?: number;
  received: string;
  roundOff: boolean;
}

/** The figures of one row. They stay the same object while nothing that they depend on changes. */
export interface RowFigures<Row extends EntryRow = EntryRow> {
  row: Row;
  item: ItemRow | undefined;
  qty: number;
  /** The price charged for one unit: the wholesale price where it applies, else the row's price. */
  rowUnitPrice: number;
  amount: number;
  /** Whether the wholesale price applies. */
  isWholesale: boolean;
  /** The row's own discount; 0 unless rows have their own. */
  rowDiscountPct: number;
  rowDiscountAmt: number;
  /** The row's own tax; 0 unless rows have their own. */
  rowTaxRate: number;
}

/** Amounts are in rupees and whole paisas, as nobody can pay less; only `grandTotal` follows the bill's round-off. */
export interface BillFigures<Row extends EntryRow = EntryRow> {
  rules: BillRules;
  billDiscountPct: number;
  /** One for each row, in their order. */
  rows: readonly RowFigures<Row>[];
  subtotal: number;
  wholesaleSavings: number;
  discountRs: number;
  taxRate: number;
  taxRs: number;
  grandTotal: number;
  /** Below 0 when more was received than the total. */
  balance: number;
  /** Each row in its own unit: a box counts 1. */
  totalQty: number;
}

/** Works out a bill. With `previous` only rows that changed are worked out again. Leave it out for changed items. */
export function billFigures<Row extends EntryRow>(
  bill: Bill<Row>,
  rules: BillRules,
  itemOf: ItemOf,
  previous?: BillFigures<Row>,
): BillFigures<Row> {
  const billDiscountPct = rules.itemWiseDiscount ? 0 : (bill.exactDiscountPct ?? percentOf(bill.discountPct));
  const known = previous?.rules === rules ? previous.rows : [];
  const pieces = piecesOn(bill.rows);
  const rows = bill.rows.map((row, place) => {
    const before = known[place]?.row === row ? known[place] : undefined;
    const item = before ? before.item : itemOf(row.itemId);
    const wholesalePrice = rules.hasNoWholesale ? undefined : wholesaleUnitPrice(row, item, pieces);
    return before?.isWholesale === (wholesalePrice !== undefined)
      ? before
      : rowFigures(row, item, wholesalePrice, rules);
  });

  let subtotal = 0;
  let wholesaleSavings = 0;
  let rowDiscounts = 0;
  let totalQty = 0;
  for (const row of rows) {
    subtotal += row.amount;
    wholesaleSavings += wholesaleSavingsOf(row);
    rowDiscounts += row.rowDiscountAmt;
    totalQty += row.qty;
  }
  subtotal = withoutDust(subtotal);
  const discountRs = roundToCents(rules.itemWiseDiscount ? rowDiscounts : (subtotal * billDiscountPct) / 100);
  const taxed = subtotal - discountRs;
  const tax = rules.itemWiseTax
    ? rowTaxesOf({ rows, billDiscountPct }).reduce((sum, rowTax) => sum + rowTax, 0)
    : (taxed * rules.taxRate) / 100;
  const taxRs = roundToCents(tax);
  const grandTotal = roundOff(roundToCents(subtotal - discountRs + taxRs), bill.roundOff);
  return {
    rules,
    billDiscountPct,
    rows,
    subtotal,
    wholesaleSavings,
    discountRs,
    // Rows that are taxed differently have one rate together.
    taxRate: rules.itemWiseTax && tax ? withoutDust((tax * 100) / taxed) : rules.taxRate,
    taxRs,
    grandTotal,
    totalQty,
    balance: balanceOf(grandTotal, bill.received),
  };
}

/**
 * Each row's own tax, on what it costs after its discount or its part of the bill's. It is kept out of the row's figures, which
 * would otherwise change, and draw all rows again, at each key typed into the bill's discount.
 */
export function rowTaxesOf({ rows, billDiscountPct }: Pick<BillFigures, 'rows' | 'billDiscountPct'>): number[] {
  const costs = costsAfterDiscount(
    rows.map(({ amount, rowDiscountPct }) => ({ amount, discountPct: rowDiscountPct + billDiscountPct })),
  );
  return rows.map(({ rowTaxRate }, place) => ((costs[place] ?? 0) * rowTaxRate) / 100);
}

/** The amount that the wholesale price takes off a row. */
export const wholesaleSavingsOf = ({ row, qty, amount }: RowFigures): number =>
  Math.max(0, withoutDust(costOf(qty, num(row.price)) - amount));

/** The unpaid rest of a total after a typed amount. */
export const balanceOf = (total: number, received: string): number => balanceOrNothing(total - num(received));

function rowFigures<Row extends EntryRow>(
  row: Row,
  item: ItemRow | undefined,
  wholesalePrice: number | undefined,
  rules: BillRules,
): RowFigures<Row> {
  const qty = num(row.qty);
  const rowUnitPrice = wholesalePrice ?? num(row.price);
  const amount = costOf(qty, rowUnitPrice);
  const rowDiscountPct = rules.itemWiseDiscount ? percentOf(row.discountPct) : 0;
  const rowTaxRate = rules.itemWiseTax ? (row.taxRate ?? rateOf(row.taxId, rules.taxRates)) : 0;
  return {
    row,
    item,
    qty,
    rowUnitPrice,
    amount,
    rowDiscountPct,
    rowTaxRate,
    isWholesale: wholesalePrice !== undefined,
    rowDiscountAmt: (amount * rowDiscountPct) / 100,
  };
}

/** Whether the total of a document follows from its lines, its discount and its tax. A payment has no lines. */
export function addsUp(
  { docKey, items, total, subtotal, discount = 0, tax = 0 }: LedgerDraft | NonLedgerDraft,
  isOffered: boolean,
): boolean {
  if (isPayment(docKey)) return true;
  let worth = 0;
  let rounded = 0.01;
  for (const { qty, price } of items) {
    const amount = costOf(qty, price);
    worth += amount;
    // In offers of earlier versions the price of a piece is rounded: to paisas, and by one per cent at most.
    if (isOffered) rounded += 0.01 + Math.min(qty * 0.005, amount / 100);
  }
  const sum = subtotal ?? total;
  // By a discount beyond the bill, any tax could stand on it.
  if (discount > sum) return false;
  const due = withoutDust(sum - discount + tax);
  // The total may be in whole rupees.
  const isDue = isOffered
    ? Math.abs(due - total) < 0.505
    : [due, roundOff(due, true)].some((one) => Math.abs(one - total) < 0.015);
  return Math.abs(sum - worth) <= rounded && isDue;
}

/** Whether a row's discount is what its percentage gives, and its tax no more. */
export function isChargedByItself(line: LedgerLine): boolean {
  const { qty, price, discountPct = 0, discountAmt = 0, taxRate = 0, taxAmt = 0 } = line;
  const amount = costOf(qty, price);
  const discount = (amount * discountPct) / 100;
  return (
    Math.abs(discountAmt - discount) <= 0.01 &&
    // Where a row is worth less than nothing, another has earned any sum.
    discountAmt <= Math.max(amount, discount) &&
    // What a row costs after its discount is rounded.
    taxAmt <= ((amount + 0.01) * taxRate) / 100
  );
}

/**
 * Whether the discounts and taxes of a document are what its percentages give, and add up where its rows have their own. Only a
 * return also names a tax of the whole, which is that of its rows together.
 */
export function isChargedAsSaid(draft: LedgerDraft | NonLedgerDraft): boolean {
  const { docKey, items, total, subtotal = total, discount = 0, tax = 0, taxRate = 0 } = draft;
  const haveOwn = (what: 'discountPct' | 'taxRate'): boolean => items.some((line) => line[what] !== undefined);
  const ofBill = haveOwn('discountPct') || !discount ? 0 : chargedPercent(discount, subtotal);
  const costs = costsAfterDiscount(
    items.map(({ qty, price, discountPct = 0 }) => ({ amount: costOf(qty, price), discountPct: discountPct + ofBill })),
  );
  const sum = { discount: 0, tax: 0 };
  for (const [place, line] of items.entries()) {
    const { discountAmt = 0, taxRate: rate = 0, taxAmt = 0 } = line;
    const ownTax = ((costs[place] ?? 0) * rate) / 100;
    if (!isChargedByItself(line) || Math.abs(taxAmt - ownTax) > 0.02) return false;
    sum.discount += discountAmt;
    // A bill of two thousand rows could leave out two paisas in each.
    sum.tax += ownTax;
  }
  // From parts of a paisa, a small bill could make any rate.
  if ([subtotal, discount, tax, total].some((amount) => roundToCents(amount) !== amount)) return false;
  const ofWhole = ((subtotal - discount) * taxRate) / 100;
  const isOfRows =
    isReturn(docKey) && Math.abs(ofWhole - tax) < 0.02 && items.every((line) => line.taxRate !== undefined);
  if (haveOwn('taxRate') && taxRate !== 0 && !isOfRows) return false;
  const owed = haveOwn('taxRate') ? sum.tax : ofWhole;
  // Without a rate there is no tax. From the paisa of a smaller bill, any rate could be worked out.
  if (owed === 0 && tax !== 0) return false;
  return Math.abs(owed - tax) < 0.02 && (!haveOwn('discountPct') || Math.abs(sum.discount - discount) < 0.02);
}

/** The rate of a tax by its id, in percent; 0 for "none" and for one that is gone. */
export const rateOf = (taxId: string, taxRates: readonly TaxRate[]): number =>
  taxRates.find(({ id }) => id === taxId)?.rate ?? 0;

/** A typed discount. One that can't be meant takes nothing off: the bill can't be saved with it. */
const percentOf = (text: string): number => (discountProblem(text) ? 0 : Math.max(0, num(text)));
