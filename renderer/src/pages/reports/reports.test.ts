/*
 * Checks the figures of the reports against books with known contents. A test either posts drafts
 * to a test shop and hydrates from its database, or hands `applyHydration` records made by hand,
 * with `noBooks` filling in what it doesn't name. `readReport` then gives rows and tiles as texts,
 * the cells of a row joined by " | ". The books are shared state, so they must be filled before a
 * report is read, and what one test puts there stays until the next hydration.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { applyHydration, formatRs, lookUpGoneItems, profitTotals } from '#data/books';
import { REPORT_GROUPS, type ReportKey } from '#data/navigation/reportGroups';
import { openTestBooks } from '#data/books/testBooks';
import { startTestHost } from '#data/books/testHost';
import { testItem, testParty, testTxn } from '#data/books/testRows';
import { hydrateAll, noBooks } from '#shared/erp/read/testSnapshot';
import { CUSTOMER, PIECE, SOAP, SUPPLIER, TEA, draftOf, openTestShop } from '#shared/erp/write/testShop';
import type { LedgerTxnRow } from '#shared/records/documents';
import { reportsFound } from './reportSearch';
import { readReport } from './testReport';

/**
 * Numbers the records from 1 by their place. The record is spread last, so an id of its own would
 * win.
 */
const ledgerOf = (...txns: ReturnType<typeof testTxn>[]): LedgerTxnRow[] =>
  txns.map((txn, place) => ({ id: place + 1, ...txn }));

/**
 * A document line in unit 0. `rest` adds what few lines need, such as a tax rate or a discount.
 */
const line = (itemId: number, qty: number, price: number, rest = {}) => ({ itemId, qty, unitId: 0, price, ...rest });

// Case and outer spaces don't matter. "Adjustment History" lacks the word in its label, so its
// description must have matched, and groups without a match are dropped.
it('finds reports by what they are called and what they tell', () => {
  const found = reportsFound(REPORT_GROUPS, ' STOCK ').map(({ reports }) => reports.map(({ label }) => label));
  expect(found).toEqual([['Stock Summary', 'Low Stock Summary', 'Adjustment History']]);
});

// A bill of 1,000 on credit and a payment of 600 leave 400 owed. The daybook lists the payment
// alone, since neither the bill nor the return on credit moved cash. Counting the bill as well
// would take the same money out twice.
it('counts money once: as it is paid, and not as it is owed', async () => {
  const shop = openTestShop();
  await shop.post(draftOf('purchase-bills', { ref: 'B-1', balance: 1000, paymentMethod: 'credit' }));
  await shop.post(draftOf('payment-out', { total: 600, partyId: SUPPLIER }));
  await shop.post(draftOf('sale-return', { total: 200, balance: 200, paymentMethod: 'credit', partyId: CUSTOMER }));
  applyHydration(await hydrateAll(shop.exec));

  const daybook = readReport('daybook');
  expect(daybook.rows).toEqual(['10/03/2025 | Payment Out | Bilal | Rs 0 | Rs 600']);
  expect(daybook.tiles).toEqual(['Cash In Rs 0', 'Cash Out Rs 600', 'Net -Rs 600']);
  const purchases = readReport('purchase');
  expect(purchases.rows).toEqual(['10/03/2025 | B-1 | Bilal | Rs 1,000 | Rs 400']);
  expect(purchases.tiles).toEqual(['Total Purchases Rs 1,000', 'Amount Paid Rs 600', 'Outstanding Rs 400']);
});

it('calls deleted items what documents call them', async () => {
  const shop = openTestShop();
  // The stubbed host works on the shop's own database, so the deleted items are looked up in the
  // books that were just written.
  vi.stubGlobal('api', { erp: startTestHost(() => shop.db).erp });
  await shop.post(draftOf('sale-invoices', { partyId: CUSTOMER }));
  for (const itemId of [SOAP, TEA]) {
    // The adjustment has to come before the deletion, so that the history holds a row for an item
    // that is gone.
    await shop.write({ kind: 'adjustStock', itemId, delta: 1 });
    await shop.write({ kind: 'deleteItem', id: itemId });
  }
  applyHydration(await hydrateAll(shop.exec));
  await lookUpGoneItems([SOAP, TEA]);
  // Soap was sold, and its name can still be told after the deletion. Tea was adjusted but not
  // sold, so it becomes "Deleted item". The search by name has to find Soap by that recovered
  // name, too.
  expect(readReport('item-by-party').rows).toEqual(['Soap | Asif | 5 | Rs 1,000']);
  expect(readReport('adjustment-history', { itemQuery: 'soap' }).rows).toHaveLength(1);
  expect(readReport('adjustment-history').rows.map((row) => row.split(' | ')[1])).toEqual(['Deleted item', 'Soap']);
  vi.unstubAllGlobals();
});

