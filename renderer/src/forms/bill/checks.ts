import { BANK_ACCOUNTS, chargedRs, getItemById, getItemsByCode, listedName } from '#data/books';
import type { Rights } from '#data/rights/rights';
import { dateProblem } from '#kit/fields/DateBox';
import { keyOf } from '#services/shortcuts/shortcutClient';
import type { ItemRow, SerialLine } from '#shared/records/items';
import { num } from '#shared/records/values';
import { roundOff } from '#shared/rules/amounts';
import { openBalance } from '#shared/rules/balances';
import type { BillFigures } from '#shared/rules/bill';
import { daysAhead } from '#shared/rules/dates';
import { goesThroughBank, isOnCredit } from '#shared/rules/paymentMethods';
import { discountProblem, figureProblem, moneyProblem } from '#shared/rules/typedFigures';
import type { BillKind } from './billKinds';
import { dateOf, typedDateOf, type BillDraft } from './draft';
import type { BillFault, RowField } from './faults';
import type { ItemWise } from './figures';
import { SHORTEST_BARCODE, qtyProblem, soldQtyProblem, wordsOf } from './lookups';
import { isBlank, type CartRow } from './rows';
import type { EnteredBill } from './savedBill';
import { paidWith, unpaidOf } from './settlement';
import { shortageIn } from './stock';

/** The way out for whoever misses something in a list. Its line that adds one is there only for those who may. */
export const orAddNew = (thing: 'Party' | 'Item', can: Rights['can']): string => {
  const module = thing === 'Party' ? 'parties' : 'items';
  return can(module, 'add') ? `use + Add New ${thing}` : `ask somebody who may add ${module} to add it`;
};

export const noBankAccount = (can: Rights['can']): BillFault => ({
  field: 'bank',
  message:
    BANK_ACCOUNTS.length > 0 || can('cashbank', 'add')
      ? 'Choose which bank account this money moves through'
      : 'There is no bank account yet. Choose another payment method, or ask somebody who may add one',
});

/** A hand or a slow scanner wrote it where the cursor stood. No figure of a bill is that long by chance. */
function codeProblem(text: string): string | undefined {
  const [item] = text.length < SHORTEST_BARCODE ? [] : getItemsByCode(text);
  return item && `${text} is the code of ${listedName(item)}. Enter it in the search box.`;
}

/** The first figure that can't be meant as it was typed. */
export function figureFault(draft: BillDraft, { itemWiseDiscount }: ItemWise): BillFault | undefined {
  for (const { key, itemId, qty, price, discountPct } of draft.rows) {
    const problems = {
      qty:
        codeProblem(qty) ?? soldQtyProblem(qty) ?? (itemId !== null && Number(qty) === 0 ? nothingSold() : undefined),
      price: codeProblem(price) ?? figureProblem(price),
      discount: itemWiseDiscount ? discountProblem(discountPct) : undefined,
    };
    for (const field of ['qty', 'price', 'discount'] as const)
      if (problems[field]) return { field, rowKey: key, message: problems[field] };
  }
  const ofBill = itemWiseDiscount ? undefined : discountProblem(draft.discountPct);
  if (ofBill) return { field: 'discount', message: ofBill };
  const message = codeProblem(draft.received) ?? moneyProblem(draft.received);
  return message === undefined ? undefined : { field: 'received', message };
}

/** Whoever types 0 may want the row to go. */
function nothingSold(): string {
  const key = keyOf('sale.deleteLastRow');
  return `Enter a quantity greater than zero, or remove the row${key && ` with ${key}`}`;
}

/** Money that nobody would owe, as the bill names no party. */
export function unpaidByNobody(
  { partyId }: BillDraft,
  { balance, grandTotal }: BillFigures<CartRow>,
  { isReturn }: BillKind,
): BillFault | undefined {
  if (partyId || balance <= 0) return undefined;
  const rest = isReturn
    ? 'stay unpaid, and nobody is named to get them'
    : 'stay unpaid, and nobody is named who owes them';
  const paid = grandTotal - balance;
  const wayOut = roundOff(grandTotal, true) <= paid ? 'Turn on "Round Off", pick the party' : 'Pick the party';
  return { field: 'received', message: `${chargedRs(balance)} ${rest}. ${wayOut}, or correct the amount` };
}

const HALF_A_YEAR = 183;

/**
 * What is unlikely about a bill, but may be meant. Whoever means rupees gives the goods away with a discount of 100, one wrong
 * digit moves a date by years, and what was to say how many of an item may stand where the money does.
 */
export function doubtAbout(draft: BillDraft, figures: BillFigures<CartRow>, kind: BillKind): BillFault | undefined {
  const date = dateOf(draft, kind);
  const bill = { kind, draft, figures };
  const doubts = [...givenAwayBy(figures), ...piecesElsewhere(figures, draft, kind), ...changeByBank(bill)];
  // The office may enter what has left the shop already.
  const shortage = kind.isInvoice && shortageIn(draft);
  if (shortage) doubts.push({ ...shortage, message: `${shortage.message}.` });
  // A stored bill may be corrected long after its day.
  const days = draft.ref === undefined ? Math.abs(daysAhead(date)) : daysAhead(date);
  if (days > HALF_A_YEAR) doubts.push({ field: 'date', message: `It is dated ${date}.` });
  const isAsked = kind.isInvoice && !isOnCredit(draft.paymentMethod) && !draft.isRestOwed;
  const unpaid = isAsked && unpaidOf(bill);
  if (unpaid) doubts.push({ field: 'received', message: `${unpaid}, on the account of ${draft.party}.` });
  return doubts[0] && { ...doubts[0], message: doubts.map(({ message }) => message).join(' ') };
}

