/*
 * Puts a test shop through random runs of writes and compares two accounts of the same books after
 * each write that goes through. `kept` asks the shop for the figures it keeps, while `afresh` sums
 * them anew from the stored documents. A generated step is only a description: `opFor` turns it
 * into a write against whatever documents exist at that moment, so steps depend on those before
 * them. Some writes are made to fail first, which must leave the database unchanged. At the end
 * everything is deleted again and the tables must look as they did at the start.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import type { ErpExecutor } from '../../db/executor';
import { LEDGER_DOC_KEYS, type LedgerDocKey, type LedgerDraft } from '../../records/documents';
import { partyLedgerDelta } from '../../rules/balances';
import { hydrateAll } from '../read/testSnapshot';
import type { ErpWriteOp } from '../writeOp';
import { applyWrite } from './applyWrite';
import {
  BANK,
  BOX,
  CUSTOMER,
  FAILING,
  OTHER_SUPPLIER,
  PIECE,
  SOAP,
  SUPPLIER,
  TEA,
  draftOf,
  openTestShop,
  type TestShop,
} from './testShop';

/**
 * `kept` and `afresh` both go through this list, so their `owed` arrays are compared place by
 * place.
 */
const PARTIES = [CUSTOMER, SUPPLIER, OTHER_SUPPLIER];
/**
 * A run has at most 20 steps of 3 lines of 50 boxes, which is 36,000 pieces, so stock stays far
 * above zero.
 */
const ENOUGH_STOCK = 1e6;

/**
 * `total` is drawn apart from the lines and need not match their sum. With only two dates, many
 * bills share a day, and their numbers must then decide which is the latest.
 */
const figures = fc.record({
  // Mostly one supplier, whose purchases and payments then meet.
  partyId: fc.constantFrom(SUPPLIER, SUPPLIER, SUPPLIER, SUPPLIER, SUPPLIER, OTHER_SUPPLIER, CUSTOMER, null),
  items: fc.array(
    fc.record({
      itemId: fc.constantFrom(SOAP, TEA),
      qty: fc.integer({ min: 1, max: 50 }),
      unitId: fc.constantFrom(0, PIECE, BOX),
      price: fc.integer({ min: 0, max: 99 }),
    }),
    { minLength: 1, maxLength: 3 },
  ),
  // A quarter of it, which may be paid, is then made of whole paisas.
  total: fc.integer({ min: 0, max: 1000 }),
  paidPart: fc.constantFrom(0, 0.25, 0.5, 1),
  paymentMethod: fc.constantFrom('cash', 'bank', 'credit', 'cheque'),
  date: fc.constantFrom('10/03/2025', '11/03/2025'),
});
type Figures = typeof figures extends fc.Arbitrary<infer F> ? F : never;

/**
 * The weights add up to 16, so 6 steps in 16 are posts. `which` is any natural number, because the
 * count of documents is not known yet; `opFor` brings it into range with a remainder.
 */
const step = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({
      do: fc.constant('post'),
      docKey: fc.constantFrom(...LEDGER_DOC_KEYS, 'purchase-bills', 'purchase-bills', 'payment-out', 'payment-out'),
      figures,
    }),
  },
  { weight: 4, arbitrary: fc.record({ do: fc.constant('edit'), which: fc.nat(), figures }) },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('saveAgain'), which: fc.nat() }) },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('remove'), which: fc.nat() }) },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('clearCheque'), which: fc.nat() }) },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('borrow'), amount: fc.integer({ min: 1, max: 500 }) }) },
);
type Step = typeof step extends fc.Arbitrary<infer S> ? S : never;

/**
 * A payment has no lines. The balance is what stays unpaid: a total of 1000 with a `paidPart` of
 * 0.25 leaves 750.
 */
function draftFrom(docKey: LedgerDocKey, { total, paidPart, ...rest }: Figures): LedgerDraft {
  const payment = docKey === 'payment-in' || docKey === 'payment-out';
  return draftOf(docKey, {
    ...rest,
    ...(payment && { items: [] }),
    total,
    balance: total - total * paidPart,
    bankAccountId: rest.paymentMethod === 'bank' ? BANK : undefined,
  });
}