// A name gets an addition where another item shares it. Panadol is unique and stays bare, though
// it has a brand. The two kurtas differ in size, which is shown in place of the brand. The second
// Atlas is told by its alternative barcode and not by "IC-1".
it('tells the same medicine of two makers apart, and two editions of a book', () => {
  const items = [
    { name: 'Paracetamol', brandId: 1 },
    { name: 'Paracetamol', brandId: 2 },
    { name: 'Panadol', brandId: 1 },
    { name: 'Kurta', size: 'M', brandId: 1 },
    { name: 'Kurta', size: 'L', brandId: 2 },
    { name: 'Atlas', barcode: '9789690102345' },
    { name: 'Atlas', barcode: 'IC-1', altBarcodes: ['9789690102352'] },
  ].map((item, place) => testItem({ id: place + 1, ...item }));
  const brands = ['GSK', 'Getz'].map((name, place) => ({ id: place + 1, name }));
  applyHydration({ ...noBooks(), items, brands });
  const names = readReport('stock-summary').rows.map((row) => row.split(' | ')[0]);
  const atlases = ['Atlas 9789690102345', 'Atlas 9789690102352'];
  expect(names).toEqual(['Paracetamol GSK', 'Paracetamol Getz', 'Panadol', 'Kurta M', 'Kurta L', ...atlases]);
});

it('names a deleted party as its bills do, also in its payments', async () => {
  const shop = openTestShop();
  await shop.post(draftOf('sale-invoices', { partyId: CUSTOMER, balance: 1000, paymentMethod: 'credit' }));
  await shop.post(draftOf('payment-in', { partyId: CUSTOMER, total: 600 }));
  await shop.write({ kind: 'deleteParty', id: CUSTOMER });
  applyHydration(await hydrateAll(shop.exec));
  // The sale was on credit, so the first row of the daybook is the payment. That makes this loop
  // check the name in a payment as well as in a sale.
  for (const key of ['sale', 'daybook', 'party-by-item'] as const) expect(readReport(key).rows[0]).toContain('Asif');
});

it('shows neither profit nor loss for what all came back', () => {
  // Two prices are needed to bring out the error of binary fractions: 0.7 + 0.1 - 0.7 - 0.1 gives
  // about -0.00000000000000003 when added plainly. Such a remainder must not show up as a loss.
  const trade = [0.7, 0.1].flatMap((price, place) =>
    (['sale-invoices', 'sale-return'] as const).map((kind) =>
      testTxn(kind, place + 1, { date: '', items: [line(1, 1, price)], total: price }),
    ),
  );
  applyHydration({ ...noBooks(), items: [testItem({ id: 1, name: 'Soap' })], ledger: ledgerOf(...trade) });
  expect(readReport('item-profit').rows).toEqual(['Soap | Rs 0 | Rs 0 | Rs 0']);
  expect(readReport('sale').rows[0], 'old data may lack the date').toMatch(/^— /);
});

// The 1,000 that came in is an asset, and the loan of 1,000 a liability, so equity is 0. If the
// loan were missing from the liabilities, the borrowed money would look like the owner's.
it('shows what the shop has borrowed as what it owes', async () => {
  const shop = openTestShop();
  shop.db.exec("DELETE FROM accounts WHERE a_type = 'bank'");
  await shop.write({ kind: 'createLoanAccount', name: 'Uncle', amount: 1000, ref: '' });
  await shop.write({ kind: 'postCashTxn', amount: 1000, direction: 'in' });
  applyHydration(await hydrateAll(shop.exec));
  const sheet = readReport('balance-sheet');
  expect(sheet.rows.slice(4)).toEqual([
    'Accounts Payable | Liability | Rs 0',
    'Loans | Liability | Rs 1,000',
    'Owner Equity | Equity | Rs 0',
  ]);
  expect(sheet.tiles).toEqual(['Total Assets Rs 1,000', 'Liabilities Rs 1,000', 'Equity Rs 0']);
});

