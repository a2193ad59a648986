/*
 * Defines reports over the books as plain data: columns, a row id, a reader of rows for a span of
 * days, and tiles worked out from those same rows. The tiles take the rows as their argument, so
 * the figures above the table come from what the table lists, not from a second query. Ledger
 * reports list transactions and name the document behind a row. The two statements list accounts
 * instead, built by a shared helper, and get their totals by adding up the amounts of one type.
 */
import {
  EXPENSE_CATEGORIES,
  LOAN_ACCOUNTS,
  expenseTotalBetween,
  getCashInHand,
  getTotalBankBalance,
  getTotalPayable,
  getTotalReceivable,
  getTotalStockValue,
  partyNameOf,
  profitTotals,
  rowIdOf,
  txnsBetween,
  txnsNewestFirst,
  type DaySpan,
  type LedgerDocKey,
  type LedgerTxnRow,
} from '#data/books';
import { moneyColumn, textColumn } from '#forms/lists/columns';
import { LEDGER_DOC_KEYS } from '#shared/records/documents';
import { MONEY_SIGN } from '#shared/rules/balances';
import { sumBy } from '#shared/rules/exactSum';
import {
  amountColumn,
  balanceColumn,
  countTile,
  dayColumn,
  moneySum,
  moneyTile,
  report,
  wideColumn,
} from './reportDef';

/**
 * A ledger row is its own document, so the ledger reports hand the row back unchanged.
 */
const itself = (txn: LedgerTxnRow): LedgerTxnRow => txn;
const DAY = dayColumn(({ date }: LedgerTxnRow) => date);
const totalOf = ({ total }: LedgerTxnRow): number => total;
/**
 * A row without an open amount counts as 0; undefined would turn the sums into NaN.
 */
const openOf = ({ open = 0 }: LedgerTxnRow): number => open;

const TOTAL = { ...moneyColumn('total', 'Total', 120, totalOf), bold: true };

/** All documents of one kind, with what is left to pay of them. */
const documents = (
  kind: LedgerDocKey,
  labels: { ref: [key: string, label: string]; party: string; total: string; settled: string },
) =>
  report<LedgerTxnRow>({
    columns: [
      DAY,
      textColumn(...labels.ref, 120, ({ ref }) => ref),
      wideColumn('party', labels.party, partyNameOf),
      TOTAL,
      balanceColumn(openOf),
    ],
    id: rowIdOf,
    // The reader takes a list of kinds, so the single kind is wrapped in one.
    rows: ({ span }) => txnsBetween([kind], span),
    tiles(txns) {
      const total = sumBy(txns, totalOf);
      const open = sumBy(txns, openOf);
      // The settled part is derived, not read from the rows: totals of 1000 and 500 with 200 open
      // on the first give 1500, 1300 settled and 200 outstanding.
      return [moneyTile(labels.total, total), moneyTile(labels.settled, total - open), moneyTile('Outstanding', open)];
    },
    documentOf: itself,
  });

export const SALE_REPORT = documents('sale-invoices', {
  ref: ['invoice', 'Invoice No'],
  party: 'Party',
  total: 'Total Sales',
  settled: 'Amount Received',
});

export const PURCHASE_REPORT = documents('purchase-bills', {
  ref: ['bill', 'Bill No'],
  party: 'Supplier',
  total: 'Total Purchases',
  settled: 'Amount Paid',
});

/**
 * Makes a reader that gives the paid amount if the document kind moves money in the wanted
 * direction, and 0 otherwise. A row therefore fills at most one of the two cash columns.
 */
const movedTo =
  (sign: 1 | -1) =>
  ({ docKey, paid }: LedgerTxnRow) =>
    MONEY_SIGN[docKey] === sign ? paid : 0;
const cashIn = movedTo(1);
const cashOut = movedTo(-1);

export const DAYBOOK = report<LedgerTxnRow>({
  columns: [
    DAY,
    textColumn('type', 'Type', 130, ({ type }) => type),
    wideColumn('party', 'Party / Head', partyNameOf),
    moneyColumn('cashIn', 'Cash In', 120, cashIn),
    moneyColumn('cashOut', 'Cash Out', 120, cashOut),
  ],
  id: rowIdOf,
  // A document on which nothing was paid moved no cash, so it is left out here, although it
  // appears among all transactions.
  rows: ({ span }) => txnsNewestFirst(LEDGER_DOC_KEYS, span).filter(({ paid }) => paid > 0),
  tiles(txns) {
    // With 500 paid in and 200 paid out, the tiles read 500, 200 and 300. Net falls below zero
    // when more went out.
    const [into, out] = [sumBy(txns, cashIn), sumBy(txns, cashOut)];
    return [moneyTile('Cash In', into), moneyTile('Cash Out', out), moneyTile('Net', into - out)];
  },
  documentOf: itself,
});

