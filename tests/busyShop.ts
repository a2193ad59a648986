// A wholesaler's shop, in which names, amounts and lists are as long as they get, in English and in Urdu.
import { formatDMY } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS, type LedgerDocKey, type LedgerLine } from '#shared/records/documents';
import type { MasterList } from '#shared/erp/delta';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { Shop } from './shop';

const CATEGORIES = ['Beverages & Juices', 'Household Cleaning, Laundry and Toiletries', 'مصالحہ جات', 'Electronics'];
const BRANDS = ['National Foods', 'Unilever Pakistan Limited', 'شان'];
const UNITS = [
  ['Piece', 'Pc'],
  ['Carton of Twenty-Four', 'Ctn24'],
  ['Kilogram', 'Kg'],
] as const;
const ITEMS: readonly [name: string, price: number][] = [
  ['Bombay Biryani Masala Family Pack with Free Recipe Book 130 g (Pack of 2), Export Quality', 285],
  ['Deep Freezer 15 Cubic Feet, Inverter, Glass Door', 184_999.5],
  ['چاول باسمتی سپر کرنل پرانا ۲۵ کلو', 9_250],
  ['Sugar 1kg', 140],
  ['Diesel Generator 25 kVA, Three-Phase with Canopy', 2_345_678.9],
  ['Tea', 1_640],
  ['شان قورمہ مصالحہ', 120],
  ['USB Cable Type-C', 350],
  ['Cooking Oil 5 L', 2_650],
  ['Ballpoint Pen, Blue', 25],
];
const PARTIES = [
  'Ali Traders',
  'Haji Muhammad Ibrahim & Sons Wholesale Grocers (Private) Limited, Jodia Bazar',
  'محمد بلال جنرل سٹور اینڈ سپر مارکیٹ',
  'Green Valley Mart',
  'Al-Madina Distributors, Main Boulevard Gulberg III',
  'بسم اللہ ٹریڈرز',
  'Zafar',
];
const EXPENSES = ['Shop Rent', 'Electricity, Gas and Generator Fuel for the Godown', 'چائے پانی'];
const BANKS = [
  ['Meezan Bank Limited, Gulberg Main Boulevard Branch', 'PK36MEZN0001230104567891', 98_765_432.5],
  ['HBL', 'PK70HABB0000071234567890', -2_450],
  ['جاز کیش', '03001234567', 84_300],
] as const;
/**
 * Taken in turn by the number of the bill, so two of five are on credit: 36 of the 90 sales.
 */
const PAID_BY = ['cash', 'credit', 'bank', 'credit', 'cheque'] as const;
const SALES = 90;
const OTHERS = 14;

const daysAgo = (days: number): string => formatDMY(new Date(Date.now() - days * 24 * 60 * 60 * 1000));

/**
 * Fills an empty shop in the order in which records need each other: groups and units before
 * items, then parties and accounts, and last the documents that refer to them by id. Names,
 * amounts and quantities come from the position in a loop, so they are the same on every run. Only
 * the dates move, as they count back from today.
 */
