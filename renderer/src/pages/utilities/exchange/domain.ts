import { useFromBooks, type Followed } from '#data/books';
import { moneyColumn } from '#forms/lists/columns';
import { useListRows, type GridRow, type GridRows, type ListColumn } from '#kit';
import type { ErpDomain } from '#shared/erp/snapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { withoutDust } from '#shared/rules/amounts';

/** A kind of record that can be imported from a spreadsheet and exported to one. */
export interface ImportExportDomain extends ExportedList {
  key: string;
  label: string;
  /** What one record is called: "product". */
  noun: string;
  dbColumns: readonly ImportColumn[];
  /** Puts the rows together that are about one record. */
  gather: (rows: readonly ListRow[]) => readonly (readonly ListRow[])[];
  /** Finds out what importing one record would do to the present books, and writes nothing. May throw a `Refusal`. */
  plan: (rows: readonly ListRow[]) => Planned;
}

export interface ImportColumn {
  key: string;
  label: string;
  required?: true;
  /**
   * Without it, everything would sell or cost nothing, or nobody owe anything. So where a heading without a field has such a
   * word, the user says which one it is, or that none is.
   */
  askedBy?: RegExp;
  /** Fields from which this one follows, so that a list needs only one of them. */
  orElse?: readonly string[];
  /**
   * Other headings that mean this field, the clearest first, with commas between them. Where the label is among them, its
   * place counts.
   */
  alsoCalled?: string;
  /** The words by which a column shows that it is this field, whatever its heading. */
  words?: Pick<RegExp, 'test'>;
  /** Whether its cells are figures or words, where others have its heading: below "Paid" stands 500, or "cash". */
  holds?: 'figures' | 'words';
  /** Its heading may say which unit it is for, as "Sale Rate / Dzn" and "Stock (Dzn)" do. "Qty / Ctn" is no stock, but a size. */
  namesUnit?: 'price' | 'quantity';
  /** A field that lists have in another form, and that an empty list for filling in leaves out. */
  isExtra?: true;
}

/** The text of each field by the key of its column, empty where there is none. */
export type Cells = Readonly<Partial<Record<string, string>>>;

/** Stands for the heading of a group. No column has a blank one. */
export const OF_GROUP = ' ';

export interface ListRow {
  /** The line of the file that it is, as a spreadsheet program counts them. */
  number: number;
  cells: Cells;
  /** What it says in columns that feed no field, by their headings, with the heading of the group that it stands in. */
  others?: Cells;
  /** What it says behind the last column with a heading. */
  beyond?: string;
  /** Why it isn't imported. */
  leftOut?: string;
  /** The id of its record where its name alone doesn't tell that, as other rows have it too; 0 for a new record. */
  about?: number;
}

/** What an import makes of the rows about one record. */
export interface Planned {
  /** 'keep' when the books say the same already. */
  action: 'create' | 'update' | 'keep';
  name: string;
  /** The record as it will be stored, in the words of its page. Only a few of a long list are read. */
  text: () => string;
  /** What looks wrong about it, such as a price below the cost. It is imported nevertheless. */
  odd?: string | false;
  /** Records that it names and that have to be stored first. */
  needs?: readonly ErpWriteOp[];
  /** A single one, so that nothing is stored by half; none for 'keep'. */
  write?: ErpWriteOp;
  /** What the record changes beside itself. */
  moves?: Moves;
  /** Rows about it that aren't imported. */
  leftOut?: readonly LeftOut[];
  /** Codes or numbers that no other record may have. */
  codes?: readonly string[];
}

export interface LeftOut {
  row: number;
  why: string;
}

/** Amounts by which an import changes what the shop has, is owed, and owes. */
export interface Moves {
  stock?: number;
  cash?: number;
  bank?: number;
  toReceive?: number;
  toPay?: number;
}

/** Why a row that sums up others isn't imported. */
export const A_TOTAL = 'it is a total of other rows';

/** Says why rows can't be imported: all of a record for one reason, or each for its own. */
export class Refusal extends Error {
  constructor(
    message?: string,
    readonly leftOut?: readonly LeftOut[],
  ) {
    super(message);
  }
}

/** The part of a domain that exports its records. */
interface ExportedList {
  exportColumns: readonly ListColumn<never>[];
  exportRows: () => GridRow[];
  /** The same rows for a page. They follow the books, and only those in view are made. */
  useExportRows: () => { rows: GridRows; all: () => readonly GridRow[] };
}

/** An amount with all its decimals. Screens round it off, and it would come back rounded. */
export const exactColumn = <T>(
  key: string,
  label: string,
  amountOf: (record: T) => number | undefined,
): ListColumn<T> => ({
  ...moneyColumn(key, label, undefined, amountOf),
  value(record) {
    const amount = amountOf(record);
    return amount === undefined ? '' : `${amount < 0 ? '-' : ''}Rs ${exact.format(Math.abs(withoutDust(amount)))}`;
  },
});
const exact = new Intl.NumberFormat('en-US', { maximumFractionDigits: 12 });

interface Exported<T> {
  columns: readonly ListColumn<T>[];
  records: () => readonly T[];
  domain: ErpDomain;
  /** Other lists of the books that the columns read. */
  beside?: readonly Followed[];
}

type WithId = Pick<GridRow, 'id'>;

export function exported<T extends WithId>({ columns, records, domain, beside = [] }: Exported<T>): ExportedList {
  return {
    exportColumns: columns,
    exportRows: () =>
      records().map((record) => ({
        id: record.id,
        cells: Object.fromEntries(columns.map(({ key, value }) => [key, value(record)])),
      })),
    useExportRows: () => {
      const table = useFromBooks(() => ({ columns, id: (record: T) => record.id }), [], domain, ...beside);
      const rows = useListRows(
        useFromBooks(() => [...records()], [], domain),
        table,
      );
      return { rows, all: rows.all };
    },
  };
}