describe('the tax reports', () => {
  it('name what was taxed, whatever the total was rounded to', () => {
    // 1,000 - 62.5 + 168.75 is 1,106.25, which was rounded to 1,106. The difference of 0.25 is
    // within the half rupee that `taxableOf` takes for rounding, so it gives 1,000 - 62.5 = 937.5.
    // Taking the tax from the total would give 937.25.
    const sums = { subtotal: 1000, discount: 62.5, tax: 168.75, taxRate: 18, total: 1106 };
    applyHydration({ ...noBooks(), ledger: ledgerOf(testTxn('sale-invoices', 1, sums)) });
    expect(readReport('gst-report').tiles[0]).toBe('Taxable Value Rs 937.5');
    expect(readReport('tax-rate').rows).toEqual(['18% | Rs 937.5 | Rs 168.75']);
  });

  it('tell the tax that was taken and not given back, and none where none was', () => {
    const taxed = testTxn('sale-invoices', 1, { total: 1180, tax: 180, taxRate: 18 });
    const untaxed = testTxn('sale-invoices', 2, { total: 100 });
    const back = [
      testTxn('sale-return', 3, { items: [line(1, 2, 100, { taxRate: 18, taxAmt: 36 })], total: 236, tax: 36 }),
      testTxn('sale-return', 4, { total: 10 }),
    ];
    applyHydration({ ...noBooks(), ledger: ledgerOf(taxed, untaxed, ...back) });
    const gst = readReport('gst-report');
    // Skips the two sales and keeps the last three cells of the returns: taxable value, tax and
    // total, each negative for what came back.
    expect(gst.rows.slice(2).map((row) => row.split(' | ').slice(-3).join())).toEqual([
      '-Rs 200,-Rs 36,-Rs 236',
      '-Rs 10,Rs 0,-Rs 10',
    ]);
    // Taxable is 1,000 + 100 - 200 - 10 = 890, and tax is 180 - 36 = 144. By rate, 18% keeps 1,000
    // - 200 = 800 and 0% keeps 100 - 10 = 90. The sale without tax must not fall under 18%.
    expect(gst.tiles).toEqual(['Taxable Value Rs 890', 'Total GST Rs 144', 'Invoice Total Rs 1,034']);
    expect(readReport('tax-rate')).toMatchObject({
      rows: ['0% | Rs 90 | Rs 0', '18% | Rs 800 | Rs 144'],
      tiles: ['Taxable Value Rs 890', 'Total Tax Rs 144'],
    });
    expect(readReport('pnl').tiles[0]).toBe('Total Income Rs 890');
  });

  // The tax is that of the discounted prices: 17% of 90 is 15.3, and 5% of 180 is 9. The third
  // line has the rate 0, which is a rate like the others and gets a row.
  const mixed = [
    line(1, 1, 100, { taxRate: 17, taxAmt: 15.3 }),
    line(2, 1, 200, { taxRate: 5, taxAmt: 9 }),
    line(3, 1, 100, { taxRate: 0 }),
  ];
  // The parts of a sale must add up to its taxable value and its stored tax. In the second case
  // 118 - 17.4 is 100.6, so the line of 100 is scaled up to it. In the third, 17% of 0.01 is
  // 0.0017, and the stored 0.01 of tax goes wholly to that line. The fourth finds its rate as 80 *
  // 100 / 1,000 = 8. In the last the lines are worth nothing and can't be scaled, so the sale
  // counts whole at its own 16%.
  it.each<[string, Partial<LedgerTxnRow>, string[]]>([
    [
      // With a discount of 10% on the whole sale.
      'by the rates of its lines',
      { items: mixed, total: 384.3, tax: 24.3, discount: 40, taxRate: 0 },
      ['0% | Rs 90 | Rs 0', '5% | Rs 180 | Rs 9', '17% | Rs 90 | Rs 15.3'],
    ],
    [
      'with what was rounded off',
      { items: [line(1, 1, 100, { taxRate: 17, taxAmt: 17.4 })], total: 118, tax: 17.4 },
      ['17% | Rs 100.6 | Rs 17.4'],
    ],
    [
      'whose tax is less than a paisa in each line',
      {
        items: [line(1, 1, 0.01, { taxRate: 17, taxAmt: 0 }), line(2, 1, 400, { taxRate: 0, taxAmt: 0 })],
        ...{ subtotal: 400.01, total: 400.02, tax: 0.01 },
      },
      ['0% | Rs 400 | Rs 0', '17% | Rs 0.01 | Rs 0.01'],
    ],
    ['that names no rate', { items: [line(1, 1, 1000)], total: 1080, tax: 80 }, ['8% | Rs 1,000 | Rs 80']],
    [
      'whose lines don’t explain its tax',
      { items: [line(1, 1, 0, { taxRate: 0 })], total: 116, tax: 16, taxRate: 16 },
      ['16% | Rs 100 | Rs 16'],
    ],
  ])('split a sale %s', (_name, sale, rows) => {
    applyHydration({ ...noBooks(), ledger: ledgerOf(testTxn('sale-invoices', 1, sale)) });
    expect(readReport('tax-rate').rows).toEqual(rows);
  });
});

