import { Refusal } from '../endpoint';
import type { Books } from './books';

/** A till sends a hundred at most. More would keep the till that shares this thread waiting. */
const LONGEST_BATCH = 500;

export interface Batch<Result> {
  /** In the order of the records; null for one that was refused. */
  results: (Result | null)[];
  failed: { index: number; error: string }[];
}

export function listIn(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw new Refusal(422, 'The request holds no list of records.');
  if (value.length > LONGEST_BATCH) throw new Refusal(413, 'That is too much at once.');
  return value;
}

/** Takes each record of a request whole or not at all. One that is refused doesn't hold up the others. */
export function eachOf<Sent, Result>(books: Books, list: readonly Sent[], take: (sent: Sent) => Result): Batch<Result> {
  const failed: Batch<Result>['failed'] = [];
  const attempt = (sent: Sent, index: number): Result | null => {
    try {
      return books.atOnce(() => take(sent));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      failed.push({ index, error: error.message });
      return null;
    }
  };
  return { results: books.atOnce(() => list.map(attempt)), failed };
}

export const outcomeOf = ({ failed }: Batch<unknown>) => ({ success: failed.length === 0, message: failed[0]?.error });
