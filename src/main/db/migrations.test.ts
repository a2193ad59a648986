/*
 * Checks what the migrations do to the data of shops that already exist. A database is built as it
 * was after some earlier migration, given rows, and taken through the pending migrations; then it
 * is read with plain SQL or with the program's own rules for units and packs. These databases live
 * in memory and each test makes its own, so the tests share only lists of cases and the helper
 * that updates. Other tests need no database: they hold the published texts to fixed checksums and
 * have wrong declarations of tables refused.
 */
import type { Database } from 'better-sqlite3';
import { expect, test } from 'vitest';
import { pendingMigrations, runMigrations } from '#shared/db/migrations/migrate';
import { loadMigrations } from '#shared/db/migrations/migrations';
import { TABLES } from '#shared/db/tables';
import { packOfItem } from '#shared/rules/packs';
import type { UnitConversionRow } from '#shared/records/items';
import { unitFactor, type UnitsOfItem } from '#shared/rules/units';
import { afterUpdate, fillTables, openEarlierDatabase } from './testEarlierDatabase';
import { checksum, forMigrations, checksummedMigrations } from './migrate';

/** Shops have run these texts, so a line here never changes; a new migration adds one. */
const PUBLISHED = {
  '0001_init.sqm': '16896d7d7593b7bf5c0e5de87763a583bb9326d91c56c622dbd77b69b3314f8e',
  '0002_erp_schema.sqm': '45c6566fa43a7e855bd7a5654d2932e4958e63108be7e6b45d2ddd9c2fcfc03f',
  '0003_fiscal_year_close.sqm': '6e1e89efa1254c4ae2edd066beab8b912b5d9fe5cfc570a6a626b0816d1c32b2',
  '0004_purchase_ref_unique.sqm': '8f131c8d7bc7377b03007da0e81977ccb26efacb3ac543167df44e23b94c5ce9',
  '0005_quotes_ref_unique.sqm': '900e810c49946e14df3c153b57faf59e60fa811d3e063612296c3c8d684a8ed4',
  '0006_brands_name_unique.sqm': '17c2abbd226f56bc99946ab7bf294b5b6444c5506217f475eeab342bad3adff2',
  '0007_unit_conversions.sqm': '037230766869daaeeae22989ba291d2528f616ea70e84cf56d20d8d73867a700',
  '0008_product_secondary_unit.sqm': '72c45ae687dc74726cef1564d1e2013851b7602ff768d8cf74712112950c9064',
  '0009_item_bom.sqm': 'fd1f64a25db793765941953fddd580c43db14b336eae08362c4b87e7d5ca93a9',
  '0010_product_mrp.sqm': '260ee8c50249fda8068bd7086cb0adbd59b4c8149cafeb1dde5a922b25c286dd',
  '0011_item_batches.sqm': '808273a66e79c62f6f661d0ff0e3a298d49198798787501c2ee83f739b70d029',
  '0012_item_serials.sqm': 'cf1588eab094fef1b4316fd331867e7b53449a483ea78a5b5f2676e2b5cc72d5',
  '0013_item_expiry_mfg.sqm': 'ad83a969ce668f910745e13be02cf534db2adeffc0136268a08a5c1010bccc12',
  '0013_item_pct_code.sqm': 'e90cb0e8323ba17dbebc8ec76e060b79bc8337e7a11d59675094d4b75e796f39',
  '0014_sale_tax_authority_status.sqm': '324ac6ba3c555ac0d836da82c0ad49db249c754259792f36de2a615b112b3b95',
  '0015_product_wholesale.sqm': '503da785a33b51c0757401e4c165c534f9d6ed56925c465166ed16f55bdae6d5',
  '0016_product_model.sqm': 'fc7901ab8cfd00a8d01b1868febe11e3383f78d40fad7657670631a146e2f41a',
  '0016_sync_flags.sqm': '71305e8b04de47d7caa443615297bd0f9e894a6bfcd7ec303c13ae7dc8fabafd',
  '0017_product_size.sqm': 'e5a4927809f641a3f7d28ae2ca4cec4abb4e17fa8921393b43d0e6d24b561d93',
  '0017_sync_more_entities.sqm': 'af2796c3381b40edd21b0057e8f88c231e884d4b2ce3b44f9588b30f2bb548b5',
  '0018_analytics_events.sqm': 'b54fa567efd6c8e2007d4632a6f514cca058e429d8a1f043d34c5663705154fa',
  '0018_company_product_id.sqm': '0a9c63be7694d95948826be960234d66a6d4d9dd0a6c9cdffeaa673dceed4a43',
  '0019_product_loyalty_points.sqm': '83887fd00dca4fd873cd30e50f0002987b4db46319664ca0c5f7161a2d4e9102',
  '0020_fix_product_sync_corruption.sqm': 'eec400599cd304f09991d7ef05c52a7d76113293c7dab073de7b70c08d964014',
  '0021_adjustment_sync_flags.sqm': '40de93e0ed7ad0a91cfb9fc5ddc0ee80b023b90d5c6ceae544d9668c4395aced',
  '0022_product_synced_image.sqm': 'dce5147b9f4ab7b7d1e56be063c30eca3165dd4fb99ec0cc7a4f6e52c7a6dac9',
  '0022_units_last_updated.sqm': '761f8b5975b345b5890d5090a39ff157646f175a249c31a2febeb9464ecf4aba',
  '0023_expenses_last_updated.sqm': 'e0c726aa6cc410d91de8a9fc9feae1d072d57b6c1c2880605e4210c892bf3515',
  '0023_product_deletes.sqm': '2acec8dbe8b18aaa48533b3d79df4ab762be8ca04dc05deb89be3049a6b347d4',
  '0024_expense_sync_snapshot.sqm': 'd1f5955003ac73d9356b89677343f3b5571f225aec55c41d758f9bc2d0c26c17',
  '0025_shared_users.sqm': '74aff0c6e1c68e289e0d9c7b2b1f0e4c34b094861593edfd2bac6db392bd0fc0',
  '0026_shared_users_deleted.sqm': 'c9551d5fb65ac28748be111469e7c9725d6c5f3dfde6807c1314851d4d2764a1',
  '0027_quotes_sync_flags.sqm': '5974e5dd5a5dac6b045e1b23e3fe5b9b83b0e04dd1311c42e261adfa5e689d48',
  '0028_deleted_tavo.sqm': 'bc246a3805840e9006e2891b1baa8bb8839ac2f865911ad64ea68b7f1ccc2ca0',
  '0029_deleted_tavo_type_int.sqm': 'ce951652c40c41f062446373ee297b545e765864bb72dd481bb3659edcc535e5',
  '0030_deleted_tavo_sync.sqm': 'e1619acf1f32cb3ef604659e8baf55ea3aba3faff30f85c35503a77e86b177ca',
  '0031_default_units.sqm': '626b20801dff4a78de4d37ac7a0ae39a7d4940e01ab5b4d8a37d598024a55a34',
  '0032_default_categories.sqm': '44a649199f90fc1dda9349bef64e14504965ed3d87e1f288eec623fad94416ed',
  '0033_custom_roles.sqm': '1476968ca254874d4e1613521fe554a394e76872502066fc83d2436a966361a9',
  '0034_remove_default_seeds.sqm': 'c071429d4291c915395edb93c1e4983898b45db7c94796d8ea0f43d11275cd41',
  '0035_pull_more_entities.sqm': 'b29474eddd00ff434f3c2e8e5ef9af393a8a2ba06c4e50cbbb088e9b4bdf923e',
  '0036_bank_go_sync.sqm': 'd1274fe33aaebf2ef1bee872fb1497b5f98bf1fe038db7dde6c1a6fbf640fa57',
  '0037_update_check_marker.sqm': 'ed940e626e5d98014305c2fc94fb45685a62bd2ccec72c3884abf7add4aa451f',
  '0038_update_check_marker_2.sqm': '658c192926dd540cf639a4c75e973832c3e9b164d306d54ae84d5f64e364d300',
  '0039_update_check_marker_3.sqm': 'bb7146a06e43355a0f3e77341ea4b78359e25c2109bd2c52b8c36033ddc5335f',
  '0040_transfer_sides.sqm': 'edeac0828c39804c26d4c0f623b1e8737b139259a531d2e568b5fbb880a3d78f',
  '0041_stored_writes.sqm': 'ad45075b991ad84d742e9a72e900c1ed62f5f6bc84574e3e16cead840e4f5455',
  '0042_sale_numbers.sqm': '7c7979a6e4718d6cc89146c6af98727a65b3b4c38ac99f378f281ee12bbcdf9a',
  '0043_unsent_work.sqm': 'c6fc8f00aefc362e97eb7eaf23388988c3e0681c0bb22ff7df373262f705d962',
  '0044_tax_number_text.sqm': '9b8f6a6b1ec9dc6da73f3ea766a886a302e43ba49de7921f4b8b2d92ee3928e2',
  '0045_codes_in_any_case.sqm': 'e00aa669e9e5e47fcccfd21d1895ea37978f13050ab2bf52ac6de7357e2900c3',
  '0046_whole_packs.sqm': '38aab1c0314d8377301b0566302e120430e9166ec8f5fac17332f90e971810c1',
  '0047_numbers_not_texts.sqm': '8440ef11561ea92d01857150e88e0990398578549e770153c45bff58a5930f37',
  '0048_moved_shares.sqm': 'de8a356ed67da17e941921f22be5829f8b7de198f505bd4d859b69b4cbfc6311',
  '0049_lines_in_base_units.sqm': '4f1d9b048140eadd4ec68252dfc5cb8938a53ad18e65c849a4011435931efc44',
  '0050_replaced_documents.sqm': '742adb20d78112189cecf21d42ca3bfe4264a449b5aa97d8353111326d814d6b',
  '0051_first_keys.sqm': 'f9c2a32201c4df5aff5b28de8f7aba93d2bdd5845150c47179f1d60b9f23816a',
  '0052_items_by_material.sqm': 'ed4509ea02cd08fa94179da8aabf86877de8b1674d53d3603bf24f6a810ab057',
  '0053_quotes_in_base_units.sqm': 'c7200f3503fdc941f40840187e6305d06330d70aef85178ce26af64f4a121b4a',
  '0054_reported_sums.sqm': 'ae63329bc349e65f13b2288be238300041d316a96d38a382d568eb543dd72ba3',
  '0055_billed_costs.sqm': 'cf14195a45fe934c51a189856726fdfe48161e26e18c904c234dfdcd7337c7bd',
  '0056_records.sqm': 'abf2a67ad1594c8f25f480f747477a6b3f1c3d54f1352f51443c746bd1a046a8',
  '0057_packs.sqm': 'bd4c977fa05d799ba1ecfd3c8e07051b964be8e79ec1024fb572331af846b483',
  '0058_categories_kept_whole.sqm': '024f9a4581067c77687243fe48048ac7db18bcf2922a600ab893053553e52bfe',
  '0062_sold_units.sqm': 'd8ba016acfcc7343385b6883a7e18983e62400f0809c9550e9faf14357f74692',
  '0063_converted_quotes.sqm': '3e2fa36adaf795a46437f34380c1b4cc2be2686c8275bf2eff0d48b50ccdb539',
  '0064_restored_records.sqm': '351316bc3bf96f822a7da84c84e2570b23150c2b90ecec4676fdea99554727f5',
  '0065_made_from.sqm': 'e93d3f42b35c67950626c3d3f5d74300d41305b186a0af7eab87639fff90e5e9',
  '0066_cleared_cheques.sqm': '21fc1217aabfa33ff4cd6f3398b7b3c6b7da54fd5523ddbee7534c72174bb15d',
  '0067_heard_versions.sqm': 'fa716c2ec7b54aa4151eeb4e5ef1f64c60bdf9d779417c895b1e50e7313d2063',
  '0068_versions_by_chance.sqm': 'a4db77cd04d5754389a11fef5049332e949e1fd75ce35723a9c584608e85ea1c',
  '0069_counts.sqm': 'd1fdb6f5c766ca31bca0c424531ee9de11549e9ab1fbbc1d6e3eed7c77b634e7',
  '0070_mrp_of_the_day.sqm': 'acf9cc44c9b7429f23ec92c0f4e6493c5b48a2e507f400413a2c18aaf4f8aa2f',
  '0071_former_lines.sqm': '1c82877b4e55d7f6dfb65c7d08e51ab1c2bcdded85f59136e95144c33fdb8cfd',
  '0072_latest_costs.sqm': 'a50eba44ff080f12765c4d7771dc7105013461b97dbe7f9177d1a8df37ccf5e0',
  '0073_counted_items.sqm': '4144ecbbc41a8af2154dd664b922bc5223d85fa33151f7ef12251de647c0a835',
  '0074_shared_differences.sqm': 'd3d974a4db49c5419274427c465d5bd844263617080ddc4e344c137d9baa7819',
  '0075_staff_edits.sqm': '5c29bb439568c881ad38bbed86bd27f8648e111f51c46061844db595249de4a7',
  '0076_recipe_units.sqm': '3c93e7074d872bbae28405e1a9b6188a88a8c406d18b44753834622e7afde57f',
  '0077_changed_bills.sqm': 'c8381f520d311431592fb282ce14cb38b0a4315b54ee0fd21554a915af9e8b61',
  '0078_staff_times.sqm': '06652450d6edbe3dcb1ad7f7a61b8eed9d4fddeabba4049a64ada49bd37b9944',
  '0079_staff_names.sqm': 'd5d88e2702bb9df7e1615eb202d37c9bd84b9baf4886bd58e5ea7b53991f86cf',
  '0080_spent_sale_numbers.sqm': 'c84343795c09124a3d0f45a110eee7ee10c1d000f9bb745183a79818e693ac7f',
  '0081_writers.sqm': '66dbc9340d7e6f1982b2cb6e6724e4aa6b17964a78e3e0bc0067415bb9735dbc',
  '0082_only_added.sqm': 'c6f337545caf0f8b7d40f026e6a3f9eb16c56908eb3ca6147b9834b526dde497',
  '0083_pieces_bought_back.sqm': 'e3f74a01c852b1c64f9046a20df7cec52cbe31ebc94373e33e2ddd33678c174f',
};

