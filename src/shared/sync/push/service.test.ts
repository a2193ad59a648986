// The push against TAVO's own service.
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService } from '#cloud/books/testShops';
import { ApiError } from '../../apiError';
import { openBusyShop } from '../../erp/checks/testWrites';
import { BANK, BOX, CUSTOMER, EGGS, PIECE, SOAP, draftOf, openTestShop, type TestShop } from '../../erp/write/testShop';
import type { RequestOptions } from '../run';
import { countPending, runPush } from '.';
import { testRun } from './testPush';

/**
 * One service for the whole test file. Tests stay apart because connect gives each its own shop in
 * it, so nothing here has to be reset between them.
 */
let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

/**
 * Grows with each connect and makes the names push1, push2 and so on, so two tests don't meet in
 * one shop of the shared service.
 */
let shops = 0;
const date = '10/03/2025';
const byBank = { paymentMethod: 'bank', bankAccountId: BANK } as const;

/**
 * Joins a till's local books to a fresh owner account on the service. The till pushes through
 * `cloud`, while the checks read through `owner` directly, so reading the service is neither
 * recorded nor subject to losses.
 */
async function connect(shop: TestShop) {
  const owner = await service.newShop(`push${++shops}`);
  // owner.call reports a refusal as a status in its answer, but the push has to see a rejected
  // request. Anything but 200 therefore becomes an ApiError with the service's message and status.
  async function cloud(path: string, { method = 'GET', body }: RequestOptions) {
    const answer = await owner.call(method, path, body);
    if (answer.status !== 200) throw new ApiError(String(answer.message), Number(answer.status));
    return answer;
  }
  const till = testRun(shop.exec, { knowsExtensions: true, cloud });
  return {
    owner,
    till,
    /** Every request arrives, and loses its answer the first time. */
    async pushWithLosses() {
      // Holds the JSON of the requests that have already lost an answer. A request whose content
      // changed since counts as another one, and loses its own first answer too.
      const heard = new Set<string>();
      till.between = async (sent, deliver) => {
        // Delivered before the lookup, so the service has carried out the request even when the
        // till hears of a failure. The till's next attempt is then a real duplicate, which the
        // service must recognise.
        const answer = await deliver();
        if (heard.has(JSON.stringify(sent))) return answer;
        heard.add(JSON.stringify(sent));
        throw new Error('Lost');
      };
      // A lost answer leaves a new row without its cloud id, and rows that name it have to wait. A
      // chain of parents and children thus needs several cycles; ten is an upper bound, not a
      // count that the tests rely on.
      for (let cycle = 0; cycle < 10; cycle++) await runPush(till.run);
      // The failures add up over the life of the till, so this also looks back at earlier cycles.
      // The deliberate losses end with "Lost"; a refusal by the service has another text and fails
      // the test.
      expect(till.failures.filter((failure) => !failure.endsWith('Lost'))).toEqual([]);
      expect(await countPending(shop.exec)).toBe(0);
    },
    // Compares what the service has with the till's tables: stock by item code, balances by
    // account title, and the other records by cloud id. It needs a finished push, since a row
    // without a remote_id would find no partner.
    async expectSameBooks() {
      const items = await owner.list('/api/products', 'products');
      // The till's rows are put in the service's order first, because arrays are compared by
      // position. A code that the service lacks gets -1, moves to the front and breaks the match.
      expect(items.map(({ code, warehouse_stock }) => ({ code, warehouse_stock }))).toMatchObject(
        shop
          .rows('SELECT code, id FROM products')
          .sort(
            (a, b) => items.findIndex(({ code }) => code === a.code) - items.findIndex(({ code }) => code === b.code),
          )
          .map(({ code, id }) => ({ code, warehouse_stock: [{ quantity: shop.stock(Number(id)) }] })),
      );
      const accounts = await owner.list('/api/accounts', 'accounts');
      // Keyed by title, so the order of the accounts doesn't matter, but two accounts with one
      // title would count as one.
      const balances = (rows: readonly Record<string, unknown>[]) =>
        Object.fromEntries(rows.map(({ a_title, a_balance }) => [String(a_title), a_balance]));
      expect(balances(accounts)).toEqual(balances(shop.rows('SELECT * FROM accounts')));
      // Path, key of the list in the answer, and what follows FROM in the till's query. The third
      // may carry a condition: the till's deposits table is split by type over two paths, and
      // payments that belong to a sale or purchase are left out of the last list.
      const lists = [
        ['/api/companies', 'data', 'companies'],
        ['/api/sales', 'sales', 'sales'],
        ['/api/purchases', 'purchases', 'purchases'],
        ['/api/expenses', 'expenses', 'expenses'],
        ['/api/deposits', 'data', 'deposits WHERE type = 0'],
        ['/api/payments', 'data', 'deposits WHERE type = 1'],
        ['/api/sync/payments-changes', 'payments', 'payments WHERE coalesce(sale_id, purchase_id) IS NULL'],
      ] as const;
      for (const [path, key, rows] of lists) {
        // Both sides use the default sort, which compares as text, so 10 comes before 9 on either
        // side. A create that was stored twice shows up as an id the till doesn't have.
        const ids = (await owner.list(path, key)).map(({ id }) => id).sort();
        expect(ids, path).toEqual(
          shop
            .rows(`SELECT remote_id FROM ${rows}`)
            .map((row) => row.remote_id)
            .sort(),
        );
      }
    },
  };
}

