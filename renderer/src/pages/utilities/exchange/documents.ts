import {
  SAMPLE_TXNS,
  getBankAccountById,
  formatNum,
  formatRs,
  getItemById,
  getPartiesByName,
  getPartyById,
  getTxnsByRef,
  getUnitShort,
  lineAsSold,
  nameOfItem,
  nextFormattedRef,
  normLower,
  partyNameOf,
  toBaseQty,
  txnsBetween,
  type LedgerDraft,
  type LedgerLine,
  type LedgerTxnRow,
  type PartyRow,
} from '#data/books';
import type { ListColumn } from '#kit';
import { PAYMENT_METHODS } from '#shared/records/money';
import { word } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { balanceOrNothing } from '#shared/rules/balances';
import { parseDisplayDate, parseDmy } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import {
  goesThroughBank,
  isInCash,
  isOnCredit,
  paidInOldBooks,
  paymentLabel,
  withoutOldBooks,
} from '#shared/rules/paymentMethods';
import { dateIn, figureIn, isFilled, numberIn } from './cells';
import {
  A_TOTAL,
  Refusal,
  exactColumn,
  exported,
  type Cells,
  type ImportColumn,
  type ImportExportDomain,
  type ListRow,
} from './domain';
import { NAMESAKE, PARTY_FINDER, PARTY_MARKS, isOtherParty, namesakeOf, typed } from './parties';
import { ITEM_FINDER } from './products';
import { onlyOne, recordOf, recordsOf } from './records';
import { isPackOf, sizeIn, unitIn, unitOf } from './units';

/** Whether a sheet names a way to pay by the shop's own word. */
export const isKnownMethod = (text: string): boolean =>
  PAYMENT_METHODS.some((method) => method === text.trim().toLowerCase());

export const SALES = makeLedgerDomain('sale-invoices', 'INV');
export const PURCHASES = makeLedgerDomain('purchase-bills', 'BILL');

