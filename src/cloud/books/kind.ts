import { isPlainObject } from '#shared/settings/merge';
import type { Books, Fields, KindName, ListName, Row } from './books';

/** The fields that hold ids, and of which kind. */
export type References = Readonly<Record<string, KindName>>;

/** What sets the records of one kind apart from all others. */
export interface Kind {
  name: KindName;
  /** Without these no till could store the record. */
  needs: readonly string[];
  references?: References;
  /** Where its lines go up, and what a till's table asks of a line that none sends. They come down as `items`. */
  lines?: { sentAs: string; defaults?: Fields };
  /**
   * A field that no two share. A create with a taken one is either the `same` record, made on two tills, or another,
   * which gets a `suffix`. An update with a taken one always gets that.
   */
  unique?: { field: string; whenTaken: 'same' | 'suffix'; inAnyCase?: boolean };
  /** The feed doesn't speak of it: a till misses a deleted one in its list. */
  outsideFeed?: boolean;
  /** Which list it stands in, where that isn't the one of its name. */
  listOf?(fields: Fields): ListName | null;
  /** Completes a row that has just taken the fields that were sent. */
  complete?(row: Row, arrival: Arrival): Row;
  /** Books what the record moves in other records, or takes that back. */
  book?(books: Books, row: Row, sign: 1 | -1): void;
  /** Follows once it is stored and booked. */
  stored?(row: Row, arrival: Arrival): void;
  /** Follows once it is deleted. */
  removed?(books: Books, row: Row): void;
  /** The computed fields that come down with it. */
  show?(books: Books, row: Row): Fields;
}

/** A record on its way into the books. */
export interface Arrival {
  books: Books;
  sent: Fields;
  /** The row as it was; none for a create. */
  before: Row | undefined;
}

export const LINE_REFERENCES: References = { product_id: 'products', product_unit_id: 'units' };

/** The records in a field that holds a list of them. */
export const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isPlainObject) : []);

export const linesOf = (row: Row): Fields[] => recordsIn(row.fields.items);

export const withFields = (row: Row, fields: Fields): Row => ({ ...row, fields: { ...row.fields, ...fields } });
