import {
  SAMPLE_TXNS,
  boxesOfLine,
  formatNum,
  formatRs,
  getItemById,
  getItemName,
  getItemsByName,
  getPartyByName,
  getPartyName,
  getTxnsByRef,
  getUnitShort,
  isBoxLikeUnit,
  nextFormattedRef,
  txnsByKind,
  type ItemRow,
  type LedgerDraft,
  type LedgerLine,
  type LedgerTxnRow,
} from '#data/books';
import { moneyColumn } from '#forms/lists/columns';
import type { ListColumn } from '#kit';
import { PAYMENT_METHODS } from '#shared/records/money';
import { word } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { parseDisplayDate } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { isInCash, isOnCredit, methodsFor, paymentLabel } from '#shared/rules/paymentMethods';
import { dateIn, figureIn, isFilled, isTotal } from './cells';
import { Refusal, exported, type ImportExportDomain, type ListRow } from './domain';
import { ownUnitOf, unitCalled, unitOfItem, type UnitOfItem } from './units';

interface LedgerKind {
  key: 'sales' | 'purchases';
  docKey: 'sale-invoices' | 'purchase-bills';
  fallbackPrefix: string;
  partyLabel: string;
  /** What one document is, as the headings of its price and date call it. */
  named: 'Sale' | 'Purchase';
}

/** The ways to pay that a sheet can name. */
export const METHODS = methodsFor('doc');

/**
 * How a document of the time before these books is paid. The program knows no rule for it, so it moves no money: today's
 * cash and balances have it already.
 */
const OLD_BOOKS = 'old books';

export const isKnownMethod = (text: string): boolean =>
  [...PAYMENT_METHODS, OLD_BOOKS].some((method) => method === text.trim().toLowerCase());

export const SALES = makeLedgerDomain({
  key: 'sales',
  docKey: 'sale-invoices',
  fallbackPrefix: 'INV',
  partyLabel: 'Customer',
  named: 'Sale',
});

export const PURCHASES = makeLedgerDomain({
  key: 'purchases',
  docKey: 'purchase-bills',
  fallbackPrefix: 'BILL',
  partyLabel: 'Supplier',
  named: 'Purchase',
});