function makeLedgerDomain(docKey: 'sale-invoices' | 'purchase-bills', fallbackPrefix: string): ImportExportDomain {
  const { txnTitle, isSale, table: key } = DOC_KINDS[docKey];
  const [named, partyLabel] = isSale ? ['Sale', 'Customer'] : ['Purchase', 'Supplier'];
  return {
    key,
    label: `${named}s`,
    noun: named.toLowerCase(),
    dbColumns: [
      {
        key: 'date',
        label: 'Date',
        required: true,
        alsoCalled: `Bill Date, Date & Time, ${named} Date, Voucher Date, Day, Tareekh, تاریخ`,
      },
      {
        key: 'party',
        label: partyLabel,
        askedBy: /./,
        alsoCalled: `${partyLabel} Name, Vendor, Vendor Name, Party, Party Name, Name, Account Name, نام, گاہک, کسٹمر, سپلائر, پارٹی`,
      },
      {
        key: 'item',
        label: 'Item',
        required: true,
        alsoCalled:
          'Item Name, Product, Service, Product Name, Title, Book, Medicine, Description, Particulars, آئٹم, چیز, اشیاء, تفصیل',
      },
      {
        key: 'qty',
        label: 'Quantity',
        required: true,
        namesUnit: 'quantity',
        alsoCalled: `${named} Qty, تعداد, مقدار`,
      },
      { key: 'unit', label: 'Unit', alsoCalled: 'UOM, Unit of Measure, Packing, یونٹ, اکائی' },
      {
        key: 'price',
        label: 'Price',
        required: true,
        orElse: ['total'],
        alsoCalled: `Unit Price, ${named} Price, Item Price, List Price, ${isSale ? 'Retail Price' : 'Trade Price, TP, Cost'}, قیمت, ریٹ`,
      },
      {
        key: 'paymentMethod',
        label: 'Payment Method (cash/bank/credit)',
        alsoCalled: 'Payment, Cash/Credit, Paid By, Payment Type, Payment Mode, Mode, Terms, ادائیگی',
      },
      { key: 'ref', label: 'Reference No.', alsoCalled: 'Bill No, Voucher No, Receipt No, Ref No, Ref, Bill, بل نمبر' },
      {
        key: 'kind',
        label: 'Transaction Type',
        isExtra: true,
        alsoCalled: 'Type, Txn Type, Voucher Type, Vch Type, Document Type',
        words: /^\s*(sale|purchase)/i,
      },
      { key: 'status', label: 'Status', isExtra: true, alsoCalled: 'Payment Status, Bill Status, Invoice Status' },
      { key: 'remarks', label: 'Remarks', isExtra: true, alsoCalled: 'Remark, Note, Notes, Comment, Comments' },
      {
        key: 'total',
        label: 'Total',
        isExtra: true,
        alsoCalled: 'Net Total, Net Amount, Net, Bill Total, Total Amount, Grand Total, Amount, رقم, کل رقم',
      },
      {
        key: 'discount',
        label: 'Discount',
        isExtra: true,
        alsoCalled: 'Disc, Less, Discount Amount, Discount %, Disc %, Less %, رعایت, ڈسکاؤنٹ',
      },
      {
        key: 'tax',
        label: 'Tax',
        isExtra: true,
        alsoCalled: 'Sale Tax, GST, VAT, Tax Amount, GST Amount, Tax %, Sale Tax %, GST %, ٹیکس',
      },
      {
        key: 'paid',
        label: 'Paid',
        isExtra: true,
        alsoCalled: 'Paid Amount, Amount Paid, Received, Amount Received, Cash Received, Cash, Advance, وصول, ادا',
      },
      {
        key: 'unpaid',
        label: 'Unpaid',
        isExtra: true,
        alsoCalled: 'Due, Balance Due, Amount Due, Remaining, Balance, Credit, Baqaya, Udhar, بقایا, ادھار',
      },
      ...PARTY_MARKS.map((field): ImportColumn => ({ ...typed(field), isExtra: true })),
      NAMESAKE,
      { key: 'itemCode', label: 'Item Code', isExtra: true, alsoCalled: 'Product Code, Barcode, ISBN, SKU, Code' },
    ],
    gather: billsIn,
    plan(listed) {
      const rows = asCharged(listed, isSale);
      const bill = billOf(rows);
      const { ref = '', party: partyName = '', date: typedDate = '' } = bill;
      const date = dateIn(typedDate);
      const [stored] = storedBills(key, ref);
      const isStored = (total: number | undefined): boolean =>
        !!stored &&
        stored.date === date &&
        formatRs(stored.total) === formatRs(total) &&
        normLower(partyNameOf(stored)) === normLower(partyName);
      // A bill of a deleted item is in the books as well.
      if (isStored(amountIn(rows, 'total'))) return { action: 'keep', name: partyName, text: () => `${named} ${ref}` };

      const lines = rows.map(lineIn);
      const party = onlyOne(partiesOfBill(rows), partyName, PARTY_FINDER);
      if (partyName && !party)
        throw new Refusal(
          `party '${[partyName, bill.phone].filter(Boolean).join(', ')}' not found — import Parties first`,
        );
      if (!typedDate) throw new Refusal('date is required');
      if (!date) throw new Refusal(`date '${typedDate}' is not valid. Write the day first, such as 31/12/2025`);

      const sum = withoutDust(lines.reduce((all, { qty, price }) => all + qty * price, 0));
      const { total, discount, tax } = sumsOf(rows, sum);
      const isMoneyCounted = bill.money === 'stay';
      const paid = amountIn(rows, 'paid');
      // What has been paid of a credit bill since then is part of what its party owes today.
      const isPaidSince = isMoneyCounted && paid === undefined && bill.paymentMethod === 'credit';
      const due = isPaidSince ? undefined : amountIn(rows, 'unpaid');
      const said = word(saidIn(rows, key), partyName ? 'credit' : 'cash');
      // Where today's balances stay, they have in them what was paid above a bill for older ones.
      const left =
        paid === undefined
          ? (due ?? (isOnCredit(said) ? total : 0))
          : Math.max(total - paid, isMoneyCounted ? 0 : -Infinity);
      // A weighed item costs parts of a paisa, which no list of what is owed has.
      const unpaid = balanceOrNothing(total - left) === 0 ? total : withoutDust(balanceOrNothing(left));
      // Who owes less than the whole has paid the rest.
      const method = isOnCredit(said) && unpaid < total ? 'cash' : said;
      const name = (party?.name ?? partyName) || (isSale ? 'Walk-in customer' : 'No supplier');
      const account = isMoneyCounted ? undefined : getBankAccountById(Number(bill.account));
      const intoNone = goesThroughBank(method) && !isMoneyCounted ? ', which reaches no bank account' : '';
      // A bill "by cash" may have nothing paid yet.
      const way =
        unpaid > 0 ? 'on credit' : (account?.name ?? `${paymentLabel(method) ?? method}${intoNone}`.toLowerCase());
      const text = () =>
        [
          [named, ref, 'of', inWords(date)].filter(Boolean).join(' '),
          lines
            .map((line) => line.text + (isSale ? '' : ` at ${formatRs(line.price * (1 - discount / (sum || 1)))}`))
            .join(', '),
          formatRs(total),
          discount > 0 && `after ${formatRs(discount)} discount`,
          tax > 0 && `with ${formatRs(tax)} tax`,
          unpaid > 0 && unpaid < total ? `${formatRs(unpaid)} unpaid` : way,
        ]
          .filter(Boolean)
          .join(' · ');
      if (isStored(total)) return { action: 'keep', name, text };
      if (stored)
        throw new Refusal(
          `the books have ${ref} of that day over ${formatRs(stored.total)}. If it is the same bill, correct it there. If not, give this one another number`,
        );
      if (!isKnownMethod(method))
        throw new Refusal(
          `'${method}' is no way to pay that the shop knows. If it says something else, choose no column for it`,
        );
      if (unpaid > total || unpaid < 0 || balanceOrNothing((due ?? unpaid) - unpaid) !== 0)
        throw new Refusal(
          `of ${formatRs(total)}, it can't have ${formatRs(paid ?? 0)} paid and ${formatRs(due ?? unpaid)} unpaid. Write what was paid of this bill, and enter the rest under ${isSale ? 'Payment-In' : 'Payment-Out'}`,
        );
      if (unpaid > 0 && !partyName) throw new Refusal('party is required');

      const areGoodsCounted = bill.shelf === 'stay';
      const draft: LedgerDraft = {
        docKey,
        type: txnTitle,
        ref: ref || nextFormattedRef(docKey, SAMPLE_TXNS, fallbackPrefix),
        date,
        partyId: party?.id ?? null,
        items: lines.map(({ line }) => line),
        total,
        ...((total !== sum || discount > 0 || tax > 0) && { subtotal: sum, discount, tax }),
        balance: unpaid,
        paymentMethod: isMoneyCounted && unpaid < total ? paidInOldBooks(method) : method,
        bankAccountId: account?.id,
        keepsStock: areGoodsCounted,
        ...(isMoneyCounted && { keepsBalance: true }),
      };
      const sign = isSale ? -1 : 1;
      return {
        action: 'create',
        name,
        text,
        odd: (parseDisplayDate(date) ?? 0) > new Date() && 'its day is still to come',
        write: { kind: 'postLedgerTxn', draft, isImported: true },
        moves: {
          stock: areGoodsCounted ? 0 : sign * lines.reduce((all, { baseQty }) => all + baseQty, 0),
          cash: isInCash(draft.paymentMethod) ? -sign * (total - unpaid) : 0,
          bank: account ? -sign * (total - unpaid) : 0,
          [isSale ? 'toReceive' : 'toPay']: isMoneyCounted ? 0 : unpaid,
        },
        codes: ref ? [ref] : [],
      };
    },
    ...exported({
      columns: columnsOf(partyLabel),
      records: () => txnsBetween([docKey], {}).flatMap(exportedLines),
      domain: 'ledger',
      beside: ['parties', 'items', 'units', 'goneItemNames'],
    }),
  };
}

