// The requests as any cloud service knows them.
import { beforeAll, describe, expect, it } from 'vitest';
import { openBusyShop } from '../../erp/checks/testWrites';
import { BANK, BOX, EGGS, SOAP, SUPPLIER, draftOf, openTestShop } from '../../erp/write/testShop';
import { countPending, runPush } from '.';
import type { Fields } from './fields';
import { testRun, type Sent } from './testPush';

/**
 * The fields that the protocol has, so this list doesn't grow. A new column that turns up in a record is left out there, as
 * `buildProductPushRec` and `BookFields` say.
 */
const FIELDS = {
  party: `group_id group_name customer_group_id customer_group_name name company vat_no address city state
    postal_code country phone email gst_no price_group_id price_group_name check_fbr opening_balance
    deposit_amount identity_type id_no`,
  category: `code name image parent_id slug status discount start end updated_at color hide pos_live sorting`,
  account: `a_title a_description a_balance a_account a_phone a_name a_url a_default warehouse_id a_type
    acc_code card_type card_limit due_date`,
  expense: `sync reference amount created_by date note category_id warehouse_id location gold gold_rate
    is_voided is_approved reason brand_id paid_by cheque_no cc_no cc_holder cc_month cc_year cc_type
    purchase_id attachment`,
  item: `code name unit cost price trade_price pack_cost pack_sale_price pack_quantity profit_ratio salt
    strength product_type gst add_gst adv_tax distributor_pack_cost distributor_pack_sale_price
    box_barcode alert_quantity max_alert_quantity salesman_commission image_base64 image_path
    category_id subcategory_id cf1 cf2 cf3 cf4 cf5 cf6 tax_rate track_quantity details warehouse
    barcode_symbology file product_details tax_method type scheme lower_price_limit supplier1
    supplier1price supplier2 supplier2price supplier3 supplier3price supplier4 supplier4price supplier5
    supplier5price promotion promo_price start_date end_date supplier1_part_no supplier5_part_no
    sale_unit purchase_unit brand slug featured weight hsn_code views hide second_name created_at
    updated_at expense select_individual_items ismobile length width tiles_quantity height box_meter
    status sorting adv_tax_exempt mervio_product_live is_voided is_approved reason reserve_validate
    use_option_price_on_pos marginal_vat_type sale_type_id weight_scale_product_barcode created_by
    secondary_unit_id conversion_rate mrp mrp_disc_percent expiry_date mfg_date pct_code
    is_wholesale_enabled wholesale_price min_wholesale_qty model_number size loyalty_points
    supplier2_part_no supplier3_part_no supplier4_part_no`,
  deposit: `date company_id amount paid_by cheque_no cc_no cc_holder cc_month cc_year cc_type cvv note
    created_by updated_by type salesman_id location gold_weight diamond_weight v_no warehouse_id
    attachment bank_detail`,
  sale: `reference_no customer_id customer biller_id biller date warehouse_id sale_status payment_status
    total grand_total paid paymentmethod created_by hash sync total_discount order_discount total_tax
    order_tax sale_items payments bank_details client_uid`,
  saleLine: `product_id product_code product_name quantity unit_price net_unit_price item_tax tax_rate_id
    discount item_discount subtotal unit_quantity warehouse_id product_unit_id product_unit_code`,
  purchase: `reference_no supplier_id supplier warehouse_id date note status grand_total created_by
    purchase_items client_uid total total_discount order_discount order_discount_id product_discount
    total_tax order_tax order_tax_id product_tax shipping paid payment_status`,
  purchaseLine: `product_id product_code product_name quantity unit_cost net_unit_cost item_tax tax_rate_id discount
    item_discount subtotal unit_quantity warehouse_id date status product_unit_id product_unit_code
    quantity_recieved scheme gst cgst sgst igst pieces_in_box supplier_part_no purchase_item_id`,
  purchaseUpdate: `id reference_no supplier_id supplier warehouse_id date note status grand_total created_by updated_at
    purchase_items`,
  quote: `reference_no date customer_id customer supplier_id supplier warehouse_id biller_id biller note
    staff_note total product_discount order_discount order_discount_id total_discount product_tax
    order_tax_id order_tax total_tax shipping grand_total status updated_by attachment hash salesman_id
    saletax`,
  quoteLine: `product_id product_code product_name product_type option_id net_unit_price unit_price quantity
    warehouse_id item_tax tax_rate_id tax discount item_discount subtotal serial_no real_unit_price
    product_unit_id product_unit_code unit_quantity gst cgst sgst igst salesman_commission pgst padd_gst
    padv_tax pieces_in_box scheme gst_type addgst_type discount_type`,
  paymentUpdate: `id date sale_id return_id purchase_id booking_id reference_no transaction_id paid_by cheque_no cc_no
    cc_holder cc_month cc_year cc_type amount currency created_by attachment type note pos_paid
    pos_balance approval_code salesman_id supplier_id customer_id currency_id recursive_payment_id
    repair_id combine_pay`,
  unit: 'code name base_unit operator unit_value operation_value',
  brand: 'code name image parent_id slug return_policy_month last_updated',
  expenseCategory: 'sync code name parent_id last_updated account_id',
  entry: 'type timestamp a_id price source created_by notes',
  adjustment: `date reference_no warehouse_id note attachment created_by updated_by updated_at count_id is_adjustment
    employee_id return_id department_id adjustment_type kitchen_requisit_id is_voided is_approved reason rooms_id
    adjustment_items`,
  adjustmentLine: `product_id production_id option_id quantity warehouse_id serial_no type created_at cost scheme_id
    product_name note adj_name mobile_condition purchase_id`,
  payment: 'date reference_no amount paid_by created_by type',
};

