import {
  SAMPLE_TXNS,
  formatRs,
  getItemName,
  getItemsByName,
  getPartyByName,
  getPartyName,
  getUnitShort,
  isBoxLikeUnit,
  nextFormattedRef,
  txnsByKind,
  type LedgerTxnRow,
} from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import type { ListColumn } from '#kit';
import type { ItemRow } from '#shared/records/items';
import { word } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { counted } from '#shared/rules/counted';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { isOnCredit, methodsFor } from '#shared/rules/paymentMethods';
import { dateIn, notClear, numberIn, unitFigureIn } from './cellTexts';
import { besideMonthFirst, withDayFirst } from './dateOrder';
import { exported, type FileTable, type ImportExportDomain, type RowValues } from './domain';
import { withUnitsOfHeadings } from './headingUnits';
import { isUnitName, soldIn, type SoldIn } from './productUnits';

interface LedgerKind {
  key: string;
  label: string;
  docKey: 'sale-invoices' | 'purchase-bills';
  fallbackPrefix: string;
  partyLabel: string;
  /** What one document is, as the headings of its price and date call it. */
  txnName: 'Sale' | 'Purchase';
}

/** The ways to pay that a sheet can name, credit last. */
const METHODS = methodsFor('doc')
  .map(({ method }) => method)
  .sort((a, b) => Number(isOnCredit(a)) - Number(isOnCredit(b)));

export const SALES = makeLedgerDomain({
  key: 'sales',
  label: 'Sales',
  docKey: 'sale-invoices',
  fallbackPrefix: 'INV',
  partyLabel: 'Customer',
  txnName: 'Sale',
});

export const PURCHASES = makeLedgerDomain({
  key: 'purchases',
  label: 'Purchases',
  docKey: 'purchase-bills',
  fallbackPrefix: 'BILL',
  partyLabel: 'Supplier',
  txnName: 'Purchase',
});

/** One row is one new document with one line. An export has the first line of each document. */
function makeLedgerDomain({ key, label, docKey, fallbackPrefix, partyLabel, txnName }: LedgerKind): ImportExportDomain {
  const domain: ImportExportDomain = {
    key,
    label,
    matching: 'always creates',
    prepared: withWholePrices,
    withContext: (rows, mapping) => withDayFirst(withUnitsOfHeadings(rows, mapping, ['qty', 'price'], itemOf)),
    dbColumns: [
      {
        key: 'date',
        label: 'Date',
        required: true,
        alsoCalled: ['Bill Date', 'Invoice Date', `${txnName} Date`, 'Voucher Date'],
        shown: (text) => dateIn(text) ?? text,
      },
      { key: 'party', label: partyLabel, required: true },
      { key: 'item', label: 'Item', required: true, alsoCalled: ['Product', 'Product Name', 'Description'] },
      { key: 'qty', label: 'Quantity', required: true },
      {
        key: 'unit',
        label: 'Unit',
        alsoCalled: ['UOM', 'Unit of Measure'],
        isKnownBy: (cells) => cells.every(isUnitName),
      },
      {
        key: 'price',
        label: 'Price',
        required: true,
        alsoCalled: ['Unit Price', `${txnName} Price`, 'Rate', 'Unit Rate', `${txnName} Rate`],
      },
      { key: 'paymentMethod', label: `Payment Method (${METHODS.join('/')})` },
      {
        key: 'ref',
        label: 'Reference No.',
        alsoCalled: ['Bill No', 'Invoice No', 'Inv No', 'Voucher No', 'Receipt No'],
      },
    ],
    resolveRow(values) {
      const { date: typedDate = '', qty: typedQty = '', unit = '', price: typedPrice = '', ref = '' } = values;
      const partyName = values.party?.trim();
      if (!partyName) return { error: 'party is required' };
      const party = getPartyByName(partyName);
      if (!party) return { error: `party '${partyName}' not found — import Parties first` };
      const itemName = values.item?.trim();
      if (!itemName) return { error: 'item is required' };
      const item = itemOf(values);
      if (!item) return { error: `item '${itemName}' not found — import Products first` };
      const [ofQty, ofPrice] = [unitFigureIn(typedQty), unitFigureIn(typedPrice)];
      if (!ofQty || !ofPrice) return { error: ofQty ? notClear('price', typedPrice) : notClear('quantity', typedQty) };
      const [qty, price] = [numberIn(ofQty.amount), numberIn(ofPrice.amount)];
      if (qty <= 0) return { error: 'quantity must be greater than zero' };
      // A document without a day would be in no report, and in no closed year.
      if (!typedDate.trim()) return { error: 'date is required' };
      const date = dateIn(typedDate);
      if (!date) return { error: `date '${typedDate.trim()}' is not valid. Write the day first, such as 31/12/2025` };

      const sold = soldIn([unit, ofQty.unit, ofPrice.unit], item);
      if ('error' in sold) return sold;
      const paymentMethod = word(values.paymentMethod?.trim().toLowerCase(), 'credit');
      const total = withoutDust(qty * price);
      const draft = {
        docKey,
        type: DOC_KINDS[docKey].txnTitle,
        ref: ref.trim() || nextFormattedRef(docKey, SAMPLE_TXNS, fallbackPrefix),
        date,
        partyId: party.id,
        items: [{ itemId: item.id, ...countedLine(item, sold, qty, price) }],
        total,
        balance: isOnCredit(paymentMethod) ? total : 0,
        paymentMethod,
      };
      return { action: 'create', op: { kind: 'postLedgerTxn', draft } };
    },
    misfitsAmong: (rows) =>
      new Map([...numberedTwice(rows, key, (row) => !('error' in domain.resolveRow(row))), ...besideMonthFirst(rows)]),
    warningFor: (rows) =>
      [debtWarning(rows, domain, partyLabel), getSettings().checks.it_stock ? STOCK_WARNINGS[txnName] : '']
        .join(' ')
        .trim(),
    ...exported({
      columns: columnsOf(partyLabel),
      id: ({ __src }) => __src.pk,
      records: () => txnsByKind(docKey),
      domain: 'ledger',
      beside: ['partyNames', 'itemNames', 'units'],
    }),
  };
  return domain;
}

