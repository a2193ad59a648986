/*
 * Builds databases in various states and checks which of them assertOwnSchema accepts. Those made
 * by the migrations pass at several stages and also in an unusual order. For the refusals, foreign
 * SQL is run on a fresh test database, and the wording of the error shows on which ground it was
 * turned down.
 */
import { expect, test } from 'vitest';
import { pendingMigrations, runMigrations } from '#shared/db/migrations/migrate';
import { checksummedMigrations, forMigrations } from './migrate';
import { assertOwnSchema } from './ownSchema';
import { openTestDatabase } from './testDatabase';
import { openEarlierDatabase } from './testEarlierDatabase';

const MIGRATIONS = checksummedMigrations();

test('a database is accepted as every update left it, also after SQLite tidied it up', () => {
  // Takes positions 0, 7, 14 and so on, so the first migration is among them.
  for (const { name } of MIGRATIONS.filter((_, at) => at % 7 === 0)) {
    const db = openEarlierDatabase(':memory:', name);
    assertOwnSchema(db);
    db.exec('ANALYZE; VACUUM');
    assertOwnSchema(db);
    runMigrations(forMigrations(db), pendingMigrations(forMigrations(db), MIGRATIONS));
    assertOwnSchema(db);
    db.close();
  }
});

test('a database is accepted that got an update later than the ones after it', () => {
  const db = openEarlierDatabase(':memory:', '0012_item_serials.sqm');
  const late = MIGRATIONS.filter(({ name }) => name === '0013_item_expiry_mfg.sqm');
  // The filter keeps the order, so 0013 runs after all the others. Where they extend the same
  // table, its columns then stand in another place, and only a replay in this order gives the same
  // text.
  const others = pendingMigrations(forMigrations(db), MIGRATIONS).filter((migration) => !late.includes(migration));
  runMigrations(forMigrations(db), [...others, ...late]);
  assertOwnSchema(db);
});

const FOREIGN = "isn't built the way TAVO builds it";

// A case ends at the first check that fails: 0999 is an unknown name, so its checksum is never
// compared.
test.each([
  ['CREATE TRIGGER cheap AFTER INSERT ON sales BEGIN UPDATE sales SET grand_total = 1; END', FOREIGN],
  ['CREATE VIEW all_sales AS SELECT * FROM sales', FOREIGN],
  ['CREATE TABLE notes (id INTEGER)', FOREIGN],
  ['DROP TABLE purchases', FOREIGN],
  ['DROP TRIGGER trg_app_kv_updated_at', FOREIGN],
  ['CREATE UNIQUE INDEX one_price ON products (price)', FOREIGN],
  ['ALTER TABLE sales ADD COLUMN more TEXT', FOREIGN],
  [
    `ANALYZE; PRAGMA writable_schema = ON;
      UPDATE sqlite_master SET sql = replace(sql, 'stat)', 'stat CHECK (stat))') WHERE name = 'sqlite_stat1'`,
    FOREIGN,
  ],
  // Such an expression can take days, so it may never run.
  [
    `ALTER TABLE _migrations RENAME COLUMN checksum TO former;
      ALTER TABLE _migrations ADD COLUMN checksum TEXT AS (abs(-9223372036854775807 - 1))`,
    FOREIGN,
  ],
  ["DELETE FROM _migrations WHERE name LIKE '0001%'", FOREIGN],
  ["UPDATE _migrations SET checksum = '' WHERE id = 3", 'incompatible version'],
  ["INSERT INTO _migrations (name, checksum, duration_ms) VALUES ('0999_new.sqm', '', 1)", 'Update TAVO'],
])('refused: %s', (sql, sentence) => {
  const { db, close } = openTestDatabase();
  // As with another program, which may change what SQLite guards.
  db.unsafeMode();
  db.exec(sql);
  expect(() => assertOwnSchema(db)).toThrow(sentence);
  close();
});