/**
 * Makes a field list comparable with the sorted keys of a record: order and line breaks in the
 * text don't matter. A name that is listed twice stays twice and would fail the comparison, since
 * an object has a key once.
 */
const names = (text: string) => text.split(/\s+/).sort();
const date = '10/03/2025';

describe('with one of everything new, and then edited or deleted', () => {
  // Filled once by beforeAll and only read by the tests below, so these can run in any order.
  const rounds: Record<'new' | 'changed', Sent[]> = { new: [], changed: [] };

  // Pushes one shop twice. The first push sends the rows as new; then rows are edited, settled or
  // deleted, and the second push sends the changes. Both use the same till, since the second
  // depends on the cloud ids that the first has stored.
  beforeAll(async () => {
    const { shop, ids } = await openBusyShop();
    const { write, db } = shop;
    const loanPayment = { loanId: ids.loan, loanKind: 'payment', txnType: 'EMI', amount: 9, ref: '' } as const;
    await write({ kind: 'postLoanTxn', ...loanPayment, settlementMethod: 'cash' });
    // Leaves an adjustment to be sent, so that the adjustments list is not empty in the first
    // round.
    await write({ kind: 'adjustStock', itemId: SOAP, delta: -2 });
    // The money of a party's cheque goes up with its payment.
    db.exec(`UPDATE payments SET customer_id = 0 WHERE id = ${ids.cheque}`);
    await write({ kind: 'settleCheque', id: ids.cheque, result: 'cleared' });
    await shop.post(draftOf('purchase-bills', { paymentMethod: 'cheque', balance: 400 }));
    // The bill was just posted, so its cheque is the newest payment. The id is kept for the bounce
    // in the second round.
    const billCheque = shop.number('SELECT max(id) FROM payments');
    const till = testRun(shop.exec);
    await runPush(till.run);
    // Empties the recording in place and keeps what was in it. The array goes on collecting, so
    // after the second push it holds that round alone.
    rounds.new = till.sent.splice(0);

    // A row counts as edited when its time of change differs from the one stored at the last push.
    // These tables keep that time in last_updated, those of the next loop in updated_at. The
    // milliseconds are there for the check of the date format further down.
    for (const table of ['companies', 'units', 'brands', 'expenses', 'expense_categories'])
      db.exec(`UPDATE ${table} SET last_updated = '2030-03-01T10:15:30.123Z'`);
    for (const table of ['categories', 'products', 'accounts', 'quotes'])
      db.exec(`UPDATE ${table} SET updated_at = '2030-03-01T10:15:30.123Z'`);
    // For payments the flag `sync` is cleared instead of a time being changed.
    db.exec(`UPDATE payments SET sync = 0 WHERE id = ${ids.paymentOfSale}`);
    await write({ kind: 'settleCheque', id: billCheque, result: 'bounced' });
    await write({ kind: 'deleteItem', id: EGGS });
    await shop.post(draftOf('payment-out', { total: 100 }));
    await runPush(till.run);
    rounds.changed = till.sent;
    // The till's list of failures was not emptied in between, so this covers both rounds.
    expect(till.failures).toEqual([]);
    expect(await countPending(shop.exec)).toBe(0);
  });

  // Short, because the table of cases below is built from these lists.
  const F = FIELDS;
  // What an account's update carries beyond its create. It is used in both rounds, since the first
  // already contains such an update.
  const accountUpdate = `${F.account} id created_at updated_at biller_id`;
  // A case names the round, the start of the destination, and the sets of fields in the order in
  // which they first go out. The first round can hold updates too: the second shape of units and
  // accounts has an id, which a row gets only from the answer to its create.
  it.each<['new' | 'changed', string, string[]]>([
    ['new', 'companies', [F.party]],
    ['new', 'categories', [F.category]],
    ['new', 'units', [F.unit, 'id base_unit operator operation_value']],
    ['new', 'accounts', [F.account, accountUpdate]],
    ['new', 'bank-entries', [F.entry, `${F.entry} item_id`]],
    ['new', 'expense-categories', [F.expenseCategory]],
    ['new', 'brands', [F.brand]],
    ['new', 'products', [`${F.item} quantity`]],
    ['new', 'purchases', [F.purchase]],
    ['new', 'adjustments', [F.adjustment]],
    ['new', 'expenses', [F.expense]],
    ['new', 'sales', [F.sale]],
    [
      'new',
      'payments',
      [
        `${F.payment} sale_id customer_id supplier_id cheque_no note bank_detail`,
        `${F.payment} purchase_id supplier_id`,
      ],
    ],
    ['new', 'deposits', [F.deposit]],
    ['new', 'POST /api/quotes', [`${F.quote} items`]],
    ['changed', 'product-deletes', ['type product_id']],
    ['changed', 'deleted-tavo', ['user_id del_id type']],
    ['changed', 'companies', [`${F.party} id last_updated`]],
    ['changed', 'categories', [`${F.category} id`]],
    ['changed', 'units', [`${F.unit} id`]],
    ['changed', 'accounts', [accountUpdate]],
    ['changed', 'expense-categories', [`${F.expenseCategory} id`]],
    ['changed', 'brands', [`${F.brand} id`]],
    ['changed', 'products', [F.item]],
    ['changed', 'purchases', [F.purchaseUpdate]],
    ['changed', 'expenses', [`${F.expense} id last_updated`]],
    ['changed', 'payments', [`${F.payment} sale_id customer_id bank_detail`, F.paymentUpdate]],
    ['changed', 'PUT /api/quotes/', [F.quote]],
  ])('%s, to %s', (round, to, shapes) => {
    // Matched by the start of the destination, because the path of an edited quotation goes on
    // after 'PUT /api/quotes/'.
    const records = rounds[round].filter((sent) => sent.to.startsWith(to)).flatMap((sent) => sent.records);
    // Records with the same fields collapse into one shape. A unit's follow-up, for example,
    // becomes 'base_unit id operation_value operator', however many units send it. The Set keeps
    // the order of first appearance, on which the expected lists rely.
    const sentShapes = new Set(records.map((record) => Object.keys(record).sort().join(' ')));
    // An exact comparison: a field too many fails as well as one that is missing, and so does a
    // destination that got no request, because its list of shapes is empty.
    expect([...sentShapes].map(names), 'only fields of the protocol').toEqual(shapes.map(names));
  });

  // The records inside a record. The cases above see just the name of such a field, not what it
  // contains.
  it.each([
    ['sales', 'sale_items', F.saleLine],
    ['sales', 'payments', `${F.payment} customer_id`],
    ['sales', 'bank_details', 'type timestamp price source created_by notes'],
    ['purchases', 'purchase_items', F.purchaseLine],
    ['adjustments', 'adjustment_items', F.adjustmentLine],
    ['POST /api/quotes', 'items', F.quoteLine],
    ['deposits', 'bank_detail', 'a_id item_id price type source timestamp created_by notes'],
    ['payments', 'bank_detail', 'a_id item_id source type price'],
  ])('%s holds %s', (to, field, shape) => {
    // The field holds a list, as sale_items does, or a single object, as bank_detail of a deposit
    // does. Wrapping and flattening brings both to a list, of which the first element is taken.
    // Only the first request to the destination is looked at, so that one must have the field.
    const [part] = [rounds.new.find((sent) => sent.to === to)?.record[field]].flat() as Fields[];
    // When the part is missing, the empty object gives no keys and the test fails on the
    // comparison, not on a TypeError.
    expect(Object.keys(part ?? {}).sort()).toEqual(names(shape));
  });

  it('goes parents first, and deletions before everything', () => {
    // Keeps each destination once, at the place of its first request. A later update to the same
    // list therefore doesn't disturb the order.
    const order = (sent: Sent[]) => [...new Set(sent.map(({ to }) => to))];
    // The order is that of PUSH_TASKS. A row needs the cloud ids of what it names, so units go
    // before products, products before purchases and sales, and accounts before their entries.
    expect(order(rounds.new).join()).toBe(
      'companies,categories,units,accounts,bank-entries,expense-categories,brands,products,purchases,adjustments,expenses,sales,payments,deposits,POST /api/quotes',
    );
    // Deletions lead the second round, so that a code or number is free in the cloud before
    // another record takes it. Just the beginning is fixed here.
    expect(order(rounds.changed).slice(0, 3)).toEqual(['product-deletes', 'deleted-tavo', 'companies']);
    // The third request is the first company, after one request for each of the two deletion
    // lists. Its time was written as 2030-03-01T10:15:30.123Z, and goes up with a space for the T
    // and without milliseconds and zone.
    expect(rounds.changed[2]?.record.last_updated).toBe('2030-03-01 10:15:30');
  });
});

