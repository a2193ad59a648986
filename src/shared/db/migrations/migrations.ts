/*
 * Builds the SQL texts that take a shop's database, empty or older, to the present tables, and
 * that convert the rows already in it. Nothing here touches a database: the code only joins
 * strings, and the runner in `migrate.ts` runs them in the order of the list. A text has up to
 * three parts: what the table definitions contribute under the migration's name, and handwritten
 * SQL before and after that. Much of the handwritten SQL comes from helpers and imported
 * constants, so an edit to one of those also changes the texts of migrations that shops have run.
 * `pendingAfter` then finds another checksum under a known name and throws, and no migration runs.
 */
import { TABLES } from '../tables';
import type { Table } from '../tables/table';
import { UNUSED_TABLES } from '../tables/unused';
import { TEXTS_TO_NUMBERS } from './numbers';
import { LINES_IN_BASE_UNITS, LINES_IN_SOLD_UNITS } from './lines';
import { SETTLE_PACKS } from './packs';
import { KEEP_CATEGORIES_WHOLE, HEED_OTHERS, NAME_RECORDS, PART_BY_CHANCE, recordTriggers } from './records';
import { createTable, NOW, schemaByMigration } from './schema';
import { REMOVE_SEEDS, SEED_CATEGORIES, SEED_UNITS } from './seeds';

/**
 * Name and text belong together for good. `pendingAfter` compares both with what the database has
 * noted: a known name with the same checksum is skipped, a known name with another checksum
 * throws, and an unknown name is run. `ChecksummedMigration` adds the checksum that this
 * comparison needs.
 */
export interface Migration {
  /**
   * The whole string is the key, ending included, because the number in front isn't unique:
   * `0013_item_expiry_mfg.sqm` and `0013_item_pct_code.sqm` are two migrations. A renamed one
   * counts as new and would run again on databases that have it, where adding the same column
   * twice fails. Two equal names would fail too, as `_migrations` keeps names unique. The runner
   * puts the name between single quotes in its INSERT without escaping it, so it must not contain
   * an apostrophe.
   */
  name: string;
  /**
   * Any number of statements, which may be none. The runner adds the INSERT into `_migrations` and
   * runs both in one transaction, so a failing statement leaves neither half a change nor a note
   * that it ran, and the migration is still pending the next time. The text can't open a
   * transaction of its own, since SQLite refuses one inside another. The last statement may lack
   * its semicolon, or a `--` comment may end the text, because the runner goes on with a line
   * break and a semicolon.
   */
  sql: string;
}

/** Until then a row said how it `was` before the edits that the service hadn't heard of. */
const timesOfEdits = (table: string, columns: readonly string[]): string => `
UPDATE ${table} SET times = json_object(${columns
  .map(
    (column) => `'${column}', iif(was ->> '${column}' IS ${column}, coalesce(synced_last_updated, ''), last_updated)`,
  )
  .join(', ')})
WHERE was IS NOT NULL AND last_updated IS NOT synced_last_updated;
ALTER TABLE ${table} DROP COLUMN was;`;

/** Leaves out numbers after which no next one is exact. */
const noteSaleNumbers = (references: string): string => `
INSERT INTO sale_numbers (head, number)
SELECT head, CAST(substr(ref, length(head) + 1) AS INTEGER) AS digits FROM (SELECT ref, rtrim(ref, '0123456789') AS head FROM (${references}))
WHERE head <> ref AND digits < ${Number.MAX_SAFE_INTEGER}
ON CONFLICT (head) DO UPDATE SET number = max(number, excluded.number);`;

/**
 * Every migration, in the order in which a database gets them, with the SQL that it runs besides its part of the
 * tables.
 *
 * Shops have run these, so their texts never change. A new one comes last, and gets a name that sorts after all others.
 * Its checksum goes into the list in `src/main/db/migrations.test.ts`, which guards the texts.
 */
