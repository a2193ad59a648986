/*
 * Sends writes to shops in a test database and compares the answer with an expected refusal or
 * with the word Stored. One group takes a sound write of each kind, spoils it in one place at a
 * time and wants a sentence back; another holds odd but allowed writes, which a stricter check
 * would break. Many tests go through refusalOf, which also watches the database’s count of
 * changes, so that a refusal counts only if no row was touched. The last test hands checkWrite a
 * watched executor instead, to see how its queries find their rows.
 */
import { describe, expect, expectTypeOf, it } from 'vitest';
import type { z } from 'zod';
import { messageOf } from '#basics/errors';
import type { ErpExecutor } from '../../db/executor';
import type { LedgerDraft, LedgerLine } from '../../records/documents';
import { itemEditOf } from '../../rules/itemEdits';
import { hydrateItems } from '../read/items';
import { BANK, CUSTOMER, PIECE, RENT, SOAP, SUPPLIER, draftOf, openTestShop, type TestShop } from '../write/testShop';
import type { ErpWriteKind, ErpWriteOp, WriteFields } from '../writeOp';
import { checkWrite } from './checkWrite';
import { openBusyShop } from './testWrites';
import { WRITE_CHECKS } from './writeChecks';

/** The fields that the checks of each kind let in. */
type CheckedFields = { [Kind in ErpWriteKind]: z.input<z.ZodObject<(typeof WRITE_CHECKS)[Kind]['fields']>> };

/**
 * The tests count on no table having a row with this id. As a whole number above zero it is well
 * formed, so only the look-up of named rows can refuse it.
 */
const GONE = 99_999;

/** Sends what no type allows, as a page can. Answers the refusal, once it is sure that nothing was stored. */
async function refusalOf(shop: TestShop, op: object): Promise<string> {
  // SQLite counts here every row inserted, updated or deleted since the connection was opened, so
  // equal counts before and after mean that the write touched none.
  const changes = () => shop.number('SELECT total_changes()');
  const before = changes();
  // The second argument of then turns a rejected write into its message, so refusals arrive as
  // plain text and the test goes on.
  const answer = await shop.write(op as ErpWriteOp).then(() => 'Stored', messageOf);
  // A refusal that came after some row had changed is answered as Stored too, which fails any test
  // that waits for a sentence. The reverse does not hold: a write that resolves without changing a
  // row is also Stored.
  return changes() === before ? answer : 'Stored';
}

/**
 * JSON drops fields that are undefined and turns NaN and Infinity into null. So a balance of NaN
 * reaches the checks as null, and must still be refused as not being a number.
 */
const overBridge = (op: object): object => JSON.parse(JSON.stringify(op)) as object;
const post = (draft: object) => ({ kind: 'postLedgerTxn', draft });
/**
 * The fields are laid over the finished draft as a plain object, so a value of the wrong type,
 * such as a total of '1000', still compiles. No sum is worked out again: a test that changes the
 * rows keeps the old total unless it gives one.
 */
const sale = (fields: object) => post({ ...draftOf('sale-invoices'), ...fields });
const lineOf = (fields: Partial<LedgerLine>): LedgerLine => ({ itemId: SOAP, qty: 1, unitId: 0, price: 1, ...fields });

// This compares types only, so it fails in the type checker and not at run time. It breaks when a
// write’s type allows a value that the schema of its field would not take as input.
it('has a place for every value that the types of the writes allow', () => {
  expectTypeOf<WriteFields>().toExtend<CheckedFields>();
});