function makeLedgerDomain({ key, docKey, fallbackPrefix, partyLabel, named }: LedgerKind): ImportExportDomain {
  const { txnTitle, isSale, table } = DOC_KINDS[docKey];
  const methods = METHODS.map(({ method }) => method).reverse();
  return {
    key,
    label: `${named}s`,
    noun: named.toLowerCase(),
    matching: 'always creates',
    dbColumns: [
      {
        key: 'date',
        label: 'Date',
        required: true,
        alsoCalled: `Bill Date, ${named} Date, Voucher Date, Day, Tareekh, تاریخ`,
      },
      {
        key: 'party',
        label: partyLabel,
        alsoCalled: `${partyLabel} Name, Party, Party Name, Name, Account Name, نام, گاہک, کسٹمر, سپلائر, پارٹی`,
      },
      {
        key: 'item',
        label: 'Item',
        required: true,
        alsoCalled: 'Item Name, Product, Product Name, Description, Particulars, آئٹم, چیز, تفصیل',
      },
      { key: 'qty', label: 'Quantity', required: true, alsoCalled: `${named} Qty, تعداد, مقدار` },
      { key: 'unit', label: 'Unit', alsoCalled: 'UOM, Unit of Measure, Packing, یونٹ' },
      {
        key: 'price',
        label: 'Price',
        required: true,
        orElse: 'total',
        alsoCalled: `Unit Price, ${named} Price, Item Price, قیمت, ریٹ`,
      },
      {
        key: 'paymentMethod',
        label: `Payment Method (${methods.join('/')})`,
        alsoCalled: 'Payment, Paid By, Payment Type, Payment Mode, Mode, Terms, Status, ادائیگی',
      },
      { key: 'ref', label: 'Reference No.', alsoCalled: 'Bill No, Voucher No, Receipt No, Ref No, Ref, Bill, بل نمبر' },
      {
        key: 'total',
        label: 'Total',
        isExtra: true,
        alsoCalled: 'Net Total, Net Amount, Bill Total, Total Amount, Grand Total, Amount, رقم, کل رقم',
      },
      { key: 'unpaid', label: 'Unpaid', isExtra: true, alsoCalled: 'Due, Balance Due, Amount Due, Remaining' },
    ],
    gather: billsIn,
    plan(rows) {
      const bill = billOf(rows);
      const { ref = '', party: partyName = '', date: typedDate = '' } = bill;
      const lines = rows.map(lineIn);
      const party = getPartyByName(partyName);
      const date = dateIn(typedDate);
      if (partyName && !party) throw new Refusal(`party '${partyName}' not found — import Parties first`);
      if (!typedDate) throw new Refusal('date is required');
      if (!date) throw new Refusal(`date '${typedDate}' is not valid. Write the day first, such as 31/12/2025`);

      const sum = withoutDust(lines.reduce((all, { qty, price }) => all + qty * price, 0));
      const total = totalIn(rows, sum);
      const due = figureIn(bill.unpaid ?? '')?.amount;
      // Who owes less than the whole has paid the rest.
      const method = word(bill.paymentMethod?.toLowerCase(), party && (due ?? total) >= total ? 'credit' : 'cash');
      const unpaid = due ?? (isOnCredit(method) ? total : 0);
      const name = party?.name ?? (isSale ? 'Walk-in customer' : 'No supplier');
      const paid = isOnCredit(method) ? 'on credit' : (paymentLabel(method) ?? method).toLowerCase();
      const text = () =>
        [
          `${named} of ${inWords(date)}`,
          lines.map((line) => line.text).join(', '),
          formatRs(total),
          unpaid > 0 && unpaid < total ? `${formatRs(unpaid)} unpaid` : paid,
        ].join(' · ');
      const stored = ref && getTxnsByRef(ref).find(({ __src }) => __src.table === table);
      if (stored && stored.date === date && formatRs(stored.total) === formatRs(total))
        return { action: 'keep', name, text, writes: [] };
      if (stored)
        throw new Refusal(`another document has the number ${ref}. Give this one a number of its own, or none`);
      if (!isKnownMethod(method)) throw new Refusal(`'${method}' is no way to pay that the shop knows`);
      if (unpaid > total) throw new Refusal(`${formatRs(unpaid)} can't be unpaid of ${formatRs(total)}`);
      if (unpaid > 0 && !party) throw new Refusal('party is required');

      const areGoodsCounted = bill.shelf === 'stay';
      const isMoneyCounted = bill.money === 'stay';
      const draft: LedgerDraft = {
        docKey,
        type: txnTitle,
        ref: ref || nextFormattedRef(docKey, SAMPLE_TXNS, fallbackPrefix),
        date,
        partyId: party?.id ?? null,
        items: lines.map(({ line }) => line),
        total,
        // What the whole bill is less than its items is a discount. What it is more is a tax.
        ...(total !== sum && {
          subtotal: sum,
          discount: withoutDust(Math.max(0, sum - total)),
          tax: withoutDust(Math.max(0, total - sum)),
        }),
        balance: isMoneyCounted ? 0 : unpaid,
        paymentMethod: isMoneyCounted ? word(OLD_BOOKS, 'cash') : method,
        ...(areGoodsCounted && { allowNegativeStock: true }),
      };
      const sign = isSale ? -1 : 1;
      const moved = lines.map(({ line, baseQty }) => ({ id: line.itemId, stockDelta: sign * baseQty }));
      // Today's stock was counted after such a document, so what that one moves is given back.
      const back = moved
        .filter(({ stockDelta }) => stockDelta !== 0)
        .map((one) => ({ ...one, stockDelta: -one.stockDelta }));
      return {
        action: 'create',
        name,
        text,
        writes: [
          { kind: 'postLedgerTxn', draft },
          ...(areGoodsCounted && back.length > 0 ? [{ kind: 'setItemFigures' as const, items: back }] : []),
        ],
        moves: {
          stock: areGoodsCounted ? 0 : moved.reduce((all, { stockDelta }) => all + stockDelta, 0),
          cash: isInCash(draft.paymentMethod) ? -sign * (total - unpaid) : 0,
          [isSale ? 'toReceive' : 'toPay']: draft.balance,
        },
        codes: ref ? [ref] : [],
      };
    },
    ...exported({
      columns: columnsOf(partyLabel, isSale),
      id: ({ id }) => id,
      records: () => txnsByKind(docKey).flatMap(exportedLines),
      domain: 'ledger',
      beside: ['partyNames', 'itemNames', 'units'],
    }),
  };
}

