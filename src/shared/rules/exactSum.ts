/** Two whole numbers below this add up without rounding. */
const EXACT_UP_TO = 2 ** 52;

/**
 * A sum that comes to the same in whatever order amounts were added and taken out again, which plain sums of fractions
 * don't. It counts whole millionths, or smaller parts if so told.
 */
export class ExactSum {
  private parts = 0;
  private overflow = 0n;

  constructor(private readonly partsOfOne = 1e6) {}

  add(amount: number, times: 1 | -1 = 1): void {
    const parts = times * Math.sign(amount) * Math.round(Math.abs(amount) * this.partsOfOne);
    if (Math.abs(parts) < EXACT_UP_TO && Math.abs(this.parts) < EXACT_UP_TO) {
      this.parts += parts;
    } else if (Number.isFinite(parts)) {
      this.overflow += BigInt(this.parts) + BigInt(parts);
      this.parts = 0;
    }
  }

  get value(): number {
    return Number(this.overflow + BigInt(this.parts)) / this.partsOfOne;
  }
}

/** The sum of the rows' amounts, without the rounding errors of plain addition. */
export function sumBy<Row>(rows: Iterable<Row>, amountOf: (row: Row) => number): number {
  const sum = new ExactSum();
  for (const row of rows) sum.add(amountOf(row));
  return sum.value;
}
