import { costOf, roundToCents, withoutDust } from '../rules/amounts';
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
  const lines = items.map(lineFigures);
  const sum = (of: (line: LineFigures) => number): number => withoutDust(lines.reduce((so, line) => so + of(line), 0));

  const subTotal = sum(({ item }) => costOf(item.qty, item.price));
  const discount = roundToCents(sum((line) => line.disc));
  const tax = roundToCents(sum((line) => line.tax));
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
    // Rounded like the sums beside it. The lines' own amounts can add up to a paisa more or less.
    amount: rawTotal,
    wholesaleSavings: sum((line) => line.wholesaleSaving ?? 0),
    wholesaleTotal: sum(({ wholesaleSaving, amount }) => (wholesaleSaving === undefined ? 0 : amount)),
    youSaved: withoutDust(sum(({ item }) => costOf(item.qty, item.mrp ?? item.price)) - subTotal + discount),
  };
}

/** Tax is charged on the discounted amount. */
function lineFigures(item: PrintDocItem): LineFigures {
  const gross = costOf(item.qty, item.price);
  const disc = (gross * item.discP) / 100;
  const taxable = gross - disc;
  const tax = (taxable * item.taxP) / 100;
  const saving = item.qty * ((item.normalPrice ?? item.price) - item.price);
  return {
    item,
    disc,
    taxable,
    tax,
    amount: taxable + tax,
    ...(item.wholesale && { wholesaleSaving: Math.max(0, saving) }),
  };
}