export async function fillBusyShop({ write }: Shop): Promise<void> {
  /** Writes each and answers the ids of the new records. */
  const create = async (list: MasterList, ops: readonly ErpWriteOp[]): Promise<number[]> => {
    const ids: number[] = [];
    // One write after the other, so that the ids stand in the order of the operations. The code
    // below finds records by that position. Each operation has to put a record into `list`, or
    // reading its id throws.
    for (const op of ops) ids.push((await write(op)).changes[list]!.put![0]!.id);
    return ids;
  };
  // The type parameter keeps `kind` as its literal text. As a plain string it would not fit any
  // `ErpWriteOp`.
  const named = <Kind extends string>(kind: Kind, names: readonly string[]) => names.map((name) => ({ kind, name }));

  const categories = await create('categories', named('createCategory', CATEGORIES));
  const brands = await create('brands', named('createBrand', BRANDS));
  const units = UNITS.map(([full, short]) => ({ kind: 'createUnit', full, short }) as const);
  // In the order of `UNITS`. The zeros only satisfy the type checker, as three units are created.
  const [piece = 0, carton = 0, kilogram = 0] = await create('units', units);
  await write({ kind: 'createUnitConversion', bigUnitId: carton, smallUnitId: piece, factor: 24 });

  // Each item several times, as shops have them in many sizes.
  const priceAt = (place: number) => ITEMS[place % ITEMS.length]![1];
  const items = await create(
    'items',
    Array.from({ length: 5 * ITEMS.length }, (_, place) => {
      // Counts the rounds through `ITEMS`, from 0 to 4. Place 23 is in round 2 and takes the
      // fourth item, so it becomes "Sugar 1kg (3)". The first round keeps the bare names.
      const size = Math.floor(place / ITEMS.length);
      const [name] = ITEMS[place % ITEMS.length]!;
      const form = {
        name: size ? `${name} (${size + 1})` : name,
        salePrice: priceAt(place),
        purchasePrice: Math.round(priceAt(place) * 0.83),
        stock: [33, 60, 480, 12_345, 75.25][place % 5],
        unitId: place % 7 === 3 ? kilogram : piece,
        categoryId: categories[place % categories.length],
        brandId: brands[place % brands.length],
        itemCode: `SKU-${10_000 + place}`,
        barcode: `89610140${10_000 + place}`,
      };
      return { kind: 'createItem', form };
    }),
  );

  const parties = await create(
    'parties',
    [...PARTIES, ...PARTIES].map((name, place) => {
      // The second half repeats the names with a 2 after them: place 7 is "Ali Traders 2". The
      // opening balances repeat after four places, not seven, so both parties of a name start with
      // different ones.
      const form = {
        name: place < PARTIES.length ? name : `${name} 2`,
        phone: `+9230012345${10 + place}`,
        email: place % 2 ? `accounts.receivable.${place}@wholesale-grocers.example.com` : '',
        address: 'Shop 14-B, First Floor, Al-Karim Centre, Jodia Bazar, Karachi 74000',
        openingBalance: [0, 12_345_678.5, -845_000, 1_250][place % 4],
      };
      return { kind: 'createParty', form };
    }),
  );
  const accounts = BANKS.map(
    ([name, accountNo, opening]) => ({ kind: 'createBankAccount', name, accountNo, opening }) as const,
  );
  // The first two of `BANKS`; `wallet` is therefore HBL, which starts below zero. Nothing is
  // posted to the third, so it keeps its opening balance.
  const [bank = 0, wallet = 0] = await create('bankAccounts', accounts);

  // Makes the lines, total and party of bill `n`, the same ones each time for the same numbers.
  const bill = (docKey: LedgerDocKey, n: number, size: number) => {
    const lines: LedgerLine[] = Array.from({ length: size }, (_, line) => {
      const place = (n * 7 + line * 3) % items.length;
      return { itemId: items[place]!, qty: 1 + ((n + line) % 12), unitId: 0, price: priceAt(place) };
    });
    const total = lines.reduce((sum, { qty, price }) => sum + qty * price, 0);
    return { docKey, total, items: lines, partyId: parties[n % parties.length]! };
  };
  for (const docKey of LEDGER_DOC_KEYS) {
    const { kind, txnTitle: type } = DOC_KINDS[docKey];
    for (let n = 0; n < (docKey === 'sale-invoices' ? SALES : OTHERS); n++) {
      // Decides for every kind of bill whether it stays unpaid, since the balance below follows
      // it. As a payment method it is only used for sales; the other kinds say cash.
      const method = PAID_BY[n % PAID_BY.length]!;
      const paymentMethod = docKey === 'sale-invoices' ? method : 'cash';
      // The reference takes the first letter of each word of the key: "sale-invoices" gives
      // SI-1000, SI-1001 and so on. Three bills share a day: the first sale is 30 days old, the
      // last is from today. Only a bill paid by bank names an account, as spreading `false` adds
      // nothing.
      const draft = {
        ...bill(docKey, n, 1 + (n % 4)),
        type,
        ref: `${docKey.replace(/(\w)\w*-?/g, '$1').toUpperCase()}-${1000 + n}`,
        date: daysAgo(Math.floor((SALES - n) / 3)),
        paymentMethod,
        allowNegativeStock: true,
        ...(paymentMethod === 'bank' && { bankAccountId: bank }),
      };
      // A payment has no goods, so its lines are emptied and its total is a round 25,000, 50,000
      // and so on. Both must come after the spread to replace what `bill` made.
      if (kind === 'payment')
        await write({ kind: 'postLedgerTxn', draft: { ...draft, items: [], total: 25_000 * (n + 1) } });
      else await write({ kind: 'postLedgerTxn', draft: { ...draft, balance: method === 'credit' ? draft.total : 0 } });
    }
  }
  for (const docKey of NON_LEDGER_DOC_KEYS)
    for (let n = 0; n < OTHERS; n++) {
      const ref = `${docKey.slice(0, 3).toUpperCase()}-${1000 + n}`;
      // `bill` accepts only ledger keys, so it gets one of those for the lines and the party. The
      // real `docKey` has to follow the spread to replace it.
      await write({
        kind: 'postNonLedgerDoc',
        draft: { ...bill('sale-invoices', n, 2), docKey, ref, date: daysAgo(OTHERS - n) },
      });
    }

  const expenses = await create('expenseCategories', named('createExpenseCategory', EXPENSES));
  // The cube makes the amounts differ widely in length, from 1,250.75 for the first to 3,432,058
  // for the last.
  for (let n = 0; n < OTHERS; n++)
    await write({
      kind: 'createExpense',
      form: {
        categoryId: expenses[n % EXPENSES.length]!,
        date: daysAgo(n),
        ref: `EXP-${n}`,
        item: n % 2 ? 'Rent of the shop and of the godown behind the old vegetable market' : 'کرایہ',
        total: 1_250.75 * (n + 1) ** 3,
      },
    });
  // Each round brings in nine times as much cash as its bank entry and cheque are worth: round 1
  // has 225,009 in cash and 25,001 for the others. Even rounds pay out, odd ones take in, and
  // every third bank entry goes to `wallet`.
  for (let n = 0; n < OTHERS; n++) {
    const direction = n % 2 ? 'in' : 'out';
    const amount = 12_500.5 * (n + 1);
    await write({
      kind: 'postCashTxn',
      amount: amount * 9,
      direction: 'in',
      desc: 'From the owner',
    });
    await write({
      kind: 'postBankTxn',
      accountId: n % 3 ? bank : wallet,
      amount,
      direction,
      ref: '',
    });
    const partyId = parties[n % parties.length]!;
    await write({ kind: 'createCheque', date: daysAgo(n), ref: `CHQ-00451${n}`, amount, direction, partyId });
  }
  await write({
    kind: 'createLoanAccount',
    name: 'Small and Medium Enterprise Working-Capital Term Loan, Meezan Bank',
    amount: 12_500_000,
    ref: 'LN-1',
  });
}