const STEPS: readonly { name: string; before?: string; after?: string }[] = [
  {
    name: '0001_init.sqm',
    after: `
CREATE TRIGGER IF NOT EXISTS trg_app_kv_updated_at AFTER UPDATE ON app_kv
BEGIN
  UPDATE app_kv SET updated_at = ${NOW} WHERE key = NEW.key;
END;`,
  },
  {
    name: '0002_erp_schema.sqm',
    after: UNUSED_TABLES.map((table) => createTable(table, { id: 'INTEGER PRIMARY KEY AUTOINCREMENT' })).join(''),
  },
  { name: '0003_fiscal_year_close.sqm' },
  { name: '0004_purchase_ref_unique.sqm' },
  { name: '0005_quotes_ref_unique.sqm' },
  { name: '0006_brands_name_unique.sqm' },
  { name: '0007_unit_conversions.sqm' },
  { name: '0008_product_secondary_unit.sqm' },
  { name: '0009_item_bom.sqm' },
  { name: '0010_product_mrp.sqm' },
  { name: '0011_item_batches.sqm' },
  { name: '0012_item_serials.sqm' },
  { name: '0013_item_expiry_mfg.sqm' },
  { name: '0013_item_pct_code.sqm' },
  { name: '0014_sale_tax_authority_status.sqm' },
  { name: '0015_product_wholesale.sqm' },
  { name: '0016_product_model.sqm' },
  { name: '0016_sync_flags.sqm' },
  { name: '0017_product_size.sqm' },
  { name: '0017_sync_more_entities.sqm' },
  { name: '0018_analytics_events.sqm' },
  { name: '0018_company_product_id.sqm' },
  { name: '0019_product_loyalty_points.sqm' },
  {
    name: '0020_fix_product_sync_corruption.sqm',
    after: `
-- A push had stored a row count as the cloud's id of an item, and copied it into document lines.
UPDATE sale_items SET product_id = (SELECT id FROM products WHERE code = sale_items.product_code)
WHERE EXISTS (SELECT 1 FROM products WHERE code = sale_items.product_code AND id <> sale_items.product_id);
UPDATE purchase_items SET product_id = (SELECT id FROM products WHERE code = purchase_items.product_code)
WHERE EXISTS (SELECT 1 FROM products WHERE code = purchase_items.product_code AND id <> purchase_items.product_id);
UPDATE products SET purchase_unit = secondary_unit_id WHERE secondary_unit_id IS NOT NULL AND purchase_unit IS NOT secondary_unit_id;
-- The next sync pushes every item as new.
UPDATE products SET remote_id = NULL, sync = 0;`,
  },
  { name: '0021_adjustment_sync_flags.sqm' },
  { name: '0022_product_synced_image.sqm' },
  { name: '0022_units_last_updated.sqm', after: `UPDATE units SET last_updated = ${NOW} WHERE last_updated IS NULL;` },
  {
    name: '0023_expenses_last_updated.sqm',
    after: `UPDATE expenses SET last_updated = ${NOW} WHERE last_updated IS NULL;`,
  },
  { name: '0023_product_deletes.sqm' },
  { name: '0024_expense_sync_snapshot.sqm' },
  { name: '0025_shared_users.sqm' },
  { name: '0026_shared_users_deleted.sqm' },
  { name: '0027_quotes_sync_flags.sqm' },
  {
    name: '0028_deleted_tavo.sqm',
    after: `
CREATE TABLE IF NOT EXISTS deleted_tavo (user_id INTEGER NOT NULL, del_id INTEGER NOT NULL, type TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_deleted_tavo_type ON deleted_tavo (type);`,
  },
  { name: '0029_deleted_tavo_type_int.sqm', before: 'DROP TABLE deleted_tavo;\n' },
  { name: '0030_deleted_tavo_sync.sqm' },
  { name: '0031_default_units.sqm', after: SEED_UNITS },
  { name: '0032_default_categories.sqm', after: SEED_CATEGORIES },
  { name: '0033_custom_roles.sqm' },
  { name: '0034_remove_default_seeds.sqm', after: REMOVE_SEEDS },
  { name: '0035_pull_more_entities.sqm' },
  {
    name: '0036_bank_go_sync.sqm',
    after: `
-- The money leg of a document travels with the document.
UPDATE bank_go SET sync = 1 WHERE type <> 0;`,
  },
  {
    name: '0037_update_check_marker.sqm',
    after: "INSERT INTO update_check_marker (note) VALUES ('migration 0037 applied');",
  },
  {
    name: '0038_update_check_marker_2.sqm',
    after: "INSERT INTO update_check_marker (note) VALUES ('migration 0038 applied');",
  },
  {
    name: '0039_update_check_marker_3.sqm',
    after: "INSERT INTO update_check_marker (note) VALUES ('migration 0039 applied');",
  },
  { name: '0040_transfer_sides.sqm' },
  { name: '0041_stored_writes.sqm' },
  {
    name: '0042_sale_numbers.sqm',
    after:
      'CREATE INDEX IF NOT EXISTS "idx_sales_number" ON "sales" (length(reference_no), reference_no COLLATE NOCASE);\n',
  },
  { name: '0043_unsent_work.sqm' },
  {
    name: '0044_tax_number_text.sqm',
    before: 'ALTER TABLE companies RENAME COLUMN gst_no TO gst_number;\n',
    after: `
UPDATE companies SET gst_no = gst_number;
ALTER TABLE companies DROP COLUMN gst_number;`,
  },
  { name: '0045_codes_in_any_case.sqm' },
  {
    name: '0046_whole_packs.sqm',
    after: `
-- A piece that was typed as 0.0833 of a box had made a box of 12.0048 pieces, and one of 0.0833 cartons a carton of 0.0833.
-- The pack is now the whole number that the typed digits stand for, if there is one, and its prices follow.
UPDATE products SET (pack_sale_price, pack_cost, pack_quantity) = (
  SELECT
    iif(abs(pack_sale_price - price * pack_quantity) < 0.006, round(price * pack, 2), pack_sale_price),
    iif(abs(pack_cost - cost * pack_quantity) < 0.006, round(cost * pack, 2), pack_cost),
    pack
  FROM (
    SELECT iif(round((1.0 / whole - conversion_rate) * last_digit, 9) BETWEEN -0.5 AND 0.999999999, whole, inverse) AS pack
    FROM (
      SELECT
        CAST(printf('%.12g', 1 / conversion_rate) AS REAL) AS inverse,
        CAST(1 / conversion_rate + 0.499999999 AS INTEGER) AS whole,
        CAST('1e' || (length(rtrim(printf('%.12f', conversion_rate), '0')) - 2) AS REAL) AS last_digit
    )
  )
)
WHERE conversion_rate > 0 AND conversion_rate < 1
  AND (pack_quantity = conversion_rate OR abs(pack_quantity * conversion_rate - 1) < 0.000001);`,
  },
  { name: '0047_numbers_not_texts.sqm', after: `\n${TEXTS_TO_NUMBERS}` },
  { name: '0048_moved_shares.sqm' },
  { name: '0049_lines_in_base_units.sqm', after: `\n${LINES_IN_BASE_UNITS}` },
  { name: '0050_replaced_documents.sqm' },
  { name: '0051_first_keys.sqm' },
  { name: '0052_items_by_material.sqm' },
  { name: '0053_quotes_in_base_units.sqm' },
  {
    name: '0054_reported_sums.sqm',
    after: `
UPDATE sales SET tax_authority_total = grand_total, tax_authority_tax = total_tax WHERE tax_authority_status <> 'not_applicable';
-- The last number after each beginning of a reported sale's reference.
INSERT OR REPLACE INTO app_kv (key, value)
SELECT 'tax.saleNumbers', json_group_object(head, number) FROM (
  SELECT lower(head) AS head, max(CAST(substr(reference_no, length(head) + 1) AS INTEGER)) AS number
  FROM (SELECT reference_no, rtrim(reference_no, '0123456789') AS head FROM sales WHERE tax_authority_status <> 'not_applicable')
  WHERE length(reference_no) - length(head) BETWEEN 1 AND 15
  GROUP BY lower(head)
)
HAVING count(*) > 0;`,
  },
  { name: '0055_billed_costs.sqm' },
  { name: '0056_records.sqm', after: `\n${NAME_RECORDS}` },
  { name: '0057_packs.sqm', after: SETTLE_PACKS },
  { name: '0058_categories_kept_whole.sqm', after: KEEP_CATEGORIES_WHOLE },
  { name: '0062_sold_units.sqm', after: `\n${LINES_IN_SOLD_UNITS}` },
  {
    name: '0063_converted_quotes.sqm',
    after: `ALTER TABLE "quotes" ADD COLUMN "converted_to" TEXT;
CREATE INDEX IF NOT EXISTS "idx_quotes_converted_to" ON "quotes" (converted_to);
`,
  },
  { name: '0064_restored_records.sqm' },
  {
    name: '0065_made_from.sqm',
    after: `
-- It named the table and number of the document that an order became. Now that one names the order.
INSERT INTO taking_in (id) VALUES (1);
${['sales', 'purchases']
  .map(
    (
      table,
    ) => `UPDATE ${table} SET made_from = uid FROM quotes JOIN records ON record_table = 'quotes' AND key = quotes.id
WHERE converted_to GLOB '${table} *' AND ${table}.reference_no = substr(converted_to, ${table.length + 2});`,
  )
  .join('\n')}
DELETE FROM taking_in;
DROP INDEX idx_quotes_converted_to;
ALTER TABLE quotes DROP COLUMN converted_to;`,
  },
  { name: '0066_cleared_cheques.sqm' },
  { name: '0067_heard_versions.sqm', after: HEED_OTHERS },
  { name: '0068_versions_by_chance.sqm', after: PART_BY_CHANCE },
  { name: '0069_counts.sqm' },
  { name: '0070_mrp_of_the_day.sqm' },
  { name: '0071_former_lines.sqm' },
  {
    name: '0072_latest_costs.sqm',
    after: `
-- A purchase price that nobody has typed was that of the first bill. From now on it is that of the latest.
INSERT INTO taking_in (id) VALUES (1);
WITH paid AS MATERIALIZED (
  SELECT product_id, line.date, reference_no,
    sum(unit_cost * quantity) / sum(base_quantity) * (1 - coalesce(total_discount / nullif(total, 0), 0)) AS price
  FROM purchase_items AS line CROSS JOIN purchases ON purchases.id = line.purchase_id
  WHERE lower(purchases.status) IS NOT 'returned'
  GROUP BY product_id, line.purchase_id
),
latest AS MATERIALIZED (
  SELECT product_id, CAST(printf('%.12g', price) AS REAL) AS price,
    row_number() OVER (PARTITION BY product_id ORDER BY date DESC, length(reference_no) DESC, reference_no DESC) AS place
  FROM paid WHERE price > 0
)
UPDATE products SET cost = latest.price, billed_cost = latest.price
FROM latest WHERE product_id = products.id AND place = 1 AND lower(type) <> 'service'
  AND (coalesce(cost, 0) = 0 OR cost = billed_cost);
DELETE FROM taking_in;`,
  },
  {
    name: '0073_counted_items.sqm',
    after: `
-- The service may have an item from before its first bill or adjustment. A till that joins reads in it whether it was counted.
UPDATE records SET version = version + 1
WHERE record_table = 'products' AND gone = 0 AND version = told AND base ->> '$.told.counted' IS NULL
  AND key IN (SELECT product_id FROM purchase_items UNION SELECT product_id FROM adjustment_items);`,
  },
  {
    name: '0074_shared_differences.sqm',
    after: `${recordTriggers('differences')}
INSERT INTO differences (line) SELECT json_each.value FROM app_kv, json_each(app_kv.value) WHERE app_kv.key = 'sync.joined';
DELETE FROM app_kv WHERE key = 'sync.joined';`,
  },
  {
    name: '0075_staff_edits.sqm',
    after: 'ALTER TABLE "custom_roles" ADD COLUMN "was" TEXT;\nALTER TABLE "shared_users" ADD COLUMN "was" TEXT;\n',
  },
  { name: '0076_recipe_units.sqm' },
  { name: '0077_changed_bills.sqm' },
  {
    name: '0078_staff_times.sqm',
    after:
      timesOfEdits('shared_users', ['name', 'phone', 'role', 'username']) +
      timesOfEdits('custom_roles', ['name', 'description', 'permissions']),
  },
  {
    name: '0079_staff_names.sqm',
    after: `
-- The service knows them by the same names. Who was removed was noted by the id alone, after the 36 letters of the books.
UPDATE shared_users SET client_uid = 'u_remote_' || remote_id WHERE remote_id IS NOT NULL;
UPDATE OR REPLACE app_kv SET key = 'staff.dismissed.u_remote_' || substr(key, 54) WHERE key GLOB 'staff.dismissed.????????-*';
DELETE FROM app_kv WHERE key GLOB 'staff.dismissed.name.*' OR key GLOB 'staff.left.*' OR key = 'staff.heard';`,
  },
  {
    name: '0080_spent_sale_numbers.sqm',
    after: `
${noteSaleNumbers(`SELECT reference_no AS ref FROM sales UNION ALL SELECT last.key || last.value
  FROM app_kv, json_each(app_kv.value) AS last WHERE app_kv.key IN ('sync.saleNumbers', 'tax.saleNumbers')`)}
DELETE FROM app_kv WHERE key IN ('sync.saleNumbers', 'tax.saleNumbers');
DROP INDEX idx_sales_number;
CREATE TRIGGER sale_numbers_made AFTER INSERT ON sales BEGIN${noteSaleNumbers('SELECT NEW.reference_no AS ref')}
END;
CREATE TRIGGER sale_numbers_changed AFTER UPDATE OF reference_no ON sales BEGIN${noteSaleNumbers('SELECT NEW.reference_no AS ref')}
END;`,
  },
  { name: '0081_writers.sqm' },
  { name: '0082_only_added.sqm' },
  { name: '0083_pieces_bought_back.sqm' },
];