// The patterns below are matched against a path that starts with the kind of write and goes down
// to the field, such as postLedgerTxn.draft.items.0.qty. A new field with unusual rules may need a
// place in one of them, or its sound values would be counted as bad.
describe('every kind of write', () => {
  // 1e12 is still stored, as a later test shows, so 1e12 + 1 tries the upper limit closely. The
  // value -1e23 is tried on signed fields as well, since they have a lower limit too.
  const NO_NUMBER = [NaN, Infinity, -Infinity, 1e12 + 1, -1e23, 'abc', true, {}];
  // Here -5 is a sound value, so it is not tried.
  const SIGNED = /(opening|openingBalance|stock|delta|postLedgerTxn\.draft\.balance|batches\.0\.qty|opened\.\w+)$/;
  // These fields refuse zero as well as numbers below it; for other numbers zero is not tried.
  const ABOVE_ZERO = /(items\.0\.qty|factor|(Txn|Transfer)\.amount)$/;
  const MAY_BE_NULL =
    /Item\.((form|changes|opened)\.)?(conversionRate|pack|box|mrp|wholesale|minWholesale|opened\.stock|bom\.0\.(qty|price))/;
  // A write that takes something away is not tested with the id of a vanished row, because it may
  // find its work already done.
  const MAY_BE_GONE = /^(delete|remove|clear)/;
  /** An edit may leave any field out. */
  const EDIT = /\.changes\./;
  // For these two kinds an empty date is allowed, so '', null and undefined are left out of the
  // bad values.
  const MAY_BE_TODAY = /^(createDeposit|postLoanTxn)\./;
  const CHOICE = /(docKey|table|kind|Kind|lineType|Status\.status|direction|result|destination|settlementMethod)$/;
  // The lookbehind leaves out a party’s name in a form or in changes, which may be blank. Other
  // names, a document’s number and the payment method are tried with '', a space and null.
  const NEVER_BLANK = /((?<!Party\.(form|changes))\.name|draft\.ref|paymentMethod)$/;

  /** Values that must be refused in the place of a sound one. */
  function badValues(path: string, sound: unknown): unknown[] {
    const where = (pattern: RegExp, ...values: unknown[]) => (pattern.test(path) ? values : []);
    const unless = (pattern: RegExp, ...values: unknown[]) => (pattern.test(path) ? [] : values);
    // The first test that matches decides, so an id is never treated as an ordinary number. The
    // lookbehind keeps taxId out, which is a text. Zero is not tried, because some fields use it
    // for none.
    if (/(\.id|(?<!tax)Id|\.pk)$/.test(path)) return [NaN, 1.5, -1, '1', {}, ...unless(MAY_BE_GONE, GONE)];
    // The inner unless adds undefined only outside an edit. So createExpense.form.date is tried
    // with '', null and undefined, updateExpense.changes.date with '' and null, and
    // createDeposit.form.date with none of the three.
    if (/(\.date|periodStart|periodEnd)$/.test(path))
      return [
        '31/02/2025',
        '15/12/24',
        '2025-13-01',
        'soon',
        20250310,
        ...unless(MAY_BE_TODAY, '', null, ...unless(EDIT, undefined)),
      ];
    // From here the type of the sound value decides. Undefined is not among the bad numbers, as an
    // optional field may be left out.
    if (typeof sound === 'number')
      return [...NO_NUMBER, ...unless(SIGNED, -5), ...unless(MAY_BE_NULL, null), ...where(ABOVE_ZERO, 0)];
    if (typeof sound === 'string') return [5, {}, ...where(CHOICE, 'other', ''), ...where(NEVER_BLANK, '', ' ', null)];
    // What remains are flags, lists, records and sound values that are null.
    return ['abc', 5, null];
  }

  /** A copy of the value for each bad thing that can be put somewhere inside it. */
  function spoiled(path: string, sound: unknown): { what: string; value: object }[] {
    // Plain values end the recursion; badValues has already dealt with them one level up.
    if (typeof sound !== 'object' || sound === null) return [];
    // Object.entries gives the rows of a list the keys '0', '1' and so on, which is why the
    // patterns speak of items.0 and batches.0.
    return Object.entries(sound).flatMap(([key, inner]: [string, unknown]) => {
      const place = `${path}.${key}`;
      const here = badValues(place, inner).map((value) => ({ what: `${place} = ${String(value)}`, value }));
      // Each level puts the spoiled inner value into a fresh clone of itself. A bad qty thus comes
      // back as a row, then as a list, then as a draft, and at last as a whole set of fields with
      // one fault. Without the clone, one case would spoil the sound values for the next.
      return [...here, ...spoiled(place, inner)].map(({ what, value }) => ({
        what,
        value: Object.assign(structuredClone(sound), { [key]: value }),
      }));
    });
  }

  // The second pattern catches names of fields, such as partyId or sale_id, and the wording of a
  // schema’s default messages. The answer Stored fails the first pattern, so a bad value that was
  // let in is reported as well.
  const isSentence = (text: string) =>
    /^(Row \d+: )?(Enter|Choose|The|This|An?) .*\.$/.test(text) && !/[a-z][A-Z]|_|undefined|null|expected/.test(text);

  it.each(Object.keys(WRITE_CHECKS))('%s refuses each bad value in a sentence, and stores none', async (kind) => {
    const { shop, sound } = await openBusyShop();
    // A kind for which there is no sound example gives undefined here, then no cases, and fails at
    // the count below.
    const fields = new Map<string, object>(Object.entries(sound)).get(kind);
    const cases = spoiled(kind, fields);
    // Faults are gathered rather than thrown, so that one run names every field that is wrong.
    const wrong: string[] = [];
    for (const { what, value } of cases) {
      const refusal = await refusalOf(shop, { kind, ...value });
      if (!isSentence(refusal)) wrong.push(`${what}: ${refusal}`);
    }
    expect(wrong).toEqual([]);
    // Without this, a kind with nothing to spoil would pass untested.
    expect(cases.length).toBeGreaterThan(0);

    // The unspoiled write goes last, to the same shop. That it is stored shows that the refusals
    // came from the spoiled values and not from the rest of the write. The whole content is
    // compared too, since Stored alone does not prove a change.
    const before = shop.everything();
    expect(await refusalOf(shop, { kind, ...fields })).toBe('Stored');
    expect(shop.everything()).not.toEqual(before);
  });
});

