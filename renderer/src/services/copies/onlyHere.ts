import { openLocalBooks } from '#data/books/localBooks';
import { isMoreThanADay, type MissingCopy } from '#shared/backup/copies';

const WAY =
  'The shop’s account gets items and parties, but no sales: they are gone when the browser’s data is cleared. Save them under Utilities ▸ Export Data, or sell with TAVO on the shop’s computer.';

/** Without a host nobody makes a copy of the sales. */
export async function findSalesOnlyHere(): Promise<MissingCopy | null> {
  const { executor } = await openLocalBooks();
  return (await isMoreThanADay(null, executor, Date.now())) ? { since: null, way: WAY } : null;
}