describe('of a small shop', () => {
  // The lines come to 200 + 280 = 480 after the discount on Tea, but the sale below has 522 - 54 =
  // 468 before tax. The item profits share out that difference: 200 becomes 195, and 280 becomes
  // 273.
  const sold = { partyId: 2, items: [line(1, 2, 100), line(2, 1, 300, { discountAmt: 20 })] };
  const adjustment = { adjustmentId: 1, warehouseId: 1, referenceNo: 'ADJ-1', note: '' };

  beforeEach(() => {
    // The cases below name periods relative to today, so the clock is held at noon on Friday, 15
    // May 2026. The week then begins on the 11th and leaves out the adjustment of the 10th.
    vi.useFakeTimers({ now: new Date(2026, 4, 15, 12) });
    // The records sit on the edges of the rules: a negative stock, a service without stock, Rice
    // at 11 just above the low-stock limit of 10, a sale without a party, and a line for item 9,
    // which isn't in the list.
    applyHydration({
      ...noBooks(),
      parties: [
        testParty({ id: 1, name: 'Asif', openingBalance: -50, phone: '+92300' }),
        testParty({ id: 2, name: 'Bina', openingBalance: 30 }),
        testParty({ id: 3, name: 'Chand' }),
      ],
      items: [
        testItem({ id: 1, name: 'Soap', stock: 10, purchasePrice: 60 }),
        testItem({ id: 2, name: 'Tea', stock: -3, purchasePrice: 200 }),
        testItem({ id: 3, name: 'Repair', kind: 'service', stock: null }),
        testItem({ id: 4, name: 'Rice', stock: 11, purchasePrice: 1 }),
      ],
      ledger: ledgerOf(
        testTxn('sale-invoices', 1, { ...sold, ref: 'S1', date: '14/05/2026', total: 522, tax: 54, paid: 500 }),
        testTxn('sale-invoices', 2, {
          ref: 'S2',
          date: '15/05/2026',
          partyId: 0,
          items: [line(1, 1, 100), line(9, 4, 5)],
          total: 120,
        }),
        testTxn('sale-return', 3, {
          ref: 'R1',
          date: '30/04/2026',
          partyId: 2,
          items: [line(1, 1, 100)],
          total: 100,
          paid: 40,
        }),
        testTxn('payment-in', 1, { ref: 'P1', date: '14/05/2026', partyId: 2, total: 10 }),
      ),
      expenseCategories: [
        { id: 1, name: 'Rent', total: 0 },
        { id: 2, name: 'Tea', total: 0 },
      ],
      expenseTxns: { 1: [{ id: 1, date: '01/05/2026', ref: 'E1', item: '', total: 25, paymentMethod: 'cash' }] },
      adjustments: [
        { ...adjustment, id: 2, itemId: 1, date: '15/05/2026', qty: 5, type: 'subtraction', reason: 'Broken' },
        { ...adjustment, id: 1, itemId: 2, date: '10/05/2026', qty: 2, type: 'addition', reason: '' },
      ],
    });
    // Vitest runs a function returned from `beforeEach` after each test, so the held clock doesn't
    // reach the tests outside this group.
    return () => vi.useRealTimers();
  });

  // In May, sales are 468 + 120 = 588, because the return is from April, and the cost is 3 * 60 +
  // 200 = 380. The statement and the stock ignore the period: under "today" Bina still starts at
  // 30, loses 60 for the return, gains 22 unpaid, loses 10 paid, and ends at -18.
  it.each<[ReportKey, Parameters<typeof readReport>[1], string[], string[]]>([
    [
      'sale',
      { period: 'today' },
      ['15/05/2026 | S2 |  | Rs 120 | Rs 0'],
      ['Total Sales Rs 120', 'Amount Received Rs 120', 'Outstanding Rs 0'],
    ],
    [
      'daybook',
      {},
      [
        '15/05/2026 | Sale Invoice |  | Rs 120 | Rs 0',
        '14/05/2026 | Sale Invoice | Bina | Rs 500 | Rs 0',
        '14/05/2026 | Payment In | Bina | Rs 10 | Rs 0',
        '30/04/2026 | Sale Return | Bina | Rs 0 | Rs 40',
      ],
      ['Cash In Rs 630', 'Cash Out Rs 40', 'Net Rs 590'],
    ],
    [
      'all-txns',
      { period: 'month' },
      [
        '15/05/2026 | Sale Invoice | S2 |  | Rs 120',
        '14/05/2026 | Sale Invoice | S1 | Bina | Rs 522',
        '14/05/2026 | Payment In | P1 | Bina | Rs 10',
      ],
      ['Transactions 3', 'Total Amount Rs 652'],
    ],
    [
      'pnl',
      { period: 'month' },
      ['Sales (net of returns) | Income | Rs 588', 'Cost of Goods Sold | Expense | Rs 380', 'Rent | Expense | Rs 25'],
      ['Total Income Rs 588', 'Total Expense Rs 405', 'Gross Profit Rs 208', 'Net Profit Rs 183'],
    ],
    [
      'party-statement',
      { period: 'today' },
      [
        '— | Opening | Rs 30 | Rs 0 | Rs 30',
        '30/04/2026 | Sale Return | Rs 0 | Rs 60 | -Rs 30',
        '14/05/2026 | Sale Invoice | Rs 22 | Rs 0 | -Rs 8',
        '14/05/2026 | Payment In | Rs 0 | Rs 10 | -Rs 18',
      ],
      ['Total Debit Rs 52', 'Total Credit Rs 70', 'Closing Balance -Rs 18'],
    ],
    [
      'party-outstanding',
      {},
      ['Asif | +92300 | Rs 0 | Rs 50', 'Bina |  | Rs 0 | Rs 18'],
      ['Total Receivable Rs 0', 'Total Payable Rs 68', 'Parties 2'],
    ],
    [
      'party-by-item',
      {},
      [' | Soap | 1 | Rs 100', ' | Deleted item | 4 | Rs 20', 'Bina | Soap | 2 | Rs 200', 'Bina | Tea | 1 | Rs 300'],
      ['Total Qty 8', 'Total Amount Rs 620'],
    ],
    [
      'item-by-party',
      { period: 'month' },
      ['Soap |  | 1 | Rs 100', 'Soap | Bina | 2 | Rs 200', 'Tea | Bina | 1 | Rs 300', 'Deleted item |  | 4 | Rs 20'],
      ['Total Qty 8', 'Total Amount Rs 620'],
    ],
    [
      'stock-summary',
      { period: 'today' },
      ['Soap | 10 | Rs 600', 'Tea | -3 | -Rs 600', 'Rice | 11 | Rs 11'],
      ['Total Items 3', 'Stock Qty 18', 'Stock Value Rs 11'],
    ],
    ['low-stock', {}, ['Soap | 10 | 10', 'Tea | -3 | 10'], ['Items Low on Stock 2', 'Units Remaining 7']],
    [
      'item-profit',
      {},
      ['Soap | Rs 195 | Rs 120 | Rs 75', 'Tea | Rs 273 | Rs 200 | Rs 73', 'Deleted item | Rs 20 | Rs 0 | Rs 20'],
      ['Total Sale Rs 488', 'Total Cost Rs 320', 'Total Profit Rs 168'],
    ],
    [
      'adjustment-history',
      { period: 'week' },
      ['15/05/2026 | Soap | Reduced | -5 | ADJ-1 | Broken'],
      ['Total Adjustments 1', 'Units Added 0', 'Units Reduced 5', 'Net Change -5'],
    ],
    [
      'adjustment-history',
      { itemQuery: ' TEA ' },
      ['10/05/2026 | Tea | Added | 2 | ADJ-1 | —'],
      ['Total Adjustments 1', 'Units Added 2', 'Units Reduced 0', 'Net Change 2'],
    ],
    ['expense', { period: 'month' }, ['Rent | 1 | Rs 25', 'Tea | 0 | Rs 0'], ['Total Expenses Rs 25', 'Entries 1']],
    ['expense', { period: 'today' }, ['Rent | 0 | Rs 0', 'Tea | 0 | Rs 0'], ['Total Expenses Rs 0', 'Entries 0']],
  ])('%s with %j', (key, filters, rows, tiles) => {
    const report = readReport(key, filters);
    expect(report.rows).toEqual(rows);
    expect(report.tiles).toEqual(tiles);
    // A set drops equal ids, so this fails if two rows share one. In "party-by-item" Bina has two
    // rows, which the party alone couldn't tell apart.
    expect(new Set(report.ids).size).toBe(rows.length);
  });

  it('names the party of the statement', () => expect(readReport('party-statement').subject).toBe('Bina'));

  // The totals of the dashboard cover trade alone, so the rent of 25 is taken off here by hand.
  it('reckons the same profit as the dashboard', () => {
    const { sales, returns, cogs } = profitTotals();
    expect(readReport('pnl').tiles.at(-1)).toBe(`Net Profit ${formatRs(sales - returns - cogs - 25)}`);
  });
});

