/*
 * Decides whether a sale can be saved. The checkout hands this check to its bill store as
 * `findFault`, and it gets the draft, its figures and the user's rights. It goes from the head of
 * the bill to the rows and then to the money, and stops at the first problem, so the cashier reads
 * one message at a time.
 */
import { getItemName } from '#data/books';
import type { Rights } from '#data/rights/rights';
import {
  SALE_INVOICE,
  billDateProblem,
  findFaultyLine,
  lacksBankAccount,
  noBankAccount,
  orAddNew,
  strayRowProblem,
  unpaidByNobody,
  type BillFault,
  type BillFigures,
  type CartRow,
  type LineFault,
} from '#forms/bill';
import { isOnCredit } from '#shared/rules/paymentMethods';
import type { CartDraft } from './cart';

/** The first thing that the cashier still has to do before the sale can be saved. */
export function validateSale(
  draft: CartDraft,
  figures: BillFigures<CartRow>,
  can: Rights['can'],
): BillFault | undefined {
  const { paymentMethod, party, partyId, rows } = draft;
  const typedName = party.trim();
  // A typed name without an id leads to no account, so it isn't passed over as if no party were
  // meant.
  if (typedName !== '' && partyId === null)
    return { field: 'party', message: `Pick "${typedName}" from the party list, or ${orAddNew('Party', can)}` };
  if (isOnCredit(paymentMethod) && partyId === null)
    return { field: 'party', message: 'Select the party this credit sale is for' };
  if (lacksBankAccount(draft)) return noBankAccount(can);
  const wrongDate = billDateProblem(draft, SALE_INVOICE);
  if (wrongDate) return wrongDate;

  const stray = strayRowProblem(rows, can);
  if (stray) return stray;
  if (rows.every((row) => row.itemId === null))
    return { field: 'search', message: 'Add at least one item to this sale' };
  // The text in the row names the item, and the books do so where that is blank.
  const faulty = findFaultyLine(
    rows,
    ({ item, itemId }, fault) => `${item.trim() || getItemName(itemId)}: ${LINE_PROBLEMS[fault]}`,
  );
  return faulty ?? unpaidByNobody(draft, figures, SALE_INVOICE);
}

const LINE_PROBLEMS: Record<LineFault, string> = {
  gone: 'this item has been deleted — remove its row or pick another one',
  unit: 'this item has no unit — choose one in its item form, then add it again',
  price: 'enter a valid price',
};