// Two rounds on the same shop: first everything goes up as new, then the same records are edited,
// settled or removed. Each round ends with a full comparison.
it('has the stock, balances and records of the till, although every answer is lost once', async () => {
  const { shop, ids } = await openBusyShop();
  const { owner, pushWithLosses, expectSameBooks } = await connect(shop);
  await shop.write({ kind: 'adjustStock', itemId: SOAP, delta: 5 });
  await shop.post(draftOf('sale-invoices', { ...byBank, items: [{ itemId: SOAP, qty: 2, unitId: BOX, price: 500 }] }));
  await shop.post(draftOf('purchase-return', byBank));
  await shop.post(draftOf('sale-return', { total: 70 }));
  await shop.post(draftOf('sale-invoices', { paymentMethod: 'cheque', total: 33 }));
  // Read straight after the sale, while its cheque is still the newest payment.
  const saleCheque = shop.number('SELECT max(id) FROM payments');
  const loan = { loanId: ids.loan, loanKind: 'payment', txnType: 'EMI', amount: 9, ref: '' } as const;
  await shop.write({ kind: 'postLoanTxn', ...loan, settlementMethod: 'cash' });
  await shop.write({ kind: 'moneyTransfer', bankAccountId: BANK, direction: 'bankToCash', amount: 40 });
  // The item is adjusted and deleted before the first push, so the service has to end up without
  // it although an adjustment names it.
  await shop.write({ kind: 'adjustStock', itemId: EGGS, delta: 1 });
  await shop.write({ kind: 'deleteItem', id: EGGS });
  await pushWithLosses();
  await expectSameBooks();

  for (const id of [ids.cheque, saleCheque])
    await shop.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'bank', bankAccountId: BANK });
  // The opening balance changes along with the name, so the account's edit and the entries around
  // it must add up to the till's balance.
  await shop.write({ kind: 'updateBankAccount', id: BANK, changes: { name: 'Habib', accountNo: '1', opening: 7000 } });
  await shop.write({
    kind: 'updateExpense',
    id: ids.expense,
    changes: { categoryId: 61, date, ref: '', item: '', total: 80 },
  });
  await shop.write({ kind: 'removeMoneyTxn', id: ids.bankEntry });
  // The second argument names the stored sale, so this edits it instead of adding another.
  await shop.post(draftOf('sale-invoices', { ref: 'INV-1', total: 5 }), { table: 'sales', pk: ids.sale });
  // Written past the shop's own functions, so updated_at has to be changed by hand for the row to
  // count as edited. The rename precedes the new item with the code 'soap' below.
  shop.db.exec(`UPDATE products SET code = 'bar', updated_at = 'later' WHERE id = ${SOAP}`);
  await shop.write({
    kind: 'createItem',
    form: { name: 'Liquid soap', itemCode: 'soap', kind: 'product', stock: 3, salePrice: 1, purchasePrice: 1 },
  });
  await pushWithLosses();
  await expectSameBooks();
  const edited = shop.number("SELECT remote_id FROM sales WHERE reference_no = 'INV-1'");
  expect(await owner.document('sales', edited)).toMatchObject({ reference_no: 'INV-1', grand_total: 5 });
});