/** Where bills say what they are, and how they were paid. */
const SAID = ['kind', 'paymentMethod', 'status', 'remarks'];

/** Cells that say nothing of it. */
export const NOTHING_SAID: Cells = Object.fromEntries(SAID.map((key) => [key, '']));

/** All that the rows of a bill say of it. That a sale is one says nothing. */
export const saidIn = (bill: readonly ListRow[], list: string): string =>
  [...new Set(bill.flatMap(({ cells }) => SAID.map((key) => normLower(cells[key] ?? ''))))]
    .filter((text) => isFilled(text) && ![list, list.slice(0, -1)].includes(text))
    .join(', ');

/** Rows with one number are one bill, unless they name two days or parties. A return may have the number of its sale. */
export function billsIn(rows: readonly ListRow[]): ListRow[][] {
  const bills: { rows: ListRow[]; said: string[] }[] = [];
  const numbered = new Map<string, typeof bills>();
  let above: (typeof bills)[number] | undefined;
  for (const row of rows) {
    const said = ['date', 'party', 'kind'].map((key) => normLower(row.cells[key] ?? ''));
    const isTotal = row.leftOut === A_TOTAL;
    const number = isTotal ? '' : (row.cells.ref?.trim() ?? '');
    const ofNumber = numbered.get(number) ?? [];
    const known = row.cells[WITH_ROW_ABOVE]
      ? above
      : ofNumber.findLast((bill) => bill.said.every((text, at) => !text || !said[at] || text === said[at]));
    const bill = known ?? { rows: [], said };
    bill.rows.push(row);
    bill.said = bill.said.map((text, at) => text || (said[at] ?? ''));
    if (!known) bills.push(bill);
    if (!known && number) numbered.set(number, [...ofNumber, bill]);
    if (!isTotal) above = bill;
  }
  return bills.map((bill) => bill.rows);
}

