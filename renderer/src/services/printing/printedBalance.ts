import { currentBalanceOf, currentOpenOf, type OwedDoc } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';

/**
 * What a party owes now, for its receipt. Reading it takes all of the party's documents, so it is read only if the
 * receipt shows it. If that fails, the answer is null, and the receipt is printed without it.
 */
export async function printedBalanceOf(partyId: number): Promise<number | null | undefined> {
  if (!getSettings().checks.pr_currentBal) return undefined;
  return currentBalanceOf(partyId).catch(() => null);
}

/**
 * What is still open on a stored bill, for its paper. That takes all of the party's documents too. If it can't be read, the
 * paper says what wasn't paid with the bill.
 */
export async function printedOpenOf(bill: OwedDoc): Promise<number> {
  const { pr_received, pr_balance } = getSettings().checks;
  return pr_received || pr_balance ? currentOpenOf(bill).catch(() => bill.onCredit) : bill.onCredit;
}