export const ALL_TRANSACTIONS = report<LedgerTxnRow>({
  columns: [
    DAY,
    textColumn('type', 'Type', 120, ({ type }) => type),
    textColumn('ref', 'Ref No', 120, ({ ref }) => ref),
    wideColumn('party', 'Party', partyNameOf),
    amountColumn(120, totalOf),
  ],
  id: rowIdOf,
  rows: ({ span }) => txnsNewestFirst(LEDGER_DOC_KEYS, span),
  // Totals are added without regard to direction: a sale of 1000 and a purchase of 400 give 1400.
  tiles: (txns) => [countTile('Transactions', txns.length), moneySum('Total Amount', txns, totalOf)],
  documentOf: itself,
});

/** One line of a statement of the whole shop. */
interface Account<Type> {
  /** Set for an expense category, because two categories may have the same name. */
  categoryId?: number;
  /**
   * Serves as the row id when there is no category id, so such lines need different names within a
   * report.
   */
  name: string;
  type: Type;
  /**
   * Expenses and liabilities are entered as plain amounts; the type decides whether they are
   * subtracted.
   */
  amount: number;
}

/**
 * Returns the parts that both statements share, to be spread into a report that adds its own
 * tiles.
 */
const accountReport = <Type extends string>(
  [nameKey, nameLabel]: [key: string, label: string],
  typeWidth: number,
  rows: (span: DaySpan) => Account<Type>[],
) => ({
  columns: [
    wideColumn<Account<Type>>(nameKey, nameLabel, ({ name }) => name),
    textColumn<Account<Type>>('type', 'Type', typeWidth, ({ type }) => type),
    amountColumn<Account<Type>>(140, ({ amount }) => amount),
  ],
  // With ?? a category id of 0 would still count as an id.
  id: ({ categoryId, name }: Account<Type>) => categoryId ?? name,
  rows: ({ span }: { span: DaySpan }) => rows(span),
});

/**
 * Lines of another type add 0, so a type that has no lines gives 0.
 */
const amountOfType = <Type>(accounts: readonly Account<Type>[], wanted: Type): number =>
  sumBy(accounts, ({ type, amount }) => (type === wanted ? amount : 0));

/**
 * The tiles find the cost line by this name, so the row and the search must use the same constant.
 */
const GOODS_SOLD = 'Cost of Goods Sold';

export const PROFIT_AND_LOSS = report<Account<'Income' | 'Expense'>>({
  ...accountReport(['head', 'Head'], 120, (span) => {
    const { sales, returns, cogs } = profitTotals(span);
    const spent = EXPENSE_CATEGORIES.map(({ id, name }) => ({
      categoryId: id,
      name,
      amount: expenseTotalBetween(span, id),
    }));
    // The sales and cost lines stay even at 0, while categories without spending in the span are
    // dropped.
    return [
      { name: 'Sales (net of returns)', type: 'Income', amount: sales - returns },
      { name: GOODS_SOLD, type: 'Expense', amount: cogs },
      ...spent.filter(({ amount }) => amount > 0).map((row) => ({ ...row, type: 'Expense' as const })),
    ];
  }),
  tiles(accounts) {
    // Sales of 1000, returns of 100, a cost of 500 and rent of 150 give income 900, expense 650,
    // gross profit 400 and net profit 250.
    const income = amountOfType(accounts, 'Income');
    const expense = amountOfType(accounts, 'Expense');
    // The cost line comes before the categories, so it is found first even if a category has the
    // same name.
    const cost = accounts.find(({ name }) => name === GOODS_SOLD)?.amount ?? 0;
    return [
      moneyTile('Total Income', income),
      moneyTile('Total Expense', expense),
      moneyTile('Gross Profit', income - cost),
      moneyTile('Net Profit', income - expense),
    ];
  },
});

export const BALANCE_SHEET = report<Account<'Asset' | 'Liability' | 'Equity'>>({
  ...accountReport(['account', 'Account'], 130, () => {
    // These balances are read without a span, which is why the report is marked as all-time.
    const assets = [
      { name: 'Cash in Hand', amount: getCashInHand() },
      { name: 'Bank Balance', amount: getTotalBankBalance() },
      { name: 'Accounts Receivable', amount: getTotalReceivable() },
      { name: 'Closing Stock', amount: getTotalStockValue() },
    ];
    const loans = sumBy(LOAN_ACCOUNTS, ({ balance }) => balance);
    const liabilities = [
      { name: 'Accounts Payable', amount: getTotalPayable() },
      ...(loans > 0 ? [{ name: 'Loans', amount: loans }] : []),
    ];
    // Equity is the remainder, so both sides balance by construction: assets of 1000 and
    // liabilities of 300 leave 700. It is negative when more is owed than owned.
    const equity = sumBy(assets, ({ amount }) => amount) - sumBy(liabilities, ({ amount }) => amount);
    return [
      ...assets.map((row) => ({ ...row, type: 'Asset' as const })),
      ...liabilities.map((row) => ({ ...row, type: 'Liability' as const })),
      { name: 'Owner Equity', type: 'Equity', amount: equity },
    ];
  }),
  tiles: (accounts) => [
    moneyTile('Total Assets', amountOfType(accounts, 'Asset')),
    moneyTile('Liabilities', amountOfType(accounts, 'Liability')),
    moneyTile('Equity', amountOfType(accounts, 'Equity')),
  ],
  isAllTime: true,
});