// A database notes the checksum of each migration it has run, and the host refuses to start when a
// text no longer matches. The names are compared once more as a list, because toEqual ignores the
// order of an object's keys. Migrations load in the order of their names, so two that share a
// number, such as 0013_item_expiry_mfg and 0013_item_pct_code, are ordered by the rest of the
// name.
test('published migrations keep their text and their order', () => {
  const migrations = checksummedMigrations().map(({ name, checksum }) => [name, checksum]);
  expect(Object.fromEntries(migrations)).toEqual(PUBLISHED);
  expect(migrations.map(([name]) => name)).toEqual(Object.keys(PUBLISHED).toSorted());
});

test.each([
  [
    '0099_new.sqm',
    'sales',
    'The tables name the migration "0099_new.sqm", which is missing in the list of migrations.',
  ],
  ['0044_tax_number_text.sqm', 'warehouses', 'Every database has the table "warehouses" already, with only an id.'],
])('a part of a table that would not be made is refused: %s, %s', (since, table, sentence) => {
  // This declaration takes the place of the table's own in both cases. In the first, its migration
  // is not in the list. In the second the migration is known, but the table is there before it
  // runs, so the column `name` would not be made.
  const declared = { since, columns: { id: 'INTEGER PRIMARY KEY AUTOINCREMENT', name: 'TEXT' } } as const;
  expect(() => loadMigrations({ ...TABLES, [table]: declared })).toThrow(sentence);
});

