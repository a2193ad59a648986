/** Quantities this close count as equal: stock is a running sum of fractions, and each step adds a rounding error. */
export const QUANTITY_TOLERANCE = 1e-7;

/** A stock without its rounding errors: to four decimals, unless it has more by right, such as a third of a box. */
export function countedStock(stock: number): number {
  const rounded = Math.round(stock * 10_000) / 10_000 || 0;
  return Math.abs(stock - rounded) < QUANTITY_TOLERANCE ? rounded : stock;
}
