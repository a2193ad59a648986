import type { ScreenSettings, TaxRate } from '#shared/settings/settings';

type TaxLists = Pick<ScreenSettings, 'taxRates' | 'taxGroups'>;

/** The rates of a group in the order in which they were ticked. Deleted rates are left out. */
export const membersOf = (rateIds: readonly string[], rates: readonly TaxRate[]): TaxRate[] =>
  rateIds.flatMap((id) => rates.find((rate) => rate.id === id) ?? []);

export function combinedRate(rateIds: readonly string[], rates: readonly TaxRate[]): number {
  const sum = membersOf(rateIds, rates).reduce((total, { rate }) => total + (rate || 0), 0);
  // Rounds off the error of binary fractions: 0.1 + 0.2 gives 0.3.
  return Number(sum.toPrecision(12));
}

export const withoutRate = ({ taxRates, taxGroups }: TaxLists, id: string): TaxLists => ({
  taxRates: taxRates.filter((rate) => rate.id !== id),
  taxGroups: taxGroups.map((group) => ({ ...group, rateIds: group.rateIds.filter((member) => member !== id) })),
});
