import type { TABLES } from './tables';

type Tables = typeof TABLES;

export type TableName = keyof Tables;

/** A stored row: `Row<'sales'>`. For a few columns, name them: `Pick<Row<'sales'>, 'id' | 'date'>`. */
export type Row<T extends TableName> = {
  -readonly [C in keyof Columns<T>]: `${T}.${C & string}` extends keyof Exceptions
    ? Exceptions[`${T}.${C & string}`]
    : Value<Columns<T>[C]>;
};

export type ColumnName<T extends TableName> = keyof Columns<T> & string;

/** Columns that hold more than their declared type says. */
interface Exceptions {
  // Tax rates of the settings have texts as ids.
  'sale_items.tax_rate_id': number | string | null;
}

/** A later migration may declare a column anew. */
type Columns<T extends TableName> = Omit<Tables[T]['columns'], keyof LaterColumns<Tables[T]>> & LaterColumns<Tables[T]>;

type LaterColumns<T> = T extends { later: infer L }
  ? Merge<{ [M in keyof L]: L[M] extends { columns: infer C } ? C : never }[keyof L]>
  : unknown;

/** The one type that has the members of every type in the union. */
type Merge<U> = (U extends unknown ? (one: U) => void : never) extends (all: infer I) => void ? I : never;

type Value<C> =
  | (C extends `TEXT${string}` ? string : number)
  | (C extends `${string}${'NOT NULL' | 'PRIMARY KEY'}${string}` ? never : null);
