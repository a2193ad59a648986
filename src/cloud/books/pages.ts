import { num } from '#shared/records/values';
import type { CloudCall, Endpoint } from '../endpoint';
import type { CloudStore } from '../store';
import { booksOf, type Books, type Fields, type ListName, type Row } from './books';

const USUAL_PAGE = 100;
const LONGEST_PAGE = 500;

/** One list that tills pull. */
interface List {
  path: string;
  list: ListName;
  /** Under which its rows stand in the answer. */
  key: string;
  show(books: Books, row: Row): Fields;
}

export const listEndpoint = ({ path, list, key, show }: List): Endpoint => ({
  method: 'GET',
  path,
  needsAccount: true,
  run(call) {
    const books = booksOf(call);
    const { rows, totalPages } = pageOf(call, books, list);
    return pageAnswer(
      key,
      rows.map((row) => show(books, row)),
      totalPages,
    );
  },
});

/** Some lists are known to have their number of pages at the top, others beneath `pagination`. */
export const pageAnswer = (key: string, rows: Fields[], total_pages = 1) => ({
  success: true,
  [key]: rows,
  total_pages,
  pagination: { total_pages },
});

/** Where the latest page of a list ended, for each till. The next page goes on from there. */
interface Bookmark {
  /** The query of the next page. */
  next: string;
  stamp: string;
}

const bookmarks = new WeakMap<CloudStore, Map<string, Bookmark>>();

/**
 * Each page goes on after the last row of the page before. With an offset, later pages would take longer, and a row
 * would be missed when one of an earlier page gets a new stamp or is deleted meanwhile. Counting all pages would take
 * long too, so `totalPages` only says whether one more follows.
 */
function pageOf({ store, query, caller }: CloudCall, books: Books, list: ListName) {
  const since = query.get('since') ?? '';
  if (!query.has('page') && !query.has('limit')) return { rows: books.listed(list, since), totalPages: 1 };
  const page = wholeNumber(query.get('page'), 1, 1_000_000);
  const limit = wholeNumber(query.get('limit'), USUAL_PAGE, LONGEST_PAGE);

  const marks = bookmarks.get(store) ?? new Map<string, Bookmark>();
  bookmarks.set(store, marks);
  const reader = `${list} ${caller}`;
  const request = (number: number) => `${number} ${limit} ${since}`;
  const mark = marks.get(reader);
  const found =
    mark?.next === request(page)
      ? books.listed(list, mark.stamp, limit + 1)
      : books.listed(list, since, limit + 1, (page - 1) * limit);

  const last = found.length > limit ? found[limit - 1] : undefined;
  if (last) marks.set(reader, { next: request(page + 1), stamp: last.stamp });
  else marks.delete(reader);
  return { rows: found.slice(0, limit), totalPages: last ? page + 1 : page };
}

const wholeNumber = (asked: string | null, usual: number, most: number): number =>
  Math.min(most, Math.max(1, Math.floor(num(asked) || usual)));