/** Rows with one number, day and party are one bill. So are those that name no day and party, with the row above them. */
function billsIn(rows: readonly ListRow[]): ListRow[][] {
  const bills = new Map<string, ListRow[]>();
  let key = '';
  for (const row of rows) {
    const [ref = '', ...others] = ['ref', 'date', 'party'].map((field) => row.cells[field]?.trim() ?? '');
    const isNext = !others.some(Boolean) && (!ref || key.startsWith(`${ref} | `)) && !!row.cells.item?.trim();
    if (!isNext) key = ref ? [ref, ...others].join(' | ') : `row ${row.number}`;
    bills.set(key, [...(bills.get(key) ?? []), row]);
  }
  return [...bills.values()];
}

/** What a bill says of itself: each field from the first row that has it. */
function billOf(rows: readonly ListRow[]): Partial<Record<string, string>> {
  const filled = rows.flatMap(({ cells }) => Object.entries(cells).filter(([, text]) => text.trim()));
  return Object.fromEntries(filled.reverse().map(([key, text]) => [key, text.trim()]));
}

interface BillLine {
  qty: number;
  price: number;
  line: LedgerLine;
  /** What it moves, in the item's own unit. */
  baseQty: number;
  text: string;
}

function lineIn({ cells, leftOut }: ListRow): BillLine {
  const { item: typed = '', unit = '' } = cells;
  const itemName = typed.trim();
  const [item] = getItemsByName(itemName);
  const [qty, price, total] = [cells.qty, cells.price, cells.total].map((text = '') => figureIn(text));
  if (leftOut) throw new Refusal(leftOut);
  if (!itemName) throw new Refusal('item is required');
  if (isTotal(itemName)) throw new Refusal('it is a total of other rows');
  if (!item) throw new Refusal(`item '${itemName}' not found — import Products first`);
  if (!qty || qty.amount <= 0) throw new Refusal('quantity must be greater than zero');
  const ofOne = isFilled(cells.price ?? '') ? price?.amount : total && total.amount / qty.amount;
  if (ofOne === undefined) throw new Refusal(`price '${cells.price?.trim() ?? ''}' is not a number`);

  const names = [unit, qty.word, price?.word ?? ''].filter(isFilled);
  const [sold = unitSold('', item), other] = names.map((name) => unitSold(name, item));
  if (other && other.unitId !== sold.unitId)
    throw new Refusal(`it names two units, ${names.join(' and ')}. Write its quantity and price for one of them`);
  // A line in boxes is stored as what is in them, as the till stores it.
  const line = isBoxLikeUnit(item, sold.unitId)
    ? { qty: withoutDust(qty.amount * sold.size), unitId: item.unitId ?? 0, price: ofOne / sold.size }
    : { qty: qty.amount, unitId: sold.unitId, price: ofOne };
  return {
    qty: qty.amount,
    price: ofOne,
    line: { itemId: item.id, ...line },
    baseQty: item.kind === 'service' ? 0 : withoutDust(qty.amount * sold.size),
    text: [formatNum(qty.amount), getUnitShort(sold.unitId), item.name].filter(Boolean).join(' '),
  };
}

/** An item without a unit is counted in whatever it is sold in. */
function unitSold(name: string, item: ItemRow): UnitOfItem {
  if (ownUnitOf(item) || !name) return unitOfItem(name, item);
  const unit = unitCalled(name);
  if (!unit) throw new Refusal(`unit '${name}' not found — import Units first`);
  return { unitId: unit.id, size: 1 };
}

/** The total of a bill. Some lists have that of each row, and some that of the whole bill, once or beside each row. */
function totalIn(rows: readonly ListRow[], sum: number): number {
  const texts = rows.map(({ cells }) => cells.total ?? '').filter(isFilled);
  const totals = texts.map((text) => figureIn(text)?.amount ?? NaN);
  if (totals.some((total) => !(total >= 0))) throw new Refusal(`total '${texts[0]}' is not a number`);
  const [first = sum] = totals;
  const ofRows = withoutDust(totals.reduce((all, total) => all + total, 0));
  const listed = totals.length > 1 && (ofRows === sum || new Set(totals).size > 1) ? ofRows : first;
  // An export has three decimals. What is lost by that is no discount.
  return formatNum(listed) === formatNum(sum) ? sum : listed;
}

