/** Quantities this close are the same: stock is a running sum of fractions, and each step leaves a little behind. */
export const QUANTITY_TOLERANCE = 1e-7;

/**
 * A stock without what its fractions left behind. One that no few decimals can tell, a third of a box, stays as it is.
 */
export function countedStock(stock: number): number {
  const rounded = Math.round(stock * 10_000) / 10_000 || 0;
  return Math.abs(stock - rounded) < QUANTITY_TOLERANCE ? rounded : stock;
}