// Some rows test which fault is named first. With a price and a total both near 1e23 the row is
// blamed, not the total. A quantity and a price of 1e7 are each allowed, but come to 1e14. A price
// of -0.005 looks like nothing, yet costs -60,000 over 12,000,000 pieces.
it.each<[string, object]>([
  ['Enter the balance as a number.', sale({ balance: NaN })],
  ['Enter the total as a number.', sale({ total: Infinity })],
  ['Enter the total as a number.', sale({ total: '1000' })],
  ['The total can’t be negative. Enter zero or more.', post(draftOf('payment-in', { total: -500 }))],
  [
    'Row 1: The price can’t be negative. Enter zero or more.',
    sale({ items: [{ itemId: SOAP, qty: 12_000_000, unitId: 0, price: -0.005 }] }),
  ],
  ['Row 2: The quantity must be above zero.', sale({ items: [lineOf({}), lineOf({ qty: -1 })] })],
  ['Row 1: The quantity is too small. Enter at least 0.000001.', sale({ items: [lineOf({ qty: 2.5e-321 })] })],
  [
    'Row 1: The price is too large. Enter at most 1,000,000,000,000.',
    sale({ items: [lineOf({ price: Number('9'.repeat(23)) })], total: 1e23 }),
  ],
  [
    'Row 1: The amount is too large. Check the quantity and the price.',
    sale({ items: [lineOf({ qty: 1e7, price: 1e7 })] }),
  ],
  ['Row 1: The discount can’t be more than 100%.', sale({ items: [lineOf({ discountPct: 101 })] })],
  ['Enter the date as a day of the calendar, such as 31/12/2025.', sale({ date: '' })],
  ['This account has been deleted. Choose another one.', sale({ paymentMethod: 'bank', bankAccountId: GONE })],
  ['This party has been deleted. Choose another one.', sale({ partyId: GONE })],
  ['This unit has been deleted. Choose another one.', { kind: 'createItem', form: { name: 'Rice', unitId: GONE } }],
  ['Enter the opening balance as a number.', { kind: 'createParty', form: { name: 'A', openingBalance: '1,500' } }],
  ['Choose two different units.', { kind: 'createUnitConversion', bigUnitId: PIECE, smallUnitId: PIECE, factor: 2 }],
  [
    'The conversion rate is too small. Enter at least 0.000001.',
    { kind: 'createItem', form: { name: 'Rice', conversionRate: 1e-300 } },
  ],
  ['Enter the unit’s name.', { kind: 'createUnit', full: ' ', short: '' }],
  ['The brand’s name is too long. Shorten it, then save.', { kind: 'createBrand', name: 'A'.repeat(1001) }],
  ['Choose the payment method.', sale({ paymentMethod: 'A'.repeat(1001) as 'cash' })],
  [
    'Choose the payment method.',
    { kind: 'createExpense', form: { categoryId: RENT, date: '10/03/2025', total: 5, paymentMethod: 'credit' } },
  ],
  ['The size is too long. Shorten it, then save.', { kind: 'createItem', form: { name: 'A', size: 'L'.repeat(1001) } }],
  ['The Party Name is too long. Shorten it, then save.', { kind: 'createParty', form: { name: 'A'.repeat(1001) } }],
  [
    'This document has too many rows. Enter the rest as another one.',
    sale({ items: Array<LedgerLine>(2001).fill(lineOf({})) }),
  ],
])('says “%s” to a page', async (refusal, op) => {
  expect(await refusalOf(openTestShop(), overBridge(op))).toBe(refusal);
});