export const inWords = (date: string): string =>
  parseDisplayDate(date)?.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year: 'numeric' }) ?? date;

/** The rows of bills without a number that are in the books, by their day, party, items and amounts. */
export function storedAlready(list: string, rows: readonly ListRow[]): ListRow[] {
  const keyOf = (date = '', partyId = 0, itemId = 0, amount = 0): string =>
    [date, partyId, itemId, amount.toFixed(2)].join(' ');
  const keysOf = (bill: readonly ListRow[]): string[] => {
    const { date = '', party = '' } = billOf(bill);
    const [day, partyId] = [dateIn(date), getPartyByName(party)?.id];
    return bill.map(({ cells }) => {
      const [qty = 0, price, total] = [cells.qty, cells.price, cells.total].map((text = '') => figureIn(text)?.amount);
      return keyOf(day, partyId, getItemsByName(cells.item ?? '')[0]?.id, price === undefined ? total : qty * price);
    });
  };
  const unnumbered = billsIn(rows).filter((bill) => !billOf(bill).ref);
  const docs = unnumbered.length > 0 ? txnsByKind(list === SALES.key ? 'sale-invoices' : 'purchase-bills') : [];
  const stored = new Set(
    docs.flatMap(({ date, partyId, items }) =>
      items.map(({ itemId, qty, price }) => keyOf(date, partyId, itemId, qty * price)),
    ),
  );
  return unnumbered.filter((bill) => keysOf(bill).every((key) => stored.has(key))).flat();
}

/** A line of a document as an export has it. What is said of the whole document stands beside its first one. */
interface ExportedLine {
  id: string;
  txn: LedgerTxnRow;
  line?: LedgerLine;
  isFirst: boolean;
}

const exportedLines = (txn: LedgerTxnRow): ExportedLine[] =>
  (txn.items.length > 0 ? txn.items : [undefined]).map((line, place) => ({
    id: `${txn.__src.pk}-${place}`,
    txn,
    line,
    isFirst: place === 0,
  }));

/** A line as it was entered: two boxes at 1,100, not 24 pieces at 45.833. */
function asEntered(line: LedgerLine, isSale: boolean): Pick<LedgerLine, 'qty' | 'price' | 'unitId'> {
  const item = getItemById(line.itemId);
  const boxes = item && boxesOfLine(item, line, isSale);
  const units = [item?.secondaryUnitId, unitCalled('Box')?.id];
  const unitId = boxes && units.find((id) => isBoxLikeUnit(item, id));
  return boxes && unitId ? { ...boxes, unitId } : { ...line, unitId: line.unitId || (item?.unitId ?? 0) };
}

function columnsOf(partyLabel: string, isSale: boolean): ListColumn<ExportedLine>[] {
  const entered = ({ line }: ExportedLine) => line && asEntered(line, isSale);
  return [
    { key: 'date', label: 'Date', sortType: 'date', width: 110, value: ({ txn }) => txn.date },
    { key: 'ref', label: 'Reference No.', sortType: 'text', value: ({ txn }) => txn.ref },
    { key: 'party', label: partyLabel, width: 180, value: ({ txn }) => getPartyName(txn.partyId) },
    { key: 'item', label: 'Item', width: 180, value: ({ line }) => getItemName(line?.itemId) },
    { key: 'qty', label: 'Quantity', align: 'right', sortType: 'num', width: 90, value: (line) => entered(line)?.qty },
    { key: 'unit', label: 'Unit', width: 80, value: (line) => getUnitShort(entered(line)?.unitId) },
    moneyColumn('price', 'Price', undefined, (line) => entered(line)?.price),
    moneyColumn('total', 'Total', undefined, ({ txn, isFirst }) => (isFirst ? txn.total : undefined)),
    { key: 'paymentMethod', label: 'Payment Method', value: ({ txn }) => txn.paidBy ?? txn.paymentMethod },
    moneyColumn('unpaid', 'Unpaid', undefined, ({ txn, isFirst }) => (isFirst ? (txn.open ?? 0) : undefined)),
  ];
}
