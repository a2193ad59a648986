import { firstIndex } from '#basics/firstIndex';

/** Rows in an order of their own. They are sorted when first read: quicker than placing each row of a load. */
export class SortedRows<Row> {
  private readonly rows: Row[] = [];
  private isSorted = false;
  private readonly compare: (one: Row, other: Row) => number;

  constructor(compare: (one: Row, other: Row) => number) {
    this.compare = compare;
  }

  all(): readonly Row[] {
    if (!this.isSorted) this.rows.sort(this.compare);
    this.isSorted = true;
    return this.rows;
  }

  add(row: Row): void {
    const { rows, isSorted, compare } = this;
    rows.splice(isSorted ? firstIndex(rows, (one) => compare(one, row) > 0) : rows.length, 0, row);
  }

  /** Looks from the end, as what changes is mostly new. */
  remove(isGone: (row: Row) => boolean): void {
    const place = this.rows.findLastIndex(isGone);
    if (place >= 0) this.rows.splice(place, 1);
  }
}
