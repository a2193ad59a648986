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
  getUsualPrice,
  isClosedDay,
  lineAsSold,
  nameOfItem,
  nextFormattedRef,
  normLower,
  partyNameOf,
  toBaseQty,
  txnsBetween,
  type ItemRow,
  type LedgerDraft,
  type LedgerLine,
  type LedgerTxnRow,
  type PartyRow,
} from '#data/books';
import type { ListColumn } from '#kit';
import { nameWithSize } from '#shared/records/items';
import { PAYMENT_METHODS } from '#shared/records/money';
import { word } from '#shared/records/values';
import { costOf, priceThatMakes, withoutDust } from '#shared/rules/amounts';
import { balanceOrNothing } from '#shared/rules/balances';
import { inClosedYear } from '#shared/rules/closedYear';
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
import { hasAmounts, isOfBill, readBill, refuseOdd, sumOf, sumsIn, unpaidIn } from './billSums';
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
import { BILL_ITEM_FINDER } from './products';
import { onlyOne, recordOf, recordsOf } from './records';
import { isPackOf, secondUnitOf, unitCalled, unitIn, type UnitOfItem } from './units';

/** Whether a sheet names a way to pay by the shop's own word. */
export const isKnownMethod = (text: string): boolean => PAYMENT_METHODS.some((method) => method === text.toLowerCase());