/** Filled where a row is of the same bill as the one above. */
export const WITH_ROW_ABOVE = 'with row above';

/** What a bill says of itself: each field from the first row that has it. */
export function billOf(rows: readonly ListRow[]): Cells {
  const filled = rows.flatMap(({ cells }) => Object.entries(cells).filter(([, text]) => text?.trim()));
  const { party = '', ...bill } = Object.fromEntries(filled.reverse().map(([key, text]) => [key, text?.trim()]));
  // Many lists call a customer who paid and went "Cash".
  const isNobody =
    /^(cash|counter|walk[- ]?in)( (sale|customer|party))?s?$|^نقد/i.test(party) && getPartiesByName(party).length === 0;
  return isNobody ? bill : { ...bill, party };
}

/** The parties that a bill can be of. Where several have its name, its other columns tell which. */
function partiesOfBill(rows: readonly ListRow[]): readonly PartyRow[] {
  const bill = billOf(rows);
  const parties = recordsOf({ cells: { ...bill, name: bill.party } }, PARTY_FINDER);
  return parties.length === 1 ? parties.filter((party) => !isOtherParty(party, bill)) : parties;
}

/** A line of a bill, with what it moves in the item's own unit. */
function lineIn({ cells, leftOut }: ListRow) {
  const itemName = cells.item?.trim() ?? '';
  if (leftOut) throw new Refusal(leftOut);
  if (!itemName) throw new Refusal('item is required');
  if (!isFilled(cells.qty))
    throw new Refusal(
      `“${itemName}” has no quantity. Write 1 for a charge such as cartage, and enter money under Payment-In or Payment-Out`,
    );
  const item = recordOf({ cells: { name: itemName, itemCode: cells.itemCode } }, ITEM_FINDER);
  if (!item) throw new Refusal(`item '${itemName}' not found — import Products first`);
  const qty = numberIn('Quantity', cells.qty);
  if (qty <= 0)
    throw new Refusal('quantity must be greater than zero. Enter returned goods under Sale Return or Purchase Return');
  if (!isFilled(cells.price) && !isFilled(cells.total)) throw new Refusal('price is required');
  if (!isFilled(cells.price) && isFilled(cells.discount) && figureIn(cells.discount) !== 0)
    throw new Refusal(
      `“${itemName}” has a discount and no price. If its amount is what was paid, choose no column for the discount`,
    );
  const price = isFilled(cells.price) ? numberIn('Price', cells.price) : numberIn('Amount', cells.total) / qty;
  if (price < 0) throw new Refusal(`“${itemName}” is below zero. Write a discount in a column of its own`);
  // An item without a unit is counted in whatever it is sold in.
  const { unit = '' } = cells;
  if (!sizeIn(unit, item, unit))
    throw new Refusal(
      `nothing says what one ${unit.trim()} of “${item.name}” holds. Add it to the item's units in its form first`,
    );
  const sold = unitOf(item, unit, unit, {});
  const soldUnit = getUnitShort(sold.unitId) || unit.trim();
  // A line in boxes is stored as what is in them, as the till stores it.
  const baseQty = withoutDust(qty * sold.size);
  const line =
    isPackOf(item, sold) || (sold.size > 1 && !sold.unitId)
      ? { qty: baseQty, unitId: item.unitId ?? 0, price: price / sold.size, soldQty: qty, soldUnit }
      : { qty, unitId: sold.unitId, price };
  return {
    qty,
    price,
    line: { itemId: item.id, ...line },
    baseQty: item.kind === 'service' ? 0 : baseQty,
    text: [formatNum(qty), soldUnit, item.name].filter(Boolean).join(' '),
  };
}

