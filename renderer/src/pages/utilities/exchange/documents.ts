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
import type { ListColumn } from '#kit';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { PAYMENT_METHODS } from '#shared/records/money';
import { word } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { parseDisplayDate } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { goesThroughBank, isInCash, isOnCredit, methodsFor, paymentLabel } from '#shared/rules/paymentMethods';
import { dateIn, figureIn, isFilled, isTotal } from './cells';
import { exported, leftOut, type ImportExportDomain, type ListRow, type Moves } from './domain';
import { ownUnitOf, unitCalled, unitOfItem, unknownSize, type UnitOfItem } from './units';

interface LedgerKind {
  key: 'sales' | 'purchases';
  label: string;
  docKey: 'sale-invoices' | 'purchase-bills';
  fallbackPrefix: string;
  partyLabel: string;
  noun: 'sale' | 'purchase';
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
  label: 'Sales',
  docKey: 'sale-invoices',
  fallbackPrefix: 'INV',
  partyLabel: 'Customer',
  noun: 'sale',
});

export const PURCHASES = makeLedgerDomain({
  key: 'purchases',
  label: 'Purchases',
  docKey: 'purchase-bills',
  fallbackPrefix: 'BILL',
  partyLabel: 'Supplier',
  noun: 'purchase',
});

