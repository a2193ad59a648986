/*
 * Answers, for a page without a host, null or a finding whose `since` is null, which the notice
 * words as no copy at all.
 */
import { openLocalBooks } from '#data/books/localBooks';
import { isMoreThanADay, type MissingCopy } from '#shared/backup/copies';

const WAY =
  'Sales never leave it, as the shop’s account only gets items and parties. Save them under Utilities ▸ Export Data, or sell with TAVO on the shop’s computer.';

/** Without a host nobody makes a copy of the sales. */
export async function findSalesOnlyHere(): Promise<MissingCopy | null> {
  const { executor } = await openLocalBooks();
  return (await isMoreThanADay(null, executor, Date.now())) ? { since: null, way: WAY } : null;
}