/** What the item of a row costs: its price for each, or else the row's amount. */
export const costIn = ({ cells }: ListRow): number =>
  isFilled(cells.price)
    ? (figureIn(cells.qty) ?? NaN) * (figureIn(cells.price) ?? NaN)
    : (figureIn(cells.total) ?? NaN);

export const sumOf = (rows: readonly ListRow[], amountOf: (row: ListRow) => number): number =>
  withoutDust(rows.reduce((all, row) => all + amountOf(row), 0));

/** The rows of a bill with the price that each one really has, and one for each charge that stands beside them. */
function asCharged(listed: readonly ListRow[], isSale: boolean): readonly ListRow[] {
  const rows = listed.flatMap((row) => {
    const { charge: item, charged: price } = row.cells;
    return item ? [row, { ...row, cells: { item, qty: '1', price } }] : row;
  });
  const withPrice = (priceOf: (row: ListRow) => string): ListRow[] =>
    rows.map((row) => ({ ...row, cells: { ...row.cells, discount: '', price: priceOf(row) } }));
  const cost = sumOf(rows, costIn);
  const [discount, tax] = [partIn(rows, 'discount') ?? 0, partIn(rows, 'tax') ?? 0];
  // What is off one item of a purchase says nothing of what the others cost the shop.
  if (!isSale && isFinite(cost - discount) && rows.filter(({ cells }) => isFilled(cells.discount)).length > 1)
    return withPrice((row) => `${(costIn(row) - (partIn([row], 'discount') ?? 0)) / (figureIn(row.cells.qty) ?? 1)}`);
  // Where every row has its amount, a price may be for 40 Kg, or from before a discount.
  const isLess = cost - sumOf(rows, (row) => figureIn(row.cells.total) ?? NaN) >= 1;
  return isLess && discount === 0 && tax === 0 ? withPrice(() => '') : rows;
}

/** An amount of a bill, if its rows say one. */
function amountIn(rows: readonly ListRow[], key: 'total' | 'paid' | 'unpaid'): number | undefined {
  const said = rows.filter(({ cells }) => isFilled(cells[key]));
  return said.length > 0 ? sumOf(said, ({ cells }) => numberIn(key, cells[key])) : undefined;
}

/** What a bill has off or on its items, if its rows say it; no number where they can't be read. */
function partIn(rows: readonly ListRow[], key: 'discount' | 'tax', rest = 1): number | undefined {
  const said = rows.filter(({ cells }) => isFilled(cells[key]));
  if (said.length === 0) return undefined;
  return sumOf(said, (row) => {
    const text = row.cells[key] ?? '';
    const figure = figureIn(text.replace('%', '')) ?? NaN;
    return text.includes('%') ? (costIn(row) * rest * figure) / 100 : figure;
  });
}