const itemOf = ({ item = '' }: RowValues): ItemRow | undefined => getItemsByName(item)[0];

/** Old lists are full of bills that were paid long ago. */
function debtWarning(rows: readonly RowValues[], { resolveRow }: ImportExportDomain, partyLabel: string): string {
  const owed = rows.flatMap((row) => {
    if (row.paymentMethod?.trim()) return [];
    // Any number will do, and finding the next one takes long in a long history.
    const resolved = resolveRow({ ...row, ref: '1' });
    return 'op' in resolved && resolved.op.kind === 'postLedgerTxn' ? [resolved.op.draft] : [];
  });
  const total = withoutDust(owed.reduce((sum, draft) => sum + draft.total, 0));
  const parties = counted(new Set(owed.map(({ partyId }) => partyId)).size, partyLabel.toLowerCase());
  return total > 0
    ? `Without a payment method, ${formatRs(total)} would be added to the balance of ${parties}. Write cash into the column Payment Method of what is paid.`
    : '';
}

const STOCK_WARNINGS: Readonly<Record<LedgerKind['txnName'], string>> = {
  Sale: "The goods are taken off today's stock. Leave out what was sold before that was counted.",
  Purchase: "The goods are added to today's stock. Leave out what was bought before that was counted.",
};

/**
 * An export rounds the price of a piece. Of 48 pieces at 45.833, its total of 2,200 says that two boxes were sold at
 * 1,100.
 */
function withWholePrices(table: FileTable): FileTable {
  if (!['Quantity', 'Price', 'Total'].every((header) => table.headers.includes(header))) return table;
  return { ...table, rows: table.rows.map((row) => ({ ...row, Price: wholePriceIn(row) })) };
}

function wholePriceIn({ Quantity, Price = null, Total }: FileTable['rows'][number]): typeof Price {
  const [qty = 0, price = 0, total = 0] = [Quantity, Price, Total].map((cell) => numberIn(String(cell ?? '')));
  const lost = Math.abs(qty * price - total);
  return lost > 0 && lost <= qty * LARGEST_ROUNDED_OFF ? total / qty : Price;
}

/** Exported prices have three decimals. */
const LARGEST_ROUNDED_OFF = 0.0005;

/** The rows whose number another document has: one in the books, or one that an earlier row makes. */
function numberedTwice(
  rows: readonly RowValues[],
  table: string,
  isImported: (row: RowValues) => boolean,
): ReadonlyMap<RowValues, string> {
  const misfits = new Map<RowValues, string>();
  const stored = new Set(SAMPLE_TXNS.flatMap(({ __src, ref }) => (__src.table === table ? [ref] : [])));
  const first = new Map<string, number>();
  for (const [index, row] of rows.entries()) {
    const ref = row.ref?.trim();
    if (!ref) continue;
    const earlier = first.get(ref);
    if (stored.has(ref)) misfits.set(row, `the number ${ref} is in the books already. ${OTHER_NUMBER}`);
    else if (earlier) misfits.set(row, `row ${earlier} has the number ${ref} too. ${ONE_EACH} ${OTHER_NUMBER}`);
    else if (isImported(row)) first.set(ref, index + 1);
  }
  return misfits;
}

const ONE_EACH = 'Each row becomes a document of its own.';
const OTHER_NUMBER = 'If this is another document, give it a number of its own, or none';

/** A line in boxes is stored as what is in them, as the till stores it. */
function countedLine(item: ItemRow, { unitId, size }: SoldIn, qty: number, price: number) {
  if (!isBoxLikeUnit(item, unitId)) return { qty, unitId, price };
  return { qty: withoutDust(qty * size), unitId: item.unitId ?? 0, price: price / size };
}

function columnsOf(partyLabel: string): ListColumn<LedgerTxnRow>[] {
  return [
    { key: 'date', label: 'Date', sortType: 'date', width: 110, value: ({ date }) => date },
    { key: 'ref', label: 'Reference No.', sortType: 'text', value: ({ ref }) => ref },
    { key: 'party', label: partyLabel, width: 180, value: ({ partyId }) => getPartyName(partyId) },
    { key: 'item', label: 'Item', width: 180, value: ({ items }) => getItemName(items[0]?.itemId) },
    { key: 'qty', label: 'Quantity', align: 'right', sortType: 'num', width: 90, value: ({ items }) => items[0]?.qty },
    { key: 'unit', label: 'Unit', width: 80, value: ({ items }) => getUnitShort(items[0]?.unitId) },
    {
      key: 'price',
      label: 'Price',
      align: 'right',
      sortType: 'num',
      value: ({ items: [line] }) => line && formatRs(line.price),
      sortBy: ({ items }) => items[0]?.price,
    },
    {
      key: 'total',
      label: 'Total',
      align: 'right',
      sortType: 'num',
      value: ({ total }) => formatRs(total),
      sortBy: ({ total }) => total,
    },
    { key: 'paymentMethod', label: 'Payment Method', value: ({ paymentMethod }) => paymentMethod },
  ];
}