// Checks the envelope, which the recorded `Sent` no longer shows, since sentOf takes the records
// out of it.
it('wraps each record in its list, and a quotation in none', async () => {
  const { shop } = await openBusyShop();
  await shop.write({ kind: 'adjustStock', itemId: SOAP, delta: 1 });
  const till = testRun(shop.exec);
  // A Set, because many rows go to the same route and one line for each kind of request is enough.
  const bodies = new Set<string>();
  const request: typeof till.run.request = (path, options) => {
    const keys = Object.keys(options?.body ?? {});
    // A body with one key is an envelope, and the key is noted. A body with several is a record by
    // itself and is noted as '-', as for a quotation.
    bodies.add(`${options?.method} ${path} ${keys.length > 1 ? '-' : keys.join()}`);
    return till.run.request(path, options);
  };
  // The copy of the run has the watching request, which passes on to the till's own, so that one
  // stays unchanged and nothing calls itself.
  await runPush({ ...till.run, request });
  // Deleted after the first push, when the cloud knows the item, so that the second cycle sends
  // the deletion lists.
  await shop.write({ kind: 'deleteItem', id: EGGS });
  await runPush({ ...till.run, request });
  // Routes whose envelope has the same name as the list. The ones written out below differ: bank
  // entries go under 'entries', deletions under 'deletes', and a dash in the route becomes an
  // underscore in the key.
  const alike =
    'companies categories units accounts brands products purchases adjustments expenses sales payments deposits';
  expect([...bodies].sort()).toEqual(
    [
      ...names(alike).map((list) => `POST /api/sync/${list}-bulk ${list}`),
      'POST /api/sync/bank-entries-bulk entries',
      'POST /api/sync/expense-categories-bulk expense_categories',
      'POST /api/sync/product-deletes-bulk product_deletes',
      'POST /api/sync/deleted-tavo-bulk deletes',
      'POST /api/quotes -',
    ].sort(),
  );
});

