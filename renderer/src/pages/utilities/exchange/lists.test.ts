// Lists as shops have them: what the page asks about them, and what it says that will be stored.
import { beforeEach, expect, it } from 'vitest';
import { getItemsByName, getPartiesByName, write } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import type { Answers } from './question';
import { lastingIn } from './questions';
import { CUSTOMER } from '#shared/erp/write/testShop';
import type { ItemInput } from '#shared/records/items';
import { csvOf, importFile, shownOf, workbookOf } from './testImport';
import { NOT_MAPPED, type Mapping } from './table';

/**
 * Fixed ids let the SQL of the fixture and the forms written after it name the same rows. The
 * first five are ids in units, while the last is an id in accounts, so an answer such as “account
 * 906” picks the bank Meezan for a bill. Both kinds stay apart by table, yet the numbers must
 * differ from ids that the opened books bring along in those tables.
 */
const [PCS, CTN, BOX, KG, GRAM, MEEZAN] = [901, 902, 903, 904, 905, 906];

// The books are rebuilt before each test, because many tests import or write and would otherwise
// leave stock, balances and names behind for the next one. The order counts: units exist before
// the items that refer to them, and items and parties are written through write after the raw SQL
// has emptied units and products.
beforeEach(async () => {
  // Units and products of the opened books are emptied first, so that the units offered in a
  // question are known: Pcs, Ctn, Box, Kg and g come from here, and Dozen is offered although no
  // row is inserted for it. A factor says how many small units one big unit holds, so 1 Kg is 1000
  // g and 1 Box is 10 Pcs. No factor is given for Ctn, which is why lists with cartons of new
  // products ask for one.
  await openTestBooks(({ db }) =>
    db.exec(`
      DELETE FROM units;
      DELETE FROM products;
      INSERT INTO units (id, code, name) VALUES
        (${PCS}, 'Pcs', 'Piece'), (${CTN}, 'Ctn', 'Carton'), (${BOX}, 'Box', 'Box'), (${KG}, 'Kg', 'Kilogram'), (${GRAM}, 'g', 'Gram');
      INSERT INTO accounts (a_id, a_title, a_balance, a_type) VALUES (${MEEZAN}, 'Meezan', 0, 'bank');
      INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (${KG}, ${GRAM}, 1000), (${BOX}, ${PCS}, 10)`),
  );
  // The rate says which part of the second unit one first unit is, so 1/24 means 24 Pcs in a Ctn.
  // The expected texts rest on it: 5 Ctn of Fanta become 5 × 24 = 120 Pcs, and a carton bought for
  // 1250 makes a piece cost 1250 / 24 = 52.08.
  const carton = { unitId: PCS, secondaryUnitId: CTN, conversionRate: 1 / 24 };
  // The products differ in what the books know of them. Fanta has a carton without a price of its
  // own, so a carton comes to 24 × 60 = 1440. Pepsi has one, 1320, that is less than 24 × 60. Tea
  // has neither a second unit nor a cost, Sugar is counted in Kg, and Cartage is a service without
  // stock. The name also serves as item code, on which the cases about equal codes rely.
  for (const form of [
    { name: 'Fanta', ...carton, salePrice: 60, purchasePrice: 50, stock: 48 },
    { name: 'Pepsi', ...carton, salePrice: 60, purchasePrice: 50, boxPrice: 1320, packCost: 1150, stock: 48 },
    { name: 'Tea', unitId: PCS, salePrice: 200, stock: 20 },
    { name: 'Sugar', unitId: KG, salePrice: 150, stock: 50 },
    { name: 'Cartage', kind: 'service' as const },
  ])
    await write({ kind: 'createItem', form: { itemCode: form.name, ...form } });
  // Two parties share the name Rana and differ by phone alone. A list that gives no phone can't
  // tell them apart and has its row refused, while “3212222222” finds the second one even without
  // the leading zero.
  for (const phone of ['03001111111', '03212222222'])
    await write({ kind: 'createParty', form: { name: 'Rana', phone } });
  // A negative opening balance is money that the shop owes, so Nadir is shown as “is owed until
  // now”. A plain 900 in a list is then ambiguous although the list calls him a customer, and the
  // case about him expects a question instead of a guess.
  await write({ kind: 'createParty', form: { name: 'Nadir', phone: '0305', openingBalance: -800 } });
  // Bilal has a phone and no balance, so that “Bilal Sons” with the phone 0301 meets him by the
  // number alone and has to be asked about.
  await write({ kind: 'createParty', form: { name: 'Bilal', phone: '0301' } });
  // Kashif serves two kinds of case: his phone 0302 also belongs to “Kashif Jr” in a list, and
  // “Kashiff” in a bill is one letter away from his name.
  await write({ kind: 'createParty', form: { name: 'Kashif', phone: '0302' } });
  // This party comes with the opened books, so it is changed instead of created. The phone 0300
  // given here is what the expected texts show for Asif, and what raises the question whether a
  // row called “Asif” without a phone is the same party.
  await write({ kind: 'updateParty', id: CUSTOMER, changes: { phone: '0300' } });
});

/** Answers for which unit each column is. */
const packsOf = (salePrice = 'pack', purchasePrice = salePrice, stock = salePrice): Answers => ({
  'packs of: saleprice': salePrice,
  'packs of: purchaseprice': purchasePrice,
  'packs of: stock': stock,
  'packs of: barcode': salePrice,
});

/** What a bill can be by what it says of itself. */
const WAYS = 'not paid yet / paid: Cash / paid: Habib / paid: Meezan';

/** What is asked about sums below the items of bills. */
const areSums = (amount: number, row: number, answer: 'totals' | 'bill'): string => {
  // The order of the two labels is that of the page, and the index is used below to find the
  // chosen one, so swapping them would put the brackets on the wrong answer.
  const answers = ['totals of other rows', 'those of the bill above them'];
  // Brackets mark the chosen answer. Two comparisons are compared with each other: with “totals”,
  // place 0 gives true === true and is marked, and place 1 gives false === true and isn't. With
  // “bill”, place 0 gives true === false, and place 1 gives false === false, so the second label
  // is marked.
  const shown = answers.map((label, place) => ((place === 0) === (answer === 'totals') ? `[${label}]` : label));
  // The question and its answers are joined with the separator that the page's texts have here, so
  // the result can be compared whole. For 400, row 4 and “totals” it reads “Amounts without an
  // item, such as 400 in row 4, are? / [totals of other rows] / those of the bill above them”.
  return [`Amounts without an item, such as ${amount} in row ${row}, are?`, ...shown].join(' / ');
};

/** Lists without a total ask what their prices are for, and those without a party whose they are. That has tests of its own. */
const isOfListAlone = (text: string): boolean => !/ is for\? \/ .* \/ all | \/ \[nobody in the books\] \/ /.test(text);

/** What is asked where only the first row of a bill names it. */
const isOfBill = (item: string, row: number, answer = 'of that bill', which = 'Rows'): string =>
  `${which} that could go on with the bill above them, such as “${item}” in row ${row}, are? / of that bill / bills of their own / of others: the list was sorted`.replace(
    ` / ${answer}`,
    ` / [${answer}]`,
  );

/** What is asked where a list names each customer once. */
const isOfAbove = (row: number, name: string, answer: 'above' | 'none', party = 'customer'): string => {
  // The party word changes with the list: sales say “customer” by default, and purchases have to
  // pass “supplier”, or the expected question would not match.
  const answers = [`of the ${party} above`, `of no ${party} in the books`];
  // This marks one of two labels in the same way as areSums: “above” is at place 0 and “none” at
  // place 1, so exactly one of them gets brackets.
  const shown = answers.map((label, place) => ((place === 0) === (answer === 'above') ? `[${label}]` : label));
  // The row is that of the bill without a party, and the name is the last one above it. In the
  // case “bills”, row 7 has no customer and stands below “Nobody” in row 6, so the call is
  // isOfAbove(7, 'Nobody', 'none').
  return [`Bills without a ${party}, such as in row ${row} below “${name}”, are?`, ...shown].join(' / ');
};

/** What is asked about a party that stands in several rows. */
const isInRows = (name: string, rows: number, [together, last, first]: string[], answer: number): string => {
  // The three sums come in the order together, last, first, and each keeps its side as Dr or Cr.
  // For debts of 500 and 700 Dr they are “Rs 1,200 Dr”, “Rs 700 Dr” and “Rs 500 Dr”. For running
  // balances of 12000, 20000 and 0 they are 32,000, 0 and 12,000, where just the last one is what
  // is still open.
  const answers = [`${together}, all together`, `${last}, the last of them`, `${first}, the first of them`].map(
    (label) => `one party, with ${label}`,
  );
  // The answer is an index into four labels: 0 adds the rows up, 1 takes the last, 2 takes the
  // first, and 3 is “different parties”, which is appended after the three sums. An index beyond 3
  // would mark nothing, and the comparison with the page's text would fail wherever an answer is
  // chosen.
  const shown = [...answers, 'different parties'].map((label, place) => (place === answer ? `[${label}]` : label));
  // The number of rows is passed on its own, since the three sums don't tell it. With Lahore twice
  // and Multan once, “Ali Traders” still stands in 3 rows.
  return [`“${name}” stands in ${rows} rows, which are?`, ...shown].join(' / ');
};

/**
 * Rows below this heading need five commas, also where the last cells are empty.
 * “Fanta,Ctn,1440,1250,5,222” gives a unit, a sale price, a purchase price, a stock and a barcode,
 * while “Tea,Pcs,250,,24,” says nothing of cost or code. An empty cell leaves what the books have,
 * as the unchanged “costs Rs 50” of Pepsi shows where its cost is given and that of Fanta where it
 * isn't.
 */
const HEAD = 'Item Name,Unit,Sale Price,Purchase Price,Stock,Barcode';

/** What is asked about every list of bills. */
const WITH_THESE_BILLS = [
  "Today's stock? / [change with these bills] / have them already, and stay",
  "Today's cash and balances? / [change with these bills] / have them already, and stay",
];