it.each([
  ['sales', 'sale-invoices'],
  ['purchases', 'purchase-bills'],
] as const)('lets one of the %s keep its number that is edited after its answer was lost', async (table, docKey) => {
  const shop = openTestShop();
  const { owner, till, pushWithLosses, expectSameBooks } = await connect(shop);
  // Sends what the document will refer to, so that its create can go out in the single cycle
  // below.
  await pushWithLosses();
  const source = await shop.post(draftOf(docKey, { ...byBank, ref: 'N-1' }));
  // The service stores the document but the till doesn't learn its id. Unlike pushWithLosses, this
  // loses the answer of a repeated request as well.
  till.between = (_sent, deliver) => deliver().then(() => Promise.reject(new Error('Lost')));
  await runPush(till.run);
  const items = [{ itemId: EGGS, qty: 1, unitId: PIECE, price: 7 }];
  // Same number, other content: the till still takes the document for a new one, while the service
  // already holds N-1.
  await shop.post(draftOf(docKey, { ref: 'N-1', items, total: 7 }), source);
  await pushWithLosses();
  await expectSameBooks();
  const inCloud = await owner.document(table, shop.number(`SELECT remote_id FROM ${table}`));
  // One payment of 7 and no second one: the payment of the first version must not survive beside
  // it.
  expect(inCloud).toMatchObject({ reference_no: 'N-1', grand_total: 7, payments: [{ amount: 7 }] });
});

it('keeps the share of a payment in its edited bill', async () => {
  const shop = openTestShop();
  const { owner, pushWithLosses, expectSameBooks } = await connect(shop);
  const onCredit = { ref: 'B', paymentMethod: 'credit' } as const;
  const bill = await shop.post(draftOf('purchase-bills', { ...onCredit, balance: 1000 }));
  await shop.post(draftOf('payment-out', { total: 600 }));
  await pushWithLosses();
  // The bill grows to 1200 while the 600 paid stay with it, so 1200 - 600 leaves the balance of
  // 600. The service must still show 600 as paid.
  await shop.post(draftOf('purchase-bills', { ...onCredit, total: 1200, balance: 600 }), bill);
  await pushWithLosses();
  await expectSameBooks();
  const inCloud = await owner.document('purchases', shop.number('SELECT remote_id FROM purchases'));
  expect(inCloud).toMatchObject({ reference_no: 'B', grand_total: 1200, paid: 600 });
});

it('loses a cheque that was deleted before it could replace its earlier self', async () => {
  const shop = openTestShop();
  const { till, pushWithLosses, expectSameBooks } = await connect(shop);
  await shop.write({ kind: 'createCheque', date, ref: '77', amount: 5, direction: 'in', partyId: CUSTOMER });
  await pushWithLosses();
  await shop.write({ kind: 'settleCheque', id: 1, result: 'bounced' });
  // Rejects without calling deliver, so here the request itself is lost and the service keeps the
  // cheque as it was first sent.
  till.between = () => Promise.reject(new Error('Lost'));
  await runPush(till.run);
  await shop.write({ kind: 'removeCheque', id: 1 });
  await pushWithLosses();
  await expectSameBooks();
});

it("is not sent an account for a mere entry, which would undo another till's edit", async () => {
  const shop = openTestShop();
  const { owner, pushWithLosses } = await connect(shop);
  await pushWithLosses();
  const id = shop.number('SELECT remote_id FROM accounts');
  // Goes to the service directly, as an edit from elsewhere. The till only pushes in this test and
  // keeps its old title.
  await owner.offer('accounts', { id, a_title: 'HBL', opening: 100 });
  await shop.write({ kind: 'postBankTxn', accountId: BANK, amount: 7, direction: 'in', txnType: 'Deposit', ref: '' });
  await pushWithLosses();
  // The balance is the other till's opening of 100 plus the entry of 7. Had the till sent its own
  // copy of the account, title and opening would be overwritten. The books aren't compared, as the
  // titles differ on purpose.
  expect(await owner.list('/api/accounts', 'accounts')).toMatchObject([{ a_title: 'HBL', a_balance: 107 }]);
});
