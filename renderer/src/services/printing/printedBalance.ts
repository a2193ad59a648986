import { currentBalanceOf } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import type { DocKind } from '#shared/rules/documentKinds';

/**
 * What a party owes now, for its receipt; on the paper of a payment to a supplier, what the shop owes. Reading it takes all
 * of the party's documents, so it is read only if the receipt shows it. If that fails, the answer is null, and the receipt
 * is printed without it.
 */
export async function printedBalanceOf(
  partyId: number,
  { kind, isSale }: Pick<DocKind, 'kind' | 'isSale'>,
): Promise<number | null | undefined> {
  const { pr_currentBal, pr_balance } = getSettings().checks;
  const isPayment = kind === 'payment';
  if (!(isPayment ? pr_balance : pr_currentBal)) return undefined;
  const owed = await currentBalanceOf(partyId).catch(() => null);
  return owed && isPayment && !isSale ? -owed : owed;
}