test('only the line ends of a text may differ', () => {
  expect(checksum('-- a\r\nSELECT 1;\r\n')).toBe(checksum('-- a\nSELECT 1;\n'));
  // A carriage return on its own is not replaced before hashing, so it counts as a change of the
  // text.
  expect(checksum('-- a\rSELECT 1;')).not.toBe(checksum('-- a\nSELECT 1;'));
});

/**
 * Runs what is pending, or only as far as `latest`, that one included. Unlike the host's start, it
 * keeps no copy first. If the pending migrations begin with 0031 and `latest` is 0031, findIndex
 * gives 0 and slice(0, 1) leaves just that one. A name that is not pending gives -1, so slice(0,
 * 0) leaves an empty list and no migration runs.
 */
function update(db: Database, latest?: string): void {
  const port = forMigrations(db);
  const pending = pendingMigrations(port, checksummedMigrations());
  runMigrations(port, latest ? pending.slice(0, pending.findIndex(({ name }) => name === latest) + 1) : pending);
}

// The rows are put in after `latest`, so a later starting point tests fewer migrations, but with
// the tables and columns of a later time. From 0002 the rows pass through 84 of the 86 published
// migrations, from 0036 through 44.
test.each([
  '0002_erp_schema.sqm',
  '0016_sync_flags.sqm',
  '0024_expense_sync_snapshot.sqm',
  '0030_deleted_tavo_sync.sqm',
  '0036_bank_go_sync.sqm',
])('a database from the time of %s keeps every value of every row', (latest) => {
  const db = openEarlierDatabase(':memory:', latest);
  const before = fillTables(db);
  // An entry stands for one table. The bound makes the test fail if the filling skips a large part
  // of them, as the loop below would then pass by comparing next to nothing.
  expect(before.size).toBeGreaterThan(360);
  update(db);
  for (const [table, rows] of before) {
    // A migration may add columns, and rows of its own. toMatchObject allows further columns in a
    // row but wants lists of equal length, so the rows behind the stored ones are cut off first.
    expect(db.prepare(`SELECT * FROM "${table}"`).all().slice(0, rows.length), table).toMatchObject(
      afterUpdate(table, rows),
    );
  }
  expect(db.pragma('foreign_key_check')).toEqual([]);
});

