import { isPlainObject } from '#shared/settings/merge';
import type { Books, Fields, KindName, ListName, Row } from './books';

/** The fields that hold ids, and of which kind. */
export type References = Readonly<Record<string, KindName>>;

/** How the records of one kind differ from all others. */
export interface Kind {
  name: KindName;
  /** Without these no till could store the record. */
  needs: readonly string[];
  references?: References;
  /**
   * The field in which a document's lines are sent, and values for columns that no till sends but a till's table
   * requires. Tills get the lines as `items`.
   */
  lines?: { sentAs: string; defaults?: Fields };
  /**
   * A field whose value must be unique. A taken one gets a suffix. A `name` loses it again when its holder gives the
   * name up; the `number` of a document keeps it.
   */
  unique?: {
    field: string;
    as: 'name' | 'number';
    inAnyCase?: boolean;
    /** Whether another record has the value in a further field. */
    isTaken?(books: Books, text: string, ownId: number): boolean;
  };
  /** The record that a create means too, because two tills have each made the same thing. */
  twin?(books: Books, sent: Fields): Row | undefined;
  /** What else a record takes over from its twin, which otherwise only fills in fields that are empty. */
  joined?(books: Books, held: Row, sent: Fields): Fields;
  /**
   * Two tills' edits of a record both hold if they changed other fields. Those in one of these groups only make sense
   * together, so the later edit of any of them holds for all.
   */
  together?: readonly (readonly string[])[];
  /** The deletion feed doesn't list records of this kind. A till finds that a deleted one is missing in the list. */
  outsideFeed?: boolean;
  /** Which list holds a record, when it isn't the one named like the kind. */
  listOf?(fields: Fields): ListName | null;
  /** Completes a row that has just taken the fields that were sent. */
  complete?(row: Row, arrival: Arrival): Row;
  /** Adds what the record moves to other records, such as stock and balances, or takes it back. */
  book?(books: Books, row: Row, sign: 1 | -1): void;
  /** Runs after the record was stored and booked. */
  stored?(row: Row, arrival: Arrival): void;
  /** Whether other records need this one, so that it can't be deleted. */
  isNeeded?(books: Books, row: Row): boolean;
  /** Runs after the record was deleted. */
  removed?(books: Books, row: Row): void;
  /** Runs after another record has taken the place of a deleted one. */
  replaced?(books: Books, before: Row, row: Row): void;
  /** Computed fields that tills get with the record. */
  show?(books: Books, row: Row): Fields;
}

/** A record that was sent and is about to be stored. */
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
