/*
 * Boils a document down to what one item contributed to it: quantity, unit, batches and the amount
 * after discount and tax. The report builder relies on the line builder for its single row, and
 * uses that row's amount as the total as well.
 */
import { sum } from '#basics/sum';
import { getItemById, getUnitShort, lineAsSold, listedNameOf, partyNameOf, toBaseQty } from '#data/books';
import type { GenericDoc } from '#services/printing';
import type { LedgerTxnRow } from '#shared/records/documents';
import { costOf, withoutDust } from '#shared/rules/amounts';
import { billTaxRate } from '#shared/rules/prices';

/** An item's part of one document. */
interface ItemLine {
  /** In the unit that was sold, or in the item's base unit when the lines have different units. */
  qty: number;
  unit: string;
  /** After discount and tax. */
  amount: number;
  batch: string;
}

export function itemLineForTxn(txn: LedgerTxnRow, itemId: number): ItemLine {
  const { subtotal = 0, discount = 0 } = txn;
  const taxRate = billTaxRate(txn);
  const item = getItemById(itemId);
  const lines = txn.items.filter((line) => line.itemId === itemId);
  const sold = lines.map(lineAsSold);
  const isMixed = sold.some(({ unit }) => unit !== sold[0]?.unit);
  const qty = isMixed ? lines.map((line) => toBaseQty(item, line)) : sold.map((line) => line.qty);
  // Turns the document's discount into a percentage that can be spread over its lines: 50 off a
  // subtotal of 1000 gives 5. A subtotal of 0 gives 0, which avoids dividing by zero.
  const discountPct = subtotal > 0 ? (discount * 100) / subtotal : 0;
  let amount = 0;
  for (const line of lines) {
    const gross = costOf(line.qty, line.price);
    // A line's own percentages win even when they are 0, because ?? falls back only on null or
    // undefined. Tax is charged after the discount: 200 less 10% is 180, and 5% tax makes 189.
    amount += (gross - (gross * (line.discountPct ?? discountPct)) / 100) * (1 + (line.taxRate ?? taxRate) / 100);
  }
  const batches = new Set(lines.map(({ batchNo }) => batchNo).filter(Boolean));
  return {
    qty: withoutDust(sum(qty)),
    unit: isMixed ? getUnitShort(item?.unitId) : (sold[0]?.unit ?? ''),
    amount,
    batch: [...batches].join(', '),
  };
}

/** The item's part of a document, to print. */
export function itemReportOf(txn: LedgerTxnRow, itemId: number): GenericDoc {
  const name = listedNameOf(itemId);
  const line = itemLineForTxn(txn, itemId);
  return {
    docLabel: 'Item Report',
    party: partyNameOf(txn) || name,
    number: txn.ref,
    date: txn.date,
    items: [{ name, ...line }],
    total: line.amount,
  };
}