// A date that can’t be read can’t be compared with a closed period, so '15/12/24' must be refused
// for its form, or it would slip into the closed 2024.
it('keeps a year closed against dates that can’t be read', async () => {
  const shop = openTestShop();
  const close = (periodStart: string, periodEnd: string) =>
    refusalOf(shop, { kind: 'closeFiscalYear', periodStart, periodEnd });
  // The answer is not looked at here; the last step proves that the year was closed.
  await close('01/01/2024', '31/12/2024');
  expect(await refusalOf(shop, sale({ date: '15/12/24' }))).toMatch('Enter the date');
  expect(await close('01/01/2025', '31/12/25')).toMatch('Enter the end of the year');
  expect(await close('01/01/2025', '31/12/2023')).toMatch('before its start');
  expect(await close('01/01/2025', '31/12/2062')).toMatch('31/12/2062');
  // The same day written in full is readable, so only the closed year can refuse it. It also shows
  // that the refused closings before it left 2024 closed.
  expect(await refusalOf(shop, sale({ date: '15/12/2024' }))).toMatch('closed financial year');
});

// Each id here belongs to a row that exists, so a check for existence alone would let it pass. The
// sort of the row has to be compared as well.
it('refuses the id of another sort of row', async () => {
  const { shop, ids, sound } = await openBusyShop();
  const from = (table: string, pk: number) => ({ source: { table, pk } });
  const mistakes: [keyof typeof sound, object, string][] = [
    ['removeLoanTxn', { id: ids.bankEntry }, 'doesn’t belong to a loan'],
    ['removeMoneyTxn', { id: ids.loanEntry }, 'belongs to a loan'],
    ['deleteBankAccount', { id: ids.cashAccount }, 'not a bank account'],
    ['deleteBankAccount', { id: ids.loan }, 'not a bank account'],
    ['updateBankAccount', { id: ids.cashAccount }, 'not a bank account'],
    ['postBankTxn', { accountId: ids.loan }, 'not a bank account'],
    ['moneyTransfer', { bankAccountId: ids.cashAccount }, 'not a bank account'],
    ['settleCheque', { bankAccountId: ids.loan }, 'not a bank account'],
    ['postLoanTxn', { loanId: BANK }, 'not a loan account'],
    ['settleCheque', { id: ids.paymentOfSale }, 'not a cheque'],
    ['removeCheque', { id: ids.paymentOfSale }, 'not a cheque'],
    ['removeLedgerTxn', from('quotes', ids.sale), 'another kind of document'],
    ['removeLedgerTxn', from('sales', ids.proforma), 'another kind of document'],
    ['removeNonLedgerDoc', from('sales', ids.sale), 'another kind of document'],
    ['removeNonLedgerDoc', from('purchases', ids.quote), 'another kind of document'],
    ['postNonLedgerDoc', from('sales', ids.sale), 'another kind of document'],
    ['postLedgerTxn', from('sales', ids.proforma), 'another kind of document'],
  ];
  // Only the field in question replaces its sound value, so nothing else can cause the refusal. As
  // nothing is stored, all cases can share one shop.
  for (const [kind, fields, refusal] of mistakes)
    expect(await refusalOf(shop, { kind, ...sound[kind], ...fields }), kind).toMatch(refusal);
});

