/*
 * Turns a saved bill into the input for its printed document. Amounts come from the figures that
 * were charged, while names come from the books where they are found there and otherwise from the
 * draft. The party is settled first, because its balance and the amount received both depend on
 * it.
 */
import { getPartyById, isLedgerDocKey } from '#data/books';
import { printedBalanceOf, printedOpenOf } from '#services/printing/printedBalance';
import { normalizeLocalPhoneForOutput } from '#shared/phoneNumbers/phoneNumbers';
import type { TxnDocInput } from '#shared/printing/toPrintDoc';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { openBalance } from '#shared/rules/balances';
import { baseUnitsInOne } from '#shared/rules/billRows';
import { readTypedDate } from '#shared/rules/dates';
import { paymentLabel } from '#shared/rules/paymentMethods';
import { isRoundedOff, typedDateOf } from './draft';
import { printedOfItem } from './itemLabels';
import { findExactPartyMatch } from './lookups';
import { noteOf } from './posting';
import { unitNameOf, type CartRow } from './rows';
import type { SavedBill } from './savedBill';

/** The bill with the figures that were charged, and the names that the books have for its party and its items. */
export async function receiptOf(bill: SavedBill): Promise<TxnDocInput> {
  const { kind, ref, draft, figures, savedAt, authorityInvoiceNumber } = bill;
  // Without a chosen party the typed name may still match one exactly. If none is found, the typed
  // name is printed, without a balance.
  const party = draft.partyId === null ? findExactPartyMatch(draft.party) : getPartyById(draft.partyId);
  const { itemWiseTax, itemWiseDiscount } = figures.rules;
  // Blank rows and rows with typed text only are left off.
  const storedRows = figures.rows.filter(({ row }) => row.itemId !== null);
  // Fields after `...row` replace those of the row, so `price` is what was charged, wholesale
  // included. The MRP is scaled to the unit: 12 for a piece prints as 288 on a carton of 24.
  return {
    docLabel: kind.txnTitle,
    number: ref,
    date: readTypedDate(typedDateOf(draft, kind)),
    savedAt,
    party: party?.name ?? draft.party,
    phone: normalizeLocalPhoneForOutput(draft.phone),
    rows: storedRows.map(({ row, item, rowUnitPrice, isWholesale, rowTaxRate, rowDiscountPct }) => ({
      ...row,
      unit: unitNameOf(row),
      // The user may have typed over the name in the row, but the row still sells its item.
      item: item?.name ?? row.item,
      price: String(rowUnitPrice),
      wholesale: isWholesale,
      normalPrice: row.price,
      ...printedOfItem(item),
      mrp: mrpOf(row, row.storedLine === undefined ? item?.mrp : row.mrp),
      ...(itemWiseTax && { taxP: rowTaxRate }),
      ...(itemWiseDiscount && { discP: rowDiscountPct }),
    })),
    discountPct: figures.billDiscountPct,
    taxRate: figures.taxRate,
    received: kind.isCreditOnlyDoc ? undefined : await receivedFor(bill, party?.id),
    paidLabel: kind.paidLabel,
    isPayment: kind.kind === 'payment',
    isReturn: kind.isReturn,
    isPurchase: !kind.isSale,
    grandTotal: figures.grandTotal,
    roundOff: isRoundedOff(draft),
    currentBal: party && (await printedBalanceOf(party.id, kind)),
    payMode: paymentLabel(draft.paymentMethod),
    authorityInvoiceNumber,
    notes: noteOf(draft),
    partyGstin: party?.gstin,
  };
}

/** The MRP of one of the row's unit. */
const mrpOf = (row: CartRow, mrp?: number | null): number | undefined =>
  mrp ? withoutDust(mrp * baseUnitsInOne(row)) : undefined;

/** What is paid of a bill. An advance of the party may have settled it already. */
async function receivedFor(
  { kind: { docKey, isReturn }, ref, draft, figures }: SavedBill,
  partyId = 0,
): Promise<string> {
  const { grandTotal: total } = figures;
  // Money beyond the total doesn't count as paid: 600 received on 500 counts as 500.
  const paid = Math.min(total, num(draft.received));
  if (isReturn || !isLedgerDocKey(docKey)) return draft.received;
  const open = await printedOpenOf({ docKey, ref, partyId, total, paid });
  // If less is open than this payment explains, the rest was settled otherwise, and total less
  // open is printed: 500 for a total of 1000 with 500 open, though only 200 was received. A
  // `partyId` of 0 means no party, which leaves the typed amount.
  return partyId && open < openBalance(total, paid) ? String(withoutDust(total - open)) : draft.received;
}
