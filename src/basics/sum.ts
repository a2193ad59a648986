/** What numbers add up to. Many amounts of money add up without rounding errors in `sumBy` of `#shared/rules/exactSum`. */
export const sum = (numbers: readonly number[]): number => numbers.reduce((all, number) => all + number, 0);
