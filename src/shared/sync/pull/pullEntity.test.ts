/*
 * Runs whole pulls against a shop with canned answers and checks what ends up in its tables and
 * books. A test opens its own shop, sets answers by path as a fixed body or as a function of the
 * query, and pulls once or several times. Local work that must survive is written, posted or put
 * in by SQL before the pull. Besides the stored rows, the tests look at the requests, the failures
 * and the cursors. An unset cursor matters as much as a row: it makes the next pull ask for the
 * list again from the start.
 */
import { describe, expect, it } from 'vitest';
import { ApiError } from '../../apiError';
import { BANK, BOX, CUSTOMER, PIECE, SOAP, TEA, draftOf } from '../../erp/write/testShop';
import { CycleEnded } from '../run';
import { CLOUD, at, cloudDeposit, cloudParty, cloudPayment, cloudSoap, openPullingShop } from './testPull';

describe('lists and cursors', () => {
  it('pages through a list and then asks only for what is newer', async () => {
    const shop = openPullingShop();
    // Both pages also carry a row without an id, which is passed over, so two pages count as 2
    // rows and not 4. The page count comes as text and still has to lead to page 2.
    shop.answers['/api/companies'] = (query) => ({
      data: [cloudParty(Number(query.get('page'))), { name: 'No id' }],
      pagination: { total_pages: '2' },
    });
    expect((await shop.pull()).pulledByEntity.companies).toBe(2);
    await shop.pull();
    // The first two requests belong to the first pull. The third opens the second pull and carries
    // the cursor, which was saved once both pages were in.
    expect(shop.requests.filter((path) => path.startsWith('/api/companies')).slice(0, 3)).toEqual([
      '/api/companies?page=1&limit=100',
      '/api/companies?page=2&limit=100',
      '/api/companies?page=1&limit=100&since=2025-03-10+10%3A02%3A00',
    ]);
    expect(shop.failures).toEqual([]);
  });

  it('gives up on a list that always names another page', async () => {
    const shop = openPullingShop();
    // With a billion pages named, counting down to the last one would never end in practice. The
    // pull has to notice that the rows repeat.
    shop.answers['/api/companies'] = { data: [cloudParty(1)], pagination: { total_pages: 1e9 } };
    await shop.pull();
    expect(shop.failures).toEqual(['companies: The service names page after page of the same rows.']);
  });

  // A 404 ends the list without a reported failure, a 500 is reported. In both cases the row of
  // page 1 stays stored and the brands are still pulled.
  it.each([
    { status: 404, failures: [] },
    { status: 500, failures: ['companies: Broken'] },
  ])('keeps page 1 and the old cursor when page 2 answers $status, and goes on', async ({ status, failures }) => {
    const shop = openPullingShop();
    shop.answers['/api/companies'] = (query) => {
      if (query.get('page') === '2') throw new ApiError('Broken', status);
      return { data: [cloudParty(1)], pagination: { total_pages: 2 } };
    };
    shop.answers['/api/brands'] = { brands: [{ id: 1, name: 'Lux' }] };
    expect((await shop.pull()).pulledByEntity).toMatchObject({ companies: 1, brands: 1 });
    // The cursor stays unset although a row was taken. Moving it to the stamp of page 1 could pass
    // over rows of page 2 that were never seen.
    expect([shop.failures, shop.cursors.get('companies')]).toEqual([failures, undefined]);
  });

  it('reports a row that fails, takes those after it, and holds the cursor before it', async () => {
    const shop = openPullingShop();
    // The newest row comes first and the middle one breaks a NOT NULL rule. Rows 3 and 1 are
    // stored, yet the cursor stops at 1: at 3, the next pull would no longer be offered row 2.
    shop.answers['/api/companies'] = { data: [cloudParty(3), cloudParty(2, { name: null }), cloudParty(1)] };
    expect((await shop.pull()).totalPulled).toBe(2);
    expect(shop.failures).toEqual([expect.stringMatching(/^companies 2: NOT NULL/)]);
    expect(shop.cursors.get('companies')).toBe(at(1));
    expect(shop.lines.join('\n')).toMatch(/ — 1 of \d+ entities had an error this cycle \[{"entity":"companies",/);
    expect(shop.lines.at(-1)).toBe('sync: pull mostly succeeded (2 rows) despite 1 entity error(s)');
  });

  it('stops at once when the cycle has ended', async () => {
    const shop = openPullingShop();
    // Unlike an ApiError, which costs one list, this error has to leave the pull itself. The
    // single request shows that no other list was asked for afterwards.
    shop.answers['/api/companies'] = () => {
      throw new CycleEnded('Signed out');
    };
    await expect(shop.pull()).rejects.toThrow('Signed out');
    expect(shop.requests).toHaveLength(1);
  });

  it('takes a category that is listed before its parent', async () => {
    const shop = openPullingShop();
    // Tea names parent 1 before Drinks is here, and its stamp is the older one too. A single pull
    // must still end with the link in place, while a parent_id of 0 ends as no parent.
    const all = [
      { id: 2, code: 'b', name: 'Tea', parent_id: 1, updated_at: at(1) },
      { id: 1, code: 'a', name: 'Drinks', parent_id: 0, updated_at: at(2) },
    ];
    // Rows up to the cursor are held back here, so a child whose stamp has been passed would not
    // be offered a second time.
    shop.answers['/api/categories'] = (query) => ({
      categories: all.filter((row) => row.updated_at > (query.get('since') ?? '')),
    });
    await shop.pull();
    expect(
      shop.rows('SELECT name, (SELECT name FROM categories WHERE id = own.parent_id) AS parent FROM categories own'),
    ).toEqual([
      { name: 'Drinks', parent: null },
      { name: 'Tea', parent: 'Drinks' },
    ]);
  });

  it('asks for cheques whole, and stores one of no party', async () => {
    const shop = openPullingShop();
    // The cheque names customer 0 and carries its state in the note, from which the books must
    // read "bounced".
    const cheque = cloudPayment(1, { paid_by: 'cheque', customer_id: 0, sale_id: 9, note: 'status:bounced' });
    shop.answers['/api/sync/payments-changes'] = { payments: [cheque] };
    await shop.pull();
    await shop.pull();
    expect(shop.requests.filter((path) => path.includes('payments-changes') && path.includes('since'))).toEqual([]);
    expect((await shop.books()).cheques).toMatchObject([{ partyId: 0, amount: 1000, status: 'bounced' }]);
  });

  it('takes no name of a column, no key and no mark of its own from the cloud', async () => {
    const shop = openPullingShop();
    // These fields are a column that doesn't exist, two marks that this side sets itself, an
    // object in place of text, and a text of a million characters. The party is still stored, with
    // its sync and remote_id set here and null for the city and phone.
    const hostile = {
      'name") = (1); DROP TABLE sales; --': 1,
      sync: 0,
      remote_id: 7,
      city: { sql: 'SELECT 1' },
      phone: '9'.repeat(1e6),
    };
    // The second party has an id that isn't a number, so it gets no row at all.
    shop.answers['/api/companies'] = { data: [cloudParty(5, hostile), cloudParty(6, { id: '6 OR 1' })] };
    await shop.pull();
    expect(
      shop.rows("SELECT id > 700 AS own, sync, remote_id, city, phone FROM companies WHERE name LIKE 'Party%'"),
    ).toEqual([{ own: 1, sync: 1, remote_id: 5, city: null, phone: null }]);
  });
});

describe('unsent work', () => {
  it('leaves an edited party alone, and does not bring back a deleted one', async () => {
    const shop = openPullingShop();
    shop.db.exec(`UPDATE companies SET name = 'Edited', last_updated = 'later' WHERE id = ${CUSTOMER}`);
    await shop.write({ kind: 'deleteParty', id: CUSTOMER + 1 });
    const before = shop.everything();
    shop.answers['/api/companies'] = { data: [cloudParty(CLOUD.customer), cloudParty(CLOUD.supplier)] };
    await shop.pull();
    // The whole database is compared, so a change in any table would show. Skipped rows also hold
    // the cursor back, which lets them come again once the local work is sent.
    expect([shop.everything(), shop.cursors.size]).toEqual([before, 0]);
  });

  it('is found again when its answer was lost, and what was edited since is sent', async () => {
    const shop = openPullingShop();
    // This party is already here without a remote_id, as if the answer to its creation had been
    // lost. It is linked although the cities differ, and Karachi stays because linking writes the
    // id and the sync mark but none of the pulled columns.
    shop.answers['/api/companies'] = { data: [cloudParty(9, { name: 'Chand', phone: '', city: 'Lahore' })] };
    shop.answers['/api/categories'] = { categories: [{ id: 5, code: 'a', name: 'Drinks', updated_at: at(1) }] };
    await shop.write({ kind: 'createCategory', name: 'Drinks' });
    shop.db.exec(`UPDATE companies SET city = 'Karachi' WHERE id = ${CUSTOMER + 2}`);
    await shop.pull();
    expect(shop.rows('SELECT remote_id FROM categories')).toEqual([{ remote_id: 5 }]);
    expect(shop.rows('SELECT remote_id, city FROM companies WHERE id > 702')).toEqual([
      { remote_id: 9, city: 'Karachi' },
    ]);
    // A row that was just linked counts as skipped, so the list is asked for again from the start.
    expect(shop.cursors.get('companies')).toBeUndefined();
  });

  it('leaves the leg of an edited expense alone', async () => {
    const shop = openPullingShop();
    const form = { categoryId: 61, date: '10/03/2025', total: 50, paymentMethod: 'bank', bankAccountId: BANK } as const;
    await shop.write({ kind: 'createExpense', form });
    shop.sent('expenses', 1);
    shop.db.exec("UPDATE expenses SET last_updated = 'later'");
    // The cloud's leg of -9 belongs to its amount of 9. Storing it beside the unsent expense of 50
    // would make the two disagree, so -50 has to stay.
    shop.answers['/api/expenses'] = { expenses: [{ id: 1, amount: 9, bank_go: { a_id: CLOUD.bank, price: -9 } }] };
    await shop.pull();
    expect(shop.rows('SELECT price FROM bank_go')).toEqual([{ price: -50 }]);
  });

  it("gives an edited item its stock: the cloud's, and what unsent documents have moved", async () => {
    const shop = openPullingShop();
    const soaps = (qty: number, unitId = PIECE) => ({ items: [{ itemId: SOAP, qty, unitId, price: 1 }] });
    await shop.post(draftOf('sale-invoices', soaps(3)));
    await shop.post(draftOf('sale-return', soaps(1)));
    await shop.post(draftOf('purchase-bills', soaps(2, BOX)));
    await shop.write({ kind: 'adjustStock', itemId: SOAP, delta: -4 });
    await shop.write({ kind: 'setItemPrice', itemId: SOAP, price: 99 });
    // The warehouses add up to 10, with text read as a number and null as nothing. Onto that go
    // the unsent moves: 3 sold, 1 returned, 2 boxes of 12 bought and 4 taken off, which gives 28.
    // The price stays 99 because that edit is unsent.
    const warehouse_stock = [{ quantity: 2 }, { quantity: '8.0000' }, { quantity: null }];
    shop.answers['/api/products'] = { products: [cloudSoap({ warehouse_stock })] };
    await shop.pull();
    expect((await shop.books()).items[0]).toMatchObject({ salePrice: 99, stock: 10 - 3 + 1 + 24 - 4 });
    expect(shop.cursors.size).toBe(0);
  });

  it('takes no total while the cloud still counts a sale that is deleted here', async () => {
    const shop = openPullingShop();
    const source = await shop.post(draftOf('sale-invoices', { paymentMethod: 'bank', bankAccountId: BANK }));
    shop.sent('sales', 1);
    await shop.write({ kind: 'removeLedgerTxn', source });
    // The cloud's 95 pieces and 6000 still contain the deleted sale. Taking them would bring its
    // effect back, so 100 and 5000 stay and the cursors remain unset.
    shop.answers['/api/products'] = { products: [cloudSoap({ warehouse_stock: [{ quantity: 95 }] })] };
    shop.answers['/api/accounts'] = { accounts: [{ a_id: CLOUD.bank, a_balance: 6000, updated_at: at(1) }] };
    await shop.pull();
    expect([shop.stock(SOAP), shop.bank(), shop.cursors.size]).toEqual([100, 5000, 0]);
  });

  it('counts an unsent sale and a pulled payment into a balance once', async () => {
    const shop = openPullingShop();
    await shop.post(draftOf('sale-invoices', { paymentMethod: 'bank', bankAccountId: BANK }));
    // The 4600 already contains the pulled payment of 400, but not the unsent sale of 1000. The
    // balance is therefore 4600 + 1000 = 5600, and the opening stays 5000. A second pull of the
    // same answers must change nothing.
    shop.answers['/api/accounts'] = { accounts: [{ a_id: CLOUD.bank, updated_at: at(1), a_balance: 4600 }] };
    shop.answers['/api/payments'] = { data: [cloudDeposit(1, { bank_go: { a_id: CLOUD.bank, price: -400 } })] };
    for (const pull of [1, 2]) {
      await shop.pull();
      expect([pull, (await shop.books()).bankAccounts]).toMatchObject([pull, [{ balance: 5600, opening: 5000 }]]);
    }
  });
});

describe('items', () => {
  // The pulled item's id equals the local key of Tea. That alone is no match: Tea is overwritten
  // only if it is marked as sent and has no remote_id. An unsent item counts as the same when its
  // code and name agree apart from letter case and outer spaces, and it then keeps its own name.
  // Otherwise both stay, and a code that is taken gets a suffix.
  it.each([
    { what: 'an unsent item with that key', change: 'sync = 0', code: 'new', names: ['Tea', 'Pulled'] },
    { what: 'another linked item with that key', change: 'remote_id = 5', code: 'new', names: ['Tea', 'Pulled'] },
    { what: 'an item that took its key from the cloud', change: 'sync = 1', code: 'new', names: ['Pulled'] },
    { what: 'an unsent item with that code', change: 'sync = 0', code: 'tea', names: ['Tea', 'Pulled'] },
    {
      what: 'the same item, unsent',
      change: `sync = 0, name = 'PULLED ', unit = ${PIECE}`,
      code: 'TEA',
      names: ['PULLED '],
    },
    { what: 'another linked item with that code', change: 'remote_id = 5', code: 'tea', names: ['Tea', 'Pulled'] },
  ])('meets $what', async ({ change, code, names }) => {
    // All items are first marked as sent and in step, so that the change of the case is the one
    // thing that sets Tea apart.
    const shop = openPullingShop();
    shop.db.exec(
      `UPDATE products SET sync = 1, synced_last_updated = updated_at; UPDATE products SET ${change} WHERE id = ${TEA}`,
    );
    shop.answers['/api/products'] = { products: [cloudSoap({ id: TEA, code, name: 'Pulled' })] };
    await shop.pull();
    const items = (await shop.books()).items.map(({ name }) => name);
    expect(items.filter((name) => name !== 'Soap' && name !== 'Eggs')).toEqual(names);
    expect(shop.failures).toEqual([]);
  });

  it.each([
    { own: null, rate: 24 },
    { own: 10, rate: 10 },
  ])('takes the general conversion only for an item without a rate of its own: $own', async ({ own, rate }) => {
    const shop = openPullingShop();
    // The spaces around the operator and the factor given as text must not keep the 24 from being
    // read.
    const carton = {
      id: 3,
      code: 'ctn',
      name: 'Carton',
      base_unit: CLOUD.piece,
      operator: ' * ',
      operation_value: '24',
    };
    // The box names itself as its base unit. Its factor of 2 is not taken, so the 12 that it has
    // here remains in the list below.
    shop.answers['/api/units'] = {
      units: [carton, { id: CLOUD.box, base_unit: CLOUD.box, operator: '*', operation_value: 2 }],
    };
    shop.answers['/api/products'] = {
      products: [cloudSoap({ unit: 3, purchase_unit: CLOUD.piece, conversion_rate: own })],
    };
    await shop.pull();
    const { items, unitConversions } = await shop.books();
    expect(items[0]).toMatchObject({ secondaryUnitId: PIECE, conversionRate: rate });
    expect(unitConversions.map(({ factor }) => factor)).toEqual([12, 24]);
  });

  it('keeps what an item of this till could not tell the cloud', async () => {
    const shop = openPullingShop();
    shop.db.exec(
      `UPDATE products SET secondary_unit_id = ${BOX}, sale_unit = ${BOX}, image = 'a.png' WHERE id = ${SOAP}`,
    );
    const [before] = (await shop.books()).items;
    // The cloud's copy differs from the item in its sale unit and image path. Of all this only the
    // new price may arrive; the rest must equal the item as it was.
    const asPushed = {
      sale_unit: CLOUD.piece,
      purchase_unit: CLOUD.box,
      secondary_unit_id: CLOUD.box,
      pack_quantity: 1,
    };
    shop.answers['/api/products'] = {
      products: [cloudSoap({ ...asPushed, price: 11, image: '/uploads/1.png', image_path: 'a.png' })],
    };
    await shop.pull();
    expect((await shop.books()).items[0]).toEqual({ ...before, salePrice: 11 });
  });

  it('follows two items that have swapped their codes', async () => {
    const shop = openPullingShop();
    shop.db.exec(`UPDATE products SET sync = 1, remote_id = 12, synced_last_updated = updated_at WHERE id = ${TEA}`);
    const products = [cloudSoap({ code: 'tea' }), cloudSoap({ id: 12, code: 'soap', updated_at: at(2) })];
    // Nothing is offered once a cursor is sent, so the second pull can finish the swap only if the
    // first one saved none. In the first, Soap wants "tea" while Tea still has it and gets a
    // suffix, which frees "soap" for the other. In the second, "tea" is free as well, and the
    // cursor moves on.
    shop.answers['/api/products'] = (query) => ({ products: query.has('since') ? [] : products });
    await shop.pull();
    await shop.pull();
    expect((await shop.books()).items.map(({ itemCode }) => itemCode)).toEqual(['tea', 'soap', 'eggs']);
    expect([shop.failures, shop.cursors.get('products')]).toEqual([[], at(2)]);
  });

  it('asks again for an item that had to be stored without its brand', async () => {
    const shop = openPullingShop();
    // Brand 4 isn't here. The new name is stored at once, but the missing cursor makes the item
    // come again, when its brand may have arrived.
    shop.answers['/api/products'] = { products: [cloudSoap({ brand: 4, name: 'Lux soap' })] };
    await shop.pull();
    expect([(await shop.books()).items[0]?.name, shop.cursors.size]).toEqual(['Lux soap', 0]);
  });
});

describe('money', () => {
  it("finds a payment's leg by its owner, whatever the cloud calls its type and source", async () => {
    const shop = openPullingShop();
    await shop.post(draftOf('payment-out', { total: 400, paymentMethod: 'bank', bankAccountId: BANK }));
    shop.sent('deposits', 1);
    // The type, source and sign are all wrong for money paid out. Payment 1 is already here and
    // payment 2 is new, and both must end with one leg of the same shape: the document decides the
    // direction, not the cloud's leg.
    const bank_go = { a_id: CLOUD.bank, type: 1, source: 9, price: 400 };
    shop.answers['/api/payments'] = { data: [1, 2].map((id) => cloudDeposit(id, { company_id: 0, bank_go })) };
    await shop.pull();
    const leg = { type: 3, price: -400, source: null };
    expect(shop.rows('SELECT type, price, source FROM bank_go')).toEqual([leg, leg]);
  });

  it('books a loan entry and the money that it moved', async () => {
    const shop = openPullingShop();
    const notes = JSON.stringify({ t: 'Loan Received', k: 'disbursement' });
    shop.answers['/api/accounts'] = {
      accounts: [
        { a_id: 5, a_title: 'Loan', a_type: 'loan', a_balance: 300 },
        { a_id: CLOUD.bank, a_balance: 5300 },
      ],
    };
    // Entry 8, the bank side, is listed before entry 7, the loan side that it names. The bank's
    // 5300 already contains the 300, so booking the leg must not raise it to 5600, not even on a
    // second pull.
    shop.answers['/api/sync/bank-entries-changes'] = {
      bank_entries: [
        { id: 8, type: 1, item_id: 7, a_id: CLOUD.bank, price: 300, source: 10, notes },
        { id: 7, type: 0, a_id: 5, price: 300, notes },
      ],
    };
    await shop.pull();
    await shop.pull();
    const { loanAccounts, bankTxns } = await shop.books();
    expect([loanAccounts[0]?.balance, shop.bank(), bankTxns[BANK]?.[0]?.transferId]).toEqual([300, 5300, undefined]);
    // Once the feed has named both entries, the 300 comes off each side again: the loan goes to 0,
    // the bank back to 5000, and no leg is left behind.
    await shop.feed([13, 7], [13, 8]);
    expect([(await shop.books()).loanAccounts[0]?.balance, shop.bank(), shop.rows('SELECT * FROM bank_go')]).toEqual([
      0,
      5000,
      [],
    ]);
  });
});
