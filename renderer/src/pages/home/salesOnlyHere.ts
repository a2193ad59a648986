/*
 * Opens the local books, lets isMoreThanADay judge them against the present moment, and answers
 * with a notice whose since is null and whose way is the fixed text, or with null.
 */
import { openLocalBooks } from '#data/books/localBooks';
import { isMoreThanADay, type MissingCopy } from '#shared/backup/copies';

const WAY =
  'Sales never leave it, as the shop’s account only gets items and parties. For whole copies, sell with TAVO on the shop’s computer. Until then, save lists of them under Utilities ▸ Export Data: those are no whole copy, so this notice stays.';

/** Without a host nobody makes a copy of the sales. */
export async function findSalesOnlyHere(): Promise<MissingCopy | null> {
  const { executor } = await openLocalBooks();
  return (await isMoreThanADay(null, executor, Date.now())) ? { since: null, way: WAY } : null;
}