it('tells the sizes of one kurta apart', () => {
  const kurta = { name: 'Kurta', stock: 2 };
  const items = [testItem({ ...kurta, id: 1, size: 'M' }), testItem({ ...kurta, id: 2, size: 'XL' })];
  const sale = testTxn('sale-invoices', 1, { total: 700, items: [line(1, 1, 300), line(2, 1, 400)] });
  applyHydration({ ...noBooks(), items, ledger: ledgerOf(sale) });
  // The space after the size belongs to the check: the name must end there, before the next cell.
  for (const key of ['stock-summary', 'item-profit', 'item-by-party'] as const)
    expect(readReport(key).rows).toEqual([expect.stringMatching(/^Kurta M /), expect.stringMatching(/^Kurta XL /)]);
});

// 5 pieces cost 5/12 of a box of 1,000,000, which is 416,666.67. Rounding the cost of one piece
// first, to 83,333.33, would give 416,666.65, and the two reports could then disagree.
it('counts the same cost for a part of a dear box in the profit of the shop and of its items', async () => {
  const shop = openTestShop();
  shop.db.exec(`UPDATE products SET cost = 1000000 WHERE id = ${TEA}`);
  await shop.post(draftOf('sale-invoices', { items: [{ itemId: TEA, qty: 5, unitId: PIECE, price: 200 }] }));
  applyHydration(await hydrateAll(shop.exec));
  expect(readReport('pnl').rows[1]).toBe('Cost of Goods Sold | Expense | Rs 416,666.67');
  expect(readReport('item-profit').tiles[1]).toBe('Total Cost Rs 416,666.67');
});