/** The write that a step asks for, with the documents that there are; none when it has nothing to work on. */
async function opFor(shop: TestShop, step: Step, loanId: number): Promise<ErpWriteOp | null> {
  if (step.do === 'post') return { kind: 'postLedgerTxn', draft: draftFrom(step.docKey, step.figures) };
  if (step.do === 'borrow') {
    return {
      kind: 'postLoanTxn',
      loanId,
      loanKind: 'disbursement',
      txnType: 'Loan',
      amount: step.amount,
      ref: '',
      settlementMethod: 'cash',
    };
  }
  if (step.do === 'clearCheque') {
    // Settling writes a note, so a cheque that has one is no longer picked. With no open cheque
    // the remainder is NaN, the lookup gives undefined and the step is skipped.
    const open = shop.rows("SELECT id FROM payments WHERE paid_by = 'cheque' AND note IS NULL");
    const cheque = open[step.which % open.length];
    return cheque ? { kind: 'settleCheque', id: Number(cheque.id), result: 'cleared', destination: 'cash' } : null;
  }
  // The rows are read anew for each step, as earlier ones may have changed or deleted them.
  // `__src` names the stored record that the write replaces or removes.
  const { ledger = [] } = await hydrateAll(shop.exec);
  const row = ledger[step.which % ledger.length];
  if (!row) return null;
  if (step.do === 'remove') return { kind: 'removeLedgerTxn', source: row.__src };
  if (step.do === 'edit')
    return { kind: 'postLedgerTxn', draft: draftFrom(row.docKey, step.figures), source: row.__src };
  // Posts the document just as it was read, which must not move any figure.
  return { kind: 'postLedgerTxn', draft: { ...row, balance: row.total - row.paid }, source: row.__src };
}

/**
 * The right balances of cash, bank and parties, and the right stock, worked out from nothing but the documents that are
 * stored.
 */
function afresh(shop: TestShop) {
  // SQLite's `total` gives 0 where no row matches, while `sum` would give NULL and spoil the
  // additions below.
  const money = (table: string, where: string, sign: string) =>
    shop.number(`SELECT total(amount * (${sign})) FROM ${table} WHERE ${where}`);
  // These signs follow the money: in for a sale, out for a purchase, and the reverse for returns.
  // Stock goes the other way, so `stock` negates them: 5 sold count as -5, 5 bought as +5.
  const saleSign = "CASE sale_status WHEN 'returned' THEN -1 ELSE 1 END";
  const purchaseSign = "CASE purchases.status WHEN 'returned' THEN 1 ELSE -1 END";
  const received = (means: string) =>
    money('payments JOIN sales ON sales.id = payments.sale_id', means, saleSign) +
    money('payments JOIN purchases ON purchases.id = payments.purchase_id', means, purchaseSign);
  // Type 1 is money paid out, anything else money received.
  const deposited = (method: string) =>
    money('deposits', `paid_by = '${method}'`, 'CASE type WHEN 1 THEN -1 ELSE 1 END');

  const stock = (itemId: number, inBase: string) =>
    ENOUGH_STOCK +
    shop.number(
      `SELECT total(-${inBase} * (${saleSign})) FROM sale_items JOIN sales ON sales.id = sale_items.sale_id WHERE product_id = ?`,
      itemId,
    ) +
    shop.number(
      `SELECT total(-${inBase} * (${purchaseSign})) FROM purchase_items JOIN purchases ON purchases.id = purchase_items.purchase_id WHERE product_id = ?`,
      itemId,
    );

  // What was traded, less what was paid for it. What a return left open on credit is still owed.
  const paid = (key: string, status: string) =>
    `iif(${status} = 'returned',
      (SELECT total(amount) FROM payments WHERE ${key} AND paid_by <> 'credit'),
      (SELECT total(amount) FROM payments WHERE ${key}))`;
  // Above zero the party owes the shop. A sale of 1000 with 400 paid gives 600, a purchase of the
  // same figures -600, and a later receipt of 300 from the customer brings the 600 down to 300.
  const owed = (id: number) =>
    shop.number(
      `SELECT total((grand_total - ${paid('payments.sale_id = sales.id', 'sale_status')}) * (${saleSign})) FROM sales WHERE customer_id = ?`,
      id,
    ) +
    shop.number(
      `SELECT total((grand_total - ${paid('payments.purchase_id = purchases.id', 'purchases.status')}) * (${purchaseSign})) FROM purchases WHERE supplier_id = ?`,
      id,
    ) -
    money('deposits', `company_id = ${id}`, 'CASE type WHEN 1 THEN -1 ELSE 1 END');

  // A cleared cheque counts as cash because `opFor` clears them into cash only. The bank starts at
  // 5000. Dividing by 12.0 keeps fractions: 6 pieces of tea are 0.5, where whole numbers would
  // give 0.
  return {
    cash:
      received("paid_by = 'cash' OR payments.note = 'status:cleared'") +
      deposited('cash') +
      shop.number('SELECT total(price) FROM bank_go WHERE type = 0'),
    bank: 5000 + received("paid_by = 'bank'") + deposited('bank'),
    soap: stock(SOAP, `(quantity * CASE product_unit_id WHEN ${BOX} THEN 12 ELSE 1 END)`),
    tea: stock(TEA, `(quantity / CASE product_unit_id WHEN ${PIECE} THEN 12.0 ELSE 1 END)`),
    owed: PARTIES.map(owed),
  };
}