it('fills the records with cloud ids, signs and sources', async () => {
  const shop = openTestShop();
  // Two boxes at 250 make 500. Both returns use this line, so their different signs can be
  // compared below.
  const items = [{ itemId: SOAP, qty: 2, unitId: BOX, price: 250 }];
  await shop.post(draftOf('sale-return', { items, total: 500, partyId: 0 }));
  await shop.post(draftOf('purchase-return', { items, total: 500 }));
  await shop.post(draftOf('payment-out', { total: 70, paymentMethod: 'bank', bankAccountId: BANK }));
  await shop.write({ kind: 'createCheque', date, ref: '77', amount: 5, direction: 'out', partyId: 0 });
  // The cheque is addressed by its local id, 3. Another payment posted above it would shift that
  // number, here and in the expected item_id.
  await shop.write({ kind: 'settleCheque', id: 3, result: 'cleared', destination: 'bank', bankAccountId: BANK });
  // docKey comes after the spread and replaces the one of the draft, which turns a bill into an
  // order. It is stored outside the ledger, and goes up as a quotation.
  const order = { ...draftOf('purchase-bills'), docKey: 'purchase-order', partyId: SUPPLIER } as const;
  await shop.write({ kind: 'postNonLedgerDoc', draft: order });
  const till = testRun(shop.exec);
  await runPush(till.run);

  // Reads the id that the push has stored. rowid works for any of the tables, whatever their key
  // column is called.
  const id = (table: string, key: number) => shop.number(`SELECT remote_id FROM ${table} WHERE rowid = ?`, key);
  // `place` counts the requests to one destination from 0, not the records within a request.
  const sent = (to: string, place = 0) => till.sent.filter((one) => one.to === to)[place]?.record;
  // The part that the lines of both returns share. Product and unit must be given by their cloud
  // ids.
  const line = { product_id: id('products', SOAP), product_unit_id: id('units', BOX), warehouse_id: 1 };
  // The cloud numbers from 9001, so this makes sure that the expected id is really one of the
  // cloud's and not a null or a local key that would match by accident.
  expect(line.product_id).toBeGreaterThan(9000);
  // A returned sale is negative in its totals and its line: -2 times 250 is -500. The unit price
  // stays positive, and so do the payment and the bank detail, where type and source tell the
  // direction. client_uid is the device 'till' and the local key 1.
  expect(sent('sales')).toMatchObject({
    ...{ customer_id: 0, total: -500, grand_total: -500, paid: -500, order_tax: 0, client_uid: 'till-1' },
    sale_items: [{ ...line, quantity: -2, subtotal: -500, unit_quantity: -2, unit_price: 250 }],
    payments: [{ amount: 500, customer_id: 0 }],
    bank_details: [{ type: 1, source: 3, price: 500, timestamp: '2025-03-10' }],
  });
  // Here only the totals are negative. The line keeps quantity 2 and subtotal 500, unlike the line
  // of a returned sale.
  expect(sent('purchases')).toMatchObject({
    ...{ supplier_id: id('companies', SUPPLIER), grand_total: -500, total: -500, product_discount: null },
    purchase_items: [{ ...line, quantity: 2, subtotal: 500 }],
  });
  // The money that went out is a positive price. The timestamp has a time of day, which the bank
  // detail of a sale lacks.
  expect(sent('deposits')).toMatchObject({
    date: '2025-03-10 00:00:00',
    bank_detail: { a_id: id('accounts', BANK), price: 70, type: 1, source: 9, timestamp: '2025-03-10 00:00:00' },
  });
  // For a cheque the sign is in the price: 5 going out is -5. item_id is the local id of the
  // payment, while a_id is the cloud id of the account. An outgoing cheque names its party as the
  // supplier, also when that is 0, and leaves the customer null.
  expect(sent('payments')).toMatchObject({
    ...{ customer_id: null, supplier_id: 0, note: 'status:cleared' },
    bank_detail: { a_id: id('accounts', BANK), item_id: 3, source: 23, type: 0, price: -5 },
  });
  expect(sent('POST /api/quotes')).toMatchObject({ customer_id: 0, customer: 'Bilal', biller: 'Main Branch' });
  // Local unit keys turned into cloud ids, since an item names its units by these.
  const [piece, dozen] = [id('units', 501), id('units', 503)];
  // The third request to products. The item is counted and sold in one unit but bought in another,
  // so unit and purchase_unit must not be mixed up. Without a picture, image_base64 is null and
  // image_path still has a value.
  expect(sent('products', 2)).toMatchObject({
    ...{ unit: piece, sale_unit: piece, purchase_unit: dozen, secondary_unit_id: dozen },
    ...{ pack_quantity: 2, image_base64: null, image_path: 'no_image.png' },
  });
});
