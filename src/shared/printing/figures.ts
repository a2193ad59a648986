import { costOf, costsAfterDiscount, roundToCents, withoutDust } from '../rules/amounts';
import type { PrintDoc, PrintDocItem } from './document';

export interface LineFigures {
  item: PrintDocItem;
  disc: number;
  taxable: number;
  tax: number;
  amount: number;
  /** The amount that the wholesale price took off; undefined when the line wasn't charged at it. */
  wholesaleSaving?: number;
}

/** The amounts that follow from a document's lines. */
export interface DocFigures {
  lines: LineFigures[];
  subTotal: number;
  discount: number;
  tax: number;
  qty: number;
  amount: number;
  wholesaleSavings: number;
  wholesaleTotal: number;
  grandTotal: number;
  /** Undefined when the document doesn't say what was paid. */
  received?: number;
  youSaved: number;
}

export function figuresOf({ items, total, roundOff, receivedRatio }: PrintDoc): DocFigures {
  const lines = linesOf(items);
  const sum = (of: (line: LineFigures) => number): number => withoutDust(lines.reduce((so, line) => so + of(line), 0));

  const subTotal = sum(({ item }) => costOf(item.qty, item.price));
  const discount = sum((line) => line.disc);
  const tax = sum((line) => line.tax);
  const rawTotal = withoutDust(subTotal - discount + tax);
  const grandTotal = total ?? (roundOff ? Math.round(rawTotal) : rawTotal);
  return {
    lines,
    // A payment has an amount and no lines.
    subTotal: lines.length > 0 ? subTotal : grandTotal,
    discount,
    tax,
    grandTotal,
    ...(receivedRatio !== undefined && { received: grandTotal * receivedRatio }),
    qty: sum(({ item }) => item.qty),
    amount: rawTotal,
    wholesaleSavings: sum((line) => line.wholesaleSaving ?? 0),
    wholesaleTotal: sum(({ wholesaleSaving, amount }) => (wholesaleSaving === undefined ? 0 : amount)),
    youSaved: withoutDust(sum(({ item }) => costOf(item.qty, item.mrp ?? item.price)) - subTotal + discount),
  };
}

/**
 * The lines of a document, which add up to its total as they are shown. If each was rounded by itself, those of a long bill
 * with 12.5 % off would come to some paisas more.
 */
function linesOf(items: readonly PrintDocItem[]): LineFigures[] {
  const costs = costsAfterDiscount(
    items.map(({ qty, price, discP }) => ({ amount: costOf(qty, price), discountPct: discP })),
  );
  const taxes = inWholePaisas();
  return items.map((item, place) => {
    const taxable = costs[place] ?? 0;
    const tax = taxes((taxable * item.taxP) / 100);
    const saving = item.qty * ((item.normalPrice ?? item.price) - item.price);
    return {
      item,
      disc: withoutDust(costOf(item.qty, item.price) - taxable),
      taxable,
      tax,
      amount: withoutDust(taxable + tax),
      ...(item.wholesale && { wholesaleSaving: Math.max(0, saving) }),
    };
  });
}

/** Takes one part after the other, and answers each in whole paisas, so that together they are the rounded sum. */
function inWholePaisas(): (part: number) => number {
  let exact = 0;
  return (part) => {
    const before = roundToCents(exact);
    exact += part;
    return withoutDust(roundToCents(exact) - before);
  };
}