// The kind is looked up before any field is read. An answer for an unknown kind would tell the
// page that its write was stored.
it('refuses a kind of write that it does not know, and so never says that it is stored', async () => {
  const { shop } = await openBusyShop();
  expect(await refusalOf(shop, { kind: 'bookFlight' })).toMatch('Nothing was saved');
});

// Undefined, 0, null and a field left out all mean that no bank is named, and must give the same
// sentence. Documents are treated otherwise: a sale by bank without an account is stored.
it('lets no money go through a bank that is not named', async () => {
  const { shop, sound } = await openBusyShop();
  const unnamed: [keyof typeof sound, object][] = [
    ['settleCheque', { bankAccountId: undefined }],
    ['settleCheque', { bankAccountId: 0 }],
    ['postLoanTxn', { settlementAccountId: null }],
    ['createExpense', { form: { categoryId: RENT, date: '10/03/2025', total: 5, paymentMethod: 'bank' } }],
  ];
  for (const [kind, fields] of unnamed)
    expect(await refusalOf(shop, { kind, ...sound[kind], ...fields }), kind).toBe('Choose the bank account.');
});

it('refuses a deleted account, or none, for an expense that had moved no money yet', async () => {
  const shop = openTestShop();
  const form = { categoryId: RENT, date: '10/03/2025', total: 0, paymentMethod: 'bank' } as const;
  // With a total of 0 no account is needed, so this is stored without one. The later edit to 5 is
  // the first to move money, and finds no stored account that it could keep.
  await shop.write({ kind: 'createExpense', form });
  const id = shop.number('SELECT id FROM expenses');
  const edit = { kind: 'updateExpense', id, changes: { ...form, total: 5, bankAccountId: GONE } };
  expect(await refusalOf(shop, edit)).toMatch('account has been deleted');
  expect(await refusalOf(shop, { ...edit, changes: { ...form, total: 5 } })).toBe('Choose the bank account.');
});