// Each entry gives a name, the complete expected lines, the kind of list, the file, then answers
// and chosen columns if needed. Questions come first, then what is created, updated or kept, then
// the rows left out. The arrays are compared whole, so one extra question fails a case as a
// missing one does. Brackets mark the chosen answer, be it from the answers or proposed by the
// page. A question without brackets is still open. Row numbers count the lines of the file, so the
// first product below a single heading is row 2.
it.each<[name: string, shown: string[], list: string, file: string, answers?: Answers, chosen?: Mapping]>([
  [
    'headings over two lines, a group, a total',
    [
      'Rows such as “Total” are? / [totals of other rows] / products',
      'Rows with nothing but a name, such as “DRINKS”, are? / [headings] / products',
      'Products without a unit, such as “7up”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'update Tea: sells at Rs 250 a Pcs (before: Rs 200 a Pcs) · costs Rs 200 (before: none) · 20 Pcs in stock',
      'create 7up: sells at Rs 60 a Pcs · costs Rs 50 · 12 Pcs in stock',
      'Row 6: it has nothing but a name, like the heading of a group',
      'Row 8: it is a total of other rows',
    ],
    'products',
    workbookOf(
      [
        ['Karachi Traders'],
        ['Date:', '5/3/2026'],
        ['Item', 'Price', null, 'Stock'],
        [null, 'Purchase', 'Sale', null],
        ['Tea', 200, 250, 20],
        ['DRINKS'],
        ['7up', 50, 60, 12],
        ['Total', null, null, 32],
      ],
      'B3:C3',
      'A3:A4',
      'D3:D4',
    ),
  ],
  [
    'totals of groups and pages',
    [
      'Rows such as “Total Drinks”, “Sub Total Soaps”, “Carried forward” are? / [totals of other rows] / products',
      'Rows such as “Colgate Total” are? / totals of other rows / [products]',
      'Products without a unit, such as “7up”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'create 7up: sells at Rs 60 a Pcs · 24 Pcs in stock',
      'create Cola: sells at Rs 60 a Pcs · 12 Pcs in stock',
      'create Lux: sells at Rs 120 a Pcs · 10 Pcs in stock',
      'create Colgate Total: sells at Rs 250 a Pcs · 5 Pcs in stock',
      ...[4, 6, 7, 9].map((row) => `Row ${row}: it is a total of other rows`),
    ],
    'products',
    csvOf(
      ...['Item,Stock,Sale Price', '7up,24,60', 'Cola,12,60', 'Total Drinks,36,', 'Lux,10,120', 'Sub Total Soaps,11,'],
      ...['Carried forward,46,', 'Colgate Total,5,250', 'Grand Total,51,'],
    ),
    { 'totals: priced': 'records' },
  ],
  [
    'sizes that are no units',
    [
      'Products are called? / “7up”, by the 24x250ml / [“7up 24x250ml”]',
      'Products without a unit, such as “7up 24x250ml”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'create 7up 24x250ml: sells at Rs 60 a Pcs · 0 Pcs in stock',
    ],
    'products',
    csvOf('Product,Packing,M.R.P.', '7up,24x250ml,60'),
    { 'called 1': 'unit' },
  ],
  [
    'units with a figure',
    [
      'Products are called? / [“Pens”, by the Pack of 10] / “Pens Pack of 10”',
      'The sale price 120 of “Eggs” is for one? / [Dozen] / Pcs',
      'The stock 3 of “Eggs” counts? / [Dozen] / Pcs',
      'create Eggs: sells at Rs 120 a Dozen · 3 Dozen in stock',
      'create Pens: sells at Rs 200 a Pack of 10 · 5 Pack of 10 in stock',
      'update Sugar: sells at Rs 160 a Kg (before: Rs 150 a Kg) · 50 Kg in stock',
    ],
    'products',
    csvOf('Item,Unit,Sale Price,Stock', 'Eggs,1 Dozen,120,3', 'Pens,Pack of 10,200,5', 'Sugar,1kg,160,'),
    { 'called 1': 'alone', ...packsOf() },
  ],
  [
    'Urdu headings and digits, dozens and kilos',
    [
      'The sale price 300 of “انڈے” is for one? / [Dozen] / Pcs',
      'The stock ۱۰ of “انڈے” counts? / [Dozen] / Pcs',
      'create انڈے: sells at Rs 300 a Dozen · 10 Dozen in stock · Food',
      'create چینی: sells at Rs 150 a Kg · 50 Kg in stock · Food',
      'create چاول: sells at Rs 450 a Kg · 12 Kg in stock',
      'create کیلے: sells at Rs 180 a Pcs · 24 Pcs in stock',
      "Row 6: sale price '1.5k' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k",
    ],
    'products',
    csvOf(
      'نام,قیمت فروخت,یونٹ,اسٹاک,کیٹیگری',
      'انڈے,300,Dozen,۱۰,Food',
      'چینی,150,Kg,50,Food',
      'چاول,Rs 450/-,kg,12,',
      'کیلے,180,Pcs,2 dozen,',
      'کھجور,1.5k,Kg,,',
    ),
    packsOf(),
  ],
  [
    'stock',
    [
      "The list has another stock than the books: 24 instead of 20 for “Tea”? / Leave the stock as it is / Set it to the list's",
      'update Tea: sells at Rs 250 a Pcs (before: Rs 200 a Pcs) · 24 Pcs (before: 20 Pcs) in stock',
    ],
    'products',
    csvOf(HEAD, 'Tea,Pcs,250,,24,'),
  ],
  [
    'cartons',
    [
      'The purchase price 1250 of “Fanta” is for one? / [Ctn] / Pcs',
      'The sale price 1440 of “Fanta” is for one? / [Ctn] / Pcs',
      'The stock 5 of “Fanta” counts? / [Ctn] / Pcs',
      'The barcode 222 of “Fanta” is scanned to sell one? / [Ctn] / Pcs',
      "The list has another stock than the books: 120 instead of 48 for “Fanta”? / Leave the stock as it is / Set it to the list's",
      'update Fanta: sells at Rs 60 a Pcs · costs Rs 52.08 (before: Rs 50) · 120 Pcs (before: 48 Pcs) in stock · Ctn code 222 (before: none)',
      'update Pepsi: sells at Rs 60 a Pcs · Rs 65 (before: Rs 1,320) a Ctn · costs Rs 50 · 48 Pcs in stock — it sells for less than it costs',
    ],
    'products',
    csvOf(HEAD, 'Fanta,Ctn,1440,1250,5,222', 'Pepsi,Ctn,65,1150,,'),
    packsOf(),
  ],
  [
    'names twice',
    [
      '“Milk” has 50 Pcs, 70 Pcs in the list. In stock are? / all together / the last of them',
      'create Milk: sells at Rs 100 a Pcs · 50 Pcs in stock — its rows have several prices or figures, and the first ones count',
      'create Kurkure: sells at Rs 50 a Pcs · 0 Pcs in stock · code 111',
      'create Kurkure: sells at Rs 100 a Pcs · 0 Pcs in stock · code 128',
      'Row 6: “Kurkure” in another row has 111 too. If several share it, choose no column for such codes',
    ],
    'products',
    csvOf(
      HEAD,
      'Milk,Pcs,100,,50,',
      'Milk,Pcs,100,,70,',
      'Kurkure,Pcs,50,,,111',
      'Kurkure,Pcs,100,,,128',
      'Lays,Pcs,5,,,111',
    ),
  ],
  [
    'the batches of a medicine at two prices',
    [
      '“Augmentin” stands in 2 rows, with several prices. These are? / [one product, at 300] / “Augmentin 300”, “Augmentin 330”',
      '“Augmentin” has 100 Pcs, 50 Pcs in the list. In stock are? / [all together] / the last of them',
      'create Augmentin: sells at Rs 300 a Pcs · 150 Pcs in stock',
    ],
    'products',
    csvOf(HEAD, 'Augmentin,Pcs,300,,100,', 'Augmentin,Pcs,330,,50,'),
    { 'same name: augmentin': 'one', 'several stocks': 'all together' },
  ],
  [
    'phones that have a row each',
    [
      "“A15” stands in 2 rows, and no column has a stock. In stock are? / [one for each row] / another number, which the list doesn't say",
      'create A15: sells at Rs 46,500 a Pcs · costs Rs 42,000 · 2 Pcs in stock — its rows have several prices or figures, and the first ones count',
      'create Redmi: sells at Rs 31,500 a Pcs · costs Rs 28,000 · 1 Pcs in stock',
    ],
    'products',
    csvOf(
      'Item,Unit,IMEI,Cost,Sale Price',
      ...['A15,Pcs,3567890123456,42000,46500', 'A15,Pcs,3567890123457,42500,46500'],
      'Redmi,Pcs,8667890123456,28000,31500',
    ),
    { 'each row': 'without ' },
  ],
  [
    'phones that are sold and still have a row',
    [
      'Products are called? / [“A15”] / “A15 5/12/2026”',
      "“A15” stands in 2 rows, and no column has a stock. In stock are? / one for each row / [one for each row without “Sold On”] / another number, which the list doesn't say",
      'create A15: sells at Rs 46,500 a Pcs · costs Rs 42,000 · 1 Pcs in stock',
      'create Redmi: sells at Rs 31,500 a Pcs · costs Rs 28,000 · 1 Pcs in stock',
    ],
    'products',
    csvOf(
      'Item,Unit,IMEI,Cost,Sale Price,Sold On',
      ...[
        'A15,Pcs,356789012345671,42000,46500,5/12/2026',
        'A15,Pcs,356789012345689,42000,46500,',
        'Redmi,Pcs,866789012345672,28000,31500,',
      ],
    ),
    { 'called 1': 'alone', 'each row': 'without Sold On' },
  ],
  [
    'packets that only their price tells apart, and batches of a medicine',
    [
      '“Lays” stands in 3 rows, with several prices. These are? / one product, at 30 / [“Lays 30”, “Lays 50”, “Lays 100”]',
      '“Panadol” stands in 2 rows, with several prices. These are? / [one product, at 4] / “Panadol 4”, “Panadol 4.5”',
      '“Panadol” has 20 Pcs, 50 Pcs in the list. In stock are? / [all together] / the last of them',
      'create Lays 30: sells at Rs 30 a Pcs · 24 Pcs in stock',
      'create Lays 50: sells at Rs 50 a Pcs · 40 Pcs in stock',
      'create Lays 100: sells at Rs 100 a Pcs · 12 Pcs in stock',
      'create Panadol: sells at Rs 4 a Pcs · 70 Pcs in stock',
    ],
    'products',
    csvOf(
      HEAD,
      ...['Lays,Pcs,30,,24,', 'Lays,Pcs,50,,40,', 'Lays,Pcs,100,,12,', 'Panadol,Pcs,4,,20,', 'Panadol,Pcs,4.5,,50,'],
    ),
    { 'same name: panadol': 'one', 'same name: lays': 'each', 'several stocks': 'all together' },
  ],
  [
    'prices that rose, and one of a carton that the list says nothing of',
    [
      'update Tea: sells at Rs 320 a Pcs (before: Rs 200 a Pcs) · 20 Pcs in stock — its price is far from the one before',
      'update Fanta: sells at Rs 1,440 a Pcs (before: Rs 60 a Pcs) · costs Rs 50 · 48 Pcs in stock — its price is far from the one before',
    ],
    'products',
    csvOf('Item,Sale Price', 'Tea,320', 'Fanta,1440'),
  ],
  [
    'what is bought by the dozen and sold by the piece, and what names another unit',
    [
      'The purchase price 360 of “Comb” is for one? / [Dozen] / Pcs',
      'The sale price 40 of “Comb” is for one? / Dozen / [Pcs]',
      'The stock 3 of “Brush” counts? / [Dozen] / Pcs',
      'create Comb: sells at Rs 40 a Pcs · costs Rs 30 · 18 Pcs in stock · 1 Dozen = 12 Pcs',
      'create Brush: sells at Rs 120 a Pcs · costs Rs 80 · 36 Pcs in stock · 1 Dozen = 12 Pcs',
      'create Eggs: sells at Rs 330 a Dozen · costs Rs 300 · 12 Dozen in stock',
    ],
    'products',
    csvOf(HEAD, 'Comb,Dozen,40,360,18 pcs,', 'Brush,Dozen,120,960,3,', 'Eggs,Dozen,330/Dzn,300,12,'),
    packsOf('piece', 'pack', 'pack'),
  ],
  [
    'what wholesalers pay by the dozen',
    [
      'The wholesale price 540 of “Lays” is for who buys? / 6 or more / [12 or more] / 24 or more / nobody: leave it out',
      'create Lays: sells at Rs 50 a Pcs · Rs 45 from 12 · 20 Pcs in stock',
    ],
    'products',
    csvOf('Item,Unit,Retail Price,Wholesale (Doz),Qty', 'Lays,Pcs,50,540,20'),
    { 'wholesale from': '12' },
    { wholesalePrice: 'Wholesale (Doz)' },
  ],
  [
    'cartons beside pieces, with the size of a pack for both the unit and what it holds',
    [
      'The sale price 255 of “Tea bags” is for one? / Ctn / [Pcs]',
      '“Tea bags” has 2 Ctn, 13 Pcs in the list. In stock are? / [all together] / the last of them',
      'create Tea bags: sells at Rs 255 a Pcs · 109 Pcs in stock · 1 Ctn = 48 Pcs',
    ],
    'products',
    csvOf('Item,Pack Size,Sale Price,Stock Ctn,Stock Pcs', 'Tea bags,48,255,2,13'),
    { ...packsOf('piece'), 'several stocks': 'all together' },
    { secondSize: 'Pack Size' },
  ],
  [
    'what is bought by the carton and sold by the piece, with the size of a carton or without',
    [
      'The purchase price 3400 of “Milk” is for one? / [Ctn] / Pcs',
      'The sale price 310 of “Milk” is for one? / Ctn / [Pcs]',
      'The stock 6 of “Milk” counts? / [Ctn] / Pcs',
      'How many Pcs are in one Ctn of “Oil”?',
      'create Milk: sells at Rs 310 a Pcs · costs Rs 283.33 · 72 Pcs in stock · 1 Ctn = 12 Pcs',
      'update Fanta: sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · costs Rs 54.17 (before: Rs 50) · 48 Pcs in stock',
      'Row 3: “Oil” is counted in Pcs, and nothing says how many Pcs one Ctn is. Write the row for Pcs, or choose a column with that number, a new one if need be, for “Second Unit Holds”',
    ],
    'products',
    csvOf(
      'Item,Unit,Cost,Sale Price,Stock,Pcs/Ctn',
      'Milk,Ctn,3400,310,6,12',
      'Oil,Ctn,5500,500,,',
      'Fanta,Ctn,1300,65,,',
    ),
    packsOf('piece', 'pack', 'pack'),
  ],
  [
    'the prices of cartons, whose packing says what they hold, or nothing does',
    [
      'Products are called? / [“Milk”, by the 12 x 1L] / “Milk 12 x 1L”',
      'The sale price 310 of “Milk” is for one? / Ctn / [Pcs]',
      'The stock 6 of “Milk” counts? / [Ctn] / Pcs',
      'How many Pcs are in one Ctn of “Soap”?',
      'How many Pcs are in one Ctn of “Jam”?',
      'create Milk: sells at Rs 310 a Pcs · costs Rs 283.33 · 72 Pcs in stock · 1 Ctn = 12 Pcs',
      'create Soap: sells at Rs 120 a Pcs · costs Rs 100 · 48 Pcs in stock · 1 Ctn = 48 Pcs',
      'Row 4: “Jam” is counted in Pcs, and nothing says how many Pcs one Ctn is. Write the row for Pcs, or choose a column with that number, a new one if need be, for “Second Unit Holds”',
    ],
    'products',
    csvOf('Item,Packing,TP Ctn,Retail,Stock', 'Milk,12 x 1L,3400,310,6', 'Soap,,4800,120,1', 'Jam,,3000,280,2'),
    { 'called 1': 'alone', ...packsOf('piece', 'pack', 'pack'), 'holds: soap': '48' },
    { salePrice: 'Retail' },
  ],
  [
    'what is bought by the gross and sold by the piece, with what a gross holds',
    [
      'The purchase price 1440 of “Pencil” is for one? / [Gross] / Pcs',
      'The sale price 15 of “Pencil” is for one? / Gross / [Pcs]',
      'The stock 2 of “Pencil” counts? / [Gross] / Pcs',
      'create Pencil: sells at Rs 15 a Pcs · costs Rs 10 · 288 Pcs in stock · 1 Gross = 144 Pcs',
    ],
    'products',
    csvOf('Item,Unit,Cost,Sale Price,Stock,Second Unit Holds', 'Pencil,Gross,1440,15,2,144'),
    packsOf('piece', 'pack', 'pack'),
  ],
  [
    'tablets beside the prices of a pack that is a plain figure',
    ["create Panadol: sells at Rs 3.175 a Pcs · costs Rs 2.7 · 450 Pcs in stock · 1 200's = 200 Pcs"],
    'products',
    csvOf('Product Name,Pack Size,Pack Cost,Pack Retail,Stock (Tablets)', 'Panadol,200,540,635,450'),
  ],
  [
    'not clear',
    [
      'The sale price 5 of “Tea” is for one? / Ctn / Pcs',
      'Products without a unit, such as “A”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'How many Pcs are in one Ctn of “Tea”?',
      'How many Pcs are in one Box of “D”?',
      'create E: sells at Rs 5 a Pcs · 0 Pcs in stock — a spreadsheet program left only 8.96E+12 of a number. Type it in later',
      "Row 2: sale price 'ask' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k",
      "Row 3: stock '2 ctn 3 pcs' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k",
      "Row 4: sale price '5-3' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k",
      'Row 5: “Tea” is counted in Pcs, and nothing says how many Pcs one Ctn is. Write the row for Pcs, or choose a column with that number, a new one if need be, for “Second Unit Holds”',
      'Row 6: “D” is counted in Pcs, and nothing says how many Pcs one Box is. Write the row for Pcs, or choose a column with that number, a new one if need be, for “Second Unit Holds”',
      'Row 8: the formula for Item Name failed with #NAME?. Mend it in the file, then import this row again',
      "Row 9: sale price '95,50' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k",
      "Row 10: Stock is the day 01/02/2027. Spreadsheet programs make one of 1/2 and 1-2: write 0.5 for a half, and '1-2 for a code",
      "Row 11: Barcode is the day 03/12/2026. Spreadsheet programs make one of 1/2 and 1-2: write 0.5 for a half, and '1-2 for a code",
    ],
    'products',
    csvOf(
      HEAD,
      'A,,ask,,,',
      'B,Pcs,5,,2 ctn 3 pcs,',
      'C,Pcs,5-3,,,',
      'Tea,Ctn,5,,,',
      'D,Pcs,5,,10 Box,',
      'E,Pcs,5,,,8.96E+12',
      '#NAME?,Pcs,,,,',
      'F,Pcs,"95,50",,,',
      'G,Pcs,5,,2027-02-01T00:00:00.000Z,',
      'H,Pcs,5,,,2026-12-03T00:00:00.000Z',
    ),
  ],
  [
    'parties',
    [
      'Rows such as “Total” are? / [totals of other rows] / parties',
      '500 for “Ali” (party) means that? / [“Ali” owes the shop] / the shop owes “Ali”',
      'create Ali: owes Rs 500 — a spreadsheet program left only 3.0012E+09 of a number. Type it in later',
      'create Zain: is owed Rs 1,500 · Phone: 03001234567',
      'create Omar: is owed Rs 200',
      'create Sana: owes Rs 700',
      'Row 6: it is a total of other rows',
    ],
    'parties',
    csvOf(
      'Name,Phone,Balance',
      'Ali,3.0012E+09,500',
      'Zain,3001234567,1500 Cr',
      'Omar,,(200)',
      'Sana,,Rs 700/-',
      'Total,,2900',
    ),
    { 'side: ali': 'owes' },
  ],
  [
    'parties plain',
    [
      '500 for “Ali” (Customer) means that? / [“Ali” owes the shop] / the shop owes “Ali”',
      '9,000 for “Lever” (Supplier) means that? / “Lever” owes the shop / [the shop owes “Lever”]',
      isInRows('Ali', 2, ['Rs 1,200 Dr', 'Rs 700 Dr', 'Rs 500 Dr'], 3),
      'create Ali: owes Rs 500',
      'create Lever: is owed Rs 9,000',
      'create Ali: owes Rs 700',
      'create Sana: is owed Rs 50',
    ],
    'parties',
    csvOf('Name,Type,Balance', 'Ali,Customer,500', 'Lever,Supplier,9000', 'Ali,Customer,700', 'Sana,Customer,-50'),
    { 'side: supplier': 'owed', 'same name': 'each' },
  ],
  [
    'parties of one name',
    [
      isInRows('Ali', 3, ['Rs 550 Dr', 'Rs 30 Dr', 'Rs 20 Dr'], 3),
      'create Ali: owes Rs 500',
      'create Asif: owes Rs 70',
      'keep Asif: owes nothing · Phone: 0300',
      'keep Rana: owes nothing · Phone: 03001111111',
      ...[2, 4].map((row) => `Row ${row}: its rows have several balances. Write a single one`),
      'Row 7: 2 in the books are called “Rana”. Add a column with their phone number',
    ],
    'parties',
    csvOf(
      'Name,Phone,Balance',
      'Ali,0333,20 Dr',
      'Ali,,500 Dr',
      'Ali,0333,30 Dr',
      'Asif,,70 Dr',
      'Asif,0300,0',
      'Rana,,9 Dr',
      'Rana,03001111111,',
    ),
    { 'same name': 'each' },
  ],
  [
    'parties of a name that the books have once',
    [
      isInRows('Asif', 2, ['Rs 160 Dr', 'Rs 90 Dr', 'Rs 70 Dr'], 3),
      '“Asif” has the phone 0300 in the books, and no phone in row 2. It is? / the same party / [another one of that name]',
      'create Asif: owes Rs 70',
      'create Asif: owes Rs 90',
    ],
    'parties',
    csvOf('Name,Balance', 'Asif,70 Dr', 'Asif,90 Dr'),
    { 'same name': 'each', 'other phone: asif': 'another' },
  ],
  [
    'what customers owe beside what is owed to suppliers',
    [
      'Parties are called? / [“Ali”] / “Ali Lever”',
      '500 for “Receivable” and 900 for “Payable” of “Ali” are? / what was bought and paid: Rs 400 Cr is left / [about two parties]',
      'create Zain: owes Rs 300',
      'Row 2: write each party in a row of its own',
      "Row 4: balance '2,000 advance' is not clear. Write 1500 Dr for what the party owes, and 1500 Cr for what the shop owes",
    ],
    'parties',
    csvOf('Customer,Receivable,Supplier,Payable', 'Ali,500,Lever,900', 'Zain,300,,', 'Omar,,,"2,000 advance"'),
    { 'called 1': 'alone', 'two columns: both': 'two' },
  ],
  [
    'what customers took on credit beside what they paid',
    [
      '12000 for “Udhar” and 2000 for “Jama” of “Haji Rafiq” are? / [what was bought and paid: Rs 10,000 Dr is left] / about two parties',
      'create Haji Rafiq: owes Rs 10,000',
      'create Bashir: is owed Rs 500',
    ],
    'parties',
    csvOf('Naam,Udhar,Jama', 'Haji Rafiq,12000,2000', 'Bashir,,500'),
    { 'two columns: both': 'one' },
  ],
  [
    'the running balances of a ledger',
    [
      isInRows('Haji Rafiq', 3, ['Rs 32,000 Dr', 'Rs 0', 'Rs 12,000 Dr'], 1),
      "The list has another balance than the books: Rs 300 instead of Rs 0 for “Asif”? / Leave the balances as they are / [Today's balance is the list's] / The list's is from before the bills in the books",
      'create Haji Rafiq: owes nothing',
      'create Imran Hotel: is owed Rs 2,000',
      'update Asif: owes Rs 300 (before: owes nothing) · Phone: 0300',
    ],
    'parties',
    csvOf(
      ...[
        'Customer,Phone,Date,Balance',
        'Haji Rafiq,,1/12,12000 Dr',
        'Haji Rafiq,,3/12,20000 Dr',
        'Haji Rafiq,,5/12,0',
      ],
      ...['Imran Hotel,,1/12,4000 Dr', 'Imran Hotel,,9/12,2000 Cr', 'Asif,0300,1/12,500 Dr', 'Asif,0300,2/12,300 Dr'],
    ),
    { 'same name': 'last', balance: 'today' },
  ],
  [
    'the entries of a ledger',
    [isInRows('Haji Rafiq', 2, ['Rs 3,000 Dr', 'Rs 5,000 Cr', 'Rs 8,000 Dr'], 0), 'create Haji Rafiq: owes Rs 3,000'],
    'parties',
    csvOf('Customer,Date,Debit,Credit', 'Haji Rafiq,1/12,8000,', 'Haji Rafiq,5/12,,5000'),
    { 'same name': 'together' },
  ],
  [
    'a ledger with each name once, and a sum without one',
    [
      'Row 3, below “Haji Rafiq”, has an amount and no name. It is? / [an entry of “Haji Rafiq”] / a total',
      'Row 7, below “Imran”, has an amount and no name. It is? / an entry of “Imran” / [a total]',
      '12,000 for “Haji Rafiq” (customer) means that? / [“Haji Rafiq” owes the shop] / the shop owes “Haji Rafiq”',
      isInRows('Haji Rafiq', 3, ['Rs 32,000 Dr', 'Rs 0', 'Rs 12,000 Dr'], 1),
      'create Haji Rafiq: owes nothing · Phone: 0306',
      'create Imran: owes Rs 3,000',
      'Row 7: it is a total of other rows',
    ],
    'parties',
    csvOf(
      ...['Customer,Mobile,Date,Balance', 'Haji Rafiq,0306,1/12/2026,12000', ',,3/12/2026,20000', ',,5/12/2026,0'],
      ...['Imran,,1/12/2026,4000', ',,2/12/2026,3000', ',,,3000'],
    ),
    { 'no name': 'entry', 'no name: last': 'total', 'side: customer': 'owes', 'same name': 'last' },
  ],
  [
    'one name in two towns, beside somebody with two bills',
    [
      isInRows('Haji Rafiq', 2, ['Rs 300 Dr', 'Rs 200 Dr', 'Rs 100 Dr'], 0),
      isInRows('Ali Traders', 3, ['Rs 1,220 Dr', 'Rs 20 Dr', 'Rs 500 Dr'], 3),
      'create Ali Traders: owes Rs 700 · Address: Multan',
      'create Haji Rafiq: owes Rs 300 · Address: Lahore',
      ...[2, 4].map((row) => `Row ${row}: its rows have several balances. Write a single one`),
    ],
    'parties',
    csvOf(
      ...['Party,City,Balance', 'Ali Traders,Lahore,500 Dr', 'Ali Traders,Multan,700 Dr', 'Ali Traders,Lahore,20 Dr'],
      ...['Haji Rafiq,Lahore,100 Dr', 'Haji Rafiq,Lahore,200 Dr'],
    ),
    { 'same name': 'together', 'same name: ali traders': 'each' },
  ],
  [
    'purchases without their free goods, whose column is named beside the import',
    [
      ...WITH_THESE_BILLS,
      'create Asif: Purchase of 25 October 2026 · 50 Pcs Tea at Rs 80 · Rs 4,000 · on credit',
      'create Asif: Purchase of 26 October 2026 · 10 Pcs Tea at Rs 80 · Rs 800 · on credit',
    ],
    'purchases',
    csvOf(
      'Date,Supplier,Item,Qty,Bonus,TP,Amount,Payment',
      ...['25/10/2026,Asif,Tea,50,5,80,4000,credit', '26/10/2026,Asif,Tea,10,10%,80,800,credit'],
    ),
    { shelf: 'change', money: 'change' },
  ],
  [
    'a day book with a bill of two items, and a cash sale below it',
    [
      isOfBill('Sugar', 3),
      isOfBill('Pepsi', 4, 'bills of their own', 'Rows with a date and no name'),
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit',
      'create Walk-in customer: Sale of 25 October 2026 · 1 Pcs Pepsi at Rs 60 · Rs 60 · cash',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Payment',
      ...['25/10/2026,Asif,Tea,2,200,credit', ',,Sugar,2,150,credit', '25/10/2026,,Pepsi,1,60,cash'],
    ),
    { 'one bill': 'one', 'one bill: no name': 'each', shelf: 'change', money: 'change' },
  ],
  [
    'a report with a heading and a total for each customer, and a bill by cash of which nothing is paid',
    [
      areSums(400, 4, 'totals'),
      ...WITH_THESE_BILLS,
      'create Asif: Sale 7 of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
      'Row 2: item is required',
      'Row 4: it is a total of other rows',
    ],
    'sales',
    csvOf(
      'Type,Date,Bill No,Customer,Item,Qty,Rate,Payment,Balance',
      ...['Asif,,,,,,,,', 'Sale,25/10/2026,7,Asif,Tea,2,200,Cash,400', 'Total Asif,,,,,,,,400'],
    ),
    { sums: 'totals', shelf: 'change', money: 'change' },
  ],
  [
    'a return that only a remark tells of',
    [
      ...WITH_THESE_BILLS,
      `Bills with “credit, wapsi” are? / ${WAYS} / [no sales: leave them out]`,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
      'Row 3: it has “credit, wapsi”. If goods came back, enter them under Sale Return',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Payment,Salesman,Remarks',
      ...['25/10/2026,Asif,Tea,2,200,credit,Imran,-', '26/10/2026,Asif,Tea,1,200,credit,Imran,wapsi'],
    ),
    { shelf: 'change', money: 'change', 'payment: credit, wapsi': 'none' },
  ],
  [
    'returns that alone have a type, and a status beside the way to pay',
    [
      ...WITH_THESE_BILLS,
      `Bills with “cash, unpaid” are? / [not paid yet]${WAYS.slice(12)} / no sales: leave them out`,
      `Bills with “return, cash, paid” are? / ${WAYS} / [no sales: leave them out]`,
      `Bills with “cash, cancelled” are? / ${WAYS} / [no sales: leave them out]`,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
      'Row 3: it has “return, cash, paid”. If goods came back, enter them under Sale Return',
      'Row 4: it has “cash, cancelled”. If goods came back, enter them under Sale Return',
    ],
    'sales',
    csvOf(
      'Date,Type,Customer,Item,Qty,Rate,Mode,Status',
      ...['25/10/2026,,Asif,Tea,2,200,Cash,Unpaid', '26/10/2026,Return,Asif,Tea,1,200,Cash,Paid'],
      '27/10/2026,,Asif,Tea,1,200,Cash,Cancelled',
    ),
    {
      shelf: 'change',
      money: 'change',
      'payment: cash, unpaid': 'credit',
      'payment: return, cash, paid': 'none',
      'payment: cash, cancelled': 'none',
    },
  ],
  [
    'a carton that costs what is in it from now on',
    [
      'The sale price 1560 of “Pepsi” is for one? / [Ctn] / Pcs',
      'update Pepsi: sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · Rs 1,560 (before: Rs 1,320) a Ctn · costs Rs 50 · 48 Pcs in stock',
    ],
    'products',
    csvOf('Item,Unit,Sale Rate', 'Pepsi,Pcs,65', 'Pepsi,Ctn,1560'),
    packsOf(),
  ],
  [
    'typed figures with commas',
    [
      'update Sugar: sells at Rs 155 a Kg (before: Rs 150 a Kg) · 50 Kg in stock',
      'Row 2: it has “15” beyond the last column. Write 13400 without a comma, or give that column a heading',
    ],
    'products',
    csvOf('Item,Sale Rate,Stock', 'Rice,13,400,15', 'Sugar,155,50'),
  ],
  [
    'suppliers, one of them below zero',
    [
      '9,000 for “Lever” (supplier) means that? / “Lever” owes the shop / [the shop owes “Lever”]',
      'create Lever: is owed Rs 9,000',
      'create Nestle: owes Rs 200',
    ],
    'parties',
    csvOf('Supplier,Balance', 'Lever,9000', 'Nestle,-200'),
    { 'side: supplier': 'owed' },
  ],
  [
    'sides in a column for types',
    [
      '500 for “Ali” (Lena) means that? / [“Ali” owes the shop] / the shop owes “Ali”',
      '300 for “Zain” (Dena) means that? / “Zain” owes the shop / [the shop owes “Zain”]',
      'create Ali: owes Rs 500',
      'create Zain: is owed Rs 300',
    ],
    'parties',
    csvOf('Party,Balance,Type', 'Ali,500,Lena', 'Zain,300,Dena'),
    { 'side: lena': 'owes', 'side: dena': 'owed' },
  ],
  [
    'two columns',
    ['create Ali: owes Rs 1,000', 'create Zain: is owed Rs 250'],
    'parties',
    csvOf(
      'Particulars,Opening Balance,,Transactions,,Closing Balance,',
      ',Debit,Credit,Debit,Credit,Debit,Credit',
      'Ali,700,,300,,1000,',
      'Zain,,300,50,,,250',
    ),
  ],
  [
    'a trial balance with its groups',
    [
      'Rows such as “Sundry Debtors”, “Sundry Creditors”, “Grand Total” are? / [totals of other rows] / parties',
      'create Ali: owes Rs 500',
      'create Lever: is owed Rs 900',
      ...[2, 4, 6].map((row) => `Row ${row}: it is a total of other rows`),
    ],
    'parties',
    csvOf(
      ...['Particulars,Debit,Credit', 'Sundry Debtors,500,', 'Ali,500,', 'Sundry Creditors,,900', 'Lever,,900'],
      'Grand Total,500,900',
    ),
  ],
  [
    'groups with their totals above them, in a stock whose units no total can mix',
    [
      'Rows such as “Bulbs”, “Wires”, “Grand Total” are? / [totals of other rows] / products',
      'Products without a unit, such as “Cable”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'create LED 12W: sells at Rs 220 a Pcs · 90 Pcs in stock',
      'create LED 18W: sells at Rs 360 a Pcs · 40 Pcs in stock',
      'create Cable: sells at Rs 6,800 a Pcs · 8 Pcs in stock',
      ...[2, 5, 7].map((row) => `Row ${row}: it is a total of other rows`),
    ],
    'products',
    csvOf(
      ...['Particulars,Quantity,Sale Rate,Value', 'Bulbs,130 Pcs,,34200', 'LED 12W,90 Pcs,220,19800'],
      ...['LED 18W,40 Pcs,360,14400', 'Wires,8,,54400', 'Cable,8,6800,54400', 'Grand Total,,,88600'],
    ),
  ],
  [
    'sides under another heading, and a word for nothing',
    ['create Ali: owes Rs 500', 'create Zain: is owed Rs 300', 'create Omar: owes nothing'],
    'parties',
    csvOf('Name,Balance,Type', 'Ali,500,Dr', 'Zain,300,Cr', 'Omar,Nil,'),
  ],
  [
    'a closing balance beside what the month has changed',
    [
      '“Ali” has 400 for “Closing” and 500 for “Debit”. Still open is? / [400] / Rs 700 Dr',
      'create Ali: owes Rs 400 · Phone: 03001234567',
      'create Zain: is owed Rs 50',
    ],
    'parties',
    csvOf('Name,Phone,Opening,Debit,Credit,Closing,Dr/Cr', 'Ali,۰۳۰۰۱۲۳۴۵۶۷,100,500,200,400,Dr', 'Zain,,0,0,50,50,Cr'),
    { 'two columns: beside': 'alone' },
  ],
  [
    'an advance that is in no balance',
    [
      '“Zain” has 0 for “Balance” and 2000 for “Advance”. Still open is? / 0 / [-2000]',
      '500 for “Ali” (customer) means that? / [“Ali” owes the shop] / the shop owes “Ali”',
      'create Ali: owes Rs 500',
      'create Zain: is owed Rs 2,000',
    ],
    'parties',
    csvOf('Customer,Balance,Advance', 'Ali,500,0', 'Zain,0,2000'),
    { 'two columns: beside': 'together' },
  ],
  [
    'words',
    [
      '40 for “Sana” (Lena) means that? / “Sana” owes the shop / the shop owes “Sana”',
      'create Ali: owes Rs 500',
      'create Zain: is owed Rs 300',
      'create Omar: owes nothing',
      "Row 5: balance '40 Lena' is not clear. Write 1500 Dr for what the party owes, and 1500 Cr for what the shop owes",
    ],
    'parties',
    csvOf('Name,Balance,Dr/Cr', 'Ali,500,Dr', 'Zain,300,Cr', 'Omar,0,Settled', 'Sana,40,Lena'),
  ],
  [
    'sides in a column without a heading',
    ['create Ali: owes Rs 500', 'create Zain: is owed Rs 1,250', 'create Omar: owes nothing'],
    'parties',
    csvOf('Name,Balance,', 'Ali,500,Dr', 'Zain,"1,250",Cr', 'Omar,0,Settled'),
  ],
  [
    'sides in front',
    ['create Ali: owes Rs 500', 'create Zain: is owed Rs 1,250'],
    'parties',
    csvOf('Name,Balance', 'Ali,Dr. Rs 500', 'Zain,"Cr 1,250"'),
  ],
  [
    'credit',
    [
      '500 for “Ali” (Credit) means that? / “Ali” owes the shop / the shop owes “Ali”',
      "Row 2: balance '500 Credit' is not clear. Write 1500 Dr for what the party owes, and 1500 Cr for what the shop owes",
    ],
    'parties',
    csvOf('Name,Credit', 'Ali,500'),
  ],
  [
    'us dates',
    [
      'The date in row 2 is? / 10 March 2026 / [3 October 2026]',
      "Today's stock? / change with these bills / have them already, and stay",
      "Today's cash and balances? / change with these bills / have them already, and stay",
      `Bills with “udhar” are? / ${WAYS} / no sales: leave them out`,
      'create Asif: Sale of 15 October 2026 · 1 Pcs Tea at Rs 250 · Rs 250 · cash',
      'create Walk-in customer: Sale of 5 November 2026 · 3 Kg Sugar at Rs 160 · Rs 480 · cash',
      "Row 2: 'udhar' is no way to pay that the shop knows. If it says something else, choose no column for it",
    ],
    'sales',
    workbookOf([
      ['Date', 'Customer', 'Item', 'Qty', 'Price', 'Payment'],
      [46091, 'Asif', 'Tea', 2, 250, 'Udhar'],
      ['15/10/2026', 'Asif', 'Tea', 1, 250, 'Cash'],
      [46153, null, 'Sugar', 3, 160, 'cash'],
    ]),
    { 'dates: days': 'other' },
  ],
  [
    'three kinds of dates',
    [
      '“06/10/2026” is? / 6 October 2026 / 10 June 2026',
      "Today's stock? / change with these bills / have them already, and stay",
      "Today's cash and balances? / change with these bills / have them already, and stay",
      'create Walk-in customer: Sale of 3 October 2026 · 2 Pcs Tea at Rs 250 · Rs 500 · cash',
      'create Walk-in customer: Sale of 4 October 2026 · 1.5 Kg Sugar at Rs 160 · Rs 240 · cash',
      'create Walk-in customer: Sale of 5 October 2026 · 1 Pcs Tea at Rs 250 · Rs 250 · cash',
      'create Walk-in customer: Sale of 6 October 2026 · 1 Pcs Tea at Rs 250 · Rs 250 · cash',
      "Row 6: date 'someday' is not valid. Write the day first, such as 31/12/2025",
    ],
    'sales',
    csvOf(
      'Date,Item,Qty,Amount',
      '3-Oct-26,Tea,2,500',
      '2026-10-04,Sugar,1.5,240',
      '"Sat, 5 Oct 2026",Tea,1,250',
      '06/10/2026,Tea,1,250',
      'someday,Tea,1,250',
    ),
  ],
  [
    'bills',
    [
      isOfBill('Sugar', 5),
      isOfAbove(7, 'Nobody', 'none'),
      ...WITH_THESE_BILLS,
      'create Asif: Sale B-1 of 15 October 2026 · 1 Pcs Tea at Rs 250, 2 Kg Sugar at Rs 150 · Rs 550 · on credit',
      'create Walk-in customer: Sale of 16 October 2026 · 2 Pcs Tea at Rs 250, 1 Kg Sugar at Rs 150 · Rs 650 · cash',
      "Row 6: party 'Nobody' not found — import Parties first",
      'Row 7: party is required',
    ],
    'sales',
    csvOf(
      'Date,Bill No,Customer,Item,Quantity,Price,Total,Payment',
      '15/10/2026,B-1,Asif,Tea,1,250,,credit',
      '15/10/2026,B-1,Asif,Sugar,2,150,,credit',
      '16/10/2026,,,Tea,2,250,500,cash',
      ',,,Sugar,1,150,150,',
      '17/10/2026,B-2,Nobody,Tea,1,250,,cash',
      '17/10/2026,B-3,,Tea,1,250,,credit',
    ),
    { 'party above': 'none', 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'what was paid of bills, and two customers of one name',
    [
      areSums(500, 8, 'totals'),
      isOfBill('Sugar', 3),
      ...WITH_THESE_BILLS,
      'create Rana: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 1 Kg Sugar at Rs 150 · Rs 550 · Rs 250 unpaid',
      'create Rana: Sale of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
      'Row 5: 2 in the books are called “Rana”. Add a column with their phone number',
      "Row 6: party 'Asif, 0333' not found — import Parties first",
      "Row 7: of Rs 200, it can't have Rs 200 paid and Rs 90 unpaid. Write what was paid of this bill alone. If a column has older bills in it, choose no column for it",
      'Row 8: it is a total of other rows',
    ],
    'sales',
    csvOf(
      'Date,Customer,Mobile,Item,Qty,Rate,Received,Balance',
      '25/10/2026,Rana,3212222222,Tea,2,200,300,250',
      ',,,Sugar,1,150,,',
      '26/10/2026,Rana,0300-1111111,Tea,1,200,0,200',
      '27/10/2026,Rana,,Tea,1,200,0,200',
      '27/10/2026,Asif,0333,Tea,1,200,0,200',
      '27/10/2026,Rana,0300-1111111,Tea,1,200,200,90',
      ',,,Total,5,,500,940',
    ),
    { sums: 'totals', 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'purchases below the names of their suppliers',
    [
      'Rows such as “Total” are? / [totals of other rows] / items',
      isOfAbove(3, 'Asif', 'above', 'supplier'),
      ...WITH_THESE_BILLS,
      `Bills with no word on their payment are? / ${WAYS}`,
      'create Asif: Purchase 1 of 25 October 2026 · 10 Pcs Tea at Rs 100 · Rs 1,000 · on credit',
      'create Kashif: Purchase 2 of 26 October 2026 · 5 Pcs Tea at Rs 100 · Rs 500 · on credit',
      'Row 2: item is required',
      'Row 4: it is a total of other rows',
      'Row 5: item is required',
    ],
    'purchases',
    csvOf(
      ...['Date,Bill No,Item,Qty,Rate', 'Asif,,,,', '25/10/2026,1,Tea,10,100', 'Total,,,10,1000'],
      ...['Kashif,,,,', '26/10/2026,2,Tea,5,100'],
    ),
    { 'party above': 'above', shelf: 'change', money: 'change' },
  ],
  [
    'bills whose first row alone names the customer, and bills that share a number',
    [
      ...WITH_THESE_BILLS,
      `Bills with no word on their payment are? / ${WAYS}`,
      'create Asif: Sale B-1 of 25 October 2026 · 2 Pcs Tea at Rs 200, 1 Kg Sugar at Rs 150 · Rs 550 · on credit',
      'create Rana: Sale B-2 of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
      'create Rana: Sale B-1 (27/10/2026) of 27 October 2026 · 1 Pcs Tea at Rs 200, 3 Pcs Tea at Rs 200 · Rs 800 · on credit',
    ],
    'sales',
    csvOf(
      'Date,Bill No,Customer,Mobile,Item,Qty,Rate',
      ...[
        '25/10/2026,B-1,Asif,,Tea,2,200',
        '25/10/2026,B-1,,,Sugar,1,150',
        '26/10/2026,B-2,Rana,03001111111,Tea,1,200',
      ],
      ...['27/10/2026,B-1,Rana,03001111111,Tea,1,200', ',B-1,,,Tea,3,200'],
    ),
    { shelf: 'change', money: 'change' },
  ],
  [
    'two bills of two items, which somebody has sorted by item',
    [
      isOfBill('Tea', 5, 'of others: the list was sorted'),
      ...[2, 3, 4, 5].map(
        (row) =>
          `Row ${row}: the list was sorted, so nobody can tell this row's bill. Write the bill's number in each row`,
      ),
    ],
    'sales',
    csvOf(
      'Date,Bill No,Customer,Item,Qty,Rate',
      ...[',,,Sugar,1,150', '26/10/2026,B-2,Asif,Sugar,2,150', '25/10/2026,B-1,Asif,Tea,2,200', ',,,Tea,3,200'],
    ),
    { 'one bill': 'sorted' },
  ],
  [
    'columns for discount and tax',
    [
      isOfBill('Sugar', 3),
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 690 · after Rs 50 discount · with Rs 40 tax · cash',
      'Row 4: its items, discount and tax come to Rs 80, and its total is Rs 50. Write what was taken off in a column for the discount. If the total has older bills in it, or the price means something else, choose no column for it',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Discount,GST,Net Total,Payment',
      ...['25/10/2026,Asif,Tea,2,200,50,40,690,cash', ',,Sugar,2,150,,,,', '26/10/2026,Asif,Tea,1,200,120,,50,cash'],
    ),
    { 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'a percentage beside amounts that may have it in them already',
    [
      ...WITH_THESE_BILLS,
      'Row 2: “Tea” has a discount and no price. If its amount is what was paid, choose no column for the discount',
    ],
    'sales',
    csvOf('Date,Customer,Item,Qty,Amount,Disc %,Payment', '25/10/2026,Asif,Tea,2,400,10,cash'),
    { shelf: 'change', money: 'change' },
  ],
  [
    'sizes of one name',
    [
      'Products are called? / “Socket” / [“Socket ½"”]',
      'create Socket ½": sells at Rs 55 a Pcs · 100 Pcs in stock',
      'create Socket ¾": sells at Rs 55 a Pcs · 80 Pcs in stock',
      'create Socket 1": sells at Rs 90 a Pcs · 40 Pcs in stock',
    ],
    'products',
    csvOf(
      'S No,Item,Size,Unit,Sale Price,Stock',
      ...['1,Socket,½",Pcs,55,100', '2,Socket,¾",Pcs,55,80', '3,Socket,1",Pcs,90,40'],
    ),
    { 'called 1': 'Size' },
  ],
  ...(['one', 'each'] as const).map((answer): [string, string[], string, string, Answers] => [
    `a day book with each date written once, whose rows without a name are ${answer}`,
    [
      isOfBill('Sugar', 3, answer === 'one' ? 'of that bill' : 'bills of their own'),
      ...(answer === 'each' ? [isOfAbove(5, 'Asif', 'none')] : []),
      ...WITH_THESE_BILLS,
      ...(answer === 'one'
        ? [
            `Bills with “credit, cash” are? / [not paid yet]${WAYS.slice(12)} / no sales: leave them out`,
            'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit',
            'create Asif: Sale of 25 October 2026 · 1 Pcs Tea at Rs 200, 1 Kg Sugar at Rs 150 · Rs 350 · on credit',
          ]
        : [
            'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
            'create Walk-in customer: Sale of 25 October 2026 · 2 Kg Sugar at Rs 150 · Rs 300 · cash',
            'create Asif: Sale of 25 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
            'create Walk-in customer: Sale of 25 October 2026 · 1 Kg Sugar at Rs 150 · Rs 150 · cash',
          ]),
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Payment',
      ...['25/10/2026,Asif,Tea,2,200,credit', ',,Sugar,2,150,cash', ',Asif,Tea,1,200,credit', ',,Sugar,1,150,'],
    ),
    { 'party above': 'none', 'one bill': answer, shelf: 'change', money: 'change', 'payment: credit, cash': 'credit' },
  ]),
  [
    'an export, which writes the day first, with a total',
    [
      areSums(200, 3, 'totals'),
      ...WITH_THESE_BILLS,
      'create Walk-in customer: Sale of 9 December 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · cash',
      'Row 3: it is a total of other rows',
    ],
    'sales',
    csvOf('Date,Item,Quantity,Price,Total,Which of That Name', '09/12/2026,Tea,1,200,,1', ',Kul,,,200,'),
    { sums: 'totals', shelf: 'change', money: 'change' },
  ],
  ...(
    [
      ['rupees', '[Rs 35 for its row] / 35 % for its row / Rs 35 for each one', 'Rs 11,965 · after Rs 35'],
      ['percent', 'Rs 35 for its row / [35 % for its row] / Rs 35 for each one', 'Rs 7,800 · after Rs 4,200'],
      ['each', 'Rs 35 for its row / 35 % for its row / [Rs 35 for each one]', 'Rs 11,650 · after Rs 350'],
    ] as const
  ).map(([answer, answers, cost]): [string, string[], string, string, Answers] => [
    `a discount in ${answer}, and what one costs with it`,
    [
      `35 for “Discount” in row 2 means? / ${answers}`,
      ...WITH_THESE_BILLS,
      `Bills with no word on their payment are? / ${WAYS}`,
      `create Asif: Purchase of 25 October 2026 · 10 Pcs Tea at Rs 1,200 · ${cost} discount · on credit`,
    ],
    'purchases',
    csvOf('Date,Supplier,Item,Qty,Rate,Discount', '25/10/2026,Asif,Tea,10,1200,35'),
    { discount: answer, shelf: 'change', money: 'change' },
  ]),
  [
    'two banks, a percentage for a whole bill, and a total that has more in it',
    [
      isOfBill('Sugar', 3),
      '10 for “Disc %” in row 2 means? / 10 % for its row / [10 % for the whole bill]',
      ...WITH_THESE_BILLS,
      'Bills with “bank” are? / paid: Habib / [paid: Meezan]',
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 630 · after Rs 70 discount · Meezan',
      'Row 4: its items come to Rs 200, and its total is Rs 250. Write its tax in a column, and what else it has, such as freight, in a row of its own. If the total has older bills in it, or the price means something else, choose no column for it',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Disc %,Total,Payment',
      ...['25/10/2026,Asif,Tea,2,200,10,,Bank', ',,Sugar,2,150,,,', '26/10/2026,Asif,Tea,1,200,,250,cash'],
    ),
    {
      discount: 'bill percent',
      'one bill': 'one',
      shelf: 'change',
      money: 'change',
      'payment: bank': `account ${MEEZAN}`,
    },
  ],
  [
    'a quantity in dozens',
    [...WITH_THESE_BILLS, 'create Asif: Sale of 13 October 2026 · 2 Dzn Tea at Rs 1,100 · Rs 2,200 · cash'],
    'sales',
    csvOf('Date,Customer,Item,Qty (Dzn),Rate,Payment', '13/10/2026,Asif,Tea,2,1100,cash'),
    { shelf: 'change', money: 'change' },
  ],
  [
    'headings with a unit',
    ['create Spoons: sells at Rs 60 a Pcs · costs Rs 50 · 36 Pcs in stock'],
    'products',
    csvOf('Item,UOM,Cost / Dzn,Sale Rate / Dzn,Stock (Dozen)', 'Spoons,Pcs,600,720,3'),
  ],
  [
    'sizes and colours',
    [
      'Products are called? / “Kurta” / [“Kurta S”] / “Kurta Red”',
      'In full, “Kurta S” is called? / “Kurta S” / [“Kurta S Red”]',
      'Products without a unit, such as “Kurta S Red”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'create Kurta S Red: sells at Rs 2,500 a Pcs · 3 Pcs in stock',
      'create Kurta S Blue: sells at Rs 2,500 a Pcs · 2 Pcs in stock',
      'create Kurta M Red: sells at Rs 2,600 a Pcs · 4 Pcs in stock',
    ],
    'products',
    csvOf('Item,Size,Colour,Sale Price,Qty', 'Kurta,S,Red,2500,3', 'Kurta,S,Blue,2500,2', 'Kurta,M,Red,2600,4'),
    { 'called 1': 'Size', 'called 2': 'Colour' },
  ],
  [
    'sizes of a name that is written once',
    [
      'Products are called? / “Kurta” / [“Kurta 38”]',
      'Products without a unit, such as “Kurta 38”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'create Kurta 38: sells at Rs 2,500 a Pcs · 3 Pcs in stock',
      'Row 3: item name is required',
    ],
    'products',
    csvOf('Item,Size,Sale Price,Qty', 'Kurta,38,2500,3', ',40,2500,2'),
    { 'called 1': 'Size' },
  ],
  [
    'tins of one paint, and a piece beside its carton',
    [
      'Products are called? / “Enamel”, by the 4 Ltr / [“Enamel 4 Ltr”]',
      '“Enamel 4 Ltr” stands in 2 rows, with several prices. These are? / [one product, at 3400] / “Enamel 4 Ltr 3400”, “Enamel 4 Ltr 3500”',
      'The sale price 1500 of “Fanta” is for one? / [Ctn] / Pcs',
      'Products without a unit, such as “Enamel 1 Ltr”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'create Enamel 1 Ltr: sells at Rs 900 a Pcs · 5 Pcs in stock · code W-1',
      'create Primer Gallon: sells at Rs 2,000 a Pcs · 3 Pcs in stock · code P-1',
      'create Primer Drum: sells at Rs 9,000 a Pcs · 1 Pcs in stock · code P-2',
      'update Fanta: sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · Rs 1,500 (before: none) a Ctn · costs Rs 50 · 48 Pcs in stock',
      ...[3, 4].map(
        (row) =>
          `Row ${row}: “Enamel 1 Ltr” in another row has w-1 too. If several share it, choose no column for such codes`,
      ),
    ],
    'products',
    csvOf(
      'Item,Packing,Sale Rate,Stock,Code',
      ...['Enamel,1 Ltr,900,5,W-1', 'Enamel,4 Ltr,3400,7,W-1', 'Enamel,4 Ltr,3500,,W-1'],
      ...['Primer,Gallon,2000,3,P-1', 'Primer,Drum,9000,1,P-2', 'Fanta,Pcs,65,,', 'Fanta,Ctn,1500,,'],
    ),
    { 'called 1': 'unit', 'same name: enamel 4 ltr': 'one', ...packsOf() },
  ],
  [
    'cartons of new products, one without its size, and inches in other quotes',
    [
      'How many Pcs are in one Ctn of “Putty”?',
      'create Glue 2": sells at Rs 110 a Pcs · costs Rs 90 · 0 Pcs in stock · 1 Ctn = 12 Pcs',
      'update Tea: sells at Rs 200 a Pcs · costs Rs 150 (before: none) · 20 Pcs in stock · 1 Ctn = 10 Pcs (before: none)',
      'keep Sugar: sells at Rs 150 a Kg · 50 Kg in stock',
      'Row 3: a second unit needs its name and how many it holds',
      "Row 6: stock 'few' is not a plain number. Write the number alone, such as 72 for 6 dozen pieces or 1500 for 1.5k",
      'Row 7: a second unit needs its name and how many it holds',
    ],
    'products',
    csvOf(
      'Item Name,Unit,Second Unit,Second Unit Holds,Second Unit Cost,Sale Price,Stock',
      ...['Glue 2",Pcs,Ctn,12,1080,,', 'Glue 2”,Pcs,Ctn,,,110,', 'Glue 2”,Pcs,,,,110,', 'Tea,Pcs,Ctn,10,1500,,'],
      ...['Putty,Pcs,,,,50,few', 'Putty,Pcs,Ctn,,,50,', 'Sugar,,,,,0,'],
    ),
  ],
  [
    'screws by the kilo and by the piece',
    [
      '“Screws” comes in Kg and Pcs, with 300. That means? / [1 Kg = 300 Pcs] / 1 Pcs = 300 Kg',
      '“Fanta” sells at Rs 60 a Pcs in the books, and at Rs 1,500 a Ctn in the list. One Pcs then sells at? / Rs 62.5 / [Rs 60 as before]',
      'create Screws: sells at Rs 540 a Kg · 25.5 Kg in stock · 1 Kg = 300 Pcs',
      'create Nuts: sells at Rs 3 a Pcs · 0 Pcs in stock · 1 Kg = 200 Pcs',
      'create Tape: sells at Rs 360 a Dozen · Rs 35 a Pcs · 0 Dozen in stock · 1 Dozen = 12 Pcs',
      'create Clips: sells at Rs 360 a Dozen · Rs 25 a Pcs · 0 Dozen in stock · 1 Dozen = 12 Pcs — its pack costs more than what is in it',
      'update Fanta: sells at Rs 60 a Pcs · Rs 1,500 (before: none) a Ctn · costs Rs 50 · 48 Pcs in stock — its pack costs more than what is in it',
    ],
    'products',
    csvOf(
      'Item Name,Unit,Second Unit,Second Unit Holds,Sale Price,Stock,Second Unit Price',
      ...[
        'Screws,Kg,Pcs,300,540,25.5,',
        'Nuts,Pcs,Kg,200,3,,',
        'Tape,Dozen,Pcs,12,360,,35',
        'Clips,Dozen,Pcs,12,360,,25',
      ],
      'Fanta,Ctn,Pcs,24,1500,,',
    ),
    { 'second unit': 'turned', 'packs of one price': 'own' },
  ],
  [
    'prices of single ones beside a stock in packets',
    [
      'The purchase price 12 of “Union” is for one? / pkt / [Pcs]',
      'The sale price 20 of “Union” is for one? / pkt / [Pcs]',
      'create Union: sells at Rs 20 a Pcs · costs Rs 12 · 200 Pcs in stock · 1 pkt = 50 Pcs',
      'create Elbow: sells at Rs 35 a Pcs · costs Rs 22 · 60 Pcs in stock · 1 Pkt = 25 Pcs',
    ],
    'products',
    csvOf('Item,Pcs in Pkt,Cost,Sale Price,Stock', 'Union,50,12,20,4 pkt', 'Elbow,25,22,35,60 pcs'),
    packsOf('piece'),
  ],
  [
    'prices of a dozen beside a stock in pieces',
    [
      'The purchase price 180 of “Pens” is for one? / [Dozen] / Pcs',
      'The sale price 216 of “Pens” is for one? / [Dozen] / Pcs',
      'The stock 360 of “Pens” counts? / Dozen / [Pcs]',
      'create Pens: sells at Rs 18 a Pcs · costs Rs 15 · 360 Pcs in stock · 1 Dozen = 12 Pcs',
    ],
    'products',
    csvOf('Item,Unit,Sale Rate,Purchase Rate,Stock', 'Pens,Dozen,216,180,360'),
    packsOf('pack', 'pack', 'piece'),
  ],
  [
    'prices of a dozen beside those of a box, of which nobody has said what it holds',
    [
      'The sale price 600 of “Copies” is for one? / [Dozen, Box, Ctn] / Pcs',
      'The stock 40 of “Copies” counts? / Dozen, Box, Ctn / [Pcs]',
      'How many Pcs are in one Box of “Pens”?',
      'How many Pcs are in one Ctn of “Clips”?',
      'create Copies: sells at Rs 50 a Pcs · 40 Pcs in stock · 1 Dozen = 12 Pcs',
      'create Pens: sells at Rs 15 a Pcs · 30 Pcs in stock · 1 Box = 10 Pcs',
      'Row 4: “Clips” is counted in Pcs, and nothing says how many Pcs one Ctn is. Write the row for Pcs, or choose a column with that number, a new one if need be, for “Second Unit Holds”',
    ],
    'products',
    csvOf('Item,Unit,Sale Price,Stock', 'Copies,Dozen,600,40', 'Pens,Box,150,30', 'Clips,Ctn,500,70'),
    { ...packsOf('pack', 'pack', 'piece'), 'holds: pens': '10' },
  ],
  [
    'prices of packs that are called after what is in them, beside a stock in tablets',
    [
      "Products are called? / [“Panadol”, by the 200's] / “Panadol 200's”",
      "The purchase price 560 of “Panadol” is for one? / [200's, 2x7] / Pcs",
      "The sale price 660 of “Panadol” is for one? / [200's, 2x7] / Pcs",
      "The stock 1040 of “Panadol” counts? / 200's, 2x7 / [Pcs]",
      'Products without a unit, such as “Brufen”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      "create Panadol: sells at Rs 3.3 a Pcs · MRP Rs 3.3 · costs Rs 2.8 · 1,040 Pcs in stock · 1 200's = 200 Pcs",
      'create Risek: sells at Rs 35 a Pcs · MRP Rs 35 · costs Rs 30 · 126 Pcs in stock · 1 2x7 = 14 Pcs',
      'create Brufen: sells at Rs 112 a Pcs · MRP Rs 112 · costs Rs 95 · 20 Pcs in stock',
      'create Hydryllin: sells at Rs 95 a 120ml · MRP Rs 95 · costs Rs 80 · 12 120ml in stock',
    ],
    'products',
    csvOf(
      'Product Name,Packing,TP,MRP,Stock',
      ...["Panadol,200's,560,660,1040", 'Risek,2x7,420,490,126', "Brufen,1's,95,112,20", 'Hydryllin,120ml,80,95,12'],
    ),
    { 'called 1': 'alone', ...packsOf('pack', 'pack', 'piece') },
    { salePrice: 'MRP' },
  ],
  [
    'a stock summary whose figures name their units',
    [
      'The “Rate” of “Pens” is what? / customers pay / [the shop pays]',
      'create Pens: sells at Rs 0 a Pcs · costs Rs 12 · 500 Pcs in stock — it has no sale price',
      'create Registers: sells at Rs 0 a Doz · costs Rs 2,640 · 40 Doz in stock — it has no sale price',
    ],
    'products',
    csvOf('Particulars,Quantity,Rate', 'Pens,500 Pcs,12', 'Registers,40 Doz,2640/Doz'),
    { rate: 'cost' },
  ],
  [
    'units below a heading that nobody else uses',
    ['create Nails: sells at Rs 380 a Kg · 40 Kg in stock', 'create Hinge: sells at Rs 250 a Pcs · 60 Pcs in stock'],
    'products',
    csvOf('Item,Sold By,Sale Price,Stock', 'Nails,kg,380,40', 'Hinge,pcs,250,60'),
    { 'called 1': 'alone' },
  ],
  [
    'suppliers between customers, told apart by a column',
    [
      'Parties are called? / [“Zafar”] / “Zafar Debtors”',
      '5,000 for “Zafar” (party) means that? / “Zafar” owes the shop / the shop owes “Zafar” / [that depends on “Ledger”: Debtors, Creditors]',
      '5,000 for “Zafar” (Debtors) means that? / [“Zafar” owes the shop] / the shop owes “Zafar”',
      '9,000 for “Lever” (Creditors) means that? / “Lever” owes the shop / [the shop owes “Lever”]',
      'create Zafar: owes Rs 5,000',
      'create Lever: is owed Rs 9,000',
    ],
    'parties',
    csvOf('Party,Ledger,Balance', 'Zafar,Debtors,5000', 'Lever,Creditors,9000'),
    { 'called 1': 'alone', 'side: zafar': 'by Ledger', 'side: debtors': 'owes', 'side: creditors': 'owed' },
  ],
  [
    'suppliers below a heading of their own',
    [
      'Rows with nothing but a name, such as “SUPPLIERS”, are? / [headings] / parties',
      '5,000 for “Zafar” (party) means that? / “Zafar” owes the shop / the shop owes “Zafar” / [that depends on the heading above: SUPPLIERS]',
      '5,000 for “Zafar” (others) means that? / [“Zafar” owes the shop] / the shop owes “Zafar”',
      '9,000 for “Lever” (SUPPLIERS) means that? / “Lever” owes the shop / [the shop owes “Lever”]',
      'create Zafar: owes Rs 5,000',
      'create Lever: is owed Rs 9,000',
      'Row 3: it has nothing but a name, like the heading of a group',
    ],
    'parties',
    csvOf('Party,Balance', 'Zafar,5000', 'SUPPLIERS,', 'Lever,9000'),
    { headings: 'headings', 'side: zafar': 'by  ', 'side: others': 'owes', 'side: suppliers': 'owed' },
  ],
  [
    'a corrected balance beside its side',
    [
      "The list has another balance than the books: Rs 300 instead of Rs 0 for “Asif”? / Leave the balances as they are / [Today's balance is the list's] / The list's is from before the bills in the books",
      'update Asif: owes Rs 300 (before: owes nothing) · Phone: 0300',
    ],
    'parties',
    csvOf('Party,Balance,Dr/Cr', 'Asif,300,Dr'),
    { balance: 'today' },
  ],
  [
    'sales with a return and an estimate between them',
    [
      ...WITH_THESE_BILLS,
      `Bills with “credit note, credit” are? / ${WAYS} / [no sales: leave them out]`,
      'create Asif: Sale 1 of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
      'Row 3: it has “credit note, credit”. If goods came back, enter them under Sale Return',
    ],
    'sales',
    csvOf(
      'Date,Voucher Type,Bill No,Customer,Item,Qty,Rate,Payment',
      ...['25/10/2026,Sale,1,Asif,Tea,2,200,credit', '25/10/2026,Credit Note,1,Asif,Tea,1,200,credit'],
    ),
    { 'payment: credit note, credit': 'none', shelf: 'change', money: 'change' },
  ],
  [
    'a printed list, with its headings on each page and a sum that is called a balance',
    [
      'Rows such as “Net Balance” are? / [totals of other rows] / parties',
      'create Zafar: owes Rs 500 · Phone: 0303',
      'create Lever: is owed Rs 90 · Phone: 0304',
      'Row 5: it is a total of other rows',
    ],
    'parties',
    csvOf(
      'PartyName,PhoneNo,OpeningBalance',
      ...['Zafar,0303,500 Dr', 'PartyName,PhoneNo,OpeningBalance', 'Lever,0304,90 Cr', 'Net Balance,,410 Dr'],
    ),
  ],
  [
    'two customers with other phones, one of whom is somebody else',
    [
      '“Bilal Sons” has the phone number of “Bilal” in the books. It is? / [the same party, with a new name] / the same party, which keeps its name / another party',
      '“Kashif Jr” has the phone number of “Kashif” in the books. It is? / the same party, with a new name / the same party, which keeps its name / [another party]',
      'update Bilal Sons: called “Bilal” until now · owes nothing · Phone: 0301',
      'create Kashif Jr: owes nothing · Phone: 0302',
    ],
    'parties',
    csvOf('Party,Phone', 'Bilal Sons,0301', 'Kashif Jr,0302'),
    { 'other name: bilal sons': 'renamed', 'other name: kashif jr': 'another' },
  ],
  [
    'the typed balance of somebody whom the shop owes, and whom an export calls a customer',
    [
      '900 for “Nadir” (is owed until now) means that? / “Nadir” owes the shop / the shop owes “Nadir”',
      '400 for “Zain” (Customer) means that? / [“Zain” owes the shop] / the shop owes “Zain”',
      'create Zain: owes Rs 400 · Phone: 0306',
      "Row 2: balance '900' is not clear. Write 1500 Dr for what the party owes, and 1500 Cr for what the shop owes",
    ],
    'parties',
    csvOf('Name,Phone,Type,Balance', 'Nadir,0305,Customer,900', 'Zain,0306,Customer,400'),
  ],
  [
    'percentages that need no question',
    [
      isOfBill('Sugar', 3),
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 737.1 · after Rs 70 discount · with Rs 107.1 tax · cash',
      'create Asif: Sale of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · cash',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Discount,GST %,Payment',
      ...['25/10/2026,Asif,Tea,2,200,10%,17,cash', ',,Sugar,2,150,10%,17,', '26/10/2026,Asif,Tea,1,200,0,0,cash'],
    ),
    { 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'phones that a workbook may hold shortened, and a heading',
    [
      'Rows with nothing but a name, such as “DEBTORS”, are? / [headings] / parties',
      'create Ali: owes nothing · Phone: 03001234567',
      'create Zain: owes nothing — a spreadsheet program left only 3001200000 of a number. Type it in later',
      'create Omar: owes nothing — a spreadsheet program left only 3.0012E+09 of a number. Type it in later',
      'Row 2: it has nothing but a name, like the heading of a group',
    ],
    'parties',
    workbookOf([['Name', 'Phone'], ['DEBTORS'], ['Ali', '03001234567'], ['Zain', 3.0012e9], ['Omar', '3.0012E+09']]),
    { headings: 'headings' },
  ],
  [
    'a sum below the last bill, which has no word for it',
    [
      areSums(400, 3, 'bill'),
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
    ],
    'sales',
    csvOf('Date,Customer,Item,Qty,Rate,Total,Due', '25/10/2026,Asif,Tea,2,200,400,400', ',,,2,,400,400'),
    { sums: 'bill', shelf: 'change', money: 'change' },
  ],
  [
    'what is due of a bill',
    [
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · Rs 150 unpaid',
      'create Asif: Sale of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Total,Due',
      '25/10/2026,Asif,Tea,2,200,400,150',
      '26/10/2026,Asif,Tea,1,200,200,200',
    ),
    { shelf: 'change', money: 'change' },
  ],
  [
    'amounts beside each row of a bill',
    [
      isOfBill('Sugar', 3),
      ...WITH_THESE_BILLS,
      `Bills with no word on their payment are? / ${WAYS}`,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit',
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit',
      'create Asif: Sale B-1 of 27 October 2026 · 1 Pcs Tea at Rs 200, 1 Kg Sugar at Rs 150 · Rs 350 · Rs 50 unpaid',
      ...[8, 9].map(
        (row) =>
          `Row ${row}: each of its rows has the same amount paid or unpaid. Write that of the whole bill in its first row alone`,
      ),
    ],
    'sales',
    csvOf(
      'Date,Bill No,Customer,Item,Qty,Rate,Total,Received',
      ...['25/10/2026,,Asif,Tea,2,200,700,', '25/10/2026,,Asif,Sugar,2,150,700,'],
      ...['25/10/2026,,Asif,Tea,2,200,700,', '25/10/2026,,Asif,Sugar,2,150,700,'],
      ...['27/10/2026,B-1,Asif,Tea,1,200,200,300', '27/10/2026,B-1,Asif,Sugar,1,150,150,300'],
      ...['28/10/2026,B-2,Asif,Tea,1,200,200,100', '28/10/2026,B-2,Asif,Sugar,1,150,150,100'],
    ),
    { 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  ...(['one', 'each'] as const).map((answer): [string, string[], string, string, Answers] => [
    `a day in merged cells, whose rows are ${answer}`,
    [
      isOfBill('Sugar', 3, answer === 'one' ? 'of that bill' : 'bills of their own', 'Rows with a date and no name'),
      ...(answer === 'each' ? [isOfAbove(3, 'Asif', 'none')] : []),
      ...WITH_THESE_BILLS,
      ...(answer === 'one'
        ? ['create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit']
        : [
            'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
            'create Walk-in customer: Sale of 25 October 2026 · 2 Kg Sugar at Rs 150 · Rs 300 · cash',
          ]),
      'create Walk-in customer: Sale of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · cash',
    ],
    'sales',
    workbookOf(
      [
        ['Date', 'Customer', 'Item', 'Qty', 'Rate', 'Payment'],
        ['25/10/2026', 'Asif', 'Tea', 2, 200, 'credit'],
        [null, null, 'Sugar', 2, 150, null],
        ['26/10/2026', null, 'Tea', 1, 200, 'cash'],
      ],
      'A2:A3',
    ),
    { 'party above': 'none', 'one bill: no name': answer, shelf: 'change', money: 'change' },
  ]),
  [
    'bills in merged cells, and a customer called Cash',
    [
      '“05/10/2026” is? / 5 October 2026 / 10 May 2026',
      ...WITH_THESE_BILLS,
      `Bills with no word on their payment are? / ${WAYS}`,
      'create Asif: Sale 101 of 5 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit',
      'create Walk-in customer: Sale 102 of 6 October 2026 · 5 Kg Sugar at Rs 150 · Rs 750 · cash',
    ],
    'sales',
    workbookOf(
      [
        ['Bill #', 'Date', 'Customer', 'Item', 'Qty', 'Rate', 'Bill Total'],
        [101, '05/10/2026', 'Asif', 'Tea', 2, 200, 700],
        [null, null, null, 'Sugar', 2, 150, null],
        [102, '06/10/2026', 'Cash', 'Sugar', 5, 150, 750],
      ],
      'A2:A3',
      'B2:B3',
      'C2:C3',
      'G2:G3',
    ),
    { shelf: 'change', money: 'change' },
  ],
  [
    'a discount for each item of a bill',
    [
      isOfBill('Sugar', 3),
      ...WITH_THESE_BILLS,
      'create Asif: Purchase of 25 October 2026 · 10 Pcs Tea at Rs 325, 4 Kg Sugar at Rs 840, 1 Pcs Pepsi at Rs 150 · Rs 6,760 · on credit',
    ],
    'purchases',
    csvOf(
      'Date,Supplier,Item,Qty,Rate,Disc %,Net Amount,Payment',
      ...['25/10/2026,Asif,Tea,10,500,35,3250,credit', ',,Sugar,4,1200,30,3360,', ',,Pepsi,1,150,,150,'],
    ),
    { 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'a day book with money that was received, and what was taken off in rupees',
    [
      isOfBill('Sugar', 3),
      '140 for “Discount” in row 2 means? / Rs 140 for its row / Rs 140 for each one / [Rs 140 for the whole bill]',
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 10 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 2,160 · after Rs 140 discount · on credit',
      'Row 4: “Cash received” has no quantity. Write 1 for a charge such as cartage, put a discount in a column of its own, and enter money under Payment-In or Payment-Out',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Amount,Discount,Payment',
      ...['25/10/2026,Asif,Tea,10,200,2000,140,credit', ',,Sugar,2,150,300,140,'],
      '26/10/2026,Asif,Cash received,,,900,,credit',
    ),
    { discount: 'bill', 'one bill': 'one', shelf: 'change', money: 'change' },
    { total: NOT_MAPPED },
  ],
  [
    'records without known headings, one of which says “In Stock”',
    ['Row 2: item name is required', 'Row 3: item name is required'],
    'products',
    csvOf('Model,Colour,IMEI,Status', 'Hot 40,Gold,867400020316612,In Stock', 'Note 30,Blue,867400020316620,Sold'),
  ],
  [
    'books',
    ['create Physics I: sells at Rs 450 a Pcs · 35 Pcs in stock · code 9789690102345'],
    'products',
    csvOf('Title,ISBN,Unit,Sale Price,Stock', 'Physics I,978-969-0-10234-5,Pcs,450,35'),
  ],
  [
    'wholesale prices and MRPs for a dozen, beside the price of a piece',
    [
      'The sale price 25 of “Pointer” is for one? / Dozen / [Pcs]',
      'The stock 30 of “Pointer” counts? / [Dozen] / Pcs',
      'The MRP 300 of “Pointer” is for one? / [Dozen] / Pcs',
      'The wholesale price 240 of “Pointer” is for one? / [Dozen] / Pcs',
      'The wholesale price 240 of “Pointer” is for who buys? / 6 or more / [12 or more] / 24 or more / nobody: leave it out',
      'create Pointer: sells at Rs 25 a Pcs · MRP Rs 25 · Rs 20 from 12 · 360 Pcs in stock · 1 Dozen = 12 Pcs',
    ],
    'products',
    csvOf('Item,Unit,Wholesale,Sale Price,MRP,Stock', 'Pointer,Dozen,240,25,300,30'),
    {
      ...packsOf('piece', 'pack', 'pack'),
      'packs of: mrp': 'pack',
      'packs of: wholesaleprice': 'pack',
      'wholesale from': '12',
    },
  ],
  [
    'wholesale prices',
    [
      'The wholesale price 180 of “Tea” is for who buys? / 6 or more / [12 or more] / 24 or more / nobody: leave it out',
      'update Tea: sells at Rs 200 a Pcs · Rs 180 (before: none) from 12 · 20 Pcs in stock',
    ],
    'products',
    csvOf('Item,Retail,Wholesale', 'Tea,200,180'),
    { 'wholesale from': '12' },
  ],
  [
    'a group named by a figure',
    [
      'Rows with nothing but a name, such as “2026”, are? / [headings] / products',
      'create Diary: sells at Rs 450 a Pcs · 12 Pcs in stock',
      'Row 2: it has nothing but a name, like the heading of a group',
    ],
    'products',
    csvOf('Item,Unit,Sale Price,Stock', '2026,,,', 'Diary,Pcs,450,12'),
  ],
  [
    'stock in two columns',
    [
      'Products without a unit, such as “Pens”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
      'How many Pcs are in one Ctn of “Ink”?',
      '“Fanta” has 2 Ctn, 6 in the list. In stock are? / [all together] / the last of them',
      "The list has another stock than the books: 54 instead of 48 for “Fanta”? / Leave the stock as it is / [Set it to the list's]",
      'update Fanta: sells at Rs 60 a Pcs · costs Rs 50 · 54 Pcs (before: 48 Pcs) in stock',
      'create Pens: sells at Rs 20 a Pcs · 7 Pcs in stock',
      'Row 4: “Ink” is counted in Pcs, and nothing says how many Pcs one Ctn is. Write the row for Pcs, or choose a column with that number, a new one if need be, for “Second Unit Holds”',
    ],
    'products',
    csvOf('Item,Sale Price,Stock Ctn,Stock Pcs', 'Fanta,60,2,6', 'Pens,20,0,7', 'Ink,50,3,5'),
    { 'several stocks': 'all together', stock: 'set' },
  ],
  [
    'cartons and loose pieces',
    [
      'The sale price 60 of “Fanta” is for one? / Ctn / [Pcs]',
      '“Fanta” has 6 Pcs, 2 Ctn in the list. In stock are? / [all together] / the last of them',
      "The list has another stock than the books: 54 instead of 48 for “Fanta”? / Leave the stock as it is / [Set it to the list's]",
      'update Fanta: sells at Rs 60 a Pcs · costs Rs 50 · 54 Pcs (before: 48 Pcs) in stock · 1 Ctn = 24 Pcs',
      'create Soda: sells at Rs 30 a Pcs · 41 Pcs in stock · 1 Ctn = 12 Pcs',
    ],
    'products',
    csvOf('Item,Pcs/Ctn,Sale Price,Stock Ctn,Loose Pieces', 'Fanta,24,60,2,6', 'Soda,12,30,3,5'),
    { ...packsOf('piece'), 'several stocks': 'all together', stock: 'set' },
  ],
  [
    'units that nobody else has',
    [
      'Words behind the stock, as in “8 Coil”, are? / [units] / something else',
      'create Cable: sells at Rs 6,800 a Coil · 8 Coil in stock',
      'create Pipe: sells at Rs 55 a Rft · 120 Rft in stock',
    ],
    'products',
    csvOf('Item,Sale Price,Stock', 'Cable,6800,8 Coil', 'Pipe,55,120 Rft'),
    { 'unit of stock: words': 'units' },
  ],
  [
    'how many a carton holds, which is no stock',
    [
      'The sale price 65 of “Fanta” is for one? / Ctn / [Pcs]',
      'update Fanta: sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · costs Rs 50 · 48 Pcs in stock · 1 Ctn = 24 Pcs',
    ],
    'products',
    csvOf('Item,Pcs/Ctn,Qty per Ctn,Sale Rate', 'Fanta,24,24,65'),
    packsOf('piece'),
  ],
  [
    'a corrected title, and a new product with the code of one that was sold out',
    [
      '“Green Tea” has the item code of “Tea” in the books. It is? / [the same product, with a new name] / the same product, which keeps its name / another product',
      '“Jaggery” has the item code of “Sugar” in the books. It is? / the same product, with a new name / the same product, which keeps its name / [another product]',
      'update Green Tea: called “Tea” until now · sells at Rs 210 a Pcs (before: Rs 200 a Pcs) · 20 Pcs in stock · code Tea',
      'create Jaggery: sells at Rs 300 a Kg · 8 Kg in stock',
    ],
    'products',
    csvOf('Item,Unit,Sale Price,Stock,Code', 'Green Tea,Pcs,210,20,Tea', 'Jaggery,Kg,300,8,Sugar'),
    { 'other name: green tea': 'renamed', 'other name: jaggery': 'another' },
  ],
  [
    'a corrected name without a code',
    [
      '“Fan-ta” has almost the name of “Fanta” in the books. It is? / [the same product, with a new name] / the same product, which keeps its name / another product',
      '“Pepsii” has almost the name of “Pepsi” in the books. It is? / the same product, with a new name / [the same product, which keeps its name] / another product',
      'update Fan-ta: called “Fanta” until now · sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · costs Rs 50 · 48 Pcs in stock',
      'keep Pepsi: sells at Rs 60 a Pcs · Rs 1,320 a Ctn · costs Rs 50 · 48 Pcs in stock',
      'create Soda: sells at Rs 9 a Pcs · 0 Pcs in stock',
    ],
    'products',
    csvOf('Item,Unit,Sale Price', 'Fan-ta,Pcs,65', 'Pepsii,Pcs,60', 'Soda,Pcs,9'),
    { 'other name: fan-ta': 'renamed', 'other name: pepsii': 'same' },
  ],
  [
    'the whole list again, with more words in a name',
    [
      '“Tea Lipton” has the beginning of “Tea” in the books. It is? / [the same product, with a new name] / the same product, which keeps its name / another product',
      'update Tea Lipton: called “Tea” until now · sells at Rs 200 a Pcs · 20 Pcs in stock',
      'keep Fanta: sells at Rs 60 a Pcs · costs Rs 50 · 48 Pcs in stock',
      'keep Pepsi: sells at Rs 60 a Pcs · Rs 1,320 a Ctn · costs Rs 50 · 48 Pcs in stock',
      'keep Sugar: sells at Rs 150 a Kg · 50 Kg in stock',
    ],
    'products',
    csvOf('Name,Sale Price', 'Tea Lipton,200', 'Fanta,60', 'Pepsi,60', 'Sugar,150'),
    { 'other name: tea lipton': 'renamed' },
  ],
  [
    'an item of an old bill with a slip in its name',
    [
      '“Suger” has almost the name of “Sugar” in the books. It is? / [the same product, which keeps its name] / another product',
      ...WITH_THESE_BILLS,
      'create Walk-in customer: Sale of 25 October 2026 · 2 Kg Sugar at Rs 150 · Rs 300 · cash',
      'create Walk-in customer: Sale of 26 October 2026 · 1 Kg Sugar at Rs 150 · Rs 150 · cash',
    ],
    'sales',
    csvOf('Date,Item,Qty,Price', '25/10/2026,Suger,2,150', '26/10/2026,Sugar,1,150'),
    { 'other name: suger': 'same', shelf: 'change', money: 'change' },
  ],
  [
    'a title as its publisher writes it on a bill',
    [
      '“GREEN TEA” has the item code of “Tea” in the books. It is? / [the same product, which keeps its name] / another product',
      ...WITH_THESE_BILLS,
      'create No supplier: Purchase of 25 October 2026 · 2 Pcs Tea at Rs 150 · Rs 300 · cash',
    ],
    'purchases',
    csvOf('Date,Title,ISBN,Qty,Rate', '25/10/2026,GREEN TEA,Tea,2,150'),
    { 'other name: item code': 'same', shelf: 'change', money: 'change' },
  ],
  [
    'an item that its supplier calls otherwise, by the dozen',
    [
      '“GREEN TEA” has the item code of “Tea” in the books. It is? / [the same product, which keeps its name] / another product',
      ...WITH_THESE_BILLS,
      'create No supplier: Purchase of 25 October 2026 · 2 Dozen Tea at Rs 1,800 · Rs 3,600 · cash',
    ],
    'purchases',
    csvOf('Date,Item,Code,Qty,Unit,Rate', '25/10/2026,GREEN TEA,Tea,2,Dozen,1800'),
    { 'other name: item code': 'same', shelf: 'change', money: 'change' },
  ],
  [
    'cartons in one row and what is left beside them in another',
    [
      'The sale price 1400 of “Fanta” is for one? / [Ctn] / Pcs',
      'The stock 2 of “Fanta” counts? / [Ctn] / Pcs',
      '“Fanta” has 2 Ctn, 7 Pcs in the list. In stock are? / [all together] / the last of them',
      "The list has another stock than the books: 55 instead of 48 for “Fanta”? / Leave the stock as it is / [Set it to the list's]",
      'update Fanta: sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · Rs 1,400 (before: none) a Ctn · costs Rs 50 · 55 Pcs (before: 48 Pcs) in stock',
    ],
    'products',
    csvOf('Item,Unit,Sale Rate,Qty', 'Fanta,Ctn,1400,2', 'Fanta,Pcs,65,7'),
    { ...packsOf(), 'several stocks': 'all together', stock: 'set' },
  ],
  [
    'bills whose discount, total and payment stand below their items, and the sums of all',
    [
      areSums(650, 4, 'bill'),
      isOfBill('Sugar', 3),
      ...WITH_THESE_BILLS,
      'create Asif: Sale 1 of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 650 · after Rs 50 discount · Rs 450 unpaid',
      'create Kashif: Sale 2 of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 180 · after Rs 20 discount · cash',
      'Row 7: it is a total of other rows',
    ],
    'sales',
    csvOf(
      'Date,Bill No,Customer,Item,Qty,Rate,Discount,Total,Paid',
      ...['25/10/2026,1,Asif,Tea,2,200,,400,', ',,,Sugar,2,150,,300,', ',,,,,,50,650,200'],
      ...['26/10/2026,2,Kashif,Tea,1,200,,200,', ',,,Total,1,,20,180,180', ',,,Total,5,,70,830,380'],
    ),
    { sums: 'bill', 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'bills whose total and payment stand above their items, two of them for one customer',
    [
      isOfBill('Tea', 3),
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 630 · after Rs 70 discount · Rs 430 unpaid',
      'create Asif: Sale of 25 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Discount,Total,Paid',
      ...['25/10/2026,Asif,,,,10%,630,200', ',,Tea,2,200,,,', ',,Sugar,2,150,,,'],
      ...['25/10/2026,Asif,,,,,200,0', ',,Tea,1,200,,,'],
    ),
    { 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    'bills whose customer stands above the items, in one column',
    [
      isOfBill('Tea', 3),
      ...WITH_THESE_BILLS,
      'create Asif: Sale 71 of 25 October 2026 · 2 Pcs Tea at Rs 200, 2 Kg Sugar at Rs 150 · Rs 700 · on credit',
      'create Kashif: Sale 72 of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
    ],
    'sales',
    csvOf(
      ...['Date,Particulars,Voucher No,Qty,Rate,Total,Terms', '25/10/2026,Asif,71,,,700,credit'],
      ...[',Tea,,2,200,,', ',Sugar,,2,150,,', '26/10/2026,Kashif,72,,,200,credit', ',Tea,,1,200,,'],
    ),
    { 'one bill': 'one', shelf: 'change', money: 'change' },
  ],
  [
    "a sum that doesn't fit the bill that it is said to be of",
    [
      areSums(600, 3, 'bill'),
      ...WITH_THESE_BILLS,
      ...[2, 3].map(
        (row) =>
          `Row ${row}: its items, discount and tax come to Rs 650, and its total is Rs 600. Write what was taken off in a column for the discount. If the total has older bills in it, or the price means something else, choose no column for it`,
      ),
    ],
    'sales',
    csvOf(
      'Date,Bill No,Customer,Item,Qty,Rate,Discount,Total,Payment',
      ...['25/10/2026,1,Asif,Tea,1,700,,700,cash', ',,,,,,50,600,'],
    ),
    { sums: 'bill', shelf: 'change', money: 'change' },
  ],
  [
    'what customers paid by card, in a column of its own',
    [
      ...WITH_THESE_BILLS,
      'Bills with “bank” are? / paid: Habib / [paid: Meezan]',
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · Meezan',
      'create Kashif: Sale of 26 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · cash',
      'Row 4: it was paid in two ways, and a bill has one. Enter one of them under Payment-In or Payment-Out',
    ],
    'sales',
    csvOf(
      'Date,Customer,Item,Qty,Rate,Total,Cash,Card,Gross',
      ...['25/10/2026,Asif,Tea,2,200,400,0,400,400', '26/10/2026,Kashif,Tea,1,200,200,200,,200'],
      '27/10/2026,Kashif,Tea,1,200,200,50,150,200',
    ),
    { 'payment: bank': `account ${MEEZAN}`, shelf: 'change', money: 'change' },
  ],
  [
    'what was paid below “Cash”, and a discount that stands as an item',
    [
      ...WITH_THESE_BILLS,
      'create Asif: Sale of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · cash',
      'create Asif: Sale of 26 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · Rs 300 unpaid',
      'Row 4: “Tea” is below zero. Write a discount in a column of its own',
    ],
    'sales',
    csvOf(
      'تاریخ,گاہک,اشیاء,تعداد,Rate,Cash,Credit',
      ...['25/10/2026,Asif,Tea,2,200,400,', '26/10/2026,Asif,Tea,2,200,100,300', '27/10/2026,Asif,Tea,1,-20,0,0'],
    ),
    { shelf: 'change', money: 'change' },
  ],
  [
    'a customer whom the books write otherwise',
    [
      '“Kashiff” has almost the name of “Kashif” in the books. It is? / [the same party, which keeps its name] / another party',
      ...WITH_THESE_BILLS,
      'create Kashif: Sale 1 of 25 October 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · on credit',
    ],
    'sales',
    csvOf('Date,Bill No,Customer,Item,Qty,Rate,Payment', '25/10/2026,1,Kashiff,Tea,2,200,credit'),
    { 'other party: kashiff': 'same', shelf: 'change', money: 'change' },
  ],
  [
    'headings that name a measure, and last month',
    [
      'Products without a unit, such as “Lawn”, are counted in? / [Yard] / Pcs / Ctn / Box / Kg / g / Dozen',
      'create Lawn: sells at Rs 280 a Yard · 120.25 Yard in stock',
    ],
    'products',
    csvOf('Item,Sale Rate per Yard,Opening Stock (Ctn),Closing Stock (Yard)', 'Lawn,280,40,120.25'),
    {},
    { stock: 'Closing Stock (Yard)' },
  ],
])('shows %s', (_name, shown, list, file, answers, chosen) =>
  expect(shownOf(list, file, answers, chosen).filter(isOfListAlone)).toEqual(shown),
);

// The same list is shown under both answers. Nothing but the place of the brackets and the sum of
// the first bill may differ: 20 pieces at 900 are Rs 18,000, and 900 for all 20 stays Rs 900.
it.each([
  ['one', '[one] / all 20', 'Rs 18,000'],
  ['all', 'one / [all 20]', 'Rs 900'],
])('asks whether a price is for %s where no total tells', (answer, answers, cost) => {
  // The first row is doubtful, as 900 is neither close to the 200 of one Tea nor to the 4,000 of
  // twenty. The second has a quantity of 1, for which both readings give the same sum. No column
  // has a total that could decide.
  const list = csvOf('Date,Item,Qty,Price', '25/10/2026,Tea,20,900', '26/10/2026,Tea,1,200');
  // The answers for shelf and money are given too, so that the two questions about today's stock
  // and cash keep their places and the bills follow them.
  const shown = shownOf('sales', list, { 'price for': answer, shelf: 'change', money: 'change' });
  // The lines aren't filtered here, so place 0 holds the question whose the bills are, since the
  // list has no customer. The question about the price comes right behind it.
  expect(shown[1]).toBe(`900 for “Price” in row 2 is for? / ${answers}`);
  // Places 2 and 3 are the questions about stock and cash, so the bill of row 2 is at place 4.
  // Another question in between would shift it and fail the test.
  expect(shown[4]).toContain(` · ${cost} · cash`);
  // The bill for one piece has to come out the same under both answers, which shows that the
  // answer for the price does no harm where the quantity is 1.
  expect(shown[5]).toContain('1 Pcs Tea at Rs 200 · Rs 200');
});

it.each([
  [undefined, 150, 'one g / [one Kg] / all 250 g', 'at Rs 0.15 · Rs 37.5 · cash'],
  [undefined, 0.15, '[one g] / one Kg / all 250 g', 'at Rs 0.15 · Rs 37.5 · cash'],
  ['one', 150, '[one g] / one Kg / all 250 g', 'Rs 37,500 · cash — Rs 150 for “Sugar” is rather the price of one Kg'],
  ['all', 40, 'one g / one Kg / [all 250 g]', 'at Rs 0.16 · Rs 40 · cash'],
])(
  'asks for which unit the price of grams is, and proposes what fits the books: %s %s',
  (answer, price, answers, sold) => {
    // The four rows cover three kinds of question. Both Sugar rows are in grams, written “250 g”
    // and “500gm”, and share one question. Tea by the piece and Tea by the dozen have one each,
    // and 2400 fits the books, as 2400 / 12 is 200.
    const rows = [
      `25/10/2026,Sugar,250 g,${price}`,
      '26/10/2026,Tea,3,200',
      '26/10/2026,Tea,1 dozen,2400',
      `27/10/2026,Sugar,500gm,${price}`,
    ];
    // Where no answer is given, spreading undefined adds no key at all, so the page's own proposal
    // stays in force. A key with an undefined value would be something else than a missing one.
    // The key names both the unit of the quantity and that of the books.
    const said: Answers = { ...(answer && { 'price for: g kg own': answer }), shelf: 'change', money: 'change' };
    // The list is shown and not imported, so nothing is stored and the price in the books stays
    // 150 for the comparison.
    const shown = shownOf('sales', csvOf('Date,Item,Qty,Price', ...rows), said);
    // The slice leaves out place 0, the question whose the bills are, and ends before those on
    // stock and cash. That three lines stand here proves that the fourth row, again Sugar in
    // grams, isn't asked about a second time.
    expect(shown.slice(1, 4)).toEqual([
      `${price} for “Price” in row 2 is for? / ${answers}`,
      '200 for “Price” in row 3 is for? / [one] / all 3',
      '2400 for “Price” in row 4 is for? / [one dozen] / one Pcs / all 1 dozen',
    ]);
    // Four rows make four bills at the end of the lines, so the fourth from the end is that of row
    // 2. This holds just as long as no row is left out, since such rows would be listed behind the
    // bills.
    expect(shown.at(-4)).toContain(sold);
  },
);

// One heading can hold ways to pay or amounts, and the cells decide. “Paid” with words gives cash
// and credit, “Paid” with 400 and 50 gives amounts, and “Payment” with 400 is an amount too,
// although its name sounds like a way to pay. The first bill comes to 400 and the second to 200,
// so 50 paid leaves 150 unpaid.
it.each([
  ['Paid', ['cash', 'udhaar'], ['Rs 400 · cash', 'Rs 200 · on credit']],
  ['Paid', ['400', '50'], ['Rs 400 · cash', 'Rs 200 · Rs 150 unpaid']],
  ['Payment', ['400', ''], ['Rs 400 · cash', 'Rs 200 · on credit']],
])('tells by the cells below “%s” whether it has ways to pay or amounts: %j', (heading, [first, second], sold) => {
  // The prices and quantities are the same in all three cases, 2 × 200 and 1 × 200. Only the last
  // cell changes, so a difference in the outcome must come from how that cell is read.
  const rows = [`25/10/2026,Asif,Tea,2,200,${first}`, `26/10/2026,Kashif,Tea,1,200,${second}`];
  // One set of answers serves all three cases, and keys that a case doesn't ask for do no harm.
  // “udhaar” is answered as credit for the first case, and “nothing” as credit where bills have no
  // word on their payment.
  const answers = { 'payment: udhaar': 'credit', 'payment: nothing': 'credit', shelf: 'change', money: 'change' };
  // The heading goes into the file as it is and no column is chosen by hand, because the test is
  // about what the page finds out by itself.
  const shown = shownOf('sales', csvOf(`Date,Customer,Item,Qty,Price,${heading}`, ...rows), answers);
  // The two bills are the last lines. Splitting at the price leaves the sum and the way to pay, so
  // “… Tea at Rs 200 · Rs 200 · Rs 150 unpaid” becomes “Rs 200 · Rs 150 unpaid”. If the price were
  // read differently, the split would find nothing and give undefined.
  expect(shown.slice(-2).map((text) => text.split(' at Rs 200 · ')[1])).toEqual(sold);
});

// A ledger of one customer often has the name in its title and in no row. The name may not be used
// silently, since two parties in the books are called Rana.
it('asks whose bills they are where only a title says so', () => {
  // The title stands above the headings and fills its row with empty cells. The headings are
  // therefore in the second line of the file, and have to be found there.
  const list = csvOf('Ledger of Rana,,,', 'Date,Item,Qty,Price', '25/10/2026,Tea,1,200');
  // Just the first line is looked at, because the question whose the bills are comes before those
  // about stock, cash and payment. The default keeps the type a string, and an empty one would
  // fail the match below.
  const [question = ''] = shownOf('sales', list);
  // The proposal is nobody, although the title has a name, and the choices have to show phones so
  // that the user can tell one Rana from the other. The pattern leaves open which other parties
  // are offered between.
  expect(question).toMatch(
    /^No row names a customer. All bills are those of\? \/ \[nobody in the books\] \/ .*Rana, 03212/,
  );
  // The name alone finds two parties, so the phone picks the second. Its id isn't fixed by the
  // test, as it is given when the party is written.
  const rana = getPartiesByName('Rana').find(({ phone }) => phone === '03212222222');
  // The answer is the party's id as text. Were the party missing, the text would be “undefined”
  // and the bill below would not be Rana's. The payment needs an answer as well, since the list
  // has no word on it.
  const answers = { whose: `${rana?.id}`, shelf: 'change', money: 'change', 'payment: nothing': 'credit' };
  // The bill now belongs to a customer and is on credit, in contrast to the bills without a
  // customer in other tests, which go to the walk-in customer as cash.
  expect(shownOf('sales', list, answers).at(-1)).toBe(
    'create Rana: Sale of 25 October 2026 · 1 Pcs Tea at Rs 200 · Rs 200 · on credit',
  );
});

// The steps build on each other: a list is shown, the same list is imported with its answers, a
// second list is shown with what is kept of those answers, and a bill then has to find the stored
// product. Leaving out the import would make the bill's item unknown.
it('calls products by the columns that were chosen, in the next list too', async () => {
  // Both lists of products share this heading, since the kept answers refer to columns by what the
  // heading calls them, such as “Flavour”.
  const head = 'Item,Flavour,Pack,Sale Price,Stock';
  // Slice appears with one flavour and two packs, so neither the name nor the name with its
  // flavour is enough. Only name, flavour and pack together tell the three rows apart.
  const first = csvOf(head, 'Slice,Mango,200ml,50,30', 'Slice,Mango,1 Ltr,200,5', 'Nestle,Apple,200ml,60,10');
  // No answer is given and none is proposed, so the line has no brackets. The pack is offered in
  // two ways: as the unit by which “Slice” is sold, and as a part of the name.
  expect(shownOf('products', first).slice(0, 1)).toEqual([
    'Products are called? / “Slice”, by the 200ml / “Slice 200ml” / “Slice Mango”',
  ]);
  // The first answer adds a column by its heading, the second adds the column that is read as the
  // unit. The answers go through lastingIn before they meet the second list, where both have to be
  // in force without being given again.
  const answers = { 'called 1': 'Flavour', 'called 2': 'unit' };
  // This stores “Slice Mango 200ml” and the others under their full names. What follows depends on
  // them: an orange juice must not be taken for the mango one, and the bill below has to find its
  // product.
  await importFile('products', first, answers);
  // The juice that comes alone is not the mango one.
  expect(
    shownOf('products', csvOf(head, 'Slice,Orange,200 ML,58,12'), lastingIn({ ...answers, stock: 'set' })),
  ).toEqual([
    'Products are called? / “Slice”, by the 200 ML / “Slice 200 ML” / [“Slice Orange”]',
    'In full, “Slice Orange” is called? / “Slice Orange”, by the 200 ML / [“Slice Orange 200 ML”]',
    'Products without a unit, such as “Slice Orange 200 ML”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
    'create Slice Orange 200 ML: sells at Rs 58 a Pcs · 12 Pcs in stock',
  ]);
  // The bill writes the pack as “200 ml” with a space, while the books have “200ml”. It also has a
  // column with a salesman, whose “Ali” must not turn up among the choices for the product's name.
  const bill = csvOf('Date,Item,Flavour,Pack,Qty,Rate,Salesman', '25/10/2026,Slice,Mango,200 ml,5,45,Ali');
  // In this bill the second part of the name is given by the heading “Pack”, and not by the word
  // “unit” as in the list of products, where that column was read as the unit.
  const ofBill = { 'called 1': 'Flavour', 'called 2': 'Pack' };
  // The questions about stock and cash have no answers here, so their brackets are removed from
  // the shared texts before the comparison. The last line has the name as the books write it,
  // “Slice Mango 200ml”, which proves that the stored item was found. Its sum is 5 × 45 = 225.
  expect(shownOf('purchases', bill, ofBill).filter(isOfListAlone)).toEqual([
    'Products are called? / “Slice” / [“Slice Mango”]',
    'In full, “Slice Mango” is called? / “Slice Mango” / [“Slice Mango 200 ml”]',
    ...WITH_THESE_BILLS.map((text) => text.replace(/[[\]]/g, '')),
    'create No supplier: Purchase of 25 October 2026 · 5 Pcs Slice Mango 200ml at Rs 45 · Rs 225 · cash',
  ]);
});

// Both halves test that a product already in the books is recognised although the list spreads its
// name: once over a group heading, a shade and a pack, and once over a name and a unit.
it('calls the tins of a maker as the books do, whose names begin with the heading of their group', async () => {
  // The price and the stock are shared by both products, so an update can be told by “before: Rs
  // 3,600” and an unchanged stock of 5.
  const item = { unitId: PCS, salePrice: 3600, stock: 5 };
  // The first name has its size as “4L” where the list will say “4 Ltr”, and the second ends in a
  // word that the list will have in its column for units.
  for (const name of ['Dulux Silk White 4L', 'Primer Gallon'])
    await write({ kind: 'createItem', form: { name, itemCode: name, ...item } });
  // The rows with nothing but a name are headings, and “White” below each of them is a different
  // paint. Without the heading both rows would be one product at two prices, 3,900 and 2,900.
  const list = csvOf('Shade,Pack,Sale Price', 'DULUX SILK,,', 'White,4 Ltr,3900', 'DULUX MATT,,', 'White,4 Ltr,2900');
  // The column for the name is chosen by hand, since “Shade” is the only column here that can
  // serve as one.
  const columns = { name: 'Shade' };
  // A blank as an answer stands for the heading above the row, and “unit” adds the pack. “DULUX
  // SILK White 4 Ltr” then meets “Dulux Silk White 4L”, so neither case nor the spelling of litres
  // counts. The slice drops the first line and what comes after the two products. The matt paint
  // isn't in the books and is created with no stock.
  expect(shownOf('products', list, { 'called 1': ' ', 'called 2': 'unit' }, columns).slice(1, 6)).toEqual([
    'Products are called? / “White”, by the 4 Ltr / “White 4 Ltr” / [“DULUX SILK White”]',
    'In full, “DULUX SILK White” is called? / “DULUX SILK White”, by the 4 Ltr / [“DULUX SILK White 4 Ltr”]',
    'Products without a unit, such as “DULUX MATT White 4 Ltr”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
    'update Dulux Silk White 4L: sells at Rs 3,900 a Pcs (before: Rs 3,600 a Pcs) · 5 Pcs in stock',
    'create DULUX MATT White 4 Ltr: sells at Rs 2,900 a Pcs · 0 Pcs in stock',
  ]);
  // Here the unit column holds what the books have as the end of the name. Taken by its name
  // alone, “Primer” would look like a new product sold by the gallon.
  const byUnit = csvOf('Item,Unit,Sale Price', 'Primer,Gallon,3700');
  // The answer “same” links the row with “Primer Gallon”. The product keeps being counted in Pcs,
  // so the new 3,700 is the price of one piece and the stock of 5 is untouched.
  expect(shownOf('products', byUnit, { 'as stored: unit': 'same' })).toEqual([
    '“Primer”, by the Gallon, is? / [“Primer Gallon” in the books] / another product',
    'update Primer Gallon: sells at Rs 3,700 a Pcs (before: Rs 3,600 a Pcs) · 5 Pcs in stock',
  ]);
});

// The export of a phone has the label and the number in two columns with nearly equal headings.
// The number must become the phone, and the label must not become a part of the name unless it is
// chosen.
it('calls customers by the two columns of a phone', () => {
  // “Middle Name” is empty in all three rows, so it isn't among the choices expected below. Mama
  // has no last name, and the numbers are written in three ways, with a country code, with a
  // hyphen and with spaces.
  const phone = csvOf(
    'First Name,Middle Name,Last Name,Phone 1 - Label,Phone 1 - Value',
    ...['Ali,,Khan,Mobile,+92 300 1234567', 'Ali,,Raza,Mobile,0301-7654321', 'Mama,,,Mobile,0333 1112223'],
  );
  // The first answer adds the last name, and “alone” ends the naming there, which leaves out
  // “Mobile”. Mama stays “Mama” without a trailing blank, and the phones are shown as the file has
  // them. No column has a balance, so each of the three owes nothing.
  expect(shownOf('parties', phone, { 'called 1': 'Last Name', 'called 2': 'alone' })).toEqual([
    'Parties are called? / “Ali” / [“Ali Khan”] / “Ali Mobile”',
    'In full, “Ali Khan” is called? / [“Ali Khan”] / “Ali Khan Mobile”',
    'create Ali Khan: owes nothing · Phone: +92 300 1234567',
    'create Ali Raza: owes nothing · Phone: 0301-7654321',
    'create Mama: owes nothing · Phone: 0333 1112223',
  ]);
});

// The books may have model and size in fields of their own, while lists write them into one name
// or into separate columns. Both ways have to lead to the same item.
it('knows an item that has its size in a field of its own by what lists call it', async () => {
  // Two items share the name and the model and differ by size alone. The size also serves as item
  // code, which keeps the codes of the two apart.
  for (const size of ['M', 'L'])
    await write({
      kind: 'createItem',
      form: { name: 'Kurta', modelNumber: 'K7', size, itemCode: size, unitId: PCS, salePrice: 2500, stock: 3 },
    });
  // The second name is in small letters, and has to match all the same. The column “Stock Value”
  // holds Rs 0 for both. The word “value” marks another matter than the stock, so reading it as a
  // stock of 0 would be wrong.
  const report = csvOf('Item,Sale Price,Stock Value', 'Kurta K7 M,2600,Rs 0', 'kurta k7 l,2500,Rs 0');
  // The stock stays 3 in both lines, so “Stock Value” wasn't taken for the stock. No question
  // comes first, and the second item, whose price is unchanged, is kept instead of updated.
  expect(shownOf('products', report)).toEqual([
    'update Kurta K7 M: sells at Rs 2,600 a Pcs (before: Rs 2,500 a Pcs) · 3 Pcs in stock',
    'keep Kurta K7 L: sells at Rs 2,500 a Pcs · 3 Pcs in stock',
  ]);
  // In the bill the same item is spread over three columns, and “Kurta” alone would fit both
  // sizes.
  const bill = csvOf('Date,Item,Model,Size,Qty,Rate', '25/10/2026,Kurta,K7,L,1,2500');
  // The two answers put model and size behind the name, in the order in which the items are
  // called: Kurta, K7, L. The last line is the bill, as no row is left out.
  expect(shownOf('sales', bill, { 'called 1': 'Model', 'called 2': 'Size' }).at(-1)).toContain('1 Pcs Kurta K7 L at');
});

// A colour in the list can be news about a product that the books have, or make another product.
// Both answers are tried, next to a second colour that can't be the same product once the first
// one is.
it('asks about a product that the books have without its colour', () => {
  // Fanta comes in two colours at the price that the books have, and Sugar in one colour. The
  // books know both names without any colour.
  const list = csvOf('Item,Colour,Sale Price', 'Fanta,Green,60', 'Fanta,Red,60', 'Sugar,Brown,150');
  // The keys have the full name in small letters, colour included, since the question is about the
  // name that results from the first answer.
  const answers = { 'called 1': 'Colour', 'other name: fanta green': 'same', 'other name: sugar brown': 'another' };
  // “Fanta Green” becomes the Fanta of the books and, at the same price, is just kept. “Fanta Red”
  // is created without a question of its own. “Sugar Brown” was said to be another product, so it
  // takes the unit chosen for new ones and is counted in Pcs, not in the Kg of Sugar.
  expect(shownOf('products', list, answers)).toEqual([
    'Products are called? / “Fanta” / [“Fanta Green”]',
    '“Fanta Green” has the beginning of “Fanta” in the books. It is? / the same product, with a new name / [the same product, which keeps its name] / another product',
    '“Sugar Brown” has the beginning of “Sugar” in the books. It is? / the same product, with a new name / the same product, which keeps its name / [another product]',
    'Products without a unit, such as “Fanta Red”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
    'keep Fanta: sells at Rs 60 a Pcs · costs Rs 50 · 48 Pcs in stock',
    'create Fanta Red: sells at Rs 60 a Pcs · 0 Pcs in stock',
    'create Sugar Brown: sells at Rs 150 a Pcs · 0 Pcs in stock',
  ]);
});

// The dozen gives a price of 330 / 12 = 27.5 for an egg, but a second row says 30. What the list
// says outright has to win over what is worked out.
it('counts what a list says of a piece before what follows from its dozen', () => {
  // Eggs aren't in the books. The first row has the price, cost and stock of a dozen, and the
  // second has nothing but the price of a piece.
  const list = csvOf(HEAD, 'Eggs,Dozen,330,300,20,', 'Eggs,Pcs,30,,,');
  // The piece sells at 30 as written, and the dozen keeps its 330. Cost and stock are said for the
  // dozen alone and are converted: 300 / 12 = 25, and 20 × 12 = 240. The pattern leaves open what
  // is written after the stock.
  expect(shownOf('products', list, packsOf()).at(-1)).toMatch(
    /^create Eggs: sells at Rs 30 a Pcs · Rs 330 a Dozen · costs Rs 25 · 240 Pcs in stock/,
  );
});

// Two pupils called Ali are in different classes. Since the class is a part of the name by the
// user's choice, the second one must not raise the question whether he is the first.
it('takes no pupil for another one of his name', async () => {
  // The answers are used for both lists. With another choice in the second one, the names “Ali 5A”
  // and “Ali 6B” would not be built alike.
  const answers = { 'called 1': 'Class' };
  // This stores “Ali 5A” with a debt of 500, so that the next list meets a party whose name begins
  // with the same word.
  await importFile('parties', csvOf('Name,Class,Balance', 'Ali,5A,500 Dr'), answers);
  // Just the question on naming and a new party are expected. A third line would mean that “Ali
  // 5A” had been proposed for “Ali 6B”, whose 200 would then replace another pupil's 500.
  expect(shownOf('parties', csvOf('Name,Class,Balance', 'Ali,6B,200 Dr'), answers)).toEqual([
    'Parties are called? / “Ali” / [“Ali 6B”]',
    'create Ali 6B: owes Rs 200',
  ]);
});

// Three states are covered by two products: Tea has no carton in the books, and Fanta has one of
// another size. The list's size is used for both, to store it and to work out the cost of a piece.
it('takes the size of a carton from the list that says it, also where the books have another', () => {
  // The rate is for a carton, as its heading says. With the sizes beside it, Tea costs 1800 / 12 =
  // 150 and Fanta 1080 / 20 = 54. With the 24 of the books, Fanta would come to 45.
  const list = csvOf('Product,Ctn Qty,Ctn Rate', 'Tea,12,1800', 'Fanta,20,1080');
  // The slice leaves out the first line, the question what the rate is. The size of Fanta's carton
  // is shown as changed from 24 to 20, while the stock stays 48 Pcs because pieces are what is
  // counted.
  expect(shownOf('products', list, { rate: 'cost' }, { secondSize: 'Ctn Qty' }).slice(1)).toEqual([
    'update Tea: sells at Rs 200 a Pcs · costs Rs 150 (before: none) · 20 Pcs in stock · 1 Ctn = 12 Pcs (before: none)',
    'update Fanta: sells at Rs 60 a Pcs · costs Rs 54 (before: Rs 50) · 48 Pcs in stock · 1 Ctn = 20 Pcs (before: 24 Pcs)',
  ]);
});

// Two things are open in a supplier's list with a bare “Rate”: who pays it, and whether it is for
// a carton or a piece. The second question can name the purchase price only after the first is
// answered.
it("asks whose price a supplier's “Rate” is, and for which unit", () => {
  // The rates are near those of a carton: 24 × 50 is 1200 for both in the books. The heading
  // itself names no unit, unlike “Ctn Rate”.
  const list = csvOf('Product,Ctn Qty,Rate', 'Fanta,24,1248', 'Pepsi,24,1180');
  // packsOf without arguments answers “pack” for each of its columns. The sale price and the stock
  // don't occur in this list, so those answers aren't asked for.
  const answers = { rate: 'cost', ...packsOf() };
  // One carton of Fanta costs 1248, so a piece costs 1248 / 24 = 52, and for Pepsi 1180 / 24 gives
  // 49.17. The question is asked once, for the first product, and its answer holds for Pepsi too.
  // Pepsi's own carton price of 1,320 isn't touched, since the list has just costs.
  expect(shownOf('products', list, answers, { secondSize: 'Ctn Qty' })).toEqual([
    'The “Rate” of “Fanta” is what? / customers pay / [the shop pays]',
    'The purchase price 1248 of “Fanta” is for one? / [Ctn] / Pcs',
    'update Fanta: sells at Rs 60 a Pcs · costs Rs 52 (before: Rs 50) · 48 Pcs in stock · 1 Ctn = 24 Pcs',
    'update Pepsi: sells at Rs 60 a Pcs · Rs 1,320 a Ctn · costs Rs 49.17 (before: Rs 50) · 48 Pcs in stock · 1 Ctn = 24 Pcs',
  ]);
});

// The page may compare with the books at one moment and store at a later one. What the till sells
// in between has to be taken off in both cases, whether the list's stock is taken over or not.
it.each(['leave', 'set'])(
  'counts what a till sells while a list is imported whose stock is answered with “%s”',
  async (stock) => {
    // Three relations to the books are in the list: Sugar has the same stock and isn't sold, Fanta
    // has 60 instead of 48, and Tea has the same 20 and is sold. Each price changes, so each
    // product has something to store.
    const list = csvOf('Item,Sale Rate,Stock', 'Sugar,160,50', 'Fanta,65,60', 'Tea,250,20');
    // The import isn't awaited here, on purpose of the test: its promise is kept, and the sales
    // below are written while it is under way. Awaiting it at once would leave nothing in between
    // to be counted.
    const imported = importFile('products', list, { stock });
    // Each of the two products loses 5 pieces, as a till would take them off. The fallback to 0 is
    // for the types alone, as both names are in the books.
    for (const name of ['Fanta', 'Tea'])
      await write({ kind: 'adjustStock', itemId: getItemsByName(name)[0]?.id ?? 0, delta: -5 });
    // The stocks may be read just after the import has ended, or the result would depend on how
    // far it had come.
    await imported;
    // The stock is read from the books again, since the items found before the import could hold
    // old figures.
    const inStock = ['Sugar', 'Fanta', 'Tea'].map((name) => getItemsByName(name)[0]?.stock);
    // Sugar stays 50, as nothing was sold and the list agrees. Fanta ends at 60 - 5 = 55 with
    // “set” and at 48 - 5 = 43 with “leave”. Tea is 20 - 5 = 15 both times: the list's 20 equals
    // the books' and must not undo the sale.
    expect(inStock).toEqual([50, stock === 'set' ? 55 : 43, 15]);
  },
);

// Lists write a unit in the plural, in capitals or with a full stop. These have to be the shop's
// unit, or each spelling would turn up as a unit that nobody knows.
it('knows a unit of the shop in the plural', async () => {
  // The unit has to be in the books before the list is shown, because the shown lines already name
  // it by its short form.
  await write({ kind: 'createUnit', full: 'Tablet', short: 'Tab' });
  // One row has the long name in the plural and the other the short name in the plural, in
  // capitals and with a full stop, so neither cell equals what was stored.
  const list = csvOf('Item,Unit,Sale Rate', 'Panadol,Tablets,3', 'Brufen,TABS.,4');
  // Both products come out in “Tab”, and no question about units precedes them.
  expect(shownOf('products', list)).toEqual([
    'create Panadol: sells at Rs 3 a Tab · 0 Tab in stock',
    'create Brufen: sells at Rs 4 a Tab · 0 Tab in stock',
  ]);
});

// A sheet can hold customers on the left and suppliers on the right. Choosing the columns of one
// list has to leave the other one out, apart from the choice for a longer name that its cells may
// offer.
it('imports one of two lists that stand side by side, as its columns are chosen', () => {
  // The empty column separates the lists, and their headings are equal. The right list is shorter:
  // the second row of data has no cells for it at all.
  const lists = workbookOf([
    ['Name', 'Balance', null, 'Name', 'Balance'],
    ['Ali', '500 Dr', null, 'Lever', '9000 Cr'],
    ['Zain', '300 Dr'],
  ]);
  // When headings are equal, the second gets a number, so “Name (2)” is the name on the right.
  // Both columns have to come from the same side, or Lever would get the balance of Ali.
  const columns = { name: 'Name (2)', openingBalance: 'Balance (2)' };
  // “Ali” from the left list is offered as a part of the name, and “alone” declines it. Row 3 has
  // a name on the left alone, so for the chosen columns it is a row without a party and is
  // reported as such.
  expect(shownOf('parties', lists, { 'called 1': 'alone' }, columns)).toEqual([
    'Parties are called? / [“Lever”] / “Ali Lever”',
    'create Lever: is owed Rs 9,000',
    'Row 3: party name is required',
  ]);
});

// The two packs stand below merged headings, so a column's meaning is made of two rows. Beside the
// chosen columns for the drum, the gallons are still needed for the stock.
it('reads prices and stocks of two packs below one heading', () => {
  // The ranges merge “Item” over two rows and each group heading over two columns. Without them
  // the second column of a group would have nothing but “Drum” to go by, and price and stock could
  // not be told apart.
  const rates = workbookOf(
    [
      ['Item', 'Sale Rate', null, 'Stock', null],
      [null, 'Gallon', 'Drum', 'Gallon', 'Drum'],
      ['Enamel', 4300, 16500, 12, 3],
    ],
    'A1:A2',
    'B1:C1',
    'D1:E1',
  );
  // The names of the columns are put together from both heading rows, as in “Sale Rate Drum”.
  // Choosing the drum for price and stock makes it the unit that is proposed for counting.
  const columns = { salePrice: 'Sale Rate Drum', stock: 'Stock Drum' };
  // Both answers are needed to add the stocks up: how many gallons a drum holds, and that the two
  // figures are parts of one stock instead of an older and a newer count.
  const answers = { 'holds: enamel': '4', 'several stocks': 'all together' };
  // The 12 gallons are 12 / 4 = 3 drums, and with the 3 that are there the stock is 6 Drum. The
  // price is the 16,500 of the drum, and the 4,300 for a gallon doesn't appear in what is created.
  expect(shownOf('products', rates, answers, columns)).toEqual([
    'Products without a unit, such as “Enamel”, are counted in? / [Drum] / Pcs / Ctn / Box / Kg / g / Dozen',
    'How many Gallon are in one Drum of “Enamel”?',
    '“Enamel” has 12 Gallon, 3 Drum in the list. In stock are? / [all together] / the last of them',
    'create Enamel: sells at Rs 16,500 a Drum · 6 Drum in stock · 1 Drum = 4 Gallon',
  ]);
});

// When the books already count a product in dozens, a row for a dozen is plain, and the question
// whether a figure is for the dozen or the piece would have no point.
it('asks nothing about the dozens of what the books count in them', async () => {
  // The import with “pack” makes Eggs a product that is counted in Dozen, with a stock of 20. This
  // state is the condition for what is tested next.
  await importFile('products', csvOf(HEAD, 'Eggs,Dozen,330,300,20,'), packsOf());
  // The answer “piece” is passed on purpose of the check: it would divide or multiply by 12 if the
  // question still applied. The price is nevertheless for a dozen, 360 after 330, and the empty
  // stock leaves the 20 Dozen as they are.
  expect(shownOf('products', csvOf(HEAD, 'Eggs,Dozen,360,320,,'), packsOf('piece'))).toEqual([
    'update Eggs: sells at Rs 360 a Dozen (before: Rs 330 a Dozen) · costs Rs 320 (before: Rs 300) · 20 Dozen in stock',
  ]);
});

// Each entry has the rows, the expected choices for the barcode, the answer and what is then
// stored. Undefined means that nothing may be asked: the row is for a piece, a second row has the
// code of the piece, or the books have that code already. One code on both the piece and the
// carton counts for the piece. For a product counted in pieces, the answer decides between
// itemCode and boxBarcode. Stored figures follow: 1440 / 24 = 60 and 2 × 24 = 48.
it.each<[name: string, rows: string[], asked: string | undefined, answer: string, stored: Partial<ItemInput>]>([
  ['by the piece', ['Dew,Pcs,65,5,111'], undefined, '', { itemCode: '111', boxBarcode: '' }],
  ['in two rows', ['Dew,Ctn,1440,2,222', 'Dew,Pcs,65,5,111'], undefined, '', { itemCode: '111', boxBarcode: '222' }],
  [
    'with one code for both',
    ['Dew,Pcs,65,,111', 'Dew,Ctn,1440,,111'],
    undefined,
    '',
    { itemCode: '111', boxBarcode: '' },
  ],
  [
    'by the case',
    ['Dew,Ctn,1440,2,111'],
    'Ctn / [Pcs]',
    'piece',
    { salePrice: 60, stock: 48, itemCode: '111', boxBarcode: '' },
  ],
  ['in cases alone', ['Dew,Ctn,1440,2,111'], '[Ctn] / Pcs', 'pack', { salePrice: 1440, stock: 2, itemCode: '111' }],
  [
    'that the books have, by the case',
    ['Fanta,Ctn,1440,2,222'],
    '[Ctn] / Pcs',
    'pack',
    { itemCode: 'Fanta', boxBarcode: '222' },
  ],
  [
    'that the books have, with cans',
    ['Fanta,Ctn,1440,2,222'],
    'Ctn / [Pcs]',
    'piece',
    { itemCode: '222', altBarcodes: ['Fanta'] },
  ],
  [
    'that the books have with this code',
    ['Fanta,Ctn,1440,2,Fanta'],
    undefined,
    '',
    { itemCode: 'Fanta', boxBarcode: '' },
  ],
])('knows or asks what a scan sells of drinks %s', async (_name, rows, asked, barcode, stored) => {
  // The barcode is the last column and is read as such by its heading, so the mapping needs no
  // help.
  const list = csvOf('Item,Unit,Sale Price,Stock,Barcode', ...rows);
  // The order of the spreads counts: packsOf answers the barcode with “pack” as well, and the
  // later key replaces it with the answer of the case. The size of Dew's carton is given because
  // the books don't have Dew, while Fanta's 24 is known. The last two answers serve the cases with
  // several rows or with a stock that differs from the books.
  const answers = {
    ...packsOf(),
    ...{ 'called 1': 'alone', 'packs of: barcode': barcode, 'holds: dew': '24' },
    ...{ 'several stocks': 'all together', stock: 'set' },
  };
  // The question is looked up by its words instead of its place, since the number of questions
  // before it changes from case to case.
  const question = shownOf('products', list, answers).find((shown) => shown.includes('is scanned to sell one'));
  // The text behind the question mark is the choices with their brackets, such as “Ctn / [Pcs]”.
  // Where no question was found, the optional chain gives undefined, which is what those cases
  // expect.
  expect(question?.split('? / ')[1]).toBe(asked);
  // Showing stores nothing, so the list is imported with the same answers before the books are
  // read.
  await importFile('products', list, answers);
  // The name is the first cell of the first row. Matching against an array of one also demands
  // that the books have exactly one product of that name, so two rows for carton and piece may not
  // become two products.
  expect(getItemsByName(rows[0]?.split(',')[0] ?? '')).toMatchObject([stored]);
  // A second import of the same file has to find nothing to do. This catches codes that would move
  // between the piece and the carton, and stocks that would be added again.
  expect(await importFile('products', list, answers)).toMatchObject({ created: 0, updated: 0, errors: [] });
});

// A carton was the source of the piece's price, as the books keep the piece. When the carton's
// price changes later, it isn't plain whether the piece follows it.
it("asks whether a carton's new price is that of its bottles, too", async () => {
  // The heading and the row are kept apart in an array, so that the later list can replace the row
  // and keep the rest.
  const rates = ['Item,Unit,Sale Rate,Barcode', 'Dew,Ctn,1440,111'];
  // Prices are for the carton while the code is for a bottle, which makes Dew a product counted in
  // Pcs. The barcode's answer has to follow the spread of packsOf, or “pack” would stay.
  const answers = { ...packsOf(), 'packs of: barcode': 'piece', 'holds: dew': '24' };
  // The books then have Dew at 1440 / 24 = 60 a Pcs, the price that the question below has to
  // quote.
  await importFile('products', csvOf(...rates), answers);
  // The copy differs in the price alone, 1560 for 1440. The array itself isn't changed, since with
  // returns a new one.
  const later = csvOf(...rates.with(1, 'Dew,Ctn,1560,111'));
  // The size of the carton isn't asked for again, since the books have it by now. Sharing the new
  // price gives 1560 / 24 = 65 a piece, and no price of a carton is shown beside it because 24 ×
  // 65 is just that. The slice leaves out the first line.
  expect(shownOf('products', later, { ...lastingIn(answers), 'packs of one price': 'share' }).slice(1)).toEqual([
    '“Dew” sells at Rs 60 a Pcs in the books, and at Rs 1,560 a Ctn in the list. One Pcs then sells at? / [Rs 65] / Rs 60 as before',
    'update Dew: sells at Rs 65 a Pcs (before: Rs 60 a Pcs) · 0 Pcs in stock',
  ]);
});

// The list has an item code for the carton and another for the piece. The product can keep one of
// them as its item code, and the user has to read which one is lost.
it('has one item code for an item, and tells of one that is left out', () => {
  // Both rows are for Fanta, with two codes each. The row for the carton comes first, so it isn't
  // the order of the rows that decides in favour of C-1.
  const list = csvOf('Item,Unit,Sale Price,Item Code,Barcode', 'Fanta,Ctn,1440,C-2,222', 'Fanta,Pcs,60,C-1,111');
  // The piece's row gives the item code C-1 and the scanned code 111, and the old code Fanta stays
  // behind them. The barcode 222 stands in the carton's row and becomes the carton's code. C-2 has
  // no place left and is named in the note at the end.
  expect(shownOf('products', list, packsOf()).at(-1)).toBe(
    "update Fanta: sells at Rs 60 a Pcs · costs Rs 50 · 48 Pcs in stock · code C-1, 111, Fanta (before: Fanta) · Ctn code 222 (before: none) — its code C-2 isn't taken over",
  );
});

// A single letter can be read as a measure as well as a size. In a column called “Size”, M and L
// must end up in the name, and the products must still be counted in pieces.
it('takes the letters of sizes for no unit', () => {
  // The shirt comes in two sizes at one price, so only the size keeps its rows apart. Kurta has a
  // single size and still gets it in its name, because the choice holds for the whole list.
  const list = csvOf('Article,Size,Sale Price', 'Polo Shirt,M,1200', 'Polo Shirt,L,1200', 'Kurta,M,1800');
  // The expected lines differ just in name and price, so the common end is added to each. “a Pcs”
  // in it is the point of the test: none of them may sell by the M or the L.
  expect(shownOf('products', list, { 'called 1': 'Size', 'called 2': 'alone' }).slice(-3)).toEqual(
    ['Polo Shirt M: sells at Rs 1,200', 'Polo Shirt L: sells at Rs 1,200', 'Kurta M: sells at Rs 1,800'].map(
      (shown) => `create ${shown} a Pcs · 0 Pcs in stock`,
    ),
  );
});

// Three products show which figures are stored for a carton: Nido has a row for each of its units,
// Oil has prices for the carton alone, and Tea is in the books and gets a row for the carton.
it('keeps the price and the barcode of a carton apart from those of its piece', async () => {
  // The rows name the unit “Carton”, while the books have it as Ctn with that long name. Oil's row
  // for the piece has nothing but a stock, so its price must come from the other row.
  const rows = csvOf(
    HEAD,
    ...['Nido,Pcs,900,840,10,', 'Nido,Carton,21000,20160,1,207', 'Oil,Pcs,,,5,', 'Oil,Carton,6600,6000,1,'],
    'Tea,Carton,2300,,,99',
  );
  // New products need the size of their carton, and Tea needs it too, as the books have it without
  // a second unit. The stocks are added because a row counts what the other one doesn't.
  const answers = {
    'called 1': 'alone',
    ...packsOf(),
    'holds: nido': '24',
    'holds: oil': '12',
    'holds: tea': '12',
    'several stocks': 'all together',
  };
  // The import has to come before both checks below: the first reads what was stored, and the
  // second shows the same list against it.
  await importFile('products', rows, answers);
  // Nido's carton sells at 21000, less than 24 × 900 = 21600, so it keeps a price of its own, and
  // the stock is 10 + 24 = 34. Oil's prices come from its carton: 6600 / 12 = 550 and 6000 / 12 =
  // 500, so no box price is stored, and 5 + 12 gives 17. Tea keeps 200 a piece, and gets 2300 and
  // the code 99 for the carton.
  expect(['Nido', 'Oil', 'Tea'].flatMap((name) => getItemsByName(name))).toMatchObject([
    { salePrice: 900, boxPrice: 21000, purchasePrice: 840, packCost: 20160, stock: 34, boxBarcode: '207' },
    { salePrice: 550, boxPrice: null, purchasePrice: 500, stock: 17 },
    { salePrice: 200, boxPrice: 2300, boxBarcode: '99', itemCode: 'Tea' },
  ]);
  // The same list shown again has to change nothing. The pattern picks the outcomes out of the
  // questions, and includes “Row”, so that a refused row would be an extra entry and fail the
  // comparison.
  expect(shownOf('products', rows, answers).filter((shown) => /^(create|update|keep|Row)/.test(shown))).toEqual(
    ['Nido', 'Oil', 'Tea'].map((name): unknown => expect.stringContaining(`keep ${name}: `)),
  );
});

// Each entry has a heading, one row and the end of the expected line. The second unit comes from
// the heading of its price, “Dozen Rate” or “Carton Rate”. A dozen is 12 by itself, so the “144
// pcs” of Pencils' packing isn't its size. A carton needs a figure from the list, and takes the 6
// from “Pcs/Ctn” or from a plain “Packing”.
it.each([
  [
    'Pens by the piece',
    'Item,Unit,Pc Rate,Dozen Rate,Stock',
    'Pens,Pcs,20,216,30',
    'Rs 216 a Dozen · 30 Pcs in stock · 1 Dozen = 12 Pcs',
  ],
  ['Pens', 'Item,Pc Rate,Dozen Rate,Stock', 'Pens,20,216,30', 'Rs 216 a Dozen · 30 Pcs in stock · 1 Dozen = 12 Pcs'],
  [
    'Pencils',
    'Item,Packing,Pc Rate,Dozen Rate,Stock',
    'Pencils,144 pcs,20,216,30',
    'Rs 216 a Dozen · 30 Pcs in stock · 1 Dozen = 12 Pcs',
  ],
  [
    'Cola',
    'Item,Unit,Pcs/Ctn,Pc Rate,Carton Rate,Stock',
    'Cola,Ctn,6,20,110,5',
    'Rs 110 a Ctn · 5 Pcs in stock · 1 Ctn = 6 Pcs',
  ],
  [
    'Soda',
    'Item,Packing,Pc Rate,Carton Rate,Stock',
    'Soda,6,20,110,30',
    'Rs 110 a Ctn · 30 Pcs in stock · 1 Ctn = 6 Pcs',
  ],
])('knows what holds the pieces of %s', (_name, heading, row, stored) => {
  // The headings have either a price for the dozen or one for the carton, and the word in the
  // heading tells which column exists. Naming a column that isn't in the file would leave the pack
  // without its price.
  const columns = { salePrice: 'Pc Rate', boxPrice: heading.includes('Dozen') ? 'Dozen Rate' : 'Carton Rate' };
  // One set of answers does for all five lists. “piece” keeps the stock in pieces even where the
  // unit is Ctn, so the 5 of Cola stay 5 Pcs and don't become 30.
  const answers = { 'called 1': 'alone', rate: 'sale', ...packsOf('piece') };
  // All the rows have 20 for a piece, so this beginning is shared, and what differs is the pack's
  // price, the stock and the pack's size.
  expect(shownOf('products', csvOf(heading, row), answers, columns).at(-1)).toContain(
    `sells at Rs 20 a Pcs · ${stored}`,
  );
});

// The question for which unit a price is can't lean on an earlier cost here, as Dew has none and
// Ariel isn't in the books. The column with the size of a carton is reason enough to ask.
it('asks for which unit a price is beside “Pcs/Ctn”, also where the books have no cost yet', async () => {
  // Dew is stored without a purchase price on purpose of the case, while its carton of 12 is
  // known. Its sale price of 100 helps to see that a cost of 1110 can't be for one piece.
  await write({
    kind: 'createItem',
    form: { name: 'Dew', unitId: PCS, secondaryUnitId: CTN, conversionRate: 1 / 12, salePrice: 100 },
  });
  // Each row has the size of its carton, 12 and 24, and the rate has no unit in its heading.
  const rates = csvOf('Item,Pcs/Ctn,Rate', 'Dew,12,1110', 'Ariel,24,7680');
  // The choice “pack” holds for both rows: 1110 / 12 = 92.5 for Dew and 7680 / 24 = 320 for Ariel.
  // Dew keeps its sale price, while Ariel is new and has none, so its line ends with a note on
  // that. The size of Dew's carton is shown without “before”, since it is the same.
  expect(shownOf('products', rates, { rate: 'cost', ...packsOf() })).toEqual([
    'The “Rate” of “Dew” is what? / customers pay / [the shop pays]',
    'The purchase price 1110 of “Dew” is for one? / [Ctn] / Pcs',
    'Products without a unit, such as “Ariel”, are counted in? / [Pcs] / Ctn / Box / Kg / g / Dozen',
    'update Dew: sells at Rs 100 a Pcs · costs Rs 92.5 (before: none) · 0 Pcs in stock · 1 Ctn = 12 Pcs',
    'create Ariel: sells at Rs 0 a Pcs · costs Rs 320 · 0 Pcs in stock · 1 Ctn = 24 Pcs — it has no sale price',
  ]);
});

// The words of the list, packet and strip, are units that the shop doesn't have yet. They have to
// be taken from the headings, with the strip as what is counted and the packet as what holds it.
it('takes over packets and strips of new medicines', () => {
  // Panadol says that a packet holds 20 strips and has a stock in both. Syrup has neither a size
  // nor a price for a strip, so its 14 packets can't be counted in strips.
  const stock = csvOf(
    'Medicine,Strips/Pkt,Packet Price,Strip Price,Stock (Pkt),Stock (Strips)',
    ...['Panadol,20,560,30,3,4', 'Syrup,,110,,14,'],
  );
  // The strip's price and stock are chosen as the product's own, and the packet's price and size
  // as those of the second unit. “Stock (Pkt)” isn't chosen by hand, and has to be found as a
  // second figure of the stock.
  const columns = {
    salePrice: 'Strip Price',
    stock: 'Stock (Strips)',
    secondSize: 'Strips/Pkt',
    boxPrice: 'Packet Price',
  };
  // The stock is 3 × 20 + 4 = 64 strips. “Pkt” from one heading and “Packet” from another are one
  // unit. The question about Syrup is left without an answer, which is why its row is reported and
  // not created with a guessed size.
  expect(shownOf('products', stock, { 'several stocks': 'all together', rate: 'sale' }, columns)).toEqual([
    'The “Strip Price” of “Panadol” is what? / [customers pay] / the shop pays',
    'Products without a unit, such as “Panadol”, are counted in? / [Strip] / Pcs / Ctn / Box / Kg / g / Dozen',
    'How many Strip are in one Packet of “Syrup”?',
    '“Panadol” has 3 Pkt, 4 Strips in the list. In stock are? / [all together] / the last of them',
    'create Panadol: sells at Rs 30 a Strip · Rs 560 a Packet · 64 Strip in stock · 1 Packet = 20 Strip',
    'Row 3: a second unit needs its name and how many it holds',
  ]);
});

// A shop can begin without any units, and the list's prices then are the one place where a box is
// named. The box must be offered both for the stock and as the unit for counting.
it('offers the box of the prices for a stock', async () => {
  // The books are opened again for this test alone, with no units left at all, in place of those
  // prepared before each test.
  await openTestBooks(({ db }) => db.exec('DELETE FROM units'));
  // Cost and sale price are for a box by their headings, while “Qty” doesn't say what it counts.
  const stock = csvOf('Item,Box Cost,Box Retail,Qty', 'Gloves,850,1000,4');
  // Pcs, Kg and Dozen are offered although no unit is in the books, and Box is added from the
  // headings. With Box chosen for both, nothing is converted: the price stays 1,000, the cost 850
  // and the stock 4.
  expect(shownOf('products', stock, { 'packs of: stock': 'pack', 'counted in': 'Box' })).toEqual([
    'The stock 4 of “Gloves” counts? / [Box] / Pcs',
    'Products without a unit, such as “Gloves”, are counted in? / Pcs / Kg / Dozen / [Box]',
    'create Gloves: sells at Rs 1,000 a Box · costs Rs 850 · 4 Box in stock',
  ]);
});

// A heading may name a quantity along with its unit, and the price is then converted to one of the
// row's unit. 250 for 100 g is 250 × 10 = 2,500 a Kg, 90 for half a Kg is 180, and 6,000 for 40 Kg
// is 150. “Rate per 100” has no unit and counts the row's own, 250 / 100 = 2.5. “Rate 1/7/2026”
// has a date, which must not be read as a quantity, so 250 stays.
it.each([
  ['Rate per 100g', 'Kg', 250, 'Rs 2,500 a Kg'],
  ['Rate (100 gm)', 'g', 700, 'Rs 7 a g'],
  ['Rate / 1/2 Kg', 'Kg', 90, 'Rs 180 a Kg'],
  ['Price 40Kg', 'Kg', '6,000', 'Rs 150 a Kg'],
  ['Rate/g', 'Kg', 2.5, 'Rs 2,500 a Kg'],
  ['Rate per 100', 'Pcs', 250, 'Rs 2.5 a Pcs'],
  ['Price (12 Pcs)', 'Pcs', 360, 'Rs 30 a Pcs'],
  ['Rate 1/7/2026', 'Kg', 250, 'Rs 250 a Kg'],
])('takes a price for as much as its heading says: %s of what is counted in %s', (heading, unit, price, sold) => {
  // The price is put in quotes because “6,000” has a comma, which would otherwise begin a new
  // cell. The stock column names grams and is empty, so a unit in another heading mustn't change
  // the price.
  const list = csvOf(`Item,Unit,${heading},Stock (gm)`, `Dalchini,${unit},"${price}",`);
  // The column is chosen by its full heading, since the test is about reading the quantity and not
  // about finding the column. Just the price is compared, in the unit of the row.
  expect(shownOf('products', list, { rate: 'sale' }, { salePrice: heading }).at(-1)).toContain(`sells at ${sold}`);
});

// The heading with the size also says which unit holds which. Nothing else in the list says that a
// box is made of strips.
it('knows from “Strips per Box” what holds the strips', () => {
  // The stock and the cost are for a box, while the sale price is for a strip, so the two have to
  // be brought to one unit.
  const stock = csvOf('Medicine,Strips per Box,Box Qty,Box Cost,Strip Price', 'Disprin,60,2,600,12');
  // “Box Qty” is chosen as the stock by hand. The cost is left to be found by its heading.
  const columns = { secondSize: 'Strips per Box', salePrice: 'Strip Price', stock: 'Box Qty' };
  // Strips are counted, as the sale price is for one. The 2 boxes make 2 × 60 = 120 strips, and a
  // strip costs 600 / 60 = 10.
  expect(shownOf('products', stock, { rate: 'sale' }, columns).at(-1)).toBe(
    'create Disprin: sells at Rs 12 a Strip · costs Rs 10 · 120 Strip in stock · 1 Box = 60 Strip',
  );
});

// The test goes through two imports, since the pack that the first one stores is what the second
// one buys. A pack of “1's” is no pack at all and has to count as a single piece both times.
it('buys packs of what is in stock by the tablet, and a syrup that comes in 1’s', async () => {
  // “10x10” makes 100 tablets, and the stock of 250 is no whole number of packs, which shows that
  // it counts tablets.
  const stock = csvOf('Medicine,Packing,TP,MRP,Stock', 'Panadol,10x10,280,330,250', "Brufen,1's,95,112,20");
  // The three arguments are for the sale price, the purchase price and the stock: prices are for a
  // pack, and the stock is in pieces. For Panadol a tablet then costs 280 / 100 = 2.8.
  await importFile('products', stock, { 'called 1': 'alone', ...packsOf('pack', 'pack', 'piece') });
  // Both items have one date, number and supplier, so they form a single purchase. The unit column
  // repeats the packings as the first list wrote them.
  const bill = csvOf(
    'Date,Bill No,Supplier,Item,Unit,Qty,Rate',
    ...['13/12/2025,7,Nadir,Panadol,10x10,2,280', "13/12/2025,7,Nadir,Brufen,1's,3,95"],
  );
  // Nothing is answered about whether the purchase changes today's stock, and the figures expected
  // below have the bought goods in them all the same.
  await importFile('purchases', bill, { 'payment: nothing': 'credit' });
  // Panadol gets 2 packs of 100 tablets, 250 + 200 = 450. Brufen gets 3 single ones, 20 + 3 = 23.
  expect(['Panadol', 'Brufen'].map((name) => getItemsByName(name)[0]?.stock)).toEqual([450, 23]);
});

// Sizes that hold everywhere need no question and no column: 1000 g in a Kg, 1000 ml in a litre,
// 12 in a dozen. The test follows them from the first stock through a sale.
it('knows what every kilo, litre and dozen holds', async () => {
  // In each row the unit of the price differs from that of the stock. Kaju is sold by “100 g”, a
  // unit that has a figure of its own, and has its stock in Kg.
  const rows = ['Zeera,Kg,1800,1500 g', 'Oil,Ltr,500,2500 ml', 'Eggs,Dozen,360,30 Pcs', 'Kaju,100 g,450,1 Kg'];
  const list = csvOf('Item,Unit,Sale Price,Stock', ...rows);
  // Prices are for the unit of the row, and the stock is said to count the smaller one, which
  // matters for the eggs: they are kept in pieces instead of dozens.
  const answers = { 'packs of: saleprice': 'pack', 'packs of: stock': 'piece' };
  // Just the questions about sizes are looked for. The others may be asked, and aren't a part of
  // this test.
  expect(shownOf('products', list, answers).filter((text) => text.startsWith('How many'))).toEqual([]);
  // The sizes have to be stored with the products as well, because the sale below relies on them
  // and gives none.
  await importFile('products', list, answers);
  // This is a function because the stocks are read twice, before the sale and after it.
  const stocks = () => ['Zeera', 'Oil', 'Eggs', 'Kaju'].map((name) => getItemsByName(name)[0]?.stock);
  // 1500 g are 1.5 Kg and 2500 ml are 2.5 Ltr. The eggs stay 30 pieces, and 1 Kg of Kaju is 1000 /
  // 100 = 10 of its unit.
  expect(stocks()).toEqual([1.5, 2.5, 30, 10]);
  // The quantities have their units in the same cell. Those of Zeera, Oil and Kaju are smaller
  // than or different from what is counted, and the dozen of eggs is larger.
  const sales = ['Zeera,250 g,450', 'Oil,500 ml,250', 'Eggs,1 Dozen,360', 'Kaju,200 g,900'];
  // The amounts are for what was sold, such as 450 for 250 g at 1800 a Kg, so no price needs to be
  // asked for.
  const sold = csvOf('Date,Item,Quantity,Amount', ...sales.map((sale) => `25/10/2026,${sale}`));
  // With “change” the sale is taken off the stock. With the answer that the books have these bills
  // already, the figures below would stay the same as above.
  await importFile('sales', sold, { shelf: 'change', money: 'change' });
  // Each sale is taken off in the unit that is counted: 1.5 - 0.25 = 1.25, 2.5 - 0.5 = 2, 30 - 12
  // = 18, and 10 - 200 / 100 = 8.
  expect(stocks()).toEqual([1.25, 2, 18, 8]);
});

// If each heading is for a carton, there are two ways on: to count pieces and ask what a carton
// holds, or to count cartons and need no size. Both are tried with one list.
it('asks what a carton holds where each heading names one, unless cartons are counted', () => {
  // Neither the price nor the stock mentions pieces, and the product isn't in the books, so its
  // carton's size is unknown.
  const list = csvOf('Item,Ctn Price,Stock (Ctn)', 'Rusk,1200,5');
  // The helper keeps what both calls share and lets the given answers come last, so that they
  // would win over the shared one.
  const shown = (answers: Answers) =>
    shownOf('products', list, { rate: 'sale', ...answers }, { salePrice: 'Ctn Price' });
  // The question about the size stands third, behind two others that come up without further
  // answers. It asks for Pcs, as these are what new products are counted in unless something else
  // is chosen.
  expect(shown({})[2]).toBe('How many Pcs are in one Ctn of “Rusk”?');
  // Once Ctn is the unit for counting, nothing has to be converted, and the price of 1,200 and the
  // stock of 5 are taken as they stand.
  expect(shown({ 'counted in': 'Ctn' }).at(-1)).toBe('create Rusk: sells at Rs 1,200 a Ctn · 5 Ctn in stock');
});

// Each entry gives the columns after “Qty”, the item rows, a part of the outcome and chosen
// columns. A total decides between readings. With 2 × 200 and a discount of 10, a total of 390
// means Rs 10 for the row, 360 means 10 %, and 380 means Rs 10 for each piece. 370 fits none and
// is refused. Likewise, 4 Pcs and 2 Ctn of Fanta at 60 are accepted for 3120, as (4 + 48) × 60,
// but not for 3000.
it.each<[columns: string, items: string[], outcome: string, chosen?: Mapping]>([
  // What a row and a bill come to.
  ['Rate,Total', ['Tea,2,200,400', 'Sugar,2,150,300'], 'Rs 700 · on credit'],
  ['Rate,Total', ['Tea,2,200,700', 'Sugar,2,150,700'], 'Rs 700 · on credit'],
  ['Rate,Total', ['Tea,2,200,700', 'Sugar,2,150,'], 'Rs 700 · on credit'],
  ['Rate,Total', ['Sugar,1.33,150,200'], '1.33 Kg Sugar at Rs 150 · Rs 200 · on credit'],
  [
    'Rate,Total',
    ['Tea,2,200,550'],
    'its items come to Rs 400, and its total is Rs 550. Write its tax in a column, and',
  ],
  ['Rate,Total', ['Tea,2,200,550', 'Cartage,1,150,'], '2 Pcs Tea at Rs 200, 1 Cartage at Rs 150 · Rs 550'],
  ['Rate,Total', ['Tea,2,200,350'], 'its items come to Rs 400, and its total is Rs 350. Write what was taken off'],
  ['Rate,Previous Balance,Grand Total', ['Tea,2,200,5000,5400'], 'its items come to Rs 400, and its total is Rs 5,400'],
  // A price for 40 Kg.
  ['Rate,Amount', ['Sugar,80,6000,12000'], 'its items come to Rs 480,000, and its total is Rs 12,000'],
  ['Rate,Amount', ['Sugar,80,6000,12000'], '80 Kg Sugar at Rs 150 · Rs 12,000', { price: NOT_MAPPED }],
  ['Amount', ['Tea,2,300', 'Sugar,2,300'], 'each of its rows has Rs 300, which may be for the whole bill'],
  // Discount and tax.
  ['Rate,Discount,Total', ['Tea,2,200,10,390'], 'after Rs 10 discount'],
  ['Rate,Discount,Total', ['Tea,2,200,10,360'], 'after Rs 40 discount'],
  ['Rate,Discount,Total', ['Tea,2,200,10,380'], 'after Rs 20 discount'],
  ['Rate,Discount,Total', ['Tea,2,200,10,370'], 'its items, discount and tax come to Rs 390, and its total is Rs 370'],
  ['Rate,Discount,Total', ['Tea,2,200,50,650', 'Sugar,2,150,50,650'], 'Rs 650 · after Rs 50 discount'],
  [
    'Rate,Disc %,Amount',
    ['Tea,2,200,15,400'],
    'its total is Rs 400 without its discount and tax. If that was the price',
  ],
  ['Rate,Disc %,Amount', ['Tea,2,200,15,400'], '2 Pcs Tea at Rs 200 · Rs 400 · on credit', { discount: NOT_MAPPED }],
  ['Rate,Disc %,Amount', ['Tea,2,200,15,400'], 'Rs 340 · after Rs 60 discount', { total: NOT_MAPPED }],
  ['Rate,Disc %,GST,Total', ['Tea,2,200,10,18,424.8'], 'Rs 424.8 · after Rs 40 discount · with Rs 64.8 tax'],
  // Quantities and prices are for the unit that the list names.
  ['Rate,Unit', ['Fanta,2,1440,Ctn'], '2 Ctn Fanta at Rs 1,440 · Rs 2,880'],
  ['Rate,Unit', ['Fanta,2,60,Ctn'], '2 Ctn Fanta at Rs 1,440 · Rs 2,880'],
  ['Rate', ['Fanta,2,1300'], 'Rs 1,300 for “Fanta” is rather the price of one Ctn. Write the unit'],
  ['Rate,Unit,Amount', ['Fanta,2,60,Ctn,2880'], '2 Ctn Fanta at Rs 1,440 · Rs 2,880'],
  ['Rate,Unit,Amount', ['Fanta,2,60,Ctn,2800'], 'its items come to Rs 120, and its total is Rs 2,800'],
  ['Rate,Amount', ['Sugar,250 g,150,37.5', 'Tea,2,200,400'], '250 g Sugar at Rs 0.15, 2 Pcs Tea at Rs 200 · Rs 437.5'],
  ['Rate per Kg', ['Sugar,250gm,150'], '250 g Sugar at Rs 0.15 · Rs 37.5', { price: 'Rate per Kg' }],
  ['Rate per 100g', ['Sugar,250 g,15'], '250 g Sugar at Rs 0.15 · Rs 37.5', { price: 'Rate per 100g' }],
  ['Rate', ['Sugar,250 g,6000/bag'], 'nothing says what one bag of “Sugar” holds'],
  ['Rate,Unit', ['Tea,2,1440,Ctn'], 'nothing says what one Ctn of “Tea” holds'],
  ['Rate,Packing', ['Fanta,48,60,24'], '48 Pcs Fanta at Rs 60 · Rs 2,880 · on credit'],
  ['Rate,Packing', ['Fanta,48,60,24'], '“24” is no unit of the shop', { unit: 'Packing' }],
  ['Rate/Doz,Amount', ['Tea,24,2400,4800'], '24 Pcs Tea at Rs 200 · Rs 4,800'],
  ['Rate/Doz,Amount', ['Tea,24,2400,4800'], '24 Pcs Tea at Rs 200 · Rs 4,800', { price: 'Rate/Doz' }],
  ['Rate/Doz,Unit', ['Tea,2,2400,Doz'], '2 Doz Tea at Rs 2,400 · Rs 4,800', { price: 'Rate/Doz' }],
  ['Price/Pc,Unit', ['Tea,2,200,Doz'], '2 Doz Tea at Rs 2,400 · Rs 4,800'],
  [
    'Rate,Unit,Sold (Pcs)',
    ['Fanta,1,60,Ctn,48'],
    '“Sold (Pcs)” is for another unit than its row',
    { qty: 'Sold (Pcs)' },
  ],
  ['Rate,Ctn', ['Fanta,4,60,2'], 'it has 2 for “Ctn”, too'],
  ['Rate,Ctn,Amount', ['Fanta,4,60,2,3120'], '52 Pcs Fanta at Rs 60 · Rs 3,120'],
  ['Rate,Ctn,Amount', ['Fanta,4,60,2,3000'], 'it has 2 for “Ctn”, too'],
  ['Rate,Ctn,Amount', ['Fanta,48,60,2,2880'], '48 Pcs Fanta at Rs 60 · Rs 2,880'],
  ['Rate,Ctn', ['Fanta,0,1300,2'], '2 Ctn Fanta at Rs 1,300 · Rs 2,600'],
  ['Rate/Pc,Ctn', ['Fanta,0,60,2'], '2 Ctn Fanta at Rs 1,440 · Rs 2,880'],
  // What was paid, and what somebody owed by then.
  ['Rate,Received,Balance', ['Tea,2,200,100,300'], 'Rs 400 · Rs 300 unpaid'],
  ['Rate,Received,Balance', ['Tea,2,200,100,350'], "of Rs 400, it can't have Rs 100 paid and Rs 350 unpaid"],
  ['Rate,Received', ['Tea,2,200,500'], "of Rs 400, it can't have Rs 500 paid"],
  ['Rate,Balance', ['Tea,2,200,5400'], '“Balance” has more in row 2 than that bill comes to'],
])('takes a bill that adds up, and no other, without a question: %s %s', (columns, items, outcome, chosen) => {
  // Date, number, customer and payment are the same for each item, so that two items make one
  // bill, and no question about payment or about rows without a name comes up.
  const rows = items.map((item) => `25/10/2026,1,Asif,credit,${item}`);
  // The columns of the case are put behind the fixed ones, in the order in which its rows have
  // their cells.
  const list = csvOf(`Date,Bill No,Customer,Payment,Item,Qty,${columns}`, ...rows);
  // The filter drops the questions which unit a price is for and whose the bills are, as they have
  // tests of their own. What is left begins with the questions about stock and cash.
  const shown = shownOf('sales', list, { shelf: 'change', money: 'change' }, chosen).filter(isOfListAlone);
  // Place 2 is the first line behind those two questions. Any further question would stand there
  // instead of the outcome, so this also checks that the bill was settled without one.
  expect(shown[2]).toContain(outcome);
  // The expected text tells whether the bill is taken or refused. Parts of a created bill have a
  // “·” between them or begin with “after”, as in “after Rs 10 discount”, and the reasons for
  // refusing have neither. A new entry in the table has to keep to this, or it would be checked
  // against the wrong beginning.
  expect(shown[2]).toMatch(outcome.includes('·') || outcome.startsWith('after') ? /^create/ : /^Row 2: /);
});

// Writing a bill into a closed year fails, and the user should read that in the preview rather
// than after the import has begun.
it('says beforehand that a bill of a closed year stays out', async () => {
  // The closed period ends on the day of the first bill below. It has to be closed before the list
  // is shown, since the preview checks the state of the books.
  await write({ kind: 'closeFiscalYear', periodStart: '01/01/2025', periodEnd: '31/12/2025' });
  // The two bills are one day apart, on the last day of the closed year and the first day after
  // it, so an error by one day at the border would show.
  const list = csvOf('Date,Bill No,Item,Qty,Rate', '31/12/2025,1,Tea,2,200', '01/01/2026,2,Tea,2,200');
  // What is created comes before the rows left out, although the refused bill is the first in the
  // file. The rest of the list isn't held back by it.
  expect(shownOf('sales', list, { shelf: 'change', money: 'change' }).slice(-2)).toEqual([
    'create Walk-in customer: Sale 2 of 1 January 2026 · 2 Pcs Tea at Rs 200 · Rs 400 · cash',
    'Row 2: 31/12/2025 falls within a closed financial year and cannot be modified',
  ]);
});

// A list may be exported again after a customer has paid more. The bill is known by its number,
// and its later payment must be reported instead of being lost or entered as a second bill.
it('tells what was paid since of a bill that the books have', async () => {
  // The lists differ just in the amount received. The bill comes to 2 × 200 = 400 in each.
  const paid = (amount: number) =>
    csvOf('Date,Bill No,Customer,Item,Qty,Rate,Total,Received', `25/10/2026,1,Asif,Tea,2,200,400,${amount}`);
  // The books then have the bill with 100 paid, so 400 - 100 = 300 is still open.
  await importFile('sales', paid(100), { shelf: 'change', money: 'change' });
  // The same list again has nothing new, and neither has one with 0 received, where the books know
  // of more than the list does. With 400 received the list has nothing open while the books have
  // 300, so the row is reported. Showing a list stores nothing, and the three comparisons
  // therefore start from the same state.
  expect([100, 0, 400].map((amount) => shownOf('sales', paid(amount)).at(-1))).toEqual([
    'keep Asif: Sale 1',
    'keep Asif: Sale 1',
    'Row 2: the books have it with Rs 300 unpaid, and the list with Rs 0. Enter what was paid since under Payment-In',
  ]);
});

// The row has 5 cartons and 18 loose pieces, in all 5 × 24 + 18 = 138 Pcs. The total of 8280
// proves it with either price: 138 / 24 = 5.75 cartons at 1440, or 138 pieces at 60. Without a
// total nothing confirms that the pieces belong to the quantity, so the bill is refused instead of
// being stored with 5 cartons.
it.each([
  ['', '1440', 'it has 18 for “Pieces”, too'],
  ['8280', '1440', '5.75 Ctn Fanta at Rs 1,440 · Rs 8,280'],
  ['8280', '60', '138 Pcs Fanta at Rs 60 · Rs 8,280'],
])('leaves out no loose pieces beside cartons: in all %s at %s', (total, rate, outcome) => {
  // “Cartons” and “Pieces” are two columns for one quantity, and the import has a single field for
  // it.
  const head = 'Date,Customer,Item,Unit,Cartons,Pieces,Rate,Total';
  // An empty total leaves an empty last cell, so all three cases have the same columns.
  const list = csvOf(head, `25/10/2026,Asif,Fanta,Ctn,5,18,${rate},${total}`);
  // The cartons are chosen as the quantity, which leaves “Pieces” without a field. The last line
  // has to take them into account or name them. It is the created bill or the refused row, as the
  // list has just one.
  expect(shownOf('sales', list, { shelf: 'change', money: 'change' }, { qty: 'Cartons' }).at(-1)).toContain(outcome);
});
