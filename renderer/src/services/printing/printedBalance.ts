import { currentBalanceOf } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';

/**
 * What a party owes now, for its receipt. Reading it takes all of the party's documents, so it is read only if the
 * receipt shows it. If that fails, the answer is null, and the receipt is printed without it.
 */
export async function printedBalanceOf(partyId: number): Promise<number | null | undefined> {
  if (!getSettings().checks.pr_currentBal) return undefined;
  return currentBalanceOf(partyId).catch(() => null);
}