/** What a bill should come to by its items, discount and tax. */
function expectedOf(rows: readonly ListRow[], subtotal: number) {
  const discount = partIn(rows, 'discount');
  const tax = partIn(rows, 'tax', 1 - (discount ?? 0) / (subtotal || 1));
  return { discount, tax, expected: withoutDust(subtotal - (discount ?? 0) + (tax ?? 0)) };
}

const totalIn = (bill: readonly ListRow[]): number => sumOf(bill, ({ cells }) => figureIn(cells.total) ?? 0);

/** What the total of a bill has in it beside items, discount and tax. */
export const restIn = (bill: readonly ListRow[]): number =>
  withoutDust(totalIn(bill) - expectedOf(bill, sumOf(bill, costIn)).expected);

/** What a bill can come to at the most. */
export const worthOf = (bill: readonly ListRow[]): number => Math.max(totalIn(bill), sumOf(bill, costIn));

/** What a bill comes to, and what of that is discount and tax. */
function sumsOf(rows: readonly ListRow[], subtotal: number): Record<'total' | 'discount' | 'tax', number> {
  const { discount, tax, expected } = expectedOf(rows, subtotal);
  if (Number.isNaN(expected)) throw new Refusal('its discount or tax is not a plain number. Write 50, or 10%');
  const listed = amountIn(rows, 'total') ?? expected;
  const isBeforeDiscount = listed > expected && listed === subtotal;
  // An export has three decimals. What is lost by that is no difference.
  const total = isBeforeDiscount || formatNum(listed) === formatNum(expected) ? expected : listed;
  if (total < 0) throw new Refusal(`total ${formatRs(total)} is below zero`);
  const less = withoutDust(expected - total);
  // Many a total is rounded off to a whole rupee.
  if (Math.abs(less) < 1) return { total, discount: discount ?? 0, tax: tax ?? 0 };
  if (less > 0 && discount === undefined && tax === undefined) return { total, discount: less, tax: 0 };
  throw new Refusal(
    `its items, discount and tax come to ${formatRs(expected)}, and its total is ${formatRs(total)}. Correct the list, or choose no column for one of these above`,
  );
}

export const inWords = (date: string): string =>
  parseDisplayDate(date)?.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year: 'numeric' }) ?? date;

/** The documents in the books that have a number which a list's bill wants. Sales and purchases are numbered apart. */
export const storedBills = (list: string, ref = ''): readonly LedgerTxnRow[] =>
  ref.trim() ? getTxnsByRef(ref.trim()).filter(({ __src }) => __src.table === list) : [];

/** The rows of bills whose numbers the books don't have. */
export const newBills = (list: string, rows: readonly ListRow[]): ListRow[] =>
  billsIn(rows).flatMap((bill) => (bill.some(({ cells }) => storedBills(list, cells.ref).length > 0) ? [] : bill));

/**
 * How a list and the books share the documents of its days: its rows of bills that the books have without their numbers, as
 * one has the same day, party, items and amounts; its other rows that they lack; and how many documents it lacks.
 */