// Counterpart of the refusals above: a check that becomes too strict fails here.
describe('what looks odd but is meant', () => {
  it.each<[string, object]>([
    ['a sale to nobody', sale({ partyId: null })],
    ['a sale to the walk-in party', sale({ partyId: 0 })],
    ['a row without a unit', sale({ items: [{ itemId: SOAP, qty: 1, unitId: null, price: 0 }] })],
    ['a way to pay that an imported sheet names', sale({ paymentMethod: 'wallet' })],
    ['a bank payment that names no account', sale({ paymentMethod: 'bank' })],
    ['a cash sale that still names an account', sale({ bankAccountId: GONE })],
    ['a payment without a number', post(draftOf('payment-in', { ref: '' }))],
    ['a party whom the shop owes', { kind: 'createParty', form: { name: 'A', openingBalance: '-20.5' } }],
    ['an overdrawn account', { kind: 'createBankAccount', name: 'A', accountNo: '', opening: -20 }],
    ['stock below zero', { kind: 'createItem', form: { name: 'A', stock: -3, conversionRate: 0 } }],
    ['a service', { kind: 'createItem', form: { name: 'A', kind: 'service', stock: null } }],
    ['the largest amount', post(draftOf('payment-in', { total: 1e12 }))],
    ['a total that rounding errors left just below zero', sale({ total: -3e-17 })],
  ])('is stored: %s', async (_, op) => {
    // The values cross as JSON here too, and a total of -3e-17 survives that as it is. An opening
    // balance typed as '-20.5' is taken as a number, while '1,500' is refused further up.
    expect(await refusalOf(openTestShop(), overBridge(op))).toBe('Stored');
  });

  it.each(['sale-invoices', 'purchase-bills', 'payment-in'] as const)(
    'a reopened document of %s keeps its deleted party, and takes no other',
    async (docKey) => {
      const shop = openTestShop();
      const draft = draftOf(docKey, { partyId: CUSTOMER });
      const source = await shop.post(draft);
      // Both parties go after the document is stored. The edit may keep the one that the stored
      // document names, but being deleted excuses no other.
      for (const id of [CUSTOMER, SUPPLIER]) await shop.write({ kind: 'deleteParty', id });
      // The source is what makes this an edit; without it there is no stored party to compare
      // with.
      const edit = (fields: Partial<LedgerDraft>) => refusalOf(shop, { ...post({ ...draft, ...fields }), source });
      expect(await edit({ partyId: SUPPLIER })).toMatch('party has been deleted');
      expect(await edit({ total: 5 })).toBe('Stored');
    },
  );

  // A quote holds its party in one of two columns, for customers or for suppliers, so both sides
  // are tried.
  it.each([true, false])('so does an order, on the customer’s side: %s', async (isSale) => {
    const shop = openTestShop();
    const draft = { ...draftOf('sale-invoices'), docKey: isSale ? 'sale-order' : 'purchase-order', isSale };
    await refusalOf(shop, { kind: 'postNonLedgerDoc', draft });
    await shop.write({ kind: 'deleteParty', id: CUSTOMER });
    const source = { table: 'quotes', pk: shop.number('SELECT id FROM quotes') };
    expect(await refusalOf(shop, { kind: 'postNonLedgerDoc', draft, source })).toBe('Stored');
  });

  it('an item whose unit, category and brand are gone still sells and can be renamed', async () => {
    const shop = openTestShop();
    shop.db.exec(`UPDATE products SET unit = ${GONE}, category_id = ${GONE}, brand = ${GONE}`);
    // The row names a unit that is gone, but the item itself still has it, and that is enough.
    expect(await refusalOf(shop, sale({ items: [lineOf({ unitId: GONE })] }))).toBe('Stored');
    // The whole item goes in with a new name, so its dead ids are at hand when the edit is made.
    // The next test passes the name alone.
    const edits = (await hydrateItems(shop.exec, [SOAP])).map((item) =>
      itemEditOf(item, { ...item, name: 'Good soap' }),
    );
    expect(await refusalOf(shop, { kind: 'updateItem', ...edits[0] })).toBe('Stored');
  });

  it('an item stored with longer texts than fit now still sells, in short rows, and can be renamed', async () => {
    const shop = openTestShop();
    // hex(zeroblob(999)) is a text of 1,998 zeros, well beyond the 1,001 letters that are refused
    // for a size typed today. SQL puts it there directly, past the checks.
    shop.db.exec(`UPDATE products SET code = code || hex(zeroblob(999)), size = hex(zeroblob(999));
      INSERT INTO product_batches (product_id, batch_no) SELECT id, code FROM products;
      INSERT INTO product_serials (product_id, serial_no) SELECT id, code FROM products;`);
    expect(await refusalOf(shop, sale({ items: [lineOf({})] }))).toBe('Stored');
    // The code alone had at least 1,998 characters, and code and name together take 500 in the
    // sold row, so the copy was cut and not refused.
    expect(shop.number('SELECT length(product_code) + length(product_name) FROM sale_items')).toBe(500);
    const edits = (await hydrateItems(shop.exec, [SOAP])).map((item) => itemEditOf(item, { name: 'Good soap' }));
    expect(await refusalOf(shop, overBridge({ kind: 'updateItem', ...edits[0] }))).toBe('Stored');
  });

  it('a service becomes a product without a word about its stock', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'createItem', form: { name: 'Wrapping', kind: 'service' } });
    const id = shop.number('SELECT max(id) FROM products');
    const edits = (await hydrateItems(shop.exec, [id])).map((item) => itemEditOf(item, { kind: 'product' }));
    // Should no item be found, the test fails here instead of sending an edit without content.
    await shop.write({ kind: 'updateItem', ...(edits[0] ?? expect.unreachable()) });
    // The service was stored with no word of stock, and the edit gives none either, so the zero
    // has to come from the write itself.
    expect(await hydrateItems(shop.exec, [id])).toMatchObject([{ kind: 'product', stock: 0 }]);
  });

  // The values are put into the SQL as literals: a text in a column of numbers, a negative, one
  // above the limit, and 9e999, which SQLite reads as infinity.
  it.each(["'abc'", '-5', '1e23', '9e999'])(
    'an old sale stored with %s for its numbers can be deleted',
    async (odd) => {
      const shop = openTestShop();
      const source = await shop.post(draftOf('sale-invoices'));
      shop.db.exec(`
      UPDATE sales SET date = '', grand_total = ${odd}, customer_id = ${GONE};
      UPDATE sale_items SET quantity = ${odd}, unit_price = ${odd};
      UPDATE payments SET amount = ${odd};
      UPDATE bank_go SET price = ${odd};
    `);
      // Deleting must not demand of old rows what new ones have to meet, or such a sale could
      // never be removed.
      await shop.write({ kind: 'removeLedgerTxn', source });
      expect([shop.rows('SELECT id FROM sales'), shop.rows('SELECT id FROM bank_go')]).toEqual([[], []]);
      // Taking back an amount of 'abc' or infinity by plain arithmetic could leave cash or stock
      // without a usable number.
      expect([shop.cash(), shop.stock(SOAP)].every(Number.isFinite)).toBe(true);
    },
  );
});

