import { currentBalanceOf, currentOpenOf, type OwedDoc } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { balanceOrNothing, openBalance } from '#shared/rules/balances';
import { isReturn, type DocKind } from '#shared/rules/documentKinds';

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

/** How much of a stored bill the party's account has paid, for its paper. Nothing, if that can't be read. */
export async function paidByAccount(bill: OwedDoc): Promise<number> {
  const { pr_received, pr_balance } = getSettings().checks;
  const unpaid = openBalance(bill.total, bill.paid);
  if (unpaid === 0 || isReturn(bill.docKey) || !(pr_received || pr_balance)) return 0;
  return balanceOrNothing(unpaid - (await currentOpenOf(bill).catch(() => unpaid)));
}
