import { currentBalanceOf, currentOpenOf, type OwedDoc } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { openBalance } from '#shared/rules/balances';
import type { DocKind } from '#shared/rules/documentKinds';

/**
 * What a party owes now, for its receipt; on the papers of purchases, what the shop owes it. Reading it takes all
 * of the party's documents, so it is read only if the receipt shows it. If that fails, the receipt is printed without it.
 */
export async function printedBalanceOf(
  partyId: number,
  { kind, isSale }: Pick<DocKind, 'kind' | 'isSale'>,
): Promise<number | undefined> {
  const { pr_currentBal, pr_balance } = getSettings().checks;
  if (!(kind === 'payment' ? pr_balance : pr_currentBal)) return undefined;
  const owed = await currentBalanceOf(partyId).catch(() => undefined);
  return owed && !isSale ? -owed : owed;
}

/** What is open on a stored bill, for its paper. If that can't be read, what wasn't paid with the bill. */
export async function printedOpenOf(bill: OwedDoc): Promise<number> {
  const { pr_received, pr_balance } = getSettings().checks;
  const unpaid = openBalance(bill.total, bill.paid);
  return pr_received || pr_balance ? currentOpenOf(bill).catch(() => unpaid) : unpaid;
}