/**
 * What parties owe comes from the rows as read and `partyLedgerDelta`, so that rule is tested
 * against the SQL of `afresh` as well.
 */
async function kept(shop: TestShop) {
  const { ledger = [] } = await hydrateAll(shop.exec);
  const owed = PARTIES.map((id) =>
    ledger.reduce((sum, row) => (row.partyId === id ? sum + partyLedgerDelta(row) : sum), 0),
  );
  return { cash: shop.cash(), bank: shop.bank(), soap: shop.stock(SOAP), tea: shop.stock(TEA), owed };
}

/** Amounts without the dust of fractions. */
const rounded = (value: unknown) =>
  JSON.parse(JSON.stringify(value, (_key, one) => (typeof one === 'number' ? Math.round(one * 1e6) / 1e6 + 0 : one)));

/** Nobody types a purchase price here. So each is that of the latest bill, whatever became of the others. */
function expectPricesOfBills(shop: TestShop) {
  for (const [itemId, inBase] of [
    [SOAP, `CASE product_unit_id WHEN ${BOX} THEN 12 ELSE 1 END`],
    [TEA, `CASE product_unit_id WHEN ${PIECE} THEN 1 / 12.0 ELSE 1 END`],
  ] as const) {
    // Two boxes of soap at 120 make 240 / 24 = 10 apiece. Bills that cost nothing are passed over.
    // The number after a prefix such as "PUR-" is compared as a number, so 10 comes after 9 on the
    // same day.
    const billed = shop.number(
      `SELECT sum(unit_cost * quantity) / sum(quantity * ${inBase}) AS price
        FROM purchase_items JOIN purchases ON purchases.id = purchase_items.purchase_id
        WHERE product_id = ? AND purchases.status <> 'returned' GROUP BY purchases.id HAVING price > 0
        ORDER BY purchases.date DESC, CAST(substr(reference_no, 5) AS INTEGER) DESC LIMIT 1`,
      itemId,
    );
    // `priceByBills` cuts prices to 12 significant digits, so an exact comparison could fail.
    expect(shop.number('SELECT cost FROM products WHERE id = ?', itemId)).toBeCloseTo(billed, 6);
  }
}

/**
 * The note of a deposit can list in `alloc` how much of it goes to which purchase. Both checks
 * allow 0.001 for fractions.
 */
function expectSoundAllocations(shop: TestShop) {
  const shares =
    "SELECT share.value ->> 'id' AS id, share.value ->> 'amt' AS amt, deposits.id AS deposit FROM deposits, json_each(note, '$.alloc') AS share";
  // What a purchase has as paid is its own payments plus its shares of deposits: 200 and 300 must
  // show as 500.
  expect(
    shop.rows(`SELECT id FROM purchases WHERE abs(paid - (SELECT total(amount) FROM payments WHERE payments.purchase_id = purchases.id)
      - (SELECT total(amt) FROM (${shares}) AS share WHERE share.id = purchases.id)) > 0.001`),
  ).toEqual([]);
  // A deposit can't give out more than its amount. One without shares sums to 0 and passes.
  expect(
    shop.rows(
      `SELECT id FROM deposits WHERE amount < (SELECT total(amt) FROM (${shares}) WHERE deposit = deposits.id) - 0.001`,
    ),
  ).toEqual([]);
}

