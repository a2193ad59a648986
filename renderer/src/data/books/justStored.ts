/** The record that was just stored: the newest like it, in case another window stored one at the same moment. */
export function newestOf<Row extends { id: number }>(
  rows: readonly Row[],
  isLike: (row: Row) => boolean,
): Row | undefined {
  const alike = rows.filter(isLike);
  let newest: Row | undefined;
  for (const row of alike.length > 0 ? alike : rows) if (!newest || row.id > newest.id) newest = row;
  return newest;
}