/** A field that only some lists have. */
const extra = (key: string, label: string, alsoCalled: string): ImportColumn => ({
  key,
  label,
  alsoCalled,
  isExtra: true,
});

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
      { key: 'unit', label: 'Unit', alsoCalled: 'UOM, Unit of Measure, یونٹ, اکائی' },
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
        holds: 'words',
        alsoCalled: 'Payment, Cash/Credit, Paid By, Payment Type, Payment Mode, Mode, Terms, Paid, ادائیگی',
      },
      { key: 'ref', label: 'Reference No.', alsoCalled: 'Bill No, Voucher No, Receipt No, Ref No, Ref, Bill, بل نمبر' },
      {
        key: 'kind',
        label: 'Transaction Type',
        isExtra: true,
        alsoCalled: 'Type, Txn Type, Voucher Type, Vch Type, Document Type',
        words: /^\s*(sale|purchase)/i,
      },
      extra('status', 'Status', 'Payment Status, Bill Status, Invoice Status'),
      extra('remarks', 'Remarks', 'Remark, Note, Notes, Comment, Comments'),
      extra('total', 'Total', 'Net Total, Net Amount, Net, Bill Total, Total Amount, Grand Total, Amount, رقم, کل رقم'),
      extra('discount', 'Discount', 'Disc, Less, Discount Amount, Discount %, Disc %, Less %, رعایت, ڈسکاؤنٹ'),
      extra('tax', 'Tax', 'Sale Tax, GST, VAT, Tax Amount, GST Amount, Tax %, Sale Tax %, GST %, ٹیکس'),
      {
        ...extra(
          'paid',
          'Paid',
          'Paid Amount, Amount Paid, Received, Amount Received, Cash Received, Cash, Advance, Payment, وصول, ادا',
        ),
        holds: 'figures',
      },
      extra('byBank', 'Paid by Bank', 'Card, Card Amount, Bank Amount, Online Amount'),
      extra('unpaid', 'Unpaid', 'Due, Balance Due, Amount Due, Remaining, Balance, Baqaya, Udhar, بقایا, ادھار'),
      ...PARTY_MARKS.map((field): ImportColumn => ({ ...typed(field), isExtra: true })),
      NAMESAKE,
      extra('itemCode', 'Item Code', 'Product Code, Barcode, ISBN, SKU, Code, Part No'),
    ],
    gather: billsIn,
    plan(rows) {
      const said = billOf(rows);
      const { ref = '', party: partyName = '', date: typedDate = '' } = said;
      const date = dateIn(typedDate);
      const bill = readBill(rows, isSale);
      const { costs, discount, tax, total } = bill;
      const [stored] = storedBills(key, ref);
      if (stored) {
        const isSame = stored.date === date && normLower(partyNameOf(stored)) === normLower(partyName);
        // A bill of a deleted item is in the books as well.
        if (isSame && formatRs(stored.total) === formatRs(total)) {
          const [open, left] = [stored.open ?? 0, unpaidIn(rows, bill)];
          if (left === undefined || balanceOrNothing(open - left) <= 0)
            return { action: 'keep', name: partyName, text: () => `${named} ${ref}` };
          throw new Refusal(
            `the books have it with ${formatRs(open)} unpaid, and the list with ${formatRs(left)}. Enter what was paid since under ${isSale ? 'Payment-In' : 'Payment-Out'}`,
          );
        }
        throw new Refusal(
          `the books have ${ref} of that day over ${formatRs(stored.total)}. If it is the same bill, correct it there. If not, give this one another number`,
        );
      }

      const refused = rows.map(({ leftOut, cells }) => leftOut ?? cells.refused).find(Boolean);
      if (refused) throw new Refusal(refused);
      const lines = rows.flatMap((row, place) => (isOfBill(row) ? [] : [lineIn(row, costs[place] ?? 0)]));
      if (lines.length === 0 && !rows.some(hasAmounts)) throw new Refusal('item is required');
      if (lines.length === 0)
        throw new Refusal(
          'it has amounts and no item. Write the number of its bill in it, or enter money under Payment-In or Payment-Out',
        );
      const party = onlyOne(partiesOfBill(rows), partyName, PARTY_FINDER);
      const whose = [partyName, said.phone].filter(Boolean).join(', ');
      if (partyName && !party) throw new Refusal(`party '${whose}' not found — import Parties first`);
      if (!typedDate) throw new Refusal('date is required');
      if (!date) throw new Refusal(`date '${typedDate}' is not valid. Write the day first, such as 31/12/2025`);
      if (isClosedDay(date)) throw new Refusal(inClosedYear(date));
      refuseOdd(rows, bill);
      const sum = sumOf(costs);

      const isMoneyCounted = said.money === 'stay';
      const listed = word(saidIn(rows, key), partyName ? 'credit' : 'cash');
      // What has been paid of a credit bill since then is part of what its party owes today.
      const isPaidSince = isMoneyCounted && sumsIn(rows, 'paid').length === 0 && said.paymentMethod === 'credit';
      const left = (isPaidSince ? undefined : unpaidIn(rows, bill)) ?? (isOnCredit(listed) ? total : 0);
      // A weighed item costs parts of a paisa, which no list of what is owed has.
      const unpaid = balanceOrNothing(total - left) === 0 ? total : withoutDust(balanceOrNothing(left));
      // Who owes less than the whole has paid the rest.
      const method = isOnCredit(listed) && unpaid < total ? 'cash' : listed;
      const name = (party?.name ?? partyName) || (isSale ? 'Walk-in customer' : 'No supplier');
      const account = isMoneyCounted ? undefined : getBankAccountById(Number(said.account));
      const intoNone = goesThroughBank(method) && !isMoneyCounted ? ', which reaches no bank account' : '';
      // A bill "by cash" may have nothing paid yet.
      const way =
        unpaid > 0 ? 'on credit' : (account?.name ?? `${paymentLabel(method) ?? method}${intoNone}`.toLowerCase());
      const text = () =>
        [
          [named, ref, 'of', inWords(date)].filter(Boolean).join(' '),
          lines.map((line) => line.text).join(', '),
          formatRs(total),
          discount > 0 && `after ${formatRs(discount)} discount`,
          tax > 0 && `with ${formatRs(tax)} tax`,
          unpaid > 0 && unpaid < total ? `${formatRs(unpaid)} unpaid` : way,
        ]
          .filter(Boolean)
          .join(' · ');
      if (!isKnownMethod(method))
        throw new Refusal(
          `'${method}' is no way to pay that the shop knows. If it says something else, choose no column for it`,
        );
      if (unpaid > 0 && !partyName) throw new Refusal('party is required');

      const areGoodsCounted = said.shelf === 'stay';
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
      const isToCome = (parseDisplayDate(date) ?? 0) > new Date();
      return {
        action: 'create',
        name,
        text,
        odd: isToCome ? 'its day is still to come' : lines.find(({ odd }) => odd)?.odd,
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

/** Each question about a long list looks at its bills, and few answers change them. */
const billsOfRows = new WeakMap<readonly ListRow[], readonly (readonly ListRow[])[]>();

/** Rows with one number are one bill, unless they name two days or parties. A return may have the number of its sale. */
export function billsIn(rows: readonly ListRow[]): readonly (readonly ListRow[])[] {
  const known = billsOfRows.get(rows);
  if (known) return known;
  const bills: { rows: ListRow[]; said: string[] }[] = [];
  const numbered = new Map<string, typeof bills>();
  let above: (typeof bills)[number] | undefined;
  for (const row of rows) {
    const said = ['date', 'party', 'kind'].map((key) => normLower(row.cells[key] ?? ''));
    const isTotal = row.leftOut === A_TOTAL;
    const number = isTotal ? '' : (row.cells.ref ?? '');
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
  const found = bills.map((bill) => bill.rows);
  billsOfRows.set(rows, found);
  return found;
}

/** Filled where a row is of the same bill as the one above. */
export const WITH_ROW_ABOVE = 'with row above';

/** What a bill says of itself: each field from the first row that has it. */
export function billOf(rows: readonly ListRow[]): Cells {
  const said: Record<string, string> = {};
  for (const { cells } of rows) for (const key in cells) said[key] ||= cells[key] ?? '';
  const { party = '', ...bill } = said;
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

/** A line of a bill, with what it costs and what it moves in the item's own unit. */
function lineIn({ cells }: ListRow, cost: number) {
  const itemName = cells.item ?? '';
  if (!itemName) throw new Refusal('item is required');
  if (!isFilled(cells.qty))
    throw new Refusal(
      `“${itemName}” has no quantity. Write 1 for a charge such as cartage, put a discount in a column of its own, and enter money under Payment-In or Payment-Out`,
    );
  const item = recordOf({ cells: { ...cells, name: itemName } }, BILL_ITEM_FINDER);
  if (!item) throw new Refusal(`item '${itemName}' not found — import Products first`);
  const qty = numberIn('Quantity', cells.qty);
  if (qty <= 0)
    throw new Refusal('quantity must be greater than zero. Enter returned goods under Sale Return or Purchase Return');
  if (!isFilled(cells.price) && !isFilled(cells.total)) throw new Refusal('price is required');
  if (!isFilled(cells.price) && isFilled(cells.discount) && figureIn(cells.discount) !== 0)
    throw new Refusal(
      `“${itemName}” has a discount and no price. If its amount is what was paid, choose no column for the discount`,
    );
  for (const key of ['price', 'total', 'paid', 'byBank', 'unpaid']) if (isFilled(cells[key])) numberIn(key, cells[key]);
  const price = cost / qty;
  if (price < 0) throw new Refusal(`“${itemName}” is below zero. Write a discount in a column of its own`);
  const unit = cells.unit ?? '';
  const sold = unitIn(unit, item);
  if (!sold) throw new Refusal(unknownSize(unit, item.name));
  // "10x10" and "24" say what a pack holds, and not whether packs are counted.
  if (sold.size !== 1 && /\p{Number}/u.test(unit) && !unitCalled(unit))
    throw new Refusal(`“${unit}” is no unit of the shop. Write the one that the quantity counts, such as Pcs`);
  const soldUnit = getUnitShort(sold.unitId) || unit;
  // A line in boxes is stored as what is in them, as the till stores it.
  const baseQty = withoutDust(qty * sold.size);
  const line =
    isPackOf(item, sold) || (sold.size !== 1 && !sold.unitId)
      ? { qty: baseQty, unitId: item.unitId ?? 0, price: price / sold.size, soldQty: qty, soldUnit }
      : { qty, unitId: sold.unitId, price };
  const odd = priceOfOther(item, sold, price);
  if (odd && !unit) throw new Refusal(`${odd}. Write the unit of the quantity in a column for it`);
  return {
    line: { itemId: item.id, ...line },
    baseQty: item.kind === 'service' ? 0 : baseQty,
    text: `${[formatNum(qty), soldUnit, nameWithSize(item)].filter(Boolean).join(' ')} at ${formatRs(price)}`,
    odd,
  };
}

export const unknownSize = (unit: string, item: string): string =>
  `nothing says what one ${unit} of “${item}” holds. Add it to the item's units in its form first`;

/**
 * What to say of a price that is rather that of the item's other unit. Whoever writes no unit may mean cartons, and whoever
 * sells cartons may write the price of a piece.
 */
function priceOfOther(item: ItemRow, sold: UnitOfItem, price: number): string | false {
  const other = sold.size === 1 ? secondUnitOf(item) : { unitId: item.unitId ?? 0, size: 1 };
  const isOfOther = other && sizeThatFits(item, price, [sold.size, other.size]) === other.size;
  return (
    !!isOfOther && `${formatRs(price)} for “${item.name}” is rather the price of one ${getUnitShort(other.unitId)}`
  );
}

/** Which of two units a price is rather for, by how many of the item's own one they hold; none where the books don't tell. */
export function sizeThatFits(item: ItemRow, price: number, [size, other]: readonly [number, number]) {
  const [off, ofOther] = [size, other].map((one) => Math.abs(Math.log(price / getUsualPrice(item, one))));
  return off === ofOther ? undefined : (off ?? 0) < (ofOther ?? 0) ? size : other;
}

export const inWords = (date: string): string =>
  parseDisplayDate(date)?.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year: 'numeric' }) ?? date;

/** The documents in the books that have a number which a list's bill wants. Sales and purchases are numbered apart. */
export const storedBills = (list: string, ref = ''): readonly LedgerTxnRow[] =>
  ref ? getTxnsByRef(ref).filter(({ __src }) => __src.table === list) : [];

/** The bills whose numbers the books don't have. */
export const newBills = (list: string, rows: readonly ListRow[]): (readonly ListRow[])[] =>
  billsIn(rows).filter((bill) => !bill.some(({ cells }) => storedBills(list, cells.ref).length > 0));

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
  const listed = new Map<string, (readonly ListRow[])[]>();
  // The first list of a new shop is long, and has nothing to be compared with.
  for (const { bill, ref, day, party } of docs.length > 0 ? dated : []) {
    const { costs: ofRows } = readBill(bill, isSale);
    const costs = bill.flatMap((row, place) =>
      isOfBill(row) ? [] : [[row.cells.item ?? '', ofRows[place] ?? 0] as const],
    );
    const mark = ref || markOf(day, party, costs);
    listed.set(mark, [...(listed.get(mark) ?? []), bill]);
  }
  const found = docs.map((txn) => {
    const costs = txn.items.map(({ itemId, qty, price }) => [nameOfItem(itemId), qty * price] as const);
    return listed.has(txn.ref) ? [] : listed.get(markOf(txn.date, partyNameOf(txn), costs))?.shift();
  });
  const same = found.flatMap((bill = []) => bill);
  const others = newBills(list, [...listed.values()].flat(2)).flat();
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

/** A line as it was sold, or in the unit that counts the stock, where its item has the other no more, or with another size. */
function lineAsListed(line: LedgerLine): ReturnType<typeof lineAsSold> {
  const item = getItemById(line.itemId);
  if (!item) return { ...line, unit: getUnitShort(line.unitId) };
  const [sold, qty] = [lineAsSold(line), withoutDust(toBaseQty(item, line))];
  const size = unitIn(sold.unit, item)?.size;
  if (size && withoutDust(size * sold.qty) === qty) return sold;
  return { qty, price: priceThatMakes(costOf(line.qty, line.price), qty), unit: getUnitShort(item.unitId) };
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