/**
 * A database whose last migration is `from` gets the rows of `given`. Then the migrations behind
 * `from` run, up to `to`, or to the last one if that is absent. The query `then` has to give the
 * rows of `expected` in the same order, each as a list of column values.
 */
interface Case {
  what: string;
  from: string;
  to?: string;
  given: string;
  then: string;
  expected: unknown[][];
}

/**
 * Lists the conversions as pairs of codes, the bigger unit first. The codes are put in small
 * letters and sorted, so neither their spelling nor the order in which rows were added changes the
 * result.
 */
const codes =
  'SELECT lower(big.code), lower(small.code) FROM unit_conversions JOIN units big ON big.id = big_unit_id JOIN units small ON small.id = small_unit_id ORDER BY 1, 2';

/**
 * A case with `to` sees the data before later migrations touch them: default units that 0031 adds
 * are gone after a full update unless something uses them or they have a remote_id, as the case
 * from 0033 shows. Many cases also hold rows that must not count. For the latest cost, PUR-10 has
 * 50 less a discount of 10 in 100, which gives 45; PUR-9 of the same day, the older OLD-1 and the
 * returned RET-1 give way to it.
 */
const CASES: Case[] = [
  {
    what: 'document lines find their item again by its code',
    from: '0019_product_loyalty_points.sqm',
    given: `INSERT INTO products (id, code, name, price) VALUES (5, 'A', '', 1);
      INSERT INTO sale_items (sale_id, product_id, product_code, product_name, net_unit_price, quantity, morning, evening, afternoon, subtotal, unit_quantity)
      VALUES (1, 1, 'A', '', 1, 1, 0, 0, 0, 1, 1), (1, 1, 'a', '', 1, 1, 0, 0, 0, 1, 1);
      INSERT INTO purchase_items (product_id, product_code, product_name, net_unit_cost, quantity, warehouse_id, subtotal, date, status, unit_quantity)
      VALUES (1, 'A', '', 1, 1, 1, 1, '', '', 1), (1, 'gone', '', 1, 1, 1, 1, '', '', 1);`,
    then: 'SELECT product_code, product_id FROM sale_items UNION ALL SELECT product_code, product_id FROM purchase_items ORDER BY 1',
    expected: [
      ['A', 5],
      ['A', 5],
      ['a', 1],
      ['gone', 1],
    ],
  },
  {
    what: 'items are pushed anew, and bought in their secondary unit',
    from: '0019_product_loyalty_points.sqm',
    given: `INSERT INTO products (code, name, price, secondary_unit_id, purchase_unit, remote_id, sync)
      VALUES ('A', '', 1, 9, NULL, 70, 1), ('B', '', 1, 9, 4, 71, 1), ('C', '', 1, NULL, 4, 72, 0);`,
    then: 'SELECT purchase_unit, remote_id, sync FROM products ORDER BY id',
    expected: [
      [9, null, 0],
      [9, null, 0],
      [4, null, 0],
    ],
  },
  {
    what: 'earlier sales count as never reported to a tax authority',
    from: '0013_item_pct_code.sqm',
    given: `INSERT INTO sales (reference_no, customer_id, customer, biller_id, biller, total, grand_total, paymentmethod) VALUES ('1', 0, '', 1, '', 1, 1, 'cash');`,
    then: 'SELECT tax_authority_status, tax_authority_invoice_no FROM sales',
    expected: [['not_applicable', null]],
  },
  {
    what: 'reported sales keep their sums, and their numbers are noted',
    from: '0053_quotes_in_base_units.sqm',
    to: '0054_reported_sums.sqm',
    given: `INSERT INTO sales (reference_no, customer_id, customer, biller_id, biller, total, total_tax, grand_total, paymentmethod, tax_authority_status)
      VALUES ('INV-9', 0, '', 1, '', 1, 5, 105, 'cash', 'synced'), ('inv-0010', 0, '', 1, '', 1, 0, 1, 'cash', 'failed'),
        ('INV-77', 0, '', 1, '', 1, 0, 1, 'cash', 'not_applicable');`,
    then: `SELECT tax_authority_total, tax_authority_tax FROM sales
      UNION ALL SELECT key, value FROM app_kv WHERE key = 'tax.saleNumbers'`,
    expected: [
      [105, 5],
      [1, 0],
      [null, null],
      ['tax.saleNumbers', '{"inv-":10}'],
    ],
  },
  {
    what: 'a sale names the order that it was made from, and is no newer for that',
    from: '0064_restored_records.sqm',
    given: `INSERT INTO quotes (reference_no, customer_id, customer, biller_id, biller, total, grand_total, status, converted_to)
        VALUES ('SO-1', 0, '', 1, '', 1, 1, 'Completed', 'sales INV-9');
      INSERT INTO sales (reference_no, customer_id, customer, biller_id, biller, total, grand_total, paymentmethod)
        VALUES ('INV-9', 0, '', 1, '', 1, 1, 'cash'), ('INV-10', 0, '', 1, '', 1, 1, 'cash');
      UPDATE records SET version = 5;`,
    then: `SELECT sales.reference_no, quotes.reference_no, records.version FROM sales JOIN records ON records.record_table = 'sales' AND records.key = sales.id
      LEFT JOIN records AS origin ON origin.uid = sales.made_from LEFT JOIN quotes ON quotes.id = origin.key`,
    expected: [
      ['INV-9', 'SO-1', 5],
      ['INV-10', null, 5],
    ],
  },
  {
    what: 'units and expenses get a time of change',
    from: '0021_adjustment_sync_flags.sqm',
    given: `INSERT INTO units (code, name) VALUES ('x', 'x'); INSERT INTO expenses (reference, amount, created_by) VALUES ('1', 1, '1');`,
    then: "SELECT date(last_updated) = date('now') FROM units UNION ALL SELECT date(last_updated) = date('now') FROM expenses",
    expected: [[1], [1]],
  },
  {
    what: 'money legs of documents need no push of their own',
    from: '0035_pull_more_entities.sqm',
    given: 'INSERT INTO bank_go (type) VALUES (NULL), (0), (1), (2), (3);',
    then: 'SELECT type, sync FROM bank_go ORDER BY id',
    expected: [
      [null, 0],
      [0, 0],
      [1, 1],
      [2, 1],
      [3, 1],
    ],
  },
  {
    what: 'a box of nearly 12 pieces holds 12, one of a quarter piece 4, and they cost as much',
    from: '0045_codes_in_any_case.sqm',
    to: '0046_whole_packs.sqm',
    given: `INSERT INTO products (code, name, price, cost, conversion_rate, pack_quantity, pack_sale_price, pack_cost) VALUES
      ('A', '', 50, 40, 0.0833, 12.0048019208, 600.24, 480), ('B', '', 50, 40, 0.4, 2.5, 125, NULL),
      ('C', '', 50, 40, 0.25, 0.25, 12.5, NULL), ('D', '', 50, 40, 12, 12, 600, 480);`,
    then: 'SELECT pack_quantity, pack_sale_price, pack_cost FROM products ORDER BY id',
    expected: [
      [12, 600, 480],
      [2.5, 125, null],
      [4, 200, null],
      [12, 600, 480],
    ],
  },
  {
    what: 'a unit that the shop has under another code is not seeded, nor are its conversions',
    from: '0030_deleted_tavo_sync.sqm',
    to: '0031_default_units.sqm',
    given: "INSERT INTO units (code, name) VALUES ('kilo', 'KILOGRAM');",
    then: codes,
    expected: [
      ['doz', 'pcs'],
      ['g', 'mg'],
      ['l', 'ml'],
      ['m', 'cm'],
      ['m', 'mm'],
      ['pair', 'pcs'],
    ],
  },
  {
    what: 'a unit that the shop has under the same code is used, and its own factor stays',
    from: '0030_deleted_tavo_sync.sqm',
    to: '0031_default_units.sqm',
    given:
      "INSERT INTO units (id, code, name) VALUES (1, 'KG', 'Kilo'), (2, 'G', 'Gramme'); INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (1, 2, 999);",
    then: `SELECT factor FROM unit_conversions WHERE big_unit_id = 1 UNION ALL SELECT count(*) FROM units UNION ALL SELECT count(*) FROM unit_conversions`,
    expected: [[999], [16], [8]],
  },
  {
    what: 'seeds in use or known to the cloud stay, with the conversions between them',
    from: '0033_custom_roles.sqm',
    given: `INSERT INTO products (code, name, price, unit, subcategory_id)
      SELECT 'A', '', 1, units.id, categories.id FROM units, categories WHERE units.code = 'kg' AND categories.name = 'Toys';
      UPDATE units SET remote_id = 8 WHERE code = 'g';
      UPDATE categories SET remote_id = 8 WHERE name = 'Books';
      INSERT INTO categories (code, name, parent_id) SELECT 'Novels', 'Novels', id FROM categories WHERE name = 'Stationery';
      INSERT INTO units (code, name) VALUES ('kg', 'Sack');`,
    then: `SELECT name, '' FROM (SELECT name FROM categories UNION ALL SELECT name FROM units) UNION ALL SELECT * FROM (${codes})`,
    expected: [
      ['Toys', ''],
      ['Books', ''],
      ['Stationery', ''],
      ['Novels', ''],
      ['Kilogram', ''],
      ['Gram', ''],
      ['Sack', ''],
      ['kg', 'g'],
    ],
  },
  {
    what: 'numbers that were stored as texts count in full',
    from: '0046_whole_packs.sqm',
    given: `INSERT INTO payments (reference_no, paid_by, amount, created_by, type)
        SELECT '', 'bank', value, 1, 'in' FROM json_each('["1,000", "-1,00,000.5", 0.30000000000000004, "12,5", "1,000 or more", ""]');
      INSERT INTO product_batches (product_id, batch_no, qty) VALUES (1, '1,000', '2,000');`,
    then: `SELECT amount, typeof(amount) FROM payments UNION ALL SELECT qty, batch_no FROM product_batches`,
    expected: [
      [1000, 'real'],
      [-100000.5, 'real'],
      [0.30000000000000004, 'real'],
      ['12,5', 'text'],
      ['1,000 or more', 'text'],
      ['', 'text'],
      [2000, '1,000'],
    ],
  },
  {
    what: 'what the first bill said an item costs gives way to the latest, and what was typed stays, as no edit',
    from: '0071_former_lines.sqm',
    given: `INSERT INTO products (id, code, name, price, cost, billed_cost) VALUES (1, 'salt', '', 60, 20, 20), (2, 'tea', '', 60, 25, 20), (3, 'new', '', 60, 0, NULL);
      INSERT INTO purchases (id, reference_no, date, supplier_id, supplier, warehouse_id, note, total, total_discount, grand_total, status) VALUES
        (1, 'PUR-10', '2024-12-01', 0, '', 1, '', 100, 10, 90, 'received'), (2, 'PUR-9', '2024-12-01', 0, '', 1, '', 100, 0, 100, 'received'),
        (3, 'OLD-1', '2023-01-05', 0, '', 1, '', 100, 0, 100, 'received'), (4, 'RET-1', '2024-12-09', 0, '', 1, '', 100, 0, 100, 'returned');
      INSERT INTO purchase_items (purchase_id, product_id, product_code, product_name, net_unit_cost, unit_cost, quantity, base_quantity, warehouse_id, subtotal, date, status, unit_quantity)
        SELECT purchases.id, products.id, '', '', 0, bought, 2, 2, 1, 0, date, '', 2 FROM products,
          (SELECT value ->> 0 AS bill, value ->> 1 AS bought FROM json_each('[[1,50],[2,70],[3,20],[4,90]]')) JOIN purchases ON purchases.id = bill;
      UPDATE records SET version = 5;`,
    then: "SELECT cost, billed_cost, version FROM products JOIN records ON record_table = 'products' AND key = id ORDER BY id",
    expected: [
      [45, 45, 5],
      [25, 20, 5],
      [45, 45, 5],
    ],
  },
  {
    what: 'of the staff, only what was edited counts as changed since the service was told',
    from: '0077_changed_bills.sqm',
    given: `INSERT INTO shared_users (local_id, name, phone, role, username, last_updated, synced_last_updated, was) VALUES
        ('u_1', 'Omar', '+92301', 'manager', 'omar', '2027-02', '2027-01', '{"name":"Omar","phone":"+92300","role":"manager","username":"omar"}'),
        ('u_2', 'Sana', '+92302', 'cashier', 'sana', '2027-01', '2027-01', '{"name":"Sana","phone":null,"role":"manager","username":"sana"}');`,
    then: "SELECT times ->> 'phone', times ->> 'role' FROM shared_users ORDER BY id",
    expected: [
      ['2027-02', '2027-01'],
      [null, null],
    ],
  },
  {
    what: 'whom the service knows has the same name on all tills, also after they were removed',
    from: '0078_staff_times.sqm',
    given: `INSERT INTO shared_users (local_id, name, remote_id) VALUES ('u_1', 'Omar', 1001), ('u_2', 'Sana', NULL);
      INSERT INTO app_kv (key, value) VALUES ('staff.dismissed.0b9e8a1c-1f0e-4c55-9d2b-3d8f0a7b6c5d.1002', '2027'),
        ('staff.dismissed.name.zara', '2027');`,
    then: `SELECT client_uid FROM shared_users UNION ALL SELECT key || value FROM app_kv WHERE key GLOB 'staff.*'`,
    expected: [['u_remote_1001'], [null], ['staff.dismissed.u_remote_10022027']],
  },
  {
    what: 'no sale gets a number again that was noted in either way, or that a sale has',
    from: '0078_staff_times.sqm',
    given: `INSERT INTO app_kv (key, value) VALUES ('sync.saleNumbers', '{"inv-":7,"sr-":3}'), ('tax.saleNumbers', '{"inv-":12}');
      INSERT INTO sales (reference_no, customer_id, customer, biller_id, biller, total, grand_total, paymentmethod)
        VALUES ('INV-0009', 0, '', 1, '', 1, 1, 'cash'), ('SR-10', 0, '', 1, '', 1, 1, 'cash'), ('S-9007199254740991', 0, '', 1, '', 1, 1, 'cash'),
          ('gift', 0, '', 1, '', 1, 1, 'cash');`,
    then: "SELECT lower(head), number FROM sale_numbers UNION ALL SELECT key, value FROM app_kv WHERE key GLOB '*saleNumbers' ORDER BY 1",
    expected: [
      ['inv-', 12],
      ['sr-', 10],
    ],
  },
];