export function inBooks(list: string, rows: readonly ListRow[]) {
  const isSale = list === SALES.key;
  const dated = billsIn(rows).flatMap((bill) => {
    const { date = '', party = '', ref = '' } = billOf(bill);
    const day = dateIn(date);
    return day ? [{ bill, ref, day, party }] : [];
  });
  const days = dated.map(({ day }) => parseDmy(day)).sort((one, other) => one - other);
  const span = { from: days[0] ?? 0, to: days.at(-1) ?? 0 };
  const docs = txnsBetween([isSale ? 'sale-invoices' : 'purchase-bills'], span);
  const markOf = (day: string, party: string, costs: readonly (readonly [item: string, cost: number])[]): string =>
    [day, party, ...costs.map(([item, cost]) => `${item} ${cost.toFixed(2)}`).sort()].map(normLower).join(' | ');
  // Many customers buy the same on one day. So each document is one bill of the list at the most.
  const listed = new Map<string, ListRow[][]>();
  // The first list of a new shop is long, and has nothing to be compared with.
  for (const { bill, ref, day, party } of docs.length > 0 ? dated : []) {
    const costs = asCharged(bill, isSale).map((row) => [row.cells.item ?? '', costIn(row)] as const);
    const mark = ref || markOf(day, party, costs);
    listed.set(mark, [...(listed.get(mark) ?? []), bill]);
  }
  const found = docs.map((txn) => {
    const costs = txn.items.map(({ itemId, qty, price }) => [nameOfItem(itemId), qty * price] as const);
    return listed.has(txn.ref) ? [] : listed.get(markOf(txn.date, partyNameOf(txn), costs))?.shift();
  });
  const same = found.flatMap((bill = []) => bill);
  const others = newBills(list, [...listed.values()].flat(2));
  return { same, others, lacking: found.filter((bill) => !bill).length };
}

/** The lines of a document as an export has them. What is said of the whole document stands beside the first one. */
const exportedLines = (txn: LedgerTxnRow) =>
  (txn.items.length > 0 ? txn.items : [undefined]).map((line, place) => ({
    id: `${txn.__src.pk}-${place}`,
    txn,
    line,
    isFirst: place === 0,
  }));

type ExportedLine = ReturnType<typeof exportedLines>[number];

/** A line as it was sold, or as it is counted where its item has that unit no more, or with another size. */
function lineAsListed(line: LedgerLine): ReturnType<typeof lineAsSold> {
  const item = getItemById(line.itemId);
  const sold = lineAsSold(line);
  const size = item ? unitIn(sold.unit, item)?.size : 1;
  const isKnown = size && withoutDust(size * sold.qty) === withoutDust(toBaseQty(item, line));
  return isKnown ? sold : { ...line, unit: getUnitShort(line.unitId) };
}

function columnsOf(partyLabel: string): ListColumn<ExportedLine>[] {
  const sold = ({ line }: ExportedLine) => line && lineAsListed(line);
  return [
    { key: 'date', label: 'Date', sortType: 'date', width: 110, value: ({ txn }) => txn.date },
    { key: 'ref', label: 'Reference No.', sortType: 'text', value: ({ txn }) => txn.ref },
    { key: 'party', label: partyLabel, width: 180, value: ({ txn }) => partyNameOf(txn) },
    { key: 'item', label: 'Item', width: 180, value: ({ line }) => line && nameOfItem(line.itemId) },
    { key: 'qty', label: 'Quantity', align: 'right', sortType: 'num', width: 90, value: (line) => sold(line)?.qty },
    { key: 'unit', label: 'Unit', width: 80, value: (line) => sold(line)?.unit },
    exactColumn('price', 'Price', (line) => sold(line)?.price),
    exactColumn('discount', 'Discount', ({ txn, isFirst }) => (isFirst ? (txn.discount ?? 0) : undefined)),
    exactColumn('tax', 'Tax', ({ txn, isFirst }) => (isFirst ? (txn.tax ?? 0) : undefined)),
    exactColumn('total', 'Total', ({ txn, isFirst }) => (isFirst ? txn.total : undefined)),
    {
      key: 'paymentMethod',
      label: 'Payment Method',
      value: ({ txn }) => withoutOldBooks(txn.paymentMethod),
    },
    exactColumn('unpaid', 'Unpaid', ({ txn, isFirst }) => (isFirst ? (txn.open ?? 0) : undefined)),
    // These tell parties and items of one name apart.
    ...PARTY_MARKS.map((field): ListColumn<ExportedLine> => ({
      key: field,
      label: typed(field).label,
      sortType: 'text',
      value: ({ txn }) => getPartyById(txn.partyId)?.[field],
    })),
    { ...NAMESAKE, value: ({ txn }) => namesakeOf(getPartyById(txn.partyId)) },
    { key: 'itemCode', label: 'Item Code', sortType: 'text', value: ({ line }) => getItemById(line?.itemId)?.itemCode },
  ];
}