it('keeps the profit of what was sold when its item is deleted', async () => {
  const { writeElsewhere, shop } = await openTestBooks(({ db }) => db.exec('UPDATE products SET cost = 7'));
  const items = [{ itemId: SOAP, qty: 5, unitId: 0, price: 20 }];
  await writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { items, total: 100 }) });
  // A function and not a value, because the reports have to be read anew after each change to the
  // books.
  const profits = () => [readReport('pnl').rows, readReport('item-profit').tiles];
  const before = profits();
  // 5 pieces at the cost of 7 make 35, which leaves 65 of the 100. Without the cost of the deleted
  // item the profit would jump to 100.
  expect(before[1]).toEqual(['Total Sale Rs 100', 'Total Cost Rs 35', 'Total Profit Rs 65']);
  await writeElsewhere({ kind: 'deleteItem', id: SOAP });
  expect(profits()).toEqual(before);
  // Compared twice: first in the books that were open during the deletion, then after a fresh
  // hydration, which has to find the cost without the item.
  applyHydration(await hydrateAll(shop.exec));
  expect(profits(), 'in a window that opens later').toEqual(before);
});

it('has no records and no amounts in an empty shop', () => {
  applyHydration(noBooks());
  expect(readReport('party-statement')).toMatchObject({
    rows: [],
    tiles: expect.arrayContaining(['Closing Balance Rs 0']),
  });
  expect(readReport('tax-rate').rows).toEqual([]);
  // Sales and cost of goods keep their rows even at zero. Further rows come from expense
  // categories, and there are none here.
  expect(readReport('pnl').rows).toHaveLength(2);
});