// Rows are read as plain lists without column names, which lets one query put unlike tables
// together with UNION ALL. toEqual tells the number 1000 from the text '1000', which the case of
// numbers stored as texts depends on. In the case of sale numbers the highest one wins: for
// 'inv-', 7 and 12 are noted and INV-0009 is in use, which gives 12; for 'sr-', 3 is noted and
// SR-10 is in use, which gives 10.
for (const { what, from, to, given, then, expected } of CASES) {
  test(what, () => {
    const db = openEarlierDatabase(':memory:', from);
    db.exec(given);
    update(db, to);
    expect(db.prepare(then).raw().all()).toEqual(expected);
  });
}

/** "1 base = rate second" with a box's own size, and what that meant until 0057. A box with a code holds what is in `coded`. */
const PACKS: [
  base: string,
  rate: number | null,
  second: string,
  own: number | null,
  held: number,
  coded: number | null,
][] = [
  ['Pcs', 12, 'Box', 12, 12, 12],
  ['Pcs', 0.0833, 'Ctn', 12, 12, 12],
  ['Pcs', 0.04, 'Ctn (25 Pcs)', 25, 25, 25],
  ['Tin', 0.4, 'Jali', 2.5, 2.5, 2.5],
  ['Kg', 25, 'Bag', 25, 25, 25],
  ['Metre', 0.3048, 'Foot', 3.28083989501, 1 / 0.3048, 1 / 0.3048],
  ['Box', 10, 'Ctn', null, 10, 10],
  ['Box', 12, 'Pcs', 12, 1 / 12, 1],
  ['Crate', 24, 'Bottle', 24, 1 / 24, 1],
  ['Kg', 1000, 'g', 25, 1 / 1000, 25],
  // Neither a strip nor a drum says what its box holds. Whoever scans that is asked.
  ['Strip', 10, 'Tablet', 10, 1 / 10, null],
  ['Drum', 200, 'Litre', 200, 1 / 200, null],
  ['کارٹن', 24, 'دانہ', 24, 1 / 24, null],
  ['دانہ', 0.0417, 'کارٹن', 24, 24, 24],
  ['Pcs', null, '', 24, 1, 24],
  ['Pcs', null, '', 1, 1, null],
];