function makeLedgerDomain({ key, label, docKey, fallbackPrefix, partyLabel, noun }: LedgerKind): ImportExportDomain {
  const { txnTitle, isSale, table } = DOC_KINDS[docKey];
  const named = isSale ? 'Sale' : 'Purchase';
  return {
    key,
    label,
    noun,
    matching: 'always creates',
    dbColumns: [
      {
        key: 'date',
        label: 'Date',
        required: true,
        alsoCalled: ['Bill Date', `${named} Date`, 'Voucher Date', 'Day', 'Tareekh', 'تاریخ'],
      },
      {
        key: 'party',
        label: partyLabel,
        alsoCalled: [`${partyLabel} Name`, 'Party', 'Party Name', 'Name', 'Account Name', 'نام', 'گاہک', 'پارٹی'],
      },
      {
        key: 'item',
        label: 'Item',
        required: true,
        alsoCalled: ['Item Name', 'Product', 'Product Name', 'Description', 'Particulars', 'آئٹم', 'چیز', 'تفصیل'],
      },
      { key: 'qty', label: 'Quantity', required: true, alsoCalled: [`${named} Qty`, 'تعداد', 'مقدار'] },
      { key: 'unit', label: 'Unit', alsoCalled: ['UOM', 'Unit of Measure', 'Packing', 'یونٹ'] },
      {
        key: 'price',
        label: 'Price',
        required: true,
        alsoCalled: ['Unit Price', `${named} Price`, 'Item Price', 'قیمت', 'ریٹ'],
      },
      {
        key: 'paymentMethod',
        label: `Payment Method (${METHODS.map(({ method }) => method)
          .reverse()
          .join('/')})`,
        alsoCalled: ['Payment', 'Paid By', 'Payment Type', 'Payment Mode', 'Mode', 'Terms', 'Status', 'ادائیگی'],
      },
      {
        key: 'ref',
        label: 'Reference No.',
        alsoCalled: ['Bill No', 'Voucher No', 'Receipt No', 'Ref No', 'Ref', 'Bill', 'Bill #', 'بل نمبر'],
      },
      {
        key: 'total',
        label: 'Total',
        isExtra: true,
        alsoCalled: ['Net Total', 'Net Amount', 'Bill Total', 'Total Amount', 'Grand Total', 'Amount', 'رقم', 'کل رقم'],
      },
      { key: 'unpaid', label: 'Unpaid', isExtra: true, alsoCalled: ['Due', 'Balance Due', 'Amount Due', 'Remaining'] },
    ],
    gather: billsIn,
    plan(rows) {
      const lines = rows.map(lineIn);
      const faults = rows.flatMap(({ number }, place) => {
        const line = lines[place];
        return typeof line === 'string' ? [{ row: number, why: line }] : [];
      });
      const bill = billOf(rows);
      const { ref = '', party: partyName = '', date: typedDate = '', bankAccount } = bill;
      if (faults.length > 0) {
        const others = rows.filter(({ number }) => !faults.some(({ row }) => row === number));
        const why = `row ${faults[0]?.row} is of the same bill, and can't be imported`;
        return { ...leftOut(others, why), leftOut: [...faults, ...others.map(({ number }) => ({ row: number, why }))] };
      }
      const party = getPartyByName(partyName);
      if (partyName && !party) return leftOut(rows, `party '${partyName}' not found — import Parties first`);
      if (!typedDate) return leftOut(rows, 'date is required');
      const date = dateIn(typedDate);
      if (!date) return leftOut(rows, `date '${typedDate}' is not valid. Write the day first, such as 31/12/2025`);
      if (rows.some(({ cells }) => isOther(cells.party, partyName) || isOther(cells.date, typedDate)))
        return leftOut(
          rows,
          `the number ${ref} stands beside several days or names. Give each bill a number of its own`,
        );

      const items = lines.filter((line) => typeof line !== 'string');
      const sum = withoutDust(items.reduce((total, { qty, price }) => total + qty * price, 0));
      const total = totalIn(rows, sum);
      const method = word(bill.paymentMethod?.toLowerCase(), party ? 'credit' : 'cash');
      if (!isKnownMethod(method)) return leftOut(rows, `'${method}' is no way to pay that the shop knows`);
      if (total === undefined || total < 0) return leftOut(rows, 'its total is not a number');
      const unpaid = figureIn(bill.unpaid ?? '')?.amount ?? (isOnCredit(method) ? total : 0);
      if (unpaid < 0 || unpaid > total)
        return leftOut(rows, `${formatRs(unpaid)} can't be unpaid of ${formatRs(total)}`);
      if (unpaid > 0 && !party) return leftOut(rows, 'party is required');

      const [isCounted, isOld] = [bill.shelf === 'stay', bill.money === 'stay'];
      const draft: LedgerDraft = {
        docKey,
        type: txnTitle,
        ref: ref || nextFormattedRef(docKey, SAMPLE_TXNS, fallbackPrefix),
        date,
        partyId: party?.id ?? null,
        items: items.map(({ line }) => line),
        total,
        // What the whole bill is less than its items is a discount. What it is more is a tax.
        ...(total !== sum && {
          subtotal: sum,
          discount: withoutDust(Math.max(0, sum - total)),
          tax: withoutDust(Math.max(0, total - sum)),
        }),
        balance: isOld ? 0 : unpaid,
        paymentMethod: isOld ? word(OLD_BOOKS, 'cash') : method,
        ...(goesThroughBank(method) && Number(bankAccount) > 0 && { bankAccountId: Number(bankAccount) }),
        ...(isCounted && { allowNegativeStock: true }),
      };
      const name = party?.name ?? (isSale ? 'Walk-in customer' : 'No supplier');
      const paid = isOnCredit(method) ? 'on credit' : (paymentLabel(method) ?? method).toLowerCase();
      const text = [
        `${named} of ${inWords(date)}`,
        items.map(({ text: each }) => each).join(', '),
        formatRs(total),
        unpaid > 0 && unpaid < total ? `${formatRs(unpaid)} unpaid` : paid,
      ].join(' · ');
      const stored = ref ? getTxnsByRef(ref).find(({ __src }) => __src.table === table) : undefined;
      if (stored && (stored.date !== date || formatRs(stored.total) !== formatRs(total)))
        return leftOut(
          rows,
          `the number ${ref} is another document's already. Give this one a number of its own, or none`,
        );
      if (stored) return { action: 'keep', name, text, writes: [] };
      return {
        action: 'create',
        name,
        text,
        writes: [{ kind: 'postLedgerTxn', draft }, ...(isCounted ? stockGivenBack(items, isSale) : [])],
        moves: movesOf(draft, isSale, isCounted ? [] : items),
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

const isOther = (text: string | undefined, first: string): boolean => !!text?.trim() && text.trim() !== first;

/** Rows with one number are one bill. So are those that name neither number, day nor party, with the row above them. */
function billsIn(rows: readonly ListRow[]): ListRow[][] {
  const bills: ListRow[][] = [];
  const numbered = new Map<string, ListRow[]>();
  for (const row of rows) {
    const [ref = '', ...others] = ['ref', 'date', 'party'].map((key) => row.cells[key]?.trim());
    const isNext = !ref && !others.some(Boolean) && !!row.cells.item?.trim();
    const known = isNext ? bills.at(-1) : numbered.get(ref);
    if (known) known.push(row);
    else bills.push([row]);
    const bill = known ?? bills.at(-1);
    if (ref && bill) numbered.set(ref, bill);
  }
  return bills;
}

/** What a bill says of itself: each field from the first row that has it. */
const billOf = (rows: readonly ListRow[]): Partial<Record<string, string>> => {
  const bill: Record<string, string> = {};
  for (const { cells } of rows)
    for (const [key, text] of Object.entries(cells)) if (text.trim()) bill[key] ??= text.trim();
  return bill;
};

interface BillLine {
  qty: number;
  price: number;
  line: LedgerLine;
  /** In the item's own unit. */
  baseQty: number;
  text: string;
}

/** A line of a bill, or why its row can't be imported. */
function lineIn({ cells, leftOut: why }: ListRow): BillLine | string {
  if (why) return why;
  const { item: typed = '', unit = '' } = cells;
  const itemName = typed.trim();
  if (!itemName) return 'item is required';
  if (isTotal(itemName)) return 'it is a total of other rows';
  const [item] = getItemsByName(itemName);
  if (!item) return `item '${itemName}' not found — import Products first`;
  const [qty, price, total] = [cells.qty, cells.price, cells.total].map((text = '') => figureIn(text));
  if (!qty || qty.amount <= 0) return 'quantity must be greater than zero';
  const ofOne = price?.amount ?? (isFilled(cells.price ?? '') || !total ? undefined : total.amount / qty.amount);
  if (ofOne === undefined) return `price '${cells.price?.trim() ?? ''}' is not a number`;

  const names = [unit, qty.word, price?.word ?? ''].filter(isFilled);
  const units = names.map((name) => (ownUnitOf(item) ? unitOfItem(name, item) : newUnitOf(name)));
  const unknown = names.find((_, place) => !units[place]);
  if (unknown) return ownUnitOf(item) ? unknownSize(item, unknown) : `unit '${unknown}' not found — import Units first`;
  const [sold = { unitId: item.unitId ?? 0, size: 1 }, other] = units;
  if (other && other.unitId !== sold.unitId)
    return `it names two units, ${names.join(' and ')}. Write its quantity and price for one of them`;
  return {
    qty: qty.amount,
    price: ofOne,
    line: { itemId: item.id, ...storedAs(item, sold, qty.amount, ofOne) },
    baseQty: item.kind === 'service' ? 0 : withoutDust(qty.amount * sold.size),
    text: `${formatNum(qty.amount)} ${getUnitShort(sold.unitId)} ${item.name}`.replace('  ', ' '),
  };
}

/** An item without a unit is counted in whatever it is sold in. */
function newUnitOf(name: string): UnitOfItem | undefined {
  const unit = unitCalled(name);
  return unit && { unitId: unit.id, size: 1 };
}

/** A line in boxes is stored as what is in them, as the till stores it. */
function storedAs(item: ItemRow, { unitId, size }: UnitOfItem, qty: number, price: number) {
  if (!isBoxLikeUnit(item, unitId)) return { qty, unitId, price };
  return { qty: withoutDust(qty * size), unitId: item.unitId ?? 0, price: price / size };
}

/** The total of a bill. Some lists have that of each row, and some that of the whole bill, once or beside each row. */
function totalIn(rows: readonly ListRow[], sum: number): number | undefined {
  const texts = rows.map(({ cells }) => cells.total ?? '').filter(isFilled);
  const totals = texts.map((text) => figureIn(text)?.amount);
  const [first = sum] = totals;
  if (totals.includes(undefined)) return undefined;
  const ofRows = withoutDust(totals.reduce<number>((all, total = 0) => all + total, 0));
  return totals.length > 1 && ofRows !== sum && totals.every((total) => total === first) ? first : ofRows || first;
}

/** Today's stock was counted after an old document, so what that one moves is given back. */
function stockGivenBack(items: readonly BillLine[], isSale: boolean): ErpWriteOp[] {
  const moved = items.filter(({ baseQty }) => baseQty !== 0);
  const figures = moved.map(({ line, baseQty }) => ({ id: line.itemId, stockDelta: isSale ? baseQty : -baseQty }));
  return moved.length > 0 ? [{ kind: 'setItemFigures', items: figures }] : [];
}

function movesOf(
  { total, balance = 0, paymentMethod }: LedgerDraft,
  isSale: boolean,
  items: readonly BillLine[],
): Moves {
  const sign = isSale ? 1 : -1;
  return {
    stock: -sign * items.reduce((all, { baseQty }) => all + baseQty, 0),
    cash: isInCash(paymentMethod) ? sign * (total - balance) : 0,
    [isSale ? 'toReceive' : 'toPay']: balance,
  };
}

export const inWords = (date: string): string =>
  parseDisplayDate(date)?.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year: 'numeric' }) ?? date;

/** The rows of bills without a number that are in the books, by their day, party, items and amounts. */
export function storedAlready(list: string, rows: readonly ListRow[]): ListRow[] {
  const unnumbered = billsIn(rows).filter((bill) => !billOf(bill).ref);
  const keysOf = (bill: readonly ListRow[]): string[] => {
    const { date = '', party = '' } = billOf(bill);
    const lines = bill.map(lineIn).filter((line) => typeof line !== 'string');
    return lines.map(({ line, qty, price }) =>
      keyOf(dateIn(date), getPartyByName(party)?.id, line.itemId, qty * price),
    );
  };
  const listed = new Set(unnumbered.flatMap(keysOf));
  if (listed.size === 0) return [];
  const stored = new Set<string>();
  for (const { date, partyId, items } of txnsByKind(list === SALES.key ? 'sale-invoices' : 'purchase-bills'))
    for (const { itemId, qty, price } of items) stored.add(keyOf(date, partyId, itemId, qty * price));
  return unnumbered.filter((bill) => keysOf(bill).length > 0 && keysOf(bill).every((key) => stored.has(key))).flat();
}

const keyOf = (date = '', partyId = 0, itemId = 0, amount = 0): string =>
  [date, partyId, itemId, amount.toFixed(2)].join(' ');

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
  const entered = <Field extends 'qty' | 'price' | 'unitId'>({ line }: ExportedLine, field: Field) =>
    line && asEntered(line, isSale)[field];
  const priceOf = (line: ExportedLine) => entered(line, 'price');
  return [
    { key: 'date', label: 'Date', sortType: 'date', width: 110, value: ({ txn }) => txn.date },
    { key: 'ref', label: 'Reference No.', sortType: 'text', value: ({ txn }) => txn.ref },
    { key: 'party', label: partyLabel, width: 180, value: ({ txn }) => getPartyName(txn.partyId) },
    { key: 'item', label: 'Item', width: 180, value: ({ line }) => getItemName(line?.itemId) },
    {
      key: 'qty',
      label: 'Quantity',
      align: 'right',
      sortType: 'num',
      width: 90,
      value: (line) => entered(line, 'qty'),
    },
    { key: 'unit', label: 'Unit', width: 80, value: (line) => getUnitShort(entered(line, 'unitId')) },
    {
      key: 'price',
      label: 'Price',
      align: 'right',
      sortType: 'num',
      value: (line) => line.line && formatRs(priceOf(line)),
      sortBy: priceOf,
    },
    {
      key: 'total',
      label: 'Total',
      align: 'right',
      sortType: 'num',
      value: ({ txn, isFirst }) => (isFirst ? formatRs(txn.total) : ''),
      sortBy: ({ txn, isFirst }) => (isFirst ? txn.total : 0),
    },
    { key: 'paymentMethod', label: 'Payment Method', value: ({ txn }) => txn.paidBy ?? txn.paymentMethod },
    {
      key: 'unpaid',
      label: 'Unpaid',
      align: 'right',
      sortType: 'num',
      value: ({ txn, isFirst }) => (isFirst ? formatRs(unpaidOf(txn)) : ''),
      sortBy: ({ txn, isFirst }) => (isFirst ? unpaidOf(txn) : 0),
    },
  ];
}

/** Payments to a supplier are documents of their own, so what they settled was unpaid when the bill was stored. */
const unpaidOf = ({ balance, allocated = 0 }: LedgerTxnRow): number => balance + allocated;