it('looks up what a write names by key', async () => {
  const { shop, sound } = await openBusyShop();
  const scanned = new Set<string>();
  const exec: ErpExecutor = {
    ...shop.exec,
    // Each query is explained before it runs. A plan step that starts with SCAN reads a whole
    // table or index, while SEARCH goes by key. Virtual tables are let off, as scanning is their
    // normal way to be read.
    query(sql, params = []) {
      for (const { detail } of shop.rows(`EXPLAIN QUERY PLAN ${sql}`, ...params.map((param) => param ?? null)))
        if (/^SCAN (?!.*VIRTUAL TABLE)/.test(String(detail))) scanned.add(String(detail));
      return shop.exec.query(sql, params);
    },
  };
  // allSettled is needed because many writes are refused once tables are emptied; only the plans
  // matter here, not the answers.
  const checkAll = () =>
    Promise.allSettled(Object.entries(sound).map(([kind, op]) => checkWrite(exec, { kind, ...op } as ErpWriteOp)));
  await checkAll();
  // Only what is missing is looked for in the stored record.
  for (const table of ['unit_conversions', 'units', 'brands', 'categories', 'expense_categories', 'companies']) {
    // The tables stay empty from one round to the next, so the last round checks with all six
    // gone.
    shop.db.exec(`DELETE FROM ${table}`);
    await checkAll();
  }
  expect([...scanned]).toEqual([]);
});