test('packs hold what they held, and mean it under any names from then on', () => {
  const db = openEarlierDatabase(':memory:', '0056_records.sqm');
  // Each call adds a new unit, also for a name used before, so the items share no unit and no
  // conversion. The id may come as a bigint, hence the Number.
  const unitCalled = (name: string): number =>
    Number(db.prepare('INSERT INTO units (code, name) VALUES (?, ?)').run(name, name).lastInsertRowid);
  const add = db.prepare(
    `INSERT INTO products (code, name, price, cost, unit, secondary_unit_id, conversion_rate, pack_quantity, box_barcode, pack_sale_price, pack_cost)
      VALUES (?, '', 10, 8, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const link = db.prepare('INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (?, ?, ?)');
  // `held` is skipped here, as it is what the stored values mean and not one of them. An empty
  // second name gives null, and then no conversion is added.
  PACKS.forEach(([base, rate, second, own, , coded], at) => {
    const [unit, other] = [unitCalled(base), second ? unitCalled(second) : null];
    // The box is sold for 10 a piece, just like single pieces, but bought for 7 a piece instead of
    // 8. The update may therefore drop the sale price, which says nothing new, but not the cost.
    // Where `coded` is null, && passes the null on and the box has neither.
    add.run(`i${at}`, unit, other, rate, own, `X${at}`, coded && coded * 10, coded && coded * 7);
    if (other) link.run(unit, other, rate);
  });
  const versions = () => db.prepare('SELECT version FROM records').pluck().all();
  // Units and packs are rewritten by the update, but that is no edit by the shop, so the version
  // of each record has to stay.
  const before = versions();
  update(db);
  expect(versions()).toEqual(before);

  const conversions = db
    .prepare<[], UnitConversionRow>(
      'SELECT id, big_unit_id AS bigUnitId, small_unit_id AS smallUnitId, factor FROM unit_conversions',
    )
    .all();
  // `prices` is one text of two parts: the box's own sale price, or '-' without one, and its cost
  // divided by the 7 it was stored with, which gives back the number of pieces. %g writes six
  // significant digits, so tiny errors of the division vanish. A missing cost counts as 0.
  const items = db
    .prepare<[], UnitsOfItem & { packQty: number | null; prices: string }>(
      `SELECT unit AS unitId, secondary_unit_id AS secondaryUnitId, conversion_rate AS conversionRate, pack_quantity AS packQty,
        format('%s %g', ifnull(pack_sale_price, '-'), ifnull(pack_cost, 0) / 7) AS prices FROM products ORDER BY id`,
    )
    .all();
  const read = items.map((item, at) => {
    const size = packOfItem(item)?.size ?? null;
    // The same question is asked in two ways. Here the item's second unit is taken away, so the
    // answer has to come from the shop's conversions. Below, the list of conversions is empty, so
    // it has to come from the item's own rate. Both must equal `held`, which is 1 for an item
    // without a second unit.
    const ofShop = unitFactor({ ...item, secondaryUnitId: null }, item.secondaryUnitId, conversions);
    return [PACKS[at]?.[0], unitFactor(item, item.secondaryUnitId, []), ofShop, size, item.prices];
  });
  // A box at the price of its pieces has none of its own. One that costs less than its pieces keeps that.
  const prices = (coded: number | null) => `- ${coded && coded !== 1 ? Number(coded.toPrecision(6)) : 0}`;
  // A box of 12 gives '- 12': no price of its own, and a cost of 84, which is 12 times 7. A box
  // that holds one, or whose content is unknown, gives '- 0', so it keeps no cost of its own.
  // Factors are compared exactly: the Foot has to give 1 / 0.3048 in full, not the stored
  // 3.28083989501.
  expect(read).toEqual(PACKS.map(([base, , , , held, coded]) => [base, held, held, coded, prices(coded)]));
});

test('lines keep what they moved of the stock, however their units are read from now on', () => {
  const db = openEarlierDatabase(':memory:', '0048_moved_shares.sqm');
  const [PIECE, BOX, CRATE, PACKET] = [901, 902, 903, 904];
  // A conversion says how many small units make one big unit, whatever the names suggest: here one
  // Piece is 12 Boxes, and one Packet is 6 Pieces. The eggs have a rate of their own, 10 Pieces to
  // a Packet, which contradicts the shop's.
  db.exec(`
    INSERT INTO units (id, code, name) VALUES (${PIECE}, 'Pcs', 'Piece'), (${BOX}, 'Box', 'Box'), (${CRATE}, 'Crate', 'Crate'), (${PACKET}, 'Pkt', 'Packet');
    INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (${PIECE}, ${BOX}, 12), (${PACKET}, ${PIECE}, 6);
    INSERT INTO products (id, code, name, price, unit, secondary_unit_id, conversion_rate) VALUES
      (1, 'soap', 'Soap', 1, ${PIECE}, NULL, NULL), (2, 'tea', 'Tea', 1, ${BOX}, NULL, NULL),
      (3, 'eggs', 'Eggs', 1, ${PACKET}, ${PIECE}, 10), (4, 'milk', 'Milk', 1, ${PIECE}, ${BOX}, 0.0833);`);
  const add = db.prepare(
    `INSERT INTO purchase_items (product_id, product_unit_id, quantity, product_code, product_name, net_unit_cost, warehouse_id, subtotal, date, status, unit_quantity)
      VALUES (?, ?, ?, '', '', 1, 1, 1, '', '', 1)`,
  );
  // The last value is the base_quantity to come out. Soap counts in Pieces: 24 Boxes are 24 / 12 =
  // 2, and 2 Packets are 2 * 6 = 12. A Crate has no conversion, so 2 stay 2. Tea counts in Boxes,
  // which turns the conversion round: 2 Pieces are 2 * 12 = 24. For the eggs their own rate goes
  // before the shop's 6, so 60 Pieces are 60 / 10 = 6. The first and the last line get no base
  // quantity.
  const lines = [
    [1, PIECE, 5, null],
    [1, BOX, 24, 2],
    [1, PACKET, 2, 12],
    [1, CRATE, 2, 2],
    [2, PIECE, 2, 24],
    [3, PIECE, 60, 6],
    [4, BOX, 2, null],
  ] as const;
  for (const [item, unit, quantity] of lines) add.run(item, unit, quantity);
  update(db);
  const moved = db.prepare('SELECT base_quantity FROM purchase_items ORDER BY id').pluck().all();
  expect(moved).toEqual(lines.map(([, , , expected]) => expected));
});

test('lines say again what was sold, where only the parts of it were kept', () => {
  const db = openEarlierDatabase(':memory:', '0056_records.sqm');
  // Pills cost 50 a Leaflet, one Leaflet is 30 Tablets, and a box of 24 Leaflets costs 1100. Soap
  // costs 10 each, its rate of 1 / 12 makes a Dozen 12 of the base unit, and it has a pack price
  // of 108 without a pack_quantity.
  db.exec(`
    INSERT INTO units (id, code, name) VALUES (901, 'Lf', 'Leaflet'), (902, 'Tb', 'Tablet'), (903, 'Dz', 'Dozen');
    INSERT INTO products (id, code, name, price, unit, secondary_unit_id, conversion_rate, pack_quantity, pack_sale_price) VALUES
      (1, 'pills', '', 50, 901, 902, 30, 24, 1100), (2, 'soap', '', 10, 901, 903, ${1 / 12}, NULL, 108);`);
  const add = db.prepare(
    `INSERT INTO sale_items (sale_id, product_id, product_unit_id, quantity, unit_price, net_unit_price, subtotal, unit_quantity, product_code, product_name, morning, evening, afternoon)
      VALUES (1, ?, ?, ?, ?, 1, 1, 1, '', '', 0, 0, 0)`,
  );
  // The last two values are the expected sold_quantity and sold_unit. 48 Leaflets at 1100 / 24 are
  // two boxes, while 24 at the single price of 50 get nothing: the quantity fits a box, but the
  // price doesn't. 7 / 30 of a Leaflet at 50 is 7 / 30 * 30 = 7 Tablets. 24 soaps at 100 / 12 are
  // two Dozens at 100, and 12 at 9 are one Dozen at 108, the pack price, but 12 at 10 are single
  // ones.
  const lines = [
    [1, 901, 48, 1100 / 24, 2, 'Box'],
    [1, 901, 7 / 30, 50, 7, 'Tb'],
    [1, 902, 7, 50 / 30, null, null],
    [1, 901, 24, 50, null, null],
    [1, 901, 2.5, 49.5, null, null],
    [2, 901, 24, 100 / 12, 2, 'Dz'],
    [2, 901, 12, 10, null, null],
    [2, 901, 12, 9, 1, 'Dz'],
  ] as const;
  for (const [item, unit, quantity, price] of lines) add.run(item, unit, quantity, price);
  update(db);
  const sold = db.prepare('SELECT sold_quantity, sold_unit FROM sale_items ORDER BY id').raw().all();
  // The comparison is exact, so 7 / 30, stored as a floating-point number, has to come back as a
  // whole 7 and not as something very near to it.
  expect(sold).toEqual(lines.map(([, , , , quantity, unit]) => [quantity, unit]));
});

test('a migration that fails leaves no trace, and the ones before it stay', () => {
  const db = openEarlierDatabase(':memory:', '0002_erp_schema.sqm');
  const purchase =
    "INSERT INTO purchases (reference_no, supplier_id, supplier, warehouse_id, note, grand_total) VALUES ('P-1', 0, '', 1, '', 1);";
  // Two purchases with the same reference_no are allowed at this stage, but the migration after
  // 0003 demands that they differ.
  db.exec(purchase + purchase);
  expect(() => update(db)).toThrow('UNIQUE constraint failed: purchases.reference_no');
  // The row with the highest id belongs to the migration that ran last. That is 0003, so the
  // failed one has left no row, and the one before it was not undone.
  expect(db.prepare('SELECT name FROM _migrations ORDER BY id DESC LIMIT 1').pluck().get()).toBe(
    '0003_fiscal_year_close.sqm',
  );
  // Once the two purchases differ, the same call goes on with the migration that failed. The count
  // then equals the number of migrations, so 0003 was not noted a second time.
  db.exec("UPDATE purchases SET reference_no = 'P-2' WHERE id = 2");
  update(db);
  expect(db.prepare('SELECT count(*) FROM _migrations').pluck().get()).toBe(checksummedMigrations().length);
});