/** Everything but what deletions, the first cash and the times of changes leave for good. */
function traces(shop: TestShop) {
  const {
    sale_numbers: _numbers,
    deleted_tavo: _deleted,
    records: _records,
    sqlite_sequence: _sequence,
    accounts: _accounts,
    ...rest
  } = shop.everything();
  // Grouping by id leaves each item on its own, and `total` turns a missing cost into 0. An item
  // that never had a price thus equals one whose price went back to 0.
  return rounded({
    ...rest,
    products: shop.rows('SELECT id, code, name, price, total(cost) AS cost, quantity FROM products GROUP BY id'),
  });
}

/** The shop's executor, with a write that fails before its given statement. */
const failingAt = ({ exec }: TestShop, place: number): ErpExecutor => ({
  ...exec,
  // The remainder runs from 0 to the number of statements, so the failure can also come after the
  // last one: with 3 statements, place 7 gives 3. `toSpliced` works on a copy.
  writeTx: (statements) => exec.writeTx(statements.toSpliced(place % (statements.length + 1), 0, FAILING)),
});

// Each attempt draws new steps, so a retry could pass and hide the failure of the first.
it(
  'keeps cash, bank, stock and parties true to the documents through any posts, edits and deletions',
  { retry: 0, timeout: 120_000 },
  async () => {
    await fc.assert(
      fc.asyncProperty(fc.array(step, { minLength: 12, maxLength: 20 }), fc.nat(), async (steps, failing) => {
        const shop = openTestShop();
        shop.db.prepare('UPDATE warehouses_products SET quantity = ?').run(ENOUGH_STOCK);
        shop.db.exec("INSERT INTO accounts (a_title, a_type) VALUES ('Loan', 'loan')");
        const loanId = shop.number('SELECT max(a_id) FROM accounts');
        // Taken once the stock is set, since the end of the run is compared with it.
        const start = traces(shop);

        for (const [index, step] of steps.entries()) {
          const op = await opFor(shop, step, loanId);
          if (!op) continue;
          // Every fourth step fails before it succeeds: with `failing` 6 those at index 2, 6, 10
          // and so on. The same number picks the place of the failure.
          if (index % 4 === failing % 4) {
            const before = shop.db.serialize();
            // The message shows that the planted statement failed, not that the write was refused
            // for another reason. Afterwards the same write runs for real.
            await expect(applyWrite(failingAt(shop, failing), op)).rejects.toThrow('NOT NULL');
            expect(shop.db.serialize().equals(before)).toBe(true);
          }
          const before = await kept(shop);
          await shop.write(op);
          expectPricesOfBills(shop);
          const after = await kept(shop);
          expect(rounded(after)).toEqual(rounded(afresh(shop)));
          if (step.do === 'saveAgain') expect(rounded(after)).toEqual(rounded(before));
          expectSoundAllocations(shop);
        }

        // Loan money has its own write for removal, so it goes apart from the ledger documents.
        for (const { id } of shop.rows('SELECT id FROM bank_go WHERE type = 0'))
          await shop.write({ kind: 'removeLoanTxn', id: Number(id) });
        const { ledger = [] } = await hydrateAll(shop.exec);
        // Mixes the order in a repeatable way, so that bills and the payments that met them go in
        // either order. Keys 1 to 6, read in that order, go as 3, 6, 1, 4, 2, 5.
        const sources = ledger.map((row) => row.__src).sort((a, b) => (a.pk % 3) - (b.pk % 3));
        for (const source of sources) await shop.write({ kind: 'removeLedgerTxn', source });
        expect(traces(shop)).toEqual(start);
        expect([shop.cash(), shop.bank()].map(rounded)).toEqual([0, 5000]);
        shop.db.close();
      }),
      { numRuns: 40 },
    );
  },
);
