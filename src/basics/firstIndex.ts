/** Where the rows begin for which `test` holds, in a list where it holds for all rows from some place on. */
export function firstIndex<Row>(rows: readonly Row[], test: (row: Row) => boolean): number {
  let low = 0;
  let high = rows.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    const row = rows[middle];
    if (row === undefined || test(row)) high = middle;
    else low = middle + 1;
  }
  return low;
}
