/*
 * Compares the tables, columns and indexes that SQLite reports with the descriptions in TABLES,
 * then tries out a few rules by writing rows. All tests share one database, and the first expects
 * it almost empty, so those that write must come after it.
 */
import { expect, test } from 'vitest';
import { TABLES } from '#shared/db/tables';
import type { Table } from '#shared/db/tables/table';
import { UNUSED_TABLES } from '#shared/db/tables/unused';
import { openTestDatabase } from './testDatabase';

const { db, exec } = openTestDatabase();
/**
 * The first part is the description itself without since and later; the parts in later follow it,
 * so a higher position means a later declaration.
 */
const tables = Object.entries<Table>(TABLES).map(([name, { since: _, later = {}, ...first }]) => ({
  name,
  parts: [first, ...Object.values(later)],
}));

test('a new database has every table, and no rows but the marks of three updates', () => {
  const names = db
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")
    .pluck()
    .all() as string[];
  const listed = new Set([...Object.keys(TABLES), ...UNUSED_TABLES, '_migrations']);
  expect(names.toSorted()).toEqual([...listed].toSorted());
  // One row is enough to count a table as filled; get gives undefined for an empty one.
  const filled = names.filter((name) => db.prepare(`SELECT 1 FROM "${name}"`).get());
  expect(filled.toSorted()).toEqual(['_migrations', 'update_check_marker']);
  expect(db.prepare('SELECT note FROM update_check_marker ORDER BY id').pluck().all()).toEqual([
    'migration 0037 applied',
    'migration 0038 applied',
    'migration 0039 applied',
  ]);
});

test.each(tables)('$name has the columns that its description lists', ({ name, parts }) => {
  const found = db
    .prepare('SELECT name, type, "notnull" AS required, dflt_value AS fallback, pk FROM pragma_table_info(?)')
    .all(name);
  const declarations = parts.flatMap(({ columns = {} }) => Object.entries(columns));
  // A column declared again counts only where it was declared last: a, b, a gives b, a. The order
  // matters, as toEqual compares it with the order in the table.
  const listed = declarations.filter(([column], at) => at === declarations.findLastIndex(([one]) => one === column));
  expect(found).toEqual(
    listed.map(([column, declared]) => {
      // SQLite reports a default as SQL text, so quotes belong to it. The match stops at the first
      // space: DEFAULT 'a b' gives 'a here, and the longer pattern below then fetches the whole 'a
      // b'.
      const fallback = /DEFAULT (\S+)/.exec(declared)?.[1] ?? null;
      // For pk SQLite gives the position within the key, not a flag. A second key column would be
      // 2 and never equal the 1 expected here.
      return {
        name: column,
        type: declared.split(' ')[0],
        required: Number(declared.includes('NOT NULL')),
        fallback:
          fallback === 'now'
            ? "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')"
            : (/DEFAULT ('[^']*')/.exec(declared)?.[1] ?? fallback),
        pk: Number(declared.includes('PRIMARY KEY')),
      };
    }),
  );
});

test.each(tables)('$name has the indexes that its description lists', ({ name, parts }) => {
  // Origin c means made by CREATE INDEX; indexes that come from a UNIQUE or PRIMARY KEY constraint
  // are left out.
  const found = db
    .prepare<[string], { name: string; isUnique: number }>(
      `SELECT name, "unique" AS isUnique FROM pragma_index_list(?) WHERE origin = 'c'`,
    )
    .all(name)
    .map((index) => ({ ...index, columns: columnsOf(index.name) }));
  const describe = (isUnique: 0 | 1, called: string, columns: string) => ({
    name: `idx_${name}_${called}`,
    isUnique,
    columns,
  });
  // An empty indexed splits into one empty string, which is dropped. The bracket before WHERE
  // matches what columnsOf cuts from the SQL of an expression index: (lower(a)) WHERE b becomes
  // lower(a)) WHERE b.
  const listed = parts.flatMap(({ indexed = '', indexes = {}, unique = {} }) => [
    ...indexed.split(/\s+/).flatMap((column) => (column ? describe(0, column, column) : [])),
    ...Object.entries(indexes).map(([called, columns]) => describe(0, called, columns.replace(' WHERE', ') WHERE'))),
    ...Object.entries(unique).map(([called, columns]) => describe(1, called, columns)),
  ]);
  const byName = (a: { name: string }, b: { name: string }) => (a.name < b.name ? -1 : 1);
  expect(found.toSorted(byName)).toEqual(listed.toSorted(byName));
});

/**
 * Gives an index in the notation of the descriptions. With key = 1 the rowid that SQLite appends
 * to an index is left out.
 */
function columnsOf(index: string): string {
  const columns = db
    .prepare<[string], { name: string | null; coll: string }>(
      'SELECT name, coll FROM pragma_index_xinfo(?) WHERE key = 1',
    )
    .all(index);
  // For an index on an expression, SQLite keeps only the text.
  if (columns.some(({ name }) => name === null))
    return String(db.prepare('SELECT sql FROM sqlite_master WHERE name = ?').pluck().get(index)).replace(
      /^.*?\(|\)$/g,
      '',
    );
  // BINARY is the default and goes unnamed; any other collation is written out, as in name COLLATE
  // NOCASE.
  return columns.map(({ name, coll }) => (coll === 'BINARY' ? name : `${name} COLLATE ${coll}`)).join(', ');
}

test("ids are never used again, and an item in a bill of materials can't be deleted", async () => {
  const item = { sql: "INSERT INTO products (code, name, price) VALUES ('A', 'Rice', 1)" };
  // The first item gets id 1 and is deleted. A plain rowid would start at 1 again in the emptied
  // table, so the 2 proves that used ids are remembered.
  await exec.writeTx([item, { sql: 'DELETE FROM products' }, item]);
  expect(await exec.query('SELECT id FROM products')).toEqual([{ id: 2 }]);
  await exec.writeTx([{ sql: 'INSERT INTO product_bom_items (product_id, raw_material_id) VALUES (2, 2)' }]);
  await expect(exec.writeTx([{ sql: 'DELETE FROM products' }])).rejects.toThrow('FOREIGN KEY');
});

test('a changed value in app_kv gets the time of its change', () => {
  // Both rows start with a text that is no time, so a stamp on a, or a wrong one on b, can't go
  // unnoticed.
  db.exec("INSERT INTO app_kv (key, value, updated_at) VALUES ('a', '1', 'long ago'), ('b', '1', 'long ago')");
  db.exec("UPDATE app_kv SET value = '2' WHERE key = 'a'");
  expect(db.prepare('SELECT updated_at FROM app_kv ORDER BY key').pluck().all()).toEqual([
    expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/),
    'long ago',
  ]);
});