/** The discount by which there is nothing to pay for items of the bill, or for all of it. */
function givenAwayBy({ rows, subtotal, discountRs, grandTotal }: BillFigures<CartRow>): BillFault[] {
  const isAllFree = discountRs > 0 && subtotal > 0 && grandTotal <= 0;
  const free = rows.filter(({ amount, rowDiscountAmt }) => amount > 0 && rowDiscountAmt >= amount);
  if (!isAllFree && free.length === 0) return [];
  const goods = isAllFree ? 'this bill' : free.map(({ row }) => row.item).join(', ');
  const message = `The discount is in percent, so there is nothing to pay for ${goods}.`;
  return [{ field: 'discount', message, ...(free[0] && { rowKey: free[0].row.key }) }];
}

/** More went through a bank account than it will show. Only a drawer gives change by itself. */
function changeByBank(bill: EnteredBill): BillFault[] {
  const { kind, draft } = bill;
  const paid = paidWith(bill);
  const change = openBalance(num(draft.received), paid);
  if (change === 0 || !goesThroughBank(draft.paymentMethod)) return [];
  const [rest, inCash] =
    kind.isSale === kind.isReturn ? ['Payment-Out', 'Bank to Cash'] : ['Payment-In', 'Cash to Bank'];
  const message = `Only ${chargedRs(paid)} are entered in the bank account. If it moved ${chargedRs(num(draft.received))}, enter the other ${chargedRs(change)} as "${rest}", or as "${inCash}" if they were given back in cash.`;
  return [{ field: 'received', message }];
}

/**
 * Pieces that are somewhere else by the books. One that is sold may have come back without a look at its number, or another
 * till has just sold it. One that comes back may have been entered before.
 */
function piecesElsewhere(
  { rows }: BillFigures<CartRow>,
  draft: BillDraft,
  { isInvoice, isReturn, isSale }: BillKind,
): BillFault[] {
  if (!isInvoice && !(isReturn && isSale)) return [];
  return rows.flatMap(({ row: { key: rowKey, serial, storedLine }, item }) => {
    const piece = item?.serials.find(({ serialNo }) => serialNo === serial);
    if (!item || !piece) return [];
    const isElsewhere = isReturn ? !piece.isSold && storedLine === undefined : isSoldElsewhere(piece, item, draft);
    const name = `${item.name} ${serial}`;
    const message = isReturn ? `By the books, ${name} is in the shop already.` : `${name} was sold before.`;
    return isElsewhere ? [{ field: 'item', rowKey, message }] : [];
  });
}

/** Whether a customer has that piece by another bill than this one. */
export const isSoldElsewhere = (
  { serialNo, isSold }: SerialLine,
  { id }: ItemRow,
  { soldRows = [] }: BillDraft,
): boolean => isSold && !soldRows.some(({ itemId, serial }) => itemId === id && serial === serialNo);

export const lacksBankAccount = ({ paymentMethod, bankAccountId }: BillDraft): boolean =>
  goesThroughBank(paymentMethod) && bankAccountId === null;

/** A text that was left in the search box. Nobody knows yet what is to be sold for it. */
export function searchProblem(search: string, draft: BillDraft): BillFault | undefined {
  const text = search.trim();
  if (text === '') return undefined;
  const figure = wordsOf(text, draft);
  const notYet = figure
    ? `${figure}? Press Enter, or Esc to empty the box`
    : `"${text}" isn't on the bill yet — press Enter to add it, or Esc to empty the box`;
  const message = qtyProblem(text, draft) ?? notYet;
  return { field: 'search', message };
}

/** The first row with something in it but no item. */
export function strayRowProblem(rows: readonly CartRow[], can: Rights['can']): BillFault | undefined {
  const stray = rows.find((row) => row.itemId === null && !isBlank(row));
  if (!stray) return undefined;
  const name = stray.item.trim();
  const problem = name
    ? `"${name}" isn't a saved item — pick it from the list or ${orAddNew('Item', can)}`
    : 'no item was chosen for this — pick one, or remove the row';
  return { field: 'item', rowKey: stray.key, message: `Row ${rows.indexOf(stray) + 1}: ${problem}` };
}

/** A date that was typed and names no day. */
export function billDateProblem(draft: BillDraft, kind: BillKind): BillFault | undefined {
  const message = dateProblem('Date', typedDateOf(draft, kind));
  return message === undefined ? undefined : { field: 'date', message };
}

export type LineFault = 'gone' | 'unit' | 'price';

/** Each check goes through all rows before the next one starts. */
const LINE_CHECKS: readonly { fault: LineFault; field: RowField; isWrong: (row: CartRow) => boolean }[] = [
  // A stored document keeps its items, also those that were deleted since.
  { fault: 'gone', field: 'item', isWrong: ({ itemId, priceHeld }) => !priceHeld && !getItemById(itemId) },
  // The item has no unit to choose here: another one must take its place.
  { fault: 'unit', field: 'item', isWrong: (row) => (row.unit === '' || row.unit === 'None') && needsUnit(row) },
  { fault: 'price', field: 'price', isWrong: (row) => row.price.trim() === '' || Number(row.price) < 0 },
];

/** Services need no unit. Neither does a row that was stored without one, since it has no units to choose from. */
const needsUnit = ({ itemId, priceHeld }: CartRow): boolean => !priceHeld && getItemById(itemId)?.kind !== 'service';

/** The first row whose item can't be billed as it stands, and what it lacks. `say` words that as a sentence. */
export function findFaultyLine(
  rows: readonly CartRow[],
  say: (row: CartRow, fault: LineFault) => string,
): BillFault | undefined {
  for (const { fault, field, isWrong } of LINE_CHECKS) {
    const row = rows.find((one) => one.itemId !== null && isWrong(one));
    if (row) return { field, rowKey: row.key, message: say(row, fault) };
  }
  return undefined;
}