/**
 * Returns one migration for each entry of `STEPS`, in that order, which the runner keeps. Later
 * texts rely on earlier ones: 0063 adds `converted_to` to the quotes, and 0065 reads that column
 * and then drops it. An entry put in the middle would run there on a new database, but after all
 * the others on one that already has those, so the two could end up different. Other `tables`
 * change only the generated parts: the handwritten SQL stays, and still names tables such as
 * `products` and `sales`.
 */
export function loadMigrations(tables: Readonly<Record<string, Table>> = TABLES): Migration[] {
  // Maps the name of a migration to the SQL that the table definitions contribute to it. That SQL
  // becomes part of a checksummed text, so a change to a table has to be filed under a new
  // migration. Filed under one that shops have run, it would alter that one's text and make their
  // databases refuse the whole list.
  const schema = schemaByMigration(tables);
  // Looks for a name that a table definition uses and `STEPS` lacks, such as a misspelt one. The
  // texts are put together from `STEPS` alone, so without this check the SQL under such a name
  // would be dropped silently, and a later statement would miss its table or column. The opposite
  // is allowed: an entry of `STEPS` that no table names just has no generated part.
  const unlisted = [...schema.keys()].find((migration) => !STEPS.some(({ name }) => name === migration));
  // Thrown before any text is handed out, so no database gets part of the changes. It depends on
  // the code alone and not on a shop's data, so it shows up at the first call with such tables.
  // Only the first unlisted name is reported; another may turn up once that one is listed.
  if (unlisted !== undefined)
    throw new Error(`The tables name the migration "${unlisted}", which is missing in the list of migrations.`);
  // The order of the three parts matters. In 0044 `before` renames `gst_no` to `gst_number`, which
  // frees the old name for the column that the generated part brings, and `after` copies the
  // values over and drops `gst_number`. Nothing is put between the parts, so each has to end its
  // own last statement, as both `before` texts do with a semicolon and a line break. Absent parts
  // count as empty: 0003 consists of its generated part alone. An entry without any SQL would
  // still be noted as applied, because the runner adds that INSERT itself.
  return STEPS.map(({ name, before = '', after = '' }) => ({ name, sql: before + (schema.get(name) ?? '') + after }));
}
